/*
 * Script words set and read doors and links between rooms, and ask the map for ways from room to
 * room. A change that the map refuses is a run error, and one that it accepts is followed by a
 * refresh of the main camera. The questions for a way gather their operands in Ends, which hands
 * them to the map as one query. PNEA turns the search round: it looks for the nearest room that
 * holds a fitting agent.
 */
#include <set>
#include <unordered_map>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "display/cameras/MainCamera.h"
#include "script/commands/Handlers.h"
#include "world/map/Map.h"
#include "world/World.h"

// What joins rooms, and the ways through them.
namespace {

Map& GetMap() {
    return GetWorld().GetMap();
}

void Command_DOOR(ZELKMachine& machine) {
    // C++ does not fix the order in which arguments are evaluated, so at most one operand may be
    // read within the call itself. The same holds for LINK.
    const int32_t first = machine.FetchInteger();
    const int32_t second = machine.FetchInteger();
    if (!GetMap().SetDoorPermeability(first, second, machine.FetchInteger())) ThrowRunError(RunError::CannotSetDoor);
    GetMainCamera().Refresh();
}
int32_t IntegerRV_DOOR(ZELKMachine& machine) {
    const int32_t first = machine.FetchInteger();
    const int32_t second = machine.FetchInteger();
    const Door* const door = GetMap().FindDoor(first, second);
    if (!door) ThrowRunError(RunError::NoDoor);
    return door->permeability;
}

void Command_LINK(ZELKMachine& machine) {
    const int32_t first = machine.FetchInteger();
    const int32_t second = machine.FetchInteger();
    if (!GetMap().SetLinkStrength(first, second, machine.FetchInteger())) ThrowRunError(RunError::CannotSetLink);
    GetMainCamera().Refresh();
}
int32_t IntegerRV_LINK(ZELKMachine& machine) {
    const int32_t first = machine.FetchInteger();
    const int32_t second = machine.FetchInteger();
    if (!GetMap().GetRoom(first) || !GetMap().GetRoom(second)) ThrowRunError(RunError::NoRoomToLink);
    // Rooms that exist but are not linked have a strength of 0, and so has a room with itself.
    // Only a missing room is an error.
    const Link* const link = first == second ? nullptr : GetMap().FindLink(first, second);
    return link ? link->strength : 0;
}

// --- Ways ---

std::set<int32_t> FetchRoomTypes(ZELKMachine& machine) {
    const ZELKVar value = machine.FetchValue();
    if (!value.IsList()) ThrowRunError(RunError::NotAList);
    std::set<int32_t> types;
    // Elements that are not numbers are passed over, and repeated ones count once: 3, "a", 3 gives
    // just 3.
    for (const ZELKVar& type : value.GetList())
        if (type.IsNumber()) types.insert(type.GetInteger());
    return types;
}

// The operands that all questions for a way begin with.
struct Ends {
    // Members are initialised in the order of their declaration, whatever the order of this list.
    // To move a field is to change which operand it receives.
    explicit Ends(ZELKMachine& machine)
        : source(machine.FetchInteger()),
          destination(machine.FetchInteger()),
          permeability(machine.FetchInteger()),
          avoidedTypes(FetchRoomTypes(machine)) {}

    RouteQuery GetQuery() const { return {source, destination, permeability, avoidedTypes}; }

    // Read in this order.
    int32_t source;
    int32_t destination;
    int32_t permeability;
    std::set<int32_t> avoidedTypes;
};

int32_t IntegerRV_PATH(ZELKMachine& machine) {
    const Ends ends(machine);
    return GetMap().FindNextRoomOnRoute(ends.GetQuery(), GetWorld().worldTick);
}
int32_t IntegerRV_PATL(ZELKMachine& machine) {
    const Ends ends(machine);
    return GetMap().FindRouteLength(ends.GetQuery(), GetWorld().worldTick);
}

void Command_RUTE(ZELKMachine& machine) {
    const VariableOperand destination = machine.FetchVariableOperand();
    const Ends ends(machine);
    // The reference is taken only now, so that none is held while the other operands are read.
    // Both errors below come before SetList, and leave the variable as it was.
    ZELKVar& variable = machine.Confirm(destination);
    if (destination.elementDepth >= ZELKVar::DeepestList) ThrowRunError(RunError::ListTooDeep);
    std::vector<int32_t> route;
    GetMap().FindRoute(ends.GetQuery(), GetWorld().worldTick, route);
    if (route.size() > ZELKVar::LongestList) ThrowRunError(RunError::ListTooLong);
    variable.SetList(ZELKVar::List(route.begin(), route.end()));
}

AgentHandle AgentRV_PNEA(ZELKMachine& machine) {
    const int32_t source = machine.FetchInteger();
    const int32_t family = machine.FetchInteger();
    const int32_t genus = machine.FetchInteger();
    const int32_t species = machine.FetchInteger();
    const int32_t permeability = machine.FetchInteger();
    const std::set<int32_t> avoidedTypes = FetchRoomTypes(machine);

    std::vector<AgentHandle> agents;
    GetAgentManager().FindByClassifier({family, genus, species}, agents);
    std::unordered_map<int32_t, AgentHandle> firstInRoom;
    // The first agent found in a room stands for that room, and later ones are ignored. Agents in
    // no room gather under -1, which is taken out before the search.
    for (const AgentHandle& agent : agents) firstInRoom.try_emplace(agent.AsAgent().GetRoom(), agent);
    firstInRoom.erase(-1);
    if (firstInRoom.empty()) return {};
    // No single destination is given, hence -1: the function decides for each room whether the
    // search may end there. A room that it accepts is a key of the map, so the lookup below finds
    // an agent.
    const int32_t nearest = GetMap().FindNearestRoom({source, -1, permeability, avoidedTypes},
                                                     [&](int32_t room) { return firstInRoom.contains(room); });
    return nearest < 0 ? AgentHandle() : firstInRoom[nearest];
}

const RegisterHandlers registration = {
    {"DOOR", Command_DOOR},   {"DOOR", IntegerRV_DOOR}, {"LINK", Command_LINK}, {"LINK", IntegerRV_LINK},
    {"PATH", IntegerRV_PATH}, {"PATL", IntegerRV_PATL}, {"RUTE", Command_RUTE}, {"PNEA", AgentRV_PNEA},
};

}  // namespace
