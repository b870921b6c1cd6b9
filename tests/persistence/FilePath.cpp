/*
 * Checks where FilePath looks for a file by name and kind, and where it would put a new one. The
 * fixture sets up the places that compete: the user's folder, the loaded world, the game and two
 * auxiliary games. Tests put one-byte files there with Touch and compare the path that comes back.
 * Later ones cover names that lead out of the directory, the round trip through QuillarksArchive
 * and the listing of folders.
 */
#include "persistence/FilePath.h"

#include <gmock/gmock.h>

#include <fstream>
#include <sstream>

#include "persistence/QuillarksArchive.h"
#include "platform/SystemInfo.h"
#include "tests/persistence/GameFolder.h"

namespace fs = std::filesystem;
using testing::ElementsAre;

namespace {

// A split installation with two auxiliary games and a loaded world.
class FilePathTest : public testing::Test {
  protected:
    void SetUp() override {
        fs::remove_all(user);
        // The reading drops auxiliary folders that do not exist, so they have to be made before
        // it.
        for (const char* path : {"a/Images", "b/Images"}) fs::create_directories(path);
        game.Set(MachineConfig(), "Auxiliary 1 Images Directory", "a/Images/");
        game.Set(MachineConfig(), "Auxiliary 2 Images Directory", "b/Images/");
        game.Set(UserConfig(), "SplitDirectory", "1");
        testing::internal::CaptureStdout();
        ASSERT_TRUE(DirectoryManager::ReadFromConfigurationFiles());
        testing::internal::GetCapturedStdout();
        fs::create_directories(user + "My Worlds/Garden");
        DirectoryManager::SetCurrentWorldName([] { return "Garden"; });
    }
    void TearDown() override { fs::remove_all(user); }

    static void Touch(const std::string& path) {
        fs::create_directories(fs::path(path).parent_path());
        std::ofstream(path) << "x";
    }
    static std::string Find(const std::string& name, int32_t kind = ImagesDirectory) {
        return FilePath(name, kind).GetFullPath();
    }

    GameFolder game;
    const std::string user = platform::GetDocumentsDirectory().value() + "/Quillarks/Testgame/";
    const std::string world = user + "My Worlds/Garden/Images/";
};

// Each place that gets the file hides those before it.
TEST_F(FilePathTest, SearchesThePlacesInOrder) {
    // A file that exists nowhere still gets a path, the one in the user's folder; Exists tells the
    // difference.
    EXPECT_EQ(Find("tree.s16"), user + "Images/tree.s16");
    EXPECT_FALSE(FilePath("tree.s16", ImagesDirectory).Exists());
    // From the last place searched to the first: auxiliary 1 goes before auxiliary 2, the game
    // before both, the world before the game, and the user's folder before the world.
    for (const std::string& directory :
         {std::string("b/Images/"), std::string("a/Images/"), std::string("./Images/"), world, user + "Images/"}) {
        Touch(directory + "tree.s16");
        EXPECT_EQ(Find("tree.s16"), directory + "tree.s16");
        EXPECT_TRUE(FilePath("tree.s16", ImagesDirectory).Exists());
    }
}

TEST_F(FilePathTest, TakesPicturesInOtherFormats) {
    // Each format added here is preferred to those before it, and s16, the one asked for, wins.
    // The dot inside the name shows that the last extension alone is exchanged.
    for (const char* extension : {"bmp", "s32", "c16", "s16"}) {
        Touch(std::string("./Images/big.tree.") + extension);
        EXPECT_EQ(Find("big.tree.s16"), std::string("./Images/big.tree.") + extension);
    }
    Touch("./Sounds/tree.c16");
    EXPECT_FALSE(FilePath("tree.s16", SoundsDirectory).Exists());
    // The place counts more than the format: the s32 of the user hides the s16 of the game.
    Touch(user + "Images/big.tree.s32");
    EXPECT_EQ(Find("big.tree.s16"), user + "Images/big.tree.s32");
}

TEST_F(FilePathTest, PutsNewFilesWhereTheyAreFoundFirst) {
    const auto put = [](const std::string& name, bool forced) {
        return FilePath(name, ImagesDirectory, forced).GetPathForNewFile();
    };
    Touch("./Images/tree.s16");
    Touch(user + "Images/pond.s32");
    Touch(world + "lily.s16");
    EXPECT_EQ(put("tree.s16", false), user + "Images/tree.s16") << "an installed file stays";
    EXPECT_EQ(put("pond.s16", false), user + "Images/pond.s16") << "in its own format";
    EXPECT_EQ(put("lily.s16", false), world + "lily.s16") << "over the earlier one";

    // Forced paths go to the world even though its folder is gone and the user has pond.s32; the
    // folder is made on the way.
    fs::remove_all(world);
    EXPECT_EQ(put("pond.s16", true), world + "pond.s16");
    EXPECT_TRUE(fs::is_directory(world));
    EXPECT_EQ(FilePath("lily.s16", ImagesDirectory, true).GetFullPath(), world + "lily.s16");
}

TEST_F(FilePathTest, StaysInItsDirectory) {
    // This file exists, so a name that led out to it would be noticed.
    Touch("./machine.cfg");
    Touch("./Images/birds/wren.s16");
    EXPECT_EQ(Find("birds\\wren.s16"), "./Images/birds\\wren.s16");
    for (const char* name : {"../machine.cfg", "birds/../../machine.cfg", "..\\machine.cfg", "/etc/passwd", ".."}) {
        const FilePath path(name, ImagesDirectory, true);
        std::string found;
        EXPECT_EQ(path.GetFullPath(), "") << name;
        EXPECT_EQ(path.GetPathForNewFile(), "") << name;
        EXPECT_FALSE(path.Find(found, true) || path.Exists()) << name;
    }
    EXPECT_EQ(Find("../machine.cfg", NoDirectory), "../machine.cfg") << "this is a path already";
}

TEST_F(FilePathTest, ForgetsInAnArchiveWhereTheFileWas) {
    Touch(world + "tree.s16");
    const FilePath found("tree.s16", ImagesDirectory), missing("pond.s16", ImagesDirectory, true);
    std::stringstream stream;
    {
        QuillarksArchive archive(stream, QuillarksArchive::CurrentVersion);
        archive.Write(found);
        archive.Write(missing);
        archive.Write(FilePath());
    }
    // The files change while the paths are stored, so a remembered location would show.
    fs::remove(world + "tree.s16");
    Touch(world + "pond.s16");
    QuillarksArchive archive(stream);
    FilePath paths[3];
    for (FilePath& path : paths) archive.Read(path);
    EXPECT_EQ(paths[0].GetFullPath(), user + "Images/tree.s16") << "where a new one would be";
    EXPECT_EQ(paths[1].GetFullPath(), world + "pond.s16");
    // Equality ignores letter case and holds although this path was made without the third
    // argument. The kind does count.
    EXPECT_EQ(paths[1], FilePath("Pond.S16", ImagesDirectory));
    EXPECT_FALSE(paths[1] == FilePath("pond.s16", BackgroundsDirectory, true));
    EXPECT_EQ(paths[2], FilePath());
}

// They come from anybody.
TEST_F(FilePathTest, TakesNoPathOfItsOwnFromAnArchive) {
    Touch("./Images/tree.s16");
    const std::pair<std::string, std::string> cases[] = {
        {game.Write("elsewhere/tree.s16"), ""},
        {"Images/../Images/tree.s16", ""},
        {"Images/tree.s16", "./Images/tree.s16"},
    };
    // Neither number names a directory. From an archive they do not make the name a path in its
    // own right, as NoDirectory does in StaysInItsDirectory; a plain name below Images is
    // recognised as a picture instead.
    for (const auto& [name, found] : cases)
        for (const int32_t kind : {int32_t(NoDirectory), int32_t(DirectoryKindCount)}) {
            std::stringstream stream;
            {
                QuillarksArchive archive(stream, QuillarksArchive::CurrentVersion);
                archive.Write(kind);
                archive.Write(name);
                archive.Write(false);
            }
            QuillarksArchive archive(stream);
            FilePath path;
            archive.Read(path);
            EXPECT_EQ(path.GetFullPath(), found) << name;
        }
}

TEST_F(FilePathTest, ListsFilesAndSubdirectories) {
    for (const char* path : {"d/b.wav", "d/A.wav", "d/c.txt", "d/sub/x.wav", "d/.hidden/y", "d/Other/z"}) Touch(path);
    std::vector<std::string> names;
    EXPECT_TRUE(ListFilesInDirectory("d/", names, "*.wav"));
    EXPECT_THAT(names, ElementsAre("A.wav", "b.wav"));
    // Without a match the result is false, and the names gathered so far stay as they are.
    EXPECT_FALSE(ListFilesInDirectory("d/", names, "*.mid"));
    EXPECT_FALSE(ListFilesInDirectory("missing/", names, "*"));
    EXPECT_EQ(names.size(), 2u);
    names.clear();
    EXPECT_TRUE(ListSubdirectories("d/", names));
    EXPECT_THAT(names, ElementsAre("Other", "sub"));
}

}  // namespace
