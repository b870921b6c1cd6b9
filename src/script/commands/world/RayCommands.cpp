/*
 * Finds what lies in a direction: the neighbour on one side of an agent's room, the distance to
 * the first barrier along an axis, or that along a line between two points. The axis search is
 * done by AxisRay, which goes from room to room through their doors and carries its place with it,
 * while the free line is handed to the map. Answers for bad input differ by handler: -1 from two
 * of them, a very large number from the axis search.
 */
#include <algorithm>
#include <cmath>
#include <limits>

#include "agents/Agent.h"
#include "common/Numbers.h"
#include "script/commands/Handlers.h"
#include "world/map/Map.h"
#include "world/World.h"

// What lies in a direction: the next room, and the next wall.
namespace {

Map& GetMap() {
    return GetWorld().GetMap();
}

// The right and bottom edges are outside: with a width of 100, 99.9 is in the map and 100 is not.
bool IsInMap(Vector2 place) {
    return place.x >= 0 && place.x < GetMap().GetWidth() && place.y >= 0 && place.y < GetMap().GetHeight();
}

int32_t IntegerRV_GRID(ZELKMachine& machine) {
    const auto agent = FetchLiveAgent(machine);
    const int32_t direction = machine.FetchInteger();
    if (direction < LeftSide || direction > FloorSide) return -1;
    // A cabin with a room of its own has no neighbours.
    if (agent->GetMovementStatus() == Agent::InVehicle) {
        const Agent* const vehicle = agent->GetCarrier().Get();
        if (vehicle && vehicle->GetCabinRoom() >= 0) return -1;
    }
    const Vector2 centre = agent->GetCentreInWorld();
    RoomsAtPoint found;
    if (!GetMap().FindRoomsAtPoint(centre, found)) return -1;

    int32_t best = -1;
    float lowest = 0;
    for (const int32_t id : GetMap().GetRoom(found.chosenId)->sideNeighbours[size_t(direction)]) {
        const Room* const room = GetMap().GetRoom(id);
        if (!room) continue;
        // The side that faces the agent's room, and the agent's place along it.
        const bool isBeside = direction <= RightSide;
        // A neighbour to the left touches the agent's room with its right edge, so its right
        // corners count, and the other way round.
        const float start = !isBeside               ? room->bounds.left
                            : direction == LeftSide ? room->ceilingRight.y
                                                    : room->ceilingLeft.y;
        const float end = !isBeside               ? room->bounds.right
                          : direction == LeftSide ? room->floorRight.y
                                                  : room->floorLeft.y;
        const float place = isBeside ? centre.y : centre.x;
        // Of several neighbours that span the place, the one with the smallest start wins. With
        // spans 100 to 300 and 200 to 400 and a place of 250, the first is chosen. The test of
        // best lets the first match through while lowest means nothing yet.
        if (place < start || place > end || (best >= 0 && start >= lowest)) continue;
        best = id;
        lowest = start;
    }
    return best;
}

// --- Rays ---

constexpr float nothing = std::numeric_limits<float>::max();
constexpr float tolerance = 0.001f;

// Runs along an axis from room to room.
class AxisRay {
  public:
    AxisRay(Vector2 start, Vector2 direction, int32_t permeability)
        : place(start), direction(direction), permeability(permeability) {}

    // To the first closed boundary; a very large number when there is none within range.
    float Run(const Room* room, float range);

  private:
    float FindDistance(const Door& door, float longest) const;
    bool Stops(const Door& door, int32_t roomId) const;
    static int64_t GetMostRooms(const Room& start, float range);

    Vector2 place;
    Vector2 direction;
    int32_t permeability;
};

// Solves place + distance * direction = door.start + placeOnDoor * door.direction by cross
// products. From (0, 0) along (1, 0) to a door at (10, -5) with direction (0, 20), cross is 20,
// the distance 200 / 20 = 10 and the place on the door 5 / 20 = 0.25. Parallel doors are left out
// before the division.
float AxisRay::FindDistance(const Door& door, float longest) const {
    const float cross = direction.x * door.direction.y - direction.y * door.direction.x;
    if (std::abs(cross) <= tolerance) return nothing;
    const Vector2 toDoor = door.start - place;
    const float distance = (toDoor.x * door.direction.y - toDoor.y * door.direction.x) / cross;
    const float placeOnDoor = (direction.y * toDoor.x - direction.x * toDoor.y) / cross;
    // The lower bound keeps the ray from meeting again the door it has just come through, which
    // lies at distance 0. The margin at the door's ends keeps it from slipping between two doors
    // that join.
    const bool isHit = distance > tolerance && distance <= longest + tolerance && placeOnDoor >= -tolerance &&
                       placeOnDoor <= 1 + tolerance;
    return isHit ? distance : nothing;
}

bool AxisRay::Stops(const Door& door, int32_t roomId) const {
    const int32_t behind = door.GetOtherRoomId(roomId);
    // A door with the same room on both sides is a wall, unless it is the seam, through which a
    // room can border on itself.
    return door.permeability < permeability || behind < 0 || (behind == roomId && !door.IsSeam());
}

// In a wrapping metaroom a ray may go round and round.
int64_t AxisRay::GetMostRooms(const Room& start, float range) {
    const MetaRoom* const metaRoom = GetMap().GetMetaRoom(start.metaRoomId);
    const int32_t width = metaRoom && metaRoom->wraps ? RoundToInteger(metaRoom->width) : 0;
    if (width <= 0) return Room::HighestId;
    // The cap comes before the conversion, as a huge range would not fit an integer. A range of
    // 10000 in a width of 1000 gives 12 rounds; with 20 rooms that is 240, raised to 50000. One is
    // taken off because Run also counts the pass at 0.
    const double rounds = std::min(std::ceil(double(range) / width) + 2, 4096.0);
    return std::clamp<int64_t>(int64_t(rounds) * int64_t(metaRoom->roomIds.size()), 50000, 200000) - 1;
}

float AxisRay::Run(const Room* room, float range) {
    float travelled = 0;
    for (int64_t roomsLeft = GetMostRooms(*room, range); room && roomsLeft >= 0; --roomsLeft) {
        float nearest = nothing;
        for (const Door* const door : room->doors) nearest = std::min(nearest, FindDistance(*door, range - travelled));
        // Without a hit, nearest is the largest float, so the sum exceeds an ordinary range and
        // the search ends.
        travelled += nearest;
        if (travelled > range) return nothing;

        // Where doors join, the ray meets several.
        const Door* wayOn = nullptr;
        // A single closed door among those met at this distance stops the ray, even when an open
        // one lies there too. Otherwise the first open one is taken.
        for (const Door* const door : room->doors) {
            if (FindDistance(*door, nearest) > nearest + tolerance) continue;
            if (Stops(*door, room->id)) return travelled;
            if (!wayOn) wayOn = door;
        }
        if (!wayOn) return nothing;
        place = place + direction * nearest;
        // Crossing the seam shifts the place but adds nothing to the distance travelled.
        if (wayOn->IsSeam()) place.x += wayOn->seamOffset;
        room = GetMap().GetRoom(wayOn->GetOtherRoomId(room->id));
    }
    return nothing;
}

float FloatRV_OBSP(ZELKMachine& machine) {
    const int32_t direction = machine.FetchInteger();
    Vector2 place;
    place.x = machine.FetchFloat();
    place.y = machine.FetchFloat();
    const float range = machine.FetchFloat();
    const int32_t permeability = machine.FetchInteger();
    constexpr Vector2 steps[] = {{-1, 0}, {1, 0}, {0, -1}, {0, 1}};
    RoomsAtPoint found;
    // Written as a negation, the test of the range also refuses NaN. The direction must pass
    // before it is used as an index into steps.
    if (permeability < 0 || permeability > 100 || direction < LeftSide || direction > FloorSide || !(range >= 1) ||
        !IsInMap(place) || !GetMap().FindRoomsAtPoint(place, found))
        return nothing;
    return AxisRay(place, steps[direction], permeability).Run(GetMap().GetRoom(found.chosenId), range);
}

float FloatRV_OBRY(ZELKMachine& machine) {
    Vector2 start, end;
    start.x = machine.FetchFloat();
    start.y = machine.FetchFloat();
    end.x = machine.FetchFloat();
    end.y = machine.FetchFloat();
    // Out-of-range values are clamped here, so 120 counts as 100, where OBSP refuses them.
    const int32_t permeability = std::clamp(machine.FetchInteger(), 0, 100);
    RoomsAtPoint found;
    if (!IsInMap(start) || !GetMap().FindRoomsAtPoint(start, found)) return -1;
    return GetMap().DistanceToFirstBarrier(start, end, permeability);
}

const RegisterHandlers registration = {{"GRID", IntegerRV_GRID}, {"OBSP", FloatRV_OBSP}, {"OBRY", FloatRV_OBRY}};

}  // namespace
