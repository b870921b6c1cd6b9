/*
 * Checks the words that stimulate, sway, urge and address creatures, and those that tell the
 * category of an agent. Two creatures stand at different distances from the agent, so a test can
 * tell who is reached by a word and who is not. A source runs either as a script of the agent,
 * through RunAsAgent, or through Ask with a given target. The effect is then read from the
 * creature's chemicals, motor faculty or vocabulary, and run errors are read from the output.
 */
#include <gmock/gmock.h>

#include "creature/AgentCategories.h"
#include "creature/chemistry/Biochemistry.h"
#include "creature/faculties/MotorFaculty.h"
#include "creature/faculties/SensoryFaculty.h"
#include "creature/language/LinguisticFaculty.h"
#include "tests/creature/CreatureTest.h"

namespace {

class StimulusWords : public CreatureTest {
  protected:
    StimulusWords() {
        AddRoom();
        // Stimulus 7 is all of chemical 149.
        WriteGenome("able",
                    {{CreatureGene, StimulusGene, 0, std::string("\7\0\377\0\0\1\370\377\174\377\174\377\174", 13)}});
        near = AddCreature(Genome::Female, "able");
        far = AddCreature(Genome::Male, "able");
        near.AsAgent().MoveTo({1300, 1300});
        far.AsAgent().MoveTo({1900, 1900});
        agent.MoveTo({1200, 1200});
    }
    // As a script of the agent, with a target of its own.
    void RunAsAgent(const std::string& source, const AgentHandle& target) {
        // Runs when the script reaches testevent 0, so the target is in place before the words
        // under test. The hook refers to the parameter, which lives only as long as this call.
        event = [&](ZELKMachine& machine) { machine.targ = target; };
        Install(1000, "testevent 0 " + source);
        Start(agent, 1000);
        Update(agent);
        // Leaves nothing running, so the next call can install and start another source under the
        // same number.
        agent.StopAllScripts();
    }
    static float GetChemical(const AgentHandle& creature, int32_t number) {
        return creature.AsCreature().GetBiochemistry().GetConcentration(number);
    }
    static MotorFaculty& GetMotor(const AgentHandle& creature) { return creature.AsCreature().GetMotorFaculty(); }

    AgentHandle near, far;
};

}  // namespace

TEST_F(StimulusWords, ReachThoseWhoPerceiveTheSender) {
    RunAsAgent("stim shou 7 0.5", {});
    EXPECT_FLOAT_EQ(GetChemical(near, 149), 0.5f);
    EXPECT_EQ(GetChemical(far, 149), 0);
    // Still 0.5 afterwards: neither word adds to it while near stands 100 away from the agent in
    // both directions. Moved to the agent's own position, it is reached by touch.
    RunAsAgent("stim tact 7 1 stim sign 200 1", {});
    EXPECT_FLOAT_EQ(GetChemical(near, 149), 0.5f);
    near.AsAgent().MoveTo({1200, 1200});
    // All of it, but nothing is learnt.
    RunAsAgent("stim tact 7 0", {});
    EXPECT_EQ(GetChemical(near, 149), 1);

    // One creature is reached anywhere, and without a sender.
    EXPECT_EQ(Ask(far, "stim writ targ 7 1 stim writ null 7 1"), "");
    EXPECT_EQ(GetChemical(far, 149), 1);
    // Ask gives the script a target but no owner. The words that spread from a sender each report
    // this, and the script goes on after an error, so there are three of them.
    EXPECT_EQ(Ask(far, "stim shou 7 1 sway sign 0 1 0 1 0 1 0 1 urge tact 1 1 1"),
              Fail(RunError::NoOwner) + Fail(RunError::NoOwner) + Fail(RunError::NoOwner));
}

TEST_F(StimulusWords, SwayDrives) {
    // Four pairs of drive and amount. Drive n is chemical 148 + n, so 19 gives 167. Drive 108
    // would give 256 and ends at chemical 1 instead; 255 adds neither to 148 nor to 0.
    EXPECT_EQ(Ask(near, "sway writ targ 0 0.25 19 0.5 108 0.75 255 1"), "");
    EXPECT_EQ(GetChemical(near, 148), 0.25f);
    EXPECT_EQ(GetChemical(near, 167), 0.5f);
    EXPECT_EQ(GetChemical(near, 1), 0.75f);
    EXPECT_EQ(GetChemical(near, 0), 0);
}

// A stimulus above 1 takes over the mind.
TEST_F(StimulusWords, UrgeCreatures) {
    EXPECT_EQ(Ask(near, "urge writ targ 5 2 3 2"), "");
    EXPECT_EQ(GetMotor(near).forcedAttention, 5);
    EXPECT_EQ(GetMotor(near).forcedDecision, 3);
    // The noun is what the target is.
    Agent& toy = AddAgent({2, 3, 4}, {1800, 1800});
    toy.category = 9;
    // No noun is given, so it comes from the category of the toy. The reach is taken around the
    // toy at 1800 and not around the agent at 1200: far, at 1900, attends to 9, while near keeps
    // its 5.
    RunAsAgent("urge shou 2 -1 2", toy.GetSelfHandle());
    EXPECT_EQ(GetMotor(far).forcedAttention, 9);
    EXPECT_EQ(GetMotor(near).forcedAttention, 5);

    // To something that no creature can do.
    EXPECT_EQ(Ask(near, "urge writ targ 5 2 2147483647 2"), "");
    // The forced decision becomes the creature's own during its updates, so some ticks must pass
    // first.
    for (int tick = 0; tick < 4; ++tick) Update(near.AsAgent());
    EXPECT_EQ(GetMotor(near).decision, 2147483647);
}

TEST_F(StimulusWords, SpeakToCreatures) {
    const auto getWord = [](const AgentHandle& creature) {
        return creature.AsCreature().GetLinguisticFaculty().GetWord(LinguisticFaculty::Noun, 3).word;
    };
    // Without an owner, and from the target.
    EXPECT_EQ(Ask(handle, "ordr shou \"perfect noun 3 ball\""), "");
    EXPECT_EQ(getWord(near), "ball");
    EXPECT_NE(getWord(far), "ball");
    EXPECT_EQ(RunThrough("targ null ordr shou \"perfect noun 3 stone\" ordr writ null \"x\""), "");
    EXPECT_EQ(getWord(near), "ball");
    // The shortest sentence that there is.
    VocabWord& word = near.AsCreature().GetLinguisticFaculty().GetWord(LinguisticFaculty::Noun, 5);
    word = {"b", "bb", 0.5f};
    EXPECT_EQ(Ask(handle, "ordr shou \"b\""), "");
    EXPECT_GT(word.strength, 0.5f);
    // Scripts may have set it to anything.
    theWorld->gameVariables.Get("engine_chattiness_chance").SetBlob("an agent");
    EXPECT_EQ(Ask(handle, "ordr shou \"b\""), "");
}

TEST_F(StimulusWords, TellCategories) {
    // One past the last category: names exist for 0 to GetCount() - 1, and both -1 and this number
    // give an empty text.
    const std::string last = std::to_string(theAgentCategories.GetCount());
    // CheckSimple makes its agent with 2 3 5, so this is the category it has by itself. A category
    // of 77 replaces it, and -5 brings it back.
    const int32_t ofKind = theAgentCategories.Find({2, 3, 5});
    CheckSimple({
        {"outs catx -1 outs catx " + last, ""},
        {"outs catx 0", theAgentCategories.GetName(0)},
        {"outv cati 2 3 5 outs \" \" outv cata", std::to_string(ofKind) + " " + std::to_string(ofKind)},
        {"cato 77 outv cata cato -5 outv cata", "77" + std::to_string(ofKind)},
    });
    EXPECT_EQ(Ask(AddAgent({250, 3, 5}).GetSelfHandle(), "outv cata"), "-1");
    EXPECT_EQ(RunThrough("targ null cato 1 outv cata"), Fail(RunError::NoTarget) + Fail(RunError::NoTarget));
}
