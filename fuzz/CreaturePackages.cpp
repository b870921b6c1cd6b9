/*
 * MakeSeeds exports a creature, reads the package back and flattens its chunks into one string.
 * Run goes the other way: WritePackage turns the string into a package file, the package manager
 * reads the directory again, and the import gets the name of the first chunk. Append and Take are
 * the two sides of the text format, as Unwrap and WrapPayload are for archives. World, agents and
 * package directory outlast a run, so each run clears up first and counts the live agents at its
 * end.
 */
#include <cstdlib>
#include <filesystem>

#include "agents/manager/AgentManager.h"
#include "app/App.h"
#include "common/pray/PrayFile.h"
#include "common/pray/PrayManager.h"
#include "creature/CreatureExport.h"
#include "creature/CreatureFile.h"
#include "creature/CreatureImport.h"
#include "creature/genome/GenomeSlots.h"
#include "fuzz/CreatureWorld.h"
#include "fuzz/Fuzzer.h"
#include "fuzz/Payload.h"
#include "platform/Files.h"
#include "world/World.h"

// Whole packages of creatures. An input is a list of chunks, each with its type, the lengths of its name and its data,
// and these; archives stand in it as they are after decompression. So damage reaches the import and does not end at a
// checksum. The creature comes last: bytes that are lost there leave the other chunks whole. The first chunk has its
// name.

namespace {

// A type has no length in front, unlike name and data.
constexpr size_t typeSize = 4;

std::string GetPackageDirectory() {
    return DirectoryManager::GetMainDirectory(ExportedQuillarksDirectory);
}

// The length goes in front as four bytes in the order of the machine: "door" becomes 4, 0, 0, 0
// and its letters on a little-endian one, eight bytes in all.
void Append(std::string& input, std::string_view text) {
    const auto size = uint32_t(text.size());
    input.append(reinterpret_cast<const char*>(&size), sizeof size);
    input += text;
}

// Moves the view past what it returns. A length beyond the end is cut: with 1000 announced and ten
// bytes left, it returns those ten and leaves the view empty. An empty view gives an empty text,
// so damaged lengths need no check by the caller.
std::string Take(std::string_view& input) {
    uint32_t size = 0;
    std::memcpy(&size, input.data(), std::min(input.size(), sizeof size));
    input.remove_prefix(std::min(input.size(), sizeof size));
    const std::string text(input.substr(0, size));
    input.remove_prefix(text.size());
    return text;
}

bool IsArchive(std::string_view type) {
    return type == "CREA" || type == "GLST";
}

std::string Unwrap(const std::string& archive) {
    std::istringstream bytes(archive);
    QuillarksArchive reader(bytes);
    return SavePayload(
        [&](QuillarksArchive& writer) {
            // The exception at the end of the reader is caught inside the callback, so that
            // SavePayload can finish what was copied.
            try {
                for (;;) writer.Write(reader.Get<char>());
            } catch (const QuillarksArchive::Exception&) {
            }
        },
        reader.GetVersion());
}

std::vector<std::string> MakeSeeds() {
    QuillarksArchive::SetCompressionLevel(0);
    PrepareCreatureWorld();
    std::filesystem::create_directories(GetPackageDirectory());
    App::SetUpPrayDirectories();
    PrayManager& packages = GetPrayManager();
    packages.SetFileExtensions({"creature"});

    // She carries a child, and was photographed with it.
    const AgentHandle creature = MakeSkeleton();
    const std::string name = creature.AsCreature().GetMoniker();
    GenomeSlots& slots = creature.AsAgent().GetGenomeSlots();
    // Both sides of the cross are her own slot 0, so no second creature is needed for the child in
    // slot 1.
    slots.Cross(1, slots, 0, slots, 0, 0, 0, 0, 0, true);
    theWorld->GetHistories().GetHistory(name).events[0].photo = "door";
    CreatureExport{.type = {}, .path = GetPackageDirectory() + "seed.creature"}.Run(creature);
    // Without this the manager would not know the package that was just written.
    packages.Refresh();
    std::string seed;
    // EXPC stands first because Run imports the creature by the name of the first chunk.
    for (const std::string type : {"EXPC", "GLST", "GENE", "PHOT", "CREA"}) {
        for (const std::string_view chunk : packages.GetChunkNamesOfType(type)) {
            const std::string& data = *packages.GetChunk(chunk);
            seed += type;
            Append(seed, chunk);
            Append(seed, IsArchive(type) ? Unwrap(data) : data);
        }
    }
    return {seed};
}

void WritePackage(std::string_view input) {
    const std::string path = GetPackageDirectory() + "input.creature";
    // Each pass takes at least the four bytes of the type, so the loop ends; a rest of four bytes
    // or fewer is dropped.
    while (input.size() > typeSize) {
        const std::string type(input.substr(0, typeSize));
        input.remove_prefix(typeSize);
        const std::string name = Take(input);
        const std::string data = Take(input);
        int32_t version = 0;
        std::memcpy(&version, data.data(), std::min(data.size(), sizeof version));
        // An archive whose version is out of range is stored as it is, so the import also meets
        // data that is no archive.
        const bool isWrapped = IsArchive(type) && version >= 1 && version <= QuillarksArchive::CurrentVersion;
        PrayManager::AppendChunk(name, type, path, isWrapped ? WrapPayload(data) : data);
    }
}

void Run(const std::string& input) {
    // Genomes, histories and packages of the run before would otherwise change what this import
    // finds.
    ForgetCreatures();
    for (const auto& entry : std::filesystem::directory_iterator(GetPackageDirectory()))
        std::filesystem::remove_all(entry.path());
    const int32_t before = Agent::GetLiveAgentCount();
    WritePackage(input);
    GetPrayManager().Refresh();
    // Take works on a second view here, as WritePackage has its own copy. The minimum keeps substr
    // from throwing on an input shorter than a type.
    std::string_view names = std::string_view(input).substr(std::min(input.size(), typeSize));
    const std::string name = Take(names);
    CreatureImport::Ask(name);
    AgentHandle creature;
    CreatureImport::Run(name, true, creature);
    if (creature.IsValid()) {
        PlaceCreature(creature);
        LetLive(creature);
        if (creature.IsValid()) GetAgentManager().KillAgent(creature);
        // The handle lets go before the removals are flushed and the agents counted.
        creature.Clear();
    }
    GetAgentManager().FlushRemovals();
    if (Agent::GetLiveAgentCount() != before) std::abort();
}

const FuzzTarget target("creature-packages", MakeSeeds, Run, mostMemory);

}  // namespace
