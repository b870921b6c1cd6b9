/*
 * Checks the arithmetic that turns drawing options into a rectangle on the screen, an opacity and
 * an estimate for outlines. PlaceSprite() gets a position, an image size and the options, and
 * returns the rectangle or nothing if the sprite cannot be drawn. The functions are called
 * directly with numbers, so no window or engine is needed.
 */
#include "display/engine/DrawOptions.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace {

TEST(DrawOptions, PlaceASprite) {
    const struct {
        const char* what;
        Size image;
        DrawOptions options;
        // Left, top, right and bottom before the turn, which the renderer makes about the centre.
        // Turned by 90 degrees, 40 x 20 pixels cover (100, 50) to (120, 90), whose centre is (110,
        // 70), so the unturned rectangle is (90, 60) to (130, 80).
        FloatRect area;
    } cases[] = {
        {"as it is", {40, 20}, {}, {100, 50, 140, 70}},
        {"twice as large", {40, 20}, {.scaled = true, .scale = 2}, {100, 50, 180, 90}},
        {"no factor", {40, 20}, {.scaled = true, .scale = 0}, {100, 50, 140, 70}},
        {"a size before a factor",
         {40, 20},
         {.sized = true, .targetWidth = 30, .targetHeight = 30, .scaled = true, .scale = 2},
         {100, 50, 130, 80}},
        {"no size, a factor",
         {40, 20},
         {.sized = true, .targetWidth = 0, .targetHeight = 30, .scaled = true, .scale = 2},
         {100, 50, 180, 90}},
        {"a full turn", {40, 20}, {.rotation = 720}, {100, 50, 140, 70}},
        // The turned image fills 20 x 40 pixels from the position on.
        {"a quarter turn", {40, 20}, {.rotation = 90}, {90, 60, 130, 80}},
        {"a quarter turn back", {100, 50}, {.rotation = 270}, {75, 75, 175, 125}},
        {"about a corner", {40, 20}, {.rotation = 90, .pivoted = true}, {90, 60, 130, 80}},
        // The centre moves by half a pixel on each axis.
        {"about a point between pixels",
         {40, 20},
         {.rotation = 180, .pivoted = true, .pivotX = 20.25f, .pivotY = 10.25f},
         {100.5f, 50.5f, 140.5f, 70.5f}},
    };
    for (const auto& [what, image, options, area] : cases) {
        const std::optional<FloatRect> placed = PlaceSprite({100, 50}, image, options);
        // Ends the test before an empty result is dereferenced below.
        ASSERT_TRUE(placed) << what;
        EXPECT_EQ(*placed, area) << what << ": " << placed->left << " " << placed->top << " " << placed->right << " "
                                 << placed->bottom;
    }
}

TEST(DrawOptions, RoundNothingUpForRightAngles) {
    // These are compared exactly, as a computed sine or cosine would leave a small remainder. 450
    // is a full turn and 90 degrees.
    for (const uint16_t rotation : {90, 270, 450}) {
        EXPECT_EQ((DrawOptions{.rotation = rotation}.GetTurnedSize({20, 10})), (Vector2{10, 20}));
    }
    const Vector2 turned = DrawOptions{.rotation = 45}.GetTurnedSize({20, 10});
    // At 45 degrees both sides add to the width: (20 + 10) / sqrt(2), about 21.2.
    EXPECT_NEAR(turned.x, 30 / std::sqrt(2.0), 0.0001);
}

TEST(DrawOptions, RefuseWhatCannotBeDrawn) {
    EXPECT_FALSE(PlaceSprite({0, 0}, {0, 10}, {}));
    // 16384 pixels are the longest side that is accepted, one more is refused.
    EXPECT_TRUE(PlaceSprite({0, 0}, {16384, 1}, {}));
    EXPECT_FALSE(PlaceSprite({0, 0}, {16385, 1}, {}));
    EXPECT_FALSE(PlaceSprite({0, 0}, {1, 1}, {.scaled = true, .scale = std::numeric_limits<float>::infinity()}));
}

TEST(DrawOptions, TurnTransparencyIntoOpacity) {
    const struct {
        // Values outside 0 to 255 are clamped before they are taken from 255.
        int32_t transparency;
        uint8_t opacity;
    } cases[] = {{0, 255}, {-20, 255}, {128, 127}, {255, 0}, {256, 0}, {1000, 0}};
    for (const auto& [transparency, opacity] : cases) EXPECT_EQ(GetOpacity(transparency), opacity) << transparency;
}

TEST(DrawOptions, GrowOnlyLargeOutlines) {
    const Size screen = {800, 600};
    const auto grows = [&](Size image, int32_t radius) {
        // The saving has to exceed one screen of 480000 pixels. Size and radius both count: with
        // radius 4, 100 x 100 pixels pass and 50 x 50 do not.
        return GetOutlineSaving(image, {.outlined = true, .outlineRadius = radius}) > screen.width * screen.height;
    };
    EXPECT_FALSE(grows({2000, 2000}, 1));
    EXPECT_FALSE(grows({50, 50}, 4));
    EXPECT_TRUE(grows({100, 100}, 4));
    EXPECT_TRUE(grows({10, 10}, 16)) << "many copies of a small one";
}

}  // namespace
