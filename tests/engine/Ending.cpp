/*
 * The tests end a running game with a signal or by taking its display away, then start it again
 * and ask whether the world was saved. The variable "frogs" carries the proof: a new world sets it
 * to 1, a test sets another number before the end, and the next start must give that number. Some
 * tests first open an error dialog, which must not keep the game from ending.
 */
#include <gmock/gmock.h>
#include <signal.h>

#include <cstdlib>
#include <filesystem>
#include <thread>

#include "tests/engine/RunningGame.h"
#include "tests/engine/VirtualScreen.h"

using testing::HasSubstr;
using testing::Not;

namespace {

// The program is told to end from outside: nobody has saved the world before.
class Ending : public testing::Test {
  protected:
    // A world that was not saved is made anew and has 1 frog. The script of agent 3 9 1 reaches
    // pose 99 only when "fails" is 1, which FailInFrontOfUser sets.
    Ending() {
        game.Write("Bootstrap/000 Switcher/start.zlk", "load \"Pond\"\n");
        game.Write("Bootstrap/010 pond/pond.zlk",
                   "setv game \"frogs\" 1\n"
                   "scrp 3 9 1 9\ndoif zure \"fails\" = 1\npose 99\nendi\nendm\n");
    }
    // The environment belongs to the whole test process, so a 0 left by FailInFrontOfUser would
    // reach later tests.
    ~Ending() override { setenv("OZM_UNATTENDED", "1", 1); }

    void StartInPond() {
        game.Start();
        while (!HasFailure() && game.Run("outs wnam") != "Pond") continue;
    }
    void ExpectEndWithoutCrash() {
        EXPECT_EQ(game.WaitForEnd(), 0) << game.GetOutput();
        EXPECT_THAT(game.GetOutput(), Not(HasSubstr("has crashed")));
    }
    // Starts the game anew, so the one before must have ended. It counts the agents 3 9 1 too, so
    // a test has to make exactly one of them.
    void ExpectFrogs(const char* number) {
        StartInPond();
        EXPECT_EQ(game.Run("outv game \"frogs\""), number);
        EXPECT_EQ(game.Run("outv totl 3 9 1"), "1");
        game.Run("quit");
        game.WaitForEnd();
    }
    // An agent whose script has failed. The dialog about it is open when this returns.
    VirtualScreen::Window FailInFrontOfUser(const VirtualScreen& screen) {
        // Set before the start, as a game that already runs would not notice the change.
        setenv("OZM_UNATTENDED", "0", 1);
        StartInPond();
        game.Run("setv zure \"fails\" 1 setv game \"frogs\" 5 new: simp 3 9 1 \"dot\" 1 0 0 tick 1");
        // Any window whose title does not begin with that of the game is taken for the dialog.
        while (!HasFailure())
            for (const VirtualScreen::Window& window : screen.GetWindows())
                if (!window.title.starts_with("Testgame")) return window;
        return {};
    }

    RunningGame game;
};

}  // namespace

TEST_F(Ending, BySignalSavesTheWorld) {
    StartInPond();
    game.Run("new: simp 3 9 1 \"dot\" 1 0 0");
    // The signals get 6, 7 and 8, so a world left over from the round before would show.
    int frogs = 5;
    for (const int signal : {SIGINT, SIGTERM, SIGHUP}) {
        const std::string number = std::to_string(++frogs);
        game.Run("setv game \"frogs\" " + number);
        game.SendSignal(signal);
        ExpectEndWithoutCrash();
        StartInPond();
        EXPECT_EQ(game.Run("outv game \"frogs\""), number) << signal;
    }
}

TEST_F(Ending, IsNotHeldUpByAWorldThatCannotBeSaved) {
    StartInPond();
    // A folder stands where the archive should go. The entry inside keeps it from being replaced
    // by a renamed file.
    std::filesystem::create_directories(game.GetDirectory() + "/My Worlds/Pond/VozudOvaRidAzevUzUdeDozev/in the way");
    game.SendSignal(SIGTERM);
    ExpectEndWithoutCrash();
    EXPECT_THAT(game.GetOutput(), HasSubstr("World::Save"));
    EXPECT_THAT(game.Read("quillarks_engine_logfile.txt"), HasSubstr("World save failed for 'Pond'"));
}

// The agent is still there afterwards, and can be asked about then.
TEST_F(Ending, ByASignalAnswersDialogs) {
    // The screen must exist before the game starts on it, and outlive it here.
    const VirtualScreen screen;
    const VirtualScreen::Window dialog = FailInFrontOfUser(screen);
    EXPECT_LE(dialog.size.width, 800);
    EXPECT_LE(dialog.size.height, 600);
    game.SendSignal(SIGTERM);
    ExpectEndWithoutCrash();
    EXPECT_THAT(game.GetOutput(), HasSubstr("3 9 1"));
    // From here on nobody is there to answer a dialog, so this comes before the next start.
    setenv("OZM_UNATTENDED", "1", 1);
    ExpectFrogs("5");
}

TEST_F(Ending, OfTheDisplaySavesTheWorld) {
    VirtualScreen screen;
    StartInPond();
    game.Run("setv game \"frogs\" 5 new: simp 3 9 1 \"dot\" 1 0 0");
    screen.End();
    ExpectEndWithoutCrash();
    // The first display is gone, so the next start needs one of its own.
    const VirtualScreen nextScreen;
    ExpectFrogs("5");
}

TEST_F(Ending, OfTheDisplayDuringASaveLeavesItWhole) {
    VirtualScreen screen;
    StartInPond();
    // The 20000 agents make the save long enough for the display to vanish during it. They are of
    // class 3 9 2, so ExpectFrogs still counts one 3 9 1.
    game.Run("setv game \"frogs\" 5 reps 20000 new: simp 3 9 2 \"dot\" 1 0 0 repe new: simp 3 9 1 \"dot\" 1 0 0 save");
    screen.End();
    ExpectEndWithoutCrash();
    const VirtualScreen nextScreen;
    ExpectFrogs("5");
}

TEST_F(Ending, OfTheDisplayAnswersDialogs) {
    VirtualScreen screen;
    FailInFrontOfUser(screen);
    screen.End();
    ExpectEndWithoutCrash();
    setenv("OZM_UNATTENDED", "1", 1);
    const VirtualScreen nextScreen;
    ExpectFrogs("5");
}
