#include <algorithm>
#include <cmath>
#include <cstring>

#include "common/ErrorReport.h"
#include "common/FileNames.h"
#include "common/FlightRecorder.h"
#include "creature/brain/Brain.h"
#include "creature/chemistry/Biochemistry.h"
#include "creature/Creature.h"
#include "persistence/DirectoryManager.h"
#include "persistence/MissingFolders.h"
#include "platform/Files.h"
#include "script/commands/creature/BrainDump.h"
#include "script/commands/Handlers.h"

// What a creature has learnt, in a file among the world's journals: the dendrites of one tract, then all chemicals.
namespace {

// Empty for a name of which nothing is left, and when there is no such directory.
std::string GetDumpPath(std::string name, bool create) {
    SanitiseFileName(name);
    std::string directory;
    const bool exists = DirectoryManager::GetWorldDirectoryVersion(JournalDirectory, directory, create);
    if (name.empty()) return {};
    if (exists && (create || platform::GetFileInfo(directory + name))) return directory + name;
    const std::string old = create ? "" : GetOldJournalDirectory(true);
    return old.empty() ? old : old + name;
}

// Null when there is no such tract: the file holds only chemicals then.
Tract* FindTract(const Brain& brain, int32_t number) {
    const std::vector<Tract*>& tracts = brain.GetTracts();
    return number >= 0 && size_t(number) < tracts.size() ? tracts[size_t(number)] : nullptr;
}

// The script goes on whatever happens to the file. The names of the sources stand in error reports.
template <typename Work>
void RunGuarded(const char* errorTag, const char* source, Work work) {
    constexpr int32_t otherError = 4;
    try {
        work();
    } catch (const BasicException& exception) {
        ShowExceptionError(exception, source);
    } catch (...) {
        ShowCatalogueError(errorTag, otherError, source);
    }
}

void Command_PLMD(ZELKMachine& machine) {
    const int32_t number = machine.FetchInteger();
    const std::string name = machine.FetchString();
    RunGuarded("PalmDump Error", "CreatureHandlers::Command_PLMD", [&] {
        const auto creature = GetTargetCreature(machine);
        std::string dump;
        if (const Tract* const tract = FindTract(creature->GetBrain(), number)) {
            AppendBytes(dump, int32_t(tract->dendrites.size()));
            for (const Dendrite& dendrite : tract->dendrites) AppendDendrite(dump, dendrite);
            dump += brainDumpEnd;
        }
        dump += creature->GetBiochemistry().DumpChemicals();
        const std::string path = GetDumpPath(name, true);
        if (path.empty() || !platform::WriteWholeFile(path, dump, platform::Flush::Later))
            FlightRecorder::Log(FlightRecorder::Error, "Could not write \"%s\" for PLMD", name);
    });
}

int32_t ReadInteger(std::string_view dump, size_t place) {
    int32_t value = 0;
    std::memcpy(&value, dump.data() + place, sizeof value);
    return value;
}

// Only into a tract that is built like the one that was written. The records are known to be there.
void ReadDendrites(std::string_view records, Tract& tract) {
    const auto isSame = [&](const Dendrite& dendrite) {
        const size_t place = dendriteDumpSize * size_t(&dendrite - tract.dendrites.data());
        const DendriteIds ids(dendrite);
        return std::memcmp(records.data() + place, &ids, sizeof ids) == 0;
    };
    if (!std::ranges::all_of(tract.dendrites, isSame)) return;
    for (Dendrite& dendrite : tract.dendrites) {
        StateVariables weights;
        std::memcpy(&weights, records.data() + sizeof(DendriteIds), sizeof weights);
        for (size_t i = 0; i < weights.size(); ++i)
            if (std::isfinite(weights[i])) dendrite.weights[i] = weights[i];
        records.remove_prefix(dendriteDumpSize);
    }
}

// The part of the dump behind the tract; empty when it ends before.
std::string_view ReadTract(std::string_view dump, Tract& tract) {
    constexpr size_t start = sizeof(int32_t);
    if (dump.size() < start) return {};
    const int32_t count = ReadInteger(dump, 0);
    if (count < 0 || (dump.size() - start) / dendriteDumpSize < size_t(count)) return {};
    const size_t length = dendriteDumpSize * size_t(count);
    if (size_t(count) == tract.dendrites.size()) ReadDendrites(dump.substr(start, length), tract);
    return dump.substr(std::min(dump.size(), start + length + brainDumpEnd.size()));
}

void Command_PLMU(ZELKMachine& machine) {
    const int32_t number = machine.FetchInteger();
    const std::string name = machine.FetchString();
    RunGuarded("PalmUndump Error", "CreatureHandlers::Command_PLMU", [&] {
        const auto creature = GetTargetCreature(machine);
        const std::string path = GetDumpPath(name, false);
        const auto dump = path.empty() ? std::nullopt : platform::ReadWholeFile(path);
        if (!dump) return;
        std::string_view rest = *dump;
        if (Tract* const tract = FindTract(creature->GetBrain(), number)) rest = ReadTract(rest, *tract);
        creature->GetBiochemistry().UndumpChemicals(rest);
    });
}

const RegisterHandlers registration = {{"PLMD", Command_PLMD}, {"PLMU", Command_PLMU}};

}  // namespace
