#include "app/TickPacer.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "app/App.h"

bool TickPacer::Run(double elapsed) {
    App& app = GetApp();
    if (app.myWorldRunning && !app.myFastestTicks) {
        pending += elapsed;
        return RunDueTicks();
    }
    if (!app.myWorldRunning && !std::exchange(app.mySingleStepRequested, false)) return false;
    pending = 0;
    runTick();
    return true;
}

bool TickPacer::RunDueTicks() {
    constexpr uint64_t mostTime = 50'000'000;  // in nanoseconds
    const App& app = GetApp();
    const double period = app.GetTickPeriod();
    const auto mostTicks = int32_t(std::max(1.0, std::ceil(4 * app.myBaseTickInterval / period)));
    const uint64_t start = clock();
    int32_t count = 0;
    // A tick can stop the world or end the program.
    while (count < mostTicks && pending >= period && clock() - start < mostTime && app.myWorldRunning &&
           !app.myTerminationSignalled) {
        runTick();
        pending -= period;
        ++count;
    }
    pending = std::fmod(pending, period);
    return count > 0;
}
