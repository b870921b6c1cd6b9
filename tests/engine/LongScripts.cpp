#include <gmock/gmock.h>

#include "tests/engine/RunningGame.h"

using testing::HasSubstr;

namespace {

// Two of these take longer than one script may.
const std::string work =
    "sets va00 \"text\" reps 16 adds va00 va00 repe setv va01 msec addv va01 3000 "
    "loop sets va02 uppa va00 untl msec gt va01 ";
const std::string endless = "loop setv va00 1 ever";

}  // namespace

TEST(LongScripts, OfToolsLeaveADebuggerInCharge) {
    RunningGame game;
    game.Write("Bootstrap/000 Switcher/start.zlk", "scrp 2 3 4 9\naddv game \"steps\" 1\nendm\n");
    game.Start();
    game.Run("new: simp 2 3 4 \"dot\" 1 0 1 tick 1 dbg: tack targ");
    // Between two ticks, so short a script runs only when it is held.
    while (game.Run("enum 2 3 4 outv code next") != "9") continue;
    for (int i = 0; i < 2; ++i) game.Run(work);
    EXPECT_THAT(platform::SendRequest("Testgame", "execute\n" + endless, 60'000).text, HasSubstr("seemed frozen"));
    EXPECT_EQ(game.Run("outv game \"steps\" dbg: play"), "0");
    while (game.Run("outv game \"steps\"") == "0") continue;
}

TEST(LongScripts, OfOneFileLeaveTheOthersTheirTime) {
    RunningGame game;
    const std::string note = "adds game \"done\" ";
    game.Write("Bootstrap/Subboot 1/1/a.zlk", work + note + "\"a\"");
    game.Write("Bootstrap/Subboot 1/1/b.zlk", work + note + "\"b\"");
    game.Write("Bootstrap/Subboot 1/1/c.zlk", endless);
    game.Write("Bootstrap/Subboot 1/1/d.zlk", note + "\"d\"");
    game.Start();
    EXPECT_EQ(game.Run("sets game \"done\" \"\" boot 1 1 0 reps 100 setv va00 1 repe outs game \"done\""), "abd");
    EXPECT_THAT(game.GetOutput(), HasSubstr("c.zlk\nThe script seemed frozen"));
}
