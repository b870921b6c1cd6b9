/*
 * Puts a pose on the body and then brings the creature into agreement with its surroundings.
 * ApplyPose sets the angles, PositionBodyParts works out feet and box from the down foot, and
 * StandInCabin or StandInRooms corrects the down foot against walls and floor. After each
 * correction the parts are positioned again and the stance is remembered, because the next sweep
 * begins there. A creature that doesn't fit where it ends up is moved by EmergencyEscape.
 */
#include <algorithm>
#include <cmath>

#include "agents/ScriptEvents.h"
#include "common/Dialect.h"
#include "common/ErrorReport.h"
#include "common/FlightRecorder.h"
#include "creature/body/SkeletalCreature.h"
#include "world/map/Map.h"
#include "world/map/SweepContact.h"
#include "world/World.h"

namespace {

constexpr float clearance = 0.1f;             // from walls and floors
constexpr uint32_t ticksBetweenEscapes = 60;  // a search for a place that fits is long

}  // namespace

void SkeletalCreature::ApplyPose(const PoseString& pose) {
    if (!body) return;
    // ResolvePose measures its next notch from currentPose, so this must keep step with the angles
    // set below. An X leaves both as they were.
    for (size_t place = 0; place < PoseLength; ++place)
        if (pose[place] != 'X' && pose[place] != 0) currentPose[place] = pose[place];
    const auto setAngle = [&](BodyPart& part, size_t place) {
        if (pose[place] != 'X') part.angle = pose[place] - '0';
        part.SetDirection(facing);
    };
    // The facing has to be set before the parts, since setAngle hands it to each of them, even to
    // those whose angle stays.
    if (pose[0] != 'X') facing = Facing(pose[0] - '0');
    setAngle(*body, 2);
    setAngle(*head, 1);
    const auto setAngles = [&](Limb& chain, size_t place) {
        // A chain takes one place for each limb from its first place on. The left leg starts at 3
        // and the right at 6, so a leg of more than three limbs would read the places of the next
        // chain.
        for (Limb* limb = &chain; limb; limb = limb->next.get()) setAngle(*limb, place++);
    };
    setAngles(*leftLeg, 3);
    setAngles(*rightLeg, 6);
    setAngles(*leftArm, 9);
    setAngles(*rightArm, 11);
    setAngles(*tail, 13);
    ShowFace();
    PositionBodyParts();
    // Whoever is bumped into may end the creature.
    const AgentHandle self = selfHandle;
    if (!unplaced) movementStatus == InVehicle ? StandInCabin() : StandInRooms();
    if (self.IsValid() && body) ApplyPlotOrderIfChanged();
}

// A creature whose head lacks the face that it wants to make lives on with the one that it has.
void SkeletalCreature::ShowFace() {
    try {
        // If this throws, earPlace keeps its former value along with the face.
        earPlace = head->SetHeadImage(facing, facialExpression, eyesOpen);
    } catch (const BasicException& exception) {
        ReportError(exception, "SkeletalCreature::ShowFace");
    }
}

void SkeletalCreature::RememberStance() {
    prevUpFootPoint = upFootPoint;
    prevBoxTop = box.top;
}

void SkeletalCreature::Bump(bool isRight) {
    // The wall is noted before the script runs, so the script finds it up to date.
    lastWall = isRight ? RightSide : LeftSide;
    ExecuteScriptForEventFromAgent(ScriptEvent::Bump, selfHandle, ZELKVar(0), ZELKVar(0));
}

// --- In a vehicle ---

void SkeletalCreature::StandInCabin() {
    const FloatRect cabin = carrier.AsVehicle<Agent>().GetCabin();
    const float floor = cabin.bottom - clearance;
    // The limits are for the feet, but keep the whole box inside: with the cabin's left at 100,
    // the box at 80 and the nearer foot at 90, a foot may go no farther left than 110.1.
    const float leftmost = cabin.left + (std::min(downFootPoint.x, upFootPoint.x) - box.left) + clearance;
    const float rightmost = cabin.right - (box.right - std::max(downFootPoint.x, upFootPoint.x)) - clearance;
    const bool isLeft = upFootPoint.x < leftmost;
    const bool isRight = !isLeft && upFootPoint.x > rightmost;
    const float target = isLeft ? leftmost : isRight ? rightmost : upFootPoint.x;
    if (upFootPoint.y > floor) {
        // The other foot has come down.
        downFootPoint = {target, floor};
        downFoot = Foot(1 - downFoot);
    } else {
        // The down foot slides by what the up foot lacks, and PositionBodyParts brings the rest
        // along. Within the limits this adds 0.
        downFootPoint.x += target - upFootPoint.x;
    }
    PositionBodyParts();
    RememberStance();
    if (isLeft || isRight) Bump(isRight);
}

// --- On the ground ---

void SkeletalCreature::StandInRooms() {
    Map& map = theWorld->GetMap();
    // The up foot is the one that swings, so its way since the last stance tells the direction. No
    // movement counts as to the left.
    const bool movesRight = prevUpFootPoint.x < upFootPoint.x;
    const FloatRect span = {movesRight ? prevUpFootPoint.x : box.left, std::min(prevBoxTop, box.top),
                            movesRight ? box.right : prevUpFootPoint.x, std::max(prevUpFootPoint.y, upFootPoint.y)};
    // The foot behind may stand in another room than what moves.
    const FloatRect reach = {std::min(span.left, downFootPoint.x), span.top, std::max(span.right, downFootPoint.x),
                             std::max(span.bottom, downFootPoint.y)};
    Map::RoomListLoan rooms = map.BorrowRoomList();
    GatherRooms(reach, *rooms);

    float shift = 0;
    const bool isBlocked = map.FindWallPushOut(*rooms, permeability, span, movesRight, shift);
    // Both feet shift together, so the stride keeps its length when the floor is looked for.
    if (isBlocked) {
        downFootPoint.x += shift;
        upFootPoint.x += shift;
    }
    FloorUnderFeet ground;
    map.FindFloorUnderFeet(downFootPoint, upFootPoint, *rooms, permeability, movesRight, ground);
    SetSlopes(ground.floor);
    if (ground.isSecondFoot) downFoot = Foot(1 - downFoot);
    // The parts already fit the down foot unless one of these has changed it or has swapped the
    // feet.
    if (isBlocked || ground.hasNoFloor || ground.isSecondFoot || !(ground.point == downFootPoint)) {
        downFootPoint = ground.point;
        PositionBodyParts();
    }
    RememberStance();
    ShiftIntoWrapRange(GetMetaRoom());
    EmergencyEscape();
    if (ground.hasNoFloor) {
        resting = false;
        velocity = {};
    }
    if (isBlocked) Bump(movesRight);
}

// Those that the area meets.
void SkeletalCreature::GatherRooms(const FloatRect& area, std::vector<RoomWithOffset>& rooms) const {
    Map& map = theWorld->GetMap();
    const int32_t metaRoomId = GetMetaRoom();
    const MetaRoom* const metaRoom = map.GetMetaRoom(metaRoomId);
    // The area, with a margin around it, counts where the metaroom wraps. Otherwise the rooms come
    // from around the down foot, whatever the area.
    if (metaRoom && metaRoom->wraps)
        map.GatherWrappedRooms(metaRoomId, {area.left - 10, area.top - 50, area.right + 10, area.bottom + 50}, rooms);
    else
        map.GatherRoomsAroundPoint(downFootPoint, rooms);
}

// How steeply the floor rises or falls before the creature, from 0 to 1.
void SkeletalCreature::SetSlopes(const Door* floor) {
    upSlope = downSlope = 0;
    if (!floor || floor->direction.x == 0) return;
    // A floor with direction (100, 50) falls by 0.5 to the right: that is downSlope for a creature
    // facing east, and upSlope for one facing west. Steeper than 45 degrees counts as 1.
    const float fallToRight = std::clamp(floor->direction.y / floor->direction.x, -1.0f, 1.0f);
    const float fall = facing == Facing::East ? fallToRight : -fallToRight;
    (fall > 0 ? downSlope : upSlope) = std::fabs(fall);
}

StanceFrame SkeletalCreature::GetStance(Vector2 delta) const {
    return {extremities[LeftFootPoint] + delta, extremities[RightFootPoint] + delta, box.top + delta.y};
}

bool SkeletalCreature::IsFitting(Vector2 delta, int32_t metaRoom) const {
    return theWorld->GetMap().IsShapeClear(ShapeOutline::OfStance(GetStance(delta)), permeability, metaRoom);
}

// A creature that has grown, or whose room has changed, may be too large for where it is.
void SkeletalCreature::EmergencyEscape() {
    if (unplaced || theDialect == Dialect::Mossbrook || IsFitting({}, GetMetaRoom())) return;
    // The clock of the world may have begun anew, or may have been set.
    if (nextEscapeTick - theWorld->worldTick - 1 < ticksBetweenEscapes) return;
    if (!hasReportedTightness)
        FlightRecorder::Log(FlightRecorder::Error,
                            "Emergency escape for creature from down foot %f, %f.  The map is too tight for the "
                            "skeletal vivizadav to properly fit in.",
                            downFootPoint.x, downFootPoint.y);
    if (MoveToSafePlaceNearby()) return;
    // There it stays, and tries again later.
    nextEscapeTick = theWorld->worldTick + ticksBetweenEscapes;
    // The flag is set by the first failure and silences the log above as well. An escape that
    // succeeds leaves it alone, so the next one is logged again.
    if (!std::exchange(hasReportedTightness, true))
        ShowErrorMessage("Emergency safe place for Creature was not found", "SkeletalCreature::Update");
}
