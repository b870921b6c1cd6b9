/*
 * Keeps the last 256 present times to work out a frame rate, and counts suspiciously short frames
 * to find out whether vertical sync really paces.
 */
#include "display/engine/FramePacing.h"

#include <algorithm>

namespace {

constexpr uint64_t second = 1'000'000'000;

}  // namespace

void FramePacing::RecordPresent(uint64_t now) {
    ++presentedFrames;
    presentTimes[nextPresent++] = now;
}

float FramePacing::GetFrameRate(uint64_t now) const {
    const uint64_t from = now > second ? now - second : 0;
    uint64_t oldest = now;
    size_t count = 0;
    for (const uint64_t time : presentTimes) {
        if (time == 0 || time < from) continue;
        oldest = std::min(oldest, time);
        ++count;
    }
    // A full ring may reach back less than a second.
    if (count < presentTimes.size() || oldest >= now) return float(count);
    // With 256 frames within half a second, the count alone would say 256; divided by the span it
    // gives 512.
    return float(double(count) * second / double(now - oldest));
}

void FramePacing::SetVSync(bool active) {
    vsyncActive = active;
    if (!active) return;
    vsyncPacing = true;
    fastFrames = 0;
}

bool FramePacing::CheckVSync(bool presented, uint64_t frameTime, uint64_t refreshPeriod) {
    if (!vsyncActive || !vsyncPacing || !presented || refreshPeriod == 0) return false;
    // Short means under half a period, about 8.3 ms at 60 Hz. Other frames count back down, so
    // stray short ones do not add up to 120.
    if (2 * frameTime < refreshPeriod) {
        ++fastFrames;
    } else if (fastFrames > 0) {
        --fastFrames;
    }
    if (fastFrames < 120) return false;
    vsyncPacing = false;
    return true;
}
