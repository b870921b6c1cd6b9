/*
 * Tests how a creature's faculties work together over time: ageing and death, sleep, mood,
 * fertility, speech, copying and observation. Most tests make a creature, write straight into the
 * loci that its receptors would write, let it live some turns and look at what the faculties made
 * of it. A turn takes four ticks, so counts given to Live are a quarter of the ticks that pass.
 */
#include <gtest/gtest.h>

#include "agents/ScriptEvents.h"
#include "creature/brain/Brain.h"
#include "creature/brain/Lobe.h"
#include "creature/chemistry/Biochemistry.h"
#include "creature/CreatureMonitor.h"
#include "creature/faculties/ExpressiveFaculty.h"
#include "creature/faculties/LifeFaculty.h"
#include "creature/faculties/MotorFaculty.h"
#include "creature/faculties/MusicFaculty.h"
#include "creature/faculties/ReproductiveFaculty.h"
#include "creature/faculties/SensoryFaculty.h"
#include "creature/histories/CreatureHistories.h"
#include "creature/language/LinguisticFaculty.h"
#include "platform/Files.h"
#include "tests/creature/FacultyTest.h"

namespace {

// Numbers that name no locus give the address for invalid loci, as LociAreShared shows, so a wrong
// number here would not fail by itself.
float& GetReceptorLocus(Creature& creature, int32_t tissue, int32_t locus) {
    return *creature.GetLocusAddress(ChemicallyActive::ReceptorLocus, 1, tissue, locus);
}

TEST_F(FacultyTest, TakeTurnsOfFourTicks) {
    Creature& creature = MakeCreature();
    LifeFaculty& life = creature.GetLifeFaculty();
    Live(creature, 3);
    EXPECT_EQ(life.GetAgeInTicks(), 0);
    life.born = true;
    Live(creature, 3);
    // Three turns of four ticks make 12. Before birth the same three turns leave the age at 0.
    EXPECT_EQ(life.GetAgeInTicks(), 12);
}

TEST_F(FacultyTest, AgeUntilTheyDie) {
    Creature& creature = MakeCreature();
    const AgentHandle held = creature.GetSelfHandle();
    LifeFaculty& life = creature.GetLifeFaculty();
    Install(ScriptEvent::Die, "testnote 72", creature.GetClassifier());
    Install(ScriptEvent::CreatureAgeing, "testnote _p1_", creature.GetClassifier());
    GetReceptorLocus(creature, 0, 0) = 1;
    // Two turns bring it just one stage on, because the locus for leaving stage 1 is still 0.
    Live(creature, 2);
    EXPECT_EQ(life.GetStage(), 1);
    for (int32_t stage = 1; stage < LifeFaculty::StageCount; ++stage) GetReceptorLocus(creature, 0, stage) = 1;
    // It passes one stage a turn, so six turns lead from stage 1 to 7 and to its death.
    Live(creature, 6);
    EXPECT_TRUE(life.IsDead());
    EXPECT_EQ(TakeNotes(), (std::vector<int32_t>{1, 2, 3, 4, 5, 6, 7, 72}));
    // Dying again must not add a second Died event to the history.
    life.Die();
    const auto& events = theWorld->GetHistories().GetHistory(creature.GetMoniker()).events;
    EXPECT_EQ(std::ranges::count(events, LifeEvent::Died, &LifeEvent::type), 1);
    EXPECT_EQ(std::ranges::count(events, LifeEvent::Aged, &LifeEvent::type), 7);
}

TEST_F(FacultyTest, WakeAndSleep) {
    Creature& creature = MakeCreature();
    LifeFaculty& life = creature.GetLifeFaculty();
    creature.GetMotorFaculty().decision = 3;
    life.SetAsleep(true);
    EXPECT_EQ(life.GetLifeState(), LifeFaculty::Asleep);
    // Falling asleep drops the decision, so that it does not go on acting on it.
    EXPECT_EQ(creature.GetMotorFaculty().decision, -1);
    EXPECT_TRUE(creature.IsItIgnored());
    life.SetLifeState(LifeFaculty::Dreaming);
    EXPECT_TRUE(creature.GetBrain().IsDreaming());
    life.SetAsleep(false);
    EXPECT_FALSE(creature.GetBrain().IsDreaming());
    EXPECT_TRUE(life.IsAwake());
    life.Die();
    // Waking must not bring the dead back to life.
    life.SetAsleep(false);
    EXPECT_TRUE(life.IsDead());
}

TEST_F(FacultyTest, ShowTheStrongestFeeling) {
    const auto makeGene = [](int expression, int drive) {
        // The bytes go in one by one because some are 0. Each gene ties its expression to one
        // drive, and the three pairs of 255 and 0 leave the other places unused.
        std::string data = {char(expression), 0, char(255), char(drive), char(248)};
        for (int i = 0; i < 3; ++i) data += {char(255), 0};
        return TestGene{CreatureGene, ExpressionGene, expression, data};
    };
    Creature& creature = MakeCreature({makeGene(3, 10), makeGene(4, 1)});
    // With the drives at rest this is 1 - 4/19, about 0.789. Raising drive 1 brings out the
    // expression of the second gene and lowers the mood by another 1/19, to about 0.737.
    EXPECT_NEAR(creature.GetMusicFaculty().GetMood(), 1 - 1020.0f / 4845, 1e-6f);
    creature.drives[1] = 0.999f;
    EXPECT_NEAR(creature.GetMusicFaculty().GetMood(), 1 - (255.0f + 1020) / 4845, 1e-6f);
}

TEST_F(FacultyTest, AreFertileBetweenTwoLevels) {
    Creature& creature = MakeCreature();
    std::string fertile;
    // The level for becoming fertile is higher than the one for staying so: 0.5 is too little to
    // begin, 0.63 is enough, 0.4 still keeps it and 0.3 ends it.
    for (const float level : {0.5f, 0.63f, 0.4f, 0.3f}) {
        GetReceptorLocus(creature, 2, 0) = level;
        Live(creature, 1);
        fertile += creature.GetReproductiveFaculty().IsFertile() ? '1' : '0';
    }
    EXPECT_EQ(fertile, "0110");
}

TEST_F(FacultyTest, LiveOnWhenOneOfThemFails) {
    std::string words = *platform::ReadWholeFile("Catalogue/words.catalogue");
    // Both words have six letters, so just the name changes and "Learnt Personals" can no longer
    // be found. If the file lacked that name, replace would throw and fail the test.
    words.replace(words.find("Learnt Personals"), 6, "Absent");
    game.Write("Catalogue/words.catalogue", words);
    ASSERT_TRUE(GetApp().RefreshCatalogue());
    // Sooner or later both have something to say.
    Creature& creature = MakeCreature();
    Creature& other = MakeCreature();
    creature.GetLifeFaculty().born = other.GetLifeFaculty().born = true;
    constexpr int32_t turns = 3000;
    testing::internal::CaptureStderr();
    Live(creature, turns);
    Live(other, turns);
    const std::string output = testing::internal::GetCapturedStderr();
    const size_t first = output.find("Learnt Personals");
    const size_t second = output.find("Learnt Personals", first + 1);
    EXPECT_TRUE(first < second && second != std::string::npos) << "each of them tells it";
    EXPECT_EQ(output.find("Learnt Personals", second + 1), std::string::npos) << "only once";
    // The failure must not cost a turn: 3000 turns are 12000 ticks for both of them.
    EXPECT_EQ(creature.GetLifeFaculty().GetAgeInTicks(), 4 * turns);
    EXPECT_EQ(other.GetLifeFaculty().GetAgeInTicks(), 4 * turns);
}

TEST_F(FacultyTest, LociAreShared) {
    Creature& creature = MakeCreature();
    const auto find = [&](int32_t kind, int32_t organ, int32_t tissue, int32_t locus) {
        return creature.GetLocusAddress(kind, organ, tissue, locus);
    };
    // Addresses are compared, not values: what is written through one kind of locus is read
    // through the other.
    EXPECT_EQ(find(0, 1, 4, 3), find(1, 1, 4, 17));  // coughing
    EXPECT_EQ(find(0, 1, 2, 0), find(1, 1, 2, 2));   // ovulation
    EXPECT_EQ(find(0, 1, 3, 0), find(2, 1, 3, 0));   // death, of any kind
    EXPECT_EQ(*find(1, 1, 4, 0), 1);                 // always 1
    // Unknown organs, tissues and loci, negative ones among them, share one address, so callers
    // get a pointer they can compare and not null.
    for (const auto& [kind, organ, tissue, locus] :
         {std::array{0, 2, 0, 0}, {0, 1, 5, 20}, {0, 1, 4, 24}, {1, 1, 4, 2}, {0, 0, 0, -1}, {0, 1, -1, -1}})
        EXPECT_EQ(find(kind, organ, tissue, locus), creature.GetInvalidLocusAddress());
}

TEST_F(FacultyTest, ComeBackFromArchives) {
    std::string lobe = "driv";
    lobe += {0, 1, 0, 0, 0, 0, 2, 3, 0, 0, 0, 0, 9, 0};
    lobe.resize(121);
    Creature& creature = MakeCreature({{BrainGene, LobeGene, 0, lobe},
                                       {ChemistryGene, HalfLivesGene, 0, std::string(256, char(255))},
                                       {ChemistryGene, ReceptorGene, 0, {1, 5, 2, 30, 0, 0, char(255), 0}}});
    creature.GetLinguisticFaculty().LearnWord(LinguisticFaculty::Noun, 2, "Berry", true);
    creature.GetBiochemistry().SetConcentration(30, 0.5f);
    creature.GetBrain().GetLobe("driv").neurons[5].states[1] = 0.25f;
    creature.SetItAgent(handle);
    const AgentHandle copy = Copy(creature);
    ASSERT_TRUE(copy.IsCreature());
    Creature& read = copy.AsCreature();
    EXPECT_EQ(read.GetItAgent(), handle);
    // Words are kept in small letters, whatever was taught.
    EXPECT_EQ(read.GetLinguisticFaculty().GetWord(LinguisticFaculty::Noun, 2).spoken, "berry");
    EXPECT_EQ(read.GetBrain().GetLobe("driv").GetState(5, 1), 0.25f);
    // Its receptors write its own drives.
    read.GetBiochemistry().SetConcentration(Biochemistry::Energy, 1);
    Live(read, 2);
    EXPECT_EQ(read.GetDriveLevel(2), 0.5f);
    // The original has not lived a turn. If its drive had risen, the copy's receptors would still
    // be pointing into the creature they were copied from.
    EXPECT_EQ(creature.GetDriveLevel(2), 0);
}

TEST_F(FacultyTest, AreObservedWhileSomebodyReads) {
    Creature& creature = MakeCreature();
    creature.OpenMonitor();
    const int32_t session = creature.monitor->GetSession();
    creature.GetLifeFaculty().SetAsleep(true);
    {
        // The change is put down to this source while the scope lasts, hence the block. Its four
        // numbers come back in the line of the chemical below.
        const ChemicalSourceScope source(creature.monitor.get(), ChemicalSource::ChemicalCommand, 1, 2, 3, 4);
        creature.GetBiochemistry().SetConcentration(20, 0.5f);
    }
    std::ostringstream events, chemicals;
    creature.monitor->WriteEvents(events, 0, 10000);
    creature.monitor->WriteChemicals(chemicals, 20);
    const std::string number = std::to_string(session);
    EXPECT_EQ(events.str(), "MONEVT1|" + number + "|1|2|0|0|1|0|0|LIFE|9|-1|-1|-1|-1|0|-1|1|2|0|END|1|1|");
    EXPECT_EQ(chemicals.str(), "MONCHEM1|" + number + "|0|0|1|20|2|1|2|3|4|0.5|1|0|");
    std::ostringstream cut;
    // The whole answer is longer than 60 characters: with a session number of one digit it has 62.
    // The event is therefore left out, and END tells 0 instead of 1.
    creature.monitor->WriteEvents(cut, 0, 60);
    EXPECT_TRUE(cut.str().ends_with("END|0|0|"));
    creature.CloseMonitor();
    ZELKMachine machine;
    machine.ownr = handle;
    // Even with a scope open, nothing is kept once the monitor is closed.
    const CreatureMonitor::ScriptScope scope(machine);
    EXPECT_FALSE(CreatureMonitor::IsScriptRunning()) << "nobody reads which script it is";
}

}  // namespace
