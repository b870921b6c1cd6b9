#include "common/Random.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace {

uint32_t seed = 0;

}  // namespace

void SeedRandom(uint32_t newSeed) {
    seed = newSeed;
}

uint32_t NextRandom() {
    return seed = seed * 1664525u + 1013904223u;
}

int32_t RandomInteger(int32_t a, int32_t b) {
    // The low bits of the state repeat after a few draws, so only the high ones count. A wide range therefore yields
    // 32768 different values at most.
    const int64_t span = std::abs(int64_t(a) - b);
    const int64_t draw = NextRandom() >> 17;
    return int32_t(std::min(a, b) + (((span + 1) * draw) >> 15));
}

float RandomFloat(float a, float b) {
    const float fraction = float(((NextRandom() >> 16) & ~1u) / 65535.0);
    // In this order of the operands, a value that is no number gives (a, b).
    const float low = b < a ? b : a;
    const float high = a > b ? a : b;
    const float value = low + (high - low) * fraction;
    // Between near neighbours the sum can be rounded up to the end of the range.
    return value >= high && high > low ? std::nextafter(high, low) : value;
}
