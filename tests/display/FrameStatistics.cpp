/*
 * Checks that the statistics are switched on by an environment variable and come out as averages
 * over 60 frames. Each frame is begun, counted into and ended; the 60th EndFrame returns true, and
 * TakeReport then gives the line. The second round must start from zero again, or its averages
 * would differ.
 */
#include "display/engine/FrameStatistics.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {

FrameStatistics MakeStatistics(const char* wish) {
    setenv("OZM_RENDER_STATS", wish, 1);
    // The constructor reads the variable, so it must be set before and can go right after.
    FrameStatistics statistics;
    unsetenv("OZM_RENDER_STATS");
    return statistics;
}

TEST(FrameStatistics, IsOnOnlyWhenAskedFor) {
    EXPECT_FALSE(FrameStatistics().IsEnabled());
    EXPECT_FALSE(MakeStatistics("").IsEnabled());
    EXPECT_FALSE(MakeStatistics("0").IsEnabled());
    EXPECT_TRUE(MakeStatistics("1").IsEnabled());
}

TEST(FrameStatistics, ReportsTheAveragesOf60Frames) {
    FrameStatistics statistics = MakeStatistics("1");
    for (int round = 0; round < 2; ++round) {
        for (int frame = 1; frame <= 60; ++frame) {
            statistics.BeginFrame(1000);
            statistics.Count(FrameStatistics::BackgroundTiles, 40);
            statistics.Count(FrameStatistics::DrawnObjects, frame % 2 ? 10 : 20);
            statistics.Count(FrameStatistics::TextureBytes, 2048);
            statistics.Count(FrameStatistics::TextureConversion, 0.5);
            EXPECT_EQ(statistics.EndFrame(8'001'000), frame == 60);
        }
        // 8'001'000 - 1000 ns are 8.00 ms, or 125 frames a second; 10 and 20 objects in turn
        // average 15.
        EXPECT_EQ(
            statistics.TakeReport(round == 0),
            round == 0
                ? "[render-stats] render/s=125.0 frame=8.00ms present=0.00ms | bg-tiles=40 obj-vis=0 obj-drawn=15 "
                  "remote-cams=0.00 | passes=0.0 batches=0.0 draws=0.0 | tex-create=0.00 tex-reupload=0.0 "
                  "tex-upload=2KB prep=0.50ms | fx-extra=0.0\n"
                : "[render-stats] render/s=125.0 frame=8.00ms present=0.00ms | bg-tiles=40 obj-vis=0 obj-drawn=15 "
                  "remote-cams=0.00 | tex-create=0.00 tex-reupload=0.0 tex-upload=2KB | tex-prep=0.50ms "
                  "tex-up=0.00ms | fx-extra=0.0\n");
    }
}

}  // namespace
