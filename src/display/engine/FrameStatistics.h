#pragma once

#include <array>
#include <cstdint>
#include <string>

// What frames cost, told after every 60 of them while the environment variable OZM_RENDER_STATS is set.
class FrameStatistics {
  public:
    enum Counter {
        BackgroundTiles,
        VisibleObjects,  // those that a view considered
        DrawnObjects,
        RemoteCameras,
        EffectDraws,  // for shadows, outlines and brightening
        Passes,
        Batches,
        Draws,
        TexturesCreated,
        TexturesRefreshed,
        TextureBytes,
        // In milliseconds.
        TextureConversion,
        TextureUpload,
        Present,
        WholeFrame,
        CounterCount
    };

    FrameStatistics();

    bool IsEnabled() const { return enabled; }
    void Count(Counter counter, double amount = 1) { frame[counter] += amount; }

    // In nanoseconds. The counters of the frame are 0 again.
    void BeginFrame(uint64_t now);
    // True when a report is due.
    bool EndFrame(uint64_t now);
    // The averages since the last report. An engine that draws in batches tells of them, the other one of uploads.
    std::string TakeReport(bool batched);

  private:
    std::array<double, CounterCount> frame{};
    std::array<double, CounterCount> sums{};
    int32_t frameCount = 0;
    uint64_t frameStart = 0;
    bool enabled;
};
