#include <gtest/gtest.h>

#include "tests/engine/RunningGame.h"

TEST(GamePackages, AreFoundAtTheStartAndComeAlive) {
    RunningGame game;
    game.Write("Bootstrap/000 Switcher/start.zlk", "setv game \"packages\" pray coun \"AGNT\"");
    game.Start();
    EXPECT_EQ(game.Run("outv game \"packages\""), "1");
    EXPECT_EQ(game.Run("outv pray injt \"Guest\" 1 va00 enum 3 9 7 outs \" came\" next"), "0 came");
    EXPECT_NE(game.Read("Images/badge.s16"), "");
}
