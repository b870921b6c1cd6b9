/*
 * Tests asset updates that are staged in a folder now and installed by ApplyPendingUpdates at a
 * later start. DeferAssetUpdate writes the new files and a manifest there; ApplyPendingUpdates
 * reads the manifest, moves the files to their targets and cleans up. Some tests go through
 * DeferAssetUpdate, while others write manifest and staged files by hand to reach states such as a
 * blocked target or an interrupted start. The outcome is read from the files themselves.
 */
#include "app/assets/PendingUpdates.h"

#include <gmock/gmock.h>

#include "platform/Files.h"
#include "tests/persistence/GameFolder.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// After this line each record takes three lines: staged name, target path, group. The group may be
// empty. Where a manifest is put together, the parentheses make a std::string first, since two
// character arrays cannot be added.
constexpr char header[] = "ozm pending asset updates 1\n";

class PendingUpdates : public testing::Test {
  protected:
    PendingUpdates() {
        for (const char* const name : {"Images/old.c16", "Catalogue/old.catalogue"}) game.Write(name, "old");
        // Keeps what reading the directories prints out of the test output.
        testing::internal::CaptureStdout();
        EXPECT_TRUE(DirectoryManager::ReadFromConfigurationFiles());
        testing::internal::GetCapturedStdout();
        images = DirectoryManager::GetMainDirectory(ImagesDirectory);
        std::filesystem::create_directory(folder);
    }
    // The deferred set outlives a test, so the next one would otherwise start with these paths.
    ~PendingUpdates() override { ClearDeferredAssetSet(); }

    static FileContent MakeFile(const std::string& path, const std::string& bytes) {
        return {path, std::make_shared<const std::string>(bytes)};
    }
    // A file that cannot be read gives "none", so no test file may have that content.
    static std::string Read(const std::string& path) { return platform::ReadWholeFile(path).value_or("none"); }
    static std::vector<std::string> List(const std::string& directory) {
        std::vector<std::string> names;
        // Subfolders are listed too, as "taken" shows below. The result is used without a check,
        // so the directory must be one that can be listed.
        const auto files = platform::ListDirectory(directory, "*");
        for (const platform::DirectoryEntry& file : *files) names.push_back(file.name);
        return names;
    }
    // Names and contents in the folder are those of the staged files.
    void Stage(const std::string& manifest, std::initializer_list<std::string> staged) {
        game.Write(folder + "/pending.manifest", manifest);
        for (const std::string& name : staged) game.Write(folder + "/" + name, "new " + name);
    }

    GameFolder game;
    const std::string folder = "Journal/Pending Asset Updates";
    std::string images;
};

}  // namespace

TEST_F(PendingUpdates, WaitForTheNextStart) {
    const std::string path = images + "old.c16";
    EXPECT_TRUE(DeferAssetUpdate({MakeFile(path, "newer"), MakeFile(images + "other.hed", "header")}));
    EXPECT_THAT(GetDeferredAssetSet(), ElementsAre(path, images + "other.hed"));
    EXPECT_EQ(Read(path), "old");
    // Two staged files and the manifest.
    EXPECT_THAT(List(folder), SizeIs(3));
    const auto updates = LoadPendingManifest();
    ASSERT_THAT(*updates, SizeIs(2));
    EXPECT_EQ((*updates)[0].group, (*updates)[1].group);
    // A group is named after the staged name of its first file.
    EXPECT_EQ((*updates)[0].group, (*updates)[0].stagedName);
    EXPECT_EQ((*updates)[0].stagedName.find(HashPathName(path) + "_"), 0u);

    // This covers one of the two files only: both updates wait, the newer one behind.
    EXPECT_TRUE(DeferAssetUpdate({MakeFile(path, "newest")}));
    EXPECT_THAT(*LoadPendingManifest(), SizeIs(3));
    // This takes the place of the last one.
    EXPECT_TRUE(DeferAssetUpdate({MakeFile(path, "newest of all")}));
    EXPECT_THAT(*LoadPendingManifest(), SizeIs(3));
    // Three staged files and the manifest: the replaced one has left no file behind.
    EXPECT_THAT(List(folder), SizeIs(4));

    ApplyPendingUpdates();
    // Three updates ran in order, two of them for this path, and the last one wins.
    EXPECT_EQ(Read(path), "newest of all");
    EXPECT_EQ(Read(images + "other.hed"), "header");
    EXPECT_THAT(List(folder), IsEmpty());
    EXPECT_THAT(List(images), ElementsAre("old.c16", "other.hed"));
}

TEST_F(PendingUpdates, AreDroppedWhenTheFileWasInstalledMeanwhile) {
    const FileContent file = MakeFile(images + "old.c16", "newer");
    ASSERT_TRUE(DeferAssetUpdate({file}));
    // Another path leaves the update alone, so its staged file and the manifest remain. Dropping
    // the right path removes both.
    DropPendingUpdates({MakeFile(images + "other.c16", "")});
    EXPECT_THAT(List(folder), SizeIs(2));
    DropPendingUpdates({file});
    EXPECT_THAT(List(folder), IsEmpty());
}

TEST_F(PendingUpdates, CannotLeaveTheGame) {
    game.Write("notes.txt", "mine");
    const std::string outside = std::filesystem::current_path().string() + "/notes.txt";
    // A line break in a path would split its manifest record. The length 8 is given because a
    // plain C string would end at the zero byte. Each bad path comes with a good one, which must
    // be refused along with it.
    for (const std::string& path :
         {outside, images + "../notes.txt", images + "a\nb.c16", images + std::string("a\0/b.c16", 8)})
        EXPECT_FALSE(DeferAssetUpdate({MakeFile(images + "old.c16", "new"), MakeFile(path, "new")})) << path;
    EXPECT_THAT(List(folder), IsEmpty());
    EXPECT_THAT(GetDeferredAssetSet(), IsEmpty());

    // Two records, each wrong at one end. The first would install "a" over the outside file. The
    // second has a staged name that climbs out of the folder, and would move the player's
    // notes.txt into the images as stolen.txt.
    Stage(header + ("a\n" + outside + "\na\n../../notes.txt\n") + images + "stolen.txt\n\n", {"a"});
    ApplyPendingUpdates();
    EXPECT_EQ(Read(outside), "mine");
    EXPECT_EQ(Read(images + "stolen.txt"), "none");

    // A game that lacks a folder names its own. There lie the settings, too.
    game.Set(MachineConfig(), "Images Directory", ".");
    // The images directory is now the game folder itself, so lying inside it is not enough to make
    // a path acceptable. The last path below reaches the same place with backslashes and another
    // case.
    DirectoryManager::ReadFromConfigurationFiles();
    for (const std::string& path : {outside, std::string("notes.txt"), std::string("././Images\\..\\Notes.txt")}) {
        EXPECT_FALSE(DeferAssetUpdate({MakeFile(path, "new")})) << path;
        Stage(header + ("a\n" + path + "\n\n"), {"a"});
        ApplyPendingUpdates();
        EXPECT_EQ(Read(outside), "mine") << path;
    }
}

// All files of a group or none; each group by itself.
TEST_F(PendingUpdates, AreInstalledByGroups) {
    // A folder with something in it cannot be replaced by a file, which makes the update of
    // "taken" fail.
    std::filesystem::create_directories("Images/taken/x");
    // Group g holds a, b and c, and c is blocked, so a and b must not stay installed either. d has
    // the empty group and goes through. "stray" is in no record and is deleted.
    Stage(header + ("a\n" + images + "old.c16\ng\n") + "b\n" + images + "new.c16\ng\n" + "c\n" + images + "taken\ng\n" +
              "d\n" + images + "single.c16\n\n",
          {"a", "b", "c", "d", "stray"});
    ApplyPendingUpdates();
    EXPECT_EQ(Read("Images/old.c16"), "old");
    EXPECT_EQ(Read("Images/single.c16"), "new d");
    EXPECT_THAT(List("Images"), ElementsAre("old.c16", "single.c16", "taken"));
    EXPECT_THAT(List(folder), ElementsAre("a", "b", "c", "pending.manifest"));

    std::filesystem::remove_all("Images/taken");
    ApplyPendingUpdates();
    EXPECT_EQ(Read("Images/old.c16"), "new a");
    EXPECT_EQ(Read("Images/new.c16"), "new b");
    EXPECT_EQ(Read("Images/taken"), "new c");
    EXPECT_THAT(List("Images"), ElementsAre("new.c16", "old.c16", "single.c16", "taken"));
    EXPECT_THAT(List(folder), IsEmpty());
}

TEST_F(PendingUpdates, KeepTheirOrder) {
    std::filesystem::create_directories("Images/taken/x");
    // c is not in the blocked group but has the same target as a. Were it installed at once, the
    // later run would put the older "new a" over it.
    Stage(header + ("a\n" + images + "old.c16\ng\n") + "b\n" + images + "taken\ng\n" + "c\n" + images + "old.c16\n\n",
          {"a", "b", "c"});
    ApplyPendingUpdates();
    EXPECT_EQ(Read("Images/old.c16"), "old");
    std::filesystem::remove_all("Images/taken");
    ApplyPendingUpdates();
    EXPECT_EQ(Read("Images/old.c16"), "new c");
    EXPECT_THAT(List(folder), IsEmpty());
}

// The program may have ended at any point of an earlier start.
TEST_F(PendingUpdates, GoOnWhereAStartHasEnded) {
    std::filesystem::create_directories("Images/taken/x");
    // Here the new file had reached its target and the old one its backup, so there is no staged
    // "moved". The next start must undo this: the old file returns, and the new one goes back to
    // the folder.
    game.Write("Images/moved.c16", "new");
    game.Write("Images/moved.c16.assetupdate.bak", "old");
    // Here only the backup had been made, so the target is missing until it is restored.
    game.Write("Images/lost.c16.assetupdate.bak", "old");
    // All four records have the empty group, which binds them like a named one: "taken" holds back
    // the others. "vanished" has neither staged file nor backup; its target stays as it is, and
    // the record does not stop the group in the second run.
    const std::string manifest = header + ("moved\n" + images + "moved.c16\n\n") + "vanished\n" + images +
                                 "old.c16\n\n" + "lost\n" + images + "lost.c16\n\n" + "c\n" + images + "taken\n\n";
    Stage(manifest, {"lost", "c"});
    ApplyPendingUpdates();
    for (const char* const name : {"moved", "lost", "old"})
        EXPECT_EQ(Read(std::string("Images/") + name + ".c16"), "old") << name;
    EXPECT_EQ(Read(folder + "/moved"), "new");
    EXPECT_THAT(List("Images"), ElementsAre("lost.c16", "moved.c16", "old.c16", "taken"));

    std::filesystem::remove_all("Images/taken");
    ApplyPendingUpdates();
    EXPECT_EQ(Read("Images/moved.c16"), "new");
    EXPECT_EQ(Read("Images/lost.c16"), "new lost");
    EXPECT_EQ(Read("Images/old.c16"), "old");
}

TEST_F(PendingUpdates, ReadEveryFormOfTheManifest) {
    const std::string path = images + "new.c16";
    // Without the known first line a record has two lines, name and path. An unknown first line is
    // therefore read as a name, as the third case shows. In the fourth, the record with an empty
    // name is skipped whole and b is still found, while c lacks its group line and is dropped as
    // cut off.
    const struct {
        std::string text;
        std::vector<std::string> names;
    } cases[] = {
        {"a\n" + path + "\nb\n" + path, {"a", "b"}},
        {"a\r\n" + path + "\r\nb\r\n", {"a"}},
        {"ozm pending asset updates 2\n" + path + "\na\n" + path + "\n", {"ozm pending asset updates 2", "a"}},
        {header + ("a\n" + path + "\n\n") + "\n" + path + "\n\nb\n" + path + "\nb\nc\n" + path, {"a", "b"}},
        {"", {}},
    };
    for (const auto& [text, names] : cases) {
        Stage(text, {});
        std::vector<std::string> read;
        const auto updates = LoadPendingManifest();
        for (const PendingAssetUpdate& update : *updates) read.push_back(update.stagedName);
        EXPECT_EQ(read, names) << text;
    }
    EXPECT_EQ(HashPathName(""), "811c9dc5");
}

// It may be read the next time: nothing is lost until then.
TEST_F(PendingUpdates, StayWhenTheManifestCannotBeRead) {
    // A folder in the manifest's place is there but cannot be read as a file. Then not even "a"
    // may be deleted as a stray, and a new update is refused.
    std::filesystem::create_directory(folder + "/pending.manifest");
    game.Write(folder + "/a", "new");
    ApplyPendingUpdates();
    EXPECT_FALSE(DeferAssetUpdate({MakeFile(images + "old.c16", "new")}));
    EXPECT_THAT(List(folder), ElementsAre("a", "pending.manifest"));
}
