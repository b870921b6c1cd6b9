#include <gmock/gmock.h>
#include <signal.h>

#include <thread>

#include "tests/engine/RunningGame.h"
#include "tests/engine/VirtualScreen.h"

TEST(Window, BearsTheNameOfTheGameAndKeepsItsSize) {
    const VirtualScreen screen;
    RunningGame game;
    game.Start();
    auto windows = screen.GetWindows();
    ASSERT_EQ(windows.size(), 1u);
    EXPECT_EQ(windows[0].title, "Testgame - Quillarks Engine 2.296 (LX 7.16)");
    EXPECT_EQ(windows[0].size, (Size{800, 600}));
    game.Run("wspd 25");
    EXPECT_EQ(screen.GetWindows()[0].title, "Testgame - Quillarks Engine 2.296 (LX 7.16) - Speed 2x");

    screen.ResizeWindow(windows[0].id, {900, 500});
    std::this_thread::sleep_for(std::chrono::milliseconds(400));
    game.SendSignal(SIGTERM);
    EXPECT_EQ(game.WaitForEnd(), 0) << game.GetOutput();
    EXPECT_THAT(game.Read("user.cfg"), testing::HasSubstr("FullScreen 0"));

    game.Start();
    windows = screen.GetWindows();
    ASSERT_EQ(windows.size(), 1u);
    EXPECT_EQ(windows[0].size, (Size{900, 500}));
}

TEST(Window, GoesAtTheFirstMoveOfTheMouseAsAScreenSaver) {
    const VirtualScreen screen;
    screen.MoveMouse({600, 500});
    RunningGame game;
    // It is still about to start: no tick has come yet.
    game.Write("Bootstrap/000 Switcher/start.zlk", "buzz 3600000");
    game.Start({"/s"});
    EXPECT_EQ(game.Run("outv zure \"engine_screensaver\""), "1");
    screen.MoveMouse({600, 500});
    EXPECT_EQ(game.Run("outs \"at rest\""), "at rest");
    screen.MoveMouse({601, 500});
    EXPECT_EQ(game.WaitForEnd(), 255);
}
