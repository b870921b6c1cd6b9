/*
 * Genes are written to real files and loaded back, and the tests compare what the reader finds
 * with what went in. A search leaves the cursor at the data of the gene it found, so the next
 * reads take that data and the next search goes on from there; the order of calls therefore
 * matters. Most tests put one letter into a gene and gather the letters, which shows both the
 * choice and the order of the genes. The others cover damaged input, error numbers and writing.
 */
#include "creature/genome/Genome.h"

#include <gtest/gtest.h>

#include "tests/creature/GenomeText.h"
#include "tests/Support.h"

namespace {

class GenomeTest : public testing::Test {
  protected:
    GenomeTest() { LoadEngineCatalogue(); }

    // Each call overwrites the same a.gen, so the folder holds the bytes of the latest call alone.
    // The defaults describe a male of age 0 and variant 1.
    Genome Load(const std::string& bytes, int32_t sex = Genome::Male, uint8_t age = 0, int32_t variant = 1) {
        return Genome(folder.Write("a.gen", bytes), sex, age, variant, "a");
    }
    Genome Load(const std::vector<TestGene>& genes, int32_t sex = Genome::Male, uint8_t age = 0, int32_t variant = 1) {
        return Load(MakeGenomeFile(genes), sex, age, variant);
    }
    // The first data bytes of the genes that a reader of stimuli finds.
    static std::string FindAll(Genome genome, bool anyAge = false) {
        // The genome came by value: rewinding and searching move the cursor of the copy, and the
        // caller's genome keeps its place.
        std::string found;
        for (genome.Rewind(); genome.FindGene(CreatureGene, StimulusGene, CreatureGeneSubtypeCount, anyAge);)
            found += char(genome.ReadByte());
        // A search also fails at the border of a section, so this makes sure that the loop ended
        // because the genome did.
        EXPECT_TRUE(genome.IsAtEnd());
        return found;
    }
    // Gives 0 when nothing is thrown, so a missing exception shows as a wrong number. Exceptions
    // of other types pass through and fail the test.
    static uint16_t GetErrorNumber(const std::function<void()>& action) {
        try {
            action();
        } catch (const Genome::GenomeException& error) {
            return error.GetNumber();
        }
        return 0;
    }

    const TestFolder folder;
};

}  // namespace

TEST_F(GenomeTest, FindsTheGenesThatAreExpressed) {
    // The letters name the genes in the expected strings below. Type 6 is 2 in its lowest two bits
    // (6 & 3), which is why b is found among the genes of type 2.
    const std::vector<TestGene> genes = {
        {.type = 2, .subtype = 0, .data = "a"},
        {.type = 6, .subtype = 9, .data = "b"},  // only two bits of the type count, and the subtype's remainder
        {.type = 2, .subtype = 0, .data = "c", .flags = DormantGene},
        {.type = 2, .subtype = 0, .data = "d", .flags = MaleOnlyGene},
        {.type = 2, .subtype = 0, .data = "e", .flags = FemaleOnlyGene},
        {.type = 2, .subtype = 0, .data = "f", .flags = MaleOnlyGene | FemaleOnlyGene},
        {.type = 2, .subtype = 0, .data = "g", .variant = 3},
        {.type = 2, .subtype = 0, .data = "h", .variant = 10},  // as 1
        {.type = 2, .subtype = 0, .data = "i", .stage = 2},
        {.type = 2, .subtype = 0, .data = "j", .stage = 9},  // as 2
        {.type = 2, .subtype = 0, .data = "k", .stage = 7},  // never
        {.type = 2, .subtype = 1, .data = "l"},
        {.type = 1, .subtype = 0, .data = "m"},
    };
    EXPECT_EQ(FindAll(Load(genes)), "abdfh");
    // Sex and variant both differ from the line above: e replaces d, and g replaces h. A gene
    // flagged for both sexes, f, is found for either.
    EXPECT_EQ(FindAll(Load(genes, Genome::Female, 0, 3)), "abefg");
    // Without a sex, a gene with any sex flag is left out, even f, which has both.
    EXPECT_EQ(FindAll(Load(genes, Genome::NoSex)), "abh");
    // A search finds the genes of exactly its age, not those of earlier ages: a, of stage 0, is
    // missing here.
    EXPECT_EQ(FindAll(Load(genes, Genome::Male, 2)), "ij");
    // Any age lifts only the condition on the stage. The dormant c, the female e and the g of
    // variant 3 stay hidden.
    EXPECT_EQ(FindAll(Load(genes), true), "abdfhijk");
}

TEST_F(GenomeTest, StopsTheSearchAtTheEndOfASection) {
    Genome genome = Load({{OrganGene, 0, 0, "o", 0, 4},
                          {ChemistryGene, ReceptorGene, 0, "1"},
                          {ChemistryGene, ReactionGene, 0, "x", 0, 5},
                          {ChemistryGene, ReceptorGene, 1, "2"},
                          {ChemistryGene, ReactionGene, 1, "y"},
                          {ChemistryGene, ReceptorGene, 2, "3"},
                          {OrganGene, 0, 1, "p"},
                          {ChemistryGene, ReceptorGene, 3, "4"}});
    // The last three arguments name what ends the search: a reaction gene, or the next organ gene.
    const auto findReceptor = [&] {
        return genome.FindGene(ChemistryGene, ReceptorGene, ChemistryGeneSubtypeCount, false, ChemistryGene,
                               ReactionGene, OrganGene);
    };
    // An organ is there at any age.
    ASSERT_TRUE(genome.FindGene(OrganGene, WholeOrganGene, OrganGeneSubtypeCount));
    EXPECT_EQ(genome.ReadByte(), 'o');
    // Between 1 and 2 stands the reaction x, whose stage is 5 while the genome is read at age 0. A
    // gene that is not expressed does not end the section.
    for (const char expected : {'1', '2'}) {
        ASSERT_TRUE(findReceptor());
        EXPECT_EQ(genome.ReadByte(), expected);
    }
    const size_t place = genome.GetCursor();
    // The reaction y does end it. A failed search must put the cursor back, or the second attempt
    // would start beyond y and find receptor 3, which belongs to the next section.
    for (int time = 0; time < 2; ++time) {
        EXPECT_FALSE(findReceptor());
        EXPECT_FALSE(genome.IsAtEnd());
        EXPECT_EQ(genome.GetCursor(), place);
    }
    // Only a search for the reaction itself gets past the border. Afterwards 3 is within reach,
    // and the organ p hides 4.
    ASSERT_TRUE(genome.FindGene(ChemistryGene, ReactionGene, ChemistryGeneSubtypeCount));
    ASSERT_TRUE(findReceptor());
    EXPECT_EQ(genome.ReadByte(), '3');
    EXPECT_FALSE(findReceptor());
}

TEST_F(GenomeTest, ReadsNumbers) {
    // The length is given because the data contains a zero byte, at which a plain literal would
    // end.
    Genome genome = Load({{CreatureGene, StimulusGene, 0, std::string("\xff\x05\x00\xf8\xfa\xff\x01\x02lobe", 12)}});
    ASSERT_TRUE(genome.FindGene(CreatureGene, StimulusGene, CreatureGeneSubtypeCount));
    // A codon is reduced by remainder, not clamped: 255 % 99 is 57, while 5 is below the limit and
    // stays.
    EXPECT_EQ(genome.ReadCodon(99), 255 % 99);
    EXPECT_EQ(genome.ReadCodon(99), 5);
    // Signed floats map 0 to -1 and 248 to 1, in steps of 1/124. Higher bytes start again: 250
    // counts as 1 and gives 1/124 - 1.
    EXPECT_EQ(genome.ReadSignedFloat(), -1);
    EXPECT_EQ(genome.ReadSignedFloat(), 1);
    EXPECT_FLOAT_EQ(genome.ReadSignedFloat(), 1.0f / 124 - 1);
    EXPECT_EQ(genome.ReadFloat(), 1);
    // The two kinds of number differ in byte order: a word has its high byte first, whereas the
    // first letter of a token, l or 0x6c, becomes its lowest byte.
    EXPECT_EQ(genome.ReadWord(), 0x0102);
    EXPECT_EQ(genome.ReadToken(), 0x65626f6cu);
}

TEST_F(GenomeTest, SurvivesDamagedFiles) {
    // Without an end, one is added.
    Genome bare = Load(std::string("dna3"));
    EXPECT_EQ(bare.GetData().size(), 1024u);
    EXPECT_EQ(FindAll(bare), "");
    // A gene that is cut short has no data, whatever its reader expects.
    Genome cut = Load("dna3" + MakeGene({CreatureGene, StimulusGene}) + "gend");
    ASSERT_TRUE(cut.FindGene(CreatureGene, StimulusGene, CreatureGeneSubtypeCount));
    // The results of these reads do not matter. They move the cursor on, so that the token is read
    // where nothing is left, which has to give 0.
    for (int byte = 0; byte < 4; ++byte) cut.ReadByte();
    EXPECT_EQ(cut.ReadToken(), 0u);
    EXPECT_FALSE(cut.FindGene(CreatureGene, StimulusGene, CreatureGeneSubtypeCount));
    EXPECT_TRUE(cut.IsAtEnd());
    // Here the end follows the mark of a gene at once, without even a header. In the next line a
    // gene mark comes after the end, where it no longer counts.
    EXPECT_EQ(FindAll(Load(std::string("dna3genegend"))), "");
    EXPECT_EQ(FindAll(Load(std::string("dna3gend\x02gene", 13))), "");
}

TEST_F(GenomeTest, TellsWhatIsWrongWithAFile) {
    EXPECT_EQ(GetErrorNumber([&] { Genome(folder / "none.gen", 1, 0, 1, "none"); }), 166);
    EXPECT_EQ(GetErrorNumber([&] { Load(std::string("dna2gend")); }), 182);
    EXPECT_EQ(GetErrorNumber([&] { Load(std::string()); }), 182);
    // The genome itself is sound; writing fails because the folder named none does not exist.
    EXPECT_EQ(GetErrorNumber([&] { Load(std::vector<TestGene>()).Write(folder / "none/a.gen"); }), 272);
}

TEST_F(GenomeTest, WritesWhatItHasRead) {
    const std::string bytes = MakeGenomeFile(std::vector<TestGene>{{2, 0, 1, "data"}}, 2);
    // The file is longer than the genome to be written, so the comparison fails if any of the old
    // tail remains.
    folder.Write("b.gen", bytes + "a longer file was here");
    Genome genome = Load(bytes);
    genome.Write(folder / "b.gen");
    EXPECT_EQ(folder.Read("b.gen"), bytes);
    EXPECT_EQ(genome.GetGenus(), 2);
}
