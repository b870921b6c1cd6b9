#include <gtest/gtest.h>

#include "platform/Process.h"
#include "tests/engine/RunningGame.h"
#include "tools/makegame/MadeFolder.h"
#include "tools/makegame/Sources.h"

TEST(GamePackages, AreFoundAtTheStartAndComeAlive) {
    const TestFolder sources;
    sources.Write("badge.pic", "gallery badge s16\nsize 8 8\nframe\n rect 0 0 8 8 fill 40e040\n");
    sources.Write("guest.zlk", "new: simp 3 9 7 \"badge\" 1 0 100\n");
    sources.Write("guest.pray",
                  "\"en\" group AGNT \"Guest\" \"Agent Type\" 0 \"Dependency Count\" 1 \"Dependency 1\" \"badge.s16\"\n"
                  "\"Dependency Category 1\" 2 \"Script Count\" 1 \"Script 1\" @ \"guest.zlk\"\n"
                  "inline FILE \"badge.s16\" \"badge.s16\"\n");
    RunningGame game;
    LoadLanguage();
    MadeFolder made(game.GetDirectory(), platform::GetProgramPath());
    MakePackages(sources.Path(), made);
    game.Write("Bootstrap/000 Switcher/start.zlk", "setv game \"packages\" pray coun \"AGNT\"");
    game.Start();
    EXPECT_EQ(game.Run("outv game \"packages\""), "1");
    EXPECT_EQ(game.Run("outv pray injt \"Guest\" 1 va00 enum 3 9 7 outs \" came\" next"), "0 came");
    EXPECT_NE(game.Read("Images/badge.s16"), "");
}
