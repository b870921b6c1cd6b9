/*
 * Chooses where a creature walks next. Approach picks a gait, lets FindSmellDirection compare the
 * sought smell in the creature's room with that in the rooms next to it, and turns the answer into
 * a target, a facing or a stimulus. A valid IT goes before the smell as the target. The answer is
 * true while the creature is still on its way, and false once it has stopped.
 */
#include <cmath>

#include "common/Random.h"
#include "creature/body/SkeletalCreature.h"
#include "creature/faculties/MotorFaculty.h"
#include "creature/faculties/SensoryFaculty.h"
#include "world/map/Map.h"
#include "world/World.h"

namespace {

// What the creature is told about the way: stimuli with these numbers from the first one on.
enum Direction : int32_t {
    Nowhere = 0,
    In = 1,
    Out = 2,
    Up = 3,
    Down = 4,
    Left = 5,
    Right = 6,
    ThroughCeiling = 7,  // these two need no stimulus: the creature finds the way itself
    ThroughFloor = 8,
};
constexpr int32_t firstDirectionStimulus = 48;
constexpr int32_t firstArrivalStimulus = 55;
constexpr int32_t arrivalStimulusCount = 20;
constexpr float longWay = 500;

// y grows downwards. A way counts as up or down when its height is more than half its width: (100,
// 20) gives Right, but (30, 40) gives Down, since 30 is less than 80.
Direction GetDirection(Vector2 way) {
    if (Dot(way, way) > longWay * longWay) return In;
    const float steep = 2 * way.y;
    if (steep + way.x > 0) return way.x > steep ? Right : Down;
    return way.x > steep ? Up : Left;
}

}  // namespace

// Where there is no way up or down through the ceiling or floor, another one leads in.
int32_t SkeletalCreature::FindSmellDirection(const Room& room, int32_t smell, bool up) const {
    const Map& map = theWorld->GetMap();
    const auto getLevel = [&](int32_t id) {
        float level = 0;
        map.GetRoomProperty(id, smell, level);
        return level;
    };
    int32_t best = room.id;
    float bestLevel = getLevel(room.id);
    RoomSide bestSide = LeftSide;
    // The comparison is strict, so among equal levels the first room asked wins: sides before
    // links, links before ceiling and floor. Links pass LeftSide so that they don't count as
    // ceiling or floor.
    const auto consider = [&](int32_t id, RoomSide side) {
        const float level = getLevel(id);
        if (up ? level > bestLevel : level < bestLevel) {
            best = id;
            bestLevel = level;
            bestSide = side;
        }
    };
    for (const RoomSide side : {LeftSide, RightSide})
        for (const int32_t neighbour : room.sideNeighbours[side]) consider(neighbour, side);
    for (const Link* const link : room.links) consider(link->GetOtherRoomId(room.id), LeftSide);
    for (const RoomSide side : {CeilingSide, FloorSide})
        for (const int32_t neighbour : room.sideNeighbours[side]) consider(neighbour, side);

    const Room* const target = map.GetRoom(best);
    if (best == room.id || !target) return Nowhere;
    if (bestSide == CeilingSide || bestSide == FloorSide) {
        const Door* const door = map.FindDoor(room.id, best);
        if (door && door->permeability >= permeability) return bestSide == CeilingSide ? ThroughCeiling : ThroughFloor;
        return In;
    }
    if (target->metaRoomId != room.metaRoomId) return Out;
    return GetDirection(
        {map.WrappedDeltaX(room.metaRoomId, room.centre.x, target->centre.x), target->centre.y - room.centre.y});
}

bool SkeletalCreature::Approach(bool up) {
    ChooseGait();
    const Room* const room = theWorld->GetMap().GetRoom(FindRoomBehind(downFootPoint));
    if (!room) {
        StopAnimation();
        return false;
    }

    SensoryFaculty& senses = GetSensoryFaculty();
    const int32_t smell = GetSoughtSmell();
    int32_t direction = Nowhere;
    if (smell >= 0) {
        const bool smellsOfItself = GetMotorFaculty().attention == SensoryFaculty::GetCategoryOfAgent(selfHandle);
        // Its own smell is taken out while the rooms are compared, or it could follow itself. The
        // two calls must stay paired.
        if (smellsOfItself) ChangeOwnSmell(-1);
        direction = FindSmellDirection(*room, smell, up);
        if (smellsOfItself) ChangeOwnSmell(1);
        if (direction == Nowhere && smell < arrivalStimulusCount)
            senses.StimulateFromGene(selfHandle, firstArrivalStimulus + smell, -1, 1, false);
    }

    if (GetItAgent().IsValid()) {
        // This has to come first: IsCloseToIt answers true for an ignored IT, and the walk would
        // end at once.
        itIgnored = false;
        if (!IsCloseToIt()) return true;
        StopAnimation();
        return false;
    }
    if (direction == ThroughCeiling || direction == ThroughFloor) {
        itFootPoint = downFootPoint + Vector2{direction == ThroughCeiling ? -longWay : longWay, 0};
        itIgnored = false;
        return true;
    }
    // While IT is ignored, a pose that asks to turn towards it keeps the present facing, so a
    // creature that faces north or south needs a side to walk to.
    itIgnored = true;
    if (facing == Facing::North || facing == Facing::South)
        facing = float((NextRandom() >> 16) & ~1u) / 65535 > 0.5f ? Facing::West : Facing::East;
    // The directions that get here go from 0 to 6, which gives 48 to 54, just below the first
    // arrival stimulus.
    senses.StimulateFromGene(selfHandle, firstDirectionStimulus + direction, -1, 1, false);
    return true;
}
