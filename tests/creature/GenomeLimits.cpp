#include <gtest/gtest.h>

#include <filesystem>

#include "agents/AgentTransfer.h"
#include "creature/brain/Brain.h"
#include "creature/brain/Lobe.h"
#include "creature/brain/Tract.h"
#include "creature/chemistry/Biochemistry.h"
#include "creature/CreatureFile.h"
#include "creature/faculties/LifeFaculty.h"
#include "creature/genome/Moniker.h"
#include "tests/creature/FacultyTest.h"

// Genomes that no author makes, but strangers may: all genes ask for as much as they can. Whoever is born of them takes
// neither all memory nor all time.

namespace {

constexpr char most = char(255);

TestGene MakeLobe(const std::string& name, int width, int height, int stage = 0) {
    std::string data = name;
    data += {0, 1, 0, 0, 0, 0, char(width), char(height)};
    data.resize(121);
    return {.type = BrainGene, .subtype = LobeGene, .data = data, .stage = stage};
}

// From all neurons of the lobe to all others, as many dendrites as there can be.
TestGene MakeTract(const std::string& from, const std::string& to, bool isRandom, int stage = 0) {
    std::string data = {0, 1};
    data += from;
    data += {0, 0, most, most, most, most};
    data += to;
    data += {0, 0, most, most, 0, 0, char(isRandom)};
    if (!isRandom) data[21] = 1;
    data.resize(128);
    return {.type = BrainGene, .subtype = TractGene, .data = data, .stage = stage};
}

size_t CountCells(const Creature& creature) {
    size_t count = 0;
    for (const Lobe* const lobe : creature.GetBrain().GetLobes()) count += lobe->neurons.size();
    for (const Tract* const tract : creature.GetBrain().GetTracts()) count += tract->dendrites.size();
    return count;
}

using GenomeLimits = FacultyTest;

}  // namespace

// The largest brain and the largest body, each at two ages.
TEST_F(GenomeLimits, LeaveCreaturesSmallEnoughToTravel) {
    constexpr size_t mostCells = 131'072;
    std::vector<TestGene> genes;
    for (const int stage : {0, 1}) {
        for (int lobe = 0; lobe < 10; ++lobe) genes.push_back(MakeLobe("wide", 255, 255, stage));
        for (int tract = 0; tract < 10; ++tract) genes.push_back(MakeTract("wide", "wide", tract % 2 == 0, stage));
        genes.push_back(MakeLobe("last", 1, 2, stage));
        for (int organ = 0; organ < 130; ++organ) {
            genes.push_back({.type = OrganGene, .subtype = WholeOrganGene, .data = "organ", .stage = stage});
            for (const int subtype : {ReceptorGene, EmitterGene, ReactionGene})
                for (char part = 0; part < 90; ++part)
                    genes.push_back({.type = ChemistryGene,
                                     .subtype = subtype,
                                     .data = {1, 5, part, 40, 0, 1, most},
                                     .stage = stage});
        }
    }
    Creature& creature = MakeCreature(genes);
    EXPECT_LE(CountCells(creature), mostCells);
    EXPECT_EQ(creature.GetBrain().GetLobe("last").GetNeuronCount(), 2);
    creature.GetLifeFaculty().ForceAgeing();
    EXPECT_LE(CountCells(creature), mostCells);
    EXPECT_GT(CountCells(creature), mostCells / 2);
    Live(creature, 1);
    const std::string stored = WriteAgent(creature.GetSelfHandle(), QuillarksArchive::CloneAlone,
                                          QuillarksArchive::CurrentVersion, CreatureLoad::MostBytesOfArchive);
    const AgentHandle copy = ReadAgent(stored, QuillarksArchive::CloneAlone, CreatureLoad::MostBytesOfArchive);
    EXPECT_EQ(CountCells(copy.AsCreature()), CountCells(creature));
    DiscardAgent(copy);
}

// Among more neurons than a draw can tell apart, the last ones would never be found.
TEST_F(GenomeLimits, LetDendritesFindTheirNeurons) {
    TestGene tract = MakeTract("wide", "wide", true);
    tract.data.replace(8, 2, 2, 0);  // from the first neuron only
    const Creature& creature = MakeCreature({MakeLobe("wide", 255, 255), tract});
    EXPECT_EQ(creature.GetBrain().GetTracts().at(0)->dendrites.size(), 32768u);
}

// Each crossover looks for a gene of the other parent.
TEST_F(GenomeLimits, LetChildrenBeConceived) {
    std::vector<TestGene> genes;
    for (int number = 0; number < 1'000'000; ++number)
        genes.push_back({.type = number >> 16, .subtype = number >> 8 & 255, .id = number & 255});
    Creature& creature = MakeCreature(genes);
    GenomeSlots& slots = creature.GetGenomeSlots();
    EXPECT_TRUE(slots.Cross(1, slots, 0, slots, 0, 0, 0, 0, 0, true));
    EXPECT_LE(std::filesystem::file_size(GenomeFilePath(slots.Get(1))), maxGenomeLength);
}

// Emitters of two chemicals that make energy together. To stop those of one would do, but takes long to find out.
TEST_F(GenomeLimits, KeepAFairMetabolismQuick) {
    constexpr char energy = Biochemistry::Energy, first = 40, second = 41, other = 42;
    std::vector<TestGene> genes = {
        {.type = ChemistryGene, .subtype = ReactionGene, .data = {1, first, 1, second, 1, energy, 1, 0, 9}},
        {.type = ChemistryGene, .subtype = ReactionGene, .data = {1, other, 1, 0, 1, first, 1, second, 9}}};
    for (int organ = 0; organ < 100; ++organ) {
        genes.push_back({.type = OrganGene, .subtype = WholeOrganGene, .data = "organ"});
        for (char locus = 0; locus < 100; ++locus)
            genes.push_back({.type = ChemistryGene,
                             .subtype = EmitterGene,
                             .data = {1, 5, locus, locus % 2 == 0 ? first : second, 0, 1, most, 0}});
    }
    theWorld->gameVariables.Get("engine_metabolic_fairness").SetInteger(1);
    EXPECT_EQ(MakeCreature(genes).GetBiochemistry().GetSuppressions().size(), 10'000u);
}
