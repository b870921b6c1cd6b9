#pragma once

#include <cstdint>

// The one random state that all draws share, so that a seeded run repeats itself.
void SeedRandom(uint32_t seed);
// Advances the state and gives it.
uint32_t NextRandom();
// Between the two values inclusive, in either order.
int32_t RandomInteger(int32_t a, int32_t b);
// From the smaller value up to, but never, the larger one.
float RandomFloat(float a, float b);
