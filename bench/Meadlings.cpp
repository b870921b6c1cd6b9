/*
 * Times a flock of creatures from a copy of the sample game as they live, grow and think. A Flock
 * moves into the copy, loads its settings, makes a world with one long room, adds the creatures
 * and lets 100 ticks pass. Tick is the one way time moves on, and it also keeps the longest tick
 * seen. World, clock and working directory are shared by the whole process, so flocks have to
 * follow one another and not overlap.
 */
#include <benchmark/benchmark.h>
#include <time.h>

#include <algorithm>
#include <filesystem>

#include "agents/manager/AgentManager.h"
#include "app/App.h"
#include "common/ConfigFile.h"
#include "common/GameClock.h"
#include "creature/body/BodyPartFiles.h"
#include "creature/body/SkeletalCreature.h"
#include "creature/brain/Brain.h"
#include "creature/faculties/LifeFaculty.h"
#include "creature/genome/GenomeSlots.h"
#include "persistence/DirectoryManager.h"
#include "platform/Process.h"
#include "script/language/DispatchTables.h"
#include "script/language/LanguageAssembly.h"
#include "script/language/SyntaxFile.h"
#include "script/language/ZELKDescription.h"
#include "world/map/Map.h"
#include "world/World.h"

// The sample game's creatures, many on one floor: what they take of a tick, and how long the longest tick gets when all
// come of age at once. Processor time of the thread, as other programs may be busy.

namespace fs = std::filesystem;

namespace {

double GetThreadMilliseconds() {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

class Flock {
  public:
    explicit Flock(int64_t size) : before(fs::current_path()) {
        setenv("OZM_UNATTENDED", "1", 1);
        // Clears what a run that was broken off may have left, so that the copy starts fresh.
        fs::remove_all("bench-flock");
        fs::copy(fs::path(platform::GetProgramPath()).parent_path() / "games/meadow", "bench-flock",
                 fs::copy_options::recursive);
        fs::current_path("bench-flock");
        fs::create_directories("My Worlds/Bench");
        MachineConfig().Load("machine.cfg");
        UserConfig().Load("user.cfg");
        DirectoryManager::ReadFromConfigurationFiles();
        // An earlier flock may have filled these from a folder that has since been removed and
        // copied anew.
        ClearBodyPartFileCaches();
        GetApp().RefreshCatalogue();
        if (theZELKDescription.GetTables().empty()) {
            RegisterLanguageTables(theZELKDescription, {});
            FillDispatchTables(theZELKDescription);
        }
        theWorld = std::make_unique<World>();
        theWorld->ResetToNewWorld();
        theWorld->name = "Bench";
        int32_t metaRoom = 0, room = 0;
        theWorld->GetMap().SetSize(8000, 2000);
        theWorld->GetMap().AddMetaRoom(0, 0, 8000, 1000, "", metaRoom);
        theWorld->GetMap().AddRoom(metaRoom, 0, 8000, 0, 0, 800, 800, room);
        // Spreads the flock evenly: 50 stand 140 apart from 300 to 7160, and 200 stand 35 apart up
        // to 7265, all within the 8000 of the room. The sexes take turns.
        for (int64_t i = 0; i < size; ++i) Add(float(300 + i * 7000 / size), i % 2 == 0 ? 1 : 2);
        for (int32_t tick = 0; tick < 100; ++tick) Tick();
    }
    ~Flock() {
        // The world goes while its folder is still the current one. The folder can be removed by
        // its relative name only after the way back.
        theWorld.reset();
        fs::current_path(before);
        fs::remove_all("bench-flock");
    }

    void Tick() {
        const double start = GetThreadMilliseconds();
        // Moved on before the update, so that agents which look at the clock see the new tick.
        ++theClock.myTickCount;
        GetAgentManager().ForEachAgent([](Agent& agent) { agent.Update(); });
        longestTick = std::max(longestTick, GetThreadMilliseconds() - start);
    }
    void ComeOfAge() {
        for (const AgentHandle& meadling : meadlings) meadling.AsCreature().GetLifeFaculty().ForceAgeing();
    }
    // True once each tail tip shows the age of its creature's stage of life. That one part stands
    // for the whole body, which takes several ticks to change.
    bool AreGrown() const {
        return std::ranges::all_of(meadlings, [](const AgentHandle& meadling) {
            const SkeletalCreature& creature = meadling.AsSkeletalCreature();
            return creature.GetBodyPart(BodyPart::TailTip)->kind.age == creature.GetLifeFaculty().GetStage();
        });
    }

    std::vector<AgentHandle> meadlings;
    double longestTick = 0;

  private:
    void Add(float place, int32_t sex) {
        // Only lends its genome to the new creature. It is never registered and ends with this
        // call.
        Agent egg;
        egg.GetGenomeSlots().Load(1, "Genetics/fern.gen", "fern.gen");
        const AgentHandle added = GetAgentManager().CreateCreature(4, egg.GetSelfHandle(), 1, sex, 0);
        SkeletalCreature& creature = added.AsSkeletalCreature();
        while (!creature.IsGrown() && creature.ExpressOwnSkeletalGenes()) continue;
        // Comes after the loop that expresses genes until the body is grown or no more can be
        // done, so the first tick does not have to build it.
        GetAgentManager().RegisterCreature(added);
        creature.attributes = Agent::SufferCollisions | Agent::SufferPhysics;
        creature.unplaced = false;
        // The feet start 10 above the floor at 800, and physics does the rest.
        creature.MoveDownFoot({place, 790});
        meadlings.push_back(added);
    }

    fs::path before;
};

void LiveTogether(benchmark::State& state) {
    Flock flock(state.range(0));
    for (auto _ : state) flock.Tick();
}

// Each stage of life on its own: grown bodies have other images than young ones.
void GrowTogether(benchmark::State& state) {
    Flock flock(state.range(0));
    // Brings the flock to the stage before the one that is timed: 1 skips the loop, 4 ages them
    // three times.
    for (int64_t stage = 1; stage < state.range(1); ++stage) {
        flock.ComeOfAge();
        while (!flock.AreGrown()) flock.Tick();
    }
    // The ticks so far, those of the constructor among them, must not count as the longest.
    flock.longestTick = 0;
    int32_t ticks = 0;
    for (auto _ : state) {
        flock.ComeOfAge();
        // The number of ticks depends on how fast the bodies are made, so it is counted and
        // reported next to the time.
        for (; !flock.AreGrown(); ++ticks) flock.Tick();
    }
    state.counters["ticks"] = ticks;
    state.counters["longest ms"] = flock.longestTick;
}

void ThinkOnce(benchmark::State& state) {
    Flock flock(1);
    Brain& brain = flock.meadlings[0].AsCreature().GetBrain();
    // No tick runs in between, so the brain works on what the first 100 ticks have left it.
    for (auto _ : state) brain.Update();
}

BENCHMARK(LiveTogether)->Arg(50)->Arg(200)->Unit(benchmark::kMillisecond);
// Held to one iteration, since each pass ages the flock by a further stage and would measure
// another one.
BENCHMARK(GrowTogether)
    ->ArgNames({"meadlings", "stage"})
    ->Args({50, 1})
    ->Args({50, 4})
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(ThinkOnce)->Unit(benchmark::kMicrosecond);

}  // namespace
