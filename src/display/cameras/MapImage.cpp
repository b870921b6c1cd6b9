/*
 * Builds coloured lines from the doors of the world's map and keeps them until the doors, the main
 * view's rectangle or the line plane differ from those they were made with. Each update lists the
 * doors afresh, compares that list with the one behind the present lines, and asks the main camera
 * for new lines only on a difference.
 */
#include "display/cameras/MapImage.h"

#include <utility>

#include "common/AuthorSettings.h"
#include "common/Numbers.h"
#include "display/cameras/MainCamera.h"
#include "world/map/Map.h"
#include "world/World.h"

namespace {

Point ToPoint(Vector2 place) {
    return {RoundToInteger(place.x), RoundToInteger(place.y)};
}

}  // namespace

void MapImage::ListDoors() {
    current.clear();
    if (!theWorld) return;
    for (const auto& door : theWorld->GetMap().GetDoors()) {
        DoorLine& line = current.emplace_back();
        line.from = ToPoint(door->start);
        line.to = ToPoint(door->end);
        const bool isWall = door->kind == Door::Wall;
        // A door with a permeability of 50 sets both red and green, one with 100 green alone, one
        // with 0 red alone.
        line.red = !isWall && door->permeability != 100 ? 255 : 0;
        line.green = isWall || door->permeability != 0 ? 255 : 0;
        line.blue = isWall ? 255 : 0;
    }
}

bool MapImage::Update() {
    if (!enabled) {
        lines.clear();
        shown.clear();
        return false;
    }
    ListDoors();
    MainCamera& camera = GetMainCamera();
    const int32_t plane = theAuthorSettings.myPlaneForLines;
    if (current == shown && camera.GetViewRect() == view && plane == linePlane) return true;
    // A swap lets both vectors keep their storage; the old list left in current is cleared by the
    // next ListDoors.
    std::swap(shown, current);
    view = camera.GetViewRect();
    linePlane = plane;
    lines.clear();
    for (const DoorLine& door : shown) {
        const LineStyle style = {.red = door.red, .green = door.green, .blue = door.blue};
        // A long floor goes on where the shorter way round would leave it.
        if (auto line = camera.CreateLine(door.from, door.to, style, linePlane, MainCamera::LineWay::AsGiven))
            lines.push_back(std::move(line));
    }
    return true;
}
