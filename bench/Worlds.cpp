/*
 * Measures the agent manager and the saving of worlds at a size of 20,000 agents. Each benchmark
 * first builds a Game, which makes a directory of its own, points the configuration at it, and
 * fills the global world through AddAgents. The benchmarks then work on that world and on the
 * global agent manager, and pause the clock where they must rebuild what an iteration has used up.
 * The Game has to outlive the loop, because its destructor frees the world and deletes the
 * directory.
 */
#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>
#include <optional>
#include <sstream>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "app/App.h"
#include "common/ConfigFile.h"
#include "persistence/DirectoryManager.h"
#include "persistence/QuillarksArchive.h"
#include "platform/KnownFiles.h"
#include "tests/display/SpriteBytes.h"
#include "tests/world/GameTexts.h"
#include "world/World.h"

// Worlds full of agents: saving, loading, and finding agents in them. In a chain, each agent holds the next one and is
// stored around it.

namespace {

constexpr int32_t agentCount = 20'000;

void MakeWorld() {
    // Frees the old world before the new one is constructed. The assignment alone would build the
    // new world while the old one still existed.
    theWorld.reset();
    theWorld = std::make_unique<World>();
    theWorld->ResetToNewWorld();
}

void AddAgents(bool asChain) {
    AgentHandle last;
    for (int32_t i = 0; i < agentCount; ++i) {
        auto* const agent = new Agent;
        // Species repeat every 400 agents and genera every 20, so a species occurs with one genus
        // only. Agent 1234 gets genus 14 and species 34, and stands at x = 34 * 20 = 680, y = 3 *
        // 20 = 60.
        agent->classifier = Classifier(2, i % 20, i % 400);
        agent->position = {float(i % 400) * 20, float(i / 400) * 20};
        for (size_t variable = 0; variable < 10; ++variable)
            agent->variables[variable].SetInteger(i * int32_t(variable));
        // The earlier agent is given the later one, so the chain runs from the first agent to the
        // last. Variables 0 to 9 already hold the integers, which leaves 10 free for the link. In
        // the first round there is no earlier agent, and the handle is not valid.
        if (asChain && last.IsValid()) last.AsAgent().variables[10].SetAgent(agent->GetSelfHandle());
        last = agent->GetSelfHandle();
        GetAgentManager().RegisterAgent(last);
    }
}

// A game with nothing in it but the world "Bench".
class Game {
  public:
    // The order matters. The old directory is remembered before the change, and the paths after it
    // are relative to bench-game. The settings are made after loading, so that they replace what a
    // file may hold, and before the directory manager reads them. The catalogue file is closed at
    // the end of its statement, before the refresh.
    explicit Game(bool asChain) : before(std::filesystem::current_path()) {
        setenv("OZM_UNATTENDED", "1", 1);
        std::filesystem::create_directories("bench-game/My Worlds/Bench");
        std::filesystem::current_path("bench-game");
        MachineConfig().Load("machine.cfg");
        MachineConfig().Set("Main Directory", ".");
        UserConfig().Load("user.cfg");
        UserConfig().Set("SplitDirectory", "0");
        std::filesystem::create_directory("Catalogue");
        std::ofstream("Catalogue/game.catalogue") << MakeGameTexts();
        DirectoryManager::ReadFromConfigurationFiles();
        GetApp().RefreshCatalogue();
        MakeWorld();
        theWorld->name = "Bench";
        AddAgents(asChain);
    }
    ~Game() {
        // The world goes while its directory is still the current one. The path bench-game is
        // relative to the former directory, so the return must come before the removal.
        theWorld.reset();
        std::filesystem::current_path(before);
        std::filesystem::remove_all("bench-game");
    }

  private:
    std::filesystem::path before;
};

void WorldSave(benchmark::State& state) {
    const Game game(state.range(0) != 0);
    for (auto _ : state)
        if (!theWorld->Save()) state.SkipWithError("not saved");
}

void WorldLoad(benchmark::State& state) {
    const Game game(state.range(0) != 0);
    // Writes the world once, outside the timing, so that there is something to load.
    theWorld->Save();
    for (auto _ : state) {
        state.PauseTiming();
        // Each load starts from an empty world. Freeing the agents of the load before is kept out
        // of the result.
        MakeWorld();
        state.ResumeTiming();
        if (!theWorld->Load("Bench", false, false)) state.SkipWithError("not loaded");
    }
}

// Agents that share twenty pictures, which lie there in the compressed form. Each one looks for its own in all forms
// and places when it is read: on the disk, or in what is known of it.
void ReadAgentsWithPictures(benchmark::State& state) {
    const Game game(false);
    // Drops the agents that Game has added, since this benchmark makes its own, with pictures.
    GetAgentManager().KillAllAgents();
    std::filesystem::create_directory("Images");
    std::ostringstream saved;
    {
        QuillarksArchive archive(saved, QuillarksArchive::CurrentVersion);
        for (int32_t i = 0; i < agentCount; ++i) {
            const std::string picture = "leaf" + std::to_string(i % 20);
            // The first twenty rounds write leaf0 to leaf19, each before the first agent that uses
            // it. Later rounds find their file already there.
            if (i < 20)
                std::ofstream("Images/" + picture + ".c16", std::ios::binary)
                    << MakeSpriteFile(3, {MakeCompressedImage(8, std::vector<uint16_t>(64, 5))});
            archive.Write(GetAgentManager().CreateSimpleAgent({2, 1, i % 400}, {picture, 1, 0, i}));
        }
        archive.Close();
    }
    std::vector<AgentHandle> read;
    for (auto _ : state) {
        {
            // Declared before the archive, so it lasts until all agents are read. It is built anew
            // in each iteration, and that cost is part of the time.
            std::optional<platform::KnownFiles> known;
            if (state.range(0) != 0) known.emplace();
            std::istringstream stream(saved.str());
            QuillarksArchive archive(stream);
            for (int32_t i = 0; i < agentCount; ++i) read.push_back(archive.Get<AgentHandle>());
        }
        state.PauseTiming();
        // Ends the agents just read, so that they do not pile up from one iteration to the next.
        // The handles are then cleared, or the next round would treat them again.
        for (const AgentHandle& agent : read) agent.AsAgent().MakeGarbage();
        read.clear();
        state.ResumeTiming();
    }
}

void KillAllAgents(benchmark::State& state) {
    const Game game(false);
    for (auto _ : state) {
        GetAgentManager().KillAllAgents();
        state.PauseTiming();
        // Restores the full number for the next iteration. The first one uses the agents from
        // Game.
        AddAgents(false);
        state.ResumeTiming();
    }
}

void FindByClassifier(benchmark::State& state) {
    const Game game(false);
    const Classifier query(2, int32_t(state.range(0)), int32_t(state.range(1)));
    std::vector<AgentHandle> found;
    for (auto _ : state) {
        found.clear();
        GetAgentManager().FindByClassifier(query, found);
        benchmark::DoNotOptimize(found.data());
    }
    // The list is emptied at the start of each search, so this is the result of the last search
    // and not a sum. AddAgents makes 1,000 agents of genus 3, of which 50 have species 3.
    state.counters["found"] = double(found.size());
}

void BirthAndDeath(benchmark::State& state) {
    const Game game(false);
    for (auto _ : state) {
        auto* const agent = new Agent;
        agent->classifier = Classifier(2, 3, 3);
        GetAgentManager().RegisterAgent(agent->GetSelfHandle());
        GetAgentManager().KillAgent(agent->GetSelfHandle());
        // Done in each iteration, so that dead agents do not gather while the benchmark runs.
        GetAgentManager().FlushRemovals();
    }
}

BENCHMARK(WorldSave)->ArgName("chain")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(WorldLoad)->ArgName("chain")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadAgentsWithPictures)->ArgName("known")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(KillAllAgents)->Unit(benchmark::kMillisecond);
BENCHMARK(FindByClassifier)->ArgNames({"genus", "species"})->Args({3, 3})->Args({3, 0})->Args({0, 3});
BENCHMARK(BirthAndDeath);

}  // namespace
