/*
 * Checks the display engine from start to shutdown: the order of drawing, the recovery of a
 * device, window sizes, full screen, scales and loading screens. LoggedEngine and LoggedView stand
 * in for a real device and a real scene and write their steps to one log, to which the hooks of
 * the fixture add theirs. Comparing that log shows both what happened and in which order. Tests
 * that need only the window and its sizes use a plain DisplayEngine. Except for the idle engine,
 * SDL video has to be running before Start.
 */
#include "display/engine/DisplayEngine.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <SDL3/SDL.h>

#include <string>
#include <vector>

#include "common/ConfigFile.h"
#include "display/engine/DisplayHooks.h"
#include "display/engine/DrawOptions.h"
#include "display/engine/SceneView.h"
#include "display/images/Bitmap.h"
#include "display/images/CompressedBitmap.h"
#include "display/images/TintManager.h"
#include "tests/Support.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

using Log = std::vector<std::string>;

// Holds only a reference, so the log has to outlive the view.
class LoggedView : public SceneView {
  public:
    explicit LoggedView(Log& log) : log(log) {}
    void DrawBackground() override { log.push_back("background"); }
    void DrawWorld() override { log.push_back("world"); }
    void DrawFloating() override { log.push_back("floating"); }
    Point GetWorldOrigin() const override { return {}; }
    Size GetArea() const override { return {}; }
    bool WrapsHorizontally() const override { return false; }

  private:
    Log& log;
};

// An engine whose device only writes down what it does.
class LoggedEngine : public DisplayEngine {
  public:
    explicit LoggedEngine(Log& log) : log(log) {}
    // Shutdown has to run here: once the base destructor runs, virtual calls no longer reach the
    // device functions of this class.
    ~LoggedEngine() override { Shutdown(); }

    void EvictIdleTextures() override { log.push_back("evict"); }
    using DisplayEngine::NeedsSnapshot;
    using DisplayEngine::SetDeviceLimits;

    // Tests set these to make the creation or the recovery of the device fail.
    bool canCreate = true;
    bool canRecreate = true;

  protected:
    bool HasDevice() const override { return hasDevice; }
    // Assigns and returns the same value, so HasDevice is true only after a creation that worked.
    bool CreateDevice() override { return hasDevice = canCreate; }
    void DestroyDevice() override { hasDevice = false; }
    // Leaves hasDevice alone. Whether the engine is ready during a loss thus depends on its own
    // mark, not on this class.
    bool RecreateDevice() override { return canRecreate; }
    void DrawView(SceneView& view, bool, RenderTarget*) override {
        // The width tells whether the view goes to the window or to a smaller target.
        log.push_back("surface " + std::to_string(GetSurfaceWidth()));
        view.DrawBackground();
        view.DrawWorld();
    }
    // What floats is drawn here and not in DrawView, so it is missing whenever a frame is drawn
    // but not shown.
    bool ShowFrame(SceneView* view) override {
        if (view) view->DrawFloating();
        log.push_back("show");
        return true;
    }
    void DrawLoadingScreen() override { log.push_back("loading"); }

  private:
    Log& log;
    bool hasDevice = false;
};

class DisplayEngineTest : public testing::Test {
  protected:
    void SetUp() override {
        ASSERT_TRUE(SDL_InitSubSystem(SDL_INIT_VIDEO)) << SDL_GetError();
        // Set before any engine starts, so a call of the hook during Start would show in the log
        // too.
        GetDisplayHooks().viewResized = [this] { log.push_back("resized"); };
    }
    void TearDown() override {
        // The hooks refer to the fixture and to locals of the tests, so they must not stay for the
        // next test. Engines are locals of the test body and are gone before SDL quits here.
        GetDisplayHooks() = {};
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
    }
    static Size GetWindowSize(const DisplayEngine& engine) {
        Size size;
        SDL_GetWindowSize(engine.GetWindow(), &size.width, &size.height);
        return size;
    }

    Log log;
    // Or each test would begin where the window of the last one was.
    const UserSetting forgetful{"RememberWindowGeometry", "0"};
};

TEST(IdleDisplayEngine, DoesNothingAndAnswersDefaults) {
    // Without an engine of its own the program gets an idle one, so callers need not check for
    // null. It is the same object each time.
    SetDisplayEngine(nullptr);
    DisplayEngine& engine = GetDisplayEngine();
    EXPECT_EQ(&engine, &GetDisplayEngine());
    Log log;
    LoggedView view(log);
    Bitmap image;
    engine.RenderView(view, false, nullptr);
    engine.PresentFrame(&view);
    engine.DrawSpriteWithOptions({0, 0}, image, {});
    engine.SetColourEffects({});
    engine.BeginTransition();
    EXPECT_FALSE(engine.PlayWipeTransition());
    EXPECT_FALSE(engine.PlayShrinkTransition(1, 1));
    engine.EndTransition();
    EXPECT_TRUE(engine.SetProgressBar(&image));
    // Progress can be started on the idle engine, but it never becomes active.
    engine.StartProgress(10);
    EXPECT_FALSE(engine.IsProgressActive());
    EXPECT_FALSE(engine.ShowLoadingImage(&image));
    EXPECT_EQ(engine.CreateRenderTarget(10, 10), nullptr);
    EXPECT_FALSE(engine.IsReadyToDraw());
    EXPECT_EQ(engine.GetWindow(), nullptr);
    EXPECT_EQ(engine.GetZoom(), 1);
    EXPECT_EQ(engine.GetRefreshPeriod(), 16666667u);
    EXPECT_EQ(engine.WindowToLogical({3, 4}), (Vector2{3, 4}));
    engine.Shutdown();
    EXPECT_THAT(log, IsEmpty());
}

TEST(IdleDisplayEngine, DoesNotStartBeforeSDL) {
    // Holds only if each earlier SDL_InitSubSystem had its SDL_QuitSubSystem, since SDL counts
    // them.
    ASSERT_EQ(SDL_WasInit(SDL_INIT_VIDEO), 0u);
    testing::internal::CaptureStderr();
    EXPECT_FALSE(DisplayEngine().Start("", false));
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "DisplayEngine::Start called before SDL video init\n");
}

TEST_F(DisplayEngineTest, DrawsAViewThenWhatFloatsThenCleansUp) {
    LoggedEngine engine(log);
    ASSERT_TRUE(engine.Start("", false));
    LoggedView view(log);
    engine.RenderView(view, false, nullptr);
    EXPECT_THAT(log, ElementsAre("surface 800", "background", "world", "floating", "show", "evict"));
    EXPECT_EQ(engine.GetPresentedFrameCount(), 1u);

    log.clear();
    // With true nothing is shown, so neither the floating part nor the show step follows. Idle
    // textures are evicted all the same.
    engine.RenderView(view, true, nullptr);
    EXPECT_THAT(log, ElementsAre("surface 800", "background", "world", "evict")) << "not to be seen";

    log.clear();
    RenderTarget target({64, 48});
    // Drawing to a target uses its width of 64 for a while and evicts nothing. Afterwards the
    // surface must be back at 800.
    engine.RenderView(view, true, &target);
    EXPECT_THAT(log, ElementsAre("surface 64", "background", "world"));
    EXPECT_EQ(engine.GetSurfaceWidth(), 800);
}

TEST_F(DisplayEngineTest, DrawsNoViewWhileItCannot) {
    LoggedEngine engine(log);
    ASSERT_TRUE(engine.Start("", false));
    LoggedView view(log);
    // Tells by the log alone: a view that is refused leaves it empty.
    const auto drawsView = [&] {
        log.clear();
        engine.RenderView(view, false, nullptr);
        return !log.empty();
    };
    EXPECT_TRUE(drawsView());
    SDL_HideWindow(engine.GetWindow());
    EXPECT_FALSE(drawsView());
    SDL_ShowWindow(engine.GetWindow());
    EXPECT_TRUE(drawsView());
    // The new display has to settle for a moment, which a busy machine can miss.
    do engine.HandleDisplayChanged();
    while (drawsView());
    engine.Shutdown();
    EXPECT_FALSE(drawsView());
}

TEST_F(DisplayEngineTest, ComesBackAfterALostDevice) {
    LoggedEngine engine(log);
    ASSERT_TRUE(engine.Start("", false));
    // Without a loss, polling does nothing and the generation stays at 0.
    engine.PollDeviceRecovery();
    EXPECT_EQ(engine.GetDeviceGeneration(), 0);
    engine.MarkDeviceLost();
    EXPECT_FALSE(engine.IsReadyToDraw());
    engine.canRecreate = false;
    // The attempt fails, so the device stays lost and the generation does not move. The generation
    // counts successful recoveries only.
    engine.PollDeviceRecovery();
    EXPECT_FALSE(engine.IsReadyToDraw());
    EXPECT_EQ(engine.GetDeviceGeneration(), 0);
    // A little more than the 250 that have to pass after a failed attempt. Without the wait the
    // next poll would not try.
    SDL_Delay(260);
    engine.canRecreate = true;
    engine.PollDeviceRecovery();
    EXPECT_TRUE(engine.IsReadyToDraw());
    EXPECT_EQ(engine.GetDeviceGeneration(), 1);
    // The hook is called once, for the recovery that worked, and not for the failed one.
    EXPECT_THAT(log, ElementsAre("resized"));
}

TEST_F(DisplayEngineTest, LeavesNothingBehindWhenItsDeviceFails) {
    LoggedEngine engine(log);
    engine.canCreate = false;
    EXPECT_FALSE(engine.Start("", false));
    // A failed Start takes its window down again, which lets the same engine be started once more.
    EXPECT_EQ(engine.GetWindow(), nullptr);
    engine.canCreate = true;
    EXPECT_TRUE(engine.Start("", false));
    engine.Shutdown();
    // A second Shutdown must do no harm, as the destructor of LoggedEngine calls it yet again.
    engine.Shutdown();
    EXPECT_EQ(engine.GetWindow(), nullptr);
}

TEST_F(DisplayEngineTest, FollowsTheSizeOfTheWindow) {
    const UserSetting scale("DisplayScale", "1.25");
    DisplayEngine engine;
    ASSERT_TRUE(engine.Start("", false));
    int width, height;
    SDL_GetWindowSize(engine.GetWindow(), &width, &height);
    // The window is the logical 800 x 600 times the scale: 800 * 1.25 = 1000 and 600 * 1.25 = 750.
    EXPECT_EQ((Size{width, height}), (Size{1000, 750}));
    EXPECT_EQ(engine.GetLogicalWidth(), 800);
    SDL_SetWindowSize(engine.GetWindow(), 500, 500);
    // No events are handled in these tests, so the engine has to be told of the new size. 500 /
    // 1.25 gives 400 logical pixels.
    engine.ResizeWindow(500, 500);
    EXPECT_EQ(engine.GetLogicalWidth(), 400);
    EXPECT_EQ(engine.GetSurfaceHeight(), 400);
    engine.SetZoom(2);
    // The zoom divides the surface and not the logical size: 400 / 2 = 200.
    EXPECT_EQ(engine.GetSurfaceHeight(), 200);
}

TEST_F(DisplayEngineTest, KeepsALockedResolution) {
    const UserSetting locked("LockResolution", "1");
    DisplayEngine engine;
    ASSERT_TRUE(engine.Start("", false));
    SDL_SetWindowSize(engine.GetWindow(), 1600, 600);
    engine.ResizeWindow(1600, 600);
    EXPECT_EQ(engine.GetLogicalWidth(), 800);
    // The height allows no scaling, so 800 of the 1600 pixels are used, with (1600 - 800) / 2 =
    // 400 left free on either side. Window x 400 is therefore logical x 0.
    EXPECT_EQ(engine.WindowToLogical({400, 0}), (Vector2{0, 0}));
}

TEST_F(DisplayEngineTest, OpensTheWindowWhereItWas) {
    const UserSetting remembering("RememberWindowGeometry", "1");
    {
        DisplayEngine engine;
        ASSERT_TRUE(engine.Start("", false));
        SDL_SetWindowSize(engine.GetWindow(), 640, 480);
        SDL_SetWindowPosition(engine.GetWindow(), 100, 120);
    }
    // The first engine ended with its scope, so this one finds the place and size it stored.
    DisplayEngine engine;
    ASSERT_TRUE(engine.Start("", false));
    EXPECT_EQ(engine.GetLogicalWidth(), 640);
    int x, y;
    SDL_GetWindowPosition(engine.GetWindow(), &x, &y);
    EXPECT_EQ((Point{x, y}), (Point{100, 120}));
}

// However the scale rounds it.
TEST_F(DisplayEngineTest, ComesBackFromTheFullScreenAsLargeAsItWas) {
    for (const char* const setting : {"0.7", "1.2", "1.33", "2.4"}) {
        const UserSetting scale("DisplayScale", setting);
        DisplayEngine engine;
        ASSERT_TRUE(engine.Start("", false));
        // Odd sizes do not survive a detour over logical pixels. At scale 2.4, 959 / 2.4 is
        // 399.58, and going back from 400 gives 960. The engine has to keep the window size
        // itself.
        for (const Size size : {Size{960, 720}, Size{959, 601}, Size{958, 602}}) {
            SDL_SetWindowSize(engine.GetWindow(), size.width, size.height);
            engine.ResizeWindow(size.width, size.height);
            // Repeated, with the size handed back each time, because a small error might only add
            // up over several rounds.
            for (int32_t i = 0; i < 3; ++i) {
                EXPECT_TRUE(engine.ToggleFullscreen());
                EXPECT_TRUE(engine.ToggleFullscreen());
                const Size after = GetWindowSize(engine);
                EXPECT_EQ(after, size) << setting;
                // The system tells the program of it.
                engine.ResizeWindow(after.width, after.height);
            }
        }
    }
}

TEST_F(DisplayEngineTest, ComesFromTheFullScreenToWhereTheWindowWas) {
    const UserSetting remembering("RememberWindowGeometry", "1");
    const UserSetting scale("DisplayScale", "1.2");
    // The first run places the window, the second starts in full screen and returns to it. The
    // third shows that a run begun in full screen did not overwrite the stored place with that of
    // the full screen.
    for (const bool startsFullscreen : {false, true, true}) {
        DisplayEngine engine;
        ASSERT_TRUE(engine.Start("", startsFullscreen));
        if (startsFullscreen) {
            EXPECT_TRUE(engine.IsFullscreen());
            EXPECT_TRUE(engine.ToggleFullscreen());
        } else {
            SDL_SetWindowSize(engine.GetWindow(), 641, 479);
            SDL_SetWindowPosition(engine.GetWindow(), 100, 120);
        }
        EXPECT_EQ(GetWindowSize(engine), (Size{641, 479}));
        Point place;
        SDL_GetWindowPosition(engine.GetWindow(), &place.x, &place.y);
        EXPECT_EQ(place, (Point{100, 120}));
    }
}

TEST_F(DisplayEngineTest, LeavesTheFullScreenForDialogs) {
    DisplayEngine engine;
    ASSERT_TRUE(engine.Start("", true));
    EXPECT_TRUE(engine.IsFullscreen());
    const int32_t desktopWidth = engine.GetLogicalWidth();
    // The checks below tell the full screen from the window by this width, so the two have to
    // differ.
    EXPECT_NE(desktopWidth, 800);
    engine.SuspendFullscreen();
    EXPECT_FALSE(engine.IsFullscreen());
    EXPECT_EQ(engine.GetLogicalWidth(), 800);
    engine.ResumeFullscreen();
    EXPECT_TRUE(engine.IsFullscreen());
    EXPECT_TRUE(engine.ToggleFullscreen());
    EXPECT_FALSE(engine.IsFullscreen());
    // Nothing is suspended in a window, so the resuming that follows must not turn it into a full
    // screen.
    engine.SuspendFullscreen();
    engine.ResumeFullscreen();
    EXPECT_FALSE(engine.IsFullscreen()) << "it was no full screen";
    engine.CycleFullscreenMode();
    EXPECT_EQ(engine.GetLogicalWidth(), desktopWidth);
}

TEST_F(DisplayEngineTest, StoresAChangedInterfaceScale) {
    const UserSetting scale("InterfaceScale", "1");
    DisplayEngine engine;
    ASSERT_TRUE(engine.Start("", false));
    EXPECT_EQ(engine.ChangeInterfaceScale(1.25f), 1.25f);
    EXPECT_EQ(UserConfig().GetString("InterfaceScale"), "1.25");
    // The limit is applied before storing, so the file gets 8 and not 100.
    EXPECT_EQ(engine.ChangeInterfaceScale(100), 8);
    EXPECT_EQ(UserConfig().GetString("InterfaceScale"), "8");
    // Takes effect for now but is not stored, which is why the setting still reads 8.
    EXPECT_EQ(engine.SetInterfaceScale(2), 2);
    EXPECT_EQ(UserConfig().GetString("InterfaceScale"), "8");
    // Three calls changed the scale, but the hook was called for two.
    EXPECT_THAT(log, ElementsAre("resized", "resized"));
}

TEST_F(DisplayEngineTest, ShowsItsScalesInTheTitle) {
    DisplayEngine engine;
    // The hook returns one byte for the accented letter, while SDL takes UTF-8, so it must arrive
    // as two. It is set before Start, which already makes a title.
    GetDisplayHooks().buildWindowTitle = [&] { return "caf\xE9 " + std::to_string(int(engine.GetZoom())); };
    ASSERT_TRUE(engine.Start("", false));
    EXPECT_STREQ(SDL_GetWindowTitle(engine.GetWindow()), "caf\xC3\xA9 1");
    engine.SetZoom(3);
    EXPECT_STREQ(SDL_GetWindowTitle(engine.GetWindow()), "caf\xC3\xA9 3");

    // A larger window may not allow as small a zoom.
    GetDisplayHooks().buildWindowTitle = [&] { return std::to_string(int(1000 * engine.GetZoom())); };
    engine.SetZoom(0.25f);
    EXPECT_STREQ(SDL_GetWindowTitle(engine.GetWindow()), "250");
    SDL_SetWindowSize(engine.GetWindow(), 3840, 2160);
    engine.ResizeWindow(3840, 2160);
    // The zoom surface may take 256 MiB. 3840 * 2160 pixels of 4 bytes are 33177600 bytes, and the
    // root of 33177600 / 268435456 is about 0.3516, so 0.25 is raised to that.
    EXPECT_STREQ(SDL_GetWindowTitle(engine.GetWindow()), "351");
}

TEST_F(DisplayEngineTest, TakesItsLimitsFromTheVideoMemory) {
    // The shift still fits an int. The products below are made in 64 bits, as 16 GiB would not fit
    // 32.
    constexpr uint64_t GiB = 1 << 30;
    constexpr uint64_t MiB = 1 << 20;
    // An estimated 512 MiB gives a quarter, 128. A valid budget goes before the dedicated memory.
    // If the usage is above the budget, 32 MiB still remain, and a setting other than 0 is taken
    // as it is.
    const struct {
        platform::AdapterMemoryInfo memory;
        const char* setting;
        const char* report;
    } cases[] = {
        {{}, "0", ", VRAM unknown, zoom surface cap 256 MiB"},
        {{.dedicatedVideoMemory = 512 * MiB},
         "0",
         ", VRAM capacity 512 MiB, adapter match estimated, zoom surface cap 128 MiB"},
        {{.dedicatedVideoMemory = 16 * GiB,
          .budget = 8 * GiB,
          .currentUsage = GiB,
          .valid = true,
          .unifiedMemory = true},
         "0",
         ", GPU memory budget 8192 MiB (usage 1024 MiB), unified memory, zoom surface cap 1024 MiB"},
        {{.budget = 2 * GiB, .currentUsage = 3 * GiB, .valid = true},
         "0",
         ", GPU memory budget 2048 MiB (usage 3072 MiB), zoom surface cap 32 MiB"},
        {{}, "64", ", VRAM unknown, zoom surface cap 64 MiB"},
    };
    for (const auto& [memory, setting, report] : cases) {
        const UserSetting cap("MaxZoomSurfaceMiB", setting);
        LoggedEngine engine(log);
        ASSERT_TRUE(engine.Start("", false));
        engine.SetDeviceLimits(memory, 0);
        // Capturing begins after Start, so only the report is compared.
        testing::internal::CaptureStdout();
        engine.ReportBackend(" (x)");
        EXPECT_EQ(testing::internal::GetCapturedStdout(), std::string("Renderer backend: None") + report + " (x)\n");
    }
}

TEST_F(DisplayEngineTest, DrawsTheLoadingScreenAndNoViewsMeanwhile) {
    LoggedEngine engine(log);
    GetDisplayHooks().redrawView = [this] { log.push_back("redraw"); };
    ASSERT_TRUE(engine.Start("", false));
    Bitmap bar;
    bar.SetSize(100, 10);
    // The buffer has to match the size set before: 100 * 10 = 1000 pixels, all 0 from make_unique.
    bar.SetPixels(std::make_unique<uint16_t[]>(1000));
    EXPECT_TRUE(engine.ShowLoadingImage(&bar));
    engine.SetProgressBar(&bar);
    engine.StartProgress(2);
    engine.AdvanceProgress(2);
    LoggedView view(log);
    engine.RenderView(view, false, nullptr);
    engine.EndProgress();
    // RenderView leaves no trace while progress is active. The view is asked to redraw when
    // progress ends, as it has missed frames by then.
    EXPECT_THAT(log, ElementsAre("loading", "loading", "redraw"));
}

TEST_F(DisplayEngineTest, NeedsASnapshotUnlessTheWorldFitsTheWindowExactly) {
    LoggedEngine engine(log);
    ASSERT_TRUE(engine.Start("", false));
    EXPECT_FALSE(engine.NeedsSnapshot(false));
    EXPECT_TRUE(engine.NeedsSnapshot(true));
    engine.SetScreenEffect(true);
    EXPECT_TRUE(engine.NeedsSnapshot(false));
    // Turned off again, so that the zoom alone has to call for the snapshot.
    engine.SetScreenEffect(false);
    engine.SetZoom(1.5f);
    EXPECT_TRUE(engine.NeedsSnapshot(false));
}

}  // namespace
