/*
 * Lets scripts add, delete and classify rooms, find them by place or metaroom, and measure their
 * distance and slope. The map owns the rooms; the handlers fetch arguments, ask the map and turn
 * its answer into a value or a run error. For an unknown room some throw through the local
 * GetRoom, while others ask the map directly and answer with a substitute such as -1. Changes to
 * the set of rooms are followed by a refresh of the main camera.
 */
#include "agents/Agent.h"
#include "common/Numbers.h"
#include "display/cameras/MainCamera.h"
#include "script/commands/Handlers.h"
#include "world/map/Map.h"
#include "world/World.h"

namespace {

Map& GetMap() {
    return GetWorld().GetMap();
}

const Room& GetRoom(int32_t id) {
    const Room* const room = GetMap().GetRoom(id);
    if (!room) ThrowRunError(RunError::NoRoom);
    return *room;
}

int32_t IntegerRV_ADDR(ZELKMachine& machine) {
    // One statement for each argument keeps the order in which the script gives them; C++ does not
    // fix the order of evaluation within a call's argument list.
    const int32_t metaRoom = machine.FetchInteger();
    const int32_t left = machine.FetchInteger();
    const int32_t right = machine.FetchInteger();
    const int32_t leftCeiling = machine.FetchInteger();
    const int32_t rightCeiling = machine.FetchInteger();
    const int32_t leftFloor = machine.FetchInteger();
    const int32_t rightFloor = machine.FetchInteger();
    int32_t id = -1;
    if (!GetMap().AddRoom(metaRoom, left, right, leftCeiling, rightCeiling, leftFloor, rightFloor, id))
        ThrowRunError(RunError::CannotAddRoom);
    GetMainCamera().Refresh();
    return id;
}

void Command_DELR(ZELKMachine& machine) {
    const bool isDeleted = GetMap().DeleteRoom(machine.FetchInteger());
    // The camera is refreshed before the error is thrown, so this happens after a failed deletion
    // as well.
    GetMainCamera().Refresh();
    if (!isDeleted) ThrowRunError(RunError::CannotDeleteRoom);
}

void Command_RTYP(ZELKMachine& machine) {
    const int32_t id = machine.FetchInteger();
    if (!GetMap().SetRoomType(id, machine.FetchInteger())) ThrowRunError(RunError::CannotSetRoomType);
}
int32_t IntegerRV_RTYP(ZELKMachine& machine) {
    // Reading an unknown room gives -1, while setting its type is a run error.
    const Room* const room = GetMap().GetRoom(machine.FetchInteger());
    return room ? room->type : -1;
}

int32_t IntegerRV_ROOM(ZELKMachine& machine) {
    return FetchLiveAgent(machine)->GetRoom();
}

int32_t IntegerRV_GRAP(ZELKMachine& machine) {
    const float x = machine.FetchFloat();
    const float y = machine.FetchFloat();
    const Map& map = GetMap();
    const bool isInside = x >= 0 && x < map.GetWidth() && y >= 0 && y < map.GetHeight();
    RoomsAtPoint found;
    return isInside && map.FindRoomsAtPoint({x, y}, found) ? found.chosenId : -1;
}

void StringRV_RLOC(ZELKMachine& machine, std::string& location) {
    const Room& room = GetRoom(machine.FetchInteger());
    // The same order as the arguments of ADDR after the metaroom: left, right, both ceilings, both
    // floors.
    location = FormatText("%d %d %d %d %d %d", RoundToInteger(room.floorLeft.x), RoundToInteger(room.floorRight.x),
                          RoundToInteger(room.ceilingLeft.y), RoundToInteger(room.ceilingRight.y),
                          RoundToInteger(room.floorLeft.y), RoundToInteger(room.floorRight.y));
}

void StringRV_ERID(ZELKMachine& machine, std::string& ids) {
    const int32_t id = machine.FetchInteger();
    const MetaRoom* const metaRoom = GetMap().GetMetaRoom(id);
    // An id of -1 asks for the rooms of the whole map; other unknown ids are errors. Each id gets
    // a space in front, so rooms 3 and 7 give " 3 7".
    if (!metaRoom && id != -1) ThrowRunError(RunError::NoMetaRoomOfRooms);
    for (const int32_t room : metaRoom ? metaRoom->roomIds : GetMap().GetRoomIds()) ids += " " + std::to_string(room);
}

float FloatRV_TORX(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const int32_t id = machine.FetchInteger();
    if (id < 0) return 0;
    const Room* const room = GetMap().GetRoom(id);
    // The metaroom is named only when the target is in it too; otherwise -1 goes to the map in its
    // place.
    const bool isSame = room && target->GetMetaRoom() == room->metaRoomId;
    return GetMap().WrappedDeltaX(isSame ? room->metaRoomId : -1, target->GetAreaInWorld().left,
                                  room ? room->centre.x : 0);
}
float FloatRV_TORY(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const int32_t id = machine.FetchInteger();
    if (id < 0) return 0;
    const Room* const room = GetMap().GetRoom(id);
    // Measured from the target's top edge and positive downwards: a centre at 300 and a top at 250
    // give 50.
    return (room ? room->centre.y : 0) - target->GetAreaInWorld().top;
}

float FloatRV_SLPE(ZELKMachine& machine) {
    const int32_t id = machine.FetchInteger();
    const bool goesLeft = machine.FetchInteger() != 0;
    const Room& room = GetRoom(id);
    // Corners are rounded first and subtracted in 64 bits, so that far apart coordinates cannot
    // overflow. A floor from (100, 200) to (300, 250) has a slope of 50 / 200 = 0.25, or -0.25 for
    // someone going left. A width of 0 is answered before the division.
    const int64_t width = int64_t(RoundToInteger(room.floorRight.x)) - RoundToInteger(room.floorLeft.x);
    if (width == 0) return 0;
    const int64_t height = int64_t(RoundToInteger(room.floorRight.y)) - RoundToInteger(room.floorLeft.y);
    const float slope = float(height) / float(width);
    return goesLeft ? -slope : slope;
}

const RegisterHandlers registration = {
    {"ADDR", IntegerRV_ADDR}, {"DELR", Command_DELR},   {"RTYP", Command_RTYP},  {"RTYP", IntegerRV_RTYP},
    {"ROOM", IntegerRV_ROOM}, {"GRAP", IntegerRV_GRAP}, {"RLOC", StringRV_RLOC}, {"ERID", StringRV_ERID},
    {"TORX", FloatRV_TORX},   {"TORY", FloatRV_TORY},   {"SLPE", FloatRV_SLPE},
};

}  // namespace
