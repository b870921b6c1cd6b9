#include <cmath>

#include "agents/ScriptEvents.h"
#include "creature/body/SkeletalCreature.h"
#include "world/map/Map.h"
#include "world/map/SweepContact.h"
#include "world/World.h"

// Creatures fall and bounce like other agents, but they land on a foot.

namespace {

constexpr float touchingDistance = 0.0001f;

// What stops the body.
struct Obstacle {
    Vector2 move;  // that it leaves room for
    float squaredDistance = 0;
    Vector2 foot;         // the place of the foot that has landed
    int32_t landed = -1;  // 0 the left foot, 1 the right one
    RoomSide side = LeftSide;
    Vector2 thrownBack{};
};

Vector2 ReflectAbout(Vector2 axis, Vector2 velocity) {
    const float squaredLength = Dot(axis, axis);
    return squaredLength > 0 ? axis * (2 * Dot(velocity, axis) / squaredLength) - velocity : -velocity;
}

class RoomWalls {
  public:
    RoomWalls(int32_t permeability, int32_t metaRoom) : permeability(permeability), metaRoom(metaRoom) {}

    bool Stop(const StanceFrame& stance, Vector2 motion, Obstacle& obstacle) {
        if (!map.SweepStance(stance, motion, permeability, metaRoom, contact)) return false;
        obstacle.move = contact.displacement;
        obstacle.squaredDistance = contact.squaredDistance;
        obstacle.foot = contact.position;
        obstacle.landed = contact.footOnFloor ? contact.foot : -1;
        return true;
    }
    void Reflect(Vector2 arrival, Vector2 motion, Obstacle& obstacle) {
        const Door* wall = contact.door;
        CornerBounce bounce;
        if (contact.isCorner || !wall) {
            const bool isSlow = std::fabs(arrival.x) < 0.01f && std::fabs(arrival.y) < 0.01f;
            map.BounceAtCorner(contact.corner, isSlow ? motion : arrival, nullptr, permeability, metaRoom, bounce);
            obstacle.thrownBack = bounce.motion;
            wall = &bounce.door;
        } else {
            obstacle.thrownBack = ReflectAbout(wall->direction, arrival);
        }
        if (wall->orientation == Door::Horizontal)
            obstacle.side = motion.y * wall->direction.x - motion.x * wall->direction.y >= 0 ? FloorSide : CeilingSide;
        else
            obstacle.side = motion.x >= 0 ? RightSide : LeftSide;
    }

  private:
    Map& map = theWorld->GetMap();
    int32_t permeability;
    int32_t metaRoom;
    SweepContact contact;
};

class CabinWalls {
  public:
    explicit CabinWalls(const FloatRect& cabin) : cabin(cabin) {}

    bool Stop(const StanceFrame& stance, Vector2 motion, Obstacle& obstacle) {
        if (!SweepStanceInsideRect(stance, motion, cabin, contact)) return false;
        obstacle.move = contact.displacement;
        obstacle.squaredDistance = contact.squaredDistance;
        obstacle.foot = contact.position;
        obstacle.landed = contact.footOnFloor ? contact.foot : -1;
        obstacle.side = contact.side;
        return true;
    }
    void Reflect(Vector2 arrival, Vector2, Obstacle& obstacle) {
        obstacle.thrownBack = ReflectAbout(contact.sideDirection, arrival);
    }

  private:
    FloatRect cabin;
    RectContact contact;
};

}  // namespace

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
        const Vector2 end = (velocity + pull * timeLeft) * (hasWeight ? aerodynamicFactor : 1);
        const Vector2 motion = (velocity + end) * (timeLeft / 2);
        Obstacle obstacle;
        if (!walls.Stop(stance, motion, obstacle)) {
            downFootPoint = downFootPoint + motion;
            velocity = end;
            return hasHit;
        }
        hasHit = true;
        downFootPoint = downFootPoint + obstacle.move;
        stance = {stance.footA + obstacle.move, stance.footB + obstacle.move, stance.headHeight + obstacle.move.y};

        impact = velocity;
        float timeUsed = 0;
        if (obstacle.squaredDistance >= touchingDistance) {
            if (pull.y != 0) {
                const float squared = velocity.y * velocity.y + 2 * pull.y * obstacle.move.y;
                impact.y = std::copysign(std::sqrt(std::max(squared, 0.0f)), motion.y);
                timeUsed = (impact.y - velocity.y) / pull.y;
            } else if (velocity.x != 0) {
                timeUsed = obstacle.move.x / velocity.x;
            } else if (velocity.y != 0) {
                timeUsed = obstacle.move.y / velocity.y;
            }
        }
        walls.Reflect(impact, motion, obstacle);
        lastWall = obstacle.side;
        if (hasWeight && obstacle.landed >= 0) {
            downFoot = Foot(obstacle.landed);
            downFootPoint = obstacle.foot;
            velocity = {};
            resting = true;
            lastWall = FloorSide;
            return true;
        }
        velocity = hasWeight
                       ? obstacle.thrownBack * ((1 + elasticityFactor) / 2) + impact * ((1 - elasticityFactor) / 2)
                       : obstacle.thrownBack;
        timeLeft -= timeUsed;
    }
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
