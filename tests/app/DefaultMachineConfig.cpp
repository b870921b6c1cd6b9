/*
 * Checks that a default machine.cfg is written only for a folder that looks like a known game, and
 * what it then says. Each test lays out folders in the current directory, which OwnSettings
 * provides, lets Generate write and load the file, and reads the settings back from the global
 * MachineConfig.
 */
#include "app/settings/DefaultMachineConfig.h"

#include <gtest/gtest.h>

#include "tests/app/OwnSettings.h"

namespace {

class DefaultMachineConfigTest : public testing::Test {
  protected:
    // What is said on standard output.
    std::string Generate() {
        testing::internal::CaptureStdout();
        GenerateDefaultMachineConfiguration("machine.cfg");
        MachineConfig().Load("machine.cfg");
        return testing::internal::GetCapturedStdout();
    }
    static std::string Get(const std::string& key) { return MachineConfig().GetString(key); }

    OwnSettings own;
};

}  // namespace

TEST_F(DefaultMachineConfigTest, RecognisesGamesByTheirBootstrapFolder) {
    struct Case {
        std::initializer_list<const char*> folders;
        const char* file;
        const char* name;
        const char* worlds;
        const char* exports;
    };
    // Tidewharf is chosen although "001 World" is there too, and the .2er file alone tells
    // Brinelings from Mossbrook.
    const Case cases[] = {
        {{"Bootstrap/010 Tidewharf", "Bootstrap/001 World"}, nullptr, "Tidewharf", "My Worlds", "My Vivizadav"},
        {{"Bootstrap/001 World"}, nullptr, "Ambervale", "My Worlds", "My Vivizadav"},
        {{"Bootstrap/001 Main"}, "Bootstrap/brinemap.2er", "Brinelings", "My Worlds", "Exported Vivizadav"},
        {{"Bootstrap/001 Main"}, nullptr, "Mossbrook", "Worlds", "Exported Vivizadav"},
    };
    for (const Case& test : cases) {
        // A new place for each row, or the bootstrap folders of earlier rows would still be there
        // and decide the game.
        OwnSettings place;
        place.MakeFolders(test.folders);
        // Both spellings of each folder exist, so the choice between them can only come from the
        // game.
        place.MakeFolders({"Worlds", "My Worlds", "My Vivizadav", "Exported Vivizadav", "Images"});
        // This is a file, not a folder, so the setting falls back to ".".
        place.Write("Sounds");
        if (test.file) place.Write(test.file);
        EXPECT_EQ(Generate(), "machine.cfg not found - generated a default for " + std::string(test.name) + ".\n");
        EXPECT_EQ(Get("Game Name"), test.name);
        EXPECT_EQ(Get("Worlds Directory"), test.worlds) << test.name;
        EXPECT_EQ(Get("Exported Vivizadav Directory"), test.exports) << test.name;
        EXPECT_EQ(Get("Images Directory"), "Images");
        EXPECT_EQ(Get("Sounds Directory"), ".");
    }
}

TEST_F(DefaultMachineConfigTest, LeavesOtherFoldersAlone) {
    EXPECT_EQ(Generate(), "");
    own.Write("Bootstrap");
    EXPECT_EQ(Generate(), "");
    // The file has to go before a folder of the same name can be made.
    std::filesystem::remove("Bootstrap");
    own.MakeFolders({"Bootstrap/020 Something"});
    EXPECT_EQ(Generate(), "");
    EXPECT_FALSE(std::filesystem::exists("machine.cfg"));
}

// Whatever lies in the folder of worlds is a world that can be deleted.
TEST_F(DefaultMachineConfigTest, GivesWorldsAFolderOfTheirOwn) {
    own.MakeFolders({"Bootstrap/001 World"});
    Generate();
    EXPECT_EQ(Get("Worlds Directory"), "My Worlds");
    // Only the bootstrap folder was there before, so generating has made this one.
    EXPECT_TRUE(std::filesystem::is_directory("My Worlds"));
}

TEST_F(DefaultMachineConfigTest, FindsTheGameThatTidewharfExtends) {
    // Both names lie beside the game's folder and the short one is taken for the paths, while the
    // name stays "Ambervale". The subfolders are written although ../AV is empty.
    own.MakeFolders({"Bootstrap/010 Tidewharf", "../Ambervale", "../AV"});
    Generate();
    EXPECT_EQ(Get("Win32 Auxiliary Game Name 1"), "Ambervale");
    EXPECT_EQ(Get("Auxiliary 1 Main Directory"), "../AV/");
    EXPECT_EQ(Get("Auxiliary 1 Worlds Directory"), "../AV/My Worlds/");
    EXPECT_EQ(Get("Auxiliary 1 Resource Files Directory"), "../AV/My Agents/");
}
