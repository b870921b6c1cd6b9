/*
 * Answers which rooms and which metaroom lie at a point, and how far apart two x are where a
 * metaroom wraps. A point is first turned into a grid cell, then the rooms listed in that cell are
 * tested against the exact lines of their ceilings and floors, and one of the matches is chosen.
 * Look-ups within a metaroom fold x into its range first and filter the matches afterwards. The
 * metaroom found last is remembered to shorten the next search.
 */
#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <utility>

#include "common/FoldIntoRange.h"
#include "common/Numbers.h"
#include "world/map/Map.h"

// The column (or row) of the grid that holds the coordinate. Whatever lies beside the map belongs to the cell at its
// edge. Every look-up and every entry goes through this rule, so that they agree at the borders of cells.
static int32_t FindGridLine(float coordinate, float extent, float cellSize, int32_t count) {
    // Negative coordinates end here as well.
    if (cellSize > coordinate) return 0;
    if (coordinate >= extent - 1) return count - 1;
    // Taking off a half before rounding picks the cell that holds the coordinate: 300 with cells
    // of 128 gives 2.34, then 1.84, and so column 2.
    return std::min(RoundToInteger(coordinate / cellSize - 0.5f), count - 1);
}

bool Map::FindGridCells(const FloatRect& area, GridArea& cells) const {
    // NaN is the one value that differs from itself. It would slip past both edge tests in
    // FindGridLine and reach the rounding.
    const auto isNumber = [](float coordinate) { return coordinate == coordinate; };
    if (grid.empty() || !isNumber(area.left) || !isNumber(area.top) || !isNumber(area.right) || !isNumber(area.bottom))
        return false;
    cells.firstColumn = FindGridLine(area.left, width, gridCellSize, gridColumns);
    cells.firstRow = FindGridLine(area.top, height, gridCellSize, gridRows);
    cells.lastColumn = FindGridLine(area.right, width, gridCellSize, gridColumns);
    cells.lastRow = FindGridLine(area.bottom, height, gridCellSize, gridRows);
    return cells.lastColumn >= cells.firstColumn && cells.lastRow >= cells.firstRow;
}

// --- What lies at a point ---

// The height of the room's ceiling or floor there. False when none of its pieces spans x.
static bool FindHeight(const Room& room, RoomSide side, float x, float& height) {
    for (const Door* const door : room.sideDoors[side]) {
        if (x < door->start.x || x > door->end.x) continue;
        // A piece from (100, 50) in the direction (100, 20) has a slope of 0.2, so x 150 gives 60.
        // Level pieces skip the division.
        const float slope = door->direction.y == 0 ? 0 : door->direction.y / door->direction.x;
        height = door->start.y + (x - door->start.x) * slope;
        return true;
    }
    return false;
}

static bool IsInside(const Room& room, Vector2 point) {
    constexpr float tolerance = 0.0001f;
    // These are set only when FindHeight returns true, so the order of the conditions below
    // matters.
    float ceiling, floor;
    return point.x >= room.bounds.left && point.x <= room.bounds.right &&
           FindHeight(room, CeilingSide, point.x, ceiling) && point.y >= ceiling - tolerance &&
           FindHeight(room, FloorSide, point.x, floor) && point.y <= floor + tolerance;
}

// Rooms share their borders. A point there belongs to the room from whose centre it is seen first by somebody who looks
// straight down and turns to the right side of the screen.
static int32_t ChooseRoom(const RoomsAtPoint& found, Vector2 point) {
    // Needs at least one room. With exactly one, the loop does not run.
    int32_t chosen = found.rooms[0]->id;
    float smallest = std::numeric_limits<float>::max();
    for (int32_t place = 0; place < found.count && found.count > 1; ++place) {
        const Room& room = *found.rooms[place];
        const Vector2 fromCentre = point - room.centre;
        if (fromCentre == Vector2()) return room.id;
        // With x passed first, the angle is 0 straight down and a quarter turn to the right. On a
        // wall between two rooms, level with both centres, the left room sees the point at a
        // quarter turn and the right room at three quarters, so the left one is chosen. Equal
        // angles keep the earlier room.
        float angle = std::atan2(fromCentre.x, fromCentre.y);
        if (angle < 0) angle += 2 * std::numbers::pi_v<float>;
        if (angle < smallest) {
            smallest = angle;
            chosen = room.id;
        }
    }
    return chosen;
}

bool Map::FindRoomsAtPoint(Vector2 point, RoomsAtPoint& found) const {
    found.count = 0;
    GridArea cells;
    if (!FindGridCells({point.x, point.y, point.x, point.y}, cells)) return false;
    for (const int32_t id : GetGridCell(cells.firstColumn, cells.firstRow)) {
        // Rooms of the cell beyond the capacity are not looked at.
        if (found.count == RoomsAtPoint::Capacity) break;
        if (IsInside(*rooms[id], point)) found.rooms[found.count++] = rooms[id].get();
    }
    if (found.count == 0) return false;
    found.chosenId = ChooseRoom(found, point);
    return true;
}

float MetaRoom::FoldX(float x) const {
    const double left = bounds.left, period = width;
    // Without a usable width there is nothing to fold by, so x comes back unchanged. The negated
    // comparison also catches NaN.
    if (!std::isfinite(x) || !std::isfinite(left) || !(period > 0) || !std::isfinite(period)) return x;
    return float(FoldIntoRange<double>(x, left, period));
}

bool Map::FindRoomsAtPointInMetaRoom(int32_t metaRoomId, Vector2 point, RoomsAtPoint& found) const {
    found.count = 0;
    const MetaRoom* const metaRoom = GetMetaRoom(metaRoomId);
    if (!metaRoom) return false;
    if (metaRoom->wraps) point.x = metaRoom->FoldX(point.x);
    // Uses the height rather than bounds.bottom, which is one less: with top 0 and height 100, a y
    // of 99.5 still counts. A NaN fails too.
    if (!(point.y >= metaRoom->bounds.top && point.y < metaRoom->bounds.top + metaRoom->height)) return false;
    if (!FindRoomsAtPoint(point, found)) return false;

    const auto begin = found.rooms.begin();
    const auto end = std::remove_if(begin, begin + found.count,
                                    [metaRoomId](const Room* room) { return room->metaRoomId != metaRoomId; });
    found.count = int32_t(end - begin);
    if (found.count == 0) return false;
    const auto hasLowerId = [](const Room* a, const Room* b) { return a->id < b->id; };
    // Replaces the choice made by angle, which may have fallen on a room that was just filtered
    // out.
    found.chosenId = (*std::min_element(begin, end, hasLowerId))->id;
    return true;
}

bool Map::FindMetaRoomAtPoint(float x, float y, int32_t& metaRoomId) const {
    if (!(x >= 0 && x < width && y >= 0 && y < height)) return false;
    // Where metarooms overlap, the first in the list has to win. The remembered one could be
    // another, and the answer would then depend on the previous question.
    const MetaRoom* const last = metaRoomsOverlap ? nullptr : GetMetaRoom(lastFoundMetaRoomId);
    if (!last || !last->Contains(x, y)) {
        const auto holdsPoint = [&](int32_t id) { return metaRooms[id]->Contains(x, y); };
        const auto found = std::find_if(metaRoomIds.begin(), metaRoomIds.end(), holdsPoint);
        if (found == metaRoomIds.end()) return false;
        lastFoundMetaRoomId = *found;
    }
    metaRoomId = lastFoundMetaRoomId;
    return true;
}

float Map::WrappedDeltaX(int32_t metaRoomId, float fromX, float toX) const {
    const MetaRoom* const metaRoom = GetMetaRoom(metaRoomId);
    const bool wraps = metaRoom && metaRoom->wraps && metaRoom->width > 0 && std::isfinite(metaRoom->width);
    if (!wraps || !std::isfinite(fromX) || !std::isfinite(toX)) return toX - fromX;
    const double period = metaRoom->width;
    // Yields the shorter way round: with a width of 1000, going from 950 to 30 gives -920 and then
    // 80. Exactly half a width keeps its sign.
    double delta = std::fmod(double(toX) - fromX, period);
    if (delta > period / 2) delta -= period;
    if (delta < -period / 2) delta += period;
    return float(delta);
}

float Map::WrappedDeltaXBetweenPoints(Vector2 from, Vector2 to, float fromX, float toX) const {
    int32_t here = -1, there = -1;
    // The points only decide the metaroom, while the distance is taken between fromX and toX.
    // Unless both lie in the same metaroom, -1 leads to the plain difference.
    const bool isSame = wrappingMetaRoomCount > 0 && FindMetaRoomAtPoint(from.x, from.y, here) &&
                        FindMetaRoomAtPoint(to.x, to.y, there) && here == there;
    return WrappedDeltaX(isSame ? here : -1, fromX, toX);
}

// --- What lies around an area ---

void Map::GatherWrappedRooms(int32_t metaRoomId, const FloatRect& area, std::vector<RoomWithOffset>& gathered) {
    gathered.clear();
    const MetaRoom* const metaRoom = GetMetaRoom(metaRoomId);
    if (!metaRoom || !metaRoom->wraps) return;
    const float left = metaRoom->bounds.left;
    Pool<std::vector<float>>::Loan offsets(offsetLists);
    if (!WrapRepeatOffsets(metaRoomId, area.left, area.right, left, left + metaRoom->width, *offsets)) return;
    // Each offset moves the area into the metaroom, and the room gets the opposite one to appear
    // beside the area. In a metaroom from 0 to 1000, an area from 950 to 1050 is also looked up at
    // -50 to 50, and rooms found there carry +1000. A room may be gathered more than once with
    // different offsets.
    for (const float offset : *offsets) {
        const FloatRect here = {area.left + offset, area.top, area.right + offset, area.bottom};
        FindRoomInCells(here, [&](Room& room) {
            if (room.metaRoomId == metaRoomId && Meet(room.bounds, here)) gathered.push_back({&room, -offset});
            return false;
        });
    }
}
