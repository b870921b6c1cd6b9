/*
 * Runs short scripts through the list commands and compares what they put out. A pair in Check is
 * a source and its whole output; a script that meets an error puts the message into the output and
 * goes on with the next command. The words testevent and testvalue call event while a script runs,
 * and the later tests use that to change or free variables in the middle of a command, to wipe the
 * notes of a loop, or to put an agent into a list.
 */
#include "tests/agents/Pebble.h"
#include "tests/script/ScriptTest.h"

namespace {

const std::string notAList = "[Value is not a list]";
const std::string outside = "[Index number outside list]";
const std::string tooDeep = "[List is nested too deeply]";
const std::string tooLong = "[List has too many elements]";
const std::string freed =
    "[The list element or named variable being accessed was freed by ZELK run while evaluating another operand]";

class Lists : public ScriptTest {
  protected:
    // VA00 holds a list in which so many are nested, itself included.
    static std::string Nest(int depth) {
        // Each of the depth - 1 rounds copies va00 to va01, empties va00 and puts the copy in. For
        // a depth of 3 there are two rounds: {} becomes {{}} and then {{{}}}. The last blank lets
        // a caller append more commands directly.
        return "setl va00 reps " + std::to_string(depth - 1) + " setm va01 va00 setl va00 addl va00 va01 repe ";
    }
};

}  // namespace

TEST_F(Lists, AreMadeAndChanged) {
    // Insertion takes the length itself as an index and then appends: after 0 was put in front of
    // {1 2 3}, index 4 is the end. Deletion needs an existing element, so the second DELL at 2
    // fails because the list has shrunk to two. A refused command leaves the list as it was. In
    // the last case the eight list words all refuse a number, which stays 0.
    Check({
        {"setl va00 addl va00 1 addl va00 \"two\" addf va00 {3} outm va00 outv lenl va00", "{{3}, 1, \"two\"}3"},
        {"setm va00 {1 2 3} insl va00 0 0 insl va00 4 4 insl va00 2 1.5 outm va00", "{0, 1, 1.5, 2, 3, 4}"},
        {"setm va00 {1 2 3} insl va00 -1 0 insl va00 4 0 outm va00", outside + outside + "{1, 2, 3}"},
        {"setm va00 {1 2 3} dell va00 1 outm va00 dell va00 2 dell va00 -1 outm va00",
         "{1, 3}" + outside + outside + "{1, 3}"},
        {"setm va00 {1 2 3} revl va00 outm va00", "{3, 2, 1}"},
        {"setl va00 revl va00 srtl va00 0 outm va00 outv lenl va00", "{}0"},
        {"addl va00 1 addf va00 1 insl va00 0 1 dell va00 0 srtl va00 0 revl va00 outv lenl va00 outv fndl va00 1 "
         "outv va00",
         notAList + notAList + notAList + notAList + notAList + notAList + notAList + notAList + "0"},
    });
}

TEST_F(Lists, AreCopied) {
    // Copies go all the way down: changing the inner list of va00 leaves that of va01 alone. The
    // other cases read and write the same list, so the source must be complete before the target
    // changes. In the third one the new value even lies inside the list that it replaces.
    Check({
        {"setm va00 {1 {2}} setm va01 va00 setv elem elem va00 1 0 3 outm va00 outm va01", "{1, {3}}{1, {2}}"},
        {"setm va00 {1 2} addl va00 va00 outm va00", "{1, 2, {1, 2}}"},
        {"setm va00 {1 {2 3}} setm va00 elem va00 1 outm va00", "{2, 3}"},
        {"setm va00 {1 2} setm elem va00 0 va00 outm va00", "{{1, 2}, 2}"},
    });
}

TEST_F(Lists, GiveTheirElementsAsVariables) {
    // ELEM stands for a variable, so it can be nested, read and written. The innermost ELEM takes
    // the first index: with 1 1 0 the way leads over {2 {3 4}} and {3 4} to 3. An index of 1.5 is
    // refused, not rounded.
    Check({
        {"setm va00 {1 {2 {3 4}}} outv elem elem elem va00 1 1 0 addv elem elem va00 1 0 5 outm va00",
         "3{1, {7, {3, 4}}}"},
        {"setm va00 {1 2 3} setm va01 {2} outv elem va00 elem va01 0", "3"},
        {"setm va00 {1 2} outv elem va00 1.5 outv elem va00 2 outv elem va00 -1", outside + outside + outside},
        {"setm va00 {1 2} outv elem elem va00 0 0", notAList},
        {"setm va00 {\"a\"} adds elem va00 0 \"b\" outm va00", "{\"ab\"}"},
    });
}

TEST_F(Lists, GiveUpTheirEnds) {
    // The refused pops must leave both the list and the place to be written as they were, which
    // the last output of that case shows.
    const std::string intoItself = "[Cannot store a popped value inside the list it came from]";
    // POPL takes the last element and POPF the first. With an empty list the receiving variable
    // keeps its value, here 7. Storing is refused if the target is the list itself or lies
    // anywhere in it, but a neighbour in the outer list is allowed: {1 {2 3}} becomes {3, {2}}.
    Check({
        {"setm va00 {1 {2} \"c\"} popl va01 va00 outm va01 popf va01 va00 outm va01 popf va01 va00 outm va01 outm va00",
         "c1{2}{}"},
        {"setv va01 7 setl va00 popf va01 va00 popl va01 va00 outv va01", "[List is empty][List is empty]7"},
        {"popl va01 va00", notAList},
        {"setm va00 {1 {2 3}} popl va00 va00 popl elem va00 0 va00 popl va00 elem va00 1 popl elem elem va00 1 0 va00 "
         "popl elem elem va00 1 0 elem va00 1 outm va00",
         intoItself + intoItself + intoItself + intoItself + intoItself + "{1, {2, 3}}"},
        // Beside one another in the same list.
        {"setm va00 {1 {2 3}} popl elem va00 0 elem va00 1 outm va00", "{3, {2}}"},
        {"setm va00 {{{1} {2}} {3}} popf elem elem va00 0 0 elem va00 1 outm va00", "{{3, {2}}, {}}"},
    });
}

TEST_F(Lists, AreSortedAndSearched) {
    // Ascending order puts numbers first, then strings, agents and lists. Lists are compared
    // element by element, and one that is the beginning of another comes first: {1}, {1, 5}, {2}.
    // A search compares numbers by value but keeps the kinds apart, so 3.0 finds 3 at index 1, "3"
    // is found at 2, and a plain 4 does not find {4}.
    Check({
        {"setm va00 {2 \"b\" 1.5 \"a\"} srtl va00 0 outm va00 srtl va00 1 outm va00",
         "{1.5, 2, \"a\", \"b\"}{\"b\", \"a\", 2, 1.5}"},
        {"setm va00 {{2} {1 5} ownr \"\" {1} 3} srtl va00 0 outm va00", "{3, \"\", <null>, {1}, {1, 5}, {2}}"},
        {"setm va00 {1 3 \"3\" {4}} outv fndl va00 3.0 outv fndl va00 \"3\" outv fndl va00 {4.0} outv fndl va00 4",
         "123-1"},
    });
}

TEST_F(Lists, HaveLimits) {
    // A hundred levels are allowed, counting the outermost list. A number may still be added to a
    // list of 100, but putting that list into another would make 101. With 99 the first step fits,
    // and the second, which wraps the result once more, does not. That one goes through SETM to an
    // element, so this way of storing has to check the depth too.
    Check({
        {Nest(100) + "addl va00 1 setl va01 addl va01 va00 outv lenl va01", tooDeep + "0"},
        {Nest(99) + "setl va01 addl va01 va00 outv lenl va01 setm va02 {0} addl elem va01 0 0 setm elem va02 0 va01",
         "1" + tooDeep},
    });
    // The list starts one short of the limit, which spares the script a million steps. The first
    // ADDL fills it to 1000000; ADDL, ADDF and INSL must then be refused without changing the
    // length.
    event = [](ZELKMachine& machine) { machine.localVariables[0].SetList(ZELKVar::List(ZELKVar::LongestList - 1)); };
    Check({{"testevent 0 addl va00 1 addl va00 2 addf va00 2 insl va00 5 2 outv lenl va00",
            tooLong + tooLong + tooLong + "1000000"}});
}

TEST_F(Lists, AreNotTouchedWhenTheyMayBeGone) {
    // The list stays where it is and just the counter rises, as if some container had changed. A
    // command that has already found its element before it evaluates testvalue must notice the new
    // count and give up before it touches the element.
    event = [](ZELKMachine& machine) { ++machine.containerChangeCount; };
    for (const char* const command :
         {"setm elem va00 0 testvalue", "addl elem va00 0 testvalue", "addf elem va00 0 testvalue",
          "insl elem va00 0 0 testvalue", "dell elem va00 0 testvalue", "srtl elem va00 0 testvalue",
          "setv va01 fndl elem va00 0 testvalue", "setv elem elem va00 0 testvalue 1",
          "popl elem va00 0 elem va01 testvalue", "sets elem va00 0 vtos testvalue", "stol elem va00 0 vtos testvalue",
          "tolt elem va00 0 \"\" testvalue", "elst elem va00 0 va02 elem va01 testvalue next"}) {
        // The closing OUTM proves two things: the list was not written, and the script went on
        // behind the command that failed.
        EXPECT_EQ(RunThrough("setm va00 {{1 2}} setm va01 {0 {5}} " + std::string(command) + " outm va00"),
                  freed + "{{1, 2}}")
            << command;
    }
    // A local variable is still there after the count has changed, unlike an element of a list. So
    // ADDL looks at it again and complains about the 7 it finds, while SETM simply overwrites it
    // with the 1 that testvalue yields.
    event = [](ZELKMachine& machine) {
        machine.localVariables[0].SetInteger(7);
        ++machine.containerChangeCount;
    };
    Check(
        {{"setm va00 {5} addl va00 testvalue outm va00 setm va00 {5} setm va00 testvalue outm va00", notAList + "71"}});
}

TEST_F(Lists, AreWalkedThrough) {
    const std::string sameVariable = "[ELST loop variable cannot be the list being iterated]";
    const std::string lengthChanged =
        "[List length cannot change during ELST iteration. Add or remove items by building a new list]";
    // The first variable gets the element and the second the index. An empty list skips the body
    // and leaves both variables alone. A whole new list counts as a change of length even if it
    // has as many elements, and the error leaves the loop, so the script goes on behind NEXT. The
    // loop variables may be elements of the outer list, but not the list that is walked through.
    Check({
        {"setm va00 {1 \"b\" {3}} elst va01 va02 va00 outv va02 outm va01 next outs \".\"", "011b2{3}."},
        {"setv va01 5 setv va02 6 setl va00 elst va01 va02 va00 outs \"a\" next outv va01 outv va02", "56"},
        {"setm va00 {1 2} elst va01 va02 va00 elst va03 va04 va00 outv va03 next outs \",\" next", "12,12,"},
        // Elements may change, the length may not.
        {"setm va00 {1 2 3} elst va01 va02 va00 setv elem va00 2 9 outv va01 next", "129"},
        {"setm va00 {1 2 3} elst va01 va02 va00 addl va00 4 outv va01 next outs \".\"", "1" + lengthChanged + "."},
        {"setm va00 {1 2 3} elst va01 va02 va00 setm va00 {4 5 6} outv va01 next outs \".\"",
         "1" + lengthChanged + "."},
        // The new list may lie where the old one lay.
        {"setm va00 {1 2 3} elst va01 va02 va00 setv va00 0 setm va00 {4 5 6} outv va01 next outs \".\"",
         "1" + lengthChanged + "."},
        {"setm va00 {1 2} elst va00 va02 va00 next", sameVariable},
        {"setm va00 {{1 2}} setv va01 0 elst elem va00 0 va02 va00 next outm va00", sameVariable + "{{1, 2}}"},
        {"setm va00 {{1 2} 0 0} elst elem va00 1 elem va00 2 elem va00 0 outm va00 next",
         "{{1, 2}, 1, 0}{{1, 2}, 2, 1}"},
        {"setm va00 {1 2} elst va01 va02 va00 doif va01 = 2 setv va00 0 endi next outs \".\"", notAList + "."},
    });
}

// The notes about a loop are not saved with the world.
TEST_F(Lists, AreWalkedOnAfterAWorldWasLoaded) {
    const auto script = Compile("setm va00 {1 2 3} elst va01 va02 va00 testnote va01 testevent 0 next");
    // The event clears the stack in every round, so NEXT must find its list again without it. The
    // zeros among the notes come from the operand of testevent.
    event = [](ZELKMachine& machine) { machine.listIterationStack.clear(); };
    ZELKMachine machine;
    Start(machine, *script);
    machine.UpdateVM(ZELKMachine::NoLimit);
    EXPECT_EQ(notes, (std::vector<int32_t>{1, 0, 2, 0, 3, 0}));
}

TEST_F(Lists, LetGoOfAgents) {
    // The list holds the one handle to the new Pebble, so the count of living ones tells when it
    // is let go.
    event = [](ZELKMachine& machine) { machine.localVariables[0].GetList()[0].SetAgent(AgentHandle(new Pebble)); };
    const auto script = Compile("setm va00 {0 1} testevent 1 popf va01 va00 popf va01 va00 testevent 2");
    ZELKMachine machine;
    Start(machine, *script);
    // Three steps reach the first POPF, which moves the agent from the list to va01. The second
    // POPF overwrites va01 and must free the agent. The testevent behind it keeps the script from
    // ending there, which would clear the variables anyway.
    machine.UpdateVM(3);
    EXPECT_EQ(Pebble::alive, 1);
    machine.UpdateVM(1);
    EXPECT_EQ(Pebble::alive, 0);
}
