/*
 * Children are crossed from parents whose genes carry marks, and the marks left in the child show
 * what crossing did. One group of tests looks at whole genes, which change parent, double or
 * vanish; another looks at single bytes, which mutate by chance and degree; the last tests the
 * limits of length. The random numbers start from a fixed seed for each test, so a change in the
 * number or order of draws can change the outcome of those that count.
 */
#include <gtest/gtest.h>

#include <map>

#include "common/Random.h"
#include "creature/genome/Genome.h"
#include "tests/creature/GenomeText.h"
#include "tests/Support.h"

namespace {

class Crossing : public testing::Test {
  protected:
    Crossing() {
        LoadEngineCatalogue();
        SeedRandom(12345);
    }

    // The moniker names both the file and the genome. Parents with different monikers therefore do
    // not overwrite each other's file.
    Genome Make(const std::vector<TestGene>& genes, const std::string& moniker) {
        return Genome(folder.Write(moniker + ".gen", MakeGenomeFile(genes)), Genome::NoSex, 0, 0, moniker);
    }
    // The parents come by value, so one pair can serve many births unchanged. The same chance and
    // degree are handed over for both parents, and the defaults of 0 rule out mutations.
    static Genome Cross(Genome mother, Genome father, float chance = 0, float degree = 0) {
        Genome child;
        child.Cross(mother, father, chance, degree, chance, degree);
        return child;
    }
    // What stands in the first data byte of each gene after that of the genus, all ages alike.
    static std::string ReadMarks(Genome child) {
        std::string marks;
        // Any age is accepted because a mutation may change a gene's age as well.
        for (child.Rewind(); child.FindGene(CreatureGene, InstinctGene, CreatureGeneSubtypeCount, true);)
            marks += char(child.ReadByte());
        return marks;
    }
    // 200 genes, more than any run of one parent.
    static std::vector<TestGene> MakeMarkedGenes(char mark, int flags = 0) {
        // The ids run from 0 to 199 without repetition and are the same for both parents, so a
        // gene has its counterpart at the same position in the other parent.
        std::vector<TestGene> genes;
        for (int id = 0; id < 200; ++id) genes.push_back({CreatureGene, InstinctGene, id, std::string(1, mark), flags});
        return genes;
    }

    const TestFolder folder;
};

}  // namespace

TEST_F(Crossing, TakesRunsOfGenesOfBothParents) {
    const std::string longName(40, 'm');
    Genome child = Cross(Make(MakeMarkedGenes('m'), longName), Make(MakeMarkedGenes('f'), "father"));
    const std::string marks = ReadMarks(child);
    // These genes are flagged neither duplicable nor deletable, so their number has to stay the
    // same.
    EXPECT_EQ(marks.size(), 200u);
    int32_t changes = 0;
    // A crossover shows as a change of letter between neighbours: mmffm has two. The sum must
    // agree with the child's own count.
    for (size_t gene = 1; gene < marks.size(); ++gene) changes += marks[gene] != marks[gene - 1];
    EXPECT_GE(changes, 1);
    EXPECT_EQ(changes, child.GetCrossoverPoints());
    EXPECT_EQ(child.GetPointMutations(), 0);

    // The monikers of mother and father fill 32 bytes each, up to byte 77. The mother's 40 letters
    // are cut to 32; the father's 6 are followed by 26 zeros.
    const std::string names(child.GetData().begin() + motherMonikerPlace, child.GetData().begin() + 77);
    EXPECT_EQ(names, longName.substr(0, 32) + "father" + std::string(26, '\0'));
}

TEST_F(Crossing, DoublesAndLosesGenes) {
    // Both start at the number of genes of a parent, so they move only if some child has fewer or
    // more. One birth need not show either, hence the many births.
    size_t fewest = 200;
    size_t most = 200;
    bool hasGenerations = false;
    const Genome mother = Make(MakeMarkedGenes('m', DuplicableGene | DeletableGene), "m");
    const Genome father = Make(MakeMarkedGenes('f', DuplicableGene | DeletableGene), "f");
    for (int birth = 0; birth < 300; ++birth) {
        Genome child = Cross(mother, father);
        const size_t count = ReadMarks(child).size();
        fewest = std::min(fewest, count);
        most = std::max(most, count);
        // One gene of generation 1 in any of the children is enough.
        for (child.Rewind(); child.FindGene(CreatureGene, InstinctGene, CreatureGeneSubtypeCount);)
            hasGenerations |= child.GetGeneration() == 1;
    }
    EXPECT_LT(fewest, 200u);
    EXPECT_GT(most, 200u);
    EXPECT_TRUE(hasGenerations);
}

TEST_F(Crossing, ChangesOnlyWhatMayChange) {
    // With the highest chance and mutability, every byte that may change does.
    const std::string lobe = "name" + std::string(20, 'x');
    // Both genes have the highest mutability, but only the first has the flag that lets it change.
    // The parents are alike, so a difference in the child comes from mutation, not from crossover.
    const std::vector<TestGene> genes = {
        {.type = BrainGene, .subtype = LobeGene, .data = lobe, .flags = MutableGene, .variant = 1, .mutability = 255},
        {.type = BrainGene, .subtype = LobeGene, .id = 1, .data = lobe, .mutability = 255}};
    Genome child = Cross(Make(genes, "m"), Make(genes, "f"), 1, 1);
    // The first gene belongs to variant 1, and the search would pass over it in a child of another
    // variant.
    child.SetVariant(1);
    // Its age has mutated, so it can be found only at any age. The second gene below kept its age
    // and is found without that.
    ASSERT_TRUE(child.FindGene(BrainGene, LobeGene, BrainGeneSubtypeCount, true));
    for (size_t place = 0; place < lobe.size(); ++place) {
        // The four letters of the name and the byte at place 16 must stay. The comparison works
        // both ways: a mutated byte that happened to keep its value would fail, too.
        const bool isProtected = place < 4 || place == 16;
        EXPECT_EQ(child.ReadByte() == uint8_t(lobe[place]), isProtected) << place;
    }
    ASSERT_TRUE(child.FindGene(BrainGene, LobeGene, BrainGeneSubtypeCount));
    for (const char byte : lobe) EXPECT_EQ(child.ReadByte(), uint8_t(byte));
    // The age and the mutability changed, too.
    EXPECT_EQ(child.GetPointMutations(), 19 + 2);

    // With this setting at 0 the name loses its protection, so its first letter changes like the
    // other bytes.
    const UserSetting setting("PreventGorf", "0");
    child = Cross(Make(genes, "m"), Make(genes, "f"), 1, 1);
    child.SetVariant(1);
    ASSERT_TRUE(child.FindGene(BrainGene, LobeGene, BrainGeneSubtypeCount, true));
    EXPECT_NE(child.ReadByte(), 'n');
}

TEST_F(Crossing, MovesChemicalsToTheirNeighbours) {
    const std::vector<TestGene> genes = {{.type = ChemistryGene,
                                          .subtype = InitialConcentrationGene,
                                          .data = std::string("\x64\x64", 2),
                                          .flags = MutableGene,
                                          .mutability = 255}};
    const Genome parent = Make(genes, "p");
    int32_t neighbours = 0;
    for (int birth = 0; birth < 100; ++birth) {
        // Degree 0 makes great changes rare.
        Genome child = Cross(parent, parent, 1, 0);
        ASSERT_TRUE(child.FindGene(ChemistryGene, InitialConcentrationGene, ChemistryGeneSubtypeCount, true));
        // The first byte starts as 0x64, which is 100. Results from 89 to 111 count as neighbours.
        const int32_t distance = std::abs(child.ReadByte() - 100);
        // At a chance of 1 the byte has to change even when the degree is 0.
        EXPECT_NE(distance, 0);
        neighbours += distance <= 11;
    }
    EXPECT_GT(neighbours, 90);
}

TEST_F(Crossing, RefusesGenesThatAreTooLong) {
    // The length is that of the whole gene, so the header is taken off the data.
    const auto cross = [&](size_t length) {
        const std::vector<TestGene> genes = {{2, 5, 0, std::string(length - GeneHeaderLength, 'x')}};
        return Cross(Make(genes, "m"), Make(genes, "f")).GetData().size();
    };
    // A child consists of 77 bytes before its first inherited gene, the gene itself and the 4
    // bytes of the end mark. 1023 is the longest gene accepted; one byte more throws.
    EXPECT_EQ(cross(1023), 77u + 1023 + 4);
    EXPECT_THROW(cross(1024), Genome::GenomeException);
    // Nor is there a child of files without genes.
    const Genome empty(folder.Write("e.gen", "dna3gend"), 0, 0, 0, "e");
    EXPECT_THROW(Cross(empty, empty), Genome::GenomeException);
}
