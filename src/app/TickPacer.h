#pragma once

#include <cstdint>
#include <functional>

// Turns real time into ticks of the world. Time that a slow world cannot keep up with is dropped, not owed: input and
// drawing go on, and after a stall the world goes on at its usual pace.
class TickPacer {
  public:
    // The clock gives nanoseconds.
    TickPacer(std::function<void()> runTick, std::function<uint64_t()> clock)
        : runTick(std::move(runTick)), clock(std::move(clock)) {}

    // Runs the ticks that are due after so many milliseconds more. True when there was one.
    bool Run(double elapsed);

  private:
    bool RunDueTicks();

    std::function<void()> runTick;
    std::function<uint64_t()> clock;
    double pending = 0;  // milliseconds that no tick has used up yet
};
