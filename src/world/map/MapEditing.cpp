/*
 * Adds, changes and deletes metarooms, rooms, doors and links, and keeps the data derived from
 * them in step. Records sit in vectors indexed by their number, with empty slots for numbers not
 * in use, while separate id lists name those that are. Adding a room computes its geometry, builds
 * its four sides against the rooms nearby, enters it into the grid and renews its neighbours.
 * Deleting one undoes this and leaves the doors it shared to the neighbours as walls. In a
 * metaroom that wraps, the seams are built again after either change.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "world/map/Map.h"

// The lowest free number from the first one on, else the one after the highest. -1 when there is none up to the limit.
template <typename Record>
static int32_t FindFreeId(const std::vector<std::unique_ptr<Record>>& records, size_t recordCount, int32_t firstId) {
    const auto end = int32_t(records.size());
    int32_t id = firstId;
    // As many ids as slots means that no slot is empty. With 0, 1 and 2 in use and numbering from
    // 0, the answer is 3; with numbering from 10 it is 10. If slot 1 is empty, the search below
    // stops at 1.
    if (recordCount == records.size()) {
        id = std::max(id, end);  // no gaps: worlds are mostly built without deleting
    } else {
        while (id < end && records[id]) ++id;
    }
    return id <= Record::HighestId ? id : -1;
}

template <typename Record>
static void StoreRecord(std::vector<std::unique_ptr<Record>>& records, std::unique_ptr<Record> record) {
    const auto id = size_t(record->id);
    if (id >= records.size()) records.resize(id + 1);
    records[id] = std::move(record);
}

template <typename Record>
static std::unique_ptr<Record> TakeRecord(std::vector<std::unique_ptr<Record>>& records, int32_t id) {
    // The number must be in use. Dropping the empty slots at the end keeps the size one above the
    // highest number in use, which FindFreeId relies on for its shortcut.
    std::unique_ptr<Record> record = std::move(records[id]);
    while (!records.empty() && !records.back()) records.pop_back();
    return record;
}

bool Map::SetFirstIds(int32_t metaRoomId, int32_t roomId) {
    // Both numbers are checked before either is stored, so a refusal changes nothing. Existing
    // records keep their numbers.
    if (metaRoomId < 0 || metaRoomId > MetaRoom::HighestId || roomId < 0 || roomId > Room::HighestId) return false;
    firstMetaRoomId = metaRoomId;
    firstRoomId = roomId;
    return true;
}

bool Map::AddMetaRoom(int32_t x, int32_t y, int32_t newWidth, int32_t newHeight, const std::string& background,
                      int32_t& id) {
    const int32_t newId = FindFreeId(metaRooms, metaRoomIds.size(), firstMetaRoomId);
    if (newId < 0) return false;
    auto metaRoom = std::make_unique<MetaRoom>();
    metaRoom->id = newId;
    metaRoom->width = float(newWidth);
    metaRoom->height = float(newHeight);
    // The right and bottom borders are the last pixels inside: x 100 with a width of 200 gives
    // 299.
    metaRoom->bounds = {float(x), float(y), metaRoom->width - 1 + float(x), metaRoom->height - 1 + float(y)};
    metaRoom->cameraPosition = {float(x), float(y)};
    metaRoom->backgrounds.insert(background);
    metaRoom->background = background;
    farRight = std::max(farRight, metaRoom->bounds.right);
    farBottom = std::max(farBottom, metaRoom->bounds.bottom);
    lastFoundMetaRoomId = -1;
    // Compared before the new id joins the list, so that the metaroom is not tested against
    // itself.
    metaRoomsOverlap = metaRoomsOverlap || std::ranges::any_of(metaRoomIds, [&](int32_t otherId) {
                           return GetMetaRoom(otherId)->Overlaps(*metaRoom);
                       });
    metaRoomIds.push_back(newId);
    StoreRecord(metaRooms, std::move(metaRoom));
    id = newId;
    return true;
}

// Refused while the metaroom still holds rooms, as they would be left with the number of a
// metaroom that is gone.
bool Map::DeleteMetaRoom(int32_t id) {
    const MetaRoom* const metaRoom = GetMetaRoom(id);
    if (!metaRoom || !metaRoom->roomIds.empty()) return false;
    std::erase(metaRoomIds, id);
    seamPermeabilities.erase(id);
    // The returned owner is dropped, which destroys the metaroom at once, so the pointer above
    // must not be used from here on. The id has to leave metaRoomIds first, because
    // SurveyMetaRooms dereferences whatever that list names.
    TakeRecord(metaRooms, id);
    if (currentMetaRoomId == id) currentMetaRoomId = -1;
    SurveyMetaRooms();
    return true;
}

bool Map::AddMetaRoomBackground(int32_t id, const std::string& background) {
    MetaRoom* const metaRoom = GetMetaRoom(id);
    if (!metaRoom) return false;
    metaRoom->backgrounds.insert(background);
    return true;
}

bool Map::SetMetaRoomBackground(int32_t id, const std::string& background) {
    MetaRoom* const metaRoom = GetMetaRoom(id);
    // A background has to be in the metaroom's set, put there by AddMetaRoom or
    // AddMetaRoomBackground, before it can be chosen.
    if (!metaRoom || !metaRoom->backgrounds.contains(background)) return false;
    metaRoom->background = background;
    return true;
}

// What the map remembers of all metarooms together.
void Map::SurveyMetaRooms() {
    // Worked out from nothing, because a maximum or an overlap flag cannot be corrected by just
    // taking one metaroom away.
    farRight = -1;
    farBottom = -1;
    wrappingMetaRoomCount = 0;
    lastFoundMetaRoomId = -1;
    metaRoomsOverlap = false;
    for (size_t i = 0; i < metaRoomIds.size(); ++i) {
        const MetaRoom& metaRoom = *GetMetaRoom(metaRoomIds[i]);
        farRight = std::max(farRight, metaRoom.bounds.right);
        farBottom = std::max(farBottom, metaRoom.bounds.bottom);
        wrappingMetaRoomCount += metaRoom.wraps;
        // Starting at i + 1 compares a pair only once, and the first overlap ends the comparing.
        for (size_t j = i + 1; j < metaRoomIds.size() && !metaRoomsOverlap; ++j)
            metaRoomsOverlap = metaRoom.Overlaps(*GetMetaRoom(metaRoomIds[j]));
    }
}

// Without a metaroom or a free number this returns false and leaves id as it was. When the seams
// fail, the room is already in place, so it is deleted again and id becomes -1.
bool Map::AddRoom(int32_t metaRoomId, int32_t left, int32_t right, int32_t leftCeiling, int32_t rightCeiling,
                  int32_t leftFloor, int32_t rightFloor, int32_t& id) {
    MetaRoom* const metaRoom = GetMetaRoom(metaRoomId);
    if (!metaRoom) return false;
    const int32_t newId = FindFreeId(rooms, roomIds.size(), firstRoomId);
    if (newId < 0) return false;

    auto owner = std::make_unique<Room>();
    Room& room = *owner;
    room.id = newId;
    room.metaRoomId = metaRoomId;
    room.ceilingLeft = {float(left), float(leftCeiling)};
    room.ceilingRight = {float(right), float(rightCeiling)};
    room.ceilingDirection = room.ceilingRight - room.ceilingLeft;
    room.floorLeft = {float(left), float(leftFloor)};
    room.floorRight = {float(right), float(rightFloor)};
    room.floorDirection = room.floorRight - room.floorLeft;
    // The mean of the four corners: ceilings at 0 and 20 with floors at 100 and 120 give a y of
    // 60.
    room.centre = {(float(left) + float(right)) * 0.5f,
                   (float(rightFloor) + (float(leftFloor) + (float(leftCeiling) + float(rightCeiling)))) * 0.25f};
    // Y grows downwards, so the top is the smaller of the ceiling heights and the bottom the
    // larger of the floor heights.
    room.bounds = {float(left), float(std::min(leftCeiling, rightCeiling)), float(right),
                   float(std::max(leftFloor, rightFloor))};
    // Floor and ceiling count with their slanted lengths. A level room 300 wide and 400 high gets
    // 1400. SetLinkStrength adds the length of links to this later.
    room.perimeter = std::sqrt(Dot(room.floorDirection, room.floorDirection)) +
                     std::sqrt(Dot(room.ceilingDirection, room.ceilingDirection)) +
                     (room.floorLeft.y - room.ceilingLeft.y) + (room.floorRight.y - room.ceilingRight.y);

    // Collected before the metaroom lists the new room, so that the room is not among its own
    // neighbours.
    const std::vector<Room*> nearby = FindTouchingRooms(*metaRoom, room.bounds);
    BuildRoomSide(room, LeftSide, room.ceilingLeft, room.floorLeft, nearby);
    BuildRoomSide(room, RightSide, room.ceilingRight, room.floorRight, nearby);
    BuildRoomSide(room, CeilingSide, room.ceilingLeft, room.ceilingRight, nearby);
    BuildRoomSide(room, FloorSide, room.floorLeft, room.floorRight, nearby);

    // Only the ownership moves. The Room itself stays where it is in memory, so the reference
    // remains valid below.
    StoreRecord(rooms, std::move(owner));
    roomIds.push_back(newId);
    metaRoom->roomIds.push_back(newId);
    AddRoomToGrid(room);
    RenewRoom(room);
    for (Room* const neighbour : FindAdjacentRooms(room)) RenewRoom(*neighbour);
    TopologyChanged();
    if (metaRoom->wraps && !BuildSeams(*metaRoom, true)) {
        DeleteRoom(newId);
        id = -1;
        return false;
    }
    id = newId;
    return true;
}

// In the order in which the metaroom lists them.
std::vector<Room*> Map::FindTouchingRooms(const MetaRoom& metaRoom, const FloatRect& bounds) const {
    // Pieces of a side may stray from it by a pixel each time that they are cut.
    constexpr float margin = 16;
    std::vector<Room*> found;
    for (const int32_t id : metaRoom.roomIds) {
        Room* const room = GetRoom(id);
        // With bounds that end at x 300, a room whose left border is at 316 still counts, but one
        // at 317 does not.
        if (room->bounds.left <= bounds.right + margin && room->bounds.right >= bounds.left - margin &&
            room->bounds.top <= bounds.bottom + margin && room->bounds.bottom >= bounds.top - margin)
            found.push_back(room);
    }
    return found;
}

// The door was shared with a room that is gone: it grows into the walls next to it on the same side, which go.
static void MergeWalls(Room& room, Door& wall, std::vector<Door*>& removed) {
    const RoomSide side = wall.GetSideOf(room.id);
    // Compares only the coordinate that runs along the side, y for vertical pieces and x for the
    // others, so pieces that have strayed across the side still join.
    const auto meet = [&](Vector2 a, Vector2 b) {
        return wall.orientation == Door::Vertical ? a.y == b.y : a.x == b.x;
    };
    // The stretch grows during the loop, and later walls are compared with its new ends. From 100
    // to 200, a wall from 200 to 300 moves the end to 300, and one that starts at 300 can then
    // follow.
    Vector2 start = wall.start;
    Vector2 end = wall.end;
    std::vector<Door*> merged;
    for (Door* const other : room.doors) {
        if (other == &wall || other->kind != Door::Wall || other->GetSideOf(room.id) != side) continue;
        const bool isBefore = meet(start, other->end);
        if (isBefore) start = other->start;
        const bool isAfter = meet(end, other->start);
        if (isAfter) end = other->end;
        if (isBefore || isAfter) merged.push_back(other);
    }
    if (merged.empty()) return;
    wall.SetGeometry(start, end);
    // Taken out only now, since erasing inside the loop above would upset its walk over
    // room.doors. The caller destroys them.
    for (Door* const other : merged) std::erase(room.doors, other);
    removed.insert(removed.end(), merged.begin(), merged.end());
}

bool Map::DeleteRoom(int32_t id) {
    if (!GetRoom(id)) return false;
    MetaRoom& metaRoom = *GetMetaRoom(GetRoom(id)->metaRoomId);
    // Seams are dealt with before the room's own doors are touched. If BuildSeams fails here, they
    // are removed outright and the neighbours rebuilt, and the deletion goes on.
    if (metaRoom.wraps && !BuildSeams(metaRoom, false)) {
        RemoveSeams(metaRoom);
        RebuildNeighbours(metaRoom);
    }
    while (!GetRoom(id)->links.empty()) RemoveLink(*GetRoom(id)->links.back());

    // Gathered while the room can still be looked up. TakeRecord then hands over ownership, which
    // keeps the room alive to the end of this method, as its doors and its place in the grid are
    // still needed.
    const std::vector<Room*> neighbours = FindAdjacentRooms(*GetRoom(id));
    const std::unique_ptr<Room> room = TakeRecord(rooms, id);
    std::vector<Door*> removed;
    for (Door* const door : room->doors) {
        if (!door->IsShared()) {
            removed.push_back(door);
            continue;
        }
        (door->firstRoomId == id ? door->firstRoomId : door->secondRoomId) = -1;
        // The deleted room's number has just become -1, so GetOtherRoomId(-1) below yields the
        // room that stays. MergeWalls also needs that room as the owner of the side.
        door->kind = Door::Wall;
        door->permeability = 0;
        MergeWalls(*GetRoom(door->GetOtherRoomId(-1)), *door, removed);
    }
    // Destroyed together after the loop, which was still walking over pointers to them.
    DestroyDoors(removed);
    std::erase(roomIds, id);
    std::erase(metaRoom.roomIds, id);
    RemoveRoomFromGrid(*room);
    for (Room* const neighbour : neighbours) {
        std::erase(neighbour->neighbours, id);
        for (auto& side : neighbour->sideNeighbours) std::erase(side, id);
        RenewRoom(*neighbour);
    }
    TopologyChanged();
    // The room is gone by now in either case. False here means that the seams could not be built
    // again.
    return !metaRoom.wraps || BuildSeams(metaRoom, true);
}

bool Map::SetRoomType(int32_t roomId, int32_t type) {
    Room* const room = GetRoom(roomId);
    if (!room || type < 0 || type >= Room::TypeCount) return false;
    // Routes are forgotten only if the type really changes; setting the same type again costs
    // nothing.
    if (std::exchange(room->type, type) != type) ForgetRoutes();
    return true;
}

Door* Map::FindDoor(int32_t roomA, int32_t roomB) const {
    const Room* const room = GetRoom(roomA);
    if (!room) return nullptr;
    const auto door = std::ranges::find_if(room->doors, [&](const Door* any) { return any->Joins(roomA, roomB); });
    return door == room->doors.end() ? nullptr : *door;
}

bool Map::SetDoorPermeability(int32_t roomA, int32_t roomB, int32_t permeability) {
    Door* const door = FindDoor(roomA, roomB);
    if (!door || permeability < 0 || permeability > 100) return false;
    // A seam has two edge doors that must agree with it. Both are checked before anything is
    // written, so a refusal leaves the old permeability everywhere.
    if (door->IsSeam()) {
        const auto seam = seams.find(door->seamId);
        if (seam == seams.end() || !seam->second.rightEdge || !seam->second.leftEdge) return false;
        seam->second.rightEdge->permeability = permeability;
        seam->second.leftEdge->permeability = permeability;
    }
    door->permeability = permeability;
    ComputeTransferRates(*GetRoom(roomA));
    ComputeTransferRates(*GetRoom(roomB));
    ForgetRoutes();
    return true;
}

Link* Map::FindLink(int32_t roomA, int32_t roomB) const {
    const Room* const room = GetRoom(roomA);
    if (!room) return nullptr;
    const auto link =
        std::ranges::find_if(room->links, [&](const Link* any) { return any->GetOtherRoomId(roomA) == roomB; });
    return link == room->links.end() ? nullptr : *link;
}

bool Map::SetLinkStrength(int32_t roomA, int32_t roomB, int32_t strength) {
    Room* const first = GetRoom(roomA);
    Room* const second = GetRoom(roomB);
    if (!first || !second || first == second || strength < 0 || strength > 100) return false;
    Link* link = FindLink(roomA, roomB);
    // Strength 0 means no link, so asking for it succeeds even when there was none.
    if (strength == 0) {
        if (link) RemoveLink(*link);
        return true;
    }
    if (!link) {
        const auto sides = [](const Room& room) {
            return (room.floorLeft.y - room.ceilingLeft.y) + (room.floorRight.y - room.ceilingRight.y);
        };
        link = links.emplace_back(std::make_unique<Link>()).get();
        link->firstRoomId = roomA;
        link->secondRoomId = roomB;
        // The mean height of the four side walls: sides of 100 and 100 in one room and 200 and 200
        // in the other give 150. It is fixed when the link is made; a later call changes only the
        // strength.
        link->length = (sides(*first) + sides(*second)) * 0.25f;
        for (Room* const room : {first, second}) {
            room->links.push_back(link);
            room->perimeter += link->length;
        }
    }
    link->strength = strength;
    ComputeTransferRates(*first);
    ComputeTransferRates(*second);
    return true;
}

void Map::RemoveLink(Link& link) {
    for (const int32_t id : {link.firstRoomId, link.secondRoomId}) {
        Room* const room = GetRoom(id);
        if (!room || std::erase(room->links, &link) == 0) continue;
        // Takes back exactly what SetLinkStrength added, and only if the room did list the link.
        room->perimeter -= link.length;
        ComputeTransferRates(*room);
    }
    // This destroys the link, so it comes last, after its ids and length have been read. The
    // caller's reference is dead afterwards.
    std::erase_if(links, [&](const auto& any) { return any.get() == &link; });
}
