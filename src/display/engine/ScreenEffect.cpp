/*
 * Moves a level between 0 and 100 by the time that passes between frames, and computes from such a
 * percentage how wide a row of the picture is.
 */
#include "display/engine/ScreenEffect.h"

#include <algorithm>
#include <cmath>

void ScreenEffect::Advance(uint64_t now) {
    // A long pause between two frames does not skip the movement.
    const double step = lastAdvance == 0 ? 0 : double(std::min<uint64_t>(now - lastAdvance, 250)) * 0.1;
    level = std::clamp(on ? level + step : level - step, 0.0, 100.0);
    // At least 1, since 0 means that no frame came before and would make the next step 0.
    lastAdvance = std::max<uint64_t>(now, 1);
    if (on && level == 100) complete = true;
    if (!on && level == 0) {
        complete = false;
        lastAdvance = 0;
    }
}

int32_t ScreenEffect::GetHalfWidth(Size picture, int32_t row, int32_t percentage) {
    const int64_t diameter = std::min(picture.width, picture.height);
    const int64_t distance = row - picture.height / 2;
    const int64_t square = diameter * diameter / 4 - distance * distance;
    const int32_t disc = square > 0 ? int32_t(std::sqrt(double(square))) : 0;
    // Goes in a straight line from half the picture to the disc. In 800 x 600, row 300 has a disc
    // of 300, so 50 percent gives 300 + 100 * 50 / 100 = 350; row 0 has none and gives 200, then 0
    // at 100 percent.
    return disc + (picture.width / 2 - disc) * (100 - percentage) / 100;
}
