/*
 * Places creatures, makes them walk, turn and reach, and manages the hand they give the pointer.
 * MVFT and TMVF share FindDestination, so a test and a move with the same operands aim at the same
 * place. Commands for the body go through GetTargetSkeleton and do nothing for a creature without
 * one. APPR and TOUC take several runs: they block the machine while the movement goes on and
 * unblock it when that is over.
 */
#include "agents/kinds/PointerAgent.h"
#include "agents/manager/AgentManager.h"
#include "common/Random.h"
#include "creature/faculties/MotorFaculty.h"
#include "script/commands/creature/Skeleton.h"
#include "world/map/Map.h"
#include "world/World.h"

// Where a creature stands and goes, what it reaches, and its hand in that of the pointer.
namespace {

// --- Placing ---

const MetaRoom* FindMetaRoom(Vector2 point) {
    // The map fills this in when it finds a metaroom; it is read only then.
    int32_t id = -1;
    const Map& map = GetWorld().GetMap();
    return map.FindMetaRoomAtPoint(point.x, point.y, id) ? map.GetMetaRoom(id) : nullptr;
}

// Where the foot is put, and the metaroom that it is put into; null for the one where the creature is.
struct Destination {
    Vector2 place;
    const MetaRoom* metaRoom;
};
// Tries three cases in order: a passenger's place is wrapped by its vehicle, a place inside a
// metaroom stays as it is, and a place outside is folded if the creature's own metaroom wraps. If
// that one runs from x 0 to 1000, a place at 1010 comes out as 10.
Destination FindDestination(const Creature& creature, Vector2 place) {
    // Passengers stay beside their vehicle, though that may stand at the seam.
    if (creature.GetMovementStatus() == Agent::InVehicle)
        return {Vector2(creature.GetCarrier().AsAgent().WrapPointToAgent(place)), nullptr};
    if (const MetaRoom* const metaRoom = FindMetaRoom(place)) return {place, metaRoom};
    // Beside a metaroom that wraps, the creature's own one goes on.
    const MetaRoom* const current = FindMetaRoom(creature.GetCentreInWorld());
    // With nothing to fold into, the place goes back unchanged, and TestDownFoot has to judge it.
    if (!current || !current->wraps) return {place, nullptr};
    return {{current->FoldX(place.x), place.y}, current};
}

void Command_MVFT(ZELKMachine& machine) {
    const Vector2 wanted = FetchVector(machine);
    const auto creature = GetTargetCreature(machine);
    // Worked out before the move, because it depends on where the creature is now.
    const auto [place, metaRoom] = FindDestination(*creature, wanted);
    // Under direct control the command gives way without an error, even for a place that would
    // fail the test.
    if (const SkeletalCreature* const body = GetTargetSkeleton(machine); body && body->IsUnderDirectControl()) return;
    // Tested before anything is changed, so a failed MVFT leaves the creature where it was. The
    // error names the place after wrapping or folding, which can differ from the operands.
    if (!creature->TestDownFoot(place, false)) {
        const bool isInVehicle = creature->GetMovementStatus() == Agent::InVehicle;
        ThrowRunError(isInVehicle ? RunError::OutsideCabin : RunError::NoRoomThere, place.x, place.y);
    }
    creature->MoveDownFoot(place);
    if (metaRoom) creature->ShiftIntoWrapRange(metaRoom->id);
    // Or it would be back where it floated a tick later.
    if (creature->GetMovementStatus() == Agent::Floating) creature->SetFloatingPlace(creature->position);
    // Reached only after a successful move; an error or direct control leaves the mark as it was.
    creature->unplaced = false;
}
int32_t IntegerRV_TMVF(ZELKMachine& machine) {
    const Vector2 wanted = FetchVector(machine);
    const auto creature = GetTargetCreature(machine);
    // Only the place counts here. Direct control is not looked at, so TMVF can say yes where MVFT
    // would do nothing.
    return creature->TestDownFoot(FindDestination(*creature, wanted).place, true);
}

// --- Walking ---

void Command_WALK(ZELKMachine& machine) {
    if (SkeletalCreature* const body = GetTargetSkeleton(machine)) body->ChooseGait();
}

void Command_GAIT(ZELKMachine& machine) {
    const int32_t gait = machine.FetchInteger();
    // Checked before the skeleton is looked for, so a wrong number is an error for creatures
    // without one too.
    if (gait < 0 || gait >= SkeletalCreature::GaitCount) ThrowRunError(RunError::NoGait);
    if (SkeletalCreature* const body = GetTargetSkeleton(machine)) body->PlayGait(gait);
}

void Command_DIRN(ZELKMachine& machine) {
    const int32_t direction = machine.FetchInteger();
    // The cast below relies on this: the directions must lie without gaps between North and West.
    if (direction < int32_t(Facing::North) || direction > int32_t(Facing::West)) ThrowRunError(RunError::NoDirection);
    if (SkeletalCreature* const body = GetTargetSkeleton(machine)) body->SetFacing(Facing(direction));
}
int32_t IntegerRV_DIRN(ZELKMachine& machine) {
    const SkeletalCreature* const body = GetTargetSkeleton(machine);
    // 0 is also the answer for a creature without a skeleton.
    return body ? int32_t(body->GetFacing()) : 0;
}

// --- To IT ---

void Command_APPR(ZELKMachine& machine) {
    const auto creature = GetTargetCreature(machine);
    // Approach is asked anew on each run. As long as it returns true the machine stays blocked,
    // and the first false lets the script go on.
    if (!creature->Approach(true))
        machine.Unblock();
    else if (!machine.IsBlocking())
        machine.Block();
}

// Only creatures with arms have to stretch them.
void Command_TOUC(ZELKMachine& machine) {
    const auto creature = GetTargetCreature(machine);
    SkeletalCreature* const body = GetTargetSkeleton(machine);
    bool isOver = !body;
    // Not yet blocking means the first run: only then is the reach started. Later runs just look
    // whether the pose is reached.
    if (!machine.IsBlocking()) {
        machine.Block();
        // The order of the operands matters: without a body isOver is already true, and the null
        // pointer is not followed. The test below relies on the same.
        isOver = isOver || body->ReachForIt(false) != 0;
    }
    if (isOver || body->IsPoseReached()) machine.Unblock();
}

int32_t IntegerRV_BYIT(ZELKMachine& machine) {
    return GetTargetCreature(machine)->IsTouchingIt();
}

// --- The pointer's hand ---

AgentHandle AgentRV_HHLD(ZELKMachine&) {
    const PointerAgent& pointer = GetAgentManager().GetPointer().AsPointerAgent();
    // Both are needed: the pointer must be holding hands, and the holder must still exist.
    // Otherwise the script gets an empty handle.
    return pointer.holdsHands && pointer.handHolder.IsValid() ? pointer.handHolder : AgentHandle();
}

void Command_NOHH(ZELKMachine& machine) {
    // No target at all is accepted quietly. One that exists still has to pass GetTargetCreature.
    if (!machine.targ.IsValid()) return;
    const auto creature = GetTargetCreature(machine);
    SkeletalCreature* const body = GetTargetSkeleton(machine);
    if (body && body->IsUnderDirectControl()) body->StopDirectControl(machine.ownr, ZELKVar(0), ZELKVar(0));
}

// --- What it has no choice about ---

void Command_DONE(ZELKMachine& machine) {
    // -1 means no action, since the numbers of involuntary actions start at 0.
    GetTargetCreature(machine)->GetMotorFaculty().involuntaryAction = -1;
}

void Command_LTCY(ZELKMachine& machine) {
    const int32_t action = machine.FetchInteger();
    const int32_t shortest = machine.FetchInteger();
    const int32_t longest = machine.FetchInteger();
    if (action < 0 || action >= MotorFaculty::InvoluntaryCount) ThrowRunError(RunError::NoInvoluntaryAction);
    const auto creature = GetTargetCreature(machine);
    // Drawn once, now, and kept until it is set again. The latency is stored in a byte, so bounds
    // from 0 to 255 arrive unchanged.
    creature->GetMotorFaculty().involuntary[size_t(action)].latency = uint8_t(RandomInteger(shortest, longest));
}

const RegisterHandlers registration = {
    {"MVFT", Command_MVFT},   {"TMVF", IntegerRV_TMVF}, {"WALK", Command_WALK}, {"GAIT", Command_GAIT},
    {"DIRN", Command_DIRN},   {"DIRN", IntegerRV_DIRN}, {"APPR", Command_APPR}, {"TOUC", Command_TOUC},
    {"BYIT", IntegerRV_BYIT}, {"HHLD", AgentRV_HHLD},   {"NOHH", Command_NOHH}, {"DONE", Command_DONE},
    {"LTCY", Command_LTCY},
};

}  // namespace
