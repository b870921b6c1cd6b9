/*
 * Tests the words by which authors and tools look into a running game: stopping time, following an
 * agent, logging, profiling, listing scripts and showing help. Check runs a script as it stands,
 * while Ask wraps it in an ENUM over agents of kind 2 3 4 to give it a target. Many of these words
 * work on global state such as the clock, the log, the profiler and the installed scripts, so the
 * order of the rows matters.
 */
#include <gmock/gmock.h>

#include "agents/manager/AgentProfiler.h"
#include "app/input/InputQueue.h"
#include "common/AuthorSettings.h"
#include "common/Catalogue.h"
#include "common/GameClock.h"
#include "creature/Creature.h"
#include "tests/agents/AgentTest.h"

using testing::EndsWith;
using testing::HasSubstr;
using testing::MatchesRegex;
using testing::Not;
using testing::StartsWith;

// What authors and their tools ask for. All begin with an agent of kind 2 3 4 as their target.
namespace {

class DebugWords : public AgentTest {
  protected:
    // The clock and the profiler outlive the test; a stopped clock or a pending step would
    // otherwise reach the tests after it.
    ~DebugWords() override {
        theClock.myWorldRunning = true;
        theClock.mySingleStepRequested = false;
        theAgentProfiler = {};
    }
    // ENUM runs the source once for each agent of the kind, so the answers hold for exactly one
    // such agent; a second would repeat the output.
    static std::string Ask(const std::string& source) { return RunThrough("enum 2 3 4 " + source + " next"); }
};

}  // namespace

TEST_F(DebugWords, StopTheTime) {
    Check({
        {"outv paws dbg: paws outv paws dbg: play outv paws", "010"},
        {"dbg: tock dbg: wtik 7 outv wtik", "7"},
        {"dbg: asrt 1 eq 1 dbg: asrt 1 eq 2", Fail(RunError::AssertionFailed)},
    });
    EXPECT_TRUE(theClock.mySingleStepRequested);
    theInputQueue.PostKeyDown(65);
    Check({{"dbg: flsh", ""}});
    EXPECT_TRUE(theInputQueue.GetEvents().empty());
}

TEST_F(DebugWords, FollowAnAgent) {
    // Set beforehand to show that choosing an agent to follow also ends a pause.
    ZELKMachine::tackPaused = true;
    EXPECT_EQ(Ask("dbg: tack targ doif tack eq targ outs \"yes\" endi"), "yes");
    EXPECT_FALSE(ZELKMachine::tackPaused);
    Check({{"dbg: play doif tack eq null outs \"none\" endi", "none"}});
}

TEST_F(DebugWords, KeepALog) {
    // POLL empties the log as it writes it, so the second POLL in the first row adds nothing.
    Check({
        {"dbg: outs \"a\" dbg: outv 2.5 dbg: outv -3 dbg: outm targ dbg: poll dbg: poll", "a\n2.5\n-3\nNULL\n"},
        {"setm va00 {1 \"b\"} dbg: outm va00 dbg: poll", "{1, \"b\"}\n"},
    });
    // A place in the source goes with each line.
    Install(1001, "wait 1 dbg: ctag 2 dbg: outs \"here\" dbg: ctag 0");
    Start(agent, 1001);
    for (int i = 0; i < 3; ++i) Update(agent);
    // The brackets hold the script's classifier and the place of the logging command: `wait 1 `
    // has 7 characters and `dbg: ctag 2 ` has 12, which makes 19.
    Check({{"dbg: poll", "[2 3 4 1001 19] here\n"}});
}

TEST_F(DebugWords, LookIntoTheScriptOfAnAgent) {
    Install(1001, "inst setv va05 3 sets va06 \"ab\" part 3 lock slow wait 100 stop");
    Start(agent, 1001);
    // Enough updates to bring the script to its long wait, where its state stays still for the
    // questions below.
    for (int i = 0; i < 8; ++i) Update(agent);
    const std::string id = std::to_string(agent.uniqueId);
    // Numbers from 0 up read the script's variables, so 5 and 6 give what the script put into VA05
    // and VA06; negative ones read other parts of its state. CODP answers 58, the place of `stop`:
    // the script is waiting, but its next statement is already that one.
    const struct {
        std::string source;
        std::string answer;
    } cases[] = {
        {"outs dbg# 5 outs dbg# 6 outs dbg# -1 outs dbg# -2 outs dbg# -7", "3ab013"},
        {"outs dbg# -3 outs dbg# -4 outs dbg# -6", id + id + "NULL"},
        {"outs dbg# -5 outs dbg# -8 outs dbg# -9", "NULL00"},
        {"outs dbg# 100", theCatalogue.GetText("zelk", 63) + "100"},
        {"setv ov07 4 outs dbga 7 outs dbga -1", "40"},
        {"outs dbga -2", theCatalogue.GetText("zelk", 63) + "-2"},
        {"outv codf outv codg outv cods outv code outs \" \" outv codp", "2341001 58"},
    };
    for (const auto& [source, answer] : cases) EXPECT_EQ(Ask(source), answer) << source;
    agent.StopAllScripts();
    // Without a running script each of these answers -1 and none of them fails.
    EXPECT_EQ(Ask("outv codf outv codg outv cods outv code outv codp"), "-1-1-1-1-1");
    Check({{"outs dbg# 0", Fail(RunError::NoTarget)}, {"outv codp", Fail(RunError::NoTarget)}});
    // The operand runs a script that kills the target, so the target has to be checked after the
    // operand has been worked out.
    EXPECT_EQ(Ask("outs dbg# stoi zelk 1 0 0 0 \"kill targ\" 0 1 va99"), Fail(RunError::NoTarget));
}

TEST_F(DebugWords, CountAgentsAndMemory) {
    const std::string agents = std::to_string(Agent::GetLiveAgentCount());
    const std::string creatures = std::to_string(Creature::GetLiveCreatureCount());
    Check({{"outv heap 1 outs \" \" outv heap 2 outs \" \" outv heap 0", agents + " " + creatures + " -1"}});
    EXPECT_THAT(RunThrough("memx"), MatchesRegex("[0-9]+(,[0-9]+){6}"));
}

TEST_F(DebugWords, MeasureAgents) {
    const std::string start = theCatalogue.GetText("agent_profiler", 0) + ": ";
    EXPECT_THAT(RunThrough("dbg: cpro dbg: prof"), StartsWith(start + "0\n"));
    // PROF only reports; it does not switch measuring on.
    EXPECT_FALSE(theAgentProfiler.isOn);

    AddAgent({2, 3, 4});
    AddAgent({1, 9, 9});
    RunThrough("dbg: cpro");
    // No ticks pass in this test, so the figures are set by hand: a pace sum of 10 over 20 ticks
    // gives the 0.5 in the report.
    theAgentProfiler.tickCount = 20;
    theAgentProfiler.paceSum = 10;
    GetAgentManager().ForEachAgent([](Agent& measured) {
        if (measured.GetFamily() != 2) return;
        // Two agents of kind 2 3 4 get 20 updates each, which the report adds up to 40. The agent
        // of family 1 is left out and has a row of zeros.
        measured.profileCount = 20;
        measured.profileTime = SDL_GetPerformanceFrequency() / 10;  // 5 ms for each update
    });
    const std::string report = RunThrough("dbg: prof");
    EXPECT_THAT(report, StartsWith(start + "20 " + theCatalogue.GetText("agent_profiler", 1) + ": 0.5 \n"));
    EXPECT_THAT(report, HasSubstr("\n1 9 9, 0, 0, 0, 0\n2 3 4, 40, 2, 0.1, 0.2\n"));
    EXPECT_THAT(report, EndsWith("\n\n" + theCatalogue.GetText("agent_profiler", 2) + ": 0.2 \n"));
    // The figures stay until they are cleared.
    EXPECT_EQ(RunThrough("dbg: spro dbg: prof"), report);
}

TEST_F(DebugWords, ListInstalledScripts) {
    // Installed out of order, since the dump has to come out sorted.
    for (const Classifier& kind : {Classifier(2, 1, 5, 9), Classifier(2, 1, 5, 3), Classifier(1, 0, 0, 9)})
        Install(kind.Event(), "stop", kind);
    Install(7, "outs \"all\"", {2, 0, 0});
    // SORQ also accepts a script for the whole family, so 2 1 5 7 is answered by 2 0 0 7, whereas
    // SORC wants the exact classifier and fails. Removing a script twice is no error, and once it
    // is gone SORQ says 0.
    Check({
        {"gids root", "1 2 "},
        {"gids fmly 2 gids gnus 2 1 gids spcs 2 1 5", "0 1 5 3 9 "},
        {"gids fmly 3", ""},
        {"gids dump", "GIDS1\n1 0 0 9\n2 0 0 7\n2 1 5 3\n2 1 5 9\n"},
        {"outv sorq 2 1 5 7 outv sorq 3 1 5 7 outs sorc 2 0 0 7", "10outs \"all\""},
        {"outs sorc 2 1 5 7", Fail(RunError::NoScript, 2, 1, 5, 7)},
        {"scrx 2 0 0 7 scrx 2 0 0 7 outv sorq 2 1 5 7", "0"},
    });
    Install(9, "stop", {-1, 0, 0});
    // A family of -1 is written and sorted as an unsigned number, which puts it last. The script 2
    // 0 0 7 is missing because the rows above removed it.
    Check({{"gids dump", "GIDS1\n1 0 0 9\n2 1 5 3\n2 1 5 9\n4294967295 0 0 9\n"}});
    Install(1001, "wait 100");
    Start(agent, 1001);
    // A script that an agent is running cannot be removed.
    Check({{"scrx 2 3 4 1001", Fail(RunError::ScriptInUse, 2, 3, 4, 1001)}});
}

TEST_F(DebugWords, TellAboutTheLanguage) {
    // One name can belong to a command and to a function; MANN shows both, in any case of letters,
    // but wants the whole name.
    const std::string help = RunThrough("mann \"TARG\"");
    EXPECT_THAT(help, StartsWith("TARG (command) "));
    EXPECT_THAT(help, HasSubstr("\n\nTARG (agent) "));
    EXPECT_EQ(RunThrough("mann \"targ\""), help);
    EXPECT_EQ(RunThrough("mann \"tar\""), "");

    const std::string all = RunThrough("help");
    EXPECT_THAT(all, StartsWith("ZELK commands are: "));
    EXPECT_THAT(all, EndsWith(" \nUse MANN \"command\" and APRO \"search string\" for more information."));
    EXPECT_THAT(all, HasSubstr(" DBG: PAWS DBG: PLAY "));
    EXPECT_THAT(all, HasSubstr(" TARG "));
    // HELP names a word once, even if it has several entries.
    EXPECT_THAT(all, Not(HasSubstr(" TARG TARG ")));

    EXPECT_EQ(RunThrough("apro \"FOR MORE THAN THIS\""), "");
    // APRO searches the help texts as well as the names: DBG: PLAY is found by words from its
    // description.
    EXPECT_EQ(RunThrough("apro \"Undoes a dbg: PAWS\""), "DBG: PLAY ");
    EXPECT_THAT(RunThrough("dbg: html 0"), EndsWith("</html>"));
}

// A script of an agent has no output that a tool could read.
TEST_F(DebugWords, WriteOnlyForListeners) {
    for (const char* const source :
         {"dbg: poll", "dbg: prof", "dbg: html 0", "gids root", "gids fmly 1", "gids gnus 1 2", "gids spcs 1 2 3",
          "gids dump", "help", "mann \"x\"", "apro \"x\"", "memx"}) {
        ZELKMachine machine;
        const auto script = Compile(source);
        ScriptTest::Start(machine, *script);
        std::string error;
        try {
            machine.UpdateVM(ZELKMachine::NoLimit);
        } catch (const ZELKMachineRunError& thrown) {
            error = thrown.what();
        }
        // If nothing was thrown, the text is still empty and the comparison fails.
        EXPECT_EQ(error, GetRunErrorText(RunError::NoOutput)) << source;
        // The script is the later local and is destroyed first, so the machine has to stop it
        // before that.
        machine.StopScript();
    }
}

TEST_F(DebugWords, SetHowFastTheGameRuns) {
    // The first operand says which bits stay and the second flips bits. From 1: (1 & 15) ^ 0 = 1,
    // (1 & 0) ^ 2 = 2, (2 & 15) ^ 3 = 1, (1 & 0) ^ 1 = 1. The last call leaves the settings as
    // they were found.
    Check({{"outv wolf 15 0 outv wolf 0 2 outv wolf 15 3 outv wolf 0 1", "1211"}});
    EXPECT_TRUE(theAuthorSettings.myDisplayRendering);
    EXPECT_FALSE(theClock.myFastestTicks);
}
