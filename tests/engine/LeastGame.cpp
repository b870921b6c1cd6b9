#include <gmock/gmock.h>

#include <filesystem>

#include "tests/engine/RunningGame.h"

using testing::HasSubstr;
using testing::Not;

// Everybody's first game begins as a copy of it.
TEST(LeastGame, StartsWithoutAnyError) {
    RunningGame game;
    std::filesystem::copy(GetSourcePath("games/least/scripts"), game.GetDirectory() + "/Bootstrap",
                          std::filesystem::copy_options::recursive);
    game.Write("user.cfg", "FullScreen 0\nRenderer sdl\nWarnSoftwareRendering 0\n");
    game.Start();
    while (!HasFailure() && game.Run("outs wnam") != "Garden") continue;
    game.Run("enum 2 5 1 mesg wrt+ targ 0 0 0 0 next");
    // Until the timer has come, too.
    while (!HasFailure() && std::stoi(game.Run("outv wtik")) < 50) continue;
    EXPECT_EQ(game.Run("enum 2 5 1 doif room targ ne -1 outs \"at home\" endi next"), "at home");
    game.Run("quit");
    EXPECT_EQ(game.WaitForEnd(), 0);
    EXPECT_THAT(game.Read("quillarks_engine_logfile.txt"), Not(HasSubstr("rror")));
}
