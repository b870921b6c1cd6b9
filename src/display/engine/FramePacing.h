#pragma once

#include <array>
#include <cstdint>
#include <string>

// When frames were presented, and whether the display's vertical sync really holds them back.
class FramePacing {
  public:
    void RecordPresent(uint64_t nowNs);
    uint64_t GetPresentedFrameCount() const { return presentedFrames; }
    // Over the last second.
    float GetFrameRate(uint64_t nowNs) const;

    // What the device answered to the wish for vertical sync. A working one is trusted again.
    void SetVSync(bool isActive);
    bool IsVSyncActive() const { return vsyncActive; }
    bool IsVSyncPacing() const { return vsyncPacing; }
    // Frames that keep ending too early show a vertical sync that does not pace. True when that has just become clear:
    // from then on the main loop paces by itself.
    bool CheckVSync(bool presented, uint64_t frameNs, uint64_t refreshNs);

  private:
    std::array<uint64_t, 256> presentTimes{};  // 0: none yet
    uint8_t nextPresent = 0;                   // wraps with the array
    uint64_t presentedFrames = 0;
    bool vsyncActive = false;
    bool vsyncPacing = true;
    int32_t fastFrames = 0;
};
