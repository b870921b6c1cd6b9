/*
 * Lets the pointer lead a creature. HandleHoldHands locks the animation and makes the creature and
 * the pointer know of each other; WalkToMouse then moves it in short steps, and StopDirectControl
 * undoes both sides. The lock makes SetAnimation and ShowPose answer true without doing anything,
 * so scripts can't change the pose meanwhile. If the pointer no longer names this creature, the
 * next WalkToMouse ends the leading.
 */
#include <algorithm>
#include <cmath>

#include "agents/kinds/PointerAgent.h"
#include "agents/manager/AgentManager.h"
#include "agents/ScriptEvents.h"
#include "app/input/InputQueue.h"
#include "creature/body/SkeletalCreature.h"
#include "creature/faculties/LifeFaculty.h"
#include "display/cameras/MainCamera.h"
#include "world/map/Map.h"
#include "world/World.h"

// The user takes a creature by the hand, and it walks to where the mouse is.

namespace {

constexpr int32_t letGoMessage = 14;
constexpr float longestStep = 5;
constexpr float nearEnough = 30;

}  // namespace

void SkeletalCreature::HandleHoldHands(const Message& message) {
    LifeFaculty& life = GetLifeFaculty();
    if (!message.from.IsAgent() || animationLocked || !life.IsAwake() || movementStatus == InVehicle) return;
    directControl = animationLocked = true;
    life.SetLifeState(LifeFaculty::Zombie);
    clickAction = letGoMessage;
    PlayGait(0);

    // Letting go of the creature held before runs a script of that creature, which may end this
    // one. The copied handle still tells afterwards whether it lives.
    const AgentHandle self = selfHandle;
    PointerAgent& pointer = GetAgentManager().GetPointer().AsPointerAgent();
    // The former creature must be let go first: StopDirectControl clears the pointer's holder, and
    // would wipe out the new one if it came later.
    if (pointer.holdsHands && pointer.handHolder.IsSkeletalCreature())
        pointer.handHolder.AsSkeletalCreature().StopDirectControl(pointer.GetSelfHandle(), ZELKVar(), ZELKVar());
    if (!self.IsValid()) return;
    pointer.holdsHands = true;
    pointer.handHolder = self;
    pointer.ShowPose(1, 0);
    ExecuteScriptForEvent(ScriptEvent::StartHoldHands, message.from, message.param1, message.param2);
}

void SkeletalCreature::HandleStopHoldHands(const Message& message) {
    if (message.from.IsAgent()) StopDirectControl(message.from.GetAgent(), message.param1, message.param2);
}

bool SkeletalCreature::IsHeldByPointer() const {
    const AgentHandle& pointer = GetAgentManager().GetPointer();
    return pointer.IsPointerAgent() && pointer.AsPointerAgent().handHolder == selfHandle;
}

// Each state is put back if it is still the one that leading has set, so a click action changed in
// the meantime stays.
void SkeletalCreature::WalkByItself() {
    if (animationLocked) animationLocked = directControl = animationHeld = false;
    if (clickAction == letGoMessage) clickAction = 0;
    if (GetLifeFaculty().GetLifeState() == LifeFaculty::Zombie) GetLifeFaculty().SetLifeState(LifeFaculty::Awake);
}

void SkeletalCreature::StopBeingLed() {
    if (animationLocked) StopDirectControl(selfHandle, ZELKVar(), ZELKVar());
}

void SkeletalCreature::StopDirectControl(const AgentHandle& sender, const ZELKVar& first, const ZELKVar& second) {
    WalkByItself();
    if (const AgentHandle& handle = GetAgentManager().GetPointer(); handle.IsPointerAgent()) {
        PointerAgent& pointer = handle.AsPointerAgent();
        if (pointer.holdsHands) {
            pointer.holdsHands = false;
            pointer.handHolder.Clear();
            pointer.ShowPose(0, 0);
            // The mouse goes to where the hand is.
            pointer.MoveTo(pointer.position);
        }
    }
    // The script runs last, when creature and pointer are both free again, and it runs even if no
    // hand was held.
    ExecuteScriptForEvent(ScriptEvent::StopHoldHands, ZELKVar(sender), first, second);
}

void SkeletalCreature::WalkToMouse() {
    if (!IsHeldByPointer()) return StopBeingLed();
    if (!resting) return;
    const Point mouse = theInputQueue.GetMousePosition();
    const float target = GetMainCamera().ScreenToWorldF({float(mouse.x), float(mouse.y)}).x;
    const float way = theWorld->GetMap().WrappedDeltaX(GetMetaRoom(), downFootPoint.x, target);
    // Within 30 of the mouse the creature stands still. Beyond that the way is longer than the
    // longest step, so the step below comes out as 5 or -5.
    animationHeld = std::fabs(way) <= nearEnough;
    if (animationHeld) return;
    facing = way < 0 ? Facing::West : Facing::East;
    WalkBy(std::clamp(way, -longestStep, longestStep));
}

void SkeletalCreature::WalkBy(float distance) {
    Map& map = theWorld->GetMap();
    const bool movesRight = distance > 0;
    const float leftFoot = std::min(downFootPoint.x, upFootPoint.x);
    const float rightFoot = std::max(downFootPoint.x, upFootPoint.x);
    // The span reaches from the foot behind to the front edge of the body after the step, so that
    // a wall in between is found too.
    const FloatRect span = {movesRight ? leftFoot : distance + box.left, box.top,
                            movesRight ? distance + box.right : rightFoot, std::max(downFootPoint.y, upFootPoint.y)};
    Map::RoomListLoan rooms = map.BorrowRoomList();
    GatherRooms(span, *rooms);
    float shift = 0;
    const bool isBlocked = map.FindWallPushOut(*rooms, permeability, span, movesRight, shift);
    // The shift corrects the step: 5 with a shift of -2 leaves 3.
    const Vector2 step = {isBlocked ? distance + shift : distance, 0};

    FloorUnderFeet ground;
    map.FindFloorUnderFeet(downFootPoint + step, upFootPoint + step, *rooms, permeability, movesRight, ground);
    upSlope = downSlope = 0;
    if (ground.isSecondFoot) downFoot = Foot(1 - downFoot);
    downFootPoint = ground.point;
    PositionBodyParts();
    // The next sweep of StandInRooms starts from what is remembered here; without this it would
    // cover the step again.
    RememberStance();
    ShiftIntoWrapRange(GetMetaRoom());
    if (ground.hasNoFloor) {
        resting = false;
        velocity = {};
    }
    // This stays last, since the script for the bump may end the creature.
    if (isBlocked) Bump(movesRight);
}
