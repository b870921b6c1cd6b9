#pragma once

#include <cstdint>

#include "common/Geometry.h"

// The effect that squeezes the picture of the world into a disc, within a second, and lets it out again.
class ScreenEffect {
  public:
    void Switch(bool isOn) { on = isOn; }
    // Switched off before it was complete, it is gone at once.
    bool IsActive() const { return on || complete; }
    // Once for each frame that shows it; in milliseconds.
    void Advance(uint64_t now);
    // From 0, the whole picture, to 100, the disc.
    int32_t GetPercentage() const { return int32_t(level); }

    // Half the width to which a row of the picture is squeezed; 0: the row is black.
    static int32_t GetHalfWidth(Size picture, int32_t row, int32_t percentage);

  private:
    bool on = false;
    bool complete = false;
    double level = 0;
    uint64_t lastAdvance = 0;  // 0: none
};
