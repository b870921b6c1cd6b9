/*
 * Gives the place of metarooms, the offsets at which a wrapping stretch repeats, and the walls and
 * floors that matter to a walking body. The ground queries work on a list of rooms with x offsets,
 * which GatherRoomsAroundPoint can supply, so that a room seen across a seam is treated like one
 * nearby. A door blocks or carries the body when its permeability is lower than the value passed
 * in. FindFloorUnderFeet looks for ground below both feet and settles on one of them.
 */
#include <algorithm>
#include <cmath>
#include <limits>

#include "common/Numbers.h"
#include "world/map/Map.h"

// --- Metarooms ---

bool Map::GetMetaRoomLocation(int32_t id, Point& position, Size& size) const {
    const MetaRoom* const metaRoom = GetMetaRoom(id);
    if (!metaRoom) return false;
    position = {RoundToInteger(metaRoom->bounds.left), RoundToInteger(metaRoom->bounds.top)};
    size = {RoundToInteger(metaRoom->width), RoundToInteger(metaRoom->height)};
    return true;
}

bool Map::WrapRepeatOffsets(int32_t metaRoomId, float low, float high, float viewLow, float viewHigh,
                            std::vector<float>& offsets) const {
    // Counted in widths, not pixels. Far below 2^53 a double still advances by exactly one in the
    // loop below.
    constexpr double furthest = 0x1p40;
    constexpr double most = 4096;
    offsets.clear();
    const MetaRoom* const metaRoom = GetMetaRoom(metaRoomId);
    if (!metaRoom) return false;
    if (!metaRoom->wraps) {
        if (high >= viewLow && low <= viewHigh) offsets.push_back(0);
        return true;
    }
    const double period = metaRoom->width;
    const float ends[] = {low, high, viewLow, viewHigh};
    if (!(period > 0) || !std::isfinite(period) || !std::ranges::all_of(ends, [](float x) { return std::isfinite(x); }))
        return false;
    // Finds the whole numbers of widths that bring the stretch into view. With a width of 1000,
    // 100 to 200 and a view from 900 to 2300 give 0.7 and 2.2, so repeats 1 and 2 and the offsets
    // 1000 and 2000.
    const double first = std::ceil((double(std::min(viewLow, viewHigh)) - std::max(low, high)) / period);
    const double last = std::floor((double(std::max(viewLow, viewHigh)) - std::min(low, high)) / period);
    // True with an empty list means that the stretch is nowhere in view; false means that the
    // question could not be answered.
    if (first > last) return true;
    if (first < -furthest || last > furthest || last - first + 1 > most) return false;
    for (double repeat = first; repeat <= last; ++repeat) offsets.push_back(float(period * repeat));
    return true;
}

// --- Ground for walkers ---

void Map::GatherRoomsAroundPoint(Vector2 point, std::vector<RoomWithOffset>& gathered) const {
    gathered.clear();
    RoomsAtPoint found;
    if (!FindRoomsAtPoint(point, found)) return;
    const auto addNeighbours = [&](const Room* room, RoomSide side, int32_t most) {
        while (most-- > 0 && (room = GetRoom(room->mainNeighbours[side]))) gathered.push_back({GetRoom(room->id), 0});
    };
    const Room* left = found.rooms[0];
    const Room* right = left;
    gathered.push_back({found.rooms[0], 0});
    if (found.count > 1) {
        right = found.rooms[1];
        gathered.push_back({found.rooms[1], 0});
        // Puts the room further left first, so that the walks below lead outwards and do not run
        // into the other room.
        if (left->floorLeft.x >= right->floorLeft.x) {
            std::swap(left, right);
            std::swap(gathered[0], gathered[1]);
        }
    }
    // A point in one room takes up to two rooms on either side, and a point on a border takes one
    // beyond each of the two.
    const int32_t mostOnEachSide = found.count > 1 ? 1 : 2;
    addNeighbours(left, LeftSide, mostOnEachSide);
    addNeighbours(right, RightSide, mostOnEachSide);
}

bool Map::FindWallPushOut(std::span<const RoomWithOffset> gathered, int32_t permeability, const FloatRect& span,
                          bool towardsRightWalls, float& shift) const {
    constexpr float clearance = 0.1f;
    constexpr float none = std::numeric_limits<float>::max();
    shift = towardsRightWalls ? -none : none;
    bool isFound = false;
    for (const auto& [room, offset] : gathered) {
        for (const Door* const door : room->sideDoors[towardsRightWalls ? RightSide : LeftSide]) {
            const float x = door->start.x + offset;
            if (door->permeability >= permeability || !Meet(span, {x, door->start.y, x, door->end.y})) continue;
            // A right wall at 300 and a span that ends at 305 give -5.1, a push to the left. Among
            // several walls the smallest push wins. The shift means something only when true is
            // returned.
            shift = towardsRightWalls ? std::max(shift, x - span.right - clearance)
                                      : std::min(shift, x - span.left + clearance);
            isFound = true;
        }
    }
    return isFound;
}

namespace {

// The ground below one foot.
struct FootGround {
    float height = std::numeric_limits<float>::max();
    float depth = 0;  // below the foot
    // Null until ground is found; the other fields count only after that.
    const Door* floor = nullptr;
    float floorStart = 0;  // its x
};

}  // namespace

static FootGround FindGround(Vector2 foot, std::span<const RoomWithOffset> gathered, int32_t permeability,
                             bool prefersLaterPieces) {
    constexpr float deepest = 50;
    // Pieces that join differ by less where both are above the foot.
    constexpr float tolerance = 0.01f;
    FootGround ground;
    for (const auto& [room, offset] : gathered) {
        for (const Door* const door : room->sideDoors[FloorSide]) {
            const float start = door->start.x + offset;
            if (door->permeability >= permeability || !(start <= foot.x && foot.x <= door->end.x + offset)) continue;
            const float height = door->start.y + (foot.x - start) * (door->direction.y / door->direction.x);
            // A smaller y is higher, so the highest floor wins, even one above the foot. Floors 50
            // or more below the foot are ignored.
            if (!(height - foot.y < deepest) || height > ground.height + tolerance) continue;
            // Both ends of a piece count, so where two join the foot is on both at nearly the same
            // height. At x 200, between pieces from 100 and from 200, preferring later ones picks
            // the second.
            const bool isPreferred = prefersLaterPieces ? start > ground.floorStart : start < ground.floorStart;
            if (height < ground.height - tolerance || isPreferred) {
                ground.floor = door;
                ground.floorStart = start;
            }
            ground.height = std::min(ground.height, height);
            ground.depth = ground.height - foot.y;
        }
    }
    return ground;
}

void Map::FindFloorUnderFeet(Vector2 firstFoot, Vector2 secondFoot, std::span<const RoomWithOffset> gathered,
                             int32_t permeability, bool prefersLaterPieces, FloorUnderFeet& found) const {
    constexpr float clearance = 0.1f;
    constexpr float sidestep = 10;
    const auto findGround = [&](Vector2 foot) { return FindGround(foot, gathered, permeability, prefersLaterPieces); };
    // This is the answer if neither foot has ground.
    found = {firstFoot, nullptr, false, true};
    FootGround first = findGround(firstFoot);
    FootGround second = findGround(secondFoot);
    if (!first.floor && !second.floor) return;
    if (!first.floor || !second.floor) {
        // One foot has gone past an end of the floor: the body steps that way as long as there is ground for it.
        const float towardsFree = first.floor ? secondFoot.x - firstFoot.x : firstFoot.x - secondFoot.x;
        // The step goes towards the foot without ground: with ground under x 100 but none under
        // 120, the feet move to 110 and 130. If both share one x, a missing first foot means right
        // and a missing second one left.
        const bool goesRight = towardsFree > 0 || (towardsFree == 0 && !first.floor);
        const float step = goesRight ? sidestep : -sidestep;
        firstFoot.x += step;
        secondFoot.x += step;
        first = findGround(firstFoot);
        second = findGround(secondFoot);
        // Kept even when the step finds no ground either, so the caller then gets the moved point.
        found.point = firstFoot;
        if (!first.floor && !second.floor) return;
    }
    found.hasNoFloor = false;
    // The foot whose ground is least deep below it carries the body: depths of 3 and -2 choose the
    // second. A tie goes to the first.
    found.isSecondFoot = !first.floor || (second.floor && second.depth < first.depth);
    const FootGround& chosen = found.isSecondFoot ? second : first;
    found.floor = chosen.floor;
    found.point = {found.isSecondFoot ? secondFoot.x : firstFoot.x, chosen.height - clearance};
}
