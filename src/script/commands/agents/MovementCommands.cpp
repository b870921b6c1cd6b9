/*
 * Puts agents at places, moves them by distances, and sets the forces and limits that act on them
 * afterwards. A place goes through FindDestination, which settles the metaroom and folds the place
 * into one that wraps, and then to Place, which tests it and moves the agent. MVBY folds its
 * distance in the same manner. TMVT and TMVB ask about such moves without making them. A refused
 * move ends in a run error, raised before the agent is moved.
 */
#include <algorithm>
#include <utility>

#include "agents/Agent.h"
#include "creature/Creature.h"
#include "display/cameras/MainCamera.h"
#include "script/commands/Handlers.h"
#include "world/map/Map.h"
#include "world/World.h"

// Placing agents, and what moves and stops them.
namespace {

// --- To a place ---

// -1 for none.
int32_t FindMetaRoom(Vector2 point) {
    // The lookup fills this in, and it counts only when the lookup succeeds.
    int32_t id = -1;
    return GetWorld().GetMap().FindMetaRoomAtPoint(point.x, point.y, id) ? id : -1;
}

// What brings the point into the metaroom, if that wraps.
float GetWrapShift(int32_t metaRoomId, Vector2 point) {
    // Gives 0 for a metaroom that is missing or does not wrap, so callers add the result without
    // asking. If FoldX brings an x of 1010 to 10, the shift is -1000.
    const MetaRoom* const metaRoom = GetWorld().GetMap().GetMetaRoom(metaRoomId);
    return metaRoom && metaRoom->wraps ? metaRoom->FoldX(point.x) - point.x : 0;
}

// Picks the error by how the agent is held: a passenger was sent out of its cabin, any other agent
// found no room. Does not return.
[[noreturn]] void RefuseMove(const Agent& agent, Vector2 place) {
    const bool isInVehicle = agent.GetMovementStatus() == Agent::InVehicle;
    ThrowRunError(isInVehicle ? RunError::OutsideCabin : RunError::NoRoomThere, place.x, place.y);
}

// The metaroom is that of the place.
void Place(Agent& agent, Vector2 place, int32_t metaRoomId, bool isInWorld) {
    // Floating agents take this branch, where no room is tested and the metaroom is not used.
    if (agent.GetMovementStatus() == Agent::Floating) {
        const bool floatsWithCamera = isInWorld && agent.GetPlane(0) >= 0;
        // Stores the new setting and compares it with the old one in one step, so the drawing
        // layer is refreshed only on a change. MVTO passes true for isInWorld and FLTO false; a
        // negative plane rules the setting out in both cases.
        if (std::exchange(agent.floatsWithCamera, floatsWithCamera) != floatsWithCamera) agent.RefreshDrawingLayer();
        agent.SetFloatingPlace(place);
        agent.UpdateFloatingPosition();
    } else {
        // Refused before any test of the place, since such creatures are not put down by these
        // words.
        if (agent.kindFlags & SkeletalCreatureKind) ThrowRunError(RunError::MovedByFoot);
        // Tested first, so that a refusal leaves the agent where it was.
        if (!agent.TestPosition(place, false)) RefuseMove(agent, place);
        agent.MoveTo(place);
        agent.ShiftIntoWrapRange(metaRoomId);
    }
    // Reached by both branches but not after a refusal. PERM reads this mark and does not test
    // agents that still have it.
    agent.unplaced = false;
}

int32_t FindMetaRoomFor(const Agent& agent, Vector2 place) {
    // Looks first where the centre would be, and at the place itself only if that finds nothing.
    // With a corner sent to x 100 and a centre 20 further right, x 120 is tried before 100.
    const int32_t metaRoomId = FindMetaRoom(place + (agent.GetCentre() - agent.GetPosition()));
    return metaRoomId >= 0 ? metaRoomId : FindMetaRoom(place);
}

// Where an agent is put that is sent to the place. In a metaroom that wraps, places beside it stand for others inside.
struct Destination {
    // The corner of the agent, not its centre, already folded where that applies.
    Vector2 place;
    // -1 for agents that float or ride in a vehicle, and where no metaroom was found.
    int32_t metaRoomId;
};
Destination FindDestination(const Agent& agent, Vector2 place) {
    // Scripts name the corner, but the centre decides on which side of a seam the agent is. This
    // leads from one to the other.
    const Vector2 toCentre = agent.GetCentre() - agent.GetPosition();
    if (agent.GetMovementStatus() == Agent::Floating) return {place, -1};
    // Passengers stay beside their vehicle, though that may stand at the seam.
    if (agent.GetMovementStatus() == Agent::InVehicle)
        return {Vector2(agent.GetCarrier().AsAgent().WrapPointToAgent(place + toCentre)) - toCentre, -1};
    int32_t metaRoomId = FindMetaRoomFor(agent, place);
    // Beside a metaroom that wraps, the agent's own one goes on.
    if (metaRoomId < 0) {
        // Asks where the agent is now, before it moves. A metaroom that does not wrap is not
        // taken, and the place then stays unfolded.
        const int32_t current = FindMetaRoom(agent.GetCentreInWorld());
        if (current >= 0 && GetWorld().GetMap().GetMetaRoom(current)->wraps) metaRoomId = current;
    }
    // The centre settles the shift and the corner receives it. In a metaroom from 0 to 1000, a
    // corner sent to 990 with the centre 20 further on has its centre at 1010, which folds to 10.
    // The shift of -1000 then puts the corner at -10.
    place.x += GetWrapShift(metaRoomId, place + toCentre);
    return {place, metaRoomId};
}

void Command_MVTO(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const auto [place, metaRoomId] = FindDestination(*target, FetchVector(machine));
    Place(*target, place, metaRoomId, true);
}

void Command_FLTO(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const Vector2 offset = FetchVector(machine);
    const Agent* const anchor = target->floatTarget.Get();
    const bool floats = target->GetMovementStatus() == Agent::Floating;
    // Without an anchor, the offset counts from the world place of the screen's upper left corner.
    Vector2 corner = GetMainCamera().ScreenToWorldF({});
    // A floating agent takes the anchor's position as stored, while one in the world needs it
    // mapped to the world first.
    if (anchor) corner = floats ? anchor->position : anchor->MapToWorld(anchor->GetPosition());
    const auto [place, metaRoomId] = FindDestination(*target, corner + offset);
    Place(*target, place, metaRoomId, false);
    // The offset is remembered only for floating agents; others have been put down once and are
    // done.
    if (!floats) return;
    target->floatOffset = offset;
    // Place has already done this once, but the offset has changed since.
    target->UpdateFloatingPosition();
}

// The metaroom round which a move may lead; -1 for one on the screen or that is taken along.
int32_t FindMetaRoomOfMove(const Agent& agent) {
    const Agent::MovementStatus status = agent.GetMovementStatus();
    const bool isFree = status == Agent::Autonomous || status == Agent::MouseDriven;
    return isFree ? FindMetaRoom(agent.GetCentreInWorld()) : -1;
}

void Command_MVBY(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    Vector2 delta = FetchVector(machine);
    // Found before the move and used again after it, so the test, the move and the final shift
    // agree on one metaroom.
    const int32_t metaRoomId = FindMetaRoomOfMove(*target);
    // The shift goes into the distance. With the centre at 990 in a metaroom from 0 to 1000, a
    // move by 20 leads to 1010, which folds to 10, so the distance becomes -980.
    delta.x += GetWrapShift(metaRoomId, target->GetCentreInWorld() + delta);
    if (!target->TestMoveBy(delta, false)) RefuseMove(*target, target->position + delta);
    target->MoveRelative(delta);
    target->ShiftIntoWrapRange(metaRoomId);
}

void Command_MVSF(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const Vector2 place = FetchVector(machine);
    // Agents that float, are carried or ride in a vehicle are refused; just the autonomous ones
    // may be sent to a safe place.
    if (target->GetMovementStatus() != Agent::Autonomous) ThrowRunError(RunError::NotFree);
    // The search begins at the folded place, but the error names the one the script gave.
    if (!target->MoveToSafePlace(FindDestination(*target, place).place))
        ThrowRunError(RunError::NoSafePlace, place.x, place.y);
    target->unplaced = false;
}

int32_t IntegerRV_MOVS(ZELKMachine& machine) {
    // Scripts see the bare numbers of the enumeration, so changing their order would change what
    // scripts read.
    return GetTarget(machine)->GetMovementStatus();
}
float FloatRV_FLTX(ZELKMachine& machine) {
    return GetTarget(machine)->floatOffset.x;
}
float FloatRV_FLTY(ZELKMachine& machine) {
    return GetTarget(machine)->floatOffset.y;
}

// --- Would it be allowed? Agents that pass through walls are tested as well ---

int32_t IntegerRV_TMVT(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    // Raises the same error as Place instead of answering 0.
    if (target.GetHandle().IsSkeletalCreature()) ThrowRunError(RunError::MovedByFoot);
    // Place passes false where this passes true, so the answer can be no for an agent that MVTO
    // would still put there.
    return target->TestPosition(FindDestination(*target, FetchVector(machine)).place, true);
}
int32_t IntegerRV_TMVB(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    Vector2 delta = FetchVector(machine);
    // Folds the distance exactly as MVBY does, so that both speak of the same move.
    delta.x += GetWrapShift(FindMetaRoomOfMove(*target), target->GetCentreInWorld() + delta);
    return target->TestMoveBy(delta, true);
}

// --- Velocity ---

void Command_VELO(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->velocity = FetchVector(machine);
    // An agent at rest has to be roused for the new velocity to take effect.
    target->resting = false;
}
// Hands out the variable itself, so a script can write to it as well as read it, without going
// through VELO.
ZELKVar& Variable_VELX(ZELKMachine& machine) {
    return GetTarget(machine)->velocityX;
}
ZELKVar& Variable_VELY(ZELKMachine& machine) {
    return GetTarget(machine)->velocityY;
}
float FloatRV_FVLX(ZELKMachine& machine) {
    return GetTarget(machine)->velocity.x;
}
float FloatRV_FVLY(ZELKMachine& machine) {
    return GetTarget(machine)->velocity.y;
}
int32_t IntegerRV_FALL(ZELKMachine& machine) {
    return !GetTarget(machine)->IsResting();
}

// --- Walls and the air ---

// The new number stays, also when the agent may not be where it is with it.
void Command_PERM(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const int32_t permeability = machine.FetchInteger();
    // Stored within 1 to 100, so 0 becomes 1 and 250 becomes 100. It has to be set before the test
    // below, which is meant to use it.
    target->permeability = std::clamp(permeability, 1, 100);
    // Agents that do not collide, or have not been put anywhere yet, have no position worth
    // testing.
    const bool isTested = target->TestAttributes(Agent::SufferCollisions) && !target->unplaced;
    // The error names the number the script gave, before it was limited.
    if (isTested && !target->TestCurrentPosition(true)) ThrowRunError(RunError::NotPermeable, permeability);
}
int32_t IntegerRV_PERM(ZELKMachine& machine) {
    return GetTarget(machine)->permeability;
}
void Command_ELAS(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->SetElasticity(machine.FetchInteger());
}
int32_t IntegerRV_ELAS(ZELKMachine& machine) {
    return GetTarget(machine)->elasticity;
}
void Command_FRIC(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->SetFriction(machine.FetchInteger());
}
int32_t IntegerRV_FRIC(ZELKMachine& machine) {
    return GetTarget(machine)->friction;
}
void Command_AERO(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->SetAerodynamics(machine.FetchInteger());
}
int32_t IntegerRV_AERO(ZELKMachine& machine) {
    return GetTarget(machine)->aerodynamics;
}
void Command_ACCG(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->gravity = machine.FetchFloat();
    // Gravity rouses a resting agent only if it is not 0 and the agent suffers physics; setting it
    // to 0 leaves the resting state alone.
    if (target->gravity != 0 && target->TestAttributes(Agent::SufferPhysics)) target->resting = false;
}
float FloatRV_ACCG(ZELKMachine& machine) {
    return GetTarget(machine)->gravity;
}
int32_t IntegerRV_WALL(ZELKMachine& machine) {
    return GetTarget(machine)->lastWall;
}
float FloatRV_OBST(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    return target->GetObstacleDistance(machine.FetchInteger());
}

const RegisterHandlers registration = {
    {"MVTO", Command_MVTO},   {"FLTO", Command_FLTO},   {"MVBY", Command_MVBY},   {"MVSF", Command_MVSF},
    {"MOVS", IntegerRV_MOVS}, {"FLTX", FloatRV_FLTX},   {"FLTY", FloatRV_FLTY},   {"TMVT", IntegerRV_TMVT},
    {"TMVB", IntegerRV_TMVB}, {"VELO", Command_VELO},   {"VELX", Variable_VELX},  {"VELY", Variable_VELY},
    {"FVLX", FloatRV_FVLX},   {"FVLY", FloatRV_FVLY},   {"FALL", IntegerRV_FALL}, {"PERM", Command_PERM},
    {"PERM", IntegerRV_PERM}, {"ELAS", IntegerRV_ELAS}, {"FRIC", IntegerRV_FRIC}, {"AERO", IntegerRV_AERO},
    {"ACCG", FloatRV_ACCG},   {"WALL", IntegerRV_WALL}, {"OBST", FloatRV_OBST},   {"FRIC", Command_FRIC},
    {"ELAS", Command_ELAS},   {"AERO", Command_AERO},   {"ACCG", Command_ACCG},
};

}  // namespace
