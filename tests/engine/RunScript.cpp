/*
 * These tests run the real shell scripts of the source tree in throwaway clones, where small stub
 * programs take the place of the build tools and the game. The fixture makes one clone with a few
 * made files and runs it once, so each test begins with a game already brought to the data folder.
 * A test then changes stubs, made files or brought files, runs again, and compares exit status,
 * error output and the data folder. Stubs work because the clone's "bin" comes first in PATH, and
 * they must be in place before Run.
 */
#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <thread>

#include "tests/Support.h"

namespace fs = std::filesystem;

namespace {

// The script "run" in a clone where everything is built: programs that do nothing stand for those of the build.
class RunScript : public testing::Test {
  protected:
    // The order matters: the made files must be listed before the first run, since that run brings
    // them to the data folder.
    RunScript() {
        AddClone("clone");
        Make("clone", "user.cfg", "FullScreen 0");
        Make("clone", "Bootstrap/1.zlk", "old");
        Make("clone", "Bootstrap/2.zlk", "old");
        EXPECT_EQ(Run("clone"), 0);
    }
    // The scripts under test are copied from the source tree, while setup, cmake and the game are
    // stubs that succeed at once. A test can replace a stub later by adding a program of the same
    // name.
    void AddClone(const std::string& clone) const {
        for (const char* const program : {"setup", "bin/cmake", "build/release/lantern"})
            AddProgram(clone + "/" + program, "exit 0");
        fs::copy_file(GetSourcePath("run"), folder / (clone + "/run"));
        fs::create_directories(folder / (clone + "/cmake"));
        fs::copy_file(GetSourcePath("cmake/build"), folder / (clone + "/cmake/build"));
    }
    // A script needs the right to execute, which a newly written file does not have.
    void AddProgram(const std::string& name, const std::string& script) const {
        folder.Write(name, "#!/bin/sh\n" + script + "\n");
        fs::permissions(folder / name, fs::perms::owner_all);
    }
    // A file of the made game; a year old, as in a clone that was made long ago.
    void Make(const std::string& clone, const std::string& name, const std::string& text) const {
        const std::string made = clone + "/build/release/games/meadow/";
        folder.Write(made + name, text);
        fs::last_write_time(folder / (made + name), fs::file_time_type::clock::now() - std::chrono::hours(24 * 365));
        std::string list;
        // The list is made again from what lies in the folder, so it holds the files of earlier
        // calls too. It leaves itself out: after three calls in the constructor it has three
        // names.
        for (const auto& entry : fs::recursive_directory_iterator(folder / made)) {
            const std::string listed = fs::relative(entry.path(), folder / made).string();
            if (entry.is_regular_file() && listed != "made-files.txt") list += listed + "\n";
        }
        folder.Write(made + "made-files.txt", list);
    }
    // Gives the status of std::system, not the plain exit code, so tests compare it with zero
    // only. The assignments before the command hold for that one run, and "errors" is overwritten
    // each time.
    int Run(const std::string& clone, const std::string& script = "run") const {
        const std::string place = folder / clone;
        return std::system(("PATH='" + place + "/bin':\"$PATH\" XDG_DATA_HOME='" + (folder / "data") + "' '" + place +
                            "/" + script + "' 2>'" + (folder / "errors") + "'")
                               .c_str());
    }
    // Reads and writes in the folder to which the game is brought, not in the clone. Writing here
    // stands for what a player, or another installation, has left.
    std::string Read(const std::string& name) const { return folder.Read("data/quillarks/Meadow/" + name); }
    void Write(const std::string& name, const std::string& text) const {
        folder.Write("data/quillarks/Meadow/" + name, text);
    }

    const TestFolder folder;
};

}  // namespace

TEST_F(RunScript, TellsTheGameWherePhotographsLie) {
    Make("clone", "Catalogue/help.catalogue", "");
    // As some versions do when they leave letters out.
    AddProgram("clone/bin/iconv", "cat; exit 1");
    EXPECT_EQ(Run("clone"), 0);
    // The array holds the full path of the Journal folder, and it has to be written although iconv
    // reports a failure after passing its input through.
    EXPECT_EQ(Read("Catalogue/photographs.catalogue"),
              "ARRAY OVERRIDE \"Photograph Folder\" 1\n\"" + (folder / "data/quillarks/Meadow/Journal") + "\"\n");
}

TEST_F(RunScript, IsFoundThroughALink) {
    // The script lies one folder above the link, so it finds its clone only if it follows the link
    // instead of taking the path it was called by.
    fs::create_symlink(folder / "clone/run", folder / "clone/bin/meadow");
    EXPECT_EQ(Run("clone", "bin/meadow"), 0);
}

TEST_F(RunScript, BuildsOneAtATime) {
    // Making a folder either succeeds or fails in one step, so it shows an overlap: a second build
    // that begins during the 0.2 seconds cannot make "building" and leaves "two-at-once".
    AddProgram("clone/bin/cmake", "mkdir building || touch two-at-once; sleep 0.2; rmdir building");
    // The game may run for hours: no lock of the clone stays open in it.
    AddProgram("clone/build/release/lantern",
               "for file in /proc/$$/fd/*; do [ ! $file -ef \"${0%/build/*}\" ] || echo $file >locked; done");
    std::thread other([this] { EXPECT_EQ(Run("clone"), 0); });
    EXPECT_EQ(Run("clone"), 0);
    // Both runs must be over before the traces are looked for, or a late one would be missed.
    other.join();
    EXPECT_FALSE(fs::exists(folder / "clone/two-at-once"));
    EXPECT_EQ(Read("locked"), "");
}

TEST_F(RunScript, TellsWhatStandsInTheWay) {
    AddProgram("clone/bin/cmake", "exit 1");
    // Pretends that three megabytes are free, after a heading as the real df prints it. With the
    // failing build, the script must name the full disk as the reason.
    AddProgram("clone/bin/df", "echo Avail; echo 3M");
    EXPECT_NE(Run("clone"), 0);
    EXPECT_NE(folder.Read("errors").find("The disk is full: " + (folder / "clone/build/release") + " has 3 MB left"),
              std::string::npos);

    // The real setup script replaces the stub. The next three stubs make it see no installed
    // packages, an ordinary user, and a sudo that refuses.
    fs::copy_file(GetSourcePath("setup"), folder / "clone/setup", fs::copy_options::overwrite_existing);
    AddProgram("clone/bin/dpkg-query", "");
    AddProgram("clone/bin/id", "echo 1000");
    AddProgram("clone/bin/sudo", "exit 1");
    EXPECT_NE(Run("clone", "setup"), 0);
    EXPECT_NE(folder.Read("errors").find("or to run " + (folder / "clone/setup")), std::string::npos);
}

// What it was made for is another folder, or none any more.
TEST_F(RunScript, BeginsTheBuildAnewInACloneThatWasMoved) {
    fs::copy_file(GetSourcePath("setup"), folder / "clone/setup", fs::copy_options::overwrite_existing);
    // Drops the first three arguments and reports all others as installed: printf repeats its
    // format for each, so "a b" gives "ii a" and "ii b".
    AddProgram("clone/bin/dpkg-query", "shift 3; printf 'ii %s\\n' \"$@\"");
    AddProgram("clone/bin/pkg-config", "exit 0");
    const std::string cache = "CMAKE_HOME_DIRECTORY:INTERNAL=";
    fs::create_symlink(folder / "clone", folder / "link");
    // Only the first two caches lead to this clone, the second by way of a link. "gone" does not
    // exist, "data" exists but is another folder, and "halfway" gets no cache at all, like a
    // configuration that broke off.
    const std::pair<std::string, std::string> builds[] = {{"own", cache + (folder / "clone") + "\n"},
                                                          {"linked", cache + (folder / "link") + "\n"},
                                                          {"moved", cache + (folder / "gone") + "\n"},
                                                          {"copied", cache + (folder / "data") + "\n"},
                                                          {"halfway", ""}};
    for (const auto& [name, text] : builds) {
        const std::string build = "clone/build/" + name;
        if (!text.empty()) folder.Write(build + "/CMakeCache.txt", text);
        folder.Write(build + "/build.ninja", "");
        folder.Write(build + "/games/least/My Worlds/Garden/world", "");
    }
    EXPECT_EQ(Run("clone", "setup"), 0);
    for (const auto& [name, text] : builds) {
        const fs::path build = folder / ("clone/build/" + name);
        const bool isKept = name == "own" || name == "linked";
        EXPECT_EQ(fs::exists(build / "build.ninja"), isKept) << name;
        EXPECT_EQ(fs::exists(build / "CMakeCache.txt"), isKept) << name;
        // Whether the build begins anew or not, saved worlds inside its folder must survive, so
        // the folder cannot simply be deleted.
        EXPECT_TRUE(fs::exists(build / "games/least/My Worlds/Garden/world")) << name;
    }
}

TEST_F(RunScript, BringsWhatAnotherCloneHasMadeOtherwise) {
    // The fixture has already brought the game once, so these are changes to an existing copy.
    Write("user.cfg", "FullScreen 1");
    Write("Bootstrap/1.zlk", "from a package");
    Write("My Worlds/Meadow/world", "saved");
    EXPECT_EQ(Run("clone"), 0);
    EXPECT_EQ(Read("Bootstrap/1.zlk"), "from a package") << "the game has nothing newer";

    AddClone("other");
    Make("other", "user.cfg", "FullScreen 0");
    Make("other", "Bootstrap/1.zlk", "new");
    Make("other", "Bootstrap/3.zlk", "new");
    // The other clone replaces 1, adds 3 and has no 2, so the brought 2 must go. Settings and
    // worlds belong to the player and stay, although the clone has a user.cfg too.
    EXPECT_EQ(Run("other"), 0);
    EXPECT_EQ(Read("Bootstrap/1.zlk") + Read("Bootstrap/3.zlk"), "newnew");
    EXPECT_FALSE(fs::exists(folder / "data/quillarks/Meadow/Bootstrap/2.zlk"));
    EXPECT_EQ(Read("user.cfg") + Read("My Worlds/Meadow/world"), "FullScreen 1saved");
    // Going back must work as well, although this clone's files were made earlier than those now
    // in place: looking for newer dates would not be enough.
    EXPECT_EQ(Run("clone"), 0);
    EXPECT_EQ(Read("Bootstrap/1.zlk") + Read("Bootstrap/2.zlk"), "oldold");
    EXPECT_FALSE(fs::exists(folder / "data/quillarks/Meadow/Bootstrap/3.zlk"));
}

// It keeps no account of what it brings.
TEST_F(RunScript, BringsEverythingAgainAfterThatOfAnOlderClone) {
    Write("Bootstrap/1.zlk", "older");
    // Writes the same list again: its contents agree with the clone, and only its date, set an
    // hour ahead below, is different. Neither may make the script believe that nothing is to be
    // done.
    Write("made-files.txt", Read("made-files.txt"));
    const std::string list = folder / "data/quillarks/Meadow/made-files.txt";
    fs::last_write_time(list, fs::file_time_type::clock::now() + std::chrono::hours(1));
    EXPECT_EQ(Run("clone"), 0);
    EXPECT_EQ(Read("Bootstrap/1.zlk"), "old");
    Write("Bootstrap/1.zlk", "older");
    // Now the list is shorter than the clone's, naming one file of three.
    Write("made-files.txt", "Bootstrap/1.zlk\n");
    EXPECT_EQ(Run("clone"), 0);
    EXPECT_EQ(Read("Bootstrap/1.zlk"), "old");
}

// Whatever worlds other copies of the game have elsewhere.
TEST_F(RunScript, KeepsTheWorldsBesideTheGame) {
    // The clone's user.cfg has only the first line; the second was added when the game was
    // brought.
    EXPECT_EQ(Read("user.cfg"), "FullScreen 0\nSplitDirectory 0\n");
}

TEST_F(RunScript, BringsNothingWhenTheDiskIsFull) {
    Make("clone", "Bootstrap/1.zlk", "new");
    Make("clone", "Bootstrap/2.zlk", "new");
    // A cp that fails halfway: it leaves a cut off file, "n" instead of "new", in the target it
    // got as third argument. None of this may reach the game in use.
    AddProgram("clone/bin/cp", "mkdir \"$3/Bootstrap\"; printf n >\"$3/Bootstrap/1.zlk\"; exit 1");
    EXPECT_NE(Run("clone"), 0);
    EXPECT_EQ(Read("Bootstrap/1.zlk") + Read("Bootstrap/2.zlk"), "oldold");
    // Without the stub the system's cp is found again, and the remains of the failed attempt must
    // not hinder the next one.
    fs::remove(folder / "clone/bin/cp");
    EXPECT_EQ(Run("clone"), 0);
    EXPECT_EQ(Read("Bootstrap/1.zlk") + Read("Bootstrap/2.zlk"), "newnew");
}
