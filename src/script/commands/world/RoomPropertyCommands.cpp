/*
 * Reads and changes the properties that spread between rooms, sets their rates, links them to
 * agent categories and runs the spreading by hand. The map holds the values and rates, agents hold
 * what they emit, and the agent manager holds the category links. DOCA brings agents and map
 * together: for each property in turn the emitters act first, then the map takes its step.
 */
#include <algorithm>
#include <array>
#include <bit>
#include <vector>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "creature/AgentCategories.h"
#include "script/commands/Handlers.h"
#include "script/machine/ScriptTime.h"
#include "world/map/Map.h"
#include "world/World.h"

// Heat, light, smells and whatever else spreads from room to room.
namespace {

Map& GetMap() {
    return GetWorld().GetMap();
}

void Command_PROP(ZELKMachine& machine) {
    const int32_t room = machine.FetchInteger();
    const int32_t property = machine.FetchInteger();
    if (!GetMap().SetRoomProperty(room, property, machine.FetchFloat())) ThrowRunError(RunError::CannotSetProperty);
}
float FloatRV_PROP(ZELKMachine& machine) {
    const int32_t room = machine.FetchInteger();
    const int32_t property = machine.FetchInteger();
    float value = 0;
    // A negative room reads as 0 without an error; other failures of the map are reported.
    if (room >= 0 && !GetMap().GetRoomProperty(room, property, value)) ThrowRunError(RunError::NoProperty);
    return value;
}

void Command_ALTR(ZELKMachine& machine) {
    int32_t room = machine.FetchInteger();
    const int32_t property = machine.FetchInteger();
    const float change = machine.FetchFloat();
    // Only -1 stands for the room of the target. Other values go to the map as they are, which
    // decides whether they are valid.
    if (room == -1) {
        room = GetTarget(machine)->GetRoom();
        if (room < 0) ThrowRunError(RunError::TargetInNoRoom);
    }
    if (!GetMap().AdjustRoomProperty(room, property, change)) ThrowRunError(RunError::CannotAlterProperty);
}

void Command_RATE(ZELKMachine& machine) {
    const int32_t roomType = machine.FetchInteger();
    const int32_t property = machine.FetchInteger();
    const float gain = machine.FetchFloat();
    const float loss = machine.FetchFloat();
    const float diffusion = machine.FetchFloat();
    if (!GetMap().SetPropertyRates(roomType, property, gain, loss, diffusion)) ThrowRunError(RunError::CannotSetRates);
}
void StringRV_RATE(ZELKMachine& machine, std::string& text) {
    const int32_t roomType = machine.FetchInteger();
    const PropertyRates* const rates = GetMap().GetPropertyRates(roomType, machine.FetchInteger());
    if (!rates) ThrowRunError(RunError::NoRates);
    text = FormatText(" %g %g %g", rates->gain, rates->loss, rates->diffusion);
}

// The search to run is passed in as a pointer to a member of Map, so that HIRP and LORP share
// their fetching and their treatment of bad input. A negative room gives -1 without an error.
int32_t FindNeighbour(ZELKMachine& machine, bool (Map::*find)(int32_t, int32_t, int32_t, int32_t&) const,
                      RunError missing) {
    const int32_t room = machine.FetchInteger();
    const int32_t property = machine.FetchInteger();
    const int32_t directions = machine.FetchInteger();
    int32_t found = -1;
    if (room >= 0 && !(GetMap().*find)(room, property, directions, found)) ThrowRunError(missing);
    return found;
}
int32_t IntegerRV_HIRP(ZELKMachine& machine) {
    return FindNeighbour(machine, &Map::FindHighestNeighbour, RunError::NoRoomForHighest);
}
int32_t IntegerRV_LORP(ZELKMachine& machine) {
    return FindNeighbour(machine, &Map::FindLowestNeighbour, RunError::NoRoomForLowest);
}

// --- Smells ---

void Command_EMIT(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const int32_t property = machine.FetchInteger();
    const float amount = machine.FetchFloat();
    // The value -1 passes as well. DOCA leaves out agents whose property is negative, so such an
    // agent emits nothing there.
    if (property < -1 || property >= Room::PropertyCount) ThrowRunError(RunError::CannotEmit);
    target->RequestEmission(property, amount);
}

void Command_CACL(ZELKMachine& machine) {
    const int32_t family = machine.FetchInteger();
    const int32_t genus = machine.FetchInteger();
    const int32_t species = machine.FetchInteger();
    const int32_t property = machine.FetchInteger();
    // One number other than 0 is enough to name a category; three zeros are refused.
    if (property < 0 || property >= Room::PropertyCount || (family == 0 && genus == 0 && species == 0))
        ThrowRunError(RunError::CannotLinkCategory);
    auto& links = GetAgentManager().categoryLinks;
    const int32_t category = theAgentCategories.Find({family, genus, species});
    // Creatures walk after navigable smells: no two for the same thing.
    for (int32_t other = 0; other < Room::PropertyCount; ++other)
        if (category >= 0 && other != property && links[size_t(other)] == category && Map::IsNavigableProperty(other))
            ThrowRunError(RunError::CannotLinkCategory);
    links[size_t(property)] = category;
}

// --- Steps by hand ---

// Bit by bit: what is no number can be compared, too.
std::vector<uint32_t> GetAllProperties() {
    std::vector<uint32_t> values;
    for (const int32_t room : GetMap().GetRoomIds())
        for (int32_t property = 0; property < Room::PropertyCount; ++property) {
            // Starting from 0 gives every room and property an entry even when the map has no
            // answer, so two lists of the same rooms can be compared place by place.
            float value = 0;
            GetMap().GetRoomProperty(room, property, value);
            // As floats, NaN would differ from itself, and a list that holds one would never equal
            // its copy, so DOCA could not end early.
            values.push_back(std::bit_cast<uint32_t>(value));
        }
    return values;
}

void Command_DOCA(ZELKMachine& machine) {
    const int32_t rounds = machine.FetchInteger();
    if (rounds <= 0) return;
    // Emitters are gathered once and sorted by property, so that a step visits only those it
    // concerns instead of all agents. The groups are not renewed between rounds.
    std::array<std::vector<AgentHandle>, Room::PropertyCount> emitters;
    GetAgentManager().ForEachAgent([&](const Agent& agent) {
        const int32_t property = agent.GetEmittedProperty();
        if (agent.GetEmissionAmount() > 0 && property >= 0) emitters[size_t(property)].push_back(agent.GetSelfHandle());
    });
    const auto runRound = [&] {
        // The counter only sees to it that a round has as many steps as there are properties.
        // Which one is due is asked of the map anew before each step.
        for (int32_t step = 0; step < Room::PropertyCount; ++step) {
            for (const AgentHandle& agent : emitters[size_t(GetMap().GetNextPropertyIndex())])
                agent.AsAgent().EmitOnce();
            GetMap().StepRoomProperties();
        }
    };
    // What a round has not changed stays as it is, however many follow. That is looked at now and then.
    int64_t nextComparison = 64;
    for (int64_t round = 1; round <= rounds; ++round) {
        CheckScriptTime();
        if (round < nextComparison) {
            runRound();
            continue;
        }
        // Comparing costs two copies of all values, so the gaps grow by half each time: rounds 64,
        // 96, 144, 216 and so on. In between, rounds run without a look.
        nextComparison = round + round / 2;
        const std::vector<uint32_t> before = GetAllProperties();
        runRound();
        // A round that changed nothing makes the remaining ones pointless.
        if (GetAllProperties() == before) return;
    }
}

void Command_CALC(ZELKMachine&) {
    // Clearing has to come first, or it could wipe out what the agents put back.
    GetMap().ClearNavigableProperties();
    GetAgentManager().ForEachAgent([](Agent& agent) { agent.RenewEmission(); });
}

const RegisterHandlers registration = {
    {"PROP", Command_PROP},  {"PROP", FloatRV_PROP},   {"ALTR", Command_ALTR},   {"RATE", Command_RATE},
    {"RATE", StringRV_RATE}, {"HIRP", IntegerRV_HIRP}, {"LORP", IntegerRV_LORP}, {"EMIT", Command_EMIT},
    {"CACL", Command_CACL},  {"DOCA", Command_DOCA},   {"CALC", Command_CALC},
};

}  // namespace
