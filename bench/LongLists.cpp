/*
 * Times scripts and queries that touch thousands of agents or files. Each benchmark builds a Game,
 * which moves into a folder of its own, reads its settings there and makes a world with one room.
 * Agents come in through Add, scripts run to their end through Run, and preparation between passes
 * is kept out of the timing. The working directory and the world belong to the whole process, so
 * only one Game may live at a time.
 */
#include <benchmark/benchmark.h>

#include <filesystem>

#include "agents/Agent.h"
#include "agents/kinds/Vehicle.h"
#include "agents/manager/AgentManager.h"
#include "bench/RunScript.h"
#include "common/Catalogue.h"
#include "common/ConfigFile.h"
#include "creature/histories/CreatureHistories.h"
#include "persistence/DirectoryManager.h"
#include "script/scriptorium/Scriptorium.h"
#include "tests/world/GameTexts.h"
#include "world/map/Map.h"
#include "world/World.h"

// What scripts do once for each of thousands: the time of all of them together grows no faster than their number.

namespace {

// A game in an empty folder, and one agent whose scripts run.
class Game {
  public:
    // The old directory is kept before the constructor changes it, as the destructor has to return
    // there.
    Game() : before(std::filesystem::current_path()) {
        setenv("OZM_UNATTENDED", "1", 1);
        std::filesystem::create_directories("bench-lists");
        // Entered before the settings are loaded, because their file names are relative. The
        // values set below must in turn be there before DirectoryManager reads them.
        std::filesystem::current_path("bench-lists");
        MachineConfig().Load("machine.cfg");
        MachineConfig().Set("Main Directory", ".");
        UserConfig().Load("user.cfg");
        UserConfig().Set("SplitDirectory", "0");
        DirectoryManager::ReadFromConfigurationFiles();
        theCatalogue.Clear();
        theCatalogue.ReadText(MakeGameTexts(), "bench");
        theWorld = std::make_unique<World>();
        theWorld->ResetToNewWorld();
        Map& map = theWorld->GetMap();
        int32_t metaRoom, room;
        map.SetSize(1000, 1000);
        map.AddMetaRoom(0, 0, 1000, 1000, "", metaRoom);
        map.AddRoom(metaRoom, 0, 1000, 0, 0, 1000, 1000, room);
    }
    ~Game() {
        theWorld.reset();
        // Back first, then remove: the name of the folder is relative to the directory it was made
        // in.
        std::filesystem::current_path(before);
        std::filesystem::remove_all("bench-lists");
    }

    static AgentHandle Add(Agent* agent, const Classifier& kind) {
        agent->classifier = kind;
        agent->unplaced = false;
        agent->MoveTo({100, 100});
        GetAgentManager().RegisterAgent(agent->GetSelfHandle());
        return agent->GetSelfHandle();
    }
    // Drives the machine in slices until it stops, so a script of any length ends within one call.
    // A script that never stops would hold the benchmark here for good.
    static void Run(const std::string& source) {
        const std::unique_ptr<MacroScript> script = Compile(source);
        ZELKMachine machine;
        Start(machine, *script);
        while (!machine.IsStopped()) machine.UpdateVM(1000);
    }

  private:
    std::filesystem::path before;
};

// All float on one agent.
void EndFloating(benchmark::State& state) {
    const Game game;
    for (auto _ : state) {
        state.PauseTiming();
        const AgentHandle anchor = Game::Add(new Agent, {2, 3, 5});
        for (int64_t left = state.range(0); left > 0; --left) {
            Agent& agent = Game::Add(new Agent, {2, 3, 4}).AsAgent();
            agent.SetAttributes(Agent::Floatable);
            // The bond is entered on both sides: the agent knows its target, and the anchor lists
            // its dependents.
            agent.floatTarget = anchor;
            anchor.AsAgent().floatDependents.push_back(agent.GetSelfHandle());
        }
        state.ResumeTiming();
        // The anchor is 2 3 5 and not among the agents listed here, so it is still there while
        // those that float on it end one by one.
        Game::Run("enum 2 3 4 kill targ next");
    }
}

// All ride in one vehicle, which ends before them or after them.
void EndRide(benchmark::State& state, const char* end) {
    const Game game;
    for (auto _ : state) {
        state.PauseTiming();
        const AgentHandle vehicle = Game::Add(new Vehicle, {3, 1, 1});
        vehicle.AsVehicle().cabin = {0, 0, 500, 500};
        for (int64_t left = state.range(0); left > 0; --left)
            vehicle.AsVehicle().PickUp(Game::Add(new Agent, {2, 3, 4}));
        state.ResumeTiming();
        Game::Run(end);
        state.PauseTiming();
        // Clears what the script has left, the vehicle or its passengers, so that the next pass
        // starts with an empty world.
        GetAgentManager().KillAllAgents();
        state.ResumeTiming();
    }
}

void AskWhoIsLeft(benchmark::State& state) {
    const Game game;
    for (int64_t left = state.range(0); left > 0; --left) Game::Add(new Agent, {2, 3, 4});
    // One event gives the history something to answer from, in a world full of agents that are not
    // creatures.
    theWorld->GetHistories().GetHistory("001-fern").AddEvent(LifeEvent::Conceived, "", "");
    for (auto _ : state) benchmark::DoNotOptimize(theWorld->GetHistories().OutOfWorldStatus("001-fern"));
}

void WriteJournals(benchmark::State& state) {
    const Game game;
    for (auto _ : state) {
        state.PauseTiming();
        // An empty folder for each pass, so that files are created and not overwritten.
        std::filesystem::remove_all("Journal");
        std::filesystem::create_directory("Journal");
        state.ResumeTiming();
        // Each turn opens a file named after the counter, writes the counter into it and closes
        // it. The test comes after the step, so 1000 gives the names 0 to 999.
        Game::Run(
            "setv va00 0 loop sets va01 vtos va00 file oope 1 va01 0 outv va00 file oclo addv va00 1 untl va00 ge " +
            std::to_string(state.range(0)));
    }
}

// Four times the agents should take about four times as long; much more means that each one
// searches through the others.
BENCHMARK(EndFloating)->Arg(4000)->Arg(16000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(EndRide, passengers, "enum 2 3 4 kill targ next")
    ->Arg(4000)
    ->Arg(16000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(EndRide, vehicle, "enum 3 1 1 kill targ next")->Arg(4000)->Arg(16000)->Unit(benchmark::kMillisecond);
BENCHMARK(AskWhoIsLeft)->Arg(5000)->Unit(benchmark::kMicrosecond);
BENCHMARK(WriteJournals)->Arg(1000)->Arg(4000)->Unit(benchmark::kMillisecond);

}  // namespace
