#include <algorithm>
#include <cmath>
#include <limits>

#include "world/map/Map.h"
#include "world/map/SweepContact.h"

// How far a body can move. Its points run along the motion against the doors in the way, and the ends of these doors
// run the other way against the edges of the body: whatever stands out of a wall is met by one of the two.

// Doors and rooms that a body does not come nearer to are left out before any ray runs.
static constexpr float reach = 0.5f;

bool RayHitWithClearance(Vector2 origin, Vector2 ray, Vector2 segmentStart, Vector2 segment, Vector2& stop,
                         Vector2& contact) {
    constexpr float clearance = 0.1f;
    const float cross = ray.x * segment.y - ray.y * segment.x;
    if (cross == 0) return false;
    const Vector2 fromStart = origin - segmentStart;
    const float place = (fromStart.y * ray.x - fromStart.x * ray.y) / cross;
    const float time = (fromStart.y * segment.x - fromStart.x * segment.y) / cross;
    if (!(place >= 0 && place <= 1 && time >= 0)) return false;

    const float rayLength = std::sqrt(Dot(ray, ray));
    const float cosine = Dot(ray, segment) / (rayLength * std::sqrt(Dot(segment, segment)));
    const float squaredSine = 1 - cosine * cosine;
    if (squaredSine < 0) return false;
    const float margin = (squaredSine > 0 ? clearance / std::sqrt(squaredSine) : clearance) / rayLength;
    if (time > 1 + margin) return false;
    stop = origin + ray * std::max(0.0f, std::min(1.0f, time) - margin);
    contact = segmentStart + segment * place;
    return true;
}

static FloatRect Enlarge(const FloatRect& rect, float margin) {
    return {rect.left - margin, rect.top - margin, rect.right + margin, rect.bottom + margin};
}

// The area that a body sweeps whose bounds lie at first.
static FloatRect SweepBounds(const FloatRect& bounds, Vector2 motion) {
    return {bounds.left + std::min(motion.x, 0.0f), bounds.top + std::min(motion.y, 0.0f),
            bounds.right + std::max(motion.x, 0.0f), bounds.bottom + std::max(motion.y, 0.0f)};
}

bool Map::GatherRoomsInReach(const FloatRect& swept, int32_t permeability, int32_t metaRoomId) {
    const FloatRect area = Enlarge(swept, reach);
    const auto canStop = [&](const Room& room) { return room.minimumPermeability < permeability; };
    const MetaRoom* const metaRoom = GetMetaRoom(metaRoomId);
    if (metaRoom && metaRoom->wraps) {
        GatherWrappedRooms(metaRoomId, area, roomsInReach);
        std::erase_if(roomsInReach, [&](const RoomWithOffset& any) { return !canStop(*any.room); });
        return true;
    }
    roomsInReach.clear();
    GatherRoomsInCells(area);
    if (IsBoxWellInsideOneRoom(swept)) return false;
    for (Room* const room : gatheredRooms)
        if (canStop(*room) && Meet(room->bounds, area)) roomsInReach.push_back({room, 0});
    return true;
}

// Looks for the nearest contact among the doors that the body cannot pass. Equal ones: the first found stays, but for
// what Touch says.
template <typename Body>
static bool SweepAgainstDoors(const Body& body, std::span<const RoomWithOffset> rooms, int32_t permeability,
                              SweepContact& best) {
    best.squaredDistance = std::numeric_limits<float>::max();
    bool isHit = false;
    for (const auto& [room, offset] : rooms) {
        const Body here = body.MoveBy(-offset);
        const FloatRect area = Enlarge(here.swept, reach);
        for (const Door* const door : room->doors) {
            if (door->permeability >= permeability || !Meet(door->bounds, area) || !here.Touch(*door, best)) continue;
            best.position.x += offset;
            if (best.isCorner) best.corner.x += offset;
            isHit = true;
        }
    }
    return isHit;
}

// --- Boxes ---

namespace {

// The half of a box that leads: three of the middles of its sides, joined by two edges.
struct MovingBox {
    MovingBox(Vector2 topLeft, float width, float height, Vector2 motion);

    MovingBox MoveBy(float offset) const;
    // True when the door, or one of its ends, stops the box earlier than the best contact so far.
    bool Touch(const Door& door, SweepContact& best) const;

    std::array<Vector2, 3> points;
    std::array<Vector2, 2> edges;
    Vector2 motion;
    FloatRect swept;
};

}  // namespace

MovingBox::MovingBox(Vector2 topLeft, float width, float height, Vector2 motion) : motion(motion) {
    width -= 1;
    height -= 1;
    const Vector2 left = {topLeft.x, topLeft.y + height / 2};
    const Vector2 top = {topLeft.x + width / 2, topLeft.y};
    const Vector2 right = {topLeft.x + width, left.y};
    const Vector2 bottom = {top.x, topLeft.y + height};
    const float slope = motion.y / motion.x;
    if (motion.x == 0 || slope < -height / width || slope > height / width) {
        points = {left, motion.y > 0 ? bottom : top, right};
    } else {
        points = {top, motion.x > 0 ? right : left, bottom};
    }
    edges = {points[1] - points[0], points[2] - points[1]};
    swept = SweepBounds({topLeft.x, topLeft.y, right.x, bottom.y}, motion);
}

MovingBox MovingBox::MoveBy(float offset) const {
    MovingBox moved = *this;
    for (Vector2& point : moved.points) point.x += offset;
    moved.swept.left += offset;
    moved.swept.right += offset;
    return moved;
}

bool MovingBox::Touch(const Door& door, SweepContact& best) const {
    Vector2 stop, contact;
    bool isNearer = false;
    for (size_t i = 0; i < points.size(); ++i) {
        if (!RayHitWithClearance(points[i], motion, door.start, door.direction, stop, contact)) continue;
        const Vector2 move = stop - points[i];
        if (!(Dot(move, move) < best.squaredDistance)) continue;
        best.squaredDistance = Dot(move, move);
        best.position = stop;
        best.displacement = move;
        best.door = &door;
        best.isCorner = false;
        best.edge = edges[i / 2];
        best.isInterior = false;
        isNearer = true;
    }
    // An end at the same distance counts for more than the door: the bounce then takes all doors there into account.
    for (const Vector2 corner : {door.start, door.end}) {
        size_t i = 0;
        while (i < edges.size() && !RayHitWithClearance(corner, -motion, points[i], edges[i], stop, contact)) ++i;
        if (i == edges.size()) continue;
        const Vector2 move = corner - stop;
        if (!(Dot(move, move) <= best.squaredDistance)) continue;
        best.squaredDistance = Dot(move, move);
        best.position = corner + (contact - stop);
        best.displacement = move;
        best.door = nullptr;
        best.isCorner = true;
        best.corner = corner;
        best.edge = edges[i];
        best.isInterior = contact != points[i] && contact != points[i + 1];
        isNearer = true;
    }
    return isNearer;
}

bool Map::SweepBox(Vector2 topLeft, float boxWidth, float boxHeight, Vector2 motion, int32_t permeability,
                   int32_t metaRoomId, SweepContact& contact) {
    const MovingBox box(topLeft, boxWidth, boxHeight, motion);
    return GatherRoomsInReach(box.swept, permeability, metaRoomId) &&
           SweepAgainstDoors(box, roomsInReach, permeability, contact);
}

// --- Stances ---

namespace {

struct MovingStance {
    MovingStance(const StanceFrame& stance, Vector2 motion);

    MovingStance MoveBy(float offset) const;
    // As for boxes; but a foot on a floor counts for more than anything else at the same distance.
    bool Touch(const Door& door, SweepContact& best) const;

    // The feet, then the points above them at the height of the head.
    std::array<Vector2, 4> points;
    // Both legs, and the line that joins them at the top.
    std::array<Vector2, 3> edgeStarts;
    std::array<Vector2, 3> edges;
    Vector2 motion;
    FloatRect swept;
};

}  // namespace

MovingStance::MovingStance(const StanceFrame& stance, Vector2 motion) : motion(motion) {
    const Vector2 footA = stance.footA, footB = stance.footB;
    const Vector2 headA = {footA.x, stance.headHeight}, headB = {footB.x, stance.headHeight};
    points = {footA, footB, headA, headB};
    edgeStarts = {footA, footB, headA};
    edges = {headA - footA, headB - footB, headB - headA};
    swept = SweepBounds(
        {std::min(footA.x, footB.x), stance.headHeight, std::max(footA.x, footB.x), std::max(footA.y, footB.y)},
        motion);
}

MovingStance MovingStance::MoveBy(float offset) const {
    MovingStance moved = *this;
    for (Vector2& point : moved.points) point.x += offset;
    for (Vector2& start : moved.edgeStarts) start.x += offset;
    moved.swept.left += offset;
    moved.swept.right += offset;
    return moved;
}

bool MovingStance::Touch(const Door& door, SweepContact& best) const {
    const bool isFloor =
        door.orientation == Door::Horizontal && door.direction.x * motion.y - door.direction.y * motion.x >= 0;
    bool isNearer = false;
    const auto replace = [&](int32_t foot, Vector2 move, Vector2 position) {
        const float distance = Dot(move, move);
        const bool isLanding = isFloor && foot >= 0;
        if (!(isLanding ? distance <= best.squaredDistance : distance < best.squaredDistance)) return false;
        best.squaredDistance = distance;
        best.position = position;
        best.displacement = move;
        best.footOnFloor = isLanding;
        if (isLanding) best.foot = foot;
        return isNearer = true;
    };
    Vector2 stop, contact;
    for (int32_t i = 0; i < int32_t(points.size()); ++i) {
        if (!RayHitWithClearance(points[i], motion, door.start, door.direction, stop, contact)) continue;
        if (!replace(i < 2 ? i : -1, stop - points[i], stop)) continue;
        best.door = &door;
        best.isCorner = false;
    }
    for (size_t i = 0; i < edges.size(); ++i) {
        for (const Vector2 corner : {door.start, door.end}) {
            if (!RayHitWithClearance(corner, -motion, edgeStarts[i], edges[i], stop, contact)) continue;
            const int32_t foot = contact == points[0] ? 0 : contact == points[1] ? 1 : -1;
            if (!replace(foot, corner - stop, corner + (contact - stop))) continue;
            best.door = nullptr;
            best.isCorner = true;
            best.corner = corner;
        }
    }
    return isNearer;
}

bool Map::SweepStance(const StanceFrame& stance, Vector2 motion, int32_t permeability, int32_t metaRoomId,
                      SweepContact& contact) {
    const MovingStance body(stance, motion);
    return GatherRoomsInReach(body.swept, permeability, metaRoomId) &&
           SweepAgainstDoors(body, roomsInReach, permeability, contact);
}
