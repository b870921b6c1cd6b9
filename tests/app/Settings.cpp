/*
 * Tests App::LoadConfiguration, which brings together machine.cfg, user.cfg and the registry. Each
 * test writes files or registry entries, loads, and then looks at the config objects, the game
 * name, the dialect or what was written back. OwnSettings supplies the folder and the registry,
 * and its Restart separates one run of the program from the next.
 */
#include "app/settings/Settings.h"

#include <gtest/gtest.h>

#include "common/Registry.h"
#include "sound/music/MusicFile.h"
#include "tests/app/OwnSettings.h"

namespace {

class SettingsTest : public testing::Test {
  protected:
    static std::string GetRegistered(const std::string& game, const std::string& name,
                                     const std::string& maker = "Keldmark Development") {
        Registry registry;
        registry.SetProductKey(game, maker);
        std::string value;
        registry.GetString(name, value, false);
        return value;
    }
    static void Register(const std::string& game, const std::string& name, const std::string& value) {
        Registry registry;
        registry.SetProductKey(game);
        registry.SetString(name, value);
    }

    // Built anew for each test before its body runs, so files named without a folder lie in the
    // game folder.
    OwnSettings own;
    App& app = GetApp();
};

}  // namespace

TEST_F(SettingsTest, MakesTheGameKnownToOtherPrograms) {
    own.MakeFolders({"Noises"});
    own.Write("machine.cfg", "\"Game Name\" Meadow\n\"Main Directory\" .\n\"Sounds Directory\" Noises/\n");
    ASSERT_TRUE(app.LoadConfiguration());
    EXPECT_EQ(app.myGameName, "Meadow");
    for (const char* const maker : {"Keldmark Development", "Orrowline Technology"}) {
        EXPECT_EQ(GetRegistered("Quillarks Engine", "Default Game", maker), "Meadow");
        // "." and "Noises/" are registered as full paths, since other programs have another
        // current directory.
        EXPECT_EQ(GetRegistered("Meadow", "Main Directory", maker), own.Path(""));
        EXPECT_EQ(GetRegistered("Meadow", "Sounds Directory", maker), own.Path("Noises/"));
    }

    // Whoever starts the game by its name from elsewhere gets there.
    std::filesystem::current_path("/");
    own.Restart("Meadow");
    ASSERT_TRUE(app.LoadConfiguration());
    // Path("") ends in a slash, which current_path() does not have; parent_path() removes it.
    EXPECT_EQ(std::filesystem::current_path(), std::filesystem::path(own.Path("")).parent_path());
}

TEST_F(SettingsTest, TakesOverWhatAnOlderInstallationKnows) {
    Register("Meadow", "Language", "de");
    Register("Meadow", "Worlds Directory", "Places");
    // An empty entry counts as none, so "Pictures" from the file stays.
    Register("Meadow", "Images Directory", "");
    own.Write("machine.cfg", "\"Game Name\" Other\n\"Images Directory\" Pictures\n");
    own.Restart("Meadow");
    ASSERT_TRUE(app.LoadConfiguration());
    // The name the program was started under beats the one in machine.cfg.
    EXPECT_EQ(app.myGameName, "Meadow");
    EXPECT_EQ(UserConfig().GetString("Language"), "de");
    EXPECT_EQ(MachineConfig().GetString("Worlds Directory"), "Places");
    EXPECT_EQ(MachineConfig().GetString("Images Directory"), "Pictures");

    // Both files exist now: what they say holds.
    UserConfig().Set("Language", "en");
    // Memory is forgotten here, so "en" must have been stored and must win over the "de"
    // registered at first.
    own.Restart("Meadow");
    ASSERT_TRUE(app.LoadConfiguration());
    EXPECT_EQ(UserConfig().GetString("Language"), "en");

    // A user who deletes the settings gets the usual ones: what reading has left in the registry is no wish.
    own.Restart("Meadow");
    // Deleted only after Restart, when the old config object is gone and can no longer write the
    // file.
    std::filesystem::remove("user.cfg");
    ASSERT_TRUE(app.LoadConfiguration());
    EXPECT_EQ(UserConfig().GetString("FlightRecorderMask"), "33");
    EXPECT_EQ(UserConfig().GetString("FullScreen"), "1");
}

TEST_F(SettingsTest, MakesNoGameOfANameThatNobodyKnows) {
    // No such game is registered. Loading still succeeds, but the name is dropped and no file is
    // created for it.
    own.Restart("Medow");
    ASSERT_TRUE(app.LoadConfiguration());
    EXPECT_EQ(app.myGameName, "");
    EXPECT_FALSE(std::filesystem::exists("machine.cfg"));
}

TEST_F(SettingsTest, BorrowsFromInstalledGames) {
    Register("Pond", "Images Directory", "/pond/Images/");
    Register("Hill", "Images Directory", "/hill/Images/");
    // Pond's registered images replace "old", while its sounds are not registered and stay "kept".
    // Number 3 comes without a number 2, and nothing is borrowed for it although Hill is
    // registered.
    own.Write("machine.cfg",
              "\"Win32 Auxiliary Game Name 1\" Pond\n\"Auxiliary 1 Images Directory\" old\n"
              "\"Auxiliary 1 Sounds Directory\" kept\n\"Win32 Auxiliary Game Name 3\" Hill\n");
    own.Write("user.cfg");
    ASSERT_TRUE(app.LoadConfiguration());
    EXPECT_EQ(MachineConfig().GetString("Auxiliary 1 Images Directory"), "/pond/Images/");
    EXPECT_EQ(MachineConfig().GetString("Auxiliary 1 Sounds Directory"), "kept");
    EXPECT_FALSE(MachineConfig().HasKey("Auxiliary 3 Images Directory"));
}

TEST_F(SettingsTest, KnowsTheDialectOfEachGame) {
    // Names must match in case. A Dialect entry goes before the name, so Brinelings with "Dialect
    // 1" becomes Mossbrook.
    const std::pair<const char*, Dialect> cases[] = {
        {"\"Game Name\" Meadow", Dialect::Standard},
        {"\"Game Name\" Mossbrook", Dialect::Mossbrook},
        {"\"Game Name\" \"Quillarks Pebbleton\"", Dialect::Mossbrook},
        {"\"Game Name\" Brinelings", Dialect::Brinelings},
        {"\"Game Name\" brinelings", Dialect::Standard},
        {"\"Game Name\" Brinelings\nDialect 1", Dialect::Mossbrook},
        {"\"Game Name\" Brinelings\nDialect none", Dialect::Standard},
    };
    for (const auto& [settings, dialect] : cases) {
        // Without this, a row that expects Standard could pass or fail by the dialect of the row
        // before.
        own.Restart();
        own.Write("machine.cfg", settings);
        // Emptied for each row, as a Brinelings row leaves LockResolution in it. That line depends
        // on the dialect found, not on the name: the last two rows must not get it.
        own.Write("user.cfg");
        ASSERT_TRUE(app.LoadConfiguration());
        EXPECT_EQ(theDialect, dialect) << settings;
        EXPECT_EQ(own.Read("user.cfg"), dialect == Dialect::Brinelings ? "LockResolution 1\r\n" : "") << settings;
    }
}

TEST_F(SettingsTest, RefusesMalformedFiles) {
    for (const char* const file : {"machine.cfg", "user.cfg"}) {
        own.Write("machine.cfg", "\"Game Name\" Meadow");
        own.Write("user.cfg", "FullScreen 0");
        // Replaces one of the two good files. When user.cfg is the bad one, machine.cfg is fine
        // and names Meadow, yet the game name must not change.
        own.Write(file, "too many words");
        own.Restart("Before");
        EXPECT_FALSE(app.LoadConfiguration()) << file;
        EXPECT_EQ(app.myGameName, "Before");
        // Destroys the config objects before the file is read, so anything they might write on
        // their way out would show.
        own.Restart();
        EXPECT_EQ(own.Read(file), "too many words");
    }
}

TEST_F(SettingsTest, ChoosesTheMusicFile) {
    EXPECT_EQ(GetDefaultMusicFile(), "music.mng");
    UserConfig().Load("user.cfg");
    // An empty value is a choice too: it gives no file name instead of the usual one.
    UserConfig().Set("Default Munge", "");
    EXPECT_EQ(GetDefaultMusicFile(), "");
}
