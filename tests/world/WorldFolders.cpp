#include <gmock/gmock.h>

#include <filesystem>

#include "platform/Files.h"
#include "script/compiler/MacroScript.h"
#include "script/scriptorium/Scriptorium.h"
#include "tests/world/WorldTest.h"

using testing::ElementsAre;

namespace {

// Photographs of the world, in the game's folder of images.
class WorldFolders : public WorldTest {
  protected:
    FilePath TakePhoto(const std::string& name) {
        game.Write("Images/" + name);
        const FilePath photo(name, ImagesDirectory);
        theWorld->RecordCreatedFile(photo);
        return photo;
    }
    void SaveAndLoad() {
        ASSERT_TRUE(theWorld->Save());
        ASSERT_TRUE(Load()) << loadError;
    }
    static bool IsIn(const std::string& folder, const std::string& name) {
        return Exists("My Worlds/Meadow/" + folder + "/" + name);
    }
};

}  // namespace

TEST_F(WorldFolders, MoveUnusedFilesToTheAttic) {
    const FilePath kept = TakePhoto("kept.s16");
    const FilePath givenUp = TakePhoto("given up.s16");
    SaveAndLoad();
    for (const FilePath& photo : {kept, givenUp}) theWorld->MarkFileForAttic(photo);
    theWorld->RecordCreatedFile(kept);
    SaveAndLoad();
    // The world that the backup holds may still need it.
    EXPECT_TRUE(Exists("Images/given up.s16"));
    SaveAndLoad();
    EXPECT_FALSE(Exists("Images/given up.s16"));
    EXPECT_TRUE(IsIn("Attic", "given up.s16"));
    EXPECT_TRUE(Exists("Images/kept.s16"));
    // A world that was not saved since then knows nothing of the move.
    ASSERT_TRUE(Load());
    EXPECT_TRUE(IsIn("Attic", "given up.s16"));
}

TEST_F(WorldFolders, MoveFilesOfAnUnsavedWorldToTheBasement) {
    TakePhoto("saved.s16");
    ASSERT_TRUE(theWorld->Save());
    TakePhoto("unsaved.s16");
    ASSERT_TRUE(Load()) << loadError;
    EXPECT_TRUE(Exists("Images/saved.s16"));
    EXPECT_FALSE(Exists("Images/unsaved.s16"));
    EXPECT_TRUE(IsIn("Basement", "unsaved.s16"));

    // A list that nobody can read does not keep the world from being loaded.
    game.Write("My Worlds/Meadow/Basement/ClimbingOutOfTheBasement", "damaged");
    EXPECT_TRUE(Load()) << loadError;
    EXPECT_TRUE(Exists("Images/saved.s16"));
}

TEST_F(WorldFolders, TakeNoNamesThatLeadElsewhere) {
    game.Write("victim.s16");
    theWorld->RecordCreatedFile(FilePath("victim.s16", NoDirectory));
    ASSERT_TRUE(Load()) << loadError;
    EXPECT_TRUE(Exists("victim.s16"));
}

TEST_F(WorldFolders, GiveCreaturesFromThePorchBack) {
    for (const char* name : {"new.creature", "known.creature", "excluded.creature"})
        game.Write(std::string("My Worlds/Meadow/Porch/") + name, "from the porch");
    game.Write("My Worlds/Meadow/Porch/letter.txt");
    const std::string exported = DirectoryManager::GetMainDirectory(ExportedQuillarksDirectory);
    game.Write(exported + "known.creature", "newer");
    theWorld->ExcludeFromPorch("excluded.creature");
    SaveAndLoad();
    EXPECT_EQ(platform::ReadWholeFile(exported + "new.creature"), "from the porch");
    EXPECT_EQ(platform::ReadWholeFile(exported + "known.creature"), "newer");
    EXPECT_FALSE(Exists(exported + "excluded.creature"));
    std::vector<std::string> left;
    ListFilesInDirectory("My Worlds/Meadow/Porch/", left, "*");
    EXPECT_THAT(left, ElementsAre("letter.txt"));

    // What cannot be taken over stays where it is.
    game.Write("My Worlds/Meadow/Porch/waiting.creature");
    std::filesystem::remove_all(exported);
    ASSERT_TRUE(Load());
    EXPECT_TRUE(IsIn("Porch", "waiting.creature"));
}

namespace {

class Bootstrap : public WorldTest {
  protected:
    Bootstrap() {
        game.Set(MachineConfig(), "Auxiliary 1 Bootstrap Directory", "Other Bootstrap/");
        AddFolder("Bootstrap/000 Switcher", 0);
        AddFolder("Bootstrap/001 Base", 1);
        AddFolder("Bootstrap/003 Tools", 3);
        AddFolder("Other Bootstrap/004 Guests", 4);
        DirectoryManager::ReadFromConfigurationFiles();
    }
    // Its event script is that of all folders; its install script adds its number to the sum of a game variable.
    void AddFolder(const std::string& path, int32_t number) {
        const std::string digit = std::to_string(number);
        game.Write(path + "/script.zlk", "addv game \"sum\" " + digit + "\nendm\nscrp 2 1 1 1\nouts \"" + digit +
                                             "\"\nendm\nscrp 2 1 1 10" + digit + "\nstop\nendm\n");
    }
    static int32_t GetSum() { return theWorld->gameVariables.GetInteger("sum"); }
    // The folder whose event script holds.
    static std::string GetLast() {
        const MacroScript* const script = theWorld->GetScriptorium().FindExactScript({2, 1, 1, 1});
        return script ? script->GetDebugInfo()->source : "";
    }
};

}  // namespace

TEST_F(Bootstrap, FillsANewWorldOnce) {
    ASSERT_TRUE(Load("New")) << loadError;
    EXPECT_EQ(GetSum(), 1 + 3 + 4);
    ASSERT_TRUE(theWorld->Save());
    ASSERT_TRUE(Load("New"));
    EXPECT_EQ(GetSum(), 1 + 3 + 4);
}

TEST_F(Bootstrap, AddsNewFoldersBelowLaterOnes) {
    ASSERT_TRUE(Load("New")) << loadError;
    ASSERT_TRUE(theWorld->Save());
    AddFolder("Bootstrap/002 Extra", 20);
    ASSERT_TRUE(Load("New"));
    EXPECT_EQ(GetSum(), 1 + 3 + 4 + 20);
    EXPECT_THAT(GetLast(), testing::HasSubstr("\"4\""));
}

TEST_F(Bootstrap, LeavesOutWhatIsSwitchedOffForTheWorld) {
    game.Write("My Worlds/New/engine_no_auxiliary_bootstrap_1", "1");
    ASSERT_TRUE(Load("New")) << loadError;
    EXPECT_EQ(GetSum(), 1 + 3);
    ASSERT_TRUE(Load("Another")) << loadError;
    EXPECT_EQ(GetSum(), 1 + 3 + 4);
    EXPECT_EQ(platform::ReadWholeFile("My Worlds/Another/engine_no_auxiliary_bootstrap_1"), "0");
}

TEST_F(Bootstrap, RunsAScriptOfTheWorldOnce) {
    game.Write("My Worlds/New/magic.zlk", "addv game \"sum\" 100");
    ASSERT_TRUE(Load("New")) << loadError;
    EXPECT_EQ(GetSum(), 1 + 3 + 4 + 100);
    EXPECT_FALSE(Exists("My Worlds/New/magic.zlk"));
}

TEST_F(Bootstrap, StartsWithTheSwitcherAlone) {
    game.Write("Bootstrap/000 Switcher/script.zlk", "addv game \"sum\" 1000");
    ASSERT_TRUE(Load("Startup")) << loadError;
    EXPECT_EQ(GetSum(), 1000);
}

TEST_F(WorldFolders, AreListedWithTheirPasswords) {
    for (const char* name : {"Startup", "startup", ".hidden", "Pond"})
        std::filesystem::create_directory("My Worlds/" + std::string(name));
    theWorld->password = "sesame";
    ASSERT_TRUE(theWorld->Save());
    EXPECT_EQ(theWorld->ListWorlds(), 2);
    EXPECT_THAT(theWorld->worldNames, ElementsAre("Meadow", "Pond"));
    MakeWorld();
    EXPECT_EQ(theWorld->GetPassword(0), "sesame");
    EXPECT_EQ(theWorld->GetPassword(1), "");
    EXPECT_EQ(theWorld->GetPassword(2), "");
    EXPECT_EQ(std::filesystem::status(archive).permissions(),
              std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
}
