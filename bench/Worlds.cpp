#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "app/App.h"
#include "common/ConfigFile.h"
#include "persistence/DirectoryManager.h"
#include "tests/world/GameTexts.h"
#include "world/World.h"

// Worlds full of agents: saving, loading, and finding agents in them. In a chain, each agent holds the next one and is
// stored around it.

namespace {

constexpr int32_t agentCount = 20'000;

void MakeWorld() {
    theWorld.reset();
    theWorld = std::make_unique<World>();
    theWorld->ResetToNewWorld();
}

void AddAgents(bool asChain) {
    AgentHandle last;
    for (int32_t i = 0; i < agentCount; ++i) {
        auto* const agent = new Agent;
        agent->classifier = Classifier(2, i % 20, i % 400);
        agent->position = {float(i % 400) * 20, float(i / 400) * 20};
        for (size_t variable = 0; variable < 10; ++variable)
            agent->variables[variable].SetInteger(i * int32_t(variable));
        if (asChain && last.IsValid()) last.AsAgent().variables[10].SetAgent(agent->GetSelfHandle());
        last = agent->GetSelfHandle();
        GetAgentManager().RegisterAgent(last);
    }
}

// A game with nothing in it but the world "Bench".
class Game {
  public:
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
    theWorld->Save();
    for (auto _ : state) {
        state.PauseTiming();
        MakeWorld();
        state.ResumeTiming();
        if (!theWorld->Load("Bench", false, false)) state.SkipWithError("not loaded");
    }
}

void KillAllAgents(benchmark::State& state) {
    const Game game(false);
    for (auto _ : state) {
        GetAgentManager().KillAllAgents();
        state.PauseTiming();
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
    state.counters["found"] = double(found.size());
}

void BirthAndDeath(benchmark::State& state) {
    const Game game(false);
    for (auto _ : state) {
        auto* const agent = new Agent;
        agent->classifier = Classifier(2, 3, 3);
        GetAgentManager().RegisterAgent(agent->GetSelfHandle());
        GetAgentManager().KillAgent(agent->GetSelfHandle());
        GetAgentManager().FlushRemovals();
    }
}

BENCHMARK(WorldSave)->ArgName("chain")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(WorldLoad)->ArgName("chain")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(KillAllAgents)->Unit(benchmark::kMillisecond);
BENCHMARK(FindByClassifier)->ArgNames({"genus", "species"})->Args({3, 3})->Args({3, 0})->Args({0, 3});
BENCHMARK(BirthAndDeath);

}  // namespace
