#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "agents/manager/AgentSpatialIndex.h"
#include "agents/ScriptEvents.h"
#include "common/Numbers.h"
#include "display/entity/EntityImage.h"
#include "script/scriptorium/Scriptorium.h"
#include "world/map/Map.h"
#include "world/World.h"

void Agent::AdvanceRotation() {
    motion.Advance();
    velocity = motion.GetWorldVelocity();
    ShowFacing();
}

void Agent::ShowFacing() {
    const int32_t pose = WrappingMultiply(motion.GetRotationIndex(), motion.spritesPerRotation);
    EntityImage* const main = FindImage(0);
    if (main) main->TurnAnimation(uint32_t(pose));
    if (!main || main->IsAnimationOver()) ShowPose(pose, 0);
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

void Agent::SetInMotion(Vector2 newVelocity) {
    velocity = newVelocity;
    if (TestAttributes(Rotatable | Presence)) motion.SetWorldVelocity(velocity);
}

// Most of a crowd is not even as high or as low. To look closer takes longer.
static bool MayTouch(const Agent& one, const Agent& other) {
    if (one.drawingLayer != 0 || other.drawingLayer != 0) return true;
    const float height = one.motion.presenceCentre.y - other.motion.presenceCentre.y;
    const float radius = one.motion.presenceRadius + other.motion.presenceRadius;
    return height * height < radius * radius;
}

// How far apart the centres of two circles are that touch, in the pixels of this agent.
float Agent::GetReachTo(const Agent& other) const {
    const float scale = GetScaleInView(other.GetSeenLayer()) / GetScaleInView(GetSeenLayer());
    return motion.presenceRadius + other.motion.presenceRadius * scale;
}

// From the other one to this one, when the two circles touch.
std::optional<Vector2> Agent::FindOverlap(Agent& other) const {
    // The circles alone: scripts may have set speeds that count from the next turn on.
    PlaceCircle(other);
    const Vector2 distance = -GetWayTo(other, motion.presenceCentre, other.motion.presenceCentre);
    const float reach = GetReachTo(other);
    return Dot(distance, distance) < reach * reach ? std::optional(distance) : std::nullopt;
}

void Agent::CollideWithPresences(Vector2 start) {
    // One that the air stops at once does not bump into others, but they may bump into it.
    if (aerodynamicFactor == 0) return;
    std::vector<Agent*> nearby, touching;
    GetAgentManager().FindPresencesNear(*this, nearby);
    // The newest first. Hardly any of those nearby touches: only these are put in order.
    const auto findTouching = [&](uint64_t before) {
        touching.clear();
        for (Agent* const other : nearby) {
            if (AgentSpatialIndex::GetSerial(*other) >= before || other->garbage) continue;
            PlaceCircle(*other);
            if (MayTouch(*this, *other) && FindOverlap(*other)) touching.push_back(other);
        }
        std::ranges::sort(touching, std::greater(),
                          [](const Agent* other) { return AgentSpatialIndex::GetSerial(*other); });
    };
    findTouching(std::numeric_limits<uint64_t>::max());
    if (touching.empty()) return;

    // A script may end any of them, or move it into the way.
    std::vector<AgentHandle> held;
    const bool runsScripts = theWorld->GetScriptorium().FindScript(
                                 Classifier(GetFamily(), GetGenus(), GetSpecies(), ScriptEvent::Impact)) != nullptr;
    if (runsScripts)
        for (Agent* const other : nearby) held.push_back(other->GetSelfHandle());
    Vector2 way = position - start;
    way.x = theWorld->GetMap().WrappedDeltaX(GetMetaRoom(), start.x, position.x);
    for (size_t place = 0; place < touching.size(); ++place) {
        if (garbage || !TestAttributes(Presence)) return;
        Agent& other = *touching[place];
        const uint64_t serial = AgentSpatialIndex::GetSerial(other);
        if (place > 0 && touching[place - 1] == &other) continue;
        const Vector2 before = position;
        CollideWith(other, way);
        if (!runsScripts && position == before) continue;
        findTouching(serial);
        place = size_t(-1);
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
    const std::optional<Vector2> overlap = FindOverlap(other);
    if (!overlap) return;
    // Back to the first contact.
    Vector2 distance = *overlap;
    const Vector2 retreat = way * (FindFirstContact(distance, way, GetReachTo(other)) - 1);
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
    // Whoever is taken along stays with its bearer.
    if (movementStatus == Autonomous) ShiftIntoWrapRange(GetMetaRoom());
    PlaceCircle(*this);
    // There may be more impacts than machines, and their scripts may want to call others.
    constexpr size_t keptForCalls = 3;
    if (machineStack.size() + keptForCalls >= MostMachines) return;
    CallScript(ScriptEvent::Impact, ZELKVar(other.GetSelfHandle()), ZELKVar());
    ReturnFinishedMachine();
}
