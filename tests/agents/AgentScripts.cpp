/*
 * Runs short scripts on agents and checks when their steps happen, who may interrupt whom and what
 * an error leaves behind. Install stores a script for an event, Start sets it off and Update gives
 * it a tick; testnote leaves a number that TakeNotes collects. The command testevent first calls
 * the hook ScriptTest::event and then notes its own number, so a hook that throws or kills the
 * agent leaves no note. Tests set the hook before a script reaches that command.
 */
#include <gmock/gmock.h>

#include "tests/agents/AgentTest.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

using AgentScripts = AgentTest;

std::vector<int32_t> Count(int32_t first, int32_t last) {
    std::vector<int32_t> numbers;
    for (int32_t number = first; number <= last; ++number) numbers.push_back(number);
    return numbers;
}

TEST_F(AgentScripts, RunTheirFirstStepAtOnceAndFiveInEveryTick) {
    std::string source;
    for (const int32_t number : Count(1, 8)) source += "testnote " + std::to_string(number) + " ";
    Install(1000, source);
    EXPECT_EQ(Start(agent, 999), ScriptResult::NoScript);
    EXPECT_EQ(Start(agent, 1000), ScriptResult::Started);
    EXPECT_EQ(TakeNotes(), Count(1, 1));
    // Start has run note 1, so this tick brings 2 to 6 and the next one the remaining two. With
    // inst in front, the whole script counts as one step.
    Update(agent);
    EXPECT_EQ(TakeNotes(), Count(2, 6));
    Update(agent);
    EXPECT_EQ(TakeNotes(), Count(7, 8));
    EXPECT_FALSE(agent.IsRunningScript());

    Install(1000, "inst " + source);
    Start(agent, 1000);
    EXPECT_EQ(TakeNotes(), Count(1, 8));
}

TEST_F(AgentScripts, SeeWhatTheEventHandsThem) {
    Install(1000, "testevent 1");
    ScriptTest::event = [&](ZELKMachine& machine) {
        EXPECT_TRUE(machine.ownr == handle && machine.targ == handle);
        EXPECT_TRUE(machine.from.GetAgent() == handle);
        EXPECT_EQ(machine.p1.GetInteger(), 7);
        EXPECT_EQ(machine.p2.GetString(), "two");
    };
    agent.ExecuteScriptForEventFromAgent(1000, handle, ZELKVar(7), ZELKVar("two"));
    EXPECT_THAT(TakeNotes(), ElementsAre(1));
}

TEST_F(AgentScripts, GiveWayToOthersUnlessTheyAreLocked) {
    constexpr int32_t running = 1000, event = 1001;
    // The long wait keeps each script running, so that the next event finds the agent occupied.
    for (const int32_t number : {running, event, int32_t(ScriptEvent::Timer), int32_t(ScriptEvent::AgentException)})
        Install(number, "testnote " + std::to_string(number) + " wait 100");
    const struct {
        int32_t next;
        bool isLocked;
        ScriptResult result;
    } cases[] = {
        {event, false, ScriptResult::Started},
        {event, true, ScriptResult::Busy},
        {ScriptEvent::Timer, false, ScriptResult::Busy},
        {ScriptEvent::AgentException, true, ScriptResult::Started},
        {999, true, ScriptResult::Busy},
        {999, false, ScriptResult::NoScript},
    };
    // An ordinary event replaces a running script unless that one is locked, a timer does not even
    // replace an unlocked one, and an exception gets through the lock. The lock is looked at
    // before the script is: 999 is Busy when locked and NoScript otherwise. Without the stop, a
    // lock from the last case would refuse the first script.
    for (const auto& [next, isLocked, result] : cases) {
        agent.StopAllScripts();
        Start(agent, running);
        agent.GetMachine().locked = isLocked;
        EXPECT_EQ(Start(agent, next), result) << next << isLocked;
        EXPECT_EQ(agent.GetMachine().GetScript()->GetClassifier().Event(),
                  result == ScriptResult::Started ? next : running);
    }
}

TEST_F(AgentScripts, WaitForTheScriptsThatTheyCall) {
    Install(1000, "inst testevent 1 testnote 2");
    Install(1001, "testnote 10 wait 2 testnote 11");
    ScriptTest::event = [&](ZELKMachine&) { agent.CallScript(1001, ZELKVar(), ZELKVar()); };
    Start(agent, 1000);
    // The called script runs up to its wait inside the hook, so 10 comes before 1. The caller's
    // note 2 has to wait until 11 is out, in spite of inst.
    EXPECT_THAT(TakeNotes(), ElementsAre(10, 1));
    std::vector<int32_t> all;
    for (int tick = 0; tick < 6; ++tick) {
        Update(agent);
        for (const int32_t note : TakeNotes()) all.push_back(note);
    }
    EXPECT_THAT(all, ElementsAre(11, 2));
    EXPECT_EQ(agent.machineStack.size(), 1u);

    // One that is over at once does not hold up its caller.
    Install(1001, "testnote 12");
    Start(agent, 1000);
    EXPECT_THAT(TakeNotes(), ElementsAre(12, 1, 2));
    // Two calls were made and one machine lies in the pool, so the second call used it again.
    EXPECT_EQ(agent.machinePool.size(), 1u);

    // Nor does one that there is not.
    ScriptTest::event = [&](ZELKMachine&) { agent.CallScript(1002, ZELKVar(), ZELKVar()); };
    Start(agent, 1000);
    EXPECT_THAT(TakeNotes(), ElementsAre(1, 2));
}

TEST_F(AgentScripts, GoOnWhenWhatOneThatTheyCallHasSetOffIsGivenUp) {
    Install(1000, "inst call 1001 0 0 reps 100 setv va00 1 repe testnote 1");
    Install(1001, "testevent 2");
    Agent& other = AddAgent({2, 3, 5});
    ScriptTest::event = [&](ZELKMachine&) { Start(other, 1002); };
    const struct {
        const char* source;
        const char* error;
        std::vector<int32_t> notes;
    } cases[] = {
        {"testevent 3", "Too many scripts run inside one another", {1}},
        {"inst loop setv va00 1 ever", "The script seemed frozen", {2, 1}},
    };
    // In the first case the scripts of other nest until the limit, and the error takes script 1001
    // with it, so its note 2 is missing. In the second, just the endless loop is given up and 1001
    // finishes. The caller reaches note 1 both times.
    for (const auto& [source, error, notes] : cases) {
        Install(1002, source, {2, 3, 5});
        other.halted = false;
        testing::internal::CaptureStderr();
        Start(agent, 1000);
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(error));
        EXPECT_EQ(TakeNotes(), notes) << source;
    }
}

TEST_F(AgentScripts, CallOneAnotherNineLevelsDeep) {
    Install(1000, "testevent 1");
    int32_t calls = 0;
    std::string error;
    // Each call runs the same script, whose first step calls again. Nine calls succeed and the
    // tenth is refused, which makes ten counted. The exception is caught in the hook, so no script
    // is halted and the whole stack can unwind.
    ScriptTest::event = [&](ZELKMachine&) {
        try {
            ++calls;
            agent.CallScript(1000, ZELKVar(), ZELKVar());
        } catch (const BasicException& exception) {
            error = exception.what();
        }
    };
    Start(agent, 1000);
    EXPECT_EQ(calls, 10);
    EXPECT_EQ(error, "CallScript recursion too deep");
    for (int tick = 0; tick < 20; ++tick) Update(agent);
    EXPECT_FALSE(agent.IsRunningScript());
    EXPECT_EQ(agent.machineStack.size(), 1u);
}

TEST_F(AgentScripts, AnswerTheLossOfAnAgent) {
    Install(1000, "testevent 1 testnote 2");
    ScriptTest::event = [](ZELKMachine&) { ThrowInvalidAgentHandle(RunError::NoTarget); };
    // Without an answer it is an error like others.
    Start(agent, 1000);
    EXPECT_TRUE(agent.halted);

    agent.halted = false;
    Install(ScriptEvent::AgentException, "testnote 3 wait 5");
    Start(agent, 1000);
    EXPECT_FALSE(agent.halted);
    EXPECT_THAT(TakeNotes(), ElementsAre(3));
    // The answer learns which event's script failed and the text of the error. Its wait keeps the
    // machine there to be read.
    EXPECT_EQ(agent.GetMachine().p1.GetInteger(), 1000);
    EXPECT_EQ(agent.GetMachine().p2.GetString(), GetRunErrorText(RunError::NoTarget));

    // The answer may fail too.
    agent.StopAllScripts();
    // A failing answer is not answered in turn; the agent is halted as by any other error.
    Install(ScriptEvent::AgentException, "testevent 4 testnote 5");
    Start(agent, 1000);
    EXPECT_TRUE(agent.halted);
    EXPECT_THAT(TakeNotes(), IsEmpty());
}

// --- Scripts that do harm ---

TEST_F(AgentScripts, MayEndTheirOwnAgent) {
    Install(1000, "testnote 1 testevent 2 testnote 3");
    Install(1001, "inst testnote 4 testevent 5 testnote 6");
    Start(agent, 1000);
    ScriptTest::event = [&](ZELKMachine&) { GetAgentManager().KillAgent(agent.GetSelfHandle()); };
    // The fixture's agent must not be touched after the kill, so a copy of the handle tells
    // whether it is gone.
    const AgentHandle held = handle;
    Update(agent);
    EXPECT_FALSE(held.IsValid());
    EXPECT_EQ(TakeNotes(), (std::vector<int32_t>{1}));

    // The same inside a called script.
    Agent& second = AddAgent({2, 3, 4});
    const AgentHandle other = second.GetSelfHandle();
    bool isInside = false;
    ScriptTest::event = [&](ZELKMachine&) {
        // The first event comes from script 1000 and calls 1001; the second comes from within 1001
        // and kills, while both scripts are still under way.
        if (std::exchange(isInside, true))
            GetAgentManager().KillAgent(other);
        else
            second.CallScript(1001, ZELKVar(), ZELKVar());
    };
    Start(second, 1000);
    Update(second);
    EXPECT_FALSE(other.IsValid());
    EXPECT_THAT(TakeNotes(), ElementsAre(1, 4));
}

TEST_F(AgentScripts, MaySetOffOneAnotherWithoutEnd) {
    Agent& other = AddAgent({2, 3, 5});
    Install(1000, "inst testevent 1 testnote 2");
    Install(1000, "inst testevent 1 testnote 2", {2, 3, 5});
    // Each script starts the other agent's before its own step is over, so they nest until an
    // error stops them. Which of the two is halted is left open.
    ScriptTest::event = [&](ZELKMachine& machine) { Start(machine.ownr == handle ? other : agent, 1000); };
    Start(agent, 1000);
    EXPECT_TRUE(agent.halted || other.halted);
}

TEST_F(AgentScripts, OfOtherAgentsGoOnWhenOneFails) {
    Agent& other = AddAgent({2, 3, 5});
    Install(1000, "testevent 1 testnote 2");
    Install(1000, "testnote 3", {2, 3, 5});
    ScriptTest::event = [&](ZELKMachine&) { throw std::runtime_error("out of order"); };
    Start(agent, 1000);
    Start(other, 1000);
    EXPECT_TRUE(agent.halted);
    EXPECT_FALSE(agent.IsRunningScript());
    EXPECT_THAT(TakeNotes(), ElementsAre(3));
}

}  // namespace
