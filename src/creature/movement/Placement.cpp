/*
 * Moves a creature and answers questions about the space around it. A move changes downFootPoint,
 * then PositionBodyParts works out the other foot, the box and the position, and RememberStance
 * makes the new place the start of the next sweep. Most moves go through SettleBody, which also
 * ends resting, so that the creature has to find a floor again. Tests work on a shifted copy of
 * the stance and move nothing.
 */
#include <cmath>
#include <limits>

#include "creature/body/SkeletalCreature.h"
#include "world/map/Map.h"
#include "world/map/SweepContact.h"
#include "world/World.h"

// The creature is placed by the foot that it stands on. All else follows from there.

// Together with what it stands on: it goes on resting there.
void SkeletalCreature::MoveBy(Vector2 delta) {
    if (!body) return Agent::MoveBy(delta);
    downFootPoint = downFootPoint + delta;
    PositionBodyParts();
    RememberStance();
}

// On the same foot.
void SkeletalCreature::MoveRelative(Vector2 delta) {
    if (!body || movementStatus == Floating) return Agent::MoveRelative(delta);
    downFootPoint = downFootPoint + delta;
    SettleBody();
}

// The caller sets downFootPoint first, as the parts are laid out from it.
void SkeletalCreature::SettleBody() {
    PositionBodyParts();
    RememberStance();
    resting = false;
}

// With the lower foot at the place.
void SkeletalCreature::MoveDownFoot(Vector2 place) {
    // This uses downFootPoint for its own measuring, so the place must be set after it.
    FindLowerFoot();
    downFootPoint = place;
    SettleBody();
}

// The left foot is tried at the origin. As y grows downwards, a right foot at (12, 3) is lower and
// becomes the down foot there; at equal height the left one stays. The result is relative to the
// origin, so callers must still move downFootPoint to its place in the world.
void SkeletalCreature::FindLowerFoot() {
    downFoot = LeftFootDown;
    downFootPoint = {};
    PositionBodyParts();
    if (!(extremities[RightFootPoint].y > 0)) return;
    downFoot = RightFootDown;
    downFootPoint = extremities[RightFootPoint];
}

void SkeletalCreature::MoveTo(Vector2 newPosition) {
    // Before it has a body it is only a place.
    if (!body) return Agent::MoveTo(newPosition);
    FindLowerFoot();
    // The position must belong to the foot just chosen. If it comes out as (-20, -60) with the
    // foot at the origin, a move to (100, 100) puts the foot at (120, 160).
    PositionBodyParts();
    downFootPoint = downFootPoint + (newPosition - position);
    SettleBody();
}

int32_t SkeletalCreature::GetMetaRoomAround(Vector2 place) const {
    int32_t metaRoom = -1;
    theWorld->GetMap().FindMetaRoomAtPoint(place.x, place.y, metaRoom);
    return metaRoom >= 0 ? metaRoom : GetMetaRoom();
}

bool SkeletalCreature::TestMoveBy(Vector2 delta, bool force) const {
    // Force overrides the missing attribute, but a floating or carried creature passes in either
    // case.
    if ((!force && !TestAttributes(SufferCollisions)) || movementStatus == Floating || movementStatus == Carried)
        return true;
    if (!body) return true;
    if (movementStatus != InVehicle) {
        const Vector2 middle = (downFootPoint + upFootPoint) * 0.5f + delta;
        // Beside the seam of a metaroom that wraps, the middle may lie outside.
        int32_t metaRoom = -1;
        if (!theWorld->GetMap().FindMetaRoomAtPoint(middle.x, middle.y, metaRoom))
            metaRoom = GetMetaRoomAround(downFootPoint + delta);
        return IsFitting(delta, metaRoom);
    }

    const FloatRect cabin = carrier.AsVehicle<Agent>().GetCabin();
    const StanceFrame stance = GetStance(delta);
    // The corners are both feet and the points at head height above them. A point right on the
    // cabin's edge counts as outside.
    for (const Vector2 point : {stance.footA, stance.footB, Vector2{stance.footA.x, stance.headHeight},
                                Vector2{stance.footB.x, stance.headHeight}})
        if (!(point.x > cabin.left && point.x < cabin.right && point.y > cabin.top && point.y < cabin.bottom))
            return false;
    return true;
}

bool SkeletalCreature::IsInRoomSystem() const {
    return !TestAttributes(SufferCollisions) || !body || IsFitting({}, GetMetaRoom());
}

float SkeletalCreature::GetObstacleDistance(int32_t direction) const {
    constexpr float none = std::numeric_limits<float>::max();
    const float range = GetRange();
    // The cast turns a negative direction into a huge number, so one comparison rejects both ends.
    // The motions below must keep the order of the room sides. The largest float stands for no
    // obstacle, and also for a question that can't be answered.
    if (range < 1 || uint32_t(direction) > uint32_t(FloorSide)) return none;
    const Vector2 motions[] = {{-range, 0}, {range, 0}, {0, -range}, {0, range}};
    const StanceFrame stance = GetStance({});
    if (movementStatus == InVehicle) {
        RectContact contact;
        const FloatRect cabin = carrier.AsVehicle<Agent>().GetCabin();
        return SweepStanceInsideRect(stance, motions[direction], cabin, contact) ? std::sqrt(contact.squaredDistance)
                                                                                 : none;
    }
    if (movementStatus != Autonomous || permeability > 100) return none;
    SweepContact contact;
    return theWorld->GetMap().SweepStance(stance, motions[direction], permeability, GetMetaRoom(), contact)
               ? std::sqrt(contact.squaredDistance)
               : none;
}

bool SkeletalCreature::MoveToSafePlace(Vector2 place) {
    return FindSafePlace(place - downFootPoint, GetMetaRoomAround(place));
}

bool SkeletalCreature::MoveToSafePlaceNearby() {
    return FindSafePlace({}, GetMetaRoom());
}

bool SkeletalCreature::FindSafePlace(Vector2 delta, int32_t metaRoom) {
    if (!body) return true;
    Vector2 place;
    // The place found is for the down foot, so the search is told which one that is. On failure
    // nothing has moved; without a body the answer is true, though nothing moves either.
    if (!theWorld->GetMap().FindClearPlaceForStance(GetStance(delta), downFoot == RightFootDown, permeability, metaRoom,
                                                    place))
        return false;
    downFootPoint = place;
    SettleBody();
    ShiftIntoWrapRange(metaRoom);
    return true;
}

// --- What it sees ---

bool SkeletalCreature::CanSee(const AgentHandle& other) const {
    const Agent* const agent = other.Get();
    if (!agent || agent->TestAttributes(Invisible)) return false;
    const float level = GetWayTo(*agent, position, agent->GetFootPoint()).y;
    // With a height of 50, the other's foot point may lie from 50 above the creature's position to
    // 100 below it.
    if (level < -height || level > 2 * height) return false;
    return agent->FindEnclosingVehicle() == FindEnclosingVehicle() && Agent::CanSee(other);
}

float SkeletalCreature::GetDistanceTo(const AgentHandle& other) const {
    const Agent& agent = other.AsAgent();
    return std::fabs(GetWayTo(agent, GetCentre(), agent.GetFootPoint()).x);
}

// --- What it reaches ---

bool SkeletalCreature::IsWithinReachOfIt() const {
    const Vector2 way = GetWayToIt(downFootPoint);
    // A creature 40 wide and 60 high reaches 32 to each side and 75 up or down. An ignored IT is
    // never within reach.
    return !itIgnored && std::fabs(way.x) <= 0.8f * width && std::fabs(way.y) <= 1.25f * height;
}

bool SkeletalCreature::IsCloseToIt() const {
    // The limit is tighter than that of reaching, 22.4 for a width of 40, so a creature that stops
    // here has IT within reach sideways. Height doesn't count.
    return itIgnored || std::fabs(GetWayToIt(downFootPoint).x) <= 0.8f * width * 0.7f;
}

Vector2 SkeletalCreature::GetMouth() const {
    return GetHeadPoint(MouthPoint);
}

Vector2 SkeletalCreature::GetHeadPoint(int32_t index) const {
    constexpr int32_t top = HeadPointCount;
    if (!head || index < 0 || index > top) return {};
    // The index after the last stored point gives the top of the head: the x of its lower joint,
    // at the upper edge of its image.
    const Point place = index == top
                            ? Point{head->position.x + head->joints.Get(LowerJoint, head->pose).x, head->position.y}
                            : head->position + head->points.Get(size_t(index), head->pose);
    return {float(place.x), float(place.y)};
}
