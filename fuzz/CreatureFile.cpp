#include "creature/CreatureFile.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "agents/AgentTransfer.h"
#include "agents/manager/AgentManager.h"
#include "app/App.h"
#include "common/ConfigFile.h"
#include "creature/CreatureAgent.h"
#include "creature/genome/Genome.h"
#include "creature/genome/GenomeSlots.h"
#include "fuzz/Fuzzer.h"
#include "fuzz/Payload.h"
#include "platform/Process.h"
#include "tests/display/SpriteBytes.h"
#include "world/World.h"

// Creatures from strangers, as their packages hold them after decompression: the creature itself, and its histories.
// Whoever is accepted must live on, be saved again, and end.

namespace {

void PrepareWorld() {
    if (theWorld) return;
    setenv("OZM_UNATTENDED", "1", 1);
    for (const char* const folder : {"Catalogue", "Images", "Genetics"})
        std::filesystem::create_directories(std::string("fuzz-game/") + folder);
    for (const char* const name : {"engine", "meadow", "words"})
        std::filesystem::copy(std::string("games/meadow/catalogue/") + name + ".catalogue", "fuzz-game/Catalogue",
                              std::filesystem::copy_options::overwrite_existing);
    std::ofstream("fuzz-game/Images/door.s16", std::ios::binary)
        << MakeSpriteFile(1, std::vector(2, MakePlainImage(4, std::vector<uint16_t>(16, 5))));
    MachineConfig().Load("fuzz-game/machine.cfg");
    MachineConfig().Set("Main Directory", "./fuzz-game");
    UserConfig().Load("fuzz-game/user.cfg");
    UserConfig().Set("SplitDirectory", "0");
    DirectoryManager::ReadFromConfigurationFiles();
    GetApp().RefreshCatalogue();
    theWorld = std::make_unique<World>();
    theWorld->ResetToNewWorld();
    theWorld->name = "Pond";
    // Before the agent manager, which it needs to the end.
    std::atexit([] { theWorld.reset(); });
}

AgentHandle MakeCreature() {
    const auto games = std::filesystem::path(platform::GetProgramPath()).parent_path() / "games/meadow/Genetics";
    auto* const egg = new Agent;
    const AgentHandle held = egg->GetSelfHandle();
    egg->GetGenomeSlots().Load(1, (games / "meadling.gen").string(), "meadling.gen");
    const AgentHandle creature =
        GetAgentManager().CreateCreatureAgent(4, held, 1, Genome::Female, 1, AgentAppearance{"door", 2, 0, 100});
    egg->MakeGarbage();
    return creature;
}

std::vector<std::string> MakeCreatureSeeds() {
    QuillarksArchive::SetCompressionLevel(0);
    PrepareWorld();
    const AgentHandle creature = MakeCreature();
    std::vector<std::string> seeds;
    for (const int32_t version : {39, 66})
        seeds.push_back(SavePayload(
            [&](QuillarksArchive& archive) {
                archive.SetCloneMode(QuillarksArchive::CloneAlone);
                archive.Write(creature);
            },
            version));
    DiscardAgent(creature);
    return seeds;
}

bool HasVersion(const std::string& input) {
    int32_t version = 0;
    std::memcpy(&version, input.data(), std::min(input.size(), sizeof version));
    return version >= 1 && version <= QuillarksArchive::CurrentVersion;
}

void RunCreature(const std::string& input) {
    PrepareWorld();
    if (!HasVersion(input)) return;
    const int32_t before = Agent::GetLiveAgentCount();
    try {
        const AgentHandle agent = ReadAgent(WrapPayload(input), QuillarksArchive::CloneAlone);
        if (agent.IsValid()) {
            LayDownAgent(agent);
            GetAgentManager().RegisterAgent(agent);
            for (int tick = 0; tick < 8; ++tick)
                if (agent.IsValid() && !agent.Get()->halted) agent.Get()->Update();
            if (agent.IsValid()) WriteAgent(agent, QuillarksArchive::CloneAlone);
            if (agent.IsValid()) GetAgentManager().KillAgent(agent);
        }
    } catch (const BasicException&) {
    }
    GetAgentManager().FlushRemovals();
    if (Agent::GetLiveAgentCount() != before) std::abort();
}

std::vector<std::string> MakeHistorySeeds() {
    PrepareWorld();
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
        for (;;) payload.push_back(reader.Get<char>());
    } catch (const QuillarksArchive::Exception&) {
    }
    return {payload};
}

void RunHistories(const std::string& input) {
    PrepareWorld();
    if (!HasVersion(input)) return;
    try {
        for (const CreatureHistory& history : ReadHistories(WrapPayload(input)))
            theWorld->GetHistories().AcceptHistory(history.moniker, history, true);
    } catch (const BasicException&) {
    }
    theWorld->GetHistories().GetAll().clear();
}

const FuzzTarget creature("creatures", MakeCreatureSeeds, RunCreature);
const FuzzTarget histories("creature-histories", MakeHistorySeeds, RunHistories);

}  // namespace
