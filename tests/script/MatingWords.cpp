/*
 * Lets a male creature mate through the script word and checks what becomes of it in the female's
 * genome slots, in the children's life events and in his fertility. The fixture makes a fertile
 * male who has a receptive female as his "it" agent; a test then changes loci, birth chances or
 * partner and calls Mate. Children are counted by slots, and random draws are seeded so that their
 * results and number are known.
 */
#include <gmock/gmock.h>

#include "common/Random.h"
#include "creature/chemistry/Loci.h"
#include "creature/faculties/ReproductiveFaculty.h"
#include "tests/common/RandomDraws.h"
#include "tests/creature/CreatureTest.h"

using testing::ElementsAre;

namespace {

class MatingWords : public CreatureTest {
  protected:
    // Both creatures are members and exist before this body runs, so the seed is set after they
    // are made, and what follows starts from the same draws in each test.
    MatingWords() {
        SeedRandom(1);
        male.AsCreature().SetItAgent(female);
        SetLoci(male, 1, 0);
        SetLoci(female, 1, 1);
    }
    static ReproductiveFaculty& GetFaculty(const AgentHandle& creature) {
        return creature.AsCreature().GetReproductiveFaculty();
    }
    // As the chemistry does it.
    static void SetLoci(const AgentHandle& creature, float ovulation, float receptiveness) {
        ReproductiveFaculty& faculty = GetFaculty(creature);
        // Receptor loci are reached by address, organ and tissue: 0 for ovulation, 1 for
        // receptiveness. The values count for nothing until Update has turned them into the
        // faculty's state, so that call must come last.
        const auto set = [&](int32_t locus, float value) {
            *faculty.GetLocusAddress(ChemicallyActive::ReceptorLocus, Locus::CreatureOrgan, Locus::Reproductive,
                                     locus) = value;
        };
        set(0, ovulation);
        set(1, receptiveness);
        faculty.Update();
    }
    // A chance of 1.5 lies above any draw from 0 to 1 and so is certain; 0 rules the event out.
    static void SetBirths(int32_t most, float first, float subsequent, float identical) {
        GameVariables& variables = theWorld->gameVariables;
        variables.Get("engine_multiple_birth_maximum").SetInteger(most);
        variables.Get("engine_multiple_birth_first_chance").SetFloat(first);
        variables.Get("engine_multiple_birth_subsequent_chance").SetFloat(subsequent);
        variables.Get("engine_multiple_birth_identical_chance").SetFloat(identical);
    }
    // Slot 0 holds her own genome and children start at slot 1, hence the 1 taken off.
    int32_t CountChildren() const { return female.AsAgent().GetGenomeSlots().GetCount() - 1; }
    std::string Mate() { return Ask(male, "mate"); }

    const AgentHandle male = AddCreature(Genome::Male);
    const AgentHandle female = AddCreature(Genome::Female);
};

}  // namespace

TEST_F(MatingWords, ConceiveOneChild) {
    ASSERT_TRUE(GetFaculty(male).IsFertile());
    EXPECT_EQ(Mate(), "");
    EXPECT_EQ(CountChildren(), 1);
    const std::string child = female.AsAgent().GetGenomeSlots().Get(1);
    EXPECT_THAT(GetEvents(child), ElementsAre(LifeEvent::Conceived));
    EXPECT_EQ(GetHistory(child).events[0].moniker1, GetMoniker(female));
    // Mating uses up his fertility, which is why the tests set his loci again before he mates once
    // more.
    EXPECT_FALSE(GetFaculty(male).IsFertile());

    // One after the other.
    SetLoci(male, 1, 0);
    EXPECT_EQ(Mate(), "");
    // A female who already carries a child keeps it and conceives no other, yet the male is spent
    // all the same.
    EXPECT_EQ(female.AsAgent().GetGenomeSlots().Get(1), child);
    EXPECT_FALSE(GetFaculty(male).IsFertile());
}

TEST_F(MatingWords, ConceiveSeveralChildren) {
    // The first chance decides on a second child, the subsequent one on those after it. With 3,
    // 1.5 and 0 there are two children; with 5, 0 and 1.5 just one, as the later chance is not
    // reached. A maximum of 0 still allows one child.
    const struct {
        int32_t most;
        float first, subsequent;
        int32_t children;
    } cases[] = {{2, 1.5f, 1.5f, 2}, {3, 1.5f, 0, 2}, {4, 1.5f, 1.5f, 4}, {0, 1.5f, 1.5f, 1}, {5, 0, 1.5f, 1}};
    for (const auto& [most, first, subsequent, children] : cases) {
        GenomeSlots& slots = female.AsAgent().GetGenomeSlots();
        // Keeps her own genome alone, which ends the pregnancy from the case before.
        slots.Restore({slots.Get(0)});
        SetLoci(male, 1, 0);
        SetBirths(most, first, subsequent, 0);
        EXPECT_EQ(Mate(), "");
        EXPECT_EQ(CountChildren(), children) << most;
    }
}

TEST_F(MatingWords, ConceiveTwins) {
    SetBirths(3, 1.5f, 1.5f, 1.5f);
    EXPECT_EQ(Mate(), "");
    const GenomeSlots& slots = female.AsAgent().GetGenomeSlots();
    ASSERT_EQ(CountChildren(), 3);
    // Twins share their genes but not their monikers, so slot names must differ while the gene
    // data, read without regard to sex, must be equal.
    const Genome first(slots, 1, Genome::NoSex, 0, 0);
    for (const int32_t twin : {2, 3}) {
        EXPECT_NE(slots.Get(twin), slots.Get(1));
        const auto genes = Genome(slots, twin, Genome::NoSex, 0, 0);
        EXPECT_TRUE(std::ranges::equal(genes.GetData(), first.GetData()));
        EXPECT_THAT(GetEvents(slots.Get(twin)), ElementsAre(LifeEvent::Conceived));
    }
}

TEST_F(MatingWords, DoNothingWithOthers) {
    const AgentHandle rival = AddCreature(Genome::Male);
    const AgentHandle stranger = AddCreature(Genome::Female, "pip", 5);
    // No agent at all, another male, a female made from a different genus and an agent that is no
    // creature: with none of them does he lose his fertility.
    for (const AgentHandle& other : {AgentHandle(), rival, stranger, handle}) {
        male.AsCreature().SetItAgent(other);
        EXPECT_EQ(Mate(), "");
        EXPECT_TRUE(GetFaculty(male).IsFertile());
    }
    male.AsCreature().SetItAgent(female);
    SetLoci(female, 1, 0);
    // Here the partner fits but is not receptive. One draw is taken, it fails, and he is spent
    // without a child.
    SeedRandom(5);
    EXPECT_EQ(Mate(), "");
    EXPECT_EQ(CountChildren(), 0);
    EXPECT_EQ(CountDrawsSince(5), 1);
    EXPECT_FALSE(GetFaculty(male).IsFertile());
}

// A damaged genome ends the script, and his chance.
TEST_F(MatingWords, TireTheMaleAlsoWhenItFails) {
    // Overwrites the genome file named after her moniker, so that conception has nothing usable to
    // read and Mate returns an error text.
    game.Write("Genetics/" + GetMoniker(female) + ".gen", "damaged");
    EXPECT_NE(Mate(), "");
    EXPECT_FALSE(GetFaculty(male).IsFertile());
}
