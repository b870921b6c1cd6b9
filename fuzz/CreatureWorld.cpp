/*
 * Builds one small world for the whole process, makes creatures in it and moves its time on.
 * PrepareCreatureWorld has to come first, because the other functions rely on theWorld and on the
 * files it writes below fuzz-game. MakeSkeleton goes through PlaceCreature and LetLive itself;
 * creatures from an input are put through the same two by the targets. ForgetCreatures clears
 * files and histories between runs but leaves the world standing.
 */
#include "fuzz/CreatureWorld.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "agents/manager/AgentManager.h"
#include "app/App.h"
#include "common/GameClock.h"
#include "creature/genome/Genome.h"
#include "creature/genome/GenomeSlots.h"
#include "creature/histories/CreatureHistories.h"
#include "fuzz/GameFolder.h"
#include "platform/Process.h"
#include "tests/creature/GenomeText.h"
#include "tests/creature/SkeletonFiles.h"
#include "world/map/Map.h"
#include "world/World.h"

void WriteGameFile(const std::string& name, const std::string& bytes) {
    std::ofstream("fuzz-game/" + name, std::ios::binary) << bytes;
}

void PrepareCreatureWorld() {
    if (theWorld) return;
    // The folders come first: neither copy nor an output stream creates a missing one.
    for (const char* const folder : {"Catalogue", "Images", "Genetics", "Body Data", "Overlay Data"})
        std::filesystem::create_directories(std::string("fuzz-game/") + folder);
    for (const char* const name : {"engine", "meadow", "words"})
        std::filesystem::copy(std::string("games/meadow/catalogue/") + name + ".catalogue", "fuzz-game/Catalogue");
    WriteGameFile("Images/door.s16",
                  MakeSpriteFile(1, std::vector(2, MakePlainImage(4, std::vector<uint16_t>(16, 5)))));
    WriteSkeletonFiles(WriteGameFile);
    WriteGameFile("Genetics/skeleton.gen", MakeGenomeFile(std::vector<TestGene>()));
    UseFuzzGame();
    // The name is asked for at each call, so it follows theWorld and is empty while there is none.
    DirectoryManager::SetCurrentWorldName([] { return theWorld ? theWorld->name : std::string(); });
    GetApp().RefreshCatalogue();
    theWorld = std::make_unique<World>();
    theWorld->ResetToNewWorld();
    theWorld->name = "Pond";
    std::filesystem::create_directories("fuzz-game/My Worlds/Pond");
    int32_t metaRoom = 0, room = 0;
    // Metaroom and room both reach from 1000 to 2000 in each direction. The foot that
    // PlaceCreature sets at 1500, 1990 is thus in the middle, ten above the bottom.
    theWorld->GetMap().AddMetaRoom(1000, 1000, 1000, 1000, "", metaRoom);
    theWorld->GetMap().AddRoom(metaRoom, 1000, 2000, 1000, 1000, 2000, 2000, room);
    // Before the agent manager, which it needs to the end.
    std::atexit([] { theWorld.reset(); });
}

// A bare agent that only carries a genome, in the slot 1 that the callers name when they create a
// creature from it. They must also turn it into garbage afterwards.
static AgentHandle MakeEgg(const std::string& genome) {
    auto* const egg = new Agent;
    egg->GetGenomeSlots().Load(1, genome, "egg.gen");
    return egg->GetSelfHandle();
}

std::string GetMeadlingPath() {
    // Found from the program, not from the working directory, which is a temporary folder during
    // the runs.
    return std::filesystem::path(platform::GetProgramPath()).parent_path() / "games/meadow/Genetics/meadling.gen";
}

AgentHandle MakePlainCreature() {
    const AgentHandle egg = MakeEgg(GetMeadlingPath());
    const AgentHandle creature =
        GetAgentManager().CreateCreatureAgent(4, egg, 1, Genome::Female, 1, AgentAppearance{"door", 2, 0, 100});
    egg.AsAgent().MakeGarbage();
    return creature;
}

AgentHandle MakeSkeleton() {
    const AgentHandle egg = MakeEgg("fuzz-game/Genetics/skeleton.gen");
    const AgentHandle creature = GetAgentManager().CreateCreature(4, egg, 1, Genome::Female, 1);
    egg.AsAgent().MakeGarbage();
    // Genes are expressed until the skeleton is grown or has none left to express; only then is it
    // registered and placed.
    SkeletalCreature& skeleton = creature.AsSkeletalCreature();
    while (!skeleton.IsGrown() && skeleton.ExpressOwnSkeletalGenes()) continue;
    skeleton.attributes = Agent::SufferCollisions | Agent::SufferPhysics;
    GetAgentManager().RegisterCreature(creature);
    PlaceCreature(creature);
    while (!skeleton.IsResting()) skeleton.Update();
    // Only after it has come to rest is the animation emptied, so each skeleton starts its ticks
    // from a similar state.
    skeleton.SetAnimation({}, 0);
    LetLive(creature);
    return creature;
}

void PlaceCreature(const AgentHandle& creature) {
    Agent& agent = creature.AsAgent();
    // Only a skeleton is moved by its foot. Another agent stays where it is, but counts as placed
    // from here on.
    if (creature.IsSkeletalCreature()) creature.AsSkeletalCreature().MoveDownFoot({1500, 1990});
    agent.unplaced = false;
}

void LetLive(const AgentHandle& creature) {
    // The creature may die or halt in any tick, so both are asked each time. The clock goes on
    // regardless: it is always 12 further at the end.
    for (int tick = 0; tick < 12; ++tick) {
        ++theClock.myTickCount;
        if (creature.IsValid() && !creature.Get()->halted) creature.Get()->Update();
    }
}

void ForgetCreatures() {
    for (const auto& entry : std::filesystem::directory_iterator("fuzz-game/My Worlds/Pond"))
        std::filesystem::remove_all(entry.path());
    // The skeleton's genome stays, since MakeSkeleton loads it and PrepareCreatureWorld does not
    // write it a second time.
    for (const auto& entry : std::filesystem::directory_iterator("fuzz-game/Genetics"))
        if (entry.path().filename() != "skeleton.gen") std::filesystem::remove(entry.path());
    theWorld->GetHistories().GetAll().clear();
}
