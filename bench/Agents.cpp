/*
 * Times the update of a large crowd and measures the heap it takes. Building a Crowd fills the
 * global language tables if they are empty, makes a new world, installs the timer script if there
 * is one and registers the agents. Its end drops the world, so two crowds must not overlap.
 */
#include <benchmark/benchmark.h>
#include <malloc.h>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "agents/ScriptEvents.h"
#include "common/Catalogue.h"
#include "script/compiler/MacroScript.h"
#include "script/compiler/ZELKCompiler.h"
#include "script/language/DispatchTables.h"
#include "script/language/LanguageAssembly.h"
#include "script/scriptorium/Scriptorium.h"
#include "tests/world/GameTexts.h"
#include "world/World.h"

// The part of a tick that belongs to the agents, in a world of 10,000.

namespace {

constexpr int32_t agentCount = 10'000;

class Crowd {
  public:
    explicit Crowd(const char* timerScript) {
        setenv("OZM_UNATTENDED", "1", 1);
        // The tables are global and outlive the world, so only the first crowd fills them.
        if (theZELKDescription.GetTables().empty()) {
            RegisterLanguageTables(theZELKDescription, {});
            FillDispatchTables(theZELKDescription);
        }
        theCatalogue.Clear();
        theCatalogue.ReadText(MakeGameTexts(), "bench");
        theWorld = std::make_unique<World>();
        theWorld->ResetToNewWorld();
        if (*timerScript) {
            std::unique_ptr<MacroScript> script = ZELKCompiler().Compile(timerScript);
            // The classifier matches the one given to the agents below, which ties the script to
            // them.
            script->SetClassifier(Classifier(2, 3, 4, ScriptEvent::Timer));
            theWorld->GetScriptorium().InstallScript(script);
        }
        for (int32_t number = 0; number < agentCount; ++number) {
            auto* const agent = new Agent;
            agent->classifier = Classifier(2, 3, 4);
            // A grid of 400 to a row, 20 apart: number 401 lands at 20, 20.
            agent->position = {float(number % 400) * 20, float(number / 400) * 20};
            agent->unplaced = false;
            agent->timerRate = *timerScript ? 1 : 0;
            GetAgentManager().RegisterAgent(agent->GetSelfHandle());
        }
    }
    ~Crowd() { theWorld.reset(); }

    static void Update() {
        GetAgentManager().ForEachAgent([](Agent& agent) { agent.Update(); });
    }
};

void UpdateAgents(benchmark::State& state, const char* timerScript) {
    // Kept only for its lifetime: it builds the world before the loop and drops it after.
    const Crowd crowd(timerScript);
    for (auto _ : state) Crowd::Update();
}

void MemoryOfAgents(benchmark::State& state) {
    for (auto _ : state) {
        const size_t before = mallinfo2().uordblks;
        const Crowd crowd("setv va00 1");
        // One update runs the timers before the heap is read, so what a first script run leaves
        // allocated counts too. The world and the script are in the figure as well, shared out
        // over the agents.
        Crowd::Update();
        state.counters["bytes each"] = double(mallinfo2().uordblks - before) / agentCount;
    }
}

BENCHMARK_CAPTURE(UpdateAgents, idle, "")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(UpdateAgents, timer, "setv va00 1 addv va00 2 doif va00 > 2 setv va01 va00 endi")
    ->Unit(benchmark::kMillisecond);
BENCHMARK(MemoryOfAgents)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
