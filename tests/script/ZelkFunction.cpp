/*
 * Checks the script word zelk, which compiles and runs a text as a script from within another
 * script. Most tests run a calling script and compare its output, which shows the text's own
 * output, the report variable and any error that reached the caller. The others look at the world
 * instead, at installed scripts, game variables or agents. The event hook, fired by testevent,
 * lets a test step in while a script is running.
 */
#include <gmock/gmock.h>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "script/scriptorium/Scriptorium.h"
#include "tests/script/ScriptTest.h"
#include "world/World.h"

using testing::HasSubstr;

namespace {

class ZelkFunction : public ScriptTest {
  protected:
    // Scripts and game variables live in the world, so each test gets a new one and leaves nothing
    // behind.
    ZelkFunction() { theWorld = std::make_unique<World>(); }
    ~ZelkFunction() override { theWorld.reset(); }

    // What the call gives, and what the report holds afterwards.
    static std::string Call(const std::string& text, bool throwsFailures = false) {
        // The text goes straight into va01, so it needs no quoting inside the calling script. The
        // handler refers to the caller's string and is good only until Call returns.
        event = [&](ZELKMachine& machine) { machine.localVariables[1].SetString(text); };
        // va02 starts at -1, so a -1 behind the bar means that zelk wrote no report.
        return RunThrough("testevent 0 setv va02 -1 outs zelk 0 0 0 0 va01 " + std::to_string(throwsFailures) +
                          " 1 va02 outs \"|\" outm va02");
    }
};

}  // namespace

TEST_F(ZelkFunction, RunsAndInstallsScripts) {
    EXPECT_EQ(Call("outv 7 endm scrp 3 7 11 6 outv 3 endm outv 9"), "79|-1");
    const MacroScript* const installed = theWorld->GetScriptorium().FindExactScript({3, 7, 11, 6});
    ASSERT_TRUE(installed);
    // The source is kept exactly as it stood between the header and endm, spaces included.
    EXPECT_EQ(installed->GetDebugInfo()->source, " outv 3 ");
    EXPECT_EQ(Call(""), "|-1");
    EXPECT_EQ(Call("   "), "|-1");
    // An endm inside quotes is text and does not end a part, not even after an escaped quote.
    EXPECT_EQ(Call(R"(outs "endm \" endm" endm   outs "b" endm  )"), "endm \" endmb|-1");
    // Even in the middle of a word.
    EXPECT_EQ(Call("outs \"a\" sendmail"), "###|A command was expected (at \"s\")");
}

TEST_F(ZelkFunction, TellsWhatFails) {
    // What ran before has had its effect.
    EXPECT_EQ(Call("setv game \"a\" 1 endm setv nonsense 2"), "###|A variable was expected (at \"nonsense\")");
    EXPECT_EQ(theWorld->gameVariables.GetInteger("a"), 1);
    EXPECT_EQ(Call("outv 1 endm setv va00 lenl va00"), "###|Value is not a list");
    // A refused scrp gives *** and a number as its report, whereas a part that fails to compile or
    // to run gives ### and a message. With throwsFailures set, the caller gets an error instead
    // and the report stays at -1.
    EXPECT_EQ(Call("scrp 1 2 x outv 1"), "***|70");
    EXPECT_EQ(Call("scrp 1 2 x outv 1", true),
              "[ZELK: four numbers must follow SCRP: family, genus, species and event]|-1");

    Call("scrp 1 2 3 4 outv 1");
    ZELKMachine machine;
    // The machine now holds the installed script as a running one, so replacing it is refused with
    // 71.
    Start(machine, *theWorld->GetScriptorium().FindExactScript({1, 2, 3, 4}));
    EXPECT_EQ(Call("scrp 1 2 3 4 outv 2"), "***|71");

    // Errors that nobody catches are the caller's.
    EXPECT_EQ(RunThrough("sets va01 zelk 0 0 0 0 \"setv va00 lenl va00\" 0 0 va02 outs \"on\""),
              "[Value is not a list]on");
    // wait is an error in a text run by zelk. Only the mark is compared, not the wording.
    EXPECT_EQ(RunThrough("sets va01 zelk 0 0 0 0 \"wait 1\" 0 1 va02 outs va01").substr(0, 3), "###");
}

TEST_F(ZelkFunction, SharesWhatTheCallerAllows) {
    // The first number after zelk decides whether the text works on the caller's variables. With
    // 1, addv turns the caller's 5 into 6 and the new list {7} is seen outside; with 0 the text
    // starts from its own va00, prints 0, and the caller keeps 5. stop ends the inner script only.
    // The two operands before the text arrive as _p1_ and _p2_.
    Check({
        {"setv va00 5 sets va08 zelk 1 0 0 0 \"addv va00 1 setl va01 addl va01 7 stop\" 0 1 va09 outv va00 outm va01",
         "6{7}"},
        {"setv va00 5 sets va08 zelk 0 0 0 0 \"outv va00 addv va00 1\" 0 1 va09 outs va08 outv va00", "05"},
        // One that fails changes nothing.
        {"setv va00 5 sets va08 zelk 1 0 0 0 \"addv va00 1 setv va00 lenl va00\" 0 1 va09 outv va00", "5"},
        // From one to the next.
        {"sets va08 zelk 1 0 0 0 \"setv va00 3 endm addv va00 4\" 0 1 va09 outv va00", "7"},
        // A loop over a list goes on, unless that is another list now.
        {"setm va00 {{1 2}} elst va01 va02 elem va00 0 outs zelk 1 0 0 0 \"outv va01 setv elem elem va00 0 1 3\" 0 0 "
         "va09 "
         "next",
         "13"},
        {"setm va00 {1 2} elst va01 va02 va00 outs zelk 1 0 0 0 \"outv va01 setm va00 {1 2}\" 0 0 va09 next",
         "1[List length cannot change during ELST iteration. Add or remove items by building a new list]"},
        {"outs zelk 0 0 {1 2} \"b\" \"outm _p1_ outm _p2_\" 0 1 va09", "{1, 2}b"},
    });

    event = [](ZELKMachine& machine) { machine.from.SetString("sender"); };
    // The second number does the same for from: with 1 the text sees the caller's sender, with 0
    // it sees NULL.
    Check({{"testevent 0 outs zelk 0 1 0 0 \"outm from\" 0 1 va09 outs zelk 0 0 0 0 \"outm from\" 0 1 va09",
            "senderNULL"}});
}

TEST_F(ZelkFunction, WritesNothingThatMayBeGone) {
    const std::string freed =
        "[The list element or named variable being accessed was freed by ZELK run while evaluating another operand]";
    // A list element to be written is looked up before zelk runs, and the text might free it, so
    // the write is refused once a script has run. A plain variable such as va01 stays where it is
    // and may be written. In the last case nothing compiled and so nothing ran, and the report
    // does reach the element.
    Check({
        {"setm va00 {1} setm elem va00 0 zelk 0 0 0 0 \"\" 0 1 va09 outm va00", freed + "{1}"},
        {"setm va01 zelk 0 0 0 0 \"outs \\\"a\\\"\" 0 1 va09 outm va01", "a"},
        {"setm va00 {1} sets va01 zelk 0 0 0 0 \"setv va00 lenl va00\" 0 1 elem va00 0 outm va00", freed + "{1}"},
        {"setm va00 {1} sets va01 zelk 0 0 0 0 \"nonsense\" 0 1 elem va00 0 outm va00",
         "{\"A command was expected (at \"nonsense\")\"}"},
    });
}

TEST_F(ZelkFunction, MayKillTheAgentWhoseVariableIsWritten) {
    const AgentHandle agent(new Agent);
    GetAgentManager().RegisterAgent(agent);
    event = [&](ZELKMachine& machine) { machine.targ = agent; };
    // ov00 belongs to the target, which the text kills before the 5 can be stored. The caller must
    // come through this without an error.
    EXPECT_EQ(RunThrough("testevent 0 setv ov00 stoi zelk 1 0 0 0 \"kill targ targ ownr outv 5\" 0 0 va00 outm targ"),
              "NULL");
    EXPECT_FALSE(agent.IsValid());
}

TEST_F(ZelkFunction, MayEndTheScriptThatCallsIt) {
    static ZELKMachine* caller;
    const auto script = Compile("testevent 0 setv va00 5 sets va01 zelk 1 0 0 0 \"testevent 1\" 0 1 va09 testnote 2");
    const auto next = Compile("testnote va00");
    ZELKMachine machine;
    caller = &machine;
    Start(machine, *script);
    event = [&](ZELKMachine& running) {
        // Fired from the inner machine, this gives the calling machine another script while its
        // zelk is still at work.
        if (&running != caller) Start(*caller, *next);
    };
    machine.UpdateVM(10);
    machine.UpdateVM(10);
    // The notes 0 and 1 come from the two events. The last 0 is va00 in the new script, which does
    // not see the 5 of the old one, and testnote 2 is never reached.
    EXPECT_EQ(notes, (std::vector<int32_t>{0, 1, 0}));
}

TEST_F(ZelkFunction, DoesNotCallItselfForEver) {
    // The text runs va01, which is the text itself, and finds it at each depth because the
    // variables are shared. No level catches errors, so the one from the innermost comes out at
    // the top.
    EXPECT_EQ(RunThrough("sets va01 \"sets va02 zelk 1 0 0 0 va01 0 0 va09\" sets va02 zelk 1 0 0 0 va01 0 0 va09"),
              "[Too many scripts run inside one another]");
}

// It would else begin anew, however often the user says no.
TEST_F(ZelkFunction, CannotGoOnWhenTheUserHasGivenItUp) {
    testing::internal::CaptureStderr();
    EXPECT_THAT(Run("loop sets va00 zelk 0 0 0 0 \"loop setv va00 1 ever\" 0 1 va01 ever"),
                HasSubstr("The script seemed frozen"));
    const std::string questions = testing::internal::GetCapturedStderr();
    // The two positions are equal only if the text occurs once at most, so the user is not asked
    // again for the outer loop.
    EXPECT_EQ(questions.find("ZELKMachine::UpdateVM"), questions.rfind("ZELKMachine::UpdateVM"));
}

// Each of them takes two steps only.
TEST_F(ZelkFunction, EndsWhenItRunsItselfTwiceEachTime) {
    const std::string call = "sets va00 zelk 0 0 0 0 game \"self\" 0 1 va01 ";
    // Each run starts two more, so the number of runs could double with every level, and a limit
    // on depth alone would not end it soon. The test passes by coming to an end.
    theWorld->gameVariables.Get("self").SetString(call + call);
    Run(call);
}
