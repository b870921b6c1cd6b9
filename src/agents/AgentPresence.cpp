#include <algorithm>
#include <cmath>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "agents/ScriptEvents.h"
#include "common/Numbers.h"
#include "world/map/Map.h"
#include "world/World.h"

void Agent::AdvanceRotation() {
    motion.Advance();
    velocity = motion.GetWorldVelocity();
    ShowFacing();
}

void Agent::ShowFacing() {
    ShowPose(WrappingMultiply(motion.GetRotationIndex(), motion.spritesPerRotation), 0);
}

// The circle stands on the lower edge of the agent.
static void PlaceCircle(Agent& agent) {
    MotionRecord& motion = agent.motion;
    motion.presenceRadius = std::min(agent.width, agent.height) / 2;
    motion.presenceCentre = {agent.position.x + agent.width / 2,
                             agent.position.y + agent.height - motion.presenceRadius};
}

void Agent::UpdatePresence() {
    PlaceCircle(*this);
    motion.SetWorldVelocity(velocity);
}

void Agent::CollideWithPresences(Vector2 start) {
    // One that the air stops at once does not bump into others, but they may bump into it.
    if (aerodynamicFactor == 0) return;
    Vector2 way = position - start;
    way.x = theWorld->GetMap().WrappedDeltaX(GetMetaRoom(), start.x, position.x);
    // The scripts of one collision may start others.
    std::vector<AgentHandle> nearby;
    GetAgentManager().FindPresencesNear(*this, nearby);
    for (const AgentHandle& other : nearby) {
        if (garbage || !TestAttributes(Presence)) return;
        if (Agent* const agent = other.Get(); agent && agent != this) CollideWith(*agent, way);
    }
}

// Where on its way a circle first touches one of the other size, from 0 to 1; both sizes count as one radius. The
// distance is that from the other one to the end of the way.
static float FindFirstContact(Vector2 distance, Vector2 way, float radius) {
    const Vector2 start = distance - way;
    const float a = Dot(way, way), b = Dot(start, way), c = Dot(start, start) - radius * radius;
    const float root = b * b - a * c;
    return a > 0 && root >= 0 ? std::clamp((-b - std::sqrt(root)) / a, 0.0f, 1.0f) : 1;
}

void Agent::CollideWith(Agent& other, Vector2 way) {
    // The circles alone: scripts may have set speeds that count from the next turn on.
    PlaceCircle(other);
    const Vector2 here = motion.presenceCentre, there = other.motion.presenceCentre;
    Vector2 distance = {-theWorld->GetMap().WrappedDeltaXBetweenPoints(GetCentre(), other.GetCentre(), here.x, there.x),
                        here.y - there.y};
    const float radius = motion.presenceRadius + other.motion.presenceRadius;
    if (!(Dot(distance, distance) < radius * radius)) return;

    // Back to the first contact.
    const Vector2 retreat = way * (FindFirstContact(distance, way, radius) - 1);
    distance = distance + retreat;
    const float length = std::sqrt(Dot(distance, distance));
    const Vector2 normal = length > 0 ? distance * (1 / length) : Vector2{0, -1};
    const float ownSpeed = Dot(velocity, normal), otherSpeed = Dot(other.velocity, normal);
    if (ownSpeed < otherSpeed) {
        // The less alike they are in the air, the less goes over from one to the other.
        const float kept = std::abs(other.aerodynamicFactor - aerodynamicFactor);
        const auto deflect = [normal](Agent& agent, float speed, float newSpeed) {
            const Vector2 tangential = agent.velocity - normal * speed;
            agent.velocity = normal * (newSpeed * agent.elasticityFactor) + tangential * agent.frictionFactor;
            agent.motion.SetWorldVelocity(agent.velocity);
            agent.resting = false;
        };
        deflect(*this, ownSpeed, otherSpeed * (1 - kept) - ownSpeed * kept);
        deflect(other, otherSpeed, ownSpeed * (1 - kept) - otherSpeed * kept);
        MoveTo(position + retreat);
    }
    ShiftIntoWrapRange(GetMetaRoom());
    PlaceCircle(*this);
    // There may be more impacts than machines, and their scripts may want to call others.
    constexpr size_t keptForCalls = 3;
    if (machineStack.size() + keptForCalls >= MostMachines) return;
    CallScript(ScriptEvent::Impact, ZELKVar(other.GetSelfHandle()), ZELKVar());
    ReturnFinishedMachine();
}
