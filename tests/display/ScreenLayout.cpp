/*
 * Checks the arithmetic between window units, pixels, logical units, the zoomed surface and the
 * interface. Fit takes in the window and derives scale and offset; zoom and interface scale are
 * then bounded, and the setters return the value really in force. A later Fit bounds the zoom
 * again, so the order of the two calls does not free it from the limits.
 */
#include "display/engine/ScreenLayout.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace {

// Window units and pixels are the same here; a display with denser pixels needs Fit itself.
ScreenLayout FitWindow(Size pixels, float scale = 1, std::optional<Size> fixedSize = std::nullopt) {
    ScreenLayout layout;
    layout.Fit({pixels, pixels, scale, fixedSize});
    return layout;
}

TEST(ScreenLayout, FollowsTheWindowOrIsLetterboxedIntoIt) {
    // Without a fixed size the logical size is the window divided by the scale: 1000 / 1.25 = 800.
    // With one, the smaller ratio wins: for 1920 by 1080 it is 1.8, the picture is 1440 wide, and
    // the remaining 480 make two bars of 240.
    const struct {
        Size window;
        float scale;
        std::optional<Size> fixedSize;
        Size logical;
        Vector2 toWindow;
        Vector2 offset;
    } cases[] = {
        {{1000, 700}, 1.25f, std::nullopt, {800, 560}, {1.25f, 1.25f}, {0, 0}},
        {{960, 720}, 1.2f, std::nullopt, {800, 600}, {1.2f, 1.2f}, {0, 0}},
        {{1920, 1080}, 1, Size{800, 600}, {800, 600}, {1.8f, 1.8f}, {240, 0}},
        {{600, 1000}, 1, Size{800, 600}, {800, 600}, {0.75f, 0.75f}, {0, 275}},
        {{0, 0}, 1, std::nullopt, {1, 1}, {1, 1}, {0, 0}},  // minimised
    };
    for (const auto& [window, scale, fixedSize, logical, toWindow, offset] : cases) {
        const ScreenLayout layout = FitWindow(window, scale, fixedSize);
        EXPECT_EQ(layout.GetLogicalSize(), logical);
        EXPECT_EQ(layout.GetScale(), toWindow);
        EXPECT_EQ(layout.GetOffset(), offset);
    }
}

TEST(ScreenLayout, TurnsPointsOfTheWindowIntoLogicalOnesAndBack) {
    ScreenLayout layout;
    EXPECT_EQ(layout.WindowToLogical({12, 34}), (Vector2{12, 34}));  // no window yet
    // Two pixels to each unit of the window, and bars at the sides.
    layout.Fit({{960, 540}, {1920, 1080}, 1, Size{800, 600}});
    // In window units the scale is 540 / 600 = 0.9, so the picture is 720 wide between bars of
    // 120. The right edge is thus at 840.
    EXPECT_EQ(layout.WindowToLogical({120, 0}), (Vector2{0, 0}));
    EXPECT_EQ(layout.WindowToLogical({840, 540}), (Vector2{800, 600}));
    EXPECT_EQ(layout.LogicalToWindow({400, 300}), (Vector2{480, 270}));
}

TEST(ScreenLayout, KeepsTheZoomWithinWhatTheSurfaceMayTake) {
    // The surface is the window divided by the zoom. The lowest zoom is the largest of 0.25, the
    // window's side over the texture limit (3840 / 8192 = 0.46875) and what the memory allows. At
    // 4 bytes a pixel, 256 MB hold 8192² pixels, so a 3840 by 2160 window gets 2880 / 8192 =
    // 0.3515625. A texture limit of 0 sets no bound, and values very near 1 become 1.
    const struct {
        Size window;
        int32_t maxTexture;
        float wanted;
        float zoom;
        Size surface;
    } cases[] = {
        {{800, 600}, 0, 0.5f, 0.5f, {1600, 1200}},
        {{800, 600}, 0, 3, 3, {267, 200}},
        {{800, 600}, 0, 1.005f, 1, {800, 600}},
        {{800, 600}, 0, 20, 8, {100, 75}},
        {{1920, 1080}, 16384, 0.1f, 0.25f, {7680, 4320}},
        {{3840, 2160}, 0, 0.1f, 0.3515625f, {10923, 6144}},
        {{3840, 2160}, 8192, 0.1f, 0.46875f, {8192, 4608}},
        {{3840, 2160}, 2048, 0.1f, 1, {3840, 2160}},  // never above 1
    };
    for (const auto& [window, maxTexture, wanted, zoom, surface] : cases) {
        ScreenLayout layout;
        layout.SetLimits(maxTexture, 256 << 20);
        layout.Fit({window, window, 1, std::nullopt});
        EXPECT_EQ(layout.SetZoom(wanted), zoom) << wanted;
        EXPECT_EQ(layout.GetSurfaceSize(), surface) << wanted;
    }
}

TEST(ScreenLayout, BoundsTheZoomAnewForALargerWindow) {
    ScreenLayout layout = FitWindow({800, 600});
    layout.SetZoom(0.25f);
    // The small window allowed 0.25. Nobody sets the zoom again, so Fit itself has to raise it.
    layout.Fit({{3840, 2160}, {3840, 2160}, 1, std::nullopt});
    EXPECT_EQ(layout.GetZoom(), 0.3515625f);
}

TEST(ScreenLayout, ScalesTheInterface) {
    ScreenLayout layout = FitWindow({800, 600});
    EXPECT_EQ(layout.SetInterfaceScale(1.5f), 1.5f);
    EXPECT_EQ(layout.GetInterfaceSize(), (Size{533, 400}));
    // The interface scale has its own range, 0.5 to 8, whatever the surface may take.
    EXPECT_EQ(layout.SetInterfaceScale(0.1f), 0.5f);
    EXPECT_EQ(layout.GetInterfaceSize(), (Size{1600, 1200}));
    EXPECT_EQ(layout.SetInterfaceScale(100), 8);
    EXPECT_EQ(layout.SetInterfaceScale(0.995f), 1);
}

TEST(ScreenLayout, IgnoresWhatIsNoNumber) {
    ScreenLayout layout = FitWindow({800, 600});
    layout.SetZoom(2);
    layout.SetInterfaceScale(2);
    // Infinity is not cut to the maximum of 8; like NaN it leaves the last value in force.
    for (const float wrong : {std::nanf(""), std::numeric_limits<float>::infinity()}) {
        EXPECT_EQ(layout.SetZoom(wrong), 2);
        EXPECT_EQ(layout.SetInterfaceScale(wrong), 2);
    }
}

}  // namespace
