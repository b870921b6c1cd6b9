#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "common/Geometry.h"
#include "display/images/PixelFormats.h"

// Lines of one pixel's width, the same on every engine and in bitmaps.

struct LineStyle {
    // Black stands for a light blue: scripts leave the colour at that.
    uint8_t red = 0;
    uint8_t green = 0;
    uint8_t blue = 0;
    // Pixels that a dash and the black gap after it take; both 0 for a solid line. The phase is where in the pattern
    // the line begins.
    uint8_t dashLength = 0;
    uint8_t gapLength = 0;
    int32_t phase = 0;

    uint32_t GetPixel() const {
        return (red | green | blue) == 0 ? MakePixel(192, 255, 255) : MakePixel(red, green, blue);
    }
    bool IsDashed() const { return dashLength + gapLength > 0; }
    // For the pixel at a distance from the line's beginning.
    bool IsInDash(int32_t distance) const {
        const int64_t period = dashLength + gapLength;
        const int64_t place = (int64_t(phase) + distance) % period;
        return (place < 0 ? place + period : place) < dashLength;
    }
};

// Cuts the line down to the area, whose right and bottom lie outside. False when nothing is left.
bool ClipLine(const Rect& area, Point& from, Point& to);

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
