/*
 * Checks the words that read and change an agent's attributes, parts, visibility and running
 * scripts. Ask and CheckFor run a script with the given agent as its target, while RunThrough
 * starts without one, so the same word can be tried both ways. Some tests then look at the agent's
 * fields directly, because the stored factors differ from the numbers that the script wrote. The
 * test of visibility needs a view and therefore runs on the camera fixture.
 */
#include "agents/kinds/CompoundAgent.h"
#include "agents/parts/CompoundPart.h"
#include "common/Dialect.h"
#include "display/entity/EntityImage.h"
#include "tests/display/CameraTest.h"
#include "tests/script/TargetTest.h"

namespace {

class AttributeWords : public TargetTest {};
using AgentsInView = CameraTest;

}  // namespace

TEST_F(AttributeWords, MissTheTargetBeforeOrAfterTheirOperands) {
    const std::string noTarget = Fail(RunError::NoTarget), noNumber = Fail(RunError::NotANumber);
    for (const char* const word : {"attr", "bhvr", "fric", "elas", "aero", "accg", "tick", "show", "clac", "imsk"}) {
        // The missing target is reported before the operand is found to be no number, so only one
        // of the two errors appears.
        EXPECT_EQ(RunThrough("sets va00 \"\" " + std::string(word) + " va00"), noTarget) << word;
        EXPECT_EQ(Ask(handle, "sets va00 \"\" " + std::string(word) + " va00"), noNumber) << word;
    }
    for (const char* const word : {"attr", "bhvr", "wdth", "hght", "pwth", "imsk", "paus", "show", "clac"})
        EXPECT_EQ(RunThrough("outv " + std::string(word)), noTarget) << word;
    // paus goes the other way round: it complains about its operand first and misses the target
    // afterwards. ontv also reports the number before the null agent, while visi and pnxt miss the
    // target first.
    Check({{"sets va00 \"\" paus va00 paus 1 stpt", noNumber + noTarget + noTarget},
           {"sets va00 \"\" outv visi va00 outv pnxt va00", noTarget + noTarget},
           {"sets va00 \"\" outv ontv null va00 outv ontv null 0", noNumber + Fail(RunError::NoAgent)},
           {"part -7", ""}});
}

TEST_F(AttributeWords, KeepWhatAnAgentIsLike) {
    // The operand of paus becomes an integer, and only 1 pauses: 1.4 counts as 1, but 2 and 0.5
    // both read back as 0.
    CheckFor(handle, {{"attr 131 outv attr imsk 12 outv imsk", "13112"},
                      {"fric 150 elas 50 aero 100 tick 5", ""},
                      {"paus 1 outv paus paus 2 outv paus paus 1.4 outv paus paus 0.5 outv paus", "1010"}});
    EXPECT_EQ(agent.friction, 150);
    // The factors are derived from percentages: 1 - 150 / 100 is -0.5 for friction and 50 / 100 is
    // 0.5 for elasticity.
    EXPECT_EQ(agent.frictionFactor, -0.5f);
    EXPECT_EQ(agent.elasticityFactor, 0.5f);
    EXPECT_EQ(agent.aerodynamicFactor, 0);
    // A count in progress shows that tick starts the timer afresh, even with a negative rate.
    agent.timerCounter = 3;
    Ask(handle, "tick -1");
    EXPECT_EQ(agent.timerRate, -1);
    EXPECT_EQ(agent.timerCounter, 0);
}

TEST_F(AttributeWords, SetAttributesThatDoNotFitThePlace) {
    agent.SetWidth(10);
    agent.SetHeight(10);
    // The wall on the right runs through the agent.
    EXPECT_EQ(RunThrough("mapk mapd 4000 2000 outv addm 0 0 1000 500 \"\" outv addr 0 50 105 50 50 200 200"), "00");
    // The agent is 10 wide at x = 100 and so reaches 110, past the wall at 105. The error is
    // reported, but the attribute is set all the same. At x = 80 it ends at 90 and fits.
    EXPECT_EQ(Ask(handle, "attr 64 outv attr"), Fail(RunError::NoRoomThere, 100.0, 100.0) + "64");
    agent.MoveTo({80, 100});
    EXPECT_EQ(Ask(handle, "attr 65 outv attr"), "65");
}

TEST_F(AttributeWords, PermitOnlyWhatHasAScript) {
    Install(ScriptEvent::Activate1, "stop");
    // Permissions are bits. 33 is 1 + 32 and passes with the one script installed, while 3 also
    // asks for 2, which has none, and leaves the old value in place.
    CheckFor(handle, {{"bhvr 33 outv bhvr", "33"},
                      {"bhvr 3 outv bhvr", Fail(RunError::NoScriptToPermit, 3) + "33"},
                      {"bhvr 4 bhvr 16", Fail(RunError::NoScriptToPermit, 4) + Fail(RunError::NoScriptToPermit, 16)}});
    theDialect = Dialect::Mossbrook;
    EXPECT_EQ(Ask(handle, "bhvr 3 outv bhvr"), "3");
    // The dialect is global, so it has to be put back or later tests would run with the wrong one.
    theDialect = Dialect::Standard;
}

TEST_F(AttributeWords, WakeWhatGravityPulls) {
    agent.resting = true;
    Ask(handle, "accg 5");
    EXPECT_TRUE(agent.resting);
    agent.attributes = Agent::SufferPhysics;
    // Two things are needed to wake the agent: the SufferPhysics attribute and a gravity other
    // than 0. The first call lacked the attribute, this one lacks the gravity.
    Ask(handle, "accg 0");
    EXPECT_TRUE(agent.resting);
    Ask(handle, "accg 0.5");
    EXPECT_FALSE(agent.resting);
    EXPECT_EQ(agent.gravity, 0.5f);
}

TEST_F(AttributeWords, WalkThroughParts) {
    const AgentHandle made = GetAgentManager().CreateCompoundAgent({2, 3, 5}, look);
    auto part = std::make_unique<CompoundPart>(GalleryFilePath("door"), 0, Vector2(), 0, 2);
    ASSERT_TRUE(made.AsCompoundAgent<CompoundAgent>().AddPart(2, std::move(part)));
    // Parts 0 and 2 exist. The next part after 0 or 1 is 2, after the last one comes -1, and
    // numbers beyond it start again at 0.
    CheckFor(made, {{"outv pnxt -1 outv pnxt 0 outv pnxt 1 outv pnxt 2 outv pnxt 3 outv pnxt 100", "022-100"},
                    {"outv pwth part 2 outv pwth part 9 outv pwth outv wdth outv hght", "111011114"}});
    CheckFor(handle, {{"outv pnxt -1 outv pnxt 0 outv pnxt 7", "0-10"}});
    agent.SetWidth(10.5f);
    agent.SetHeight(11.5f);
    // Halves go to the even neighbour: 10.5 prints as 10 and 11.5 as 12.
    EXPECT_EQ(Ask(handle, "part 3 outv pwth outv wdth outv hght"), "101012");
}

TEST_F(AttributeWords, ShowAndHide) {
    const AgentHandle door = GetAgentManager().CreateSimpleAgent({2, 3, 5}, look);
    EXPECT_EQ(Ask(door, "outv show show 0 outv show show 5 outv show"), "101");
}

TEST_F(AgentsInView, AreFound) {
    game.Write("Images/door.s16", MakeSpriteFile(1, {MakePlainImage(4, std::vector<uint16_t>(16, 1))}));
    DirectoryManager::ReadFromConfigurationFiles();
    Show(plain, {100, 2100});
    const AgentHandle door = GetAgentManager().CreateSimpleAgent({2, 3, 5}, {"door", 1, 0, 100});
    // RunThrough has no target, so testevent at the start of the script supplies the door.
    event = [&door](ZELKMachine& machine) { machine.targ = door; };
    const std::string ask = "testevent 0 outv visi 0 outv visi 1 outv ontv targ 0 outv ontv targ 1";
    door.AsAgent().MoveTo({200, 2200});
    EXPECT_EQ(RunThrough(ask), "1111");
    // The view is 400 wide from x = 100, so it ends at 500 and the door at 900 is outside.
    door.AsAgent().MoveTo({900, 2200});
    EXPECT_EQ(RunThrough(ask), "0000");
}

TEST_F(AttributeWords, StopScripts) {
    Install(1000, "wait 10");
    Start(agent, 1000);
    EXPECT_TRUE(agent.IsRunningScript());
    Ask(handle, "stpt");
    EXPECT_FALSE(agent.IsRunningScript());
}

TEST_F(AttributeWords, TellWhetherTheLawnIsCut) {
    // Thirteen blades still count as a cut lawn, and the fourteenth tips the answer.
    for (int32_t blade = 0; blade < 13; ++blade) AddAgent({2, 6, 1});
    EXPECT_EQ(RunThrough("outv mows"), "1");
    AddAgent({2, 6, 1});
    EXPECT_EQ(RunThrough("outv mows"), "0");
}
