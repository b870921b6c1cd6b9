/*
 * Works out a line's bound from its ends, and moves both ends along with that bound on the screen.
 */
#include "display/scene/DrawableObject.h"

#include <algorithm>

#include "display/engine/DisplayEngine.h"

Line::Line(Point from, Point to, const LineStyle& style, int32_t linePlane) : from(from), to(to), style(style) {
    plane = linePlane;
    // One more, as right and bottom lie outside: (3, 7) to (1, 7) gives left 1, right 4, top 7,
    // bottom 8.
    bound = {std::min(from.x, to.x), std::min(from.y, to.y), std::max(from.x, to.x) + 1, std::max(from.y, to.y) + 1};
    SetScreenPosition({bound.left, bound.top});
}

void Line::Draw() {
    GetDisplayEngine().DrawLine(screenFrom, screenTo, style);
}

void Line::SetScreenPosition(Point point) {
    position = point;
    screenFrom = {point.x + (from.x - bound.left), point.y + (from.y - bound.top)};
    screenTo = {point.x + (to.x - bound.left), point.y + (to.y - bound.top)};
}
