/*
 * Moves a creature that is not resting through one tick, in the open world or in a vehicle's
 * cabin, and brings it to rest when a foot meets the floor. Fall carries out the flight against
 * whichever walls it is given, changing the foot point, the velocity and the resting flag. Both
 * movers then place the body parts from that foot point, and tell the script of a hit last.
 */
#include "agents/Impact.h"
#include "agents/ScriptEvents.h"
#include "creature/body/SkeletalCreature.h"

// Creatures fall and bounce like other agents, but they land on a foot.

// One tick. True when it has hit something; gives how fast it did.
template <typename Walls>
bool SkeletalCreature::Fall(Walls walls, Vector2& impact) {
    constexpr int32_t mostSteps = 10;
    const bool hasWeight = TestAttributes(SufferPhysics) != 0;
    const Vector2 pull = {0, hasWeight ? gravity : 0};
    StanceFrame stance = GetStance({});
    bool hasHit = false;
    float timeLeft = 1;
    for (int32_t step = 0; step < mostSteps && timeLeft > 0; ++step) {
        // Gravity acts only for the time left, and the path uses the mean of the speeds at both
        // ends: from rest, with gravity 10, factor 1 and a whole tick left, end is 10 and motion
        // 5.
        const Vector2 end = (velocity + pull * timeLeft) * (hasWeight ? aerodynamicFactor : 1);
        const Vector2 motion = (velocity + end) * (timeLeft / 2);
        if (!walls.Stop(stance, motion)) {
            downFootPoint = downFootPoint + motion;
            velocity = end;
            return hasHit;
        }
        hasHit = true;
        const Impact hit = walls.Hit({velocity, pull, motion});
        const Vector2 move = hit.move;
        downFootPoint = downFootPoint + move;
        // The stance must move along with the foot point, or the next step would test the walls
        // from the place before the hit.
        stance = {stance.footA + move, stance.footB + move, stance.headHeight + move.y};
        impact = hit.arrival;
        lastWall = hit.side;
        if (const auto& contact = walls.GetContact(); hasWeight && contact.footOnFloor) {
            downFoot = Foot(contact.foot);
            downFootPoint = contact.position;
            velocity = {};
            resting = true;
            lastWall = FloorSide;
            return true;
        }
        velocity = hasWeight ? hit.Bounce(elasticityFactor) : hit.thrownBack;
        timeLeft -= hit.time;
    }
    // Time is left here only after ten hits in one tick: the creature then loses its speed instead
    // of bouncing on.
    if (timeLeft > 0) velocity = {};
    return hasHit;
}

void SkeletalCreature::MoveFree() {
    if (resting || !body) return;
    // It may be thrown far across the seam, where there is none.
    const int32_t metaRoom = GetMetaRoom();
    Vector2 impact;
    bool hasHit = false;
    if (TestAttributes(SufferCollisions) && permeability > 0) {
        hasHit = Fall(RoomWalls(permeability, metaRoom), impact);
    } else {
        const float fall = TestAttributes(SufferPhysics) ? gravity : 0;
        downFootPoint = downFootPoint + velocity + Vector2{0, fall / 2};
        velocity.y += fall;
    }
    PositionBodyParts();
    RememberStance();
    ShiftIntoWrapRange(metaRoom);
    EmergencyEscape();
    if (hasHit) TellCollision(impact);
}

void SkeletalCreature::MoveInCabin() {
    if (resting || !body) return;
    Vector2 impact;
    const bool hasHit = Fall(CabinWalls(carrier.AsVehicle<Agent>().GetCabin()), impact);
    PositionBodyParts();
    RememberStance();
    if (hasHit) TellCollision(impact);
}

void SkeletalCreature::TellCollision(Vector2 impact) {
    ExecuteScriptForEventFromAgent(ScriptEvent::Collision, selfHandle, ZELKVar(impact.x), ZELKVar(impact.y));
}
