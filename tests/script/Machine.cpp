/*
 * Drives the virtual machine directly: how many commands an update runs, how waiting and errors
 * interrupt it, and what is left when a script stops. Most tests compile a source, hand it to a
 * machine with Start, call UpdateVM and look at the notes that testnote has left. Others use event
 * to reach back into the machine while a command runs, and stop, replace or discard it there. The
 * last ones check that endless, slow or greedy scripts are ended with an error.
 */
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <unistd.h>

#include <fstream>

#include "tests/agents/Pebble.h"
#include "tests/script/ScriptTest.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

class Machine : public ScriptTest {
  protected:
    // The error of an update.
    static std::string Update(ZELKMachine& machine, int32_t quanta) {
        // An empty text means that the update went through. The machine is left as the error left
        // it, so a test can look at it or update it again.
        try {
            machine.UpdateVM(quanta);
        } catch (const ZELKMachineRunError& error) {
            return error.what();
        }
        return "";
    }
};

}  // namespace

TEST_F(Machine, RunsSoManyStepsInAnUpdate) {
    const auto script = Compile("testnote 1 testnote 2 testnote 3 testnote 4 testnote 5 testnote 6");
    ZELKMachine machine;
    // Without a script an update has nothing to do and must not fail.
    machine.UpdateVM(5);
    Start(machine, *script);
    EXPECT_TRUE(script->IsInUse());
    machine.UpdateVM(2);
    EXPECT_THAT(notes, ElementsAre(1, 2));
    machine.UpdateVM(3);
    EXPECT_THAT(notes, ElementsAre(1, 2, 3, 4, 5));
    machine.UpdateVM(5);
    EXPECT_TRUE(machine.IsStopped());
    EXPECT_FALSE(script->IsInUse());
    // The script has ended, so a further update adds no note.
    machine.UpdateVM(5);
    EXPECT_EQ(notes.size(), 6u);
}

TEST_F(Machine, RunsInstantPartsInOneGo) {
    const auto script = Compile("testnote 1 inst testnote 2 testnote 3 testnote 4 slow testnote 5 testnote 6");
    ZELKMachine machine;
    Start(machine, *script);
    // The whole part from INST to SLOW takes no more than one of the three steps; testnote 1 and
    // testnote 5 take the other two.
    machine.UpdateVM(3);
    EXPECT_THAT(notes, ElementsAre(1, 2, 3, 4, 5));
    machine.UpdateVM(3);
    EXPECT_TRUE(machine.IsStopped());
}

TEST_F(Machine, WaitsInACommandUntilThatLetsItGoOn) {
    const auto script = Compile("inst testnote 1 wait 2 testnote 2 testnote 3");
    ZELKMachine machine;
    Start(machine, *script);
    machine.UpdateVM(5);
    // A command that waits ends the update, whatever is left of its five steps, and ends instant
    // mode too. WAIT counts updates, not steps: with 2 it still blocks after the second one. The
    // third has two steps, one to get past WAIT and one for testnote 2.
    EXPECT_TRUE(machine.IsBlocking());
    EXPECT_FALSE(machine.instantMode);
    machine.UpdateVM(5);
    EXPECT_TRUE(machine.IsBlocking());
    EXPECT_THAT(notes, ElementsAre(1));
    machine.UpdateVM(2);
    EXPECT_THAT(notes, ElementsAre(1, 2));

    // Run takes a script to its end in one go, so a command that would have to wait is an error
    // there.
    EXPECT_THAT(Run("testnote 7 wait 1"), HasSubstr("cannot do"));
}

TEST_F(Machine, GoesOnBehindACommandThatHasFailed) {
    // FROM is an agent. There are more operands behind it.
    const auto script = Compile("testnote 1 outs subs from 1 2 testnote 3");
    ZELKMachine machine;
    Start(machine, *script);
    // SUBS fails before it has read 1 and 2. The machine has to skip them, or the next update
    // would take 1 for a command.
    EXPECT_EQ(Update(machine, 5), "A string was expected: VTOS makes one of a number");
    // Debuggers look at the place, too.
    for (const int32_t place : {machine.GetInstructionStart(), machine.GetPlace()})
        EXPECT_EQ(script->GetDebugInfo()->FindSourceOffset(place), 11);
    EXPECT_EQ(Update(machine, 5), "");
    EXPECT_THAT(notes, ElementsAre(1, 3));
}

TEST_F(Machine, ForgetsEverythingWhenAScriptStops) {
    const auto script = Compile("testnote 1");
    ZELKMachine machine;
    Start(machine, *script);
    machine.localVariables[0].SetString("abc");
    // Five Pebbles come to life here and below: one in each of these three variables, one in a
    // list and one on the stack of agents.
    for (ZELKVar* const variable : {&machine.localVariables[1], &machine.from, &machine.p1})
        variable->SetAgent(AgentHandle(new Pebble));
    machine.localVariables[99].SetList({ZELKVar(AgentHandle(new Pebble))});
    machine.agentStack.push_back(AgentHandle(new Pebble));
    machine.PushInteger(5);
    machine.partNumber = 3;
    machine.locked = machine.instantMode = true;

    // The old script ends first. What the new one gets may belong to it.
    machine.StartScript(*script, machine.ownr, machine.p1, machine.from, machine.localVariables[0]);
    EXPECT_EQ(Pebble::alive, 2);
    EXPECT_TRUE(machine.from.IsAgent() && machine.p1.IsAgent());
    EXPECT_EQ(machine.p2.GetString(), "abc");
    EXPECT_TRUE(machine.localVariables[0].Equals(ZELKVar(0)));
    EXPECT_TRUE(machine.integerStack.empty() && machine.agentStack.empty());
    EXPECT_FALSE(machine.locked || machine.instantMode || machine.partNumber != 0);

    // Stopping clears FROM as well, but it remains an agent variable without an agent. A second
    // stop must do nothing, above all not release the script once more.
    machine.StopScript();
    EXPECT_EQ(Pebble::alive, 0);
    EXPECT_TRUE(machine.from.IsAgent());
    EXPECT_FALSE(script->IsInUse());
    machine.StopScript();
    EXPECT_FALSE(script->IsInUse());
}

// Events of the owner can lead back to the machine while one of its commands runs.
TEST_F(Machine, DropsTheRestOfACommandWhoseScriptIsStopped) {
    // The event comes while a command is at work, while an operand is evaluated, and just before a
    // variable would be written.
    for (const char* const source : {"testnote 1 testevent 2 testnote 3", "testnote 1 testnote testvalue testnote 3",
                                     "testnote 1 setv va00 testvalue"}) {
        SCOPED_TRACE(source);
        notes.clear();
        const auto script = Compile(source);
        ZELKMachine machine;
        Start(machine, *script);
        event = [](ZELKMachine& running) { running.StopScript(); };
        EXPECT_EQ(Update(machine, ZELKMachine::NoLimit), "");
        EXPECT_THAT(notes, ElementsAre(1));
        EXPECT_TRUE(machine.IsStopped());
        // SETV must not store its value after the stop, as the variable may by then belong to
        // another script.
        EXPECT_TRUE(machine.localVariables[0].Equals(ZELKVar(0)));
    }
}

TEST_F(Machine, GoesOnWithTheScriptThatHasTakenItOver) {
    const auto first = Compile("testnote 1 testnote testvalue testnote 2");
    const auto second = Compile("testnote 10 testnote 11 testnote 12");
    ZELKMachine machine;
    Start(machine, *first);
    // The inner update runs one step of the second script. When control returns to the outer one,
    // it must neither finish the old testnote nor spend its remaining steps on the new script,
    // hence the notes 1 and 10 and nothing more.
    event = [&](ZELKMachine& running) {
        Start(running, *second);
        running.UpdateVM(1);
    };
    machine.UpdateVM(5);
    EXPECT_THAT(notes, ElementsAre(1, 10));
    EXPECT_FALSE(first->IsInUse());
    machine.UpdateVM(5);
    EXPECT_THAT(notes, ElementsAre(1, 10, 11, 12));
}

TEST_F(Machine, MayBeDiscardedByItsOwnCommand) {
    const auto script = Compile("testnote 1 testevent testvalue testnote 3");
    auto owned = std::make_unique<ZELKMachine>();
    ZELKMachine& machine = *owned;
    Start(machine, *script);
    machine.localVariables[5].SetAgent(AgentHandle(new Pebble));
    // The event gives the machine away while its own UpdateVM is still running. Discard may
    // therefore delete it only after that has returned. The reference is not used any more after
    // the update.
    event = [&](ZELKMachine&) { ZELKMachine::Discard(std::move(owned)); };
    machine.UpdateVM(5);
    EXPECT_THAT(notes, ElementsAre(1));
    EXPECT_FALSE(script->IsInUse());
    EXPECT_EQ(Pebble::alive, 0);

    // No machine at all and one that runs nothing are both accepted.
    ZELKMachine::Discard(nullptr);
    ZELKMachine::Discard(std::make_unique<ZELKMachine>());
}

TEST_F(Machine, EndsScriptsThatNeverEnd) {
    // Loops, jumps in instant mode and subroutines that call themselves must all meet the limit.
    // RETN fails with nothing to return to, and also within REPS, where the innermost thing to end
    // is a loop and not a subroutine.
    const struct {
        const char* source;
        const char* error;
    } cases[] = {
        {"loop testnote 1 ever", "The script seemed frozen, and you have aborted it [loop "},
        {"inst goto here subr here goto here", "The script seemed frozen"},
        {"gsub deeper subr deeper gsub deeper", "The script seemed frozen"},
        {"retn", "A loop or a subroutine ends here that has not begun"},
        {"reps 7 retn repe", "A loop or a subroutine ends here"},
    };
    for (const auto& [source, error] : cases) EXPECT_THAT(Run(source), HasSubstr(error)) << source;
}

// Few steps, but each of them copies a long text.
TEST_F(Machine, EndsScriptsWhoseStepsTakeLong) {
    // Twenty doublings make 16 MiB of 16 characters. Copying that 900000 times would move some 15
    // terabytes in fewer than two million steps, so counting steps alone would not end it in time.
    EXPECT_THAT(Run("sets va00 \"0123456789abcdef\" reps 20 adds va00 va00 repe reps 900000 sets va01 va00 repe"),
                HasSubstr("The script seemed frozen"));
}

// The program limits itself in the same way.
TEST_F(Machine, EndsScriptsThatWantMoreMemoryThanThereIs) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "The address sanitizer ends the process itself.";
#endif
    rlimit before;
    ASSERT_EQ(getrlimit(RLIMIT_DATA, &before), 0);
    // Other tests of this process may have left something.
    rlim_t ignored = 0, pagesInUse = 0;
    // The sixth number of statm is the size of data and stack in pages. The limit is set 250 MiB
    // above it, so that the scripts soon fail to get memory while the test itself has enough.
    std::ifstream("/proc/self/statm") >> ignored >> ignored >> ignored >> ignored >> ignored >> pagesInUse;
    const rlimit limited = {pagesInUse * rlim_t(sysconf(_SC_PAGESIZE)) + (rlim_t(250) << 20), before.rlim_max};
    ASSERT_EQ(setrlimit(RLIMIT_DATA, &limited), 0);
    const std::string text = Run("sets va00 \"x\" loop adds va00 va00 ever");
    const std::string list = Run("setm va00 {1 2 3 4 5 6 7 8} loop setm va00 {va00 va00 va00 va00} ever");
    // The limit is lifted before anything is checked, since reporting a failure needs memory as
    // well. Only the soft limit was lowered, which is why it can be raised again.
    setrlimit(RLIMIT_DATA, &before);
    EXPECT_THAT(text, HasSubstr("{@}adds"));
    EXPECT_THAT(list, HasSubstr("{@}setm"));
    // Failed allocations must leave nothing behind that hinders the next script.
    EXPECT_EQ(Run("outs \"ok\""), "ok");
}

TEST_F(Machine, StopsScriptsThatRunInsideOneAnotherWithoutEnd) {
    const auto script = Compile("testnote testvalue");
    int32_t depth = 0;
    // Each event starts another machine on the same native stack, so the depth has to be limited
    // before that stack overflows. The error passes through all the inner updates up to the
    // outermost one. No testnote gets its operand, so there are no notes.
    event = [&](ZELKMachine&) {
        ++depth;
        ZELKMachine inner;
        Start(inner, *script);
        inner.UpdateVM(ZELKMachine::NoLimit);
    };
    ZELKMachine machine;
    Start(machine, *script);
    EXPECT_EQ(Update(machine, 5), "Too many scripts run inside one another");
    EXPECT_GT(depth, 50);
    EXPECT_THAT(notes, IsEmpty());
}

// The command that has set off the other script may be about to write a variable of that agent.
TEST_F(Machine, KeepsAgentsThatScriptsWithinItsCommandRelease) {
    const auto script = Compile("testnote testvalue");
    AgentHandle agent(new Pebble);
    ZELKMachine machine, inner;
    event = [&](ZELKMachine& running) {
        // The event runs for both machines. The outer one starts the inner script, whose own event
        // lets go of the last handle to the agent.
        if (&running == &inner) return agent.Clear();
        Start(inner, *script);
        inner.UpdateVM(ZELKMachine::NoLimit);
        // The inner script is done, but the outer command is not. The agent may go only when the
        // outer update has ended.
        EXPECT_EQ(Pebble::alive, 1);
    };
    Start(machine, *script);
    machine.UpdateVM(ZELKMachine::NoLimit);
    EXPECT_EQ(Pebble::alive, 0);
}
