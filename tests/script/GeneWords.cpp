/*
 * Checks the script words that clone, move, cross, load and look up genomes, which an agent holds
 * by moniker in numbered slots. Scripts run with the fixture's creature as their target, and the
 * tests then compare the slots and the life events of the genomes with what was asked for. Slot 0
 * holds the creature's own genome, so a large part of the checks is that a failing word leaves the
 * slots as they were.
 */
#include <gmock/gmock.h>

#include "common/Random.h"
#include "creature/genome/Genome.h"
#include "tests/creature/CreatureTest.h"

using testing::ElementsAre;
using testing::StartsWith;

namespace {

class GeneWords : public CreatureTest {
  protected:
    // This has to be declared first, since the two members below are initialised from it in order.
    const AgentHandle creature = AddCreature();
    const std::string moniker = GetMoniker(creature);
    GenomeSlots& slots = creature.AsAgent().GetGenomeSlots();
};

}  // namespace

TEST_F(GeneWords, MoveGenomesBetweenSlots) {
    // The clone goes to slot 2 and moves on to 1, so gtos 2 prints nothing. Killing a slot that
    // holds nothing is no error.
    EXPECT_EQ(Ask(creature, "gene clon targ 2 targ 0 gene move targ 1 targ 2 outs gtos 2 gene kill targ 99"), "");
    const std::string clone = slots.Get(1);
    EXPECT_THAT(GetEvents(clone), ElementsAre(LifeEvent::Cloned));
    EXPECT_EQ(Ask(creature, "outs gtos 1 outs gtos -1 outs gtos 99"), clone);
    EXPECT_EQ(Ask(creature, "outs gtos 0"), moniker);
    EXPECT_EQ(Ask(creature, "gene kill targ 1 outs gtos 1"), "");

    const std::string noGenome = Fail(RunError::NoGenome);
    // Slot 0 can be copied from, but not emptied, overwritten or killed. An empty source and an
    // enormous slot number fail in the same way.
    CheckFor(creature, {
                           {"gene move targ 0 targ 1", noGenome},
                           {"gene move targ 1 targ 0", noGenome},
                           {"gene move null 0 null 0", noGenome},
                           {"gene clon targ 0 targ 0", noGenome},
                           {"gene clon targ 1 targ 5", noGenome},
                           {"gene clon targ 2000000000 targ 0", noGenome},
                           {"gene kill targ 0", noGenome},
                       });
    EXPECT_EQ(RunThrough("targ null outs gtos 0"), Fail(RunError::NoTarget));
    EXPECT_EQ(slots.Get(0), moniker);
}

TEST_F(GeneWords, CrossGenomes) {
    // A slot with an empty moniker counts as free, so cros may write to it.
    slots.Set(1, "");
    EXPECT_EQ(Ask(creature, "gene cros targ 1 targ 0 targ 0 0 0 255 255"), "");
    EXPECT_THAT(GetEvents(slots.Get(1)), ElementsAre(LifeEvent::Spliced));
    // The last four operands must lie from 0 to 255. In the first case 256 is wrong as well, but
    // the taken slot is reported first.
    CheckFor(creature, {
                           {"gene cros targ 0 targ 0 targ 0 0 0 0 256", Fail(RunError::NoGenome)},
                           {"gene cros targ 2 targ 0 targ 0 0 0 0 256", Fail(RunError::BadMutation)},
                           {"gene cros targ 2 targ 0 targ 0 -1 0 0 0", Fail(RunError::BadMutation)},
                           {"gene cros targ 2 targ 0 targ 7 0 0 0 0", Fail(RunError::NoGenome)},
                       });
    // Slots 0 and 1 make 2, so the failed crossings did not add slot 2.
    EXPECT_EQ(slots.GetCount(), 2);
}

TEST_F(GeneWords, LoadGeneticsFiles) {
    // A fixed seed makes the choice among matching files repeatable.
    SeedRandom(1);
    WriteGenome("fern1");
    WriteGenome("fern2");
    // These two lie in the folder of the world. While fern1 and fern2 match the pattern, fern3 is
    // passed over, but reed has no such rival and is loaded from here.
    game.Write("My Worlds/Meadow/Genetics/fern3.gen", MakeGenomeFile(std::vector<TestGene>()));
    game.Write("My Worlds/Meadow/Genetics/reed.gen", MakeGenomeFile(std::vector<TestGene>()));
    std::set<std::string> files;
    for (int time = 0; time < 20; ++time) {
        EXPECT_EQ(Ask(creature, "gene load targ 1 \"fern*\""), "");
        // The first event of a loaded genome names its file in moniker2. Each load replaces what
        // slot 1 held.
        files.insert(GetHistory(slots.Get(1)).events.at(0).moniker2);
    }
    EXPECT_THAT(files, ElementsAre("fern1.gen", "fern2.gen"));
    EXPECT_EQ(Ask(creature, "gene load targ 1 \"re?d\""), "");
    EXPECT_EQ(GetHistory(slots.Get(1)).events.at(0).moniker2, "reed.gen");

    const std::string loaded = slots.Get(1);
    // This file exists, yet inner/pip must not be found, as a name may not lead into another
    // folder.
    game.Write("Genetics/inner/pip.gen", "x");
    CheckFor(creature, {
                           {"gene load targ 0 \"pip\"", Fail(RunError::NoGenome)},
                           {"gene load targ 1 \"oak\"", Fail(RunError::NoGeneticsFile, "oak")},
                           {"gene load targ 1 \"../Genetics/pip\"", Fail(RunError::NoGeneticsFile, "../Genetics/pip")},
                           {"gene load targ 1 \"inner/pip\"", Fail(RunError::NoGeneticsFile, "inner/pip")},
                           {"gene load targ -1 \"pip\"", Fail(RunError::NoGenome)},
                       });
    EXPECT_EQ(slots.Get(1), loaded);
}

TEST_F(GeneWords, FindAgentsByTheirGenomes) {
    // The new agent is no creature, so mtoa finds it by the genome in its slot 3 while mtoc gives
    // null.
    EXPECT_EQ(Ask(creature,
                  "new: simp 2 3 5 \"door\" 1 0 0 gene load targ 3 \"pip\" sets va00 gtos 3 doif mtoa va00 = "
                  "targ outs \"a\" endi doif mtoc va00 = null outs \"b\" endi"),
              "ab");
    // For the creature's own genome both words give the creature, and for an empty moniker both
    // give null.
    EXPECT_EQ(Ask(creature,
                  "sets va00 gtos 0 doif mtoc va00 = targ and mtoa va00 = targ outs \"a\" endi doif mtoc \"\" "
                  "= null and mtoa \"\" = null outs \"b\" endi"),
              "ab");
}
