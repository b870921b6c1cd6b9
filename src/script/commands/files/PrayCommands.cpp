/*
 * Lets scripts look through the resources in packages, read their tags, install files that agents
 * need, and move creatures out to files and back in. Handlers take their operands off the machine
 * in the order in which the script gives them, so the order of the Fetch calls must stay. Nearly
 * all of them go through the one shared PrayManager, which knows the files as of its last scan.
 * Export and import therefore end with Refresh, so that the next command sees what they changed on
 * disk.
 */
#include <algorithm>
#include <span>

#include "app/assets/AgentDependencies.h"
#include "app/assets/AssetInstaller.h"
#include "app/assets/PendingUpdates.h"
#include "common/Catalogue.h"
#include "common/ConfigFile.h"
#include "common/Dialect.h"
#include "common/FileNames.h"
#include "common/pray/PrayManager.h"
#include "creature/Creature.h"
#include "creature/CreatureExport.h"
#include "creature/CreatureImport.h"
#include "creature/histories/CreatureHistories.h"
#include "platform/Files.h"
#include "script/commands/Handlers.h"
#include "world/World.h"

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
    // The script's own number goes in as the starting value, so it is the answer wherever
    // GetInteger leaves it untouched.
    int32_t value = machine.FetchInteger();
    GetPrayManager().GetTags(resource).GetInteger(tag, value);
    return value;
}

void StringRV_AGTS(ZELKMachine& machine, std::string& value) {
    const std::string resource = machine.FetchString();
    const std::string tag = machine.FetchString();
    // The fallback is put into the result itself, and GetString writes over it when it has
    // something.
    value = machine.FetchString();
    GetPrayManager().GetTags(resource).GetString(tag, value);
}

// --- From one resource of a type to the next ---

enum class Direction { Back, Forward };
// What a walk gives after the last name: the first one again, or an empty text.
enum class AtTheEnd { Wrap, Stop };

// With the names A, C and E, going forward from C gives E and going back gives A. Forward from E,
// Wrap gives A and Stop gives an empty text. A name that is not in the list, such as B, starts the
// walk: at A when going forward, at E when going back.
template <Direction direction, AtTheEnd atTheEnd>
void Walk(ZELKMachine& machine, std::string& result) {
    const std::string type = machine.FetchString();
    const std::string known = machine.FetchString();
    const std::span<const std::string_view> names = GetPrayManager().GetChunkNamesOfType(type);
    result.clear();
    // An empty list must leave here, or size() - 1 below would wrap round to a huge index.
    if (names.empty()) return;
    constexpr bool isForward = direction == Direction::Forward;
    const size_t first = isForward ? 0 : names.size() - 1;
    const size_t last = names.size() - 1 - first;
    // The binary search relies on sorted names. For an unknown name it gives the place where that
    // name would stand, perhaps one past the end, so the size is checked before names[place] is
    // read.
    const auto place = size_t(std::ranges::lower_bound(names, known) - names.begin());
    if (place == names.size() || names[place] != known)
        result = names[first];
    else if (place != last)
        result = names[isForward ? place + 1 : place - 1];
    else if (atTheEnd == AtTheEnd::Wrap)
        result = names[first];
}

// --- Files that agents need ---

int32_t IntegerRV_DEPS(ZELKMachine& machine) {
    const std::string agent = machine.FetchString();
    const int32_t result = ScanAgentDependencies(agent, machine.FetchInteger() != 0);
    // The deferred set feeds the report of PRAY INJT. This command has no report, so it leaves
    // nothing behind in the set.
    ClearDeferredAssetSet();
    return result;
}

int32_t IntegerRV_FILE(ZELKMachine& machine) {
    const std::string name = machine.FetchString();
    const DirectoryKind directory = GetDependencyDirectory(machine.FetchInteger());
    const bool install = machine.FetchInteger() != 0;
    return InstallDependencyFile(name, directory, install, "") ? 0 : 1;
}

// --- Creatures ---

// The name is for people: nobody looks for the file by it.
std::string MakeExportPath(const std::string& moniker, const std::string& creatureName, bool isExtended) {
    constexpr size_t longestName = 100;
    constexpr std::string_view extra = "export_extra_extension";
    // A creature called Ann with the moniker 1-x ends up as Ann_1_x.creature, one without a name
    // as 1_x.creature.
    std::string name = creatureName.substr(0, longestName);
    if (!name.empty()) name += "_";
    name += moniker;
    if (theCatalogue.HasTag(extra)) name += theCatalogue.GetText(extra, 0);
    name += isExtended ? ".lxcreature" : ".creature";
    // What follows a hyphen is taken for a language.
    std::ranges::replace(name, '-', '_');
    // Only the bare file name is cleaned. The directory comes in front afterwards, so its
    // separators and hyphens stay as they are.
    SanitiseFileName(name);
    return DirectoryManager::GetMainDirectory(ExportedQuillarksDirectory, true) + name;
}

enum class ExportForm { Suitable, Compatible };

// Writes the target creature to a file of its own and returns the result of CreatureExport::Run,
// whatever it is. Format and path must be settled before Run.
template <ExportForm form>
int32_t Export(ZELKMachine& machine) {
    CreatureExport creatureExport;
    creatureExport.type = machine.FetchString();
    const auto creature = GetTargetCreature(machine);
    int32_t isAlwaysCompatible = 0;
    UserConfig().GetInteger("CompatibleExports", isAlwaysCompatible);
    // The extended format needs all three: PRAY EXPO, CompatibleExports at 0 or not set, and a
    // creature or dialect that calls for it. PRAY EXPV gets the plain one in any case. This comes
    // before the path, whose extension depends on it.
    creatureExport.isExtended = form == ExportForm::Suitable && isAlwaysCompatible == 0 &&
                                (creature->NeedsExtendedFormat() || theDialect != Dialect::Standard);
    const std::string moniker = creature->GetMoniker();
    const std::string& name = GetWorld().GetHistories().GetHistory(moniker).name;
    // The first choice. If it is taken, the loop below tries the moniker with _2, then _3, until a
    // path is free.
    creatureExport.path = MakeExportPath(moniker, name, creatureExport.isExtended);
    creatureExport.isItsOwn = machine.ownr == machine.targ;
    // The player has put it there since the last scan. It may hold the same creature.
    if (platform::GetFileInfo(creatureExport.path)) GetPrayManager().Refresh();
    // Whoever takes a creature in takes its file away, and would take along what else is in there.
    for (int32_t number = 2; platform::GetFileInfo(creatureExport.path); ++number)
        creatureExport.path = MakeExportPath(moniker + "_" + std::to_string(number), name, creatureExport.isExtended);
    const CreatureExport::Result result = creatureExport.Run(creature.GetHandle());
    // After any other result the creature has not been exported, so the world keeps its entry.
    if (result == CreatureExport::Done) GetWorld().ForgetGuest(moniker);
    GetPrayManager().Refresh();
    return result;
}

int32_t IntegerRV_IMPO(ZELKMachine& machine) {
    const std::string name = machine.FetchString();
    // Only 1 imports; any other number merely asks. The second number is fetched in both cases, as
    // the script gives it in both.
    const bool isQuestion = machine.FetchInteger() != 1;
    const bool keepsPackage = machine.FetchInteger() == 1;
    AgentHandle creature;
    const int32_t result = isQuestion ? CreatureImport::Ask(name) : CreatureImport::Run(name, keepsPackage, creature);
    // A question does not fill the handle, so targ loses its former agent even then.
    machine.targ = creature;
    if (creature.IsValid()) creature.AsAgent().StopAllScripts();
    GetPrayManager().Refresh();
    return result;
}

// The four walks are one template: PREV and NEXT wrap round, BACK and FORE stop at the end.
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
    {"PRAY EXPO", Export<ExportForm::Suitable>},
    {"PRAY EXPV", Export<ExportForm::Compatible>},
    {"PRAY IMPO", IntegerRV_IMPO},
};

}  // namespace
