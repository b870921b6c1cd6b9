#pragma once

#include <cstdint>

#include "common/Geometry.h"

// The effect that squeezes the picture of the world into a disc, in one second, and lets it out again.
class ScreenEffect {
  public:
    void Switch(bool isOn) { on = isOn; }
    // Switched off before it was complete, it is gone at once.
    bool IsActive() const { return on || complete; }
    // Once for each frame that shows it.
    void Advance(uint64_t nowMs);
    // 0: the whole picture; 100: the disc.
    int32_t GetPercentage() const { return percentage; }

    // Half the width of the picture in one of its rows; 0: the row is black.
    static int32_t GetHalfWidth(Size picture, int32_t row, int32_t percentage);

  private:
    bool on = false;
    bool complete = false;
    int32_t percentage = 0;
    double level = 0;
    uint64_t lastAdvance = 0;  // 0: none
};
