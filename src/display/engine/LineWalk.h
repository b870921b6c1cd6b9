#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "common/Geometry.h"

// Lines of one pixel's width, the same on every engine and in bitmaps.

// Cuts the line down to the area, whose right and bottom lie outside. False when nothing is left.
bool ClipLine(const Rect& area, Point& from, Point& to);

// What scripts mean by a black line.
struct LineColour {
    LineColour(uint8_t red, uint8_t green, uint8_t blue) : red(red), green(green), blue(blue) {
        if (red == 0 && green == 0 && blue == 0) *this = {192, 255, 255};
    }
    uint8_t red;
    uint8_t green;
    uint8_t blue;
};

// Visits every pixel from one end to the other, both included.
template <typename Visit>
void WalkLine(Point from, Point to, Visit visit) {
    const int64_t width = std::abs(int64_t(to.x) - from.x);
    const int64_t height = std::abs(int64_t(to.y) - from.y);
    const int32_t stepX = from.x < to.x ? 1 : -1;
    const int32_t stepY = from.y < to.y ? 1 : -1;
    const bool steep = height > width;
    const int64_t longer = std::max(width, height);
    const int64_t shorter = std::min(width, height);
    // At least 1, or a diagonal of two pixels would miss its end.
    int64_t error = std::max<int64_t>(longer / 2, 1);
    for (int64_t left = longer;; --left) {
        visit(from);
        if (left == 0) return;
        error += shorter;
        const bool sidestep = error > longer;
        if (sidestep) error -= longer;
        if (steep || sidestep) from.y += stepY;
        if (!steep || sidestep) from.x += stepX;
    }
}
