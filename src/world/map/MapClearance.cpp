/*
 * Tests whether a box or a stance fits at a place, and searches the surroundings for one where it
 * does. Both bodies become a ShapeOutline, a few edges with their bounds, so one test serves them:
 * the second starting point must lie in a room, and no edge may cross a door whose permeability is
 * below the given one. The search moves the body through a fixed pattern of offsets and repeats
 * that test at each.
 */
#include <algorithm>

#include "world/map/Map.h"
#include "world/map/SweepContact.h"

// Whether a body fits in somewhere, and where else it would.

ShapeOutline ShapeOutline::OfBox(Vector2 topLeft, float width, float height) {
    // A box 10 wide at x = 20 covers 20 to 29.
    const Vector2 size = {width - 1, height - 1};
    const Vector2 left = {topLeft.x, topLeft.y + size.y / 2};
    const Vector2 top = {topLeft.x + size.x / 2, topLeft.y};
    const Vector2 right = {topLeft.x + size.x, left.y};
    const Vector2 bottom = {top.x, topLeft.y + size.y};
    // The edges join the middles of the four sides, so the outline is a diamond inside the box,
    // while the bounds span the whole box.
    return {{left, top, right, bottom}, {top, right, bottom, left}, 4, {topLeft.x, topLeft.y, right.x, bottom.y}};
}

ShapeOutline ShapeOutline::OfStance(const StanceFrame& stance) {
    const Vector2 footA = stance.footA, footB = stance.footB;
    const Vector2 headA = {footA.x, stance.headHeight}, headB = {footB.x, stance.headHeight};
    const FloatRect bounds = {std::min(footA.x, footB.x), stance.headHeight, std::max(footA.x, footB.x),
                              std::max(footA.y, footB.y)};
    // The edges run from footA to headA, from footB to headB and from headA to headB; none joins
    // the feet.
    return {{footA, footB, headA}, {headA, headB, headB}, 3, bounds};
}

// Ends that touch count.
static bool Crosses(Vector2 start, Vector2 edge, Vector2 doorStart, Vector2 door) {
    const float cross = door.y * edge.x - edge.y * door.x;
    if (cross == 0) return false;
    const Vector2 between = start - doorStart;
    const float placeOnDoor = (between.y * edge.x - between.x * edge.y) / cross;
    const float placeOnEdge = (door.x * between.y - door.y * between.x) / cross;
    return placeOnDoor >= 0 && placeOnDoor <= 1 && placeOnEdge >= 0 && placeOnEdge <= 1;
}

bool Map::IsShapeClear(const ShapeOutline& shape, int32_t permeability, int32_t metaRoomId) {
    const auto meetsDoor = [&](const Room& room, float offset) {
        return std::ranges::any_of(room.doors, [&](const Door* door) {
            if (door->permeability >= permeability) return false;
            // Rooms of a wrapping metaroom come with an offset, and their doors must move by it to
            // be compared with the body.
            const Vector2 doorStart = {door->start.x + offset, door->start.y};
            for (int32_t i = 0; i < shape.edgeCount; ++i)
                if (Crosses(shape.starts[i], shape.ends[i] - shape.starts[i], doorStart, door->direction)) return true;
            return false;
        });
    };
    RoomsAtPoint found;
    const MetaRoom* const metaRoom = GetMetaRoom(metaRoomId);
    if (metaRoom && metaRoom->wraps) {
        if (!FindRoomsAtPointInMetaRoom(metaRoomId, shape.starts[1], found)) return false;
        RoomListLoan rooms = BorrowRoomList();
        GatherWrappedRooms(metaRoomId, shape.bounds, *rooms);
        return std::ranges::none_of(*rooms, [&](const auto& any) { return meetsDoor(*any.room, any.offset); });
    }
    return FindRoomsAtPoint(shape.starts[1], found) &&
           !FindRoomInCells(shape.bounds, [&](const Room& room) { return meetsDoor(room, 0); });
}

// Tries places in steps around the present one, but never on the same height: straight above, above to both sides
// farther and farther out, then the same below. Gives the first one where the body fits in.
template <typename FitsIn>
static bool FindOffset(FitsIn fitsIn, Vector2& offset) {
    // Reaches 500 units each way; a search that finds nothing makes 40200 tests.
    constexpr float step = 5;
    constexpr int32_t steps = 100;
    for (const float vertical : {-step, step}) {
        for (int32_t column = 0; column <= steps; ++column) {
            for (const float sideways : {-step, step}) {
                // A column is finished before the next one starts, so a place 500 straight above
                // wins over one 5 above and 5 aside.
                for (int32_t row = 1; row <= steps; ++row) {
                    offset = {sideways * float(column), vertical * float(row)};
                    if (fitsIn(offset)) return true;
                }
                // With no sideways shift both directions give the same places.
                if (column == 0) break;
            }
        }
    }
    return false;
}

bool Map::FindClearPlaceForBox(Vector2 topLeft, float boxWidth, float boxHeight, int32_t permeability,
                               int32_t metaRoomId, Vector2& place) {
    const auto fitsIn = [&](Vector2 offset) {
        return IsShapeClear(ShapeOutline::OfBox(topLeft + offset, boxWidth, boxHeight), permeability, metaRoomId);
    };
    Vector2 offset;
    if (!FindOffset(fitsIn, offset)) return false;
    place = topLeft + offset;
    return true;
}

bool Map::FindClearPlaceForStance(const StanceFrame& stance, bool wantsFootB, int32_t permeability, int32_t metaRoomId,
                                  Vector2& place) {
    const auto fitsIn = [&](Vector2 offset) {
        // headHeight is a coordinate and not an extent, so it must move along with the feet.
        const StanceFrame moved = {stance.footA + offset, stance.footB + offset, stance.headHeight + offset.y};
        return IsShapeClear(ShapeOutline::OfStance(moved), permeability, metaRoomId);
    };
    Vector2 offset;
    if (!FindOffset(fitsIn, offset)) return false;
    // The result is where the chosen foot goes; it stays unset when the search fails.
    place = (wantsFootB ? stance.footB : stance.footA) + offset;
    return true;
}
