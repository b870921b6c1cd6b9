/*
 * Runs the file functions against real directories and compares their answers with what the disk
 * holds. Many tests change a directory twice over, once through these functions and once behind
 * their back through std::filesystem, because listings and known files are remembered between
 * calls. That memory, the list of foreign directories, the file size limit and the user for file
 * access outlive a single call, so tests that alter them put them back. A listing is kept only
 * once its directory has been left alone for a moment, hence the waits before tests that depend on
 * one.
 */
#include "platform/Files.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/fsuid.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <memory>
#include <thread>

#include "platform/DirectoryCache.h"
#include "platform/KnownFiles.h"
#include "platform/LateWrites.h"
#include "platform/SecretStore.h"
#include "tests/Programs.h"
#include "tests/Support.h"

namespace fs = std::filesystem;
using namespace platform;

namespace {

// The directory has to be listable: value() throws if there is no listing, which ends the test at
// that point.
std::vector<std::string> GetNames(const std::string& directory, const std::string& pattern) {
    std::vector<std::string> names;
    const auto entries = ListDirectory(directory, pattern);
    for (const DirectoryEntry& entry : entries.value()) names.push_back(entry.name);
    return names;
}

// Long enough for a listing to be kept: directories change their time in steps of some milliseconds.
void LetClockAdvance() {
    std::this_thread::sleep_for(std::chrono::milliseconds(30));
}

// Gives the nine permission bits without the file type. A path that cannot be examined gives 0,
// which no test here expects as a mode.
mode_t GetMode(const std::string& path) {
    struct stat state;
    return stat(path.c_str(), &state) == 0 ? state.st_mode & 0777 : 0;
}

}  // namespace

TEST(Files, ResolvesLetterCaseAndSeparators) {
    const TestFolder folder;
    folder.Write("Images/Birds/Robin.C16", "x");
    folder.Write("Images/Birds/twin.s16", "x");
    folder.Write("Images/Birds/TWIN.s16", "x");
    folder.Write("Images/\xC3\xA9t\xC3\xA9.s16", "x");
    // Pairs of the path asked for and the spelling expected back. Letter case and backslashes are
    // corrected, but doubled slashes, dots and a slash at the end stay as they were given.
    const std::pair<const char*, const char*> cases[] = {
        {"images\\birds\\ROBIN.c16", "Images/Birds/Robin.C16"},
        {"images/birds/", "Images/Birds/"},
        {"images//birds", "Images//Birds"},
        {"IMAGES/../images/./BIRDS/robin.c16", "Images/../Images/./Birds/Robin.C16"},
        // Exactly as given, where that exists; else the first in listing order.
        {"Images/Birds/twin.s16", "Images/Birds/twin.s16"},
        {"Images/Birds/Twin.s16", "Images/Birds/TWIN.s16"},
        // What is new keeps its spelling, in the directory that is there.
        {"images/birds/New.C16", "Images/Birds/New.C16"},
        {"images/Fish/New.C16", "Images/Fish/New.C16"},
        // 8-bit text finds, and makes, names in UTF-8; accented letters have two cases too.
        {"Images/\xE9t\xE9.s16", "Images/\xC3\xA9t\xC3\xA9.s16"},
        {"Images/\xC9T\xC9.S16", "Images/\xC3\xA9t\xC3\xA9.s16"},
        {"Images/\xC3\x89T\xC3\xA9.S16", "Images/\xC3\xA9t\xC3\xA9.s16"},
        {"Images/\xFCtz.s16", "Images/\xC3\xBCtz.s16"},
    };
    // The test folder is put before both sides, so the pairs need to tell only the part below it.
    for (const auto& [given, found] : cases) EXPECT_EQ(ResolvePath(folder / given), folder / found) << given;
    EXPECT_EQ(ResolvePath(""), "");
}

// Another program (or a stream of our own) may change a directory at any moment.
TEST(Files, NeverAnswersFromAnOldListing) {
    const TestFolder folder;
    fs::create_directory(folder / "sub");
    for (int round = 0; round < 200; ++round) {
        // Ten of the 200 rounds start with a directory that has rested, so that its listing may be
        // kept; the others follow at once, when two changes can fall into the same step of the
        // clock.
        if (round % 20 == 0) LetClockAdvance();
        const std::string name = "sub/Thing" + std::to_string(round);
        const std::string asked = folder / ("sub/thing" + std::to_string(round));
        // Asking before the file exists gives a listing without it the chance to be kept, and the
        // next question must not be answered from that one.
        ASSERT_FALSE(GetFileInfo(asked)) << round;
        folder.Write(name, "x");
        ASSERT_EQ(ResolvePath(asked), folder / name) << round;
        ASSERT_EQ(GetNames(folder / "sub", "*").size(), 1u);
        // Goes past the platform functions on purpose, so that nothing but the directory itself
        // can tell of the change.
        fs::rename(folder / name, folder / "sub/Else");
        ASSERT_FALSE(GetFileInfo(asked)) << round;
        ASSERT_EQ(GetNames(folder / "sub", "*"), std::vector<std::string>{"Else"});
        fs::remove(folder / "sub/Else");
    }
    // A directory that takes the place of another one.
    folder.Write("sub/Inner", "x");
    folder.Write("other/INNER", "x");
    // Both directories were written almost in the same moment and may bear the same time. After
    // the swap below the path is the same as well, and still the answer has to turn from Inner to
    // INNER.
    LetClockAdvance();
    EXPECT_EQ(ResolvePath(folder / "sub/inner"), folder / "sub/Inner");
    fs::rename(folder / "sub", folder / "gone");
    fs::rename(folder / "other", folder / "sub");
    EXPECT_EQ(ResolvePath(folder / "sub/inner"), folder / "sub/INNER");
}

TEST(Files, KeepsAListingThroughItsOwnChanges) {
    const TestFolder folder;
    folder.Write("Sub/Thing", "x");
    LetClockAdvance();
    const auto getListing = [&] {
        struct stat state;
        // The system's own stat knows nothing of letter case, so the path is spelled as on disk
        // here, while the changes below say "sub".
        stat((folder / "Sub/").c_str(), &state);
        return GetListing(folder / "Sub/", state);
    };
    // A weak pointer does not keep the listing alive. The shared one that getListing returns ends
    // with this statement, so from here on the listing lives only if the cache holds it.
    const std::weak_ptr<const Listing> kept = getListing();
    ASSERT_TRUE(MakeDirectory(folder / "sub/Inner"));
    EXPECT_FALSE(kept.expired()) << "nobody had to read it anew";
    // Held through all the changes below, to show that they do not alter a listing that somebody
    // is using.
    const auto old = getListing();
    const std::function<void()> changes[] = {
        [&] { WriteWholeFile(folder / "sub/New", "y"); },
        [&] { WriteWholeFile(folder / "sub/new", "z"); },
        [&] { CopyFile(folder / "sub/new", folder / "sub/Copy", false); },
        [&] { ReplaceFile(folder / "sub/copy", folder / "sub/new"); },
        [&] { RenameNew(folder / "sub/new", folder / "sub/Zoo"); },
        [&] { FileHandle().Open(folder / "sub/Log", Access::ReadWrite, true); },
        [&] { MakeDirectory(folder / "sub/Zoo2/"); },
        [&] { DeleteTree(folder / "sub/zoo2"); },
        [&] { CreatePrivateFile(folder / "sub/A"); },
        [&] { DeleteFile(folder / "sub/log"); },
        [&] { RenameNew(folder / "sub/zoo", folder / "Out"); },
    };
    // After each change the answer is compared with a fresh reading by std::filesystem. Plain
    // sorting gives the same order as upper-cased names because the names on disk begin with
    // different capitals, apart from Zoo and Zoo2. The number shown on failure is the place of the
    // change in the list.
    for (const auto& change : changes) {
        change();
        std::vector<std::string> names;
        for (const auto& entry : fs::directory_iterator(folder / "Sub")) names.push_back(entry.path().filename());
        std::ranges::sort(names);
        EXPECT_EQ(GetNames(folder / "sub", "*"), names) << &change - changes;
    }
    // The two are Thing and Inner, which were there when it was taken.
    EXPECT_EQ(old->size(), 2u) << "whoever has a listing keeps it as it was";
}

TEST(Files, ForgetsTheListingOfALockedDirectory) {
    const TestFolder folder;
    folder.Write("Thing", "x");
    LetClockAdvance();
    // Gives the listing a chance to be kept, so that the refusal below has a remembered answer to
    // overcome.
    ASSERT_TRUE(ListDirectory(folder.Path(), "*"));
    fs::permissions(folder.Path(), fs::perms::none);
    // Nothing is locked for the superuser.
    constexpr uid_t nobody = 65534;
    // Changes the user for file access alone and returns the one before. Without the right to do
    // so the call changes nothing, but then the missing permissions already shut out the owner.
    const int user = setfsuid(nobody);
    EXPECT_FALSE(ListDirectory(folder.Path(), "*"));
    // Has to come before the permissions are given back, since only the owner or the superuser may
    // change them.
    setfsuid(uid_t(user));
    fs::permissions(folder.Path(), fs::perms::owner_all);
}

// As after a journey between computers.
TEST(Files, KeepsAListingWhoseTimeLiesAhead) {
    const TestFolder folder;
    folder.Write("Thing", "x");
    // Leaves the time of access alone and sets the time of change to more than a day ahead, at
    // half a second.
    const timespec ahead[] = {{0, UTIME_OMIT}, {time(nullptr) + 100'000, 500'000'000}};
    ASSERT_EQ(utimensat(AT_FDCWD, folder.Path().c_str(), ahead, 0), 0);
    const auto getListing = [&] {
        struct stat state;
        stat(folder.Path().c_str(), &state);
        return GetListing(folder.Path(), state);
    };
    // Equal pointers mean that the second call got the very listing of the first. Both results
    // live until the comparison is done, so a new listing cannot turn up at the address of the old
    // one.
    int attempts = 100;  // it is kept for a moment only
    while (getListing() != getListing() && attempts > 0) --attempts;
    EXPECT_GT(attempts, 0);
    // Writing sets the directory's time to now, which is earlier than the time the listing was
    // kept under. A check for newer times alone would miss this change.
    folder.Write("Other", "x");
    EXPECT_EQ(getListing()->size(), 2u);
}

TEST(Files, RemembersWhatExistsUntilTheProgramChangesIt) {
    const TestFolder folder;
    const std::string other = folder / "Other", own = folder / "Own";
    // Lives through the whole test, to show that the end of the inner object is enough to drop
    // what was remembered.
    const KnownFiles outer;
    {
        const KnownFiles known;
        // Both files are really asked about, as the first answer is false, and both are now
        // remembered as missing.
        EXPECT_FALSE(Exists(other) || Exists(own));
        folder.Write("Other", "x");
        EXPECT_FALSE(Exists(other));
        ASSERT_TRUE(WriteWholeFile(own, "x"));
        // Writing Own through the platform also brings Other to light, which had been there since
        // the write from outside: a change by the program renews more than the answer for the file
        // it touched.
        EXPECT_TRUE(Exists(other) && Exists(own));
        ASSERT_TRUE(DeleteFile(own));
        EXPECT_TRUE(Exists(other) && !Exists(own));
        // Removed from outside, so the remembered answer stands until the inner object ends.
        fs::remove(other);
        EXPECT_TRUE(Exists(other));
    }
    EXPECT_FALSE(Exists(other));
}

TEST(Files, ListsByPatternInOrderOfUpperCasedNames) {
    const TestFolder folder;
    for (const char* name : {"b.cos", "A.cos", "a_1.cos", "aB.cos", "c.txt", ".hidden", "plain", "\xC3\xA9.cos"})
        folder.Write(name, "");
    fs::create_directory(folder / "D.cos");
    fs::create_symlink(folder / "D.cos", folder / "link");
    using Names = std::vector<std::string>;
    // Comparing in upper case puts aB before a_1, because B comes before the underscore and b
    // would come after it. Names come back in 8-bit text: the two bytes C3 A9 on disk become the
    // single E9. The pattern *.* also takes names without a dot, and a question mark stands for
    // exactly one character, so "plain?" does not find "plain".
    const std::pair<const char*, Names> cases[] = {
        {"*", {".hidden", "A.cos", "aB.cos", "a_1.cos", "b.cos", "c.txt", "D.cos", "link", "plain", "\xE9.cos"}},
        {"*.*", {".hidden", "A.cos", "aB.cos", "a_1.cos", "b.cos", "c.txt", "D.cos", "link", "plain", "\xE9.cos"}},
        {"*.COS", {"A.cos", "aB.cos", "a_1.cos", "b.cos", "D.cos", "\xE9.cos"}},
        {"a*", {"A.cos", "aB.cos", "a_1.cos"}},
        {"?.cos", {"A.cos", "b.cos", "D.cos", "\xE9.cos"}},
        {"\xC9.cos", {"\xE9.cos"}},
        {"*a*n*", {"plain"}},
        {"plain?", {}},
        {"", {}},
    };
    for (const auto& [pattern, names] : cases) EXPECT_EQ(GetNames(folder.Path(), pattern), names) << pattern;
    const auto directories = ListDirectory(folder.Path() + "\\", "*");
    // A link to a directory counts as a directory.
    for (const DirectoryEntry& entry : *directories)
        EXPECT_EQ(entry.isDirectory, entry.name == "D.cos" || entry.name == "link") << entry.name;
    // A directory that is missing or is really a file gives no listing at all, unlike an empty
    // pattern, which gives a listing without entries.
    EXPECT_FALSE(ListDirectory(folder / "missing", "*"));
    EXPECT_FALSE(ListDirectory(folder / "plain", "*"));
}

TEST(Files, ReplacesWholeFilesOrLeavesThemAlone) {
    const TestFolder folder;
    const std::string path = folder / "World.txt";
    ASSERT_TRUE(WriteWholeFile(path, "first, and longer"));
    chmod(path.c_str(), 0640);
    FileHandle reader;
    ASSERT_TRUE(reader.Open(path, Access::Read, false));

    // Asked for in other letter case, the file is found and replaced: there is no second file, and
    // the name and the mode 0640 stay.
    ASSERT_TRUE(WriteWholeFile(folder / "world.TXT", "second", Flush::Later));
    EXPECT_EQ(ReadWholeFile(path), "second");
    EXPECT_EQ(GetMode(path), 0640u);
    char kept[5];
    ASSERT_EQ(reader.Read(0, kept, 5), 5);
    EXPECT_EQ(std::string(kept, 5), "first") << "whoever has the old file open keeps it";

    // A directory in the way, and a directory that is missing.
    fs::create_directory(folder / "taken");
    EXPECT_FALSE(WriteWholeFile(folder / "taken", "x"));
    EXPECT_FALSE(WriteWholeFile(folder / "missing/file", "x"));
    EXPECT_EQ(errno, ENOENT);
    // The system would take these for the folder itself and for "a".
    for (const char* const rest : {"/b", "b"}) EXPECT_FALSE(WriteWholeFile(folder / "a" + '\0' + rest, "x"));
    EXPECT_FALSE(fs::exists(folder / "a"));
    // No room for the new file, as on a full disk: nothing changes and nothing is left over.
    rlimit limit;
    ASSERT_EQ(getrlimit(RLIMIT_FSIZE, &limit), 0);
    const rlimit tight = {1000, limit.rlim_max};
    // Going over the size limit raises this signal, which by default ends the process. Ignored, it
    // lets the write fail with EFBIG instead, here for 2000 bytes against a limit of 1000.
    const auto before = signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &tight);
    const bool written = WriteWholeFile(path, std::string(2000, 'x'));
    // Saved at once, because the calls that restore the limit and the signal may change errno.
    const int error = errno;
    setrlimit(RLIMIT_FSIZE, &limit);
    signal(SIGXFSZ, before);
    EXPECT_FALSE(written);
    EXPECT_EQ(error, EFBIG);
    EXPECT_EQ(ReadWholeFile(path), "second");
    size_t entries = 0;
    for (const auto& entry : fs::directory_iterator(folder.Path())) entries += entry.exists();
    // These are World.txt and the directory "taken"; a third would be a half-written file left
    // behind.
    EXPECT_EQ(entries, 2u);
}

TEST(Files, ForgetsWhatKilledProgramsWereWriting) {
    // Makes a process number that was real and is no longer in use: the child ends at once and
    // waitpid clears away the rest of it.
    const pid_t killed = fork();
    if (killed == 0) _exit(0);
    waitpid(killed, nullptr, 0);
    const TestFolder folder;
    const auto write = [&](pid_t writer) {
        return folder.Write(".lantern-unfinished-" + std::to_string(writer) + "-0", "half a sent");
    };
    // The number inside the name decides: the ended child's file has to go, while the one bearing
    // this process's number counts as still being written.
    const std::string left = write(killed), underWay = write(getpid()), other = folder.Write("letter", "x");
    DeleteUnfinishedFiles(folder.Path());
    EXPECT_FALSE(fs::exists(left));
    EXPECT_TRUE(fs::exists(underWay));
    EXPECT_TRUE(fs::exists(other));
    DeleteUnfinishedFiles(folder / "nowhere");
}

TEST(Files, RenamesAndCopiesOnlyWhereAsked) {
    const TestFolder folder;
    folder.Write("a", "A");
    folder.Write("b", "B");
    // B finds the existing b, so the name is taken although the spelling differs.
    EXPECT_FALSE(RenameNew(folder / "a", folder / "B"));
    EXPECT_EQ(errno, EEXIST);
    EXPECT_FALSE(CopyFile(folder / "a", folder / "b", false));
    EXPECT_EQ(folder.Read("b"), "B");
    EXPECT_TRUE(CopyFile(folder / "a", folder / "b", true));
    EXPECT_EQ(folder.Read("b"), "A");
    EXPECT_TRUE(RenameNew(folder / "a", folder / "c"));
    EXPECT_TRUE(ReplaceFile(folder / "C", folder / "B"));
    // The file from c now bears the name b: the target keeps the spelling it had on disk.
    EXPECT_EQ(GetNames(folder.Path(), "*"), std::vector<std::string>{"b"});
    EXPECT_FALSE(ReplaceFile(folder / "missing", folder / "b"));
    EXPECT_EQ(folder.Read("b"), "A");

    ASSERT_TRUE(CreatePrivateFile(folder / "secret"));
    EXPECT_EQ(GetMode(folder / "secret"), 0600u);
    // The copy must be as private as its source, not get the usual mode of a new file.
    ASSERT_TRUE(CopyFile(folder / "secret", folder / "copy", false));
    EXPECT_EQ(GetMode(folder / "copy"), 0600u);
}

TEST(Files, WritesWhereNobodyMayChangePermissions) {
    const TestFolder folder;
    folder.Write("old", "x");
    fs::permissions(folder / "old", fs::perms::owner_read);
    // Each step returns a number of its own, so a failure tells which one it was. Creating the
    // private file a second time has to succeed too, and the read-only "old" must still be
    // replaceable.
    EXPECT_EQ(RunInProcess([&] {
                  if (!LoseFilePermissions()) return 0;
                  if (!CreatePrivateFile(folder / "secret")) return 1;
                  if (!CreatePrivateFile(folder / "secret")) return 2;
                  if (!WriteWholeFile(folder / "secret", "x")) return 3;
                  if (!CopyFile(folder / "secret", folder / "copy", false)) return 4;
                  if (GetMode(folder / "secret") != 0600 || GetMode(folder / "copy") != 0600) return 5;
                  if (!WriteWholeFile(folder / "old", "new")) return 6;
                  return ProtectForUser("password") ? 0 : 7;
              }),
              0);
    EXPECT_EQ(folder.Read("old"), "new");
}

TEST(Files, MovesBetweenFileSystems) {
    const TestFolder folder;
    // An array rather than a pointer to a literal, because mkdtemp writes the chosen name over the
    // X's.
    char other[] = "/dev/shm/lantern-test-XXXXXX";
    if (!mkdtemp(other)) GTEST_SKIP() << "no second file system";
    const std::string source = std::string(other) + "/world";
    folder.Write("world", "old");
    ASSERT_TRUE(WriteWholeFile(source, std::string(700'000, 'n')));
    // A plain rename cannot cross from one file system to another, so the contents have to be
    // carried over and the source removed afterwards.
    EXPECT_TRUE(ReplaceFile(source, folder / "world"));
    EXPECT_EQ(folder.Read("world"), std::string(700'000, 'n'));
    EXPECT_FALSE(GetFileInfo(source));
    fs::remove_all(other);
}

TEST(Files, DeletesFoldersThatAnArchiveHasWriteProtected) {
    const TestFolder folder;
    folder.Write("outside/kept", "x");
    folder.Write("tree/deep/er/letter", "x");
    fs::create_directories(folder / "tree/shut");
    fs::create_directory_symlink(folder / "outside", folder / "tree/deep/link");
    fs::permissions(folder / "outside", fs::perms::owner_read | fs::perms::owner_exec);
    // Three ways to be shut out: "er" can be listed but not entered, "deep" can be entered but
    // nothing in it removed, and "shut" allows nothing. DeleteTree has to open each of them first.
    fs::permissions(folder / "tree/deep/er", fs::perms::owner_read);
    fs::permissions(folder / "tree/deep", fs::perms::owner_read | fs::perms::owner_exec);
    fs::permissions(folder / "tree/shut", fs::perms::none);
    // The system would let root do it in any case.
    constexpr uid_t nobody = 65534;
    if (geteuid() == 0) {
        // The iterator does not go through links to directories, and lchown changes a link itself
        // rather than its target. The top folder is not among the entries and so gets its own call
        // below.
        for (const auto& entry : fs::recursive_directory_iterator(folder.Path()))
            ASSERT_EQ(lchown(entry.path().c_str(), nobody, nobody), 0);
        ASSERT_EQ(chown(folder.Path().c_str(), nobody, nobody), 0);
    }
    const int result = RunInProcess([&] {
        // From inside: the folders above may be open to root only.
        fs::current_path(folder.Path());
        // The result 2 means that the user could not be changed, and 1 that the tree could not be
        // deleted.
        if (geteuid() == 0 && setuid(nobody) != 0) return 2;
        return DeleteTree("tree") ? 0 : 1;
    });
    EXPECT_EQ(result, 0);
    EXPECT_FALSE(fs::exists(folder / "tree"));
    EXPECT_EQ(folder.Read("outside/kept"), "x");
    // Opening up write-protected folders must not reach through the link in "deep" and loosen this
    // one.
    EXPECT_EQ(fs::status(folder / "outside").permissions(), fs::perms::owner_read | fs::perms::owner_exec);
    fs::permissions(folder / "outside", fs::perms::owner_all);
}

TEST(Files, DeletesAndMakes) {
    const TestFolder folder;
    folder.Write("outside/kept", "x");
    folder.Write("tree/deep/er", "x");
    fs::create_directory_symlink(folder / "outside", folder / "tree/link");
    fs::create_directory_symlink(folder / "outside", folder / "link");
    EXPECT_FALSE(DeleteFile(folder / "tree"));
    EXPECT_TRUE(DeleteTree(folder / "TREE/"));
    // With a slash at the end the system would follow the link into "outside"; here the link alone
    // goes, and the file behind it stays.
    EXPECT_TRUE(DeleteTree(folder / "link/"));
    EXPECT_FALSE(GetFileInfo(folder / "tree"));
    EXPECT_EQ(folder.Read("outside/kept"), "x");
    EXPECT_TRUE(DeleteFile(folder / "outside\\KEPT"));
    // The file went with the line before, so deleting what is not there counts as success.
    EXPECT_TRUE(DeleteFile(folder / "outside/kept"));

    EXPECT_TRUE(MakeDirectory(folder / "New/"));
    // A directory that exists already is a success, whatever its letter case, but a missing parent
    // or a file of that name is a failure.
    EXPECT_TRUE(MakeDirectory(folder / "new"));
    EXPECT_FALSE(MakeDirectory(folder / "missing/new"));
    folder.Write("file", "");
    EXPECT_FALSE(MakeDirectory(folder / "file"));
    EXPECT_EQ(GetNames(folder.Path(), "n*"), std::vector<std::string>{"New"});
}

TEST(Files, KnowsWhatLiesInsideADirectory) {
    const TestFolder folder;
    folder.Write("Game/Images/a", "x");
    folder.Write("Game2/b", "x");
    fs::create_directory_symlink(folder / "Game2", folder / "Game/out");
    // Game2 shares its beginning with Game without lying inside it, and "out" is a link that leads
    // there. A missing directory followed by two dots cancels out, and a link after it is still
    // followed.
    const std::pair<const char*, bool> cases[] = {
        {"Game", true},
        {"game/images/A", true},
        {"Game/Images/new/file", true},
        {"Game/../Game/Images", true},
        {"Game2/b", false},
        {"Game/../Game2", false},
        {"Game/Images/../../x", false},
        {"Game/missing/../../x", false},
        {"Game/out/b", false},
        {"Game/missing/../out/b", false},
        {"Game\\missing\\..\\OUT\\b", false},
        {"", false},
    };
    // An empty path is passed on as it is; joined to the folder it would name the folder itself.
    for (const auto& [path, inside] : cases)
        EXPECT_EQ(IsInside(*path ? folder / path : "", folder / "game\\"), inside) << path;
    EXPECT_FALSE(IsInside(folder.Path(), ""));
    EXPECT_TRUE(IsInside(folder / "x", "/"));
}

TEST(Files, FollowsNothingThatStrangersHavePacked) {
    const TestFolder folder;
    const std::string letter = folder.Write("Home/letter", "private");
    folder.Write("Worlds/Pond/frog", "x");
    const auto plant = [&] {
        for (const char* const name : {"letter", "home"}) fs::remove_all(folder / "Worlds/Pond/" + name);
        fs::create_symlink(letter, folder / "Worlds/Pond/letter");
        // Relative to Pond, where the link lies, this leads to Home in the test folder.
        fs::create_symlink("../../Home", folder / "Worlds/Pond/home");
    };
    // Four spellings of the same directory: as on disk, with other case and backslashes, with
    // needless dots and slashes, and relative to the current directory. The foreign one is named
    // in a single way, so each spelling has to be recognised.
    for (const std::string& pond :
         {folder / "Worlds/Pond/", folder / "worlds\\POND\\", folder / ".//Worlds/./Pond/./",
          fs::path(folder / "Worlds/Pond/").lexically_relative(fs::current_path()).string() + "/"}) {
        SetForeignDirectories({folder / "Worlds/"});
        // Planted anew in each round, because the round before has deleted the links or written
        // over them.
        plant();
        for (const std::string name : {"letter", "home", "home/letter", "home/new", "HOME/../Home/letter"}) {
            EXPECT_FALSE(GetFileInfo(pond + name)) << pond + name;
            EXPECT_EQ(ResolvePath(pond + name), "") << pond + name;
            EXPECT_FALSE(CopyFile(pond + name, folder / "out", true)) << pond + name;
            EXPECT_FALSE(ReplaceFile(pond + name, folder / "out")) << pond + name;
            EXPECT_FALSE(RenameNew(pond + name, folder / "out")) << pond + name;
            EXPECT_FALSE(ShareFile(pond + name, folder / "out")) << pond + name;
            EXPECT_FALSE(FileHandle().Open(pond + name, Access::ReadWrite, true)) << pond + name;
        }
        EXPECT_EQ(GetNames(pond, "*"), std::vector<std::string>{"frog"});
        EXPECT_FALSE(WriteWholeFile(pond + "home/new", "y") || MakeDirectory(pond + "home"));
        // Both report success, yet the check at the end of the round finds the letter still in
        // Home: nothing was deleted through the link.
        EXPECT_TRUE(DeleteFile(pond + "home/letter") && DeleteTree(pond + "home/"));
        // What is written takes the place of a link.
        EXPECT_TRUE(WriteWholeFile(pond + "letter", "y"));
        EXPECT_EQ(folder.Read("Worlds/Pond/letter"), "y");
        // Links of the player's own may lead to what comes in.
        fs::create_symlink(letter, folder / "own");
        // What arrives is the text and not the link, since a link lying in Pond could not be read.
        EXPECT_TRUE(ReplaceFile(folder / "own", pond + "letter"));
        EXPECT_EQ(ReadWholeFile(pond + "letter"), "private");
        EXPECT_FALSE(fs::exists(fs::symlink_status(folder / "own")));
        // The list holds for the whole process, so it is emptied before Home is looked at and
        // before later tests run.
        SetForeignDirectories({});
        EXPECT_EQ(GetNames(folder / "Home", "*"), std::vector<std::string>{"letter"});
        EXPECT_EQ(folder.Read("Home/letter"), "private");
    }
}

TEST(Files, ReadsAndWritesThroughAHandle) {
    const TestFolder folder;
    const std::string path = folder / "data";
    FileHandle file;
    EXPECT_FALSE(file.Open(path, Access::ReadWrite, false));
    EXPECT_EQ(errno, ENOENT);
    // Read access together with the wish to create fails on a missing file.
    EXPECT_FALSE(file.Open(path, Access::Read, true));
    EXPECT_FALSE(GetFileInfo(path)) << "reading creates nothing";
    EXPECT_FALSE(file.Open(folder.Path(), Access::Read, false));
    EXPECT_EQ(errno, EISDIR);

    ASSERT_TRUE(file.Open(path, Access::ReadWrite, true));
    EXPECT_EQ(file.Write(0, "0123456789", 10), 10);
    FileHandle moved = std::move(file);
    EXPECT_FALSE(file.IsOpen());
    // The handle is still open here and is simply opened again. The size of 10 below shows that
    // permission to create does not empty a file that exists.
    ASSERT_TRUE(moved.Open(folder / "DATA", Access::ReadWrite, true));
    EXPECT_EQ(moved.GetSize(), 10);
    char bytes[8];
    // Only four of the ten bytes lie behind position 6. Reading at the very end gives 0, and a
    // closed handle gives -1, so the end can be told from a failure.
    EXPECT_EQ(moved.Read(6, bytes, 8), 4);
    EXPECT_EQ(moved.Read(10, bytes, 8), 0);
    EXPECT_TRUE(moved.SetLength(3));
    moved.Close();
    EXPECT_EQ(moved.Read(0, bytes, 8), -1);
    EXPECT_EQ(ReadWholeFile(path), "012");
    EXPECT_EQ(GetFileInfo(path)->size, 3);
    EXPECT_GT(ReadWholeFile("/proc/self/status")->size(), 100u) << "a file that tells no size";
    // A link to nothing stays one.
    fs::create_symlink("missing", folder / "link");
    // Opening to create would normally make the file that the link points to.
    EXPECT_FALSE(file.Open(folder / "link", Access::ReadWrite, true));
    EXPECT_FALSE(fs::exists(folder / "missing"));
}
