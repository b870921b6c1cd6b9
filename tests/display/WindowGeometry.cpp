/*
 * The tests check how a window's saved position and size are fitted to the displays that exist
 * now, first as plain arithmetic and then with a real SDL window. The first three hand a saved
 * geometry and a made-up list of displays to PlaceSavedWindowGeometry and look at the placement,
 * so they need no screen. The tests of the fixture go the whole way: SaveWindowGeometry writes
 * into a config, LoadSavedWindowGeometry reads it back, the placement is worked out and
 * ApplyWindowPlacement moves the window. Loading comes before placing, because it refuses what is
 * incomplete or too small.
 */
#include "display/engine/WindowGeometry.h"

#include <gtest/gtest.h>
#include <SDL3/SDL.h>

#include <vector>

#include "common/ConfigFile.h"
#include "tests/Support.h"

namespace {

// The usable areas of two displays side by side.
constexpr Rect LeftArea = {0, 30, 1920, 1080};
constexpr Rect RightArea = {1920, 0, 3200, 1024};

// Rect holds edges, but the saved form holds a corner and a size. RightArea, from 1920 to 3200 and
// from 0 to 1024, becomes a display at 1920, 0 of 1280 by 1024.
SavedWindowGeometry MakeGeometry(Rect window, const std::string& displayName, Rect display) {
    return {window.left,  window.top,  window.right - window.left,   window.bottom - window.top,  displayName,
            display.left, display.top, display.right - display.left, display.bottom - display.top};
}

TEST(WindowGeometry, ChoosesTheDisplayThatHeldTheWindow) {
    // The saved name is tried against the names in the list, and the areas decide between displays
    // that share it. The id 0 does not count as a display: in the last case it bears the saved
    // name, and yet the window's display is expected to be gone.
    const struct {
        const char* what;
        std::string savedName;
        Rect savedArea;
        std::vector<DisplayCandidate> displays;
        uint32_t chosen;
        bool centre;
    } cases[] = {
        {"by name, though it has moved", "B", RightArea, {{1, RightArea, "A"}, {2, LeftArea, "B"}}, 2, false},
        {"of two with the name, the one that overlaps more",
         "B",
         RightArea,
         {{1, LeftArea, "B"}, {2, RightArea, "B"}},
         2,
         false},
        {"of two that overlap as much, the primary one",
         "B",
         {5000, 0, 6000, 1000},
         {{2, RightArea, "B"}, {1, LeftArea, "B"}},
         1,
         false},
        {"of two that are alike, the first",
         "B",
         {5000, 0, 6000, 1000},
         {{2, RightArea, "B"}, {3, LeftArea, "B"}},
         2,
         false},
        {"by its area", "", RightArea, {{1, LeftArea, "A"}, {2, RightArea, "B"}, {3, RightArea, "C"}}, 3, false},
        {"gone: the primary one", "X", {0, 0, 640, 480}, {{2, RightArea, "B"}, {1, LeftArea, "A"}}, 1, true},
        {"gone with the primary one: the first",
         "X",
         {0, 0, 640, 480},
         {{0, LeftArea, "X"}, {2, RightArea, "B"}},
         2,
         true},
    };
    for (const auto& [what, savedName, savedArea, displays, chosen, centre] : cases) {
        // The window is 640 by 480 and lies 100 to the right of its display's corner and 50 below
        // it. In the first case it was saved at 2020, 50 on RightArea, and must come out 100 from
        // the left edge of LeftArea, where display B is now.
        const Rect window = {savedArea.left + 100, savedArea.top + 50, savedArea.left + 740, savedArea.top + 530};
        WindowPlacement placement;
        ASSERT_TRUE(PlaceSavedWindowGeometry(MakeGeometry(window, savedName, savedArea), displays, 1, placement));
        EXPECT_EQ(placement.displayId, chosen) << what;
        EXPECT_EQ(placement.centre, centre) << what;
        // Both sides are truth values. The distance from the left edge survives just when the old
        // display was found; centred on LeftArea it would be (1920 - 640) / 2 = 640 instead of
        // 100.
        EXPECT_EQ(placement.x - placement.usable.left == 100, !centre) << what;
        EXPECT_EQ(placement.width, 640) << what;
    }
}

// A window that fits is pushed inside without a change of size: 1500 to 2300 is 380 too far to the
// right, so it goes to 1120. One that is 3000 wide is cut to 1920 and centred, which puts its top
// at (30 + 1080 - 600) / 2 = 255. In the last case the distance from the display's top, INT32_MIN
// - 30, no longer fits into 32 bits.
TEST(WindowGeometry, KeepsTheWindowInsideTheDisplay) {
    const std::vector<DisplayCandidate> displays = {{1, LeftArea, "A"}};
    const struct {
        Rect window;
        Rect placed;
        bool centre;
    } cases[] = {
        {{1500, 800, 2300, 1400}, {1120, 480, 1920, 1080}, false},
        {{-900, -900, -100, -300}, {0, 30, 800, 630}, false},
        {{100, 100, 3100, 700}, {0, 255, 1920, 855}, true},  // too wide
        {{INT32_MIN, INT32_MIN, INT32_MIN + 800, INT32_MIN + 600}, {0, 30, 800, 630}, false},
    };
    for (const auto& [window, placed, centre] : cases) {
        WindowPlacement placement;
        ASSERT_TRUE(PlaceSavedWindowGeometry(MakeGeometry(window, "A", LeftArea), displays, 1, placement));
        EXPECT_EQ(placement.centre, centre);
        EXPECT_EQ((Rect{placement.x, placement.y, placement.x + placement.width, placement.y + placement.height}),
                  placed);
    }
}

TEST(WindowGeometry, PlacesNothingWithoutADisplayOrASize) {
    WindowPlacement placement;
    const std::vector<DisplayCandidate> displays = {{1, LeftArea, "A"}};
    const Rect window = {100, 100, 740, 580};
    EXPECT_FALSE(PlaceSavedWindowGeometry(MakeGeometry(window, "A", LeftArea), {}, 1, placement));
    // From 100 to 163 is a width of 63, one less than the smallest that is accepted.
    const Rect narrow = {100, 100, 163, 580};
    EXPECT_FALSE(PlaceSavedWindowGeometry(MakeGeometry(narrow, "A", LeftArea), displays, 1, placement));
}

class WindowGeometryTest : public testing::Test {
  protected:
    // A failed assertion here skips the body of the test but not TearDown, so window has to start
    // as null. Nothing here writes user.cfg first, and loading it is expected to succeed all the
    // same.
    void SetUp() override {
        ASSERT_TRUE(SDL_InitSubSystem(SDL_INIT_VIDEO)) << SDL_GetError();
        window = SDL_CreateWindow("", 640, 480, SDL_WINDOW_RESIZABLE);
        ASSERT_TRUE(window) << SDL_GetError();
        ASSERT_TRUE(config.Load(folder / "user.cfg"));
    }
    void TearDown() override {
        // The window belongs to the video subsystem and has to go before it.
        SDL_DestroyWindow(window);
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
    }

    TestFolder folder;
    ConfigFile config;
    SDL_Window* window = nullptr;
};

TEST_F(WindowGeometryTest, BringsTheWindowBackToWhereItWas) {
    EXPECT_TRUE(ShouldRememberWindowGeometry(config));
    SavedWindowGeometry geometry;
    EXPECT_FALSE(LoadSavedWindowGeometry(config, geometry));
    SDL_SetWindowPosition(window, 120, 90);
    SaveWindowGeometry(config, window);
    ASSERT_TRUE(LoadSavedWindowGeometry(config, geometry));

    // Position and size both differ from what was saved, so the values at the end can only come
    // from the placement.
    SDL_SetWindowPosition(window, 300, 300);
    SDL_SetWindowSize(window, 200, 200);
    WindowPlacement placement;
    ASSERT_TRUE(PlaceSavedWindowGeometry(geometry, placement));
    ApplyWindowPlacement(window, placement);
    int x, y, width, height;
    SDL_GetWindowPosition(window, &x, &y);
    SDL_GetWindowSize(window, &width, &height);
    // Rect only serves to compare four numbers at once here; its last two are a size, not edges.
    EXPECT_EQ((Rect{x, y, width, height}), (Rect{120, 90, 640, 480}));
}

TEST_F(WindowGeometryTest, FitsAWindowWithItsBordersIntoTheDisplay) {
    SavedWindowGeometry geometry;
    SaveWindowGeometry(config, window);
    ASSERT_TRUE(LoadSavedWindowGeometry(config, geometry));
    // No display holds this, so the window must shrink until its borders fit as well. With a
    // usable area of 1920 by 1080 at 0, 0 it would lie at 16, 64 and measure 1888 by 1000.
    geometry.width = geometry.height = 100000;
    WindowPlacement placement;
    ASSERT_TRUE(PlaceSavedWindowGeometry(geometry, placement));
    ApplyWindowPlacement(window, placement);
    int x, y, width, height;
    SDL_GetWindowPosition(window, &x, &y);
    SDL_GetWindowSize(window, &width, &height);
    // SDL cannot tell how wide these borders are.
    EXPECT_EQ(x, placement.usable.left + 16);
    EXPECT_EQ(y, placement.usable.top + 64);
    EXPECT_EQ(x + width, placement.usable.right - 16);
    EXPECT_EQ(y + height, placement.usable.bottom - 16);
}

TEST_F(WindowGeometryTest, RestoresOnlyWhatIsCompleteAndLargeEnough) {
    SavedWindowGeometry geometry;
    for (const char* const key : {"WindowGeometryX", "WindowGeometryDisplayName", "WindowGeometryDisplayHeight"}) {
        // Saving again puts back the key that the last round removed, so just one is missing each
        // time.
        SaveWindowGeometry(config, window);
        ASSERT_TRUE(LoadSavedWindowGeometry(config, geometry));
        config.Remove(key);
        EXPECT_FALSE(LoadSavedWindowGeometry(config, geometry)) << key;
    }
    SaveWindowGeometry(config, window);
    // The values are changed in the config itself to find the exact limit: 64 is still restored,
    // 63 is not.
    config.Set("WindowGeometryWidth", "64");
    EXPECT_TRUE(LoadSavedWindowGeometry(config, geometry));
    config.Set("WindowGeometryWidth", "63");
    EXPECT_FALSE(LoadSavedWindowGeometry(config, geometry));
}

TEST_F(WindowGeometryTest, IgnoresAWindowThatIsTooSmall) {
    SDL_SetWindowSize(window, 63, 480);
    SaveWindowGeometry(config, window);
    EXPECT_FALSE(config.HasKey("WindowGeometryX"));
}

// ShouldRememberWindowGeometry does more than answer. While the setting is on it clears the old
// WindowLeft and keeps the geometry; once it is off it drops the geometry too.
TEST_F(WindowGeometryTest, ForgetsWhenItIsSwitchedOff) {
    SaveWindowGeometry(config, window);
    config.Set("WindowLeft", "1");
    EXPECT_TRUE(ShouldRememberWindowGeometry(config));
    EXPECT_FALSE(config.HasKey("WindowLeft")) << "of an earlier version";
    EXPECT_TRUE(config.HasKey("WindowGeometryX"));
    config.Set("RememberWindowGeometry", "0");
    EXPECT_FALSE(ShouldRememberWindowGeometry(config));
    // The file is read, not the config, so the removal must have reached the disk. The setting has
    // to stay there: without it the answer is yes, as for the empty config in the first test of
    // this fixture.
    EXPECT_EQ(folder.Read("user.cfg").find("WindowGeometryX"), std::string::npos);
    EXPECT_NE(folder.Read("user.cfg").find("RememberWindowGeometry"), std::string::npos);
}

}  // namespace
