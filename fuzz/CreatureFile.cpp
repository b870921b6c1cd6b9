/*
 * Two targets share this code. One reads an archived agent, puts it into the world, lets it live,
 * saves and kills it, and then compares the number of live agents with that from before. The other
 * reads a list of histories and offers them to the world. In both, an input starts with the
 * archive version as four raw bytes, which HasVersion checks before WrapPayload makes an archive
 * of the input again.
 */
#include "creature/CreatureFile.h"

#include <cstdlib>
#include <filesystem>

#include "agents/AgentTransfer.h"
#include "agents/manager/AgentManager.h"
#include "creature/genome/GenomeSlots.h"
#include "creature/genome/Moniker.h"
#include "fuzz/CreatureWorld.h"
#include "fuzz/Fuzzer.h"
#include "fuzz/Payload.h"
#include "world/World.h"

// Creatures from strangers, as their packages hold them after decompression: the creature itself, and its histories.
// Whoever is accepted must live on, be saved again, and end.

namespace {

// The same in every run: an input that is tried again must find the genome of its creature.
void Rename(const AgentHandle& creature, const std::string& moniker) {
    // The file is copied under its new name before slot 0 takes that name, so the slot does not
    // name a genome that has no file.
    const std::filesystem::path genome = GenomeFilePath(creature.AsCreature().GetMoniker());
    std::filesystem::copy(genome, genome.parent_path() / MonikerFileName(moniker));
    creature.AsAgent().GetGenomeSlots().Set(0, moniker);
}

std::vector<std::string> MakeCreatureSeeds() {
    QuillarksArchive::SetCompressionLevel(0);
    PrepareCreatureWorld();
    std::vector<std::string> seeds;
    for (const AgentHandle& creature : {MakeSkeleton(), MakePlainCreature()}) {
        // Each gets a name of its own, since copy throws when the target file is already there.
        Rename(creature, creature.IsSkeletalCreature() ? "001-fern-x" : "001-reed-x");
        // Two creatures in two versions make four seeds.
        for (const int32_t version : {QuillarksArchive::CompatibleVersion, QuillarksArchive::CurrentVersion})
            seeds.push_back(SavePayload(
                [&](QuillarksArchive& archive) {
                    archive.SetCloneMode(QuillarksArchive::CloneAlone);
                    archive.Write(creature);
                },
                version));
        GetAgentManager().KillAgent(creature);
    }
    // The creatures of the seeds must be gone before a run counts: one that left during a run
    // would make the numbers differ and abort it.
    GetAgentManager().FlushRemovals();
    return seeds;
}

// A short input leaves the upper bytes zero: on a little-endian machine the single byte 1 reads as
// version 1. An empty input gives 0 and is refused.
bool HasVersion(const std::string& input) {
    int32_t version = 0;
    std::memcpy(&version, input.data(), std::min(input.size(), sizeof version));
    return version >= 1 && version <= QuillarksArchive::CurrentVersion;
}

// A refusal comes back as an empty handle, which RunCreature skips. Exceptions that are not a
// BasicException pass through and end the program.
AgentHandle ReadCreature(const std::string& input) {
    try {
        return ReadAgent(WrapPayload(input), QuillarksArchive::CloneAlone, CreatureLoad::MostBytesOfArchive);
    } catch (const BasicException&) {
        return {};
    }
}

void RunCreature(const std::string& input) {
    PrepareCreatureWorld();
    if (!HasVersion(input)) return;
    const int32_t before = Agent::GetLiveAgentCount();
    if (const AgentHandle agent = ReadCreature(input); agent.IsValid()) {
        LayDownAgent(agent);
        // The archive may hold an agent that is no creature, and AsCreature is not for those.
        if (agent.IsCreature()) agent.AsCreature().RebuildFromGenome();
        GetAgentManager().RegisterAgent(agent);
        PlaceCreature(agent);
        LetLive(agent);
        // It may have died in LetLive, so the handle is asked again before each further use.
        if (agent.IsValid()) WriteAgent(agent, QuillarksArchive::CloneAlone);
        if (agent.IsValid()) GetAgentManager().KillAgent(agent);
    }
    GetAgentManager().FlushRemovals();
    // Refused inputs are counted too: agents that were built before the exception must also be
    // gone.
    if (Agent::GetLiveAgentCount() != before) std::abort();
}

std::vector<std::string> MakeHistorySeeds() {
    PrepareCreatureWorld();
    // Both histories have the same moniker, so the second meets one that was accepted just before.
    std::vector<CreatureHistory> histories(2);
    for (CreatureHistory& history : histories) {
        history.moniker = "001-fern-x";
        history.AddEvent(LifeEvent::Conceived, "a", "b", false);
        history.AddEvent(LifeEvent::Photographed, "", "", false);
        history.events[1].photo = "photo";
    }
    std::istringstream stream(WriteHistories(histories));
    QuillarksArchive reader(stream);
    const int32_t version = reader.GetVersion();
    std::string payload(reinterpret_cast<const char*>(&version), sizeof version);
    try {
        // The loop has no other end than the exception that the reader throws when its bytes run
        // out.
        for (;;) payload.push_back(reader.Get<char>());
    } catch (const QuillarksArchive::Exception&) {
    }
    return {payload};
}

void RunHistories(const std::string& input) {
    PrepareCreatureWorld();
    if (!HasVersion(input)) return;
    try {
        for (const CreatureHistory& history : ReadHistories(WrapPayload(input)))
            theWorld->GetHistories().AcceptHistory(history.moniker, history, true);
    } catch (const BasicException&) {
    }
    // Also reached after an exception, so that the next input does not meet the histories of this
    // one.
    theWorld->GetHistories().GetAll().clear();
}

const FuzzTarget creature("creatures", MakeCreatureSeeds, RunCreature, mostMemory);
const FuzzTarget histories("creature-histories", MakeHistorySeeds, RunHistories, mostMemory);

}  // namespace
