#pragma once

#include <array>
#include <cstdint>

// When frames were presented, and whether the display's vertical sync really holds them back. All times are
// nanoseconds.
class FramePacing {
  public:
    void RecordPresent(uint64_t now);
    uint64_t GetPresentedFrameCount() const { return presentedFrames; }
    // Over the last second.
    float GetFrameRate(uint64_t now) const;

    // What the device made of the wish for vertical sync. One that is switched on is trusted anew.
    void SetVSync(bool active);
    bool IsVSyncActive() const { return vsyncActive; }
    bool IsVSyncPacing() const { return vsyncPacing; }
    // Many frames that end too early show a vertical sync that does not pace. True when that has just become clear:
    // from then on the main loop has to pace by itself.
    bool CheckVSync(bool presented, uint64_t frameTime, uint64_t refreshPeriod);

  private:
    std::array<uint64_t, 256> presentTimes{};  // 0: none yet
    uint8_t nextPresent = 0;                   // wraps round with the array
    uint64_t presentedFrames = 0;
    bool vsyncActive = false;
    bool vsyncPacing = true;
    int32_t fastFrames = 0;
};
