/*
 * Checks script words by running small scripts and comparing the numbers that they note with
 * testnote. The fixture runs a script as one agent's own, with a second agent as its first
 * parameter, and TakeNotes hands over what was noted. Messages wait in the world until
 * DeliverMessages is called, so those tests deliver them and move worldTick by hand. An error
 * halts the script, which shows in the notes that are missing after it.
 */
#include <gmock/gmock.h>

#include <sstream>

#include "script/values/ValueText.h"
#include "tests/agents/AgentTest.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// The words that act on agents, in scripts of agents.
class AgentWords : public AgentTest {
  protected:
    // As the agent's own script, with another agent in _p1_ and TARG on itself.
    std::vector<int32_t> Run(const std::string& source) {
        Install(1000, "inst " + source);
        agent.ExecuteScriptForEvent(1000, ZELKVar(AgentHandle()), ZELKVar(other.GetSelfHandle()), ZELKVar());
        return TakeNotes();
    }

    Agent& other = AddAgent({2, 3, 5});
};

TEST_F(AgentWords, ReachTheVariablesOfAgents) {
    // TARG starts as the owner, so ov05, mv05 and avar ownr 5 are one variable: 7 + 1 = 8. After
    // targ va00, ov99 reads 3 from the other agent while mv99 still reads the owner's 0.
    EXPECT_THAT(Run("setv ov05 7 addv mv05 1 testnote avar ownr 5 seta va00 _p1_ setv avar va00 99 3 targ va00 "
                    "testnote ov99 testnote mv99"),
                ElementsAre(8, 3, 0));
    // Number 99 is accepted above and 100 is not, so the script ends before its second note.
    EXPECT_THAT(Run("testnote 1 setv avar ownr 100 5 testnote 2"), ElementsAre(1));
    EXPECT_TRUE(agent.halted);
}

TEST_F(AgentWords, ReachVariablesByAnyName) {
    // The names 1 and 1.0 are different, so the second note is 0.
    EXPECT_THAT(Run("setv name \"size\" 4 setv mame 1 5 testnote name \"size\" testnote name 1.0"), ElementsAre(4, 0));
    std::ostringstream names;
    ScriptTest::event = [&](ZELKMachine& machine) {
        WriteValueText(names, machine.localVariables[0]);
        names << ' ';
    };
    const std::string walk = "sets va00 \"\" reps 5 namn va00 testevent 0 repe";
    Run(walk);
    // Beginning with an empty text, the walk gives one name after another, then an empty text at
    // the end, from which the fifth step begins anew.
    EXPECT_EQ(names.str(), "1 1 size  1 ");
    // An agent that has died is no name any more.
    Run("setv name _p1_ 6 setm va00 {5} setv name va00 7");
    GetAgentManager().KillAgent(other.GetSelfHandle());
    names.str("");
    Run(walk);
    EXPECT_EQ(names.str(), "1 1 size {5}  ");
    EXPECT_THAT(Run("deln \"size\" deln 8 testnote name \"size\""), ElementsAre(0));
}

TEST_F(AgentWords, SendMessages) {
    Install(1001, "inst testnote _p1_ testnote _p2_", {2, 3, 5});
    Run("mesg writ _p1_ 1001 mesg wrt+ _p1_ 1001 3 4 0 mesg wrt+ _p1_ 1001 5 6 2");
    theWorld->DeliverMessages();
    EXPECT_THAT(TakeNotes(), ElementsAre(0, 0, 3, 4));
    theWorld->worldTick += 2;
    theWorld->DeliverMessages();
    EXPECT_THAT(TakeNotes(), ElementsAre(5, 6));
    EXPECT_THAT(Run("mesg wrt+ _p1_ 1001 5 6 -1 testnote 1"), ElementsAre());
    EXPECT_TRUE(agent.halted);
}

// Nobody but the script that goes too far loses anything else.
TEST_F(AgentWords, CannotFloodTheWorldWithMessages) {
    // Each agent that gets message 1002 sends it on to the whole crowd, so without a limit the
    // waiting messages would multiply with each round.
    std::vector<AgentHandle> crowd = {handle};
    while (crowd.size() < 5) crowd.push_back(AddAgent({2, 3, 4}).GetSelfHandle());
    Install(1001, "testnote _p1_", {2, 3, 5});
    for (const std::string message : {"mesg writ targ 1002", "mesg wrt+ targ 1002 0 0 1"}) {
        Install(1002, "inst enum 2 3 4 " + message + " next");
        // Due after 100 ticks, when the loop below has ended: this message must still arrive
        // although the flood has met the limit.
        theWorld->WriteMessage({}, other.GetSelfHandle(), 1001, ZELKVar(7), {}, 100);
        for (const AgentHandle& each : crowd) theWorld->WriteMessage({}, each, 1002);
        testing::internal::CaptureStderr();
        for (int32_t tick = 0; tick < 100; ++tick) {
            theWorld->DeliverMessages();
            ++theWorld->worldTick;
        }
        EXPECT_THAT(TakeNotes(), IsEmpty());
        theWorld->DeliverMessages();
        EXPECT_THAT(TakeNotes(), ElementsAre(7));
        const std::string reports = testing::internal::GetCapturedStderr();
        EXPECT_THAT(reports, HasSubstr("Too many messages are waiting"));
        // The first and the last place are the same, so the report comes exactly once.
        EXPECT_EQ(reports.find("Too many"), reports.rfind("Too many"));
    }
}

TEST_F(AgentWords, EndAgents) {
    const AgentHandle held = other.GetSelfHandle();
    // Killing TARG lets the script go on; killing its owner stops it before the second note.
    EXPECT_THAT(Run("targ _p1_ kill targ testnote 1 kill ownr testnote 2"), ElementsAre(1));
    EXPECT_FALSE(held.IsValid());
    EXPECT_TRUE(agent.halted && !agent.IsRunningScript());
    Update(agent);
    EXPECT_FALSE(handle.IsValid());
}

TEST_F(AgentWords, CallOtherScripts) {
    Install(1001, "testnote _p1_ doif _p1_ > 0 setv va00 _p1_ subv va00 1 call 1001 va00 0 endi testnote 0");
    // The calls note 3, 2, 1 and 0 on the way down, then each of the four notes 0 on the way back,
    // and the caller goes on with 9.
    EXPECT_THAT(Run("call 1001 3 0 testnote 9"), ElementsAre(3, 2, 1, 0, 0, 0, 0, 0, 9));
    // Without end it is an error.
    Install(1001, "testnote 1 call 1001 0 0");
    // Nine calls within each other note 1 before the next one fails.
    EXPECT_EQ(Run("call 1001 0 0").size(), 9u);
    EXPECT_TRUE(agent.halted);
}

}  // namespace
