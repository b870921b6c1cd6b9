#include "display/engine/Lines.h"

namespace {

enum Side { Inside = 0, Below = 1, Above = 2, Right = 4, Left = 8 };

int FindSides(const Rect& area, Point point) {
    const int vertical = point.y >= area.bottom ? Below : point.y < area.top ? Above : Inside;
    const int horizontal = point.x >= area.right ? Right : point.x < area.left ? Left : Inside;
    return vertical | horizontal;
}

// Where the line through both points meets the column or row at `place`, seen along one axis.
int32_t Meet(int32_t place, int32_t along, int32_t otherAlong, int32_t across, int32_t otherAcross) {
    const int64_t run = int64_t(otherAlong) - along;
    // Scripts may draw from one end of all numbers to the other.
    const __int128 rise = int64_t(otherAcross) - across;
    return int32_t(across + (int64_t(place) - along) * rise / run);
}

}  // namespace

bool ClipLine(const Rect& area, Point& from, Point& to) {
    if (area.left >= area.right || area.top >= area.bottom) return false;
    for (;;) {
        const int fromSides = FindSides(area, from);
        const int toSides = FindSides(area, to);
        if ((fromSides | toSides) == Inside) return true;
        if (fromSides & toSides) return false;
        const int sides = fromSides != Inside ? fromSides : toSides;
        Point& point = fromSides != Inside ? from : to;
        if (sides & (Below | Above)) {
            const int32_t y = sides & Below ? area.bottom - 1 : area.top;
            point = {Meet(y, from.y, to.y, from.x, to.x), y};
        } else {
            const int32_t x = sides & Right ? area.right - 1 : area.left;
            point = {x, Meet(x, from.x, to.x, from.y, to.y)};
        }
    }
}
