#pragma once

#include <array>
#include <cstdint>

// The ticks of the program and their speed. The world counts its own time (World::worldTick), and stands still by
// itself while it is paused.
struct GameClock {
    // In milliseconds, at the present speed.
    double GetTickPeriod() const { return double(myBaseTickInterval) * myWorldTickInterval / 50; }
    // How long the last ticks took on average, as a share of the period.
    float GetPace() const;

    bool myWorldRunning = true;  // false while an author has stopped it
    bool mySingleStepRequested = false;
    bool myFastestTicks = false;       // WOLF
    int32_t myBaseTickInterval = 50;   // BUZZ, in milliseconds
    int32_t myWorldTickInterval = 50;  // WSPD; less is faster

    uint32_t myTickCount = 0;  // since the start
    uint64_t myWorldTime = 0;  // in milliseconds of world time
    uint32_t myTickStartTime = 0;
    int32_t myLastTickInterval = -1;  // between the starts of the last two ticks
    std::array<int32_t, 10> myTickDurations = {45, 45, 45, 45, 45, 45, 45, 45, 45, 45};  // a ring
    int32_t myTickDurationPosition = 0;
};

inline GameClock theClock;
