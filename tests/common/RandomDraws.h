#pragma once

#include "common/Random.h"

// How many numbers have been drawn since SeedRandom was given the seed; -1 for more than a thousand. Draws one itself.
inline int32_t CountDrawsSince(uint32_t seed) {
    const uint32_t next = NextRandom();
    SeedRandom(seed);
    for (int32_t count = 0; count <= 1000; ++count)
        if (NextRandom() == next) return count;
    return -1;
}
