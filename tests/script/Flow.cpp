/*
 * Runs small scripts with conditions, loops, subroutines and waits, and compares the path they
 * take with an expected trace. Mostly the trace is what the script prints. For waits, a machine is
 * updated step by step and the updates are counted. For loops over agents, a lambda in event notes
 * the target at each testvalue, which shows the order of the visits and the target that is left
 * behind.
 */
#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "tests/script/ScriptTest.h"

namespace {

class Flow : public ScriptTest {
  protected:
    // In how many updates the script ends.
    static int CountUpdates(const std::string& source) {
        const auto script = Compile(source);
        ZELKMachine machine;
        Start(machine, *script);
        int updates = 0;
        // The update in which the script ends counts as well, so a wait of 5 ticks gives 6.
        for (; !machine.IsStopped(); ++updates) machine.UpdateVM(100);
        return updates;
    }
};

}  // namespace

TEST_F(Flow, RunsTheFirstBlockWhoseConditionHolds) {
    // With 2, both elif conditions hold, but the second must not run once the first has.
    for (const auto& [number, output] : {std::pair("1", "one."), {"2", "two."}, {"3", "other."}}) {
        EXPECT_EQ(RunThrough("setv va00 " + std::string(number) +
                             " doif va00 = 1 outs \"one\" elif va00 < 3 outs \"two\" elif va00 = 2 outs \"never\""
                             " else outs \"other\" endi outs \".\""),
                  output);
    }
    Check({{"doif 1 = 2 outs \"a\" endi outs \"b\"", "b"},
           {"doif 1 = 1 doif 1 = 2 outs \"a\" else outs \"b\" endi outs \"c\" endi", "bc"}});
}

TEST_F(Flow, Repeats) {
    const std::string atLeastOnce = "[REPS must repeat at least once]";
    // The count of reps is rounded, 2.6 to 3. The condition of untl is tested after the block,
    // which therefore runs once even if it holds from the start.
    Check({
        {"reps 3 outv va00 addv va00 1 repe outs \".\"", "012."},
        {"reps 2.6 outs \"a\" repe", "aaa"},
        {"reps 2 reps 3 outs \"a\" repe outs \"b\" repe", "aaabaaab"},
        // The block comes next. Its end finds nothing that has begun.
        {"reps 0 outs \"a\" repe outs \"b\"", atLeastOnce + "a[A loop or a subroutine ends here that has not begun]b"},
        {"loop outv va00 addv va00 1 untl va00 > 2", "012"},
        {"loop outs \"a\" untl 1 = 1", "a"},
        {"loop addv va00 1 outv va00 doif va00 = 3 stop endi ever", "123"},
    });
}

TEST_F(Flow, CallsSubroutines) {
    // In the long goto case va00 goes from 1 to 109999 with a loop begun and left each time, so
    // 109999 of them are still open when the script prints.
    Check({
        {"gsub twice outs \"b\" gsub twice stop subr twice reps 2 outs \"a\" repe retn", "aabaa"},
        {"gsub one outs \"3\" stop subr one outs \"1\" gsub two retn subr two outs \"2\" retn", "123"},
        {"goto there outs \"a\" subr there outs \"b\"", "b"},
        // Each loop that is left so remains begun.
        {"goto on subr on addv va00 1 doif va00 < 110000 loop goto on ever endi outv va00", "110000"},
        // Nobody runs into a subroutine.
        {"outs \"a\" subr here outs \"b\"", "a"},
        {"retn outs \"a\"", "[A loop or a subroutine ends here that has not begun]a"},
    });
}

TEST_F(Flow, WaitsForUpdates) {
    // A wait lasts at least one tick, so 0 and -3 count like 1, while 2.5 counts as 2. A wait
    // after inst still takes its updates.
    for (const auto& [ticks, updates] : {std::pair("1", 2), {"0", 2}, {"-3", 2}, {"5", 6}, {"2.5", 3}})
        EXPECT_EQ(CountUpdates("inst wait " + std::string(ticks)), updates) << ticks;
    // Three waits of 2 ticks and the last update make 7.
    EXPECT_EQ(CountUpdates("reps 3 wait 2 repe"), 7);
    EXPECT_EQ(RunThrough("wait 3 outs \"a\"").substr(0, 20), "[This command waits,");
}

namespace {

class AgentLoops : public ScriptTest {
  protected:
    // Agents left from elsewhere would turn up in the loops.
    AgentLoops() { GetAgentManager().KillAllAgents(); }
    ~AgentLoops() override { GetAgentManager().KillAllAgents(); }

    static AgentHandle Make(const Classifier& classifier, Vector2 position = {}) {
        const AgentHandle agent(new Agent);
        agent.AsAgent().classifier = classifier;
        agent.AsAgent().SetWidth(10);
        agent.AsAgent().SetHeight(10);
        agent.AsAgent().MoveTo(position);
        GetAgentManager().RegisterAgent(agent);
        return agent;
    }
    // Notes the species of each agent that the loop visits, and 0 for null.
    static std::vector<int32_t> Visit(const std::string& loop, const AgentHandle& owner = {}) {
        notes.clear();
        event = [](ZELKMachine& machine) {
            const Agent* const target = machine.targ.Get();
            notes.push_back(target ? target->GetSpecies() : 0);
        };
        // The first testvalue runs in the loop and the second behind it, so the last note is the
        // target after the loop: the owner's species, or 0 without an owner.
        const auto script = Compile(loop + " setv va00 testvalue next setv va00 testvalue");
        ZELKMachine machine;
        machine.StartScript(*script, owner, ZELKVar(), ZELKVar(), ZELKVar());
        machine.UpdateVM(ZELKMachine::NoLimit);
        EXPECT_TRUE(machine.IsStopped());
        return notes;
    }
    using Species = std::vector<int32_t>;
};

}  // namespace

// The agent after the last is that behind the loop.
TEST_F(AgentLoops, VisitTheLastOneFoundFirst) {
    // These are made as 5, 6, 7, 4 but visited by falling classifier: 3 1 7, 2 2 6, 2 1 5, 2 1 4.
    // A zero in enum matches any number.
    for (const Classifier& kind : {Classifier(2, 1, 5), {2, 2, 6}, {3, 1, 7}, {2, 1, 4}}) Make(kind);
    const AgentHandle owner = Make({4, 1, 9});
    EXPECT_EQ(Visit("enum 2 1 0", owner), (Species{5, 4, 9}));
    EXPECT_EQ(Visit("enum 2 0 0"), (Species{6, 5, 4, 0}));
    EXPECT_EQ(Visit("enum 0 0 0", owner), (Species{9, 7, 6, 5, 4, 9}));
    EXPECT_EQ(Visit("enum 2 1 5 enum 3 0 0 next", owner), (Species{9, 9}));
    EXPECT_EQ(Visit("enum 7 0 0", owner), Species{9});
}

TEST_F(AgentLoops, GiveDeadAgentsTheirTurnToo) {
    const AgentHandle first = Make({1, 1, 1});
    Make({1, 1, 2});
    notes.clear();
    event = [&](ZELKMachine& machine) {
        // Species 2 comes first and is noted as valid. Killing the other agent during that visit
        // does not take it out of the loop, so its own turn notes 0.
        notes.push_back(machine.targ.IsValid());
        GetAgentManager().KillAgent(first);
    };
    RunThrough("enum 1 0 0 setv va00 testvalue next");
    EXPECT_EQ(notes, (std::vector<int32_t>{1, 0}));
}

TEST_F(AgentLoops, StartFromTheOwnerOrTheTarget) {
    const AgentHandle owner = Make({1, 1, 1}, {100, 100});
    Make({2, 1, 2}, {105, 95});
    // Agents are 10 wide, so the owner reaches from 100 to 110. The agent at 105 overlaps it, and
    // this one leaves a gap of 1.
    Make({2, 1, 3}, {111, 100});
    EXPECT_EQ(Visit("etch 2 0 0", owner), (Species{2, 1}));
    const std::string noTarget = "[TARG is empty, or its agent is gone: choose a target first]";
    Check({{"etch 2 0 0 stop next", noTarget}, {"esee 2 0 0 stop next", noTarget}});
    // Without an owner, etch starts from the target that enum has set, and finds species 2. Its
    // next leaves the target null, not back at the outer agent, so the three later notes are 0.
    EXPECT_EQ(Visit("enum 1 0 0 etch 2 0 0"
                    " setv va00 testvalue next setv va00 testvalue"),
              (Species{2, 0, 0, 0}));
}
