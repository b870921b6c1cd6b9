/*
 * Drives a creature's brain and faculties by script: switching and stepping them, choosing what it
 * sees, adding instincts, reading attention, decisions and drives, and teaching words. The
 * fixture's creature has small lobes whose sizes set the limits the tests probe, such as 14
 * decisions and 12 categories. Some tests write straight into a faculty and read the result by
 * script, others go the opposite way. State stays in the creature from one case to the next, so
 * the order of cases matters.
 */
#include "common/AuthorSettings.h"
#include "creature/brain/Brain.h"
#include "creature/brain/Instinct.h"
#include "creature/brain/Lobe.h"
#include "creature/faculties/LifeFaculty.h"
#include "creature/faculties/MotorFaculty.h"
#include "creature/faculties/SensoryFaculty.h"
#include "creature/language/LinguisticFaculty.h"
#include "tests/script/CreatureWordTest.h"

namespace {

class MindWords : public CreatureWordTest {
  protected:
    // Neurons count from 0, so decn ends at 13 and noun at 11.
    Creature& creature =
        MakeCreature({MakeLobe("attn", 4), MakeLobe("decn", 14), MakeLobe("noun", 12), MakeLobe("forf", 4)});
};

}  // namespace

TEST_F(MindWords, SwitchAndStepFaculties) {
    // An index outside the faculties is ignored when set and reads as -1. Any value but 0 switches
    // on and reads back as 1. motr shares its switch with soul 2, and mind with soul 1. In the
    // decn case neuron 14 and the two unknown lobe names are ignored, which leaves 7 as the
    // winner.
    CheckFor(creature,
             {{"soul 9 1 outv soul 9 outv soul -1", "-1-1"},
              {"soul 4 0 outv soul 4 soul 4 7 outv soul 4", "01"},
              {"motr 0 outv motr outv soul 2 motr 5 outv motr", "001"},
              {"mind 0 outv mind outv soul 1", "00"},
              // By hand it still works.
              {"spnl \"attn\" 2 0.5 outv brat step 1 outv brat step 9", "02"},
              {"spnl \"decn\" 7 1 spnl \"decn\" 14 1 spnl \"none\" 0 1 spnl \"at\" 1 1 step 1 outv brdc", "7"},
              {"targ null soul 1 1", Fail(RunError::NoTarget)}});
    // What has no end would never leave the brain.
    Ask(creature, "setv va00 99999999999999999999999999999999999999.0 mulv va00 10.0 spnl \"noun\" 3 va00");
    // About 1e38 times 10 exceeds the largest float, near 3.4e38, so va00 becomes infinite. spnl
    // must drop it and leave the input at 0.
    EXPECT_EQ(creature.GetBrain().GetLobe("noun").inputs[3], 0);
    // Made without any lobes listed, so brat has no winner to name and answers 0.
    Creature& other = MakeCreature();
    EXPECT_EQ(Ask(other, "outv brat"), "0");
    EXPECT_EQ(Ask(agent, "soul 1 1"), Fail(RunError::TargetNotACreature));
}

TEST_F(MindWords, ChooseWhatItSees) {
    // Category 2 starts with algorithm 4 and takes 1. Indices -1 and 12 are outside the 12
    // categories: setting them does nothing, and reading gives 0 or null.
    CheckFor(creature, {{"outv calg 2 calg 2 1 outv calg 2", "41"},
                        {"calg 12 1 calg -1 1 outv calg 12 outv calg -1", "00"},
                        {"doif seen -1 eq null and seen 12 eq null and seen 6 eq null outv 1 endi", "1"}});
    // Stands in for what the senses would find; species 4 shows that seen hands back this very
    // agent.
    creature.GetSensoryFaculty().representatives[6] = handle;
    EXPECT_EQ(Ask(creature, "targ seen 6 outv spcs"), "4");
    EXPECT_EQ(RunThrough("dsee 3"), "");
    EXPECT_TRUE(theAuthorSettings.myShowAttentionHighlight);
    EXPECT_EQ(RunThrough("dsee 0"), "");
    EXPECT_FALSE(theAuthorSettings.myShowAttentionHighlight);
}

TEST_F(MindWords, PutInstinctsIntoTheBrain) {
    // The arguments are decision, noun neuron, amount and drive. The amount is stored with its
    // sign turned, 0.5 as -0.5, and the inputs not given are marked as unused.
    EXPECT_EQ(Ask(creature, "adin 3 4 0.5 7 outv ins#"), "1");
    Brain& brain = creature.GetBrain();
    const Instinct& instinct = *brain.GetInstincts().front();
    EXPECT_EQ(instinct.decision, 3);
    EXPECT_EQ(instinct.inputs[0].neuron, 4);
    EXPECT_EQ(instinct.inputs[0].lobe, "noun");
    EXPECT_EQ(instinct.inputs[1].lobe, Instinct::UnusedLobe);
    EXPECT_EQ(instinct.drive, 7);
    EXPECT_EQ(instinct.amount, -0.5f);
    // doin 0 leaves the one instinct waiting and doin 1 works it off. The queue stops at 255,
    // however many are added. A huge count must end when the queue is empty, not run two billion
    // rounds.
    CheckFor(creature, {{"doin 0 outv ins# outv chem 204 outv chem 205", "10.0000000.000000"},
                        {"doin 1 outv ins# outv chem 204", "00.000000"},
                        {"reps 300 adin 1 1 1 1 repe outv ins#", "255"},
                        {"doin 2000000000 outv ins#", "0"}});
    EXPECT_FALSE(brain.IsDreaming());
}

TEST_F(MindWords, TellWhatItDoesAndFeels) {
    MotorFaculty& motor = creature.GetMotorFaculty();
    motor.attention = 5;
    motor.decision = 12;
    EXPECT_EQ(Ask(creature, "outv attn outv decn outv invo doif iitt eq null outv 1 endi"), "512-11");
    creature.SetItAgent(handle);
    EXPECT_EQ(Ask(creature, "targ iitt outv spcs"), "4");
    // Drives 3 and 7 tie at 0.75, and drv! names the lower one. Drives run from 0 to 19; 19 reads
    // as 0, while 20 and -1 are errors.
    creature.drives[3] = creature.drives[7] = 0.75f;
    const std::string noDrive = Fail(RunError::NoDrive);
    CheckFor(creature, {{"outv drv!", "3"},
                        {"outv driv 7 outv driv 19", "0.7500000.000000"},
                        {"outv driv 20 outv driv -1", noDrive + noDrive}});
}

TEST_F(MindWords, LearnAboutOthers) {
    auto& known = creature.GetSensoryFaculty().acquaintances;
    ASSERT_EQ(known.size(), 3u);
    // Entry 1 of the acquaintances goes with neuron 1 of the forf lobe, which is looked at below.
    known[1].agent = MakeCreature().GetSelfHandle();
    Creature& stranger = MakeCreature();
    const auto learn = [&](const Agent& other) {
        // testevent calls this in the midst of the script, so TARG and va00 are set before forf
        // and like read them. It refers to the caller's agent, so the script has to run before
        // learn returns.
        event = [&](ZELKMachine& machine) {
            machine.targ = creature.GetSelfHandle();
            machine.localVariables[0].SetAgent(other.GetSelfHandle());
        };
        return RunThrough("testevent 0 forf va00 like va00 forf null like null");
    };
    const std::vector<Neuron>& opinions = creature.GetBrain().GetLobe("forf").neurons;
    // A creature that is not among the acquaintances, and an agent that is no creature, are passed
    // over without an error.
    EXPECT_EQ(learn(stranger), "");
    EXPECT_EQ(learn(agent), "");
    EXPECT_EQ(learn(known[1].agent.AsAgent()), "");
    EXPECT_EQ(opinions[1].states[3], 1);
}

TEST_F(MindWords, TeachAllWords) {
    LinguisticFaculty& language = creature.GetLinguisticFaculty();
    VocabWord& name = language.GetWord(LinguisticFaculty::Personal, 0);
    // With a strength of 0.5 the word counts as known, and vocb leaves its spoken form alone. Once
    // the strength is set to 0 below, the same slot is taught afresh and becomes "me".
    name = {"moss", "mothmoth", 0.5f};
    MakePointer().AsPointerAgent<Agent>();
    EXPECT_EQ(Ask(creature, "hand \"Finger\" vocb"), "");
    EXPECT_EQ(language.GetWord(LinguisticFaculty::Verb, 13).word, "hit");
    EXPECT_EQ(language.GetWord(LinguisticFaculty::NiceDrive, 19).spoken, "plain");
    EXPECT_EQ(language.GetWord(LinguisticFaculty::Drive, 0).strength, 1);
    // Noun 0 takes the name given to the hand, in small letters.
    EXPECT_EQ(language.GetWord(LinguisticFaculty::Noun, 0).word, "finger");
    EXPECT_EQ(language.GetWord(LinguisticFaculty::Noun, 5).word, "animal");
    EXPECT_EQ(name.spoken, "mothmoth");
    name.strength = 0;
    EXPECT_EQ(Ask(creature, "vocb sayn"), "");
    EXPECT_EQ(name.word, "me");
}
