/*
 * Gives a tenth of the summed tick durations, measured in tick periods.
 */
#include "common/Clock.h"

#include <numeric>

float Clock::GetPace() const {
    const auto sum = std::accumulate(myTickDurations.begin(), myTickDurations.end(), uint32_t(0));
    return float(sum) / 10 / float(GetTickPeriod());
}
