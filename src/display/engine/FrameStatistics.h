#pragma once

#include <cstdint>
#include <string>

// What the frames cost, told on standard error once in 60 frames while OZM_RENDER_STATS is set.
class FrameStatistics {
  public:
    // Of one frame; both engines count what applies to them.
    struct Counters {
        int32_t backgroundTiles = 0;
        int32_t visibleObjects = 0;  // considered
        int32_t drawnObjects = 0;
        int32_t remoteCameras = 0;
        int32_t passes = 0;
        int32_t batches = 0;
        int32_t draws = 0;
        int32_t texturesCreated = 0;
        int32_t texturesRefreshed = 0;
        int32_t effectDraws = 0;  // for shadows, outlines and brightening
        double uploadedBytes = 0;
        double prepareMs = 0;  // textures: conversion, filters, tints
        double uploadMs = 0;
        double presentMs = 0;
    };

    FrameStatistics();

    bool IsEnabled() const { return enabled; }
    // A frame begins: its counters are 0 again.
    void Begin(uint64_t nowNs);
    // It is over. With the 60th frame the report is due.
    bool End(uint64_t nowNs);
    // The averages of the frames since the last report, as one line; the count starts anew.
    std::string TakeReport(bool batched);

    Counters frame;

  private:
    bool enabled;
    uint64_t frameStart = 0;
    Counters sums;
    double frameMs = 0;
    int32_t frameCount = 0;
};
