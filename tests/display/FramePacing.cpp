/*
 * Feeds made-up nanosecond times to FramePacing, so nothing waits for a real clock or screen.
 * Presents are recorded first and counted afterwards at a chosen moment. A vertical sync that was
 * switched on is doubted once enough frames end sooner than the refresh allows.
 */
#include "display/engine/FramePacing.h"

#include <gtest/gtest.h>

namespace {

constexpr uint64_t Millisecond = 1'000'000;
constexpr uint64_t Second = 1000 * Millisecond;
constexpr uint64_t Refresh = 16'666'667;

TEST(FramePacing, MeasuresTheLastSecond) {
    FramePacing pacing;
    EXPECT_EQ(pacing.GetFrameRate(5 * Second), 0);
    // Two seconds of 30 frames each.
    for (int i = 0; i < 60; ++i) pacing.RecordPresent(10 * Second + i * Second / 30);
    // The second that ends here starts one nanosecond before 11 s, so frames 30 to 59 fall into
    // it.
    EXPECT_EQ(pacing.GetFrameRate(12 * Second - 1), 30);
    EXPECT_EQ(pacing.GetFrameRate(14 * Second), 0);
    EXPECT_EQ(pacing.GetPresentedFrameCount(), 60u);
}

TEST(FramePacing, MeasuresMoreFramesThanItRemembers) {
    FramePacing pacing;
    for (int i = 0; i < 1000; ++i) pacing.RecordPresent(10 * Second + i * 2 * Millisecond);
    EXPECT_EQ(pacing.GetFrameRate(10 * Second + 1000 * 2 * Millisecond), 500);
}

TEST(FramePacing, FindsOutAVerticalSyncThatDoesNotPace) {
    FramePacing pacing;
    const auto endFrames = [&](int count, uint64_t time) {
        bool found = false;
        for (int i = 0; i < count; ++i) found |= pacing.CheckVSync(true, time, Refresh);
        return found;
    };
    EXPECT_FALSE(endFrames(200, 5 * Millisecond)) << "there is none to doubt";
    pacing.SetVSync(true);
    EXPECT_FALSE(endFrames(119, 5 * Millisecond));
    // One slow frame does not wipe out the 119 fast ones: two more fast frames are enough for the
    // verdict.
    EXPECT_FALSE(endFrames(1, 20 * Millisecond));
    EXPECT_FALSE(endFrames(1, 5 * Millisecond));
    EXPECT_FALSE(pacing.CheckVSync(false, 5 * Millisecond, Refresh)) << "nothing was presented";
    EXPECT_TRUE(pacing.IsVSyncPacing());
    EXPECT_TRUE(endFrames(1, 5 * Millisecond));
    EXPECT_FALSE(pacing.IsVSyncPacing());
    EXPECT_TRUE(pacing.IsVSyncActive());
    EXPECT_FALSE(endFrames(200, 5 * Millisecond)) << "told once";
    pacing.SetVSync(true);
    EXPECT_TRUE(pacing.IsVSyncPacing()) << "a new device is trusted again";
}

}  // namespace
