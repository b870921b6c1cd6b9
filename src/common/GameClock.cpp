/*
 * Averages the ring of ten tick durations: ten times 45 against a period of 50 gives 0.9.
 */
#include "common/GameClock.h"

#include <numeric>

float GameClock::GetPace() const {
    const auto sum = std::accumulate(myTickDurations.begin(), myTickDurations.end(), uint32_t(0));
    return float(sum) / 10 / float(GetTickPeriod());
}
