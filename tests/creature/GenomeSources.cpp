/*
 * Checks the path from readable genome lines to the bytes that the engine reads. A test writes
 * .genome files into a folder of its own, has them made into .gen files, and then looks up genes
 * in the loaded result, compares whole files, or compares the message of the failure. A small
 * catalogue stands in for the program's while a test runs. The last test reads finished genomes of
 * the sample game beside the program instead.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <filesystem>

#include "common/Catalogue.h"
#include "creature/genome/Genome.h"
#include "platform/Process.h"
#include "tests/Support.h"
#include "tools/makegame/MadeFolder.h"
#include "tools/makegame/Sources.h"

using testing::HasSubstr;

namespace {

// Genetics files that makegame makes from readable lines.
class GenomeSources : public testing::Test {
  protected:
    // After the swap the member holds the program's catalogue. The destructor has to swap back
    // before the member is destroyed, or the program would be left with the test's catalogue.
    GenomeSources() {
        catalogue.ReadText("ARRAY \"Agent Categories\" 2 \"hand\" \"toy\"", "");
        theCatalogue.Swap(catalogue);
    }
    ~GenomeSources() override { theCatalogue.Swap(catalogue); }
    void Write(const std::string& name, const std::string& lines) { folder.Write("source/" + name + ".genome", lines); }
    // Gives what is wrong.
    std::string Make() {
        try {
            MadeFolder made(folder / "made", platform::GetProgramPath());
            // A SourceError leaves before PutInPlace, so an empty answer means that the files were
            // made and also put where Load looks for them.
            MakeGenomes(folder / "source", made);
            made.PutInPlace();
            return "";
        } catch (const SourceError& error) {
            return error.what();
        }
    }
    Genome Load(const std::string& name) {
        return Genome(folder / ("made/Genetics/" + name + ".gen"), Genome::Female, 0, 1, name);
    }
    static std::vector<int> Read(Genome& genome, int32_t type, int32_t subtype, int32_t count, size_t length) {
        std::vector<int> bytes;
        // FindGene goes on from where the genome was last read, so without this a second Read
        // could miss genes that lie further ahead. A gene that is not found gives an empty list,
        // which fails the comparison.
        genome.Rewind();
        if (!genome.FindGene(type, subtype, count)) return bytes;
        while (bytes.size() < length) bytes.push_back(genome.ReadByte());
        return bytes;
    }

    const TestFolder folder;
    Catalogue catalogue;  // the program's, meanwhile
};

const std::string small = R"(genus 1
halflives 3=10 4=20            # the others stay
stimulus 7 148:-1 3:0.5 0:0 sig=9 feat=4 female
instinct noun.1 do=12 drive=1 amount=-1
neuro driv.3 - noun.0 rate=64 > 158 30
lobe noun time=258 size=2x1 tissue=4
  update load #210; mul -0.25; store neu.3; add 3; div 10
lobe driv time=10 size=5x4 tissue=1
)";

}  // namespace

TEST_F(GenomeSources, BecomeGenes) {
    Write("small", small);
    Write("other", "include small\nhalflives 4=30 5=40\nstimulus 7 149:1 female\n");
    ASSERT_EQ(Make(), "");
    Genome genome = Load("small");
    EXPECT_EQ(genome.GetGenus(), 1);
    using Bytes = std::vector<int>;
    // Amounts become 124 + 124 * amount: -1 gives 0, 0 gives 124 and 0.5 gives 186. Chemicals
    // count from 148, modulo 255: 148 gives 0 and 3 gives 110. Chemical 0 becomes 255, as does the
    // place that the line leaves empty.
    EXPECT_EQ(Read(genome, CreatureGene, StimulusGene, CreatureGeneSubtypeCount, 13),
              (Bytes{7, 9, 255, 0, 4, 0, 0, 110, 186, 255, 124, 255, 124}));
    // A lobe is stored as its tissue plus one, so noun with tissue 4 becomes 5, and 0 stands for
    // no lobe. The same holds for driv and noun in the emitter below.
    EXPECT_EQ(Read(genome, CreatureGene, InstinctGene, CreatureGeneSubtypeCount, 9),
              (Bytes{5, 1, 0, 0, 0, 0, 12, 1, 0}));
    EXPECT_EQ(Read(genome, ChemistryGene, NeuroemitterGene, ChemistryGeneSubtypeCount, 15),
              (Bytes{2, 3, 0, 0, 5, 0, 64, 158, 30, 0, 0, 0, 0, 0, 0}));
    const Bytes lobe = Read(genome, BrainGene, LobeGene, BrainGeneSubtypeCount, 121);
    // The time takes two bytes with the high one first: 258 = 1 * 256 + 2.
    EXPECT_EQ(Bytes(lobe.begin(), lobe.begin() + 6), (Bytes{'n', 'o', 'u', 'n', 1, 2}));
    // The rule has room for 16 instructions of 3 bytes, the last 48 of the gene's 121, hence the
    // start at 73. "mul -0.25" becomes 19 12 62, where 62 is 0.25 * 248 and the sign lies in the
    // 12. Room that is left over is filled with zeros.
    EXPECT_EQ(Bytes(lobe.begin() + 73, lobe.begin() + 91),
              (Bytes{3, 15, 210, 19, 12, 62, 2, 3, 3, 16, 15, 3, 20, 13, 248, 0, 0, 0}));

    Genome other = Load("other");
    const Bytes lives = Read(other, ChemistryGene, HalfLivesGene, ChemistryGeneSubtypeCount, 256);
    // Chemical 3 keeps the included 10, 4 is changed to 30 and 5 is added. Those that no line
    // names stay 255.
    EXPECT_EQ(Bytes(lives.begin() + 2, lives.begin() + 7), (Bytes{255, 10, 30, 40, 255}));
    EXPECT_EQ(Read(other, CreatureGene, StimulusGene, CreatureGeneSubtypeCount, 7), (Bytes{7, 0, 255, 0, 0, 1, 248}));
    // Equal sizes show that both lines changed the included genes and did not add second ones.
    EXPECT_EQ(other.GetData().size(), genome.GetData().size());
}

TEST_F(GenomeSources, HalfLivesMayChangeWithAge) {
    Write("small", small + "halflives 3=40 stage=2\n");
    ASSERT_EQ(Make(), "");
    Genome genome = Load("small");
    genome.SetAge(2);
    // At age 2 the later gene is found first. It names only chemical 3, so the 20 for chemical 4
    // must have been carried over from the gene before it.
    EXPECT_EQ(Read(genome, ChemistryGene, HalfLivesGene, ChemistryGeneSubtypeCount, 5),
              (std::vector<int>{255, 255, 255, 40, 20}));
}

TEST_F(GenomeSources, ChangeOnlyTheHalfLivesThatTheyName) {
    Write("frog", "genus 0\nhalflives 3=10 4=20 mut=5 frozen\n");
    // The first line changes frog's gene in place, which keeps its mut=5 and frozen. The male line
    // makes a gene of its own that begins with the values so far, 10 and 30, but without those two
    // marks. The toad spells out this result.
    Write("newt", "include frog\nhalflives 4=30\nhalflives 5=40 male\n");
    Write("toad", "genus 0\nhalflives 3=10 4=30 mut=5 frozen\nhalflives 3=10 4=30 5=40 male\n");
    // Also those that the included genome has for some.
    Write("tadpole", "genus 0\nhalflives 3=10 4=20 mut=5 frozen\nhalflives 5=40 male\n");
    Write("eft", "include tadpole\nhalflives 4=30\n");
    ASSERT_EQ(Make(), "");
    EXPECT_EQ(folder.Read("made/Genetics/eft.gen"), folder.Read("made/Genetics/toad.gen"));
    EXPECT_EQ(folder.Read("made/Genetics/newt.gen"), folder.Read("made/Genetics/toad.gen"));
}

TEST_F(GenomeSources, TellTheirMistakes) {
    const struct {
        std::string line;
        std::string message;
    } cases[] = {
        {"wing 3", "\"wing\" is no gene"},
        {"genus 0", "a genome begins with its genus"},
        {"initial 35", "\"initial\" needs more words"},
        {"initial 35 256", "\"256\" must be a number from 0 to 255"},
        {"initial 35 255 7", "\"7\" is too much here"},
        {"organ clock=1 damage=1 life=1 phase=1 noenergy=1 speed=2", "knows no \"speed=\""},
        {"halflives food=3 stage=1", "knows no \"food=\""},
        {"halflives 5=40 male\nhalflives 3=999", "\"999\" must be a number from 0 to 255"},
        {"instinct nose.1 do=12 drive=1 amount=-1", "there is no lobe \"nose\""},
        {"pose 3 ??1211111000019", "character 15 of the pose"},
        {"stimulus 3 148:1.5", "must be an amount"},
        {"lobe gene time=1 size=1x1 tissue=9", "a mark between genes"},
        {"lobe none time=1 size=1x1 tissue=9\n  update load", "wrong number of operands"},
        {"lobe none time=1 size=1x1 tissue=9\n  update store rand", "cannot have the operand \"rand\""},
        {"lobe none time=1 size=1x1 tissue=9\n  update nop; nop; nop; nop; nop; nop; nop; nop; nop; nop; nop; nop; nop;"
         " nop; nop; nop; nop",
         "at most 16 instructions"},
        {"tract noun 0-2 1 > driv 0-1 1 time=3", "\"2\" must be a number from 0 to 1"},
        {"organ clock=1 damage=1 life=1 phase=1 noenergy=1\n  initial 35 255",
         "no rule of its own: \"initial 35 255\""},
    };
    for (const auto& [line, message] : cases) {
        Write("small", small + line + "\n");
        const std::string answer = Make();
        const auto number = 9 + std::ranges::count(line, '\n');
        EXPECT_THAT(answer, HasSubstr("small.genome:" + std::to_string(number) + ": ")) << line;
        EXPECT_THAT(answer, HasSubstr(message));
    }
}

// What the engine itself looks for in a brain.
TEST_F(GenomeSources, GiveMeadlingsAWholeBrain) {
    const auto games = std::filesystem::path(platform::GetProgramPath()).parent_path() / "games/meadow/Genetics";
    for (const char* const family : {"meadling", "fern", "clay", "reed"}) {
        Genome genome((games / (std::string(family) + ".gen")).string(), Genome::Male, 0, 1, family);
        std::string lobes;
        // There is no Rewind here, so each search goes on to the next lobe. The space after the
        // four letters keeps two neighbours from forming a name together.
        while (genome.FindGene(BrainGene, LobeGene, BrainGeneSubtypeCount)) {
            for (int letter = 0; letter < 4; ++letter) lobes += char(genome.ReadByte());
            lobes += ' ';
        }
        for (const char* const lobe :
             {"driv", "verb", "noun", "visn", "smel", "resp", "forf", "attn", "decn", "situ", "detl", "elvn", "prox"})
            EXPECT_THAT(lobes, HasSubstr(lobe)) << family;
    }
}
