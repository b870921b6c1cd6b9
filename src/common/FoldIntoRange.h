#pragma once

#include <cmath>

// Where the range repeats itself on both sides: the place inside it that is the same. The type decides how exact that
// is.
template <typename Real>
Real FoldIntoRange(Real place, Real start, Real length) {
    Real offset = std::fmod(place - start, length);
    if (offset < 0) offset += length;
    return start + (offset < length ? offset : 0);
}
