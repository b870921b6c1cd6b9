#include <cmath>

#include "agents/Agent.h"
#include "agents/ScriptEvents.h"
#include "world/map/Map.h"
#include "world/map/SweepContact.h"
#include "world/World.h"

// Falling, flying and bouncing. A tick is one long step, cut where the body meets a wall: there it is thrown back, or
// it lies on the floor and slides along it for the time that is left.

namespace {

// A body that has come no farther than this touched the wall before (the square of the way).
constexpr float TouchingDistance = 0.0001f;

// What stops a body.
struct Obstacle {
    Vector2 move;  // that it leaves room for
    float squaredDistance = 0;
    Vector2 surface;  // its direction
    RoomSide side = LeftSide;
    bool isCorner = false;  // a place where walls end
    bool isBelow = false;   // a corner on which the body can lie
    Vector2 thrownBack{};   // see Reflect
};

Vector2 ReflectAbout(Vector2 axis, Vector2 velocity) {
    const float squaredLength = Dot(axis, axis);
    return squaredLength > 0 ? axis * (2 * Dot(velocity, axis) / squaredLength) - velocity : -velocity;
}

// The walls of the map.
class RoomWalls {
  public:
    RoomWalls(const Agent& agent, int32_t metaRoom)
        : size{agent.coreWidth, agent.coreHeight}, permeability(agent.permeability), metaRoom(metaRoom) {}

    bool Stop(Vector2 place, Vector2 motion, Obstacle& obstacle) {
        if (!map.SweepBox(place, size.x, size.y, motion, permeability, metaRoom, contact)) return false;
        obstacle.move = contact.displacement;
        obstacle.squaredDistance = contact.squaredDistance;
        obstacle.isCorner = contact.isCorner;
        obstacle.isBelow = contact.isCorner && contact.corner.y > place.y + size.y / 2;
        return true;
    }
    // The body arrives with the velocity.
    void Reflect(Vector2 velocity, Vector2 motion, Obstacle& obstacle) {
        const Door* wall = contact.door;
        CornerBounce bounce;
        if (contact.isCorner) {
            const bool isSlow = std::abs(velocity.x) < 0.01f && std::abs(velocity.y) < 0.01f;
            map.BounceAtCorner(contact.corner, isSlow ? motion : velocity, contact.isInterior ? &contact.edge : nullptr,
                               permeability, metaRoom, bounce);
            wall = &bounce.door;
        }
        obstacle.surface = wall->direction;
        obstacle.thrownBack = contact.isCorner ? bounce.motion : ReflectAbout(obstacle.surface, velocity);
        if (wall->orientation == Door::Horizontal) {
            const bool isAbove = motion.y * wall->direction.x - motion.x * wall->direction.y < 0;
            obstacle.side = isAbove ? CeilingSide : FloorSide;
        } else {
            obstacle.side = motion.x >= 0 ? RightSide : LeftSide;
        }
    }

  private:
    Map& map = theWorld->GetMap();
    Vector2 size;
    int32_t permeability;
    int32_t metaRoom;
    SweepContact contact;
};

// Those of a vehicle's cabin. Nothing gets through them.
class CabinWalls {
  public:
    CabinWalls(const Agent& agent, const FloatRect& cabin) : size{agent.coreWidth, agent.coreHeight}, cabin(cabin) {}

    bool Stop(Vector2 place, Vector2 motion, Obstacle& obstacle) {
        RectContact contact;
        if (!SweepBoxInsideRect(place, size.x, size.y, motion, cabin, contact)) return false;
        obstacle = {contact.displacement, contact.squaredDistance, contact.sideDirection, contact.side, false, {}};
        return true;
    }
    void Reflect(Vector2 velocity, Vector2, Obstacle& obstacle) {
        obstacle.thrownBack = ReflectAbout(obstacle.surface, velocity);
    }

  private:
    Vector2 size;
    FloatRect cabin;
};

// The flight of one tick.
class Flight {
  public:
    Flight(const Agent& agent, float restSpeed)
        : place(agent.corePosition),
          velocity(agent.velocity),
          restSpeed(restSpeed),
          wasOnFloor(agent.onFloor),
          hasWeight(agent.TestAttributes(Agent::SufferPhysics) != 0),
          gravity(hasWeight ? agent.gravity : 0),
          airFactor(hasWeight ? agent.aerodynamicFactor : 1),
          friction(agent.frictionFactor),
          elasticity(agent.elasticityFactor) {}

    template <typename Walls>
    void Run(Walls walls);

    Vector2 place;  // of the core
    Vector2 velocity;
    bool isAtRest = false;
    bool isOnFloor = false;
    // The last collision, if there was one.
    bool hasCollided = false;
    RoomSide side = LeftSide;
    Vector2 impact;

  private:
    Vector2 GetArrivalVelocity(const Obstacle& obstacle, Vector2 motion, Vector2 acceleration) const;
    float GetTimeUsed(const Obstacle& obstacle, Vector2 arrival, Vector2 acceleration) const;
    // Would it be back on the floor within the tick? Such bounces get smaller without end, and nobody sees them.
    bool IsTooWeakToRise(const Obstacle& obstacle, Vector2 arrival, float timeLeft) const;
    // Both answer whether the body stops.
    bool Bounce(const Obstacle& obstacle, Vector2 arrival);
    bool Lie(const Obstacle& obstacle, Vector2 arrival);

    float restSpeed;  // slower bodies stay where they lie
    bool wasOnFloor;  // in the last tick
    bool hasWeight;
    float gravity;
    float airFactor;
    float friction;
    float elasticity;
    bool isSliding = false;
    Vector2 slope;  // the pull along the surface on which it slides
};

}  // namespace

Vector2 Flight::GetArrivalVelocity(const Obstacle& obstacle, Vector2 motion, Vector2 acceleration) const {
    if (obstacle.squaredDistance < TouchingDistance) return velocity;
    const auto arrive = [](float start, float pull, float way, float direction) {
        if (pull == 0) return start;
        return std::copysign(std::sqrt(std::max(start * start + 2 * pull * way, 0.0f)), direction);
    };
    return {arrive(velocity.x, acceleration.x, obstacle.move.x, motion.x),
            arrive(velocity.y, acceleration.y, obstacle.move.y, motion.y)};
}

float Flight::GetTimeUsed(const Obstacle& obstacle, Vector2 arrival, Vector2 acceleration) const {
    if (obstacle.squaredDistance < TouchingDistance) return 0;
    if (acceleration.x != 0) return (arrival.x - velocity.x) / acceleration.x;
    if (acceleration.y != 0) return (arrival.y - velocity.y) / acceleration.y;
    if (velocity.x != 0) return obstacle.move.x / velocity.x;
    return velocity.y != 0 ? obstacle.move.y / velocity.y : 0;
}

bool Flight::Bounce(const Obstacle& obstacle, Vector2 arrival) {
    isSliding = false;
    // What goes along the wall is kept, but for corners: there is no wall to go along.
    velocity = obstacle.isCorner ? obstacle.thrownBack * elasticity
                                 : obstacle.thrownBack * ((1 + elasticity) / 2) + arrival * ((1 - elasticity) / 2);
    if (elasticity != 0) return false;
    velocity = velocity * friction;
    return std::abs(velocity.x) < 0.5f && std::abs(velocity.y) < 0.5f;
}

static Vector2 GetUnitVector(Vector2 vector) {
    const float length = std::sqrt(Dot(vector, vector));
    return length > 0 ? vector * (1 / length) : Vector2();
}

bool Flight::IsTooWeakToRise(const Obstacle& obstacle, Vector2 arrival, float timeLeft) const {
    if (obstacle.side != FloorSide || elasticity == 0) return false;
    const Vector2 along = GetUnitVector(obstacle.surface);
    const float speed = std::abs(arrival.x * along.y - arrival.y * along.x) * elasticity;
    return 2 * speed < std::abs(along.x) * gravity * timeLeft;
}

bool Flight::Lie(const Obstacle& obstacle, Vector2 arrival) {
    const Vector2 along = GetUnitVector(obstacle.surface);
    isSliding = true;
    slope = along * (along.y * gravity);
    velocity = along * (Dot(arrival, along) * friction);
    isAtRest = std::abs(velocity.x) < restSpeed && std::abs(velocity.y) < restSpeed &&
               std::sqrt(Dot(slope, slope)) <= gravity * (1 - friction);
    return isAtRest;
}

template <typename Walls>
void Flight::Run(Walls walls) {
    constexpr int32_t mostSteps = 10;
    float timeUsed = 0;
    bool isSupported = false;
    for (int32_t step = 0; step < mostSteps; ++step) {
        const float timeLeft = 1 - timeUsed;
        if (!(timeLeft > 0)) return;
        const Vector2 acceleration = isSliding ? slope : Vector2{0, gravity};
        const Vector2 end =
            isSliding ? velocity + slope * timeLeft : Vector2{velocity.x, velocity.y + gravity * timeLeft} * airFactor;
        const Vector2 motion = isSliding ? (velocity + slope * 0.5f) * timeLeft : (velocity + end) * (timeLeft / 2);

        Obstacle obstacle;
        if (motion == Vector2() || !walls.Stop(place, motion, obstacle)) {
            place = place + motion;
            velocity = end;
            return;
        }
        place = place + obstacle.move;
        const Vector2 arrival = GetArrivalVelocity(obstacle, motion, acceleration);
        timeUsed += GetTimeUsed(obstacle, arrival, acceleration);
        walls.Reflect(arrival, motion, obstacle);

        const bool isTouching = obstacle.squaredDistance < TouchingDistance;
        const bool isSupport = obstacle.isCorner ? obstacle.isBelow : obstacle.side == FloorSide;
        isSupported = isSupported || isSupport;
        const bool isLanding = obstacle.side == FloorSide && !wasOnFloor && !isOnFloor;
        if (obstacle.side == FloorSide) isOnFloor = true;
        if (!hasWeight || !isTouching || obstacle.side != FloorSide || isLanding) {
            hasCollided = true;
            side = obstacle.side;
            impact = arrival;
        }
        bool hasStopped = false;
        if (!hasWeight)
            velocity = obstacle.thrownBack;
        else if (isSupport && (isTouching || IsTooWeakToRise(obstacle, arrival, 1 - timeUsed)))
            hasStopped = Lie(obstacle, arrival);
        else
            hasStopped = Bounce(obstacle, arrival);
        if (hasStopped) {
            velocity = {};
            return;
        }
    }
    // Caught between walls. From a crevice in the ceiling it falls again.
    velocity = {};
    isAtRest = isSupported;
}

// The metaroom is the one in which the flight began: the agent may have left it across the seam.
static void Land(Agent& agent, const Flight& flight, int32_t metaRoom) {
    agent.velocity = flight.velocity;
    if (flight.place != agent.corePosition) agent.MoveCoreTo(flight.place);
    agent.ShiftIntoWrapRange(metaRoom);
    agent.onFloor = flight.isOnFloor;
    if (flight.isAtRest) agent.resting = true;
    if (!flight.hasCollided) return;
    agent.lastWall = flight.side;
    agent.ExecuteScriptForEventFromAgent(ScriptEvent::Collision, agent.GetSelfHandle(), ZELKVar(flight.impact.x),
                                         ZELKVar(flight.impact.y));
}

void Agent::MoveFree() {
    if (resting) return;
    const float fall = TestAttributes(SufferPhysics) ? gravity : 0;
    if (velocity == Vector2() && fall == 0 && theWorld->GetMap().GetWrappingMetaRoomCount() == 0) {
        onFloor = false;
        return;
    }
    const int32_t metaRoom = GetMetaRoom();
    Flight flight(*this, 1);
    if (TestAttributes(SufferCollisions) && permeability > 0) {
        flight.Run(RoomWalls(*this, metaRoom));
    } else {
        flight.place = flight.place + velocity + Vector2{0, fall / 2};
        flight.velocity.y += fall;
    }
    Land(*this, flight, metaRoom);
}

void Agent::MoveInCabin() {
    if (resting) return;
    const Agent& vehicle = carrier.AsVehicle<Agent>();
    Flight flight(*this, 0.5f);
    flight.Run(CabinWalls(*this, vehicle.GetCabin()));
    Land(*this, flight, -1);
}

void Agent::MoveFloating() {
    floatOffset = floatOffset + velocity;
    UpdateFloatingPosition();
}
