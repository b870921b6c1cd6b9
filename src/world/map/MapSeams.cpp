/*
 * Builds, checks and removes the pairs of doors that let a metaroom wrap. SetMetaRoomWrap drives
 * it: BuildSeams saves the permeabilities, cuts both edges into stretches at the tops and bottoms
 * of the rooms there, clears the old doors and puts a pair of shared doors or plain walls on each
 * stretch. ValidateSeams then compares the pairs with the lists that the rooms keep. The doors
 * themselves carry the seam id and offset; the table seams is an index over them, with raw
 * pointers, and must be built again whenever seam doors are destroyed.
 */
#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "world/map/Map.h"

// The left and right edge of a wrapping metaroom are joined by pairs of doors. They are built anew after each change of
// the metaroom's rooms.

static constexpr float tolerance = 0.1f;
// SetMetaRoomWrap refuses to join the edges of anything narrower.
static constexpr float minimumWrapWidth = 128;

namespace {

// A room at an edge, and the stretch of the edge that it takes.
struct EdgeRoom {
    Room* room;
    float top;
    float bottom;
};

}  // namespace

static std::vector<EdgeRoom> FindEdgeRooms(const std::vector<Room*>& rooms, RoomSide side, float edge) {
    std::vector<EdgeRoom> found;
    for (Room* const room : rooms) {
        // Written as a negated comparison so that a room whose edge is not a number is left out.
        if (!(std::abs((side == LeftSide ? room->bounds.left : room->bounds.right) - edge) <= tolerance)) continue;
        const float floor = side == LeftSide ? room->floorLeft.y : room->floorRight.y;
        const float ceiling = side == LeftSide ? room->ceilingLeft.y : room->ceilingRight.y;
        found.push_back({room, std::min(floor, ceiling), std::max(floor, ceiling)});
    }
    return found;
}

static Room* FindRoomAt(const std::vector<EdgeRoom>& rooms, float y) {
    // Both ends count as inside, so where two rooms touch, the first in the list wins. BuildSeams
    // avoids this by asking for the middle of a stretch.
    const auto found =
        std::ranges::find_if(rooms, [&](const EdgeRoom& any) { return any.top <= y && y <= any.bottom; });
    return found == rooms.end() ? nullptr : found->room;
}

// False when rooms at the same edge overlap, so that nobody could say which of them goes on across the seam.
static bool CollectEdgeBreakpoints(std::vector<EdgeRoom> rooms, std::vector<float>& breakpoints) {
    // Comes before the sort, which needs a consistent order and would not have one with values
    // that are not numbers.
    if (!std::ranges::all_of(rooms,
                             [](const EdgeRoom& any) { return std::isfinite(any.top) && std::isfinite(any.bottom); }))
        return false;
    std::ranges::sort(rooms, {}, [](const EdgeRoom& any) { return std::pair(any.top, any.bottom); });
    for (size_t i = 0; i < rooms.size(); ++i) {
        // A small overlap is let through: a bottom at 100.05 above a top at 100 passes, one at
        // 100.2 does not.
        if (i > 0 && rooms[i - 1].bottom - tolerance > rooms[i].top) return false;
        breakpoints.push_back(rooms[i].top);
        breakpoints.push_back(rooms[i].bottom);
    }
    return true;
}

bool Map::SetMetaRoomWrap(int32_t id, bool wraps) {
    MetaRoom* const metaRoom = GetMetaRoom(id);
    if (!metaRoom) return false;
    // When nothing changes, seams that still hold are kept with their doors; they are built again
    // only if the check fails.
    if (metaRoom->wraps == wraps) return !wraps || ValidateSeams(*metaRoom) || BuildSeams(*metaRoom, true);
    if (wraps && !(metaRoom->width >= minimumWrapWidth)) return false;
    // Set before building, because ValidateSeams accepts a metaroom that does not wrap without
    // looking at its doors.
    metaRoom->wraps = wraps;
    const bool isBuilt = BuildSeams(*metaRoom, wraps);
    // The seams could not be made or did not hold, so the metaroom goes back to not wrapping and
    // its edges get walls.
    if (wraps && !isBuilt) {
        metaRoom->wraps = false;
        BuildSeams(*metaRoom, false);
    }
    SurveyMetaRooms();
    return isBuilt;
}

// With connect, joins the rooms that meet across the seam; else, and where only one edge has a room, builds walls.
bool Map::BuildSeams(const MetaRoom& metaRoom, bool connect) {
    if (!(metaRoom.width > 0)) return false;
    // Has to come before RemoveSeams, which destroys the doors that hold these values.
    SaveSeamPermeabilities(metaRoom);
    const std::vector<SeamPermeability>& saved = seamPermeabilities[metaRoom.id];

    const float leftEdge = metaRoom.bounds.left;
    // Not bounds.right, which is the last column inside and so one pixel short of the edge.
    const float rightEdge = leftEdge + metaRoom.width;
    std::vector<Room*> members;
    for (const int32_t id : metaRoom.roomIds) members.push_back(GetRoom(id));
    const std::vector<EdgeRoom> leftRooms = FindEdgeRooms(members, LeftSide, leftEdge);
    const std::vector<EdgeRoom> rightRooms = FindEdgeRooms(members, RightSide, rightEdge);
    std::vector<float> breakpoints;
    if (!CollectEdgeBreakpoints(leftRooms, breakpoints) || !CollectEdgeBreakpoints(rightRooms, breakpoints))
        return false;
    // Rooms on opposite edges seldom end at exactly the same height. Breakpoints such as 100 and
    // 100.05 become one, so that no sliver of a door arises between them.
    std::ranges::sort(breakpoints);
    const auto tail = std::unique(breakpoints.begin(), breakpoints.end(),
                                  [](float kept, float next) { return next - kept <= tolerance; });
    breakpoints.erase(tail, breakpoints.end());

    // The old doors go only after the checks above, so a return before this point leaves the edges
    // as they were.
    RemoveSeams(metaRoom);
    const auto addDoor = [&](Room& room, RoomSide side, float top, float bottom) -> Door& {
        Door& door = AddDoor();
        door.orientation = Door::Vertical;
        // The room at the left edge lies right of its door and is therefore the second room; the
        // one at the right edge is the first.
        door.kind = Door::Wall;
        (side == LeftSide ? door.secondRoomId : door.firstRoomId) = room.id;
        const float edge = side == LeftSide ? leftEdge : rightEdge;
        door.SetGeometry({edge, top}, {edge, bottom});
        room.doors.push_back(&door);
        return door;
    };
    // The table covers all metarooms, so the new ids start above the highest one left: after 0, 1
    // and 4 comes 5.
    int32_t nextSeamId = seams.empty() ? 0 : seams.rbegin()->first + 1;
    // With one room from 0 to 200 at the left edge, and two at the right edge that meet at 120,
    // the breakpoints are 0, 120 and 200. That makes two seams, each with its own pair of doors.
    for (size_t i = 1; i < breakpoints.size(); ++i) {
        const float top = breakpoints[i - 1];
        const float bottom = breakpoints[i];
        if (!(bottom - top > tolerance)) continue;
        const float middle = (top + bottom) * 0.5f;
        Room* const leftRoom = FindRoomAt(leftRooms, middle);
        Room* const rightRoom = FindRoomAt(rightRooms, middle);
        // A stretch without a room at either edge gets nothing at all.
        if (!connect || !leftRoom || !rightRoom) {
            if (leftRoom) addDoor(*leftRoom, LeftSide, top, bottom);
            if (rightRoom) addDoor(*rightRoom, RightSide, top, bottom);
            continue;
        }
        const int32_t permeability = FindSavedPermeability(saved, rightRoom->id, leftRoom->id, middle);
        SeamPair& seam = seams[nextSeamId];
        seam.rightEdge = &addDoor(*rightRoom, RightSide, top, bottom);
        seam.leftEdge = &addDoor(*leftRoom, LeftSide, top, bottom);
        // Both doors name the same rooms in the same order, as if the right edge lay directly left
        // of the left edge. IsSeamValid relies on this.
        for (Door* const door : {seam.rightEdge, seam.leftEdge}) {
            door->kind = Door::Shared;
            door->permeability = permeability;
            door->firstRoomId = rightRoom->id;
            door->secondRoomId = leftRoom->id;
            door->seamId = nextSeamId;
        }
        // With the left edge at 1000 and a width of 2000, whoever leaves at 3000 comes out at
        // 1000. BuildSeamTable also tells the two doors apart by the sign.
        seam.rightEdge->seamOffset = -metaRoom.width;
        seam.leftEdge->seamOffset = metaRoom.width;
        ++nextSeamId;
    }
    // addDoor fills only the rooms' door lists, while the check below also reads their lists by
    // side and the floor doors, so this must run first.
    RebuildNeighbours(metaRoom);
    return !connect || ValidateSeams(metaRoom);
}

// So that what a script set for a seam outlives each rebuilding, and also a time without a seam.
void Map::SaveSeamPermeabilities(const MetaRoom& metaRoom) {
    std::vector<SeamPermeability> found;
    for (const auto& [id, seam] : seams) {
        // One door speaks for the pair, since both are given the same permeability.
        const Door* const door = seam.rightEdge;
        const Room* const room = door ? GetRoom(door->firstRoomId) : nullptr;
        if (!room || room->metaRoomId != metaRoom.id) continue;
        found.push_back({door->firstRoomId, door->secondRoomId, std::min(door->start.y, door->end.y),
                         std::max(door->start.y, door->end.y), door->permeability});
    }
    // An empty result must not replace the older list, or the values would be lost while the
    // metaroom has walls instead of seams.
    if (!found.empty()) seamPermeabilities[metaRoom.id] = std::move(found);
}

// That of the same two rooms, else that of whatever lay there, else open.
int32_t Map::FindSavedPermeability(const std::vector<SeamPermeability>& saved, int32_t firstRoomId,
                                   int32_t secondRoomId, float y) {
    const SeamPermeability* best = nullptr;
    for (const SeamPermeability& any : saved) {
        if (y < any.top || y > any.bottom) continue;
        if (any.firstRoomId == firstRoomId && any.secondRoomId == secondRoomId) return any.permeability;
        // Suppose rooms 4 and 7 had 30 from 0 to 120, and room 8 now takes the place of 7 from 60
        // down. At 90 no entry names 4 and 8, so the new seam takes over the 30.
        if (!best) best = &any;
    }
    return best ? best->permeability : 100;
}

// Takes away all doors and walls along both edges. The rooms are open there until others are built.
void Map::RemoveSeams(const MetaRoom& metaRoom) {
    const float rightEdge = metaRoom.bounds.left + metaRoom.width;
    const auto liesAt = [](const Door& door, float edge) {
        return std::abs(door.start.x - edge) <= tolerance && std::abs(door.end.x - edge) <= tolerance;
    };
    std::vector<Door*> removed;
    for (const int32_t id : metaRoom.roomIds) {
        for (Door* const door : GetRoom(id)->doors) {
            // Seam doors are taken by their id wherever they lie, walls by their place. Horizontal
            // doors that merely end at an edge stay.
            if (door->IsSeam() || (door->orientation == Door::Vertical &&
                                   (liesAt(*door, metaRoom.bounds.left) || liesAt(*door, rightEdge))))
                removed.push_back(door);
        }
    }
    if (removed.empty()) return;
    // Sorted for the binary search below. The rooms let go of the doors before these are
    // destroyed, so that their door lists keep no dead pointers.
    std::ranges::sort(removed);
    for (const int32_t id : metaRoom.roomIds)
        std::erase_if(GetRoom(id)->doors, [&](Door* door) { return std::ranges::binary_search(removed, door); });
    DestroyDoors(removed);
    // The old table may still point to doors that have just been destroyed.
    BuildSeamTable();
}

void Map::BuildSeamTable() {
    seams.clear();
    for (const auto& door : doors) {
        if (!door->IsSeam()) continue;
        SeamPair& seam = seams[door->seamId];
        (door->seamOffset < 0 ? seam.rightEdge : seam.leftEdge) = door.get();
    }
}

// Each seam must be one pair of doors that agree with one another and with what their rooms know of them.
bool Map::ValidateSeams(const MetaRoom& metaRoom) const {
    if (!metaRoom.wraps) return true;
    // The ids come from the rooms' lists, but the doors are counted over the whole map. This also
    // finds a third door with the same id, or a partner that no room lists.
    std::map<int32_t, int32_t> doorCounts;  // by seam id, of the metaroom's seams
    for (const int32_t id : metaRoom.roomIds)
        for (const Door* const door : GetRoom(id)->doors)
            if (door->IsSeam()) doorCounts[door->seamId] = 0;
    // Edges where no rooms face each other have no seams, and that is valid.
    if (doorCounts.empty()) return true;
    for (const auto& door : doors) {
        if (!door->IsSeam()) continue;
        const auto count = doorCounts.find(door->seamId);
        if (count != doorCounts.end()) ++count->second;
    }
    return std::ranges::all_of(doorCounts, [&](const auto& entry) {
        const auto seam = seams.find(entry.first);
        return entry.second == 2 && seam != seams.end() && IsSeamValid(metaRoom, seam->second);
    });
}

bool Map::IsSeamValid(const MetaRoom& metaRoom, const SeamPair& seam) const {
    const Door* const right = seam.rightEdge;
    const Door* const left = seam.leftEdge;
    if (!right || !left || right->firstRoomId != left->firstRoomId || right->secondRoomId != left->secondRoomId ||
        right->permeability != left->permeability)
        return false;
    // The offsets must cancel out and match the current width, so seams made for another width
    // fail here.
    if (!(std::abs(right->seamOffset + left->seamOffset) <= tolerance) ||
        !(std::abs(std::abs(right->seamOffset) - metaRoom.width) <= tolerance))
        return false;
    const Room* const rightRoom = GetRoom(right->firstRoomId);
    const Room* const leftRoom = GetRoom(right->secondRoomId);
    if (!rightRoom || !leftRoom || rightRoom->metaRoomId != metaRoom.id || leftRoom->metaRoomId != metaRoom.id)
        return false;

    // Exactly once, because a door missing from a list or entered twice both mean that the lists
    // are out of step.
    const auto listsOnce = [](const std::vector<Door*>& list, const Door* door) {
        return std::ranges::count(list, door) == 1;
    };
    const auto lists = [](const std::vector<int32_t>& list, int32_t id) {
        return std::ranges::find(list, id) != list.end();
    };
    if (!listsOnce(rightRoom->doors, right) || !listsOnce(rightRoom->sideDoors[RightSide], right) ||
        !listsOnce(leftRoom->doors, left) || !listsOnce(leftRoom->sideDoors[LeftSide], left) ||
        !lists(rightRoom->sideNeighbours[RightSide], leftRoom->id) ||
        !lists(leftRoom->sideNeighbours[LeftSide], rightRoom->id))
        return false;
    // Where the floors meet, a walker must find the way across.
    const Vector2 floorEnd = rightRoom->floorRight;
    const Vector2 floorStart = leftRoom->floorLeft;
    // An exact comparison: a floor ending at (3000, 500) with an offset of -2000 meets one that
    // starts at (1000, 500), and then this door must be the floor door. Floors that differ even
    // slightly ask for none.
    if (floorEnd + Vector2{right->seamOffset, 0} == floorStart && rightRoom->floorDoors[RightSide] != right)
        return false;
    // The same condition, seen from the room at the left edge.
    return floorStart + Vector2{left->seamOffset, 0} != floorEnd || leftRoom->floorDoors[LeftSide] == left;
}
