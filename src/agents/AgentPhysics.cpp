#include <cmath>

#include "agents/Agent.h"
#include "agents/Impact.h"
#include "agents/ScriptEvents.h"
#include "world/map/Map.h"
#include "world/World.h"

// Falling, flying and bouncing. A tick is one long step, cut where the body meets a wall: there it is thrown back, or
// it lies on the floor and slides along it for the time that is left.

namespace {

// The flight of one tick.
class Flight {
  public:
    Flight(const Agent& agent, float restSpeed)
        : place(agent.corePosition),
          velocity(agent.velocity),
          size{agent.coreWidth, agent.coreHeight},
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
    Vector2 arrival;

  private:
    // Would it be back on the floor within the tick? Such bounces get smaller without end, and nobody sees them.
    bool IsTooWeakToRise(const Impact& impact, float timeLeft) const;
    // Both answer whether the body stops.
    bool Bounce(const Impact& impact);
    bool Lie(const Impact& impact);

    Vector2 size;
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

bool Flight::Bounce(const Impact& impact) {
    isSliding = false;
    // At corners there is no wall to go along.
    velocity = impact.isCorner ? impact.thrownBack * elasticity : impact.Bounce(elasticity);
    if (elasticity != 0) return false;
    velocity = velocity * friction;
    return std::abs(velocity.x) < 0.5f && std::abs(velocity.y) < 0.5f;
}

static Vector2 GetUnitVector(Vector2 vector) {
    const float length = std::sqrt(Dot(vector, vector));
    return length > 0 ? vector * (1 / length) : Vector2();
}

bool Flight::IsTooWeakToRise(const Impact& impact, float timeLeft) const {
    if (impact.side != FloorSide || elasticity == 0) return false;
    const Vector2 along = GetUnitVector(impact.surface);
    const float speed = std::abs(impact.arrival.x * along.y - impact.arrival.y * along.x) * elasticity;
    return 2 * speed < std::abs(along.x) * gravity * timeLeft;
}

bool Flight::Lie(const Impact& impact) {
    const Vector2 along = GetUnitVector(impact.surface);
    isSliding = true;
    slope = along * (along.y * gravity);
    velocity = along * (Dot(impact.arrival, along) * friction);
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

        if (motion == Vector2() || !walls.Stop(place, size, motion)) {
            place = place + motion;
            velocity = end;
            return;
        }
        const Impact impact = walls.Hit({velocity, acceleration, motion});
        const bool isOnCorner = impact.isCorner && impact.corner.y > place.y + size.y / 2;
        place = place + impact.move;
        timeUsed += impact.time;

        const bool isFloor = impact.side == FloorSide;
        const bool isSupport = impact.isCorner ? isOnCorner : isFloor;
        isSupported = isSupported || isSupport;
        const bool isLanding = isFloor && !wasOnFloor && !isOnFloor;
        if (isFloor) isOnFloor = true;
        if (!hasWeight || !impact.isTouching || !isFloor || isLanding) {
            hasCollided = true;
            side = impact.side;
            arrival = impact.arrival;
        }
        bool hasStopped = false;
        if (!hasWeight)
            velocity = impact.thrownBack;
        else if (isSupport && (impact.isTouching || IsTooWeakToRise(impact, 1 - timeUsed)))
            hasStopped = Lie(impact);
        else
            hasStopped = Bounce(impact);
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
    agent.ExecuteScriptForEventFromAgent(ScriptEvent::Collision, agent.GetSelfHandle(), ZELKVar(flight.arrival.x),
                                         ZELKVar(flight.arrival.y));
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
        flight.Run(RoomWalls(permeability, metaRoom));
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
    flight.Run(CabinWalls(vehicle.GetCabin()));
    Land(*this, flight, -1);
}

void Agent::MoveFloating() {
    floatOffset = floatOffset + velocity;
    UpdateFloatingPosition();
}
