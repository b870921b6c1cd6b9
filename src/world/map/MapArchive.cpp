/*
 * Turns the map and its records into an archive and back, field after field. The Write and Read of
 * a type go through the fields in the same order, so they must change together, and the archive's
 * version tells both which fields are there. Map::Read takes in the raw records first; JoinRecords
 * then checks them against each other, drops links that do not fit and builds anew what is
 * derived. A failure once reading has begun, by a false result or an exception, ends in a reset
 * map.
 */
#include <algorithm>
#include <cmath>
#include <limits>

#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "world/map/Map.h"

// The saved form of the map. Worlds of every version since the oldest are read; the version also decides what is
// written.

static const RegisterPersistent<Map> mapRegistration("Map");
static const RegisterPersistent<Door> doorRegistration("Door");
static const RegisterPersistent<Room> roomRegistration("Room");
static const RegisterPersistent<MetaRoom> metaRoomRegistration("MetaRoom");
static const RegisterPersistent<Link> linkRegistration("Link");

static constexpr int32_t oldPropertyCount = 20;
static constexpr int32_t oldTypeCount = 16;

bool Link::Write(QuillarksArchive& archive) const {
    archive.Write(firstRoomId);
    archive.Write(secondRoomId);
    archive.Write(strength);
    archive.Write(length);
    archive.Write(firstRate);
    archive.Write(secondRate);
    return true;
}

bool Link::Read(QuillarksArchive& archive) {
    archive.Read(firstRoomId);
    archive.Read(secondRoomId);
    strength = std::clamp(archive.Get<int32_t>(), 0, 100);
    archive.Read(length);
    archive.Read(firstRate);
    archive.Read(secondRate);
    return true;
}

bool Door::Write(QuillarksArchive& archive) const {
    archive.Write(orientation);
    archive.Write(permeability);
    archive.Write(kind);
    archive.Write(firstRoomId);
    archive.Write(secondRoomId);
    archive.Write(start);
    archive.Write(end);
    archive.Write(direction);
    archive.Write(length);
    archive.Write(bounds);
    archive.Write(firstRate);
    archive.Write(secondRate);
    if (archive.GetVersion() >= Since::Seams) {
        archive.Write(seamId);
        archive.Write(seamOffset);
    }
    return true;
}

bool Door::Read(QuillarksArchive& archive) {
    if (archive.GetVersion() < Since::Oldest) return false;
    archive.Read(orientation);
    permeability = std::clamp(archive.Get<int32_t>(), 0, 100);
    archive.Read(kind);
    archive.Read(firstRoomId);
    archive.Read(secondRoomId);
    archive.Read(start);
    archive.Read(end);
    archive.Read(direction);
    archive.Read(length);
    archive.Read(bounds);
    archive.Read(firstRate);
    archive.Read(secondRate);
    // Older archives have no seam values here; the door then keeps those it had before Read.
    if (archive.GetVersion() >= Since::Seams) {
        archive.Read(seamId);
        archive.Read(seamOffset);
    }
    return true;
}

// The number of the background shader's parameters that a version knows.
static size_t CountShaderParameters(int32_t version) {
    // The first threshold reached decides, so they must stand from newest to oldest. A result of 0
    // means that the archive has neither a shader name nor parameters.
    return version >= Since::AllParameters       ? MetaRoom::ShaderParameterCount
           : version >= Since::SixteenParameters ? 16
           : version >= Since::Shaders           ? 8
                                                 : 0;
}

bool MetaRoom::Write(QuillarksArchive& archive) const {
    archive.Write(id);
    archive.Write(bounds);
    archive.Write(width);
    archive.Write(height);
    archive.Write(roomIds);
    archive.WriteCount(backgrounds.size());
    for (const std::string& name : backgrounds) archive.Write(name);
    archive.Write(background);
    archive.Write(musicTrack);
    if (const size_t count = CountShaderParameters(archive.GetVersion())) {
        archive.Write(shaderName);
        archive.WriteBytes(shaderParameters.data(), count * sizeof(float));
    }
    if (archive.GetVersion() >= Since::Seams) archive.Write(wraps);
    return true;
}

bool MetaRoom::Read(QuillarksArchive& archive) {
    if (archive.GetVersion() < Since::Oldest) return false;
    archive.Read(id);
    archive.Read(bounds);
    cameraPosition = {bounds.left, bounds.top};
    archive.Read(width);
    archive.Read(height);
    archive.Read(roomIds);
    backgrounds.clear();
    for (uint32_t left = archive.ReadCount(); left > 0; --left) backgrounds.insert(archive.Get<std::string>());
    archive.Read(background);
    archive.Read(musicTrack);
    if (const size_t count = CountShaderParameters(archive.GetVersion())) {
        archive.Read(shaderName);
        archive.ReadBytes(shaderParameters.data(), count * sizeof(float));
    }
    // Set first because older archives have no such flag, and a metaroom read from them must not
    // wrap.
    wraps = false;
    if (archive.GetVersion() >= Since::Seams) archive.Read(wraps);
    return true;
}

bool Room::Write(QuillarksArchive& archive) const {
    const int32_t version = archive.GetVersion();
    archive.Write(id);
    archive.Write(metaRoomId);
    for (const Vector2 point :
         {floorLeft, floorRight, floorDirection, ceilingLeft, ceilingRight, ceilingDirection, centre})
        archive.Write(point);
    archive.Write(bounds);
    archive.Write(minimumPermeability);
    archive.Write(doors);
    // Doors go by floor, ceiling, left, right, but neighbours by left, right, ceiling, floor.
    // Room::Read repeats both orders; changing one of them on one side alone would give a side of
    // the room the entries of another.
    for (const RoomSide side : {FloorSide, CeilingSide, LeftSide, RightSide}) archive.Write(sideDoors[side]);
    for (const RoomSide side : {LeftSide, RightSide, CeilingSide, FloorSide}) archive.Write(sideNeighbours[side]);
    archive.Write(neighbours);

    const bool hasAll = version >= Since::AllProperties;
    const int32_t count = hasAll ? PropertyCount : oldPropertyCount;
    archive.Write(hasAll ? type : std::min(type, oldTypeCount - 1));
    if (hasAll) archive.Write(count);
    for (int32_t i = 0; i < count; ++i) {
        archive.Write(properties[i].value);
        archive.Write(properties[i].previousValue);
        archive.Write(properties[i].earlierValue);
    }
    archive.Write(0.0f);  // once a working value of the property step
    if (version >= Since::AllRoomTypes) {
        for (const RoomProperty& property : properties) archive.Write(property.pendingEmission);
    } else {
        // The older layout has a single float here, so the first twenty emissions are added up:
        // 0.5 and 0.25 with the rest at 0 give 0.75. Room::Read takes this float and drops it.
        float sum = 0;
        for (int32_t i = 0; i < oldPropertyCount; ++i) sum += properties[i].pendingEmission;
        archive.Write(sum);
    }
    archive.Write(transferTotal);
    archive.Write(perimeter);
    archive.Write(musicTrack);
    for (const int32_t neighbour : mainNeighbours) archive.Write(neighbour);
    for (const Door* const door : floorDoors) archive.WriteObject(door);
    archive.Write(links);
    return true;
}

bool Room::Read(QuillarksArchive& archive) {
    const int32_t version = archive.GetVersion();
    if (version < Since::Oldest) return false;
    archive.Read(id);
    archive.Read(metaRoomId);
    for (Vector2* const point :
         {&floorLeft, &floorRight, &floorDirection, &ceilingLeft, &ceilingRight, &ceilingDirection, &centre})
        archive.Read(*point);
    archive.Read(bounds);
    archive.Read(minimumPermeability);
    archive.Read(doors);
    for (const RoomSide side : {FloorSide, CeilingSide, LeftSide, RightSide}) archive.Read(sideDoors[side]);
    for (const RoomSide side : {LeftSide, RightSide, CeilingSide, FloorSide}) archive.Read(sideNeighbours[side]);
    archive.Read(neighbours);

    type = std::clamp(archive.Get<int32_t>(), 0, TypeCount - 1);
    int32_t count = oldPropertyCount;
    if (version >= Since::AllProperties) count = std::clamp(archive.Get<int32_t>(), 0, PropertyCount);
    // Clears the emissions too, and leaves the properties from count on at their defaults when the
    // archive has fewer than PropertyCount.
    properties.fill({});
    for (int32_t i = 0; i < count; ++i) {
        archive.Read(properties[i].value);
        archive.Read(properties[i].previousValue);
        archive.Read(properties[i].earlierValue);
    }
    archive.Get<float>();
    if (version >= Since::AllRoomTypes) {
        for (int32_t i = 0; i < count; ++i) archive.Read(properties[i].pendingEmission);
    } else {
        archive.Get<float>();
    }
    // Agents emit anew after loading.
    for (int32_t i = 0; i < count; ++i)
        if (Map::IsNavigableProperty(i)) properties[i] = {};
    archive.Read(transferTotal);
    // May still include links that are gone; JoinRecords takes their lengths off.
    archive.Read(perimeter);
    archive.Read(musicTrack);
    for (int32_t& neighbour : mainNeighbours) archive.Read(neighbour);
    for (Door*& door : floorDoors) archive.ReadObject(door);
    // These lists show JoinRecords which links both rooms know, and are then built anew from the
    // map's own list.
    archive.Read(links);
    return true;
}

bool Map::Write(QuillarksArchive& archive) const {
    const int32_t version = archive.GetVersion();
    const bool hasAll = version >= Since::AllProperties;
    archive.Write(int32_t(roomIds.size()));
    archive.Write(int32_t(metaRoomIds.size()));
    // Map::Read makes its arrays one longer than these numbers: 41 gives places 0 to 41, and -1
    // gives an empty array.
    archive.Write(GetHighestRoomId());
    archive.Write(GetHighestMetaRoomId());
    archive.Write(currentMetaRoomId);
    archive.Write(width);
    archive.Write(height);
    archive.Write(gridCellSize);
    archive.Write(farRight);
    archive.Write(farBottom);
    archive.Write(gridColumns);
    archive.Write(gridRows);
    // The older layout knows the indexes 0 to 19 only; 23 goes out as 3.
    archive.Write(hasAll ? nextPropertyIndex : nextPropertyIndex % oldPropertyCount);
    // Goes through all places, not just those in roomIds, since a room's place in the array is its
    // id and the reader fills the places in order.
    for (const auto& room : rooms) archive.WriteObject(room);
    archive.Write(roomIds);
    for (const auto& metaRoom : metaRooms) archive.WriteObject(metaRoom);
    archive.Write(metaRoomIds);
    archive.Write(doors);
    archive.Write(grid);

    const int32_t typeCount = version >= Since::AllRoomTypes ? Room::TypeCount : oldTypeCount;
    const int32_t propertyCount = hasAll ? Room::PropertyCount : oldPropertyCount;
    if (version >= Since::AllRoomTypes) archive.Write(typeCount);
    if (hasAll) archive.Write(propertyCount);
    // Row by row, because a row in memory is PropertyCount entries wide while an older version
    // takes only the first twenty of each.
    for (int32_t type = 0; type < typeCount; ++type)
        archive.WriteBytes(GetPropertyRates(type, 0), size_t(propertyCount) * sizeof(PropertyRates));
    archive.Write(links);
    archive.WriteCount(0);  // further doors, which no map has
    return true;
}

// A version that is too old is refused before Clear, so the map stays as it was. Later failures
// pass through Reset, which keeps a half-filled map from the caller; an exception then travels on.
bool Map::Read(QuillarksArchive& archive) {
    if (archive.GetVersion() < Since::Oldest) return false;
    Clear();
    try {
        if (ReadRecords(archive) && JoinRecords()) return true;
    } catch (...) {
        Reset();
        throw;
    }
    Reset();
    return false;
}

// False for numbers that no map has.
bool Map::ReadRecords(QuillarksArchive& archive) {
    const int32_t version = archive.GetVersion();
    archive.Get<int32_t>();  // how many rooms and metarooms there are: the lists tell it too
    archive.Get<int32_t>();
    const auto highestRoomId = archive.Get<int32_t>();
    const auto highestMetaRoomId = archive.Get<int32_t>();
    archive.Read(currentMetaRoomId);
    archive.Read(width);
    archive.Read(height);
    archive.Read(gridCellSize);
    archive.Get<Vector2>();  // the far edges follow from the metarooms
    archive.Read(gridColumns);
    archive.Read(gridRows);
    nextPropertyIndex = archive.Get<int32_t>();
    // The cast turns a negative index into a huge one, so one comparison catches both ends.
    if (uint32_t(nextPropertyIndex) >= Room::PropertyCount) nextPropertyIndex = 0;
    // Tested before the arrays are sized, since these numbers come straight from the archive and
    // decide how much memory is asked for. -1 is allowed and means that there are none.
    if (highestRoomId < -1 || highestRoomId > Room::HighestId || highestMetaRoomId < -1 ||
        highestMetaRoomId > MetaRoom::HighestId || !IsSizeValid(width, height, gridCellSize))
        return false;

    rooms.resize(size_t(highestRoomId + 1));
    for (auto& room : rooms) archive.ReadObject(room);
    archive.Read(roomIds);
    metaRooms.resize(size_t(highestMetaRoomId + 1));
    for (auto& metaRoom : metaRooms) archive.ReadObject(metaRoom);
    archive.Read(metaRoomIds);
    archive.Read(doors);

    // Read cell by cell, so that the cells of a grid larger than MaxGridCells are passed over
    // without being kept. JoinRecords then finds them missing and builds a new grid.
    const auto cellCount = archive.Get<int32_t>();
    if (cellCount < 0) return false;
    std::vector<int32_t> cell;
    for (int32_t i = 0; i < cellCount; ++i) {
        archive.Read(cell);
        if (cellCount <= MaxGridCells) grid.push_back(std::move(cell));
    }

    int32_t typeCount = oldTypeCount;
    int32_t propertyCount = oldPropertyCount;
    if (version >= Since::AllRoomTypes) archive.Read(typeCount);
    if (version >= Since::AllProperties) archive.Read(propertyCount);
    typeCount = std::clamp(typeCount, 0, Room::TypeCount);
    propertyCount = std::clamp(propertyCount, 0, Room::PropertyCount);
    std::ranges::fill(rates, PropertyRates());
    // Rows start PropertyCount apart whatever the archive's row length: type 2 begins at 2 *
    // PropertyCount, even if only twenty entries are read there.
    for (int32_t type = 0; type < typeCount; ++type)
        archive.ReadBytes(&rates[size_t(type) * Room::PropertyCount], size_t(propertyCount) * sizeof(PropertyRates));
    archive.Read(links);
    std::vector<Door*> furtherDoors;  // which no map has
    archive.Read(furtherDoors);
    return true;
}

// True when the list names each record once.
template <typename Record>
static bool ListsAll(const std::vector<int32_t>& ids, const std::vector<std::unique_ptr<Record>>& records) {
    std::vector<bool> isListed(records.size());
    for (const int32_t id : ids) {
        // A negative id becomes huge through uint32_t and fails the size test, which must come
        // before the record is looked up.
        if (size_t(uint32_t(id)) >= records.size() || !records[id] || records[id]->id != id || isListed[id])
            return false;
        isListed[id] = true;
    }
    // The ids are distinct and name records by now, so equal numbers mean that none is left out:
    // with records 0, 2 and 3, the list 3, 0 falls short by one.
    return ids.size() == size_t(std::ranges::count_if(records, [](const auto& record) { return record != nullptr; }));
}

// Whether the records that were read fit together. What the other operations rely on is tested here, once.
bool Map::AreRecordsSound() const {
    const auto isThere = [](const auto& record) { return record != nullptr; };
    // Comes first because the code below follows the ids of both lists without testing for null.
    if (!ListsAll(roomIds, rooms) || !ListsAll(metaRoomIds, metaRooms)) return false;
    if (!std::ranges::all_of(doors, isThere) || !std::ranges::all_of(links, isThere)) return false;
    std::vector<int32_t> idsOfMetaRooms;
    for (const int32_t metaRoomId : metaRoomIds) {
        for (const int32_t id : GetMetaRoom(metaRoomId)->roomIds) {
            if (!GetRoom(id) || GetRoom(id)->metaRoomId != metaRoomId) return false;
            idsOfMetaRooms.push_back(id);
        }
    }
    // Together the metarooms must name each room once, so no room is in two of them or in none.
    if (!ListsAll(idsOfMetaRooms, rooms)) return false;

    // Each room lists exactly the doors that touch it.
    size_t listedCount = 0;
    for (const auto& door : doors) {
        const Room* const first = GetRoom(door->firstRoomId);
        const Room* const second = GetRoom(door->secondRoomId);
        const bool isVertical = door->orientation == Door::Vertical;
        if (!isVertical && door->orientation != Door::Horizontal) return false;
        bool isListedByFirst = first != nullptr;
        bool isListedBySecond = second != nullptr;
        // A wall has a room on one side only, and the other id must be exactly -1, not just one
        // without a room. A shared door needs two rooms, which may be the same one only at a seam.
        if (door->kind == Door::Wall) {
            if ((first ? door->secondRoomId : door->firstRoomId) != -1 || (!first && !second) || door->IsSeam())
                return false;
        } else if (door->kind != Door::Shared || !first || !second || (first == second && !door->IsSeam())) {
            return false;
        }
        if (door->IsSeam()) {
            // first is not null here, as a wall at a seam was refused above.
            if (!isVertical || !GetMetaRoom(first->metaRoomId)->wraps) return false;
            // A seam door is listed by one room only: the first when its offset is negative,
            // otherwise the second.
            isListedByFirst = door->seamOffset < 0;
            isListedBySecond = !isListedByFirst;
        }
        if (isListedByFirst && std::ranges::count(first->doors, door.get()) != 1) return false;
        if (isListedBySecond && std::ranges::count(second->doors, door.get()) != 1) return false;
        listedCount += size_t(isListedByFirst) + size_t(isListedBySecond);
    }
    // Each expected entry was found once, so equal totals prove that no room lists anything else.
    // Two rooms with three walls each and one shared door make 8 entries; a ninth in some list
    // would wrap the unsigned number round to a huge one, not to 0.
    for (const int32_t id : roomIds) listedCount -= GetRoom(id)->doors.size();
    return listedCount == 0;
}

// Makes a working map of the records, or returns false and leaves the resetting to Map::Read. The
// soundness test stands first because much of what follows uses ids without checking them. Empty
// places at the end of both arrays are then cut off.
bool Map::JoinRecords() {
    if (!AreRecordsSound()) return false;
    while (!rooms.empty() && !rooms.back()) rooms.pop_back();
    while (!metaRooms.empty() && !metaRooms.back()) metaRooms.pop_back();

    // Rooms that were deleted once left their links behind. Nobody but the other room knows of those.
    std::erase_if(links, [&](const auto& link) {
        Room* const ends[] = {GetRoom(link->firstRoomId), GetRoom(link->secondRoomId)};
        const auto knows = [&](const Room* room) { return room && std::ranges::count(room->links, link.get()) == 1; };
        // A link stays only between two different rooms that each list it once; false means keep.
        if (ends[0] != ends[1] && knows(ends[0]) && knows(ends[1])) return false;
        // A room that still lists the dropped link has its length in the perimeter: 300 with a
        // link of 40 becomes 260.
        for (Room* const room : ends)
            if (knows(room)) room->perimeter -= link->length;
        return true;
    });
    // Only now, since the step above counts entries in the old lists. Afterwards the rooms list
    // just the links that the map has kept.
    for (const int32_t id : roomIds) GetRoom(id)->links.clear();
    for (const auto& link : links)
        for (const int32_t id : {link->firstRoomId, link->secondRoomId}) GetRoom(id)->links.push_back(link.get());

    BuildSeamTable();
    for (const int32_t id : roomIds) {
        Room& room = *GetRoom(id);
        const auto isMissing = [&](int32_t otherId) { return !GetRoom(otherId); };
        std::erase_if(room.neighbours, isMissing);
        for (auto& side : room.sideNeighbours) std::erase_if(side, isMissing);
        RenewRoom(room);
    }
    SurveyMetaRooms();
    FindPropertiesInUse();

    const auto columns = CountGridLines(width, gridCellSize);
    const auto rows = CountGridLines(height, gridCellSize);
    // The saved grid is kept only if its columns and rows match what the map's size gives, no cell
    // is lacking and each id in it names a room.
    const bool isGridSound = columns == gridColumns && rows == gridRows &&
                             grid.size() == size_t(columns) * size_t(rows) &&
                             std::ranges::all_of(grid, [&](const auto& cell) {
                                 return std::ranges::all_of(cell, [&](int32_t id) { return GetRoom(id) != nullptr; });
                             });
    if (!isGridSound) BuildRoomGrid();
    for (const int32_t id : roomIds) AddRoomToGrid(*GetRoom(id));  // where a saved grid leaves a room out
    TopologyChanged();
    return std::ranges::all_of(metaRoomIds, [&](int32_t id) { return ValidateSeams(*GetMetaRoom(id)); });
}

// Marks a property when some room type has a rate for it or some room holds a value of it. The
// rooms are searched as well because a property without rates can still have a value.
void Map::FindPropertiesInUse() {
    // What is not a number differs from 0 too.
    propertiesInUse.fill(false);
    // rates holds one row per type, so the remainder gives the property: entry 3 * PropertyCount +
    // 5 belongs to property 5.
    for (size_t i = 0; i < rates.size(); ++i)
        if (rates[i].gain != 0 || rates[i].loss != 0 || rates[i].diffusion != 0)
            propertiesInUse[i % Room::PropertyCount] = true;
    for (const int32_t id : roomIds) {
        for (int32_t i = 0; i < Room::PropertyCount; ++i) {
            const RoomProperty& property = GetRoom(id)->properties[i];
            if (property.value != 0 || property.previousValue != 0 || property.earlierValue != 0 ||
                property.pendingEmission != 0)
                propertiesInUse[i] = true;
        }
    }
}
