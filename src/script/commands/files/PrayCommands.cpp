#include <algorithm>

#include "app/assets/AgentDependencies.h"
#include "app/assets/AssetInstaller.h"
#include "app/assets/PendingUpdates.h"
#include "common/pray/PrayManager.h"
#include "script/commands/Handlers.h"

// What packages hold. The manager's own errors say what is wrong with a resource.
namespace {

void Command_REFR(ZELKMachine&) {
    GetPrayManager().Refresh();
}

void Command_GARB(ZELKMachine& machine) {
    GetPrayManager().CollectCache(machine.FetchInteger() != 0);
}

int32_t IntegerRV_COUN(ZELKMachine& machine) {
    return int32_t(GetPrayManager().GetChunkNamesOfType(machine.FetchString()).size());
}

int32_t IntegerRV_TEST(ZELKMachine& machine) {
    return GetPrayManager().CheckChunk(machine.FetchString());
}

int32_t IntegerRV_SIZE(ZELKMachine& machine) {
    return int32_t(GetPrayManager().GetChunk(machine.FetchString())->size());
}

// --- Tags ---

int32_t IntegerRV_AGTI(ZELKMachine& machine) {
    const std::string resource = machine.FetchString();
    const std::string tag = machine.FetchString();
    int32_t value = machine.FetchInteger();
    GetPrayManager().GetTags(resource).GetInteger(tag, value);
    return value;
}

void StringRV_AGTS(ZELKMachine& machine, std::string& value) {
    const std::string resource = machine.FetchString();
    const std::string tag = machine.FetchString();
    value = machine.FetchString();
    GetPrayManager().GetTags(resource).GetString(tag, value);
}

// --- From one resource of a type to the next ---

enum class Direction { Back, Forward };
enum class AtTheEnd { Wrap, Stop };

template <Direction direction, AtTheEnd atTheEnd>
void Walk(ZELKMachine& machine, std::string& result) {
    const std::string type = machine.FetchString();
    const std::string known = machine.FetchString();
    std::vector<std::string_view> names = GetPrayManager().GetChunkNamesOfType(type);
    result.clear();
    if (names.empty()) return;
    if (direction == Direction::Back) std::reverse(names.begin(), names.end());
    const auto place = std::find(names.begin(), names.end(), known);
    if (place == names.end())
        result = names.front();
    else if (place + 1 != names.end())
        result = place[1];
    else if (atTheEnd == AtTheEnd::Wrap)
        result = names.front();
}

// --- Files that agents need ---

int32_t IntegerRV_DEPS(ZELKMachine& machine) {
    const std::string agent = machine.FetchString();
    const int32_t result = ScanAgentDependencies(agent, machine.FetchInteger() != 0);
    ClearDeferredAssetSet();
    return result;
}

int32_t IntegerRV_FILE(ZELKMachine& machine) {
    const std::string name = machine.FetchString();
    const DirectoryKind directory = GetDependencyDirectory(machine.FetchInteger());
    const bool install = machine.FetchInteger() != 0;
    return InstallDependencyFile(name, directory, install, "") ? 0 : 1;
}

const RegisterHandlers registration = {
    {"PRAY REFR", Command_REFR},
    {"PRAY GARB", Command_GARB},
    {"PRAY COUN", IntegerRV_COUN},
    {"PRAY TEST", IntegerRV_TEST},
    {"PRAY SIZE", IntegerRV_SIZE},
    {"PRAY AGTI", IntegerRV_AGTI},
    {"PRAY AGTS", StringRV_AGTS},
    {"PRAY PREV", Walk<Direction::Back, AtTheEnd::Wrap>},
    {"PRAY NEXT", Walk<Direction::Forward, AtTheEnd::Wrap>},
    {"PRAY BACK", Walk<Direction::Back, AtTheEnd::Stop>},
    {"PRAY FORE", Walk<Direction::Forward, AtTheEnd::Stop>},
    {"PRAY DEPS", IntegerRV_DEPS},
    {"PRAY FILE", IntegerRV_FILE},
};

}  // namespace
