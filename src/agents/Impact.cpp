/*
 * Works out how a moving body meets a wall: how far it gets, when it arrives, how fast it is then
 * and how it is thrown back. Stop sweeps a box or a stance along the motion and stores the
 * contact, which Hit reads, so Hit belongs after a Stop that returned true. Room and cabin walls
 * share Arrive and differ in how they find the wall, its side and the rebound.
 */
#include "agents/Impact.h"

#include <algorithm>
#include <cmath>

#include "world/map/Map.h"
#include "world/World.h"

// Each axis follows v² = v0² + 2as: a start of 3, a pull of 2 and a way of 4 give the root of 25,
// which is 5. The sign is that of the whole motion. Without the limit at 0, a slightly negative
// sum would give NaN.
static Vector2 GetArrivalVelocity(const Approach& approach, Vector2 move) {
    const auto arrive = [](float start, float pull, float way, float direction) {
        if (pull == 0) return start;
        return std::copysign(std::sqrt(std::max(start * start + 2 * pull * way, 0.0f)), direction);
    };
    const auto& [velocity, acceleration, motion] = approach;
    return {arrive(velocity.x, acceleration.x, move.x, motion.x), arrive(velocity.y, acceleration.y, move.y, motion.y)};
}

// One axis is enough, as both arrive together. An accelerated one goes first: from 3 to 5 with a
// pull of 2 takes 1. A body at rest without acceleration gives 0, not a division by zero.
static float GetTimeUntil(Vector2 arrival, const Approach& approach, Vector2 move) {
    const Vector2 velocity = approach.velocity, acceleration = approach.acceleration;
    if (acceleration.x != 0) return (arrival.x - velocity.x) / acceleration.x;
    if (acceleration.y != 0) return (arrival.y - velocity.y) / acceleration.y;
    if (velocity.x != 0) return move.x / velocity.x;
    return velocity.y != 0 ? move.y / velocity.y : 0;
}

static Impact Arrive(const Approach& approach, Vector2 move, float squaredDistance) {
    // The square of a distance of 0.01. A body closer than that has arrived already, so it keeps
    // its velocity and needs no time.
    constexpr float squaredTouch = 0.0001f;
    Impact impact;
    impact.move = move;
    impact.isTouching = squaredDistance < squaredTouch;
    impact.arrival = impact.isTouching ? approach.velocity : GetArrivalVelocity(approach, move);
    impact.time = impact.isTouching ? 0 : GetTimeUntil(impact.arrival, approach, move);
    return impact;
}

// --- Rooms ---

bool RoomWalls::Stop(Vector2 topLeft, Vector2 size, Vector2 motion) {
    return theWorld->GetMap().SweepBox(topLeft, size.x, size.y, motion, permeability, metaRoomId, contact);
}

bool RoomWalls::Stop(const StanceFrame& stance, Vector2 motion) {
    return theWorld->GetMap().SweepStance(stance, motion, permeability, metaRoomId, contact);
}

static RoomSide GetSide(const Door& wall, Vector2 motion) {
    if (wall.orientation != Door::Horizontal) return motion.x >= 0 ? RightSide : LeftSide;
    // The sign of the cross product tells the side the motion heads for. Along a wall of direction
    // (1, 0), a motion with y = -2 gives -2, so it is the ceiling.
    const bool isAbove = motion.y * wall.direction.x - motion.x * wall.direction.y < 0;
    return isAbove ? CeilingSide : FloorSide;
}

Impact RoomWalls::Hit(const Approach& approach) const {
    Impact impact = Arrive(approach, contact.displacement, contact.squaredDistance);
    const Vector2 arrival = impact.arrival;
    const Door* wall = contact.door;
    CornerBounce bounce;
    if (contact.isCorner) {
        // A body that has almost stopped gives no usable direction, so its planned motion is
        // bounced instead.
        const bool isSlow = std::abs(arrival.x) < 0.01f && std::abs(arrival.y) < 0.01f;
        theWorld->GetMap().BounceAtCorner(contact.corner, isSlow ? approach.motion : arrival,
                                          contact.isInterior ? &contact.edge : nullptr, permeability, metaRoomId,
                                          bounce);
        // This points into the local bounce, so the wall must not be used beyond this method.
        wall = &bounce.door;
        impact.isCorner = true;
        impact.corner = contact.corner;
    }
    impact.surface = wall->direction;
    impact.side = GetSide(*wall, approach.motion);
    impact.thrownBack = contact.isCorner ? bounce.motion : Reflect(arrival, impact.surface);
    return impact;
}

// --- Cabins ---

bool CabinWalls::Stop(Vector2 topLeft, Vector2 size, Vector2 motion) {
    return SweepBoxInsideRect(topLeft, size.x, size.y, motion, cabin, contact);
}

bool CabinWalls::Stop(const StanceFrame& stance, Vector2 motion) {
    return SweepStanceInsideRect(stance, motion, cabin, contact);
}

Impact CabinWalls::Hit(const Approach& approach) const {
    Impact impact = Arrive(approach, contact.displacement, contact.squaredDistance);
    impact.surface = contact.sideDirection;
    impact.side = contact.side;
    impact.thrownBack = Reflect(impact.arrival, impact.surface);
    return impact;
}
