#include <cstdlib>

#include "agents/manager/AgentManager.h"
#include "creature/faculties/LifeFaculty.h"
#include "creature/genome/GeneFormat.h"
#include "creature/genome/Genome.h"
#include "creature/genome/GenomeSlots.h"
#include "fuzz/CreatureWorld.h"
#include "fuzz/Fuzzer.h"
#include "platform/Files.h"
#include "tests/creature/GenomeText.h"

// Genomes of strangers, with anything in them. Two creatures are born, one with a skeleton and one without, and must
// live through their ages, awake and dreaming, with the organs and the brain that came of it.

namespace {

// As many neurons and dendrites as genes can ask for, many times over.
std::string MakeGreedyGenome() {
    constexpr char most = char(255);
    std::string lobe = "wide";
    lobe += {0, 1, 0, 0, 0, 0, most, most};
    lobe.resize(121);
    std::string tract = {0,   1,   'w', 'i', 'd', 'e', 0,    0,    most, most, most, most,
                         'w', 'i', 'd', 'e', 0,   0,   most, most, 0,    0,    1};
    tract.resize(128);
    std::vector<TestGene> genes;
    for (int id = 0; id < 30; ++id) {
        genes.push_back({BrainGene, LobeGene, id, lobe, 0, id % 3});
        genes.push_back({BrainGene, TractGene, id, tract, 0, id % 3});
    }
    return MakeGenomeFile(genes);
}

// A whole genome, and pieces of it: their creatures are born sooner, and what is damaged there matters more often.
std::vector<std::string> MakeSeeds() {
    PrepareCreatureWorld();
    const std::string whole = platform::ReadWholeFile(GetMeadlingPath()).value();
    std::vector<size_t> genes;
    for (size_t gene = 0; (gene = whole.find(geneMark, gene)) != whole.npos; gene += geneMark.size())
        genes.push_back(gene);
    genes.push_back(whole.rfind(genomeEndMark));
    std::vector<std::string> seeds = {whole, MakeGreedyGenome()};
    constexpr size_t step = 12;
    for (size_t first = 1; first + 2 * step < genes.size(); first += step)
        seeds.push_back(whole.substr(0, genes[1]) +
                        whole.substr(genes[first], genes[first + 2 * step] - genes[first]).append(genomeEndMark));
    return seeds;
}

// Null when nobody can be born.
AgentHandle Conceive(bool hasSkeleton) {
    const AgentHandle egg = (new Agent)->GetSelfHandle();
    AgentHandle creature;
    try {
        egg.AsAgent().GetGenomeSlots().Load(1, "fuzz-game/Genetics/stranger.gen", "stranger.gen");
        AgentManager& agents = GetAgentManager();
        creature = hasSkeleton ? agents.CreateCreature(4, egg, 1, Genome::Female, 1)
                               : agents.CreateCreatureAgent(4, egg, 1, Genome::Female, 1, {"door", 2, 0, 100});
    } catch (const BasicException&) {
    }
    egg.AsAgent().MakeGarbage();
    return creature;
}

void LiveToTheEnd(const AgentHandle& creature) {
    GetAgentManager().RegisterCreature(creature);
    PlaceCreature(creature);
    for (int32_t age = 0; age < 2 * LifeFaculty::StageCount; ++age) {
        LetLive(creature);
        if (!creature.IsValid()) return;
        LifeFaculty& life = creature.AsCreature().GetLifeFaculty();
        if (life.IsDead()) return;
        life.SetLifeState(life.IsAwake() ? LifeFaculty::Dreaming : LifeFaculty::Awake);
        life.ForceAgeing();
    }
}

bool Grow(SkeletalCreature& newborn) {
    while (!newborn.IsGrown() && newborn.ExpressOwnSkeletalGenes()) continue;
    return newborn.IsGrown();
}

void Run(const std::string& input) {
    WriteGameFile("Genetics/stranger.gen", input);
    const int32_t before = Agent::GetLiveAgentCount();
    for (const bool hasSkeleton : {false, true}) {
        const AgentHandle creature = Conceive(hasSkeleton);
        if (!creature.IsValid()) continue;
        if (!hasSkeleton || Grow(creature.AsSkeletalCreature())) LiveToTheEnd(creature);
        if (creature.IsValid()) GetAgentManager().KillAgent(creature);
    }
    GetAgentManager().FlushRemovals();
    ForgetCreatures();
    if (Agent::GetLiveAgentCount() != before) std::abort();
}

const FuzzTarget target("births", MakeSeeds, Run, mostMemory);

}  // namespace
