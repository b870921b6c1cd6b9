#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "world/map/Map.h"
#include "world/map/SweepContact.h"

// What happens where a body meets something else than the middle of a wall: the inside of a cabin, and the points where
// doors end.

// --- Inside a rectangle ---

namespace {

struct RectSide {
    RoomSide side;
    Vector2 start;
    Vector2 direction;
    Vector2 inwards;
};

// The sides that a motion leads to, at most two.
struct LeadingSides {
    LeadingSides(const FloatRect& rect, Vector2 motion) {
        const Vector2 across = {rect.right - rect.left, 0}, down = {0, rect.bottom - rect.top};
        if (motion.x < 0) sides[count++] = {LeftSide, {rect.left, rect.top}, down, {1, 0}};
        if (motion.x > 0) sides[count++] = {RightSide, {rect.right, rect.top}, down, {-1, 0}};
        if (motion.y < 0) sides[count++] = {CeilingSide, {rect.left, rect.top}, across, {0, 1}};
        if (motion.y > 0) sides[count++] = {FloorSide, {rect.left, rect.bottom}, across, {0, -1}};
    }
    const RectSide* begin() const { return sides.data(); }
    const RectSide* end() const { return sides.data() + count; }

    std::array<RectSide, 2> sides;
    size_t count = 0;
};

}  // namespace

// True when the point meets the side earlier than the best contact so far; a foot that lands, also at the same time.
static bool TouchSide(Vector2 point, Vector2 motion, const RectSide& side, bool isLanding, RectContact& best) {
    if (side.direction == Vector2()) return false;
    // Passengers move along with their vehicle, and each of these moves is rounded. One that got too near to a side, or
    // beyond it, is taken back.
    constexpr float clearance = 0.1f, slack = 0.02f;
    const float room = Dot(point - side.start, side.inwards);
    Vector2 stop = point, contact, push;
    if (room < clearance - slack) {
        push = side.inwards * (clearance - room);
    } else if (!RayHitWithClearance(point, motion, side.start, side.direction, stop, contact)) {
        return false;
    }
    const Vector2 move = stop - point;
    const float distance = Dot(move, move);
    if (!(isLanding ? distance <= best.squaredDistance : distance < best.squaredDistance)) return false;
    best.squaredDistance = distance;
    best.position = stop + push;
    best.displacement = move + push;
    best.sideDirection = side.direction;
    best.side = side.side;
    return true;
}

bool SweepBoxInsideRect(Vector2 topLeft, float width, float height, Vector2 motion, const FloatRect& rect,
                        RectContact& contact) {
    if (motion == Vector2()) return false;
    const float right = width - 1, bottom = height - 1;
    // The middle of each side.
    const Vector2 points[] = {{0, bottom / 2}, {right, bottom / 2}, {right / 2, 0}, {right / 2, bottom}};
    contact.squaredDistance = std::numeric_limits<float>::max();
    bool isHit = false;
    for (const RectSide& side : LeadingSides(rect, motion))
        isHit |= TouchSide(topLeft + points[side.side], motion, side, false, contact);
    return isHit;
}

bool SweepStanceInsideRect(const StanceFrame& stance, Vector2 motion, const FloatRect& rect, RectContact& contact) {
    if (motion == Vector2()) return false;
    const Vector2 points[] = {
        stance.footA, stance.footB, {stance.footA.x, stance.headHeight}, {stance.footB.x, stance.headHeight}};
    contact.squaredDistance = std::numeric_limits<float>::max();
    bool isHit = false;
    for (const RectSide& side : LeadingSides(rect, motion)) {
        for (int32_t i = 0; i < 4; ++i) {
            const bool isLanding = side.side == FloorSide && i < 2;
            if (!TouchSide(points[i], motion, side, isLanding, contact)) continue;
            contact.footOnFloor = isLanding;
            if (isLanding) contact.foot = i;
            isHit = true;
        }
    }
    return isHit;
}

// --- Where doors end ---

static Vector2 Normalise(Vector2 vector) {
    const float length = std::sqrt(Dot(vector, vector));
    return length > 0 ? Vector2{vector.x / length, vector.y / length} : Vector2();
}

Vector2 Reflect(Vector2 motion, Vector2 axis) {
    const float squaredLength = Dot(axis, axis);
    return squaredLength > 0 ? axis * (2 * Dot(motion, axis) / squaredLength) - motion : -motion;
}

namespace {

struct DoorAtCorner {
    const Door* door = nullptr;
    Vector2 away;  // the direction from the corner along the door, of length 1
};

// The doors that end at a corner, as a body sees them that comes from there.
class CornerDoors {
  public:
    explicit CornerDoors(Vector2 motion) : motion(motion), backwards(Normalise(-motion)) {}

    void Add(const Door& door, Vector2 away);
    int32_t GetCount() const { return count; }
    const Door& GetFirst() const { return *first; }
    // The line about which the motion is reflected, and the door that counts as hit.
    DoorAtCorner ChooseAxis() const;

  private:
    const Door& ChooseDoor(const Door& one, const Door& other) const;

    Vector2 motion;
    Vector2 backwards;
    int32_t count = 0;
    const Door* first = nullptr;
    // The doors that enclose the body's way most closely from either side, and one that lies along it.
    DoorAtCorner nearest[2];
    float closeness[2] = {-2, -2};
    DoorAtCorner parallel;
};

}  // namespace

void CornerDoors::Add(const Door& door, Vector2 away) {
    if (count++ == 0) first = &door;
    const float turn = away.y * backwards.x - away.x * backwards.y;
    if (turn == 0) {
        parallel = {&door, away};
        return;
    }
    const int32_t side = turn > 0;
    const float cosine = Dot(away, backwards);
    if (cosine <= closeness[side]) return;
    closeness[side] = cosine;
    nearest[side] = {&door, away};
}

DoorAtCorner CornerDoors::ChooseAxis() const {
    const auto join = [this](const DoorAtCorner& one, const DoorAtCorner& other) -> DoorAtCorner {
        return {&ChooseDoor(*one.door, *other.door), one.away - other.away};
    };
    if (nearest[0].door && nearest[1].door) return join(nearest[1], nearest[0]);
    const DoorAtCorner& single = nearest[nearest[1].door ? 1 : 0];
    if (!single.door) return parallel;
    return parallel.door ? join(parallel, single) : single;
}

// A floor or ceiling rather than a wall; of two, the one that lies ahead.
const Door& CornerDoors::ChooseDoor(const Door& one, const Door& other) const {
    if (one.orientation != Door::Horizontal) return other;
    if (other.orientation != Door::Horizontal) return one;
    const bool isOneAhead = motion.x >= 0 ? one.end.x > other.end.x : one.end.x < other.end.x;
    return isOneAhead ? one : other;
}

void Map::BounceAtCorner(Vector2 corner, Vector2 motion, const Vector2* axis, int32_t permeability, int32_t metaRoomId,
                         CornerBounce& bounce) const {
    CornerDoors found(motion);
    const MetaRoom* const metaRoom = GetMetaRoom(metaRoomId);
    const bool wraps = metaRoom && metaRoom->wraps;
    const auto collect = [&](Vector2 place, bool isFarEdge) {
        RoomsAtPoint here;
        FindRoomsAtPoint(place, here);
        const auto begin = here.rooms.begin();
        // Rooms of the metaroom next door may begin right at the seam.
        const auto end = std::remove_if(begin, begin + here.count,
                                        [&](const Room* room) { return wraps && room->metaRoomId != metaRoomId; });
        for (auto present = begin; present != end; ++present) {
            const Room& room = **present;
            const auto isCounted = [&](const Door& door) {
                const auto isBehind = [&](const Room* other) { return other->id == door.GetOtherRoomId(room.id); };
                return std::any_of(begin, present, isBehind);
            };
            for (const Door* const door : room.doors) {
                if (door->permeability >= permeability || (door->start != place && door->end != place)) continue;
                // Both edges of a wrapping metaroom have the doors of the seam.
                if (door->IsSeam() ? isFarEdge : isCounted(*door)) continue;
                found.Add(*door, Normalise(door->start == place ? door->direction : -door->direction));
            }
        }
    };
    if (wraps) {
        const float left = metaRoom->bounds.left;
        corner.x = metaRoom->FoldX(corner.x);
        collect(corner, false);
        if (corner.x == left) collect({left + metaRoom->width, corner.y}, true);
    } else {
        collect(corner, false);
    }

    bounce.isSingle = found.GetCount() <= 1;
    if (found.GetCount() == 0) {
        bounce.motion = -motion;
        bounce.door.orientation = Door::Vertical;
    } else if (bounce.isSingle) {
        bounce.door = found.GetFirst();
        const Vector2 direction = bounce.door.direction;
        bounce.motion = Reflect(motion, axis ? *axis : Vector2{-direction.y, direction.x});
    } else {
        const DoorAtCorner chosen = found.ChooseAxis();
        bounce.door = *chosen.door;
        bounce.motion = Reflect(motion, chosen.away);
    }
}
