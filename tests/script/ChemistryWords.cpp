/*
 * Checks the words that act on a creature's chemicals, drives, organs, sleep and death. The
 * fixture makes a creature with one lobe and one organ that holds a single reaction, and tests
 * compare the script's output with the state of these objects. Limits are the main subject: values
 * are clamped, unknown numbers are ignored or reported depending on the word, and what is not a
 * number must change nothing. Words for changing are mostly silent without a creature, while words
 * for reading report the missing target.
 */
#include "creature/chemistry/Biochemistry.h"

#include <gmock/gmock.h>

#include "creature/brain/Brain.h"
#include "creature/brain/Lobe.h"
#include "creature/chemistry/Organ.h"
#include "creature/CreatureMonitor.h"
#include "creature/faculties/LifeFaculty.h"
#include "tests/script/CreatureWordTest.h"

namespace {

// Script text that leaves NaN in va00: 1e38 squared is too large for a float and becomes infinity,
// and infinity minus infinity is not a number. It overwrites va01 as well.
constexpr char notANumber[] = "setv va00 stof \"1e38\" mulv va00 va00 setv va01 va00 subv va00 va01 ";

TestGene MakeReaction(std::initializer_list<char> data) {
    return {ChemistryGene, ReactionGene, 0, data};
}

class ChemistryWords : public CreatureWordTest {
  protected:
    // Energy comes out of nothing in its only organ.
    Creature& creature = MakeCreature({MakeLobe("resp", 20), MakeReaction({1, 0, 1, 0, 1, 35, 1, 0, 0})});
    Organ& organ = creature.GetBiochemistry().GetOrgan(0);
    LifeFaculty& life = creature.GetLifeFaculty();
};

}  // namespace

TEST_F(ChemistryWords, ChangeChemicalsWithinTheirRange) {
    const std::string noChemical = Fail(RunError::NoChemical);
    // Chemical 0 accepts a change but stays at 0. In the fourth case 0.25 must survive, and
    // chemical 148, the first drive, must stay at 0, although each word is given NaN.
    CheckFor(creature, {{"chem 5 2 outv chem 5 chem 5 -3 outv chem 5", "1.0000000.000000"},
                        {"chem 0 0.5 outv chem 0", "0.000000"},
                        {"chem 256 0.5 chem -1 0.5 outv chem 256", noChemical + noChemical + noChemical},
                        {std::string("chem 5 0.25 ") + notANumber +
                             "chem 5 va00 driv 5 va00 injr 0 va00 "
                             "sway writ targ 0 va00 255 0 255 0 255 0 "
                             "outv chem 5 outv chem 148",
                         "0.2500000.000000"},
                        {"targ null chem 999 1 driv 1 1", ""},
                        {"targ null outv chem 5", Fail(RunError::NoTarget)}});
    EXPECT_EQ(Ask(agent, "chem 5 1 driv 1 1 outv 1"), "1");
}

TEST_F(ChemistryWords, LetItLearnFromDrives) {
    // Drive n is chemical 148 + n, so drive 7 is read as 155. Drives 20 and -1 do not exist and
    // are passed over without an error.
    EXPECT_EQ(Ask(creature, "driv 20 1 driv -1 1 driv 7 0.5 outv chem 155"), "0.500000");
    // A script without an owner teaches nothing.
    std::vector<float>& inputs = creature.GetBrain().GetLobe("resp").inputs;
    EXPECT_EQ(inputs[7], 0);
    Install(700, "rtar 4 0 0 driv 7 -0.25");
    // Now the same word runs in a script that the agent owns, so the change also reaches the lobe
    // as an input.
    Start(agent, 700);
    Update(agent);
    EXPECT_EQ(inputs[7], -0.25f);
}

TEST_F(ChemistryWords, HurtOrgans) {
    organ.initialLifeForce = organ.shortTermLifeForce = 1000;
    // Organ -1 leaves the choice open, and here there is only one to hit. The life force stops at
    // 0.
    EXPECT_EQ(Ask(creature, "injr 0 5 outv orgf 0 5 injr -1 10 outv orgf 0 5"), "500.0000000.000000");
    EXPECT_EQ(Ask(creature, "outv orgn outv orgi 0 0 outv orgi 0 1 outv orgi 0 2 outv orgi 0 3"), "1001-1");
    EXPECT_EQ(Ask(creature, "outv orgi -1 0 outv orgi 1 0"), "-1-1");
    // A number outside the range of organs or values gives -1. The initial life force is still
    // 1000, so injuries lower only the short-term one.
    EXPECT_EQ(Ask(creature, "outv orgf 1 0 outv orgf 0 10 outv orgf 0 -1 outv orgf 0 4"),
              "-1.000000-1.000000-1.0000001000.000000");
}

TEST_F(ChemistryWords, LetItDreamAndDie) {
    CheckFor(creature, {{"drea 0 outv drea", "0"}, {"drea 1 outv drea", "1"}, {"drea 0 outv drea", "0"}});
    // Ending the dream does not end the sleep.
    EXPECT_EQ(life.GetLifeState(), LifeFaculty::Asleep);
    EXPECT_FALSE(creature.GetBrain().IsDreaming());
    Install(ScriptEvent::Die, "testnote 72", creature.GetClassifier());
    // dead is given twice, but the script for dying must run only once and leave one note. A dead
    // creature cannot be made to dream.
    CheckFor(creature, {{"outv dead dead dead outv dead", "01"}, {"drea 1 outv drea", "0"}});
    Live(creature, 1);
    EXPECT_EQ(TakeNotes(), std::vector<int32_t>{72});
}

TEST_F(ChemistryWords, ReadAndWriteLoci) {
    // A drive, and a place that belongs to nobody.
    EXPECT_EQ(Ask(creature, "loci 0 1 5 4 0.5 outv loci 1 1 5 4 outv driv 4"), "0.5000000.500000");
    // Writing to an unknown place can be read back, but must not spill into drive 4.
    EXPECT_EQ(Ask(creature, "loci 0 99 99 99 0.25 outv loci 0 99 99 99 outv driv 4"), "0.2500000.500000");
}

TEST_F(ChemistryWords, TellWhatAFairMetabolismSuppresses) {
    // The cases build on each other: the game variable set to 1 in the second is still in force in
    // the third. In the last, a failed command leaves va00 at 7.
    CheckFor(creature, {{"outv mets dbg: metl va00 outv lenl va00", "00"},
                        {"setv game \"engine_metabolic_fairness\" 1 outv mets", "1"},
                        {"dbg: metl va00 outs ltos va00",
                         "{{\"kind\" \"reaction\" \"organ\" 0 \"index\" 0 \"reason\" \"fuel-free-atp-reaction\" "
                         "\"inputs\" {} \"outputs\" {{35 1.0}}}}"},
                        {"setv game \"engine_metabolic_fairness\" 0 dbg: metl va00 outv lenl va00", "0"},
                        {"setv va00 7 targ null dbg: metl va00 outv va00", Fail(RunError::NoTarget) + "7"}});
}
