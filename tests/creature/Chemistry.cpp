/*
 * Checks how a creature's chemistry is built from genes and how it runs: decay, organs, receptors
 * and emitters, limits on free energy, archives and dumps. A test lists genes as bytes, has
 * MakeCreature build a creature from them, often moves it on with Live, and then compares
 * concentrations, drives or the organs themselves. Gene bytes count in parts of 255, so many
 * expected values are fractions of 255. Organ 0, the body, takes its turn only in every second
 * tick here, which is why tests that need it to act live two ticks or more.
 */
#include "creature/chemistry/Biochemistry.h"

#include <gtest/gtest.h>

#include <cmath>

#include "agents/AgentTransfer.h"
#include "creature/chemistry/Loci.h"
#include "creature/chemistry/Organ.h"
#include "creature/faculties/LifeFaculty.h"
#include "tests/creature/FacultyTest.h"
#include "tests/persistence/ArchiveObjects.h"

namespace {

// Chemicals that stay as they are.
TestGene KeepAll() {
    // One byte for each of the 256 chemicals. A 255 means no loss, so a change that a test finds
    // does not come from decay.
    return {ChemistryGene, HalfLivesGene, 0, std::string(256, char(255))};
}
TestGene StartWith(int chemical, int amount) {
    // The amount becomes amount / 255: 255 gives a concentration of 1, 153 gives 0.6 and 10 about
    // 0.039.
    return {ChemistryGene, InitialConcentrationGene, chemical, {char(chemical), char(amount)}};
}
std::string Bytes(std::initializer_list<int> values) {
    std::string bytes;
    for (const int value : values) bytes += char(value);
    return bytes;
}
TestGene MakeReceptor(std::initializer_list<int> values) {
    return {ChemistryGene, ReceptorGene, 0, Bytes(values)};
}
TestGene MakeEmitter(std::initializer_list<int> values) {
    return {ChemistryGene, EmitterGene, 0, Bytes(values)};
}
TestGene MakeReaction(std::initializer_list<int> values) {
    return {ChemistryGene, ReactionGene, 0, Bytes(values)};
}
constexpr int full = 255;

class ChemistryTest : public FacultyTest {
  protected:
    float Get(Creature& creature, int32_t chemical) { return creature.GetBiochemistry().GetConcentration(chemical); }
};

TEST_F(ChemistryTest, ChemicalsDecayByTheirHalfLives) {
    // Chemical 10 with its 0 is gone after one tick, 11 loses about 3 percent, and 12 keeps the
    // 255 and all it has.
    std::string halfLives(256, char(255));
    halfLives[10] = 0;
    halfLives[11] = 32;
    Creature& creature = MakeCreature(
        {{ChemistryGene, HalfLivesGene, 0, halfLives}, StartWith(10, full), StartWith(11, full), StartWith(12, full)});
    Live(creature, 1);
    EXPECT_EQ(Get(creature, 10), 0);
    EXPECT_NEAR(Get(creature, 11), 0.9712f, 1e-4f);
    EXPECT_EQ(Get(creature, 12), 1);
}

TEST_F(ChemistryTest, AnOrganWorksAsLongAsItHasEnergy) {
    // Two of 20 become one of 21, half of what is there in each tick of the organ.
    Creature& creature = MakeCreature({KeepAll(), StartWith(20, full), StartWith(Biochemistry::Energy, 10),
                                       MakeReaction({2, 20, 1, 0, 1, 21, 1, 0, 0})});
    Organ& body = creature.GetBiochemistry().GetOrgan(0);
    EXPECT_NEAR(body.energyCost, 0.0078f + 1.0f / 2550, 1e-6f);
    Live(creature, 1);
    EXPECT_EQ(Get(creature, 21), 0);  // its clock goes half as fast
    Live(creature, 1);
    // The organ has run once. Half of 20 is used up, from 1 to 0.5, and as two of it make one of
    // 21, that 0.5 gives 0.25.
    EXPECT_FLOAT_EQ(Get(creature, 20), 0.5f);
    EXPECT_FLOAT_EQ(Get(creature, 21), 0.25f);
    EXPECT_NEAR(Get(creature, Biochemistry::SpentEnergy), body.energyCost, 1e-6f);

    // What it cannot pay hurts it.
    creature.GetBiochemistry().SetConcentration(Biochemistry::Energy, 0);
    // Two ticks hold one turn of the organ. Without energy its reaction does not run, so 21 stays
    // at 0.25.
    Live(creature, 2);
    EXPECT_FLOAT_EQ(Get(creature, 21), 0.25f);
    EXPECT_FALSE(body.hasEnergy);
    EXPECT_GT(Get(creature, Biochemistry::InjuryChemical), 0);
    body.longTermLifeForce = 0.5f;
    EXPECT_FALSE(body.Update());
}

TEST_F(ChemistryTest, ReceptorsOfOneLocusWriteItTogether) {
    // The bytes are three for the locus, then chemical, threshold, nominal level, gain and flags.
    // Chemical 30 starts at 153 / 255 = 0.6 and threshold 51 is 0.2, so the plain receptor gives
    // 0.4 times its gain. Flag 2 gives the whole gain once the threshold is passed; 204, or 0.8,
    // is not, which leaves the nominal 100. In the last case flag 1 subtracts: the first receptor
    // brings the level to its limit of 1, then the second takes 0.4 away.
    const struct {
        std::vector<TestGene> receptors;
        float drive;
    } cases[] = {
        {{MakeReceptor({1, 5, 0, 30, 51, 0, 128, 0})}, 0.4f * 128 / 255},  // plain
        {{MakeReceptor({1, 5, 0, 30, 51, 0, 128, 2})}, 128.0f / 255},      // digital
        {{MakeReceptor({1, 5, 0, 30, 204, 100, 255, 2})}, 100.0f / 255},   // not excited
        {{MakeReceptor({1, 5, 0, 30, 51, 200, 255, 0}), MakeReceptor({1, 5, 0, 30, 51, 200, 255, 1})}, 0.6f},
    };
    for (const auto& test : cases) {
        std::vector<TestGene> genes = {KeepAll(), StartWith(30, 153), StartWith(Biochemistry::Energy, full)};
        genes.insert(genes.end(), test.receptors.begin(), test.receptors.end());
        Creature& creature = MakeCreature(genes);
        Live(creature, 2);
        EXPECT_NEAR(creature.GetDriveLevel(0), test.drive, 1e-5f);
    }
}

// From a stranger: what is no number would never leave the blood.
TEST_F(ChemistryTest, ArchivesGiveOnlyConcentrations) {
    Creature& creature = MakeCreature();
    float* const stored = creature.GetBiochemistry().GetConcentrations();
    stored[5] = std::nanf("");
    stored[6] = 1e30f;
    stored[7] = 0.25f;
    const AgentHandle copy =
        ReadAgent(WriteAgent(creature.GetSelfHandle(), QuillarksArchive::CloneAlone), QuillarksArchive::CloneAlone);
    const float* const read = copy.AsCreature().GetBiochemistry().GetConcentrations();
    // Reading corrects each value by itself: NaN becomes 0, too much becomes 1, and a proper
    // concentration stays exactly as it was.
    EXPECT_EQ(read[5], 0);
    EXPECT_EQ(read[6], 1);
    EXPECT_EQ(read[7], 0.25f);
    DiscardAgent(copy);
}

// From a stranger: a receptor that writes into another creature, which may end first.
TEST_F(ChemistryTest, ReceptorsReachOnlyTheirOwnCreature) {
    const std::vector<TestGene> genes = {MakeReceptor({1, 5, 0, 30, 51, 0, 128, 0})};
    Creature& other = MakeCreature(genes);
    Creature& creature = MakeCreature(genes);
    // A variable that names the other creature brings it into the same archive, so that its
    // receptor has a target there too.
    creature.variables[0].SetAgent(other.GetSelfHandle());
    std::string bytes = UnpackArchive(WriteAgent(creature.GetSelfHandle(), QuillarksArchive::CloneOff));
    const int32_t place[] = {1, 5, 0, 30};
    const std::string_view mark(reinterpret_cast<const char*>(place), sizeof place);
    // The target comes four numbers after the place: 16 bytes of place and 16 more make 32. If the
    // archived form of a receptor changes, this has to change with it.
    constexpr size_t numberSize = 4, targetOffset = sizeof place + 4 * numberSize;
    const size_t inOther = bytes.find(mark), inCreature = bytes.rfind(mark);
    ASSERT_LT(inOther, inCreature);
    // Unpacked and packed again without a change, the archive is accepted, so the refusal below
    // comes from the exchanged target.
    EXPECT_NO_THROW(DiscardAgent(ReadAgent(PackArchive(bytes), QuillarksArchive::CloneOff)));
    bytes.replace(inCreature + targetOffset, numberSize, bytes, inOther + targetOffset, numberSize);
    EXPECT_THROW(ReadAgent(PackArchive(bytes), QuillarksArchive::CloneOff), BasicException);
}

TEST_F(ChemistryTest, EmittersReleaseWhatLociSay) {
    Creature& creature = MakeCreature({KeepAll(), StartWith(Biochemistry::Energy, full),
                                       MakeEmitter({1, 5, 3, 40, 51, 1, 255, 0}),  // from a drive
                                       MakeEmitter({1, 1, 7, 41, 0, 1, 100, 3}),   // clears its locus
                                       MakeEmitter({1, 4, 0, 42, 0, 1, 100, 3}),   // cannot clear what is always 1
                                       MakeEmitter({1, 4, 0, 43, 0, 1, 255, 0})});
    // 0.7 less the threshold of 51 / 255 = 0.2 leaves 0.5, and a gain of 255 releases all of it.
    creature.drives[3] = 0.7f;
    float& floating = *creature.GetLocusAddress(ChemicallyActive::ReceptorLocus, 1, 1, 7);
    // Flag 1 clears the locus and flag 2 gives the whole gain, so this 0.1 releases 100 / 255 and
    // is 0 afterwards.
    floating = 0.1f;
    Live(creature, 4);  // the first time, an emitter only gets ready
    EXPECT_FLOAT_EQ(Get(creature, 40), 0.5f);
    EXPECT_FLOAT_EQ(Get(creature, 41), 100.0f / 255);
    EXPECT_EQ(floating, 0);
    EXPECT_EQ(Get(creature, 43), 1);

    // Neither can a script, nor an archive from when they could.
    creature.GetBiochemistry().SetConcentration(43, 0);
    *creature.GetLocusAddress(ChemicallyActive::EmitterLocus, 1, 4, 0) = 0;
    // Chemical 43 was emptied and 0 written to its locus, so a 1 can only come from a new release
    // that still read 1 there.
    Live(creature, 2);
    EXPECT_EQ(Get(creature, 43), 1);
}

TEST_F(ChemistryTest, GenesOfOrgansFollowTheirOrgan) {
    const auto organ = [](int clock) { return TestGene{3, 0, 0, Bytes({clock, 10, 255, 0, 20})}; };
    Creature& creature = MakeCreature({KeepAll(), MakeReceptor({1, 5, 0, 30, 0, 0, 255, 0}), organ(255),
                                       MakeReaction({1, 20, 1, 0, 1, 21, 1, 0, 0}),
                                       MakeReceptor({3, 9, 0, 30, 0, 0, 255, 0}), organ(128)});
    const Biochemistry& chemistry = creature.GetBiochemistry();
    // The body and two organ genes. The receptor before the first organ gene belongs to the body,
    // the reaction and receptor after it to organ 1, and nothing follows the last.
    ASSERT_EQ(chemistry.GetOrganCount(), 3);
    EXPECT_EQ(chemistry.GetOrgan(0).receptorCount, 1);
    EXPECT_EQ(chemistry.GetOrgan(1).reactions.size(), 1u);
    // That receptor sets how fast the reaction before it runs.
    EXPECT_EQ(chemistry.GetOrgan(1).receptorGroups[0][0]->target, &chemistry.GetOrgan(1).reactions[0].rate);
    EXPECT_EQ(chemistry.GetOrgan(2).clockRate, 128.0f / 255);
    EXPECT_EQ(chemistry.GetOrgan(2).receptorCount, 0);
}

// Whatever its age and subtype: a hundred organs that all read on to the end of a long genome take half a second.
TEST_F(ChemistryTest, AnOrganEndsWhereTheNextOneBegins) {
    const std::string organ = Bytes({255, 10, 255, 0, 20, 0});
    // The second gene differs in subtype and stage, yet it has to end the stretch of the first;
    // else organ 1 would also take in the receptor that belongs to organ 2.
    Creature& creature = MakeCreature({{.type = OrganGene, .subtype = 0, .data = organ},
                                       {.type = OrganGene, .subtype = 1, .data = organ, .stage = 5},
                                       MakeReceptor({1, 5, 0, 30, 0, 0, 255, 0})});
    const Biochemistry& chemistry = creature.GetBiochemistry();
    ASSERT_EQ(chemistry.GetOrganCount(), 3);
    EXPECT_EQ(chemistry.GetOrgan(1).receptorCount, 0);
    EXPECT_EQ(chemistry.GetOrgan(2).receptorCount, 1);
}

TEST_F(ChemistryTest, EnergyFromNothingIsSuppressed) {
    // Set before the creatures are made, as the suppressions are read right after MakeCreature,
    // without a tick between.
    theWorld->gameVariables.Get("engine_metabolic_fairness").SetInteger(1);
    // Reactions are pairs of amount and chemical, two going in and two coming out. In the first,
    // 50 comes out as it went in, so turning 36 into 35 costs no fuel. In the second it is used
    // up, as no second product is made. The third uses it up too, but an emitter on a locus that
    // is always 1 keeps making more.
    const struct {
        const char* what;
        std::vector<TestGene> genes;
        std::vector<SuppressionRecord::Reason> reasons;
    } cases[] = {
        {"nothing is used up", {MakeReaction({1, 36, 1, 50, 1, 35, 1, 50, 0})}, {SuppressionRecord::FuelFree}},
        {"food", {MakeReaction({1, 36, 1, 50, 1, 35, 1, 0, 0})}, {}},
        {"an emitter makes the food",
         {MakeEmitter({1, 4, 0, 50, 0, 1, 255, 0}), MakeReaction({1, 36, 1, 50, 1, 35, 1, 0, 0})},
         {SuppressionRecord::Renewable}},
        {"an emitter makes energy", {MakeEmitter({1, 4, 0, 35, 0, 1, 255, 0})}, {SuppressionRecord::Renewable}},
    };
    for (const auto& test : cases) {
        Creature& creature = MakeCreature(test.genes);
        std::vector<SuppressionRecord::Reason> reasons;
        for (const SuppressionRecord& record : creature.GetBiochemistry().GetSuppressions())
            reasons.push_back(record.reason);
        EXPECT_EQ(reasons, test.reasons) << test.what;
    }
    // The world may change its mind.
    Creature& creature = MakeCreature({MakeEmitter({1, 4, 0, 35, 0, 1, 255, 0})});
    theWorld->gameVariables.Get("engine_metabolic_fairness").SetInteger(0);
    creature.GetBiochemistry().RefreshFairness();
    EXPECT_TRUE(creature.GetBiochemistry().GetSuppressions().empty());
}

TEST_F(ChemistryTest, DumpsAreReadBack) {
    Creature& creature = MakeCreature({KeepAll(), StartWith(20, full)});
    const std::string dump = creature.GetBiochemistry().DumpChemicals();
    EXPECT_EQ(dump.size(), 2048u + 9);
    // Made without genes of its own, so the 1 of chemical 20 comes from the dump.
    Creature& other = MakeCreature();
    EXPECT_TRUE(other.GetBiochemistry().UndumpChemicals(dump));
    EXPECT_EQ(Get(other, 20), 1);
    EXPECT_FALSE(other.GetBiochemistry().UndumpChemicals("short"));
}

}  // namespace
