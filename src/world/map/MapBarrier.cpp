/*
 * Measures how far a straight line gets before a door stops it, with -1 when none does. A Segment
 * is shown one door after another and keeps the nearest crossing; the doors come either from the
 * whole map or from an index of square cells, 256 units wide, near the line. The index is rebuilt
 * once its stamp differs from the map's topology stamp. DistanceToFirstBarrier stands on top and
 * cuts a line in pieces at the seam of a wrapping metaroom.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "common/Numbers.h"
#include "world/map/Map.h"

// How far one can look, or throw, along a straight line.

namespace {

// A line on its way through the doors.
class Segment {
  public:
    Segment(Vector2 start, Vector2 end)
        : start(start),
          bounds{std::min(start.x, end.x), std::min(start.y, end.y), std::max(start.x, end.x),
                 std::max(start.y, end.y)},
          wayX(end.x - start.x),
          wayY(end.y - start.y),
          length(std::sqrt(wayX * wayX + wayY * wayY)) {}

    double GetLength() const { return length; }
    void Cross(const Door& door);
    // To the nearest door so far, -1 for none.
    float GetDistance() const { return nearest > 1 ? -1 : float(nearest * length); }

    const Vector2 start;
    const FloatRect bounds;
    const double wayX;
    const double wayY;

  private:
    double length;
    // 2 lies beyond any place that Cross accepts and so means no door yet. A nearest of 0.25 on a
    // way 200 long gives 50.
    double nearest = 2;  // as a part of the way
};

}  // namespace

// Finds where the two lines meet, as a part of each. A way from (0, 0) to (100, 0) and a door from
// (40, -10) with direction (0, 20) give a cross product of 2000, a place of 0.5 on the door and
// 0.4 on the way, thus a distance of 40.
void Segment::Cross(const Door& door) {
    // What touches the start is behind whoever looks from there.
    constexpr double shortest = 1.0 / 64;
    // Neighbouring doors must leave no gap between them.
    constexpr double tolerance = 0.000001;
    if (!Meet(bounds, door.bounds)) return;
    const double doorX = door.direction.x, doorY = door.direction.y;
    const double cross = wayX * doorY - doorX * wayY;
    if (std::abs(cross) < 1e-12) return;
    const double toDoorX = door.start.x - start.x, toDoorY = door.start.y - start.y;
    const double placeOnDoor = (toDoorX * wayY - toDoorY * wayX) / cross;
    const double placeOnWay = (toDoorX * doorY - toDoorY * doorX) / cross;
    if (placeOnDoor >= -tolerance && placeOnDoor <= 1 + tolerance && placeOnWay <= 1 + tolerance &&
        placeOnWay * length > shortest)
        nearest = std::min(nearest, placeOnWay);
}

// --- The index ---

static int32_t FindCell(double coordinate) {
    // Rounding down keeps the cells even across 0: -10 falls in cell -1 and 300 in cell 1.
    return TruncateToInteger(std::floor(coordinate / 256));
}

static uint64_t GetKey(int32_t row, int32_t column) {
    // Without the cast to uint32_t a negative column would fill the upper half and wipe out the
    // row.
    return uint64_t(uint32_t(row)) << 32 | uint32_t(column);
}

void Map::BuildDoorIndex() {
    // Longer doors would fill too many cells.
    constexpr int64_t mostCells = 64;
    doorIndex.builtFor = topologyStamp;
    doorIndex.cells.clear();
    doorIndex.largeDoors.clear();
    for (const auto& door : doors) {
        // The bounds of a damaged archive may be turned round.
        const auto [firstColumn, lastColumn] = std::minmax({FindCell(door->bounds.left), FindCell(door->bounds.right)});
        const auto [firstRow, lastRow] = std::minmax({FindCell(door->bounds.top), FindCell(door->bounds.bottom)});
        // Ten columns by seven rows make 70 cells, so such a door goes to largeDoors, which each
        // query through the index examines in full.
        if ((int64_t(lastColumn) - firstColumn + 1) * (int64_t(lastRow) - firstRow + 1) > mostCells) {
            doorIndex.largeDoors.push_back(door.get());
            continue;
        }
        for (int32_t row = firstRow; row <= lastRow; ++row)
            for (int32_t column = firstColumn; column <= lastColumn; ++column)
                doorIndex.cells[GetKey(row, column)].push_back(door.get());
    }
}

// Calls visit with each cell on the part of the way that lies in the map, and perhaps with some beside it.
template <typename Visit>
static void VisitCells(const Segment& way, double width, double height, Visit visit) {
    double from = 0, to = 1;
    // Narrows the part of the way to what lies between 0 and limit in one coordinate. A start of
    // -100, a way of 400 and a limit of 1000 give 0.25 and 2.75, so from becomes 0.25 and to stays
    // 1.
    const auto clip = [&](double start, double along, double limit) {
        if (along == 0) {
            if (start < 0 || start > limit) to = -1;
            return;
        }
        const double atZero = -start / along, atLimit = (limit - start) / along;
        from = std::max(from, std::min(atZero, atLimit));
        to = std::min(to, std::max(atZero, atLimit));
    };
    clip(way.start.x, way.wayX, width);
    clip(way.start.y, way.wayY, height);
    if (from > to) return;

    constexpr double margin = 0.01;  // more than rounding can shift the line
    const double startX = way.start.x + from * way.wayX, endX = way.start.x + to * way.wayX;
    const double startY = way.start.y + from * way.wayY, endY = way.start.y + to * way.wayY;
    const double left = std::min(startX, endX) - margin, right = std::max(startX, endX) + margin;
    for (int32_t column = FindCell(left); column <= FindCell(right); ++column) {
        double top = std::min(startY, endY), bottom = std::max(startY, endY);
        if (way.wayX != 0) {
            const double slope = way.wayY / way.wayX;
            // The heights at which the way enters and leaves this column, so that only the rows
            // between them are visited and not the whole box around the way.
            const double atLeft = startY + (std::max(left, column * 256.0) - startX) * slope;
            const double atRight = startY + (std::min(right, column * 256.0 + 256) - startX) * slope;
            top = std::max(top, std::min(atLeft, atRight));
            bottom = std::min(bottom, std::max(atLeft, atRight));
        }
        for (int32_t row = FindCell(top - margin); row <= FindCell(bottom + margin); ++row) visit(GetKey(row, column));
    }
}

// --- Queries ---

float Map::FirstBarrierAlongSegment(Vector2 start, Vector2 end, int32_t permeability, int32_t metaRoomId) {
    constexpr double shortest = 0.01;
    Segment way(start, end);
    // Written with a negation so that a length that is not a number is refused too.
    if (!(way.GetLength() >= shortest) || !std::isfinite(way.GetLength())) return -1;
    const auto isThere = [&](const Door& door) {
        const Room* const room = GetRoom(door.firstRoomId >= 0 ? door.firstRoomId : door.secondRoomId);
        return metaRoomId < 0 || !room || room->metaRoomId == metaRoomId;
    };
    const auto examine = [&](const Door& door) {
        // A door that is not shared stops the way whatever its permeability; a shared one only
        // when its value is below the one asked for, so 50 lets 50 pass.
        if ((!door.IsShared() || door.permeability < permeability) && isThere(door)) way.Cross(door);
    };
    if (!IsDoorIndexUsed) {
        for (const auto& door : doors) examine(*door);
        return way.GetDistance();
    }
    if (doorIndex.builtFor != topologyStamp) BuildDoorIndex();
    // A door stands in each cell that its bounds touch; the new stamp marks it at first sight, so
    // that it is examined once per query. Large doors are in no cell and need no mark.
    const uint64_t stamp = ++doorIndex.queryStamp;
    for (const Door* const door : doorIndex.largeDoors) examine(*door);
    VisitCells(way, width, height, [&](uint64_t key) {
        const auto cell = doorIndex.cells.find(key);
        if (cell == doorIndex.cells.end()) return;
        for (Door* const door : cell->second)
            if (std::exchange(door->queryStamp, stamp) != stamp) examine(*door);
    });
    return way.GetDistance();
}

float Map::DistanceToFirstBarrier(Vector2 start, Vector2 end, int32_t permeability) {
    for (const float coordinate : {start.x, start.y, end.x, end.y})
        if (!std::isfinite(coordinate)) return -1;
    int32_t metaRoomId = -1, endId = -1;
    if (wrappingMetaRoomCount > 0) FindMetaRoomAtPoint(start.x, start.y, metaRoomId);
    const MetaRoom* const metaRoom = GetMetaRoom(metaRoomId);
    if (metaRoom && metaRoom->wraps) FindMetaRoomAtPoint(end.x, end.y, endId);
    if (!metaRoom || !metaRoom->wraps || (endId >= 0 && endId != metaRoomId))
        return FirstBarrierAlongSegment(start, end, permeability);

    RoomsAtPoint found;
    if (FindRoomsAtPointInMetaRoom(metaRoomId, end, found)) end.x = start.x + WrappedDeltaX(metaRoomId, start.x, end.x);
    const float left = metaRoom->bounds.left, right = left + metaRoom->width;
    float covered = 0;
    // A way that crosses the seam twice is followed up to the second time.
    for (int32_t crossings = 0;; ++crossings) {
        const bool endsInside = end.x >= left && end.x <= right;
        Vector2 stop = end;
        if (!endsInside) {
            stop.x = end.x < left ? left : right;
            if (std::abs(end.x - start.x) < 0.000001f) return -1;
            stop.y = start.y + (stop.x - start.x) / (end.x - start.x) * (end.y - start.y);
        }
        // Walls of the metaroom next door may stand right at the seam.
        const float distance = FirstBarrierAlongSegment(start, stop, permeability, metaRoomId);
        if (distance >= 0) return covered + distance;
        if (endsInside || crossings == 1) return -1;
        const Vector2 way = stop - start;
        covered += std::sqrt(Dot(way, way));
        // The rest of the way goes on from the opposite edge. With left 0 and width 1000, a way
        // from (900, 100) to (1100, 200) stops at (1000, 150) with about 111.8 covered, then runs
        // from (0, 150) to (100, 200).
        const float shift = end.x < left ? metaRoom->width : -metaRoom->width;
        start = {stop.x + shift, stop.y};
        end.x += shift;
    }
}
