#include <algorithm>
#include <cmath>
#include <limits>

#include "world/map/Map.h"

// How the sides of rooms are cut into doors and walls, and what follows for a room from its doors.

static RoomSide OppositeOf(RoomSide side) {
    return RoomSide(side ^ 1);
}

static Door::Orientation OrientationOf(RoomSide side) {
    return side == LeftSide || side == RightSide ? Door::Vertical : Door::Horizontal;
}

void Door::SetGeometry(Vector2 from, Vector2 to) {
    start = from;
    end = to;
    direction = to - from;
    length = std::sqrt(Dot(direction, direction));
    bounds = {from.x, std::min(from.y, to.y), to.x, std::max(from.y, to.y)};
}

RoomSide Door::GetSideOf(int32_t roomId) const {
    if (orientation == Horizontal) return firstRoomId == roomId ? FloorSide : CeilingSide;
    if (IsSeam()) return seamOffset < 0 ? RightSide : LeftSide;
    return firstRoomId == roomId ? RightSide : LeftSide;
}

// How far from the line between the room's corners a body can touch this piece of the side: neighbours may stand a
// little out of line, and whatever moves stops a tenth of a pixel before a wall.
static float FindReach(const Room& room, const Door& door) {
    constexpr float clearance = 0.1f;
    const RoomSide side = door.GetSideOf(room.id);
    if (side == LeftSide) return std::abs(door.start.x - room.bounds.left) + clearance;
    if (side == RightSide) return std::abs(door.start.x - room.bounds.right) + clearance;
    if (!(door.direction.x > 0)) return clearance;
    const Vector2 line = side == FloorSide ? room.floorLeft : room.ceilingLeft;
    const Vector2 direction = side == FloorSide ? room.floorDirection : room.ceilingDirection;
    const float slope = direction.x > 0 ? direction.y / direction.x : 0;
    const auto stray = [&](Vector2 end) { return std::abs(end.y - line.y - (end.x - line.x) * slope); };
    return std::max(stray(door.start), stray(door.end)) + clearance * door.length / door.direction.x;
}

void Room::RebuildSideDoors() {
    for (auto& side : sideDoors) side.clear();
    wallMargin = 0.5f;
    for (Door* const door : doors) {
        sideDoors[door->GetSideOf(id)].push_back(door);
        wallMargin = std::max(wallMargin, FindReach(*this, *door));
    }
}

Door& Map::AddDoor() {
    return *doors.emplace_back(std::make_unique<Door>());
}

void Map::DestroyDoors(std::vector<Door*>& removed) {
    if (removed.empty()) return;
    std::ranges::sort(removed);
    std::erase_if(doors, [&](const auto& door) { return std::ranges::binary_search(removed, door.get()); });
}

// A point within one pixel of a sloped line lies on it; a vertical line asks for the same x. The two forms differ in
// the order of their operations, which decides at a distance of exactly one pixel.

static bool IsInVerticalLine(Vector2 point, Vector2 start, Vector2 end) {
    return point.x == start.x && point.y >= std::min(start.y, end.y) - 1 && point.y <= std::max(start.y, end.y) + 1;
}

static bool LiesOnDoor(Vector2 point, const Door& door) {
    if (door.direction.x == 0) return IsInVerticalLine(point, door.start, door.end);
    const float slope = door.direction.y / door.direction.x;
    return point.x >= door.start.x && point.x <= door.end.x &&
           std::abs(door.start.y + slope * (point.x - door.start.x) - point.y) <= 1;
}

static bool LiesOnSide(Vector2 point, Vector2 start, Vector2 end) {
    if (end.x == start.x) return IsInVerticalLine(point, start, end);
    return point.x >= start.x && point.x <= end.x &&
           std::abs(start.y + (point.x - start.x) * (end.y - start.y) / (end.x - start.x) - point.y) <= 1;
}

// The part of a wall that a new side covers, if any.
static bool FindSharedPart(const Door& wall, Vector2 start, Vector2 end, Vector2& from, Vector2& to) {
    if (wall.start == start || LiesOnDoor(start, wall)) {
        from = start;
    } else if (LiesOnSide(wall.start, start, end)) {
        from = wall.start;
    } else {
        return false;
    }
    if (wall.end == end || LiesOnDoor(end, wall)) {
        to = end;
    } else if (LiesOnSide(wall.end, start, end)) {
        to = wall.end;
    } else {
        return false;
    }
    // Sides that only meet at a corner share nothing.
    return wall.orientation == Door::Vertical ? from.y < to.y : from.x < to.x;
}

// Cuts the walls that the new side covers, so that each such stretch becomes one door of both rooms, and closes the
// rest of the side with walls. The first piece of a cut wall stays the same door, for others refer to it.
void Map::BuildRoomSide(Room& room, RoomSide side, Vector2 start, Vector2 end, const std::vector<Room*>& nearby) {
    const Door::Orientation orientation = OrientationOf(side);
    // On its left side and its ceiling, the new room is the second room of a door.
    const bool isSecond = side == LeftSide || side == CeilingSide;
    const auto makeWall = [&](Door& door, const Room& owner, Vector2 from, Vector2 to) {
        const bool ownerIsSecond = isSecond == (&owner == &room);
        door.orientation = orientation;
        door.kind = Door::Wall;
        door.permeability = 0;
        door.firstRoomId = ownerIsSecond ? -1 : owner.id;
        door.secondRoomId = ownerIsSecond ? owner.id : -1;
        door.SetGeometry(from, to);
    };
    const auto along = [&](Vector2 point) { return orientation == Door::Vertical ? point.y : point.x; };

    std::vector<const Door*> shared;  // from the side's start to its end
    for (Room* const other : nearby) {
        // The cutting appends pieces to the list; they need not be looked at again.
        const size_t count = other->doors.size();
        for (size_t i = 0; i < count; ++i) {
            Door& wall = *other->doors[i];
            if (wall.kind != Door::Wall || wall.GetSideOf(other->id) != OppositeOf(side)) continue;
            if (wall.end == start || wall.start == end) continue;
            Vector2 from, to;
            if (!FindSharedPart(wall, start, end, from, to)) continue;

            const Vector2 wallStart = wall.start;
            const Vector2 wallEnd = wall.end;
            Door* door = &wall;
            if (along(from) > along(wallStart)) {
                makeWall(wall, *other, wallStart, from);
                other->doors.push_back(door = &AddDoor());
            }
            door->orientation = orientation;
            door->kind = Door::Shared;
            door->permeability = 100;
            door->firstRoomId = isSecond ? other->id : room.id;
            door->secondRoomId = isSecond ? room.id : other->id;
            door->SetGeometry(from, to);
            room.doors.push_back(door);
            if (along(to) < along(wallEnd)) {
                Door& rest = AddDoor();
                makeWall(rest, *other, to, wallEnd);
                other->doors.push_back(&rest);
            }

            shared.insert(std::ranges::upper_bound(shared, along(from), {},
                                                   [&](const Door* piece) { return along(piece->start); }),
                          door);
            room.neighbours.push_back(other->id);
            room.sideNeighbours[side].push_back(other->id);
            other->neighbours.push_back(room.id);
            other->sideNeighbours[OppositeOf(side)].push_back(room.id);
        }
    }

    const auto addWall = [&](Vector2 from, Vector2 to) {
        Door& wall = AddDoor();
        makeWall(wall, room, from, to);
        room.doors.push_back(&wall);
    };
    if (shared.empty()) return addWall(start, end);
    Vector2 closedTo = start;
    for (const Door* const door : shared) {
        if (along(door->start) > along(closedTo)) addWall(closedTo, door->start);
        if (along(door->end) > along(closedTo)) closedTo = door->end;
    }
    if (along(closedTo) < along(end)) addWall(closedTo, end);
}

// The main neighbour on either side is the room behind the door whose top lies lowest.
void Map::FindSideNeighbours(Room& room) const {
    room.mainNeighbours = {-1, -1};
    room.floorDoors = {};
    float lowest[] = {std::numeric_limits<float>::lowest(), std::numeric_limits<float>::lowest()};
    for (Door* const door : room.doors) {
        if (!door->IsShared() || door->orientation != Door::Vertical) continue;
        const Room* const other = GetRoom(door->GetOtherRoomId(room.id));
        if (!other) continue;
        const RoomSide side = door->GetSideOf(room.id);
        if (door->start.y > lowest[side]) {
            lowest[side] = door->start.y;
            room.mainNeighbours[side] = other->id;
        }
        const Vector2 floorEnd = side == LeftSide ? room.floorLeft : room.floorRight;
        const Vector2 otherEnd = side == LeftSide ? other->floorRight : other->floorLeft;
        if (floorEnd.x + door->seamOffset == otherEnd.x && floorEnd.y == otherEnd.y) room.floorDoors[side] = door;
    }
}

// A connection carries the more, the longer and the more permeable it is in proportion to the room's whole boundary.
static float ComputeRate(const Room* room, int32_t permeability, float length) {
    const float share = float(permeability) / 100.0f;
    return room && room->perimeter > 0 ? share * (share * length) / room->perimeter : 0.0f;
}

void Map::ComputeTransferRates(Room& room) {
    room.transferTotal = 0;
    room.minimumPermeability = std::numeric_limits<int32_t>::max();
    for (Door* const door : room.doors) {
        room.minimumPermeability = std::min(room.minimumPermeability, door->permeability);
        door->firstRate = ComputeRate(GetRoom(door->firstRoomId), door->permeability, door->length);
        door->secondRate = ComputeRate(GetRoom(door->secondRoomId), door->permeability, door->length);
        if (door->IsSeam()) {
            // The property step looks at one door of the pair only, which may be that of the other room.
            const auto seam = seams.find(door->seamId);
            Door* const twin = seam == seams.end() ? nullptr : seam->second.GetTwin(*door);
            if (twin) {
                twin->firstRate = door->firstRate;
                twin->secondRate = door->secondRate;
            }
            // What leaves a room through a seam into itself stays.
            if (door->firstRoomId == door->secondRoomId) continue;
        }
        room.transferTotal += door->firstRoomId == room.id ? door->firstRate : door->secondRate;
    }
    for (Link* const link : room.links) {
        link->firstRate = ComputeRate(GetRoom(link->firstRoomId), link->strength, link->length);
        link->secondRate = ComputeRate(GetRoom(link->secondRoomId), link->strength, link->length);
        room.transferTotal += link->firstRoomId == room.id ? link->firstRate : link->secondRate;
    }
    isStepLaidOut = false;
}

void Map::RenewRoom(Room& room) {
    room.RebuildSideDoors();
    FindSideNeighbours(room);
    ComputeTransferRates(room);
}

std::vector<Room*> Map::FindAdjacentRooms(const Room& room) const {
    std::vector<Room*> found;
    for (const Door* const door : room.doors) {
        Room* const other = door->IsShared() ? GetRoom(door->GetOtherRoomId(room.id)) : nullptr;
        if (other && other != &room && std::ranges::find(found, other) == found.end()) found.push_back(other);
    }
    return found;
}

void Map::RebuildNeighbours(const MetaRoom& metaRoom) {
    const auto addOnce = [](std::vector<int32_t>& list, int32_t id) {
        if (std::ranges::find(list, id) == list.end()) list.push_back(id);
    };
    for (const int32_t id : metaRoom.roomIds) {
        Room& room = *GetRoom(id);
        room.neighbours.clear();
        for (auto& side : room.sideNeighbours) side.clear();
        for (const Door* const door : room.doors) {
            const int32_t otherId = door->GetOtherRoomId(id);
            if (!door->IsShared() || !GetRoom(otherId)) continue;
            addOnce(room.neighbours, otherId);
            addOnce(room.sideNeighbours[door->GetSideOf(id)], otherId);
        }
    }
    for (const int32_t id : metaRoom.roomIds) RenewRoom(*GetRoom(id));
    TopologyChanged();
}
