/*
 * Runs the game as a program of its own and checks what a world still holds after it was saved and
 * loaded again. The scripts written by the fixture lead from the start world to Pond and set the
 * game variable "frogs" to 1 there. A test enters with StartInPond, changes the variable and
 * leaves with Quit, so that the next StartInPond shows what reached the disk. The runs of one test
 * share a directory; trouble comes from damaged archives, lost system abilities, little memory or
 * a directory in the way.
 */
#include <gmock/gmock.h>
#include <signal.h>

#include <filesystem>

#include "tests/engine/RunningGame.h"
#include "tests/Programs.h"

using testing::HasSubstr;
using testing::Not;

namespace {

class Worlds : public testing::Test {
  protected:
    Worlds() {
        game.Write("Bootstrap/000 Switcher/start.zlk", "load \"Pond\"\n");
        game.Write("Bootstrap/010 pond/pond.zlk", "setv game \"frogs\" 1\n");
    }

    // Waits for the start world to have switched.
    void StartInPond(bool (*prepare)() = nullptr) {
        game.Start({}, prepare);
        while (!HasFailure() && game.Run("outs wnam") != "Pond") continue;
    }
    void Quit(const std::string& before) {
        // What comes before "quit" runs in the same script, so a "save" in it is asked for before
        // the program is told to end.
        game.Run("inst " + before + " quit");
        EXPECT_EQ(game.WaitForEnd(), 0) << game.GetOutput();
    }

    RunningGame game;
    const std::string archive = "My Worlds/Pond/VozudOvaRidAzevUzUdeDozev";
};

}  // namespace

TEST_F(Worlds, GoOnWhereTheyWereSaved) {
    StartInPond();
    EXPECT_EQ(game.Run("outv game \"frogs\""), "1");
    Quit("setv game \"frogs\" 5 save");
    StartInPond();
    EXPECT_EQ(game.Run("outv game \"frogs\""), "5");
    // Without "save" the 6 is lost, and the next run finds the 5 of the last save again.
    Quit("setv game \"frogs\" 6");
    StartInPond();
    EXPECT_EQ(game.Run("outv game \"frogs\""), "5");
}

// A world may bring files of its own. The next one has nothing of them.
TEST_F(Worlds, KeepTheirBodiesAndTextsToThemselves) {
    game.Write("My Worlds/Pond/Images/a30a.c16", "a head");
    game.Write("My Worlds/Pond/Catalogue/frog.catalogue", "TAG \"frog\" \"croak\"");
    StartInPond();
    const std::string findHead = "outs limb 0 4 1 0 0";
    const std::string findText = "outv reaq \"frog\"";
    EXPECT_EQ(game.Run(findHead), "a30a");
    EXPECT_EQ(game.Run(findText), "1");
    game.Run("load \"Lake\"");
    while (!HasFailure() && game.Run("outs wnam") != "Lake") continue;
    EXPECT_EQ(game.Run(findHead), "");
    EXPECT_EQ(game.Run(findText), "0");
}

// Earlier programs kept no list of what scripts had made, and some games are played in the start-up world.
TEST_F(Worlds, KnowTheImagesOfEarlierRuns) {
    game.Write("Bootstrap/000 Switcher/start.zlk", "");
    const std::string make = "new: simp 2 7 1 \"dot\" 1 0 100 imge \"made\" kill targ snap \"photo\" 9 9 9 9 100 ";
    game.Start();
    game.Run(make);
    Quit("");
    std::filesystem::remove(game.GetDirectory() + "/Images/.made-by-scripts.txt");
    game.Start();
    // One 0 for "photo" and one for "made": the second run can make both again although the files
    // of the first are still there.
    EXPECT_EQ(game.Run(make + "outv loft \"photo\" outv loft \"made\""), "00");
}

TEST_F(Worlds, ComeBackFromTheirBackup) {
    StartInPond();
    Quit("setv game \"frogs\" 5 save");
    StartInPond();
    // The second save turns the first into the backup: the archive now holds 6 and the backup 5,
    // which is why 5 comes back below.
    Quit("setv game \"frogs\" 6 save");
    game.Write(archive, "damaged");
    StartInPond();
    EXPECT_EQ(game.Run("outv game \"frogs\""), "5");
    const std::string log = game.Read("quillarks_engine_logfile.txt");
    EXPECT_THAT(log, HasSubstr("World load failed for 'Pond', trying backup..."));
    EXPECT_THAT(log, Not(HasSubstr("FATAL")));
    Quit("");

    // With nothing to go on with, the program ends and leaves the files alone.
    game.Write(archive, "damaged");
    game.Write(archive + ".bak", "too");
    const ProgramEnd end = RunProgram("lantern", {}, game.GetDirectory());
    EXPECT_EQ(end.exitCode, 0);
    EXPECT_THAT(end.output, HasSubstr("Failed to load world 'Pond' - both main and backup loads failed.\n\n"
                                      "KXA0002: Not a quillarks archive\n"));
    EXPECT_EQ(game.Read(archive) + game.Read(archive + ".bak"), "damagedtoo");
}

TEST_F(Worlds, AreSavedHoweverTheSystemIsSetUp) {
    // The value that the next run must find. It starts with the 1 of the Pond script and grows by
    // one with each save.
    int32_t frogs = 1;
    for (const auto lose : {LoseFilePermissions, LoseStackLimit, LoseProcessFiles}) {
        // Tried in another process first, because a system may not allow it. Such a case is
        // skipped and leaves the count as it is.
        if (RunInProcess([&] { return lose() ? 0 : 1; }) != 0) continue;
        StartInPond(lose);
        EXPECT_EQ(game.Run("outv game \"frogs\""), std::to_string(frogs++)) << game.GetOutput();
        Quit("addv game \"frogs\" 1 save");
    }
    StartInPond();
    EXPECT_EQ(game.Run("outv game \"frogs\""), std::to_string(frogs));
}

// By agents that nobody stops, for example.
TEST_F(Worlds, AreSavedWhenTheMemoryIsFull) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "the sanitizer ends the program";
#endif
    StartInPond();
    // Puts a good archive with 5 on the disk before memory becomes short, so that a 6 at the end
    // can only come from the later save.
    game.Run("inst setv game \"frogs\" 5 save");
    while (!HasFailure() && !std::filesystem::exists(game.GetDirectory() + "/" + archive)) continue;
    game.LimitMemory(30 << 20);
    const platform::RequestReply reply = platform::SendRequest(
        "Testgame", "execute\ninst setv game \"frogs\" 6 reps 4000000 new: simp 3 9 1 \"dot\" 1 0 0 repe", 300'000);
    // There may be no memory for telling why.
    EXPECT_NE(reply.resultCode, 0u);
    game.SendSignal(SIGTERM);
    EXPECT_EQ(game.WaitForEnd(), 0) << game.GetOutput();
    StartInPond();
    EXPECT_EQ(game.Run("outv game \"frogs\""), "6");
}

// Quitting after a save that has failed would lose what the player has done.
TEST_F(Worlds, AreNotLeftWhenTheyCannotBeSaved) {
    StartInPond();
    // A directory stands where the archive belongs, so the save cannot put its file there.
    std::filesystem::create_directories(game.GetDirectory() + "/" + archive + "/in the way");
    game.Run("inst setv game \"frogs\" 5 save quit load \"Hill\"");
    // A new tick shows that the requests of the script have had their turn. Only then does it mean
    // something that the world is still Pond.
    const std::string tick = game.Run("outv wtik");
    while (!HasFailure() && game.Run("outv wtik") == tick) continue;
    EXPECT_EQ(game.Run("outs wnam outv game \"frogs\""), "Pond5");
    EXPECT_THAT(game.Read("quillarks_engine_logfile.txt"), HasSubstr("World save failed for 'Pond'"));
}
