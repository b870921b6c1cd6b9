/*
 * Gives a creature a body of one ordinary compound part and leaves the walking to its scripts.
 * Approach works out the next goal and calls the script for it with a point in the world. Without
 * a valid IT, FollowSmell chooses a room first and leaves its centre in itFootPoint, where
 * Approach picks it up.
 */
#include "creature/CreatureAgent.h"

#include <algorithm>
#include <cmath>

#include "agents/manager/AgentManager.h"
#include "agents/parts/CompoundPart.h"
#include "agents/ScriptEvents.h"
#include "creature/faculties/MotorFaculty.h"
#include "creature/faculties/SensoryFaculty.h"
#include "persistence/PersistentObjectFactory.h"
#include "world/map/Map.h"
#include "world/World.h"

namespace {

// Created at program start, so that archives can make the class from its name. The text has to
// match GetClassName.
const RegisterPersistent<CreatureAgent> registration("CreatureAgent");

}  // namespace

CreatureAgent::CreatureAgent(int32_t family, const AgentHandle& geneAgent, int32_t geneSlot, int32_t sex,
                             int32_t variant, const AgentAppearance& appearance)
    : Creature(family, geneAgent, geneSlot, sex, variant) {
    // Part 0 comes first, because the plane, the handle points and the image size below are set up
    // for it.
    AddPart(0, std::make_unique<CompoundPart>(GalleryFilePath(appearance.spriteFile), appearance.firstImage, Vector2(),
                                              appearance.plane, appearance.imageCount));
    SetPlane(appearance.plane, 0);
    AddDefaultHandlePoints();
    TakeImageSize();
}

bool CreatureAgent::ShowPose(int32_t pose, int32_t part) {
    Creature::ShowPose(pose, part);
    return true;
}

bool CreatureAgent::SetAnimation(std::span<const uint8_t> poses, int32_t part) {
    Creature::SetAnimation(poses, part);
    return true;
}

std::string CreatureAgent::GetFaceSpriteName() const {
    std::string name = GetGalleryName(0);
    // "Images/abc.c16" becomes "abc". Without a separator, npos + 1 wraps to 0 and nothing is
    // erased; without a dot the whole name stays.
    name.erase(0, name.find_last_of("/\\:") + 1);
    return name.substr(0, name.rfind('.'));
}

bool CreatureAgent::CanSee(const AgentHandle& other) const {
    const Agent* const agent = other.Get();
    return agent && !agent->TestAttributes(Invisible) && agent->FindEnclosingVehicle() == FindEnclosingVehicle() &&
           Creature::CanSee(other);
}

float CreatureAgent::GetDistanceTo(const AgentHandle& other) const {
    const Vector2 way = GetWayTo(other.AsAgent(), GetCentre(), other.AsAgent().GetFootPoint());
    // The sum of both directions, not the straight line: a way of (3, -4) gives 7 and not 5. The
    // handle must be valid.
    return std::fabs(way.x) + std::fabs(way.y);
}

bool CreatureAgent::Approach(bool up) {
    int32_t event = ScriptEvent::NavigationValidIt;
    if (!GetItAgent().IsValid())
        event = FollowSmell(up);
    else if (CanReachIt())
        return false;
    const Agent* const it = GetItAgent().Get();
    // With IT the point is relative to that agent and has to be mapped; without IT it is already a
    // point in the world.
    const Vector2 place = it ? it->MapToWorld(itFootPoint) : itFootPoint;
    CallScript(event, ZELKVar(place.x), ZELKVar(place.y));
    return true;
}

int32_t CreatureAgent::FollowSmell(bool up) {
    Map& map = theWorld->GetMap();
    const int32_t smell = GetSoughtSmell();
    const Room* const room = map.GetRoom(GetRoom());
    if (!room) return ScriptEvent::NavigationOutsideRoomSystem;

    constexpr int32_t alsoLinkedRooms = 2;
    const bool smellsOfItself = GetMotorFaculty().attention == SensoryFaculty::GetCategoryOfAgent(selfHandle);
    int32_t best = -1;
    // Taken out only for the search. No return may come between this and the matching call below,
    // or the room would keep the wrong amount.
    if (smellsOfItself) ChangeOwnSmell(-1);
    const bool isFound = up ? map.FindHighestNeighbour(room->id, smell, alsoLinkedRooms, best)
                            : map.FindLowestNeighbour(room->id, smell, alsoLinkedRooms, best);
    if (smellsOfItself) ChangeOwnSmell(1);

    const Room* const target = isFound ? map.GetRoom(best) : nullptr;
    // Nothing found leaves itFootPoint as it was, so the script is sent to the former goal.
    if (!target) return ScriptEvent::NavigationCurrentRoomBest;
    itFootPoint = target->centre;
    if (target == room) return ScriptEvent::NavigationCurrentRoomBest;
    // Rooms reached through a link are searched too but are not in the list of neighbours, which
    // is how the two events are told apart.
    const bool isNeighbour = std::ranges::find(room->neighbours, best) != room->neighbours.end();
    return isNeighbour ? ScriptEvent::NavigationNeighbour : ScriptEvent::NavigationLink;
}
