/*
 * Drives the closing and opening of a screen effect with a made-up clock and checks its
 * percentage, then the width of rows as the picture shrinks to a disc.
 */
#include "display/engine/ScreenEffect.h"

#include <gtest/gtest.h>

namespace {

// A frame each 20 ms.
void ShowFrames(ScreenEffect& effect, uint64_t& now, int count) {
    for (int i = 0; i < count && effect.IsActive(); ++i) effect.Advance(now += 20);
}

TEST(ScreenEffect, ClosesWithinASecondAndOpensAgain) {
    ScreenEffect effect;
    uint64_t now = 1000;
    EXPECT_FALSE(effect.IsActive());
    effect.Switch(true);
    // The first frame only starts the clock; the other 25 make 500 ms, which is 50 percent.
    ShowFrames(effect, now, 26);
    EXPECT_EQ(effect.GetPercentage(), 50);
    ShowFrames(effect, now, 26);
    EXPECT_EQ(effect.GetPercentage(), 100);
    effect.Switch(false);
    EXPECT_TRUE(effect.IsActive());
    ShowFrames(effect, now, 25);
    EXPECT_TRUE(effect.IsActive());
    EXPECT_EQ(effect.GetPercentage(), 50);
    ShowFrames(effect, now, 26);
    EXPECT_FALSE(effect.IsActive());
}

TEST(ScreenEffect, IsGoneAtOnceWhenItWasNeverComplete) {
    ScreenEffect effect;
    uint64_t now = 1000;
    effect.Switch(true);
    ShowFrames(effect, now, 10);
    // Ten frames reach only 18 percent, and without having reached 100 there is no opening phase.
    effect.Switch(false);
    EXPECT_FALSE(effect.IsActive());
}

TEST(ScreenEffect, AdvancesLittleOverAPause) {
    ScreenEffect effect;
    effect.Switch(true);
    effect.Advance(1000);
    effect.Advance(3000);
    // The pause of 2000 ms counts as 250.
    EXPECT_EQ(effect.GetPercentage(), 25);
}

TEST(ScreenEffect, SqueezesRowsIntoADisc) {
    const Size picture = {800, 600};
    // At 100 percent, row 60 lies 240 above the centre of a disc of radius 300: the root of 300² -
    // 240² is 180. Halfway, row 0 has the mean of 400 and 0.
    const struct {
        int32_t row;
        int32_t percentage;
        int32_t halfWidth;
    } cases[] = {
        {0, 0, 400}, {299, 0, 400}, {300, 100, 300}, {0, 100, 0}, {300 - 240, 100, 180}, {0, 50, 200}, {300, 50, 350},
    };
    for (const auto& [row, percentage, halfWidth] : cases) {
        EXPECT_EQ(ScreenEffect::GetHalfWidth(picture, row, percentage), halfWidth) << row << " at " << percentage;
    }
}

}  // namespace
