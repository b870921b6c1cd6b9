/*
 * Adds up the counters of single frames and turns the sums into one line of averages.
 */
#include "display/engine/FrameStatistics.h"

#include <cstdlib>

#include "common/Format.h"

FrameStatistics::FrameStatistics() {
    const char* const wish = std::getenv("OZM_RENDER_STATS");
    // Unset, empty or starting with 0 means off.
    enabled = wish && *wish != '\0' && *wish != '0';
}

void FrameStatistics::BeginFrame(uint64_t now) {
    frame.fill(0);
    frameStart = now;
}

bool FrameStatistics::EndFrame(uint64_t now) {
    if (!enabled) return false;
    frame[WholeFrame] = double(now - frameStart) / 1e6;
    for (size_t i = 0; i < CounterCount; ++i) sums[i] += frame[i];
    // Stays true on later frames until TakeReport sets the count back to 0.
    return ++frameCount >= 60;
}

// Call it after EndFrame has returned true: with no frames counted, the averages would be 0
// divided by 0.
std::string FrameStatistics::TakeReport(bool batched) {
    std::array<double, CounterCount> mean;
    for (size_t i = 0; i < CounterCount; ++i) mean[i] = sums[i] / frameCount;
    sums.fill(0);
    frameCount = 0;

    // Derived from the mean time within frames, so waits between frames are left out: 16 ms gives
    // 62.5.
    const double rate = mean[WholeFrame] > 0 ? 1000 / mean[WholeFrame] : 0;
    std::string line = FormatText(
        "[render-stats] render/s=%.1f frame=%.2fms present=%.2fms | "
        "bg-tiles=%.0f obj-vis=%.0f obj-drawn=%.0f remote-cams=%.2f | ",
        rate, mean[WholeFrame], mean[Present], mean[BackgroundTiles], mean[VisibleObjects], mean[DrawnObjects],
        mean[RemoteCameras]);
    if (batched) {
        line += FormatText("passes=%.1f batches=%.1f draws=%.1f | ", mean[Passes], mean[Batches], mean[Draws]);
    }
    line += FormatText("tex-create=%.2f tex-reupload=%.1f tex-upload=%.0fKB", mean[TexturesCreated],
                       mean[TexturesRefreshed], mean[TextureBytes] / 1024);
    line += batched ? FormatText(" prep=%.2fms", mean[TextureConversion])
                    : FormatText(" | tex-prep=%.2fms tex-up=%.2fms", mean[TextureConversion], mean[TextureUpload]);
    return line + FormatText(" | fx-extra=%.1f\n", mean[EffectDraws]);
}
