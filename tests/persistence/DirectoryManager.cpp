/*
 * Checks how DirectoryManager turns the settings of a game into paths. A test changes settings
 * through GameFolder, whose folder is the current directory, lets Read load them, and then asks
 * Get or the manager itself for the folders. The manager's methods are static and answer from the
 * last reading, so tests that change a setting read again before they look. What a split
 * installation puts under the user's documents lies outside the temporary game and is cleared
 * separately.
 */
#include "persistence/DirectoryManager.h"

#include <gmock/gmock.h>

#include "platform/Files.h"
#include "platform/SystemInfo.h"
#include "tests/persistence/GameFolder.h"

namespace fs = std::filesystem;
using namespace std::string_literals;
using testing::HasSubstr;
using testing::internal::CaptureStderr;
using testing::internal::CaptureStdout;
using testing::internal::GetCapturedStderr;
using testing::internal::GetCapturedStdout;

namespace {

class DirectoryManagerTest : public testing::Test {
  protected:
    // A run that was cut short can leave worlds here, and those would turn a later automatic
    // decision towards a split installation.
    void SetUp() override { fs::remove_all(ours); }
    void TearDown() override { fs::remove_all(ours); }

    // What the manager says about the split.
    static std::string Read(bool expected = true) {
        CaptureStdout();
        EXPECT_EQ(DirectoryManager::ReadFromConfigurationFiles(), expected);
        return GetCapturedStdout();
    }
    static std::string Get(int32_t kind, bool writable = false) {
        return DirectoryManager::GetDirectory(kind, 0, writable);
    }

    GameFolder game;
    const std::string ours = platform::GetDocumentsDirectory().value() + "/Quillarks/";
    const std::string root = ours + "Testgame/";
};

TEST_F(DirectoryManagerTest, MakesTheDefaultFoldersOfAGame) {
    game.Set(MachineConfig(), "Sounds Directory", "Noises");
    // A folder that a setting names has to exist, or the reading fails as in
    // ReportsWhatItCannotUse. The default folders in the list below are made by the reading
    // itself.
    fs::create_directories("Noises");
    EXPECT_EQ(Read(), "Split install: OFF (SplitDirectory=0 in user.cfg)\n");
    for (const auto& [kind, path] :
         {std::pair(MainDirectory, "./"), std::pair(SoundsDirectory, "./Noises/"),
          std::pair(ImagesDirectory, "./Images/"), std::pair(WorldsDirectory, "./My Worlds/"),
          std::pair(ExportedQuillarksDirectory, "./My Vivizadav/"), std::pair(UsersDirectory, "./"),
          std::pair(ShadersDirectory, "./Shaders/")}) {
        EXPECT_EQ(Get(kind), path);
        EXPECT_EQ(Get(kind, true), path);
        EXPECT_TRUE(fs::is_directory(path)) << path;
    }
    EXPECT_FALSE(fs::exists("Users"));
}

TEST_F(DirectoryManagerTest, KnowsBothNamesOfExportedCreatures) {
    // The existing folder decides between the two default names; without it the answer is ./My
    // Vivizadav/, as in the first test. A setting, further down, goes before both.
    fs::create_directories("My Quillarks");
    Read();
    EXPECT_EQ(Get(ExportedQuillarksDirectory), "./My Quillarks/");
    fs::create_directories("Away");
    game.Set(MachineConfig(), "Exported Quillarks Directory", "Away");
    Read();
    EXPECT_EQ(Get(ExportedQuillarksDirectory), "./Away/");
}

TEST_F(DirectoryManagerTest, OnlyOneGameHasUsers) {
    game.Set(MachineConfig(), "Game Name", "Tidewharf");
    Read();
    EXPECT_EQ(Get(UsersDirectory), "./Users/");
}

TEST_F(DirectoryManagerTest, EndsTheAuxiliaryDirectoriesAtTheFirstGap) {
    for (const char* path : {"a/Images", "c/Images"}) fs::create_directories(path);
    game.Set(MachineConfig(), "Auxiliary 1 Images Directory", "a\\Images\\");
    game.Set(MachineConfig(), "Auxiliary 3 Images Directory", "c/Images");
    game.Set(MachineConfig(), "Auxiliary 1 Sounds Directory", "missing");
    // Entry 2 is absent, so the count for images stops at the game's own folder and entry 1, and
    // c/Images is not reached although it exists. The sounds entry names a missing folder; it is
    // dropped and the reading still succeeds, unlike with a missing folder of the game itself.
    Read();
    EXPECT_EQ(DirectoryManager::GetDirectoryCount(ImagesDirectory), 2);
    EXPECT_EQ(DirectoryManager::GetDirectory(ImagesDirectory, 1, false), "a\\Images\\");
    EXPECT_EQ(DirectoryManager::GetDirectoryCount(SoundsDirectory), 1);

    // The main entry may be another one, for the kinds that have it.
    game.Set(MachineConfig(), "Main Auxiliary", "1");
    Read();
    EXPECT_EQ(DirectoryManager::GetMainDirectory(ImagesDirectory), "a\\Images\\");
    EXPECT_EQ(DirectoryManager::GetMainDirectory(WorldsDirectory), "./My Worlds/");
}

TEST_F(DirectoryManagerTest, ReportsWhatItCannotUse) {
    game.Set(MachineConfig(), "Images Directory", "nowhere");
    CaptureStderr();
    Read(false);
    EXPECT_THAT(GetCapturedStderr(), HasSubstr("NLE0002: The following directory doesn't exist:\nnowhere/\n"));
    game.Set(MachineConfig(), "Main Directory", "");
    CaptureStderr();
    Read(false);
    EXPECT_THAT(GetCapturedStderr(), HasSubstr("NLE0001: 'Main Directory' setting not found."));

    // Kinds run from 0 to 15, so 16 is the first one out of range. The failed reading left no
    // entries for images, hence the 0 in the second message. Both calls give empty text and go on.
    CaptureStderr();
    EXPECT_EQ(DirectoryManager::GetDirectory(16, 0, false), "");
    EXPECT_EQ(DirectoryManager::GetDirectory(ImagesDirectory, 1, false), "");
    EXPECT_EQ(GetCapturedStderr(),
              "Tried to read directory 16 when we only have 16\n"
              "Tried to read auxiliary 1 when we only have 0 for directory 2\n");
}

TEST_F(DirectoryManagerTest, KeepsWhatTheUserMakesApartInASplitInstallation) {
    game.Set(UserConfig(), "SplitDirectory", "1");
    // This folder does not exist, yet the reading succeeds: in a split installation the journal
    // goes to the user's side whatever the setting says.
    game.Set(MachineConfig(), "Journal Directory", "elsewhere");
    EXPECT_EQ(Read(), "Split install: ON (SplitDirectory=1 in user.cfg) - user data under " + root + "\n");
    EXPECT_EQ(Get(SoundsDirectory), "./Sounds/");
    EXPECT_EQ(Get(SoundsDirectory, true), root + "Sounds/");
    EXPECT_EQ(Get(MainDirectory, true), root);
    EXPECT_EQ(Get(BootstrapDirectory, true), "./Bootstrap/");
    for (const bool writable : {false, true}) EXPECT_EQ(Get(JournalDirectory, writable), root + "Journal/");
    EXPECT_TRUE(fs::is_directory(root + "Journal"));
}

// Folders that the maker had nothing for are missing, and not even the administrator can make any here.
TEST_F(DirectoryManagerTest, MakesUpForFoldersThatAWriteProtectedGameLacks) {
    game.Set(UserConfig(), "SplitDirectory", "1");
    // No folder can be created in /proc/self, so the missing Sounds cannot be added there and
    // reading falls back to the user's folder, the same as writing.
    game.Set(MachineConfig(), "Main Directory", "/proc/self");
    Read();
    for (const bool writable : {false, true}) EXPECT_EQ(Get(SoundsDirectory, writable), root + "Sounds/");
    EXPECT_EQ(DirectoryManager::GetUserDirectory(SoundsDirectory), "");
}

TEST_F(DirectoryManagerTest, DecidesByItselfWhetherToSplit) {
    UserConfig().Remove("SplitDirectory");
    EXPECT_EQ(Read(), "Split install: OFF (install directory is writable)\n");
    EXPECT_FALSE(fs::exists("split_install_test.tmp"));

    fs::create_directories(root + "My Worlds/Garden");
    // The folder startup does not count as a world of the installation, so the world under
    // Documents still decides. Pond does count and turns the split off again.
    fs::create_directories("My Worlds/startup");
    EXPECT_THAT(Read(), HasSubstr("Split install: ON (existing worlds found under Documents)"));
    fs::create_directories("My Worlds/Pond");
    EXPECT_EQ(Read(), "Split install: OFF (install directory is writable)\n");

    // As good as a directory that cannot be written, even for the administrator.
    fs::create_directories("split_install_test.tmp");
    EXPECT_THAT(Read(), HasSubstr("Split install: ON (install directory is not writable)"));
}

// Games that lack a folder name their own instead, and there lie the settings. Those that they extend do so, too.
TEST_F(DirectoryManagerTest, OnlyReadsWhereTheSettingsLie) {
    game.Write("machine.cfg");
    game.Write("Other/machine.cfg");
    fs::create_directories("Noises");
    fs::create_directory_symlink(".", "link");
    game.Set(MachineConfig(), "Auxiliary 1 Main Directory", "Other");
    for (const auto& [kind, name] :
         {std::pair(SoundsDirectory, "Sounds"s), std::pair(ShadersDirectory, "Shaders"s),
          std::pair(ExportedQuillarksDirectory, "Exported Vivizadav"s),
          std::pair(ResourceFilesDirectory, "Resource Files"s), std::pair(JournalDirectory, "Journal"s)}) {
        game.Set(MachineConfig(), "Auxiliary 1 " + name + " Directory", "other\\");
        // All but the last are ways to name the game's own folder: relative, through a parent,
        // through a link in another letter case, and absolute. Noises is the counterexample with a
        // folder of its own.
        for (const std::string& own : {"."s, "./"s, ".\\"s, "Noises/.."s, "LINK"s, game / "", "Noises"s}) {
            game.Set(MachineConfig(), name + " Directory", own);
            Read();
            EXPECT_EQ(own != "Noises", platform::GetFileInfo(Get(kind) + "machine.cfg").has_value()) << name << own;
            // Writing goes to a named folder directly in the game, not among the settings:
            // ./Noises/ loses its final slash, then its name, which leaves the dot.
            EXPECT_EQ(fs::path(Get(kind, true)).parent_path().parent_path(), ".") << name << own;
            EXPECT_EQ(DirectoryManager::GetDirectory(kind, 1, true), Get(kind, true)) << name << own;
            EXPECT_EQ(own == "Noises", DirectoryManager::GetUserDirectory(kind).empty()) << name << own;
        }
    }
}

// Strangers have made the worlds, but neither the folders beside them nor another game.
TEST_F(DirectoryManagerTest, FindsAGameWhoseWorldsLieInItsOwnFolder) {
    const TestFolder disk;
    disk.Write("Pictures/dot.s16", "x");
    fs::create_directories("Hill");
    for (const std::string& link :
         {std::string("Images"), std::string("Hill/Images"), std::string("Pond"), disk / "Images"})
        fs::create_directory_symlink(disk / "Pictures", link);
    // Leads from the game up to its parent and down again, which needs both temporary folders to
    // have the same parent.
    const std::string ofOtherGame = "../" + fs::path(disk.Path()).filename().string() + "/Images/";
    game.Set(MachineConfig(), "Auxiliary 1 Images Directory", ofOtherGame);
    for (const std::string& own : {std::string("."), std::string(".\\"), game / ""}) {
        game.Set(MachineConfig(), "Worlds Directory", own);
        Read();
        for (const std::string& folder : {Get(ImagesDirectory), game / "images/", ofOtherGame})
            EXPECT_TRUE(platform::GetFileInfo(folder + "DOT.s16")) << own << folder;
        EXPECT_TRUE(platform::GetFileInfo(Get(WorldsDirectory) + "hill")) << own;
        // Links inside a world or in place of one are not followed, and a detour through the
        // permitted Images does not help.
        for (const char* const link : {"Hill/Images", "Pond", "Images/../Pond"})
            EXPECT_FALSE(platform::GetFileInfo(Get(WorldsDirectory) + link)) << own << link;
    }
    // This list belongs to the whole process and would otherwise reach the tests that follow.
    platform::SetForeignDirectories({});
}

TEST_F(DirectoryManagerTest, GivesAWorldItsOwnFolders) {
    Read();
    std::string path;
    EXPECT_FALSE(DirectoryManager::GetWorldDirectory("Journal", path, true));
    EXPECT_EQ(path, "./My Worlds/Journal/");

    std::string loaded = "Garden";
    DirectoryManager::SetCurrentWorldName([&] { return loaded; });
    // Even when asked to create, it makes nothing for a world whose own folder is missing. Once
    // Garden exists, false just looks and true creates.
    EXPECT_FALSE(DirectoryManager::GetWorldDirectoryVersion(JournalDirectory, path, true)) << "no folder of the world";
    fs::create_directories("My Worlds/Garden");
    EXPECT_FALSE(DirectoryManager::GetWorldDirectoryVersion(JournalDirectory, path, false));
    EXPECT_TRUE(DirectoryManager::GetWorldDirectoryVersion(JournalDirectory, path, true));
    EXPECT_EQ(path, "./My Worlds/Garden/Journal/");
    EXPECT_TRUE(fs::is_directory(path));
    EXPECT_FALSE(DirectoryManager::GetWorldDirectory("Journal", path, false, "Pond"));
    EXPECT_EQ(path, "./My Worlds/Pond/Journal/");

    // With this folder in place, a world name of .. would lead to something that exists. The names
    // are refused as such, and the path is emptied rather than filled in as for Pond.
    fs::create_directories("Journal");
    for (const char* const name : {"..", ".", "Garden/.."}) {
        EXPECT_FALSE(DirectoryManager::GetWorldDirectory("Journal", path, true, name)) << name;
        EXPECT_EQ(path, "") << name;
    }
}

}  // namespace
