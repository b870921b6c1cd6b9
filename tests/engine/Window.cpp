#include <fcntl.h>
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <thread>

#include "tests/engine/RunningGame.h"
#include "tests/engine/VirtualScreen.h"
#include "tests/Programs.h"

TEST(Window, BearsTheNameOfTheGameAndKeepsItsSize) {
    const VirtualScreen screen;
    RunningGame game;
    game.Start();
    auto windows = screen.GetWindows();
    ASSERT_EQ(windows.size(), 1u);
    EXPECT_EQ(windows[0].title, "Testgame - Quillarks Engine 2.296 (LX 7.16)");
    EXPECT_EQ(windows[0].size, (Size{800, 600}));
    game.Run("wspd 25");
    // The display hears of it a little later. Ends by the time limit of the tests when it never does.
    while (screen.GetWindows()[0].title != "Testgame - Quillarks Engine 2.296 (LX 7.16) - Speed 2x")
        std::this_thread::sleep_for(std::chrono::milliseconds(20));

    screen.ResizeWindow(windows[0].id, {900, 500});
    // The same for the game.
    while (game.Run("outv wndw") != "900") std::this_thread::sleep_for(std::chrono::milliseconds(20));
    game.SendSignal(SIGTERM);
    EXPECT_EQ(game.WaitForEnd(), 0) << game.GetOutput();
    EXPECT_THAT(game.Read("user.cfg"), testing::HasSubstr("FullScreen 0"));

    game.Start();
    windows = screen.GetWindows();
    ASSERT_EQ(windows.size(), 1u);
    EXPECT_EQ(windows[0].size, (Size{900, 500}));
}

TEST(Window, IsFilledWhenItGrowsWhileAnAuthorHasStoppedTheWorld) {
    const VirtualScreen screen;
    RunningGame game;
    game.Write("user.cfg", "FullScreen 0\nSplitDirectory 0\nRenderer gpu\nWarnSoftwareRendering 0\nDisableSound 1\n");
    game.Write("Bootstrap/000 Switcher/start.zlk",
               "mapk mapd 1024 768 setv va00 addm 0 0 1024 768 \"garden\" setv va01 addr va00 0 1024 0 0 640 640 "
               "meta va00 0 0 0");
    game.Start();
    game.Run("dbg: paws");
    screen.ResizeWindow(screen.GetWindows()[0].id, {1000, 740});
    // Ends by the time limit of the tests when it stays black there.
    const auto isFilled = [&] {
        const auto window = screen.GetWindows()[0];
        const std::vector<uint32_t> pixels = screen.ReadWindow(window);
        return window.size == Size{1000, 740} && !pixels.empty() && (pixels.back() & 0xFFFFFF) != 0;
    };
    while (!isFilled()) std::this_thread::sleep_for(std::chrono::milliseconds(20));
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

TEST(Window, GoesWhileAScreenSaverIsLoading) {
    const VirtualScreen screen;
    screen.MoveMouse({600, 500});
    const RunningGame game;
    game.Write("Bootstrap/000 Switcher/3.zlk", "wrld \"Too late\"");
    // In the middle of its start the engine waits at each of these files until somebody opens it as well.
    const std::string gates[] = {game.GetDirectory() + "/Bootstrap/000 Switcher/1.zlk",
                                 game.GetDirectory() + "/Bootstrap/000 Switcher/2.zlk"};
    for (const std::string& gate : gates) ASSERT_EQ(mkfifo(gate.c_str(), 0600), 0);
    int files[2];
    std::thread user([&] {
        files[0] = open(gates[0].c_str(), O_WRONLY);
        screen.MoveMouse({601, 500});
        files[1] = open(gates[1].c_str(), O_RDWR);
    });
    EXPECT_EQ(RunProgram("lantern", {"/s"}, game.GetDirectory()).exitCode, 255);
    user.join();
    for (const int file : files) close(file);
    EXPECT_FALSE(std::filesystem::exists(game.GetDirectory() + "/My Worlds/Too late"));
}
