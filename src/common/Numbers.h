#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <string_view>

// One rule for every conversion between kinds of numbers: what is out of range, and what is no number, becomes the
// smallest integer. The plain casts of the language are undefined there.

inline int32_t TruncateToInteger(double value) {
    return value > -2147483649.0 && value < 2147483648.0 ? static_cast<int32_t>(value)
                                                         : std::numeric_limits<int32_t>::min();
}

// To the nearest integer, halves to the even one.
inline int32_t RoundToInteger(double value) {
    return TruncateToInteger(std::nearbyint(value));
}

// Scripts set places and sizes out of all numbers: what is reckoned from those ends at the edge of the world.
inline int32_t BoundToInteger(int64_t value) {
    constexpr std::numeric_limits<int32_t> limits;
    return int32_t(std::clamp<int64_t>(value, limits.min(), limits.max()));
}

// Integer arithmetic of scripts wraps around.
inline int32_t WrappingAdd(int32_t a, int32_t b) {
    return int32_t(uint32_t(a) + uint32_t(b));
}
inline int32_t WrappingSubtract(int32_t a, int32_t b) {
    return int32_t(uint32_t(a) - uint32_t(b));
}
inline int32_t WrappingMultiply(int32_t a, int32_t b) {
    return int32_t(uint32_t(a) * uint32_t(b));
}

// As atoi reads: leading white space, a sign, digits, and no more. Out of range gives the nearest limit.
int32_t ReadInteger(std::string_view text);
// As strtof reads in the plain locale, whatever the locale of the process.
float ReadFloat(std::string_view text);
double ReadDouble(std::string_view text);
