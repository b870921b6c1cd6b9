#include <algorithm>
#include <cmath>
#include <limits>

#include "world/map/Map.h"
#include "world/map/SweepContact.h"

// How far a body can move. Its points run along the motion against the doors in the way, and the ends of these doors
// run the other way against the edges of the body: whatever stands out of a wall is met by one of the two.

// A body keeps this distance from walls.
static constexpr float clearance = 0.1f;
// By so much a point may lie beyond a wall and still belong to this side of it.
static constexpr float deepest = 0.02f;
// Doors and rooms that a body does not come nearer to than this are left out before any ray runs.
static constexpr float reach = 0.5f;

namespace {

// Where a ray meets a segment, as parts of both.
struct Crossing {
    float stop;  // of the ray: where it is as near to the segment as it may come
    float place;
};

struct Edge {
    Vector2 start;
    Vector2 direction;
};

struct BodyPoint {
    Vector2 place;
    Vector2 inwards;  // one pixel into the body
};

}  // namespace

static float Cross(Vector2 a, Vector2 b) {
    return a.x * b.y - a.y * b.x;
}

// The inside is a direction from the origin to where the ray's owner has its body, if it has any. An origin that
// rounding has taken beyond the segment, away from its body, has not passed it yet.
static bool FindCrossing(Vector2 origin, Vector2 inside, Vector2 ray, const Edge& segment, Crossing& crossing) {
    // Segments reach a little beyond their ends, lest rounding leaves a gap where two of them join.
    constexpr float overlap = 0.01f;
    const Vector2 direction = segment.direction;
    const float cross = Cross(ray, direction);
    if (cross == 0) return false;
    const Vector2 fromStart = origin - segment.start;
    const float place = (fromStart.y * ray.x - fromStart.x * ray.y) / cross;
    if (!(place >= -overlap && place <= 1 + overlap)) return false;
    const float length = std::sqrt(Dot(direction, direction));
    if (place * length < -overlap || (place - 1) * length > overlap) return false;

    const float time = (fromStart.y * direction.x - fromStart.x * direction.y) / cross;
    const float margin = clearance * length / std::abs(cross);
    const bool isBeyond = time < 0 && cross * Cross(inside, direction) < 0;
    if (time > 1 + margin || time < (isBeyond ? margin * (-deepest / clearance) : 0)) return false;
    crossing = {std::max(0.0f, std::min(1.0f, time) - margin), std::clamp(place, 0.0f, 1.0f)};
    return true;
}

bool RayHitWithClearance(Vector2 origin, Vector2 ray, Vector2 segmentStart, Vector2 segment, Vector2& stop,
                         Vector2& contact) {
    Crossing crossing;
    if (!FindCrossing(origin, {}, ray, {segmentStart, segment}, crossing)) return false;
    stop = origin + ray * crossing.stop;
    contact = segmentStart + segment * crossing.place;
    return true;
}

static bool HitDoor(const BodyPoint& point, Vector2 motion, const Door& door, Vector2& stop) {
    Crossing crossing;
    if (!FindCrossing(point.place, point.inwards, motion, {door.start, door.direction}, crossing)) return false;
    stop = point.place + motion * crossing.stop;
    return true;
}

// The same for the end of a door and an edge of a body. One that comes along the line of the edge, close to it, is free
// until it reaches the edge itself: else bodies would hang in the air before they touch anything.
static bool HitEdge(Vector2 corner, Vector2 ray, const Edge& edge, Vector2& stop, Vector2& contact) {
    Crossing crossing;
    if (!FindCrossing(corner, {}, ray, edge, crossing)) return false;
    const float squaredLength = Dot(edge.direction, edge.direction);
    const float along = Dot(corner - edge.start, edge.direction);
    const float outside = along < 0 ? -along : along - squaredLength;
    if (outside > 0) {
        const float arrival = outside / std::abs(Dot(ray, edge.direction)) - 2 * clearance / std::sqrt(Dot(ray, ray));
        if (arrival > 1) return false;
        crossing.stop = std::max(crossing.stop, arrival);
    }
    stop = corner + ray * crossing.stop;
    contact = edge.start + edge.direction * crossing.place;
    return true;
}

namespace {

// The parts of a body's outline that can meet walls on its way.
struct MovingBody {
    MovingBody(std::initializer_list<BodyPoint> points, std::initializer_list<Edge> edges, const FloatRect& bounds,
               Vector2 motion);

    std::span<const BodyPoint> GetPoints() const { return {points.data(), pointCount}; }
    std::span<const Edge> GetEdges() const { return {edges.data(), edgeCount}; }
    MovingBody MoveBy(float offset) const;

    std::array<BodyPoint, 4> points;
    std::array<Edge, 3> edges;
    size_t pointCount;
    size_t edgeCount;
    Vector2 motion;
    FloatRect swept;
};

}  // namespace

MovingBody::MovingBody(std::initializer_list<BodyPoint> allPoints, std::initializer_list<Edge> allEdges,
                       const FloatRect& bounds, Vector2 motion)
    : pointCount(allPoints.size()),
      edgeCount(allEdges.size()),
      motion(motion),
      swept{bounds.left + std::min(motion.x, 0.0f), bounds.top + std::min(motion.y, 0.0f),
            bounds.right + std::max(motion.x, 0.0f), bounds.bottom + std::max(motion.y, 0.0f)} {
    std::ranges::copy(allPoints, points.begin());
    std::ranges::copy(allEdges, edges.begin());
}

MovingBody MovingBody::MoveBy(float offset) const {
    MovingBody moved = *this;
    for (BodyPoint& point : moved.points) point.place.x += offset;
    for (Edge& edge : moved.edges) edge.start.x += offset;
    moved.swept.left += offset;
    moved.swept.right += offset;
    return moved;
}

static FloatRect Enlarge(const FloatRect& rect, float margin) {
    return {rect.left - margin, rect.top - margin, rect.right + margin, rect.bottom + margin};
}

static bool IsWellInside(const FloatRect& box, const Room& room) {
    const auto heightAt = [](Vector2 start, Vector2 direction, float x) {
        return start.y + (x - start.x) * (direction.y == 0 ? 0 : direction.y / direction.x);
    };
    const float margin = room.wallMargin;
    if (!(room.bounds.left + margin < box.left && box.right < room.bounds.right - margin)) return false;
    const float ceiling = std::max(heightAt(room.ceilingLeft, room.ceilingDirection, box.left),
                                   heightAt(room.ceilingLeft, room.ceilingDirection, box.right));
    const float floor = std::min(heightAt(room.floorLeft, room.floorDirection, box.left),
                                 heightAt(room.floorLeft, room.floorDirection, box.right));
    return box.top - ceiling > margin && floor - box.bottom > margin;
}

bool Map::GatherRoomsInReach(const FloatRect& swept, int32_t permeability, int32_t metaRoomId,
                             std::vector<RoomWithOffset>& gathered) {
    const FloatRect area = Enlarge(swept, reach);
    const auto canStop = [&](const Room& room) { return room.minimumPermeability < permeability; };
    const MetaRoom* const metaRoom = GetMetaRoom(metaRoomId);
    const bool wraps = metaRoom && metaRoom->wraps;
    if (wraps && (area.left < metaRoom->bounds.left || area.right > metaRoom->bounds.left + metaRoom->width)) {
        GatherWrappedRooms(metaRoomId, area, gathered);
        std::erase_if(gathered, [&](const RoomWithOffset& any) { return !canStop(*any.room); });
        return true;
    }
    gathered.clear();
    return !FindRoomInCells(area, [&](Room& room) {
        if (IsWellInside(swept, room)) return true;
        if (canStop(room) && Meet(room.bounds, area) && (!wraps || room.metaRoomId == metaRoomId))
            gathered.push_back({&room, 0});
        return false;
    });
}

// Calls visit with the body and each door that it cannot pass and may reach. Across a seam, the body is moved to where
// the door lies.
template <typename Visit>
static void VisitDoors(const MovingBody& body, std::span<const RoomWithOffset> rooms, int32_t permeability,
                       Visit visit) {
    for (const auto& [room, offset] : rooms) {
        const MovingBody here = body.MoveBy(-offset);
        const FloatRect area = Enlarge(here.swept, reach);
        for (const Door* const door : room->doors)
            if (door->permeability < permeability && Meet(door->bounds, area)) visit(here, *door, offset);
    }
}

// --- Distance from walls ---

// Each move is rounded. Whatever slides along a slope for a while would come nearer to it bit by bit, and fall through
// in the end: a body that touches something is therefore taken back to its distance.

// The shortest way for a point back to its distance from a segment, if it lost some. The inside is a place close to the
// point, on the side of the segment where it belongs.
static Vector2 FindPushOut(Vector2 point, Vector2 inside, const Edge& segment) {
    constexpr float slack = 0.02f;  // so that a body at rest is not corrected again and again
    const Vector2 fromStart = point - segment.start;
    const float along = Dot(fromStart, segment.direction);
    const float squaredLength = Dot(segment.direction, segment.direction);
    if (!(along >= 0 && along <= squaredLength) || squaredLength == 0) return {};
    Vector2 away = Vector2{-segment.direction.y, segment.direction.x} * (1 / std::sqrt(squaredLength));
    if (Dot(inside - segment.start, away) < 0) away = -away;
    const float distance = Dot(fromStart, away);
    return distance > -deepest && distance < clearance - slack ? away * (clearance - distance) : Vector2();
}

// The longest that any part of the body needs.
static Vector2 FindPushOut(const MovingBody& body, std::span<const RoomWithOffset> rooms, int32_t permeability) {
    Vector2 longest;
    const auto consider = [&](Vector2 push) {
        if (Dot(push, push) > Dot(longest, longest)) longest = push;
    };
    VisitDoors(body, rooms, permeability, [&](const MovingBody& here, const Door& door, float) {
        for (const auto& [point, inwards] : here.GetPoints())
            consider(FindPushOut(point, point + inwards, {door.start, door.direction}));
        for (const Edge& edge : here.GetEdges())
            for (const Vector2 corner : {door.start, door.end}) consider(-FindPushOut(corner, corner, edge));
    });
    return longest;
}

// --- The nearest contact ---

template <typename Touch>
static bool Sweep(const MovingBody& body, std::span<const RoomWithOffset> rooms, int32_t permeability, Touch touch,
                  SweepContact& best) {
    best.squaredDistance = std::numeric_limits<float>::max();
    bool isHit = false;
    VisitDoors(body, rooms, permeability, [&](const MovingBody& here, const Door& door, float offset) {
        if (!touch(here, door, best)) return;
        best.position.x += offset;
        if (best.isCorner) best.corner.x += offset;
        isHit = true;
    });
    // Whoever has moved on its own until here was far enough away.
    constexpr float squaredStandstill = 0.0001f;
    if (!isHit || best.squaredDistance >= squaredStandstill) return isHit;
    const Vector2 push = FindPushOut(body, rooms, permeability);
    best.displacement = best.displacement + push;
    best.position = best.position + push;
    return true;
}

// --- Boxes ---

// The half of a box that leads: three of the middles of its sides, joined by two edges.
static MovingBody MakeBox(Vector2 topLeft, float width, float height, Vector2 motion) {
    width -= 1;
    height -= 1;
    const BodyPoint left = {{topLeft.x, topLeft.y + height / 2}, {1, 0}};
    const BodyPoint top = {{topLeft.x + width / 2, topLeft.y}, {0, 1}};
    const BodyPoint right = {{topLeft.x + width, left.place.y}, {-1, 0}};
    const BodyPoint bottom = {{top.place.x, topLeft.y + height}, {0, -1}};
    const float slope = motion.y / motion.x;
    const bool isSteep = motion.x == 0 || slope < -height / width || slope > height / width;
    const BodyPoint& first = isSteep ? left : top;
    const BodyPoint& middle = isSteep ? (motion.y > 0 ? bottom : top) : (motion.x > 0 ? right : left);
    const BodyPoint& last = isSteep ? right : bottom;
    return {{first, middle, last},
            {{first.place, middle.place - first.place}, {middle.place, last.place - middle.place}},
            {topLeft.x, topLeft.y, right.place.x, bottom.place.y},
            motion};
}

// True when the door, or one of its ends, stops the box earlier than the best contact so far.
static bool TouchBox(const MovingBody& box, const Door& door, SweepContact& best) {
    const std::span<const BodyPoint> points = box.GetPoints();
    const std::span<const Edge> edges = box.GetEdges();
    Vector2 stop, contact;
    bool isNearer = false;
    for (size_t i = 0; i < points.size(); ++i) {
        const Vector2 point = points[i].place;
        if (!HitDoor(points[i], box.motion, door, stop)) continue;
        const Vector2 move = stop - point;
        if (!(Dot(move, move) < best.squaredDistance)) continue;
        best.squaredDistance = Dot(move, move);
        best.position = stop;
        best.displacement = move;
        best.door = &door;
        best.isCorner = false;
        best.edge = edges[i / 2].direction;
        best.isInterior = false;
        isNearer = true;
    }
    // An end at the same distance counts for more than the door: the bounce then takes all doors there into account.
    for (const Vector2 corner : {door.start, door.end}) {
        const auto edge = std::ranges::find_if(
            edges, [&](const Edge& any) { return HitEdge(corner, -box.motion, any, stop, contact); });
        if (edge == edges.end()) continue;
        const Vector2 move = corner - stop;
        if (!(Dot(move, move) <= best.squaredDistance)) continue;
        best.squaredDistance = Dot(move, move);
        best.position = corner + (contact - stop);
        best.displacement = move;
        best.door = nullptr;
        best.isCorner = true;
        best.corner = corner;
        best.edge = edge->direction;
        best.isInterior = std::ranges::find(points, contact, &BodyPoint::place) == points.end();
        isNearer = true;
    }
    return isNearer;
}

bool Map::SweepBox(Vector2 topLeft, float boxWidth, float boxHeight, Vector2 motion, int32_t permeability,
                   int32_t metaRoomId, SweepContact& contact) {
    const MovingBody box = MakeBox(topLeft, boxWidth, boxHeight, motion);
    RoomListLoan rooms = BorrowRoomList();
    return GatherRoomsInReach(box.swept, permeability, metaRoomId, *rooms) &&
           Sweep(box, *rooms, permeability, TouchBox, contact);
}

// --- Stances ---

// The feet and the points above them at the height of the head; both legs, and the line that joins them at the top.
static MovingBody MakeStance(const StanceFrame& stance, Vector2 motion) {
    const Vector2 footA = stance.footA, footB = stance.footB;
    const Vector2 headA = {footA.x, stance.headHeight}, headB = {footB.x, stance.headHeight};
    constexpr Vector2 up = {0, -1}, down = {0, 1};
    return {{{footA, up}, {footB, up}, {headA, down}, {headB, down}},
            {{footA, headA - footA}, {footB, headB - footB}, {headA, headB - headA}},
            {std::min(footA.x, footB.x), stance.headHeight, std::max(footA.x, footB.x), std::max(footA.y, footB.y)},
            motion};
}

// As for boxes; but a foot that lands on a floor counts for more than anything else at the same distance.
static bool TouchStance(const MovingBody& stance, const Door& door, SweepContact& best) {
    const bool isFloor = door.orientation == Door::Horizontal &&
                         door.direction.x * stance.motion.y - door.direction.y * stance.motion.x >= 0;
    bool isNearer = false;
    // A foot: 0 or 1; -1 for anything else that touches.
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
    for (int32_t i = 0; i < 4; ++i) {
        const Vector2 point = stance.points[i].place;
        if (!HitDoor(stance.points[i], stance.motion, door, stop) || !replace(i < 2 ? i : -1, stop - point, stop))
            continue;
        best.door = &door;
        best.isCorner = false;
    }
    for (const Edge& edge : stance.GetEdges()) {
        for (const Vector2 corner : {door.start, door.end}) {
            if (!HitEdge(corner, -stance.motion, edge, stop, contact)) continue;
            const int32_t foot = contact == stance.points[0].place ? 0 : contact == stance.points[1].place ? 1 : -1;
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
    const MovingBody body = MakeStance(stance, motion);
    RoomListLoan rooms = BorrowRoomList();
    return GatherRoomsInReach(body.swept, permeability, metaRoomId, *rooms) &&
           Sweep(body, *rooms, permeability, TouchStance, contact);
}
