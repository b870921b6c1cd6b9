/*
 * Slots hold monikers, and behind a moniker stand a genome file and a history in the world. The
 * tests fill slots by setting, crossing, cloning or loading, then check all three: the name in the
 * slot, the file in the Genetics folder and the events in the histories. Files outlive the slot
 * that held them until the world has been saved and loaded, so tests about files go through that
 * cycle first.
 */
#include "creature/genome/GenomeSlots.h"

#include <gmock/gmock.h>

#include <regex>

#include "common/Catalogue.h"
#include "common/Random.h"
#include "creature/genome/Genome.h"
#include "creature/genome/Moniker.h"
#include "creature/genome/UniqueId.h"
#include "creature/histories/CreatureHistories.h"
#include "tests/common/RandomDraws.h"
#include "tests/creature/GenomeText.h"
#include "tests/world/WorldTest.h"

using testing::ElementsAre;
using testing::MatchesRegex;
using testing::StartsWith;

namespace {

class GenomeSlotsTest : public WorldTest {
  protected:
    // New monikers can contain a word from this catalogue array, so it has to be there before a
    // test creates a genome.
    GenomeSlotsTest() { theCatalogue.ReadText("ARRAY \"Moniker Friendly Names\" 3 \"fern\" \"ox\" \"\"", "names"); }

    // A genome in use, with its file.
    std::string MakeGenome(const std::string& moniker, int genus = 0) {
        // The moniker also serves as the gene's data. Only the file is made here; the genome is
        // held once the caller puts the returned name into a slot.
        const std::vector<TestGene> genes = {{CreatureGene, InstinctGene, 0, moniker}};
        const std::string file = "Genetics/" + moniker + ".gen";
        game.Write(file, MakeGenomeFile(genes, genus));
        return moniker;
    }
    static bool HasFile(const std::string& moniker) { return Exists("Genetics/" + moniker + ".gen"); }
    // Files go once the world that the backup holds does not need them either.
    void SaveAndLoadTwice() {
        // A failed assertion leaves only this function, and the calling test goes on with its own
        // checks.
        for (int time = 0; time < 2; ++time) {
            ASSERT_TRUE(theWorld->Save());
            ASSERT_TRUE(Load()) << loadError;
        }
    }
    // The types come in the order in which the events were recorded, which the comparisons rely
    // on.
    static std::vector<int32_t> GetEvents(const std::string& moniker) {
        std::vector<int32_t> types;
        for (const LifeEvent& event : theWorld->GetHistories().GetHistory(moniker).events) types.push_back(event.type);
        return types;
    }

    GenomeSlots slots;
};

}  // namespace

TEST_F(GenomeSlotsTest, HoldAndMoveMonikers) {
    // Setting slot 5 makes room for slots 0 to 5, hence a count of 6. Empty slots and those past
    // the end both read as an empty moniker, while a negative index is refused.
    EXPECT_TRUE(slots.Set(5, "a"));
    EXPECT_EQ(slots.GetCount(), 6);
    EXPECT_EQ(slots.Get(4), "");
    EXPECT_EQ(slots.Get(6), "");
    EXPECT_FALSE(slots.Set(-1, "b"));
    GenomeSlots other;
    EXPECT_TRUE(other.Move(1, slots, 5));
    EXPECT_EQ(other.Get(1), "a");
    EXPECT_EQ(slots.Get(5), "");
    // Moving a slot onto itself must keep its moniker; emptying the source after the copy would
    // lose it.
    EXPECT_TRUE(other.Move(1, other, 1));
    EXPECT_EQ(other.Get(1), "a");
    // What is not there moves, too.
    EXPECT_TRUE(other.Move(1, slots, 99));
    EXPECT_EQ(other.Get(1), "");
}

TEST_F(GenomeSlotsTest, CrossGenomes) {
    slots.Set(0, MakeGenome("003-mama-x", 1));
    GenomeSlots father;
    father.Set(0, MakeGenome("008-papa-x", 1));
    // The child goes into slot 1 of the same slots that hold the mother in slot 0. The zeros after
    // the father's slot switch mutations off.
    ASSERT_TRUE(slots.Cross(1, slots, 0, father, 0, 0, 0, 0, 0, true));
    const std::string child = slots.Get(1);
    // The number in front counts generations: one more than the higher of the parents, so 3 and 8
    // give 9.
    EXPECT_THAT(child, MatchesRegex("009-[a-z]+-.+-.+-.+-.+"));
    // 32 bytes is also the room that a genome has for the moniker of a parent, so this child's
    // name would fit there uncut.
    EXPECT_EQ(child.size(), 32u);
    EXPECT_TRUE(HasFile(child));
    const Genome genome(slots, 1, Genome::Male, 0, 0);
    // The mother's moniker is shorter than its place and followed by zeros, so it can be read as a
    // C string.
    EXPECT_EQ(std::string(reinterpret_cast<const char*>(&genome.GetData()[motherMonikerPlace])), "003-mama-x");

    const CreatureHistory& history = theWorld->GetHistories().GetHistory(child);
    EXPECT_EQ(history.genus, 1);
    EXPECT_EQ(history.pointMutations, 0);
    // This stops the test if the event is missing, before the lines below index it.
    ASSERT_THAT(GetEvents(child), ElementsAre(LifeEvent::Conceived));
    EXPECT_EQ(history.events[0].moniker1, "003-mama-x");
    EXPECT_EQ(history.events[0].worldName, "Meadow");
    EXPECT_THAT(GetEvents("003-mama-x"), ElementsAre(LifeEvent::BecamePregnant));
    EXPECT_THAT(GetEvents("008-papa-x"), ElementsAre(LifeEvent::Impregnated));

    // The last argument tells conception from splicing. Without conception the child's history
    // starts with Spliced, and the mother gets no second event.
    ASSERT_TRUE(slots.Cross(2, slots, 0, father, 0, 0, 0, 0, 0, false));
    EXPECT_THAT(GetEvents(slots.Get(2)), ElementsAre(LifeEvent::Spliced));
    EXPECT_EQ(GetEvents("003-mama-x").size(), 1u);
    // Slot 1 of the father is empty, and without a second parent crossing reports failure.
    EXPECT_FALSE(slots.Cross(3, slots, 0, father, 1, 0, 0, 0, 0, true));
}

TEST_F(GenomeSlotsTest, CloneGenomes) {
    slots.Set(0, MakeGenome("007-orig-x"));
    slots.Set(2, MakeGenome("second"));
    // The sex is set by hand to show that a clone's history takes it over from the original.
    theWorld->GetHistories().GetHistory("007-orig-x").sex = 2;
    slots.CloneAll();
    // Cloning replaces the moniker in its slot but keeps the generation: 007 stays 007, and a name
    // without a number counts as 000. The empty slot 1 stays empty.
    EXPECT_THAT(slots.Get(0), StartsWith("007-"));
    EXPECT_NE(slots.Get(0), "007-orig-x");
    EXPECT_EQ(slots.Get(1), "");
    EXPECT_THAT(slots.Get(2), StartsWith("000-"));
    EXPECT_EQ(theWorld->GetHistories().GetHistory(slots.Get(0)).sex, 2);
    EXPECT_THAT(GetEvents(slots.Get(0)), ElementsAre(LifeEvent::Cloned));
    EXPECT_THAT(GetEvents("007-orig-x"), ElementsAre(LifeEvent::CloneSource));
    SaveAndLoadTwice();
    // No slot here holds the original any longer, yet its file has to remain after cloning, unlike
    // that of a genome that was simply cleared.
    EXPECT_TRUE(HasFile("007-orig-x"));
    EXPECT_FALSE(slots.Clone(3, "unknown"));
    // Read as a path, this would lead to the file made above, but a moniker has to be a plain
    // name. Failed clones do not add a slot either, so the count stays at 3.
    EXPECT_FALSE(slots.Clone(3, "../Genetics/second"));
    EXPECT_EQ(slots.GetCount(), 3);
}

TEST_F(GenomeSlotsTest, LoadGenomesFromFiles) {
    MakeGenome("fern", 2);
    ASSERT_TRUE(slots.Load(1, GenomeFilePath("fern"), "fern.gen"));
    // A genome loaded from a file gets a new moniker of generation 1, and the name of the file
    // survives as the second moniker of its first event.
    EXPECT_THAT(slots.Get(1), StartsWith("001-"));
    ASSERT_THAT(GetEvents(slots.Get(1)), ElementsAre(LifeEvent::Engineered));
    EXPECT_EQ(theWorld->GetHistories().GetHistory(slots.Get(1)).events[0].moniker2, "fern.gen");
}

TEST_F(GenomeSlotsTest, GiveUpTheFilesOfGenomesThatNobodyHolds) {
    slots.Set(0, MakeGenome("001-kept-x"));
    slots.Set(1, MakeGenome("001-gone-x"));
    // Setting the moniker that the slot already holds must not give up its file, although the old
    // entry is replaced.
    slots.Set(0, "001-kept-x");
    slots.Clear(1);
    SaveAndLoadTwice();
    EXPECT_TRUE(HasFile("001-kept-x"));
    EXPECT_FALSE(HasFile("001-gone-x"));
}

TEST_F(GenomeSlotsTest, GetNamesThatAreNotGivenTwice) {
    // The letters i and o and the digits 0 and 1 do not occur. Four groups of five with three
    // hyphens make 23 characters.
    const std::string group = "[a-hj-np-z2-9]{5}";
    const std::string first = MakeUniqueId("a", "b");
    EXPECT_TRUE(std::regex_match(first, std::regex(group + "(-" + group + "){3}"))) << first;
    SeedRandom(1);
    // The arguments are the same as before, so the name must depend on more than them.
    EXPECT_NE(MakeUniqueId("a", "b"), first);
    // A count above 0 since the seed shows that making the name drew random numbers.
    EXPECT_NE(CountDrawsSince(1), 0);
}
