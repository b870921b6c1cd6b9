/*
 * Spends real time on ticks: a paced world saves up the elapsed time and pays one period per tick,
 * while a world at fastest speed, or a stopped one asked for a single step, gets one tick per call
 * and keeps no saved time.
 */
#include "app/TickPacer.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "common/GameClock.h"
#include "common/TickRequests.h"

bool TickPacer::Run(double elapsed) {
    if (theClock.myWorldRunning && !theClock.myFastestTicks) {
        pending += elapsed;
        return RunDueTicks();
    }
    // The exchange clears the request, so one request gives one tick.
    if (!theClock.myWorldRunning && !std::exchange(theClock.mySingleStepRequested, false)) return false;
    pending = 0;
    runTick();
    return true;
}

bool TickPacer::RunDueTicks() {
    constexpr uint64_t mostTime = 50'000'000;  // in nanoseconds
    const double period = theClock.GetTickPeriod();
    // A base interval of 50 with a period of 20 allows 10 ticks per call; a period of 300 still
    // allows 1.
    const auto mostTicks = int32_t(std::max(1.0, std::ceil(4.0 * theClock.myBaseTickInterval / period)));
    const uint64_t start = clock();
    int32_t count = 0;
    // A tick can stop the world or end the program.
    while (count < mostTicks && pending >= period && clock() - start < mostTime && theClock.myWorldRunning &&
           !theTickRequests.myTerminationSignalled) {
        runTick();
        pending -= period;
        ++count;
    }
    // Whole periods left over are dropped: 130 with a period of 50 leaves 30.
    pending = std::fmod(pending, period);
    return count > 0;
}
