#pragma once

#include <cstdint>
#include <optional>

// The part of the world's width that a wrapping metaroom takes. Whatever lies in it is seen again to the left and to
// the right, one period apart each time.
struct WrapBand {
    int32_t left = 0;
    int32_t period = 0;  // 0: nothing wraps

    bool operator==(const WrapBand&) const = default;
    bool Wraps() const { return period > 0; }
    int64_t GetRight() const { return int64_t(left) + period; }
    // Brings a place into the band.
    int32_t Fold(int32_t x) const;
    // Of all copies of the place, the one nearest to the centre.
    double FindNearest(double x, double centre) const;
};

// The copies of a range that a view shows, edges that touch included. A copy lies as many periods to the right of the
// range as its number says; there are none when the first number is above the last.
struct WrapCopies {
    int64_t first;
    int64_t last;
};

// Nothing when there are more copies than anybody could tell apart.
std::optional<WrapCopies> FindWrapCopies(int64_t left, int64_t right, int64_t viewLeft, int64_t viewRight,
                                         int32_t period);

// Of a metaroom; no period for one that does not wrap, and without a world.
WrapBand FindWrapBand(int32_t metaRoomId);
