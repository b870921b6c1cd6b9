#pragma once

#include <cmath>

// The C library's functions may differ in the last digit from machine to machine. Good for up to half a turn either
// way.
inline double Sine(double degrees) {
    const double angle = degrees * 3.14159265358979 / 180;
    double term = angle, sum = angle;
    for (int i = 1; i < 12; ++i) sum += term *= -angle * angle / ((2 * i) * (2 * i + 1));
    return sum;
}

inline double Cosine(double degrees) {
    return Sine(90 - std::fabs(degrees));
}
