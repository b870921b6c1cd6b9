/*
 * Runs short scripts through the arithmetic words and compares what they print, with errors
 * showing up in the output as text in brackets. Integers stay integers and wrap at 32 bits until a
 * sum, product or quotient meets a float. The words for bits and remainders refuse a float
 * variable. An error leaves the variable as it was, and the script goes on. The last test changes
 * the variable from within the second operand, through the event hook.
 */
#include "tests/script/ScriptTest.h"

namespace {

class Arithmetic : public ScriptTest {};

}  // namespace

TEST_F(Arithmetic, KeepsIntegersUntilTheyMeetFloats) {
    // Outputs follow each other without a gap, so the second case prints -2147483648 and then
    // 2147483647. Overflow wraps: 65537 * 65537 is 4295098369, and less 4294967296 that is 131073.
    Check({
        {"setv va00 7 addv va00 3 subv va00 1 mulv va00 -2 outv va00", "-18"},
        {"setv va00 2147483647 addv va00 1 outv va00 subv va00 1 outv va00", "-21474836482147483647"},
        {"setv va00 65537 mulv va00 65537 outv va00", "131073"},
        {"setv va00 1 addv va00 0.5 outv va00 subv va00 1 outv va00", "1.5000000.500000"},
        {"setv va00 2.5 mulv va00 2 outv va00", "5.000000"},
        {"addv va00 5 outv va00", "5"},
        // What is no number counts as 0.0.
        {"sets va00 \"7\" addv va00 2 outv va00", "2.000000"},
        {"setm va00 {1 2} subv va00 2 outv va00", "-2.000000"},
        {"setm va00 {1 2} setv va00 3 outm va00", "3"},
    });
}

TEST_F(Arithmetic, DividesAndRoundsTowardsZero) {
    // -2147483648 / -1 does not fit into 32 bits and wraps to itself; the remainder by -1 is then
    // 0. modv makes its divisor an integer first, so 0.5 is a division by zero.
    Check({
        {"setv va00 7 divv va00 2 outv va00 setv va00 -7 divv va00 2 outv va00", "3-3"},
        {"setv va00 7 divv va00 2.0 outv va00", "3.500000"},
        {"setv va00 -2147483648 divv va00 -1 outv va00 modv va00 -1 outv va00", "-21474836480"},
        {"setv va00 5 divv va00 0 divv va00 0.0 divv va00 -0.0 outv va00",
         "[Division by zero][Division by zero][Division by zero]5"},
        {"setv va00 5.5 divv va00 0 outv va00", "[Division by zero]5.500000"},
        {"setv va00 -7 modv va00 2 outv va00", "-1"},
        {"setv va00 7 modv va00 2.6 outv va00", "1"},
        {"setv va00 7 modv va00 0.5 outv va00", "[Division by zero]7"},
    });
}

TEST_F(Arithmetic, HasWordsForIntegersOnly) {
    const std::string notAnInteger =
        "[This command works on whole numbers only, and the variable holds something else]";
    // 12 and 10 give 8, 8 or 3 gives 11, and the complement of 11 is -12.
    Check({
        {"setv va00 12 andv va00 10 outv va00 orrv va00 3 outv va00 notv va00 outv va00", "811-12"},
        {"notv va00 outv va00", "-1"},
        {"setv va00 7 andv va00 2.5 outv va00", "2"},
        {"setv va00 1.0 modv va00 2 andv va00 2 orrv va00 2 notv va00 outv va00",
         notAnInteger + notAnInteger + notAnInteger + notAnInteger + "1.000000"},
    });
}

TEST_F(Arithmetic, ChangesTheSign) {
    Check({
        {"setv va00 5 negv va00 outv va00 absv va00 outv va00", "-55"},
        {"setv va00 -2147483648 negv va00 outv va00 absv va00 outv va00", "-2147483648-2147483648"},
        {"setv va00 0.0 negv va00 outv va00 absv va00 outv va00", "-0.0000000.000000"},
        {"sets va00 \"a\" negv va00 absv va00 outm va00", "[A number was expected][A number was expected]a"},
    });
}

// The variable may lie in a list or a table, and the second operand may run scripts.
TEST_F(Arithmetic, StoresNothingInAVariableThatMayBeGone) {
    // Frees the element that elem has already found, and counts the change so that the machine can
    // notice it.
    event = [](ZELKMachine& machine) {
        machine.localVariables[0].SetList();
        ++machine.containerChangeCount;
    };
    const std::string freed =
        "[The list element or named variable being accessed was freed by ZELK run while evaluating another operand]";
    for (const char* const command : {"setv", "addv", "subv", "mulv", "divv", "modv", "andv", "orrv"})
        EXPECT_EQ(RunThrough("setm va00 {6} " + std::string(command) + " elem va00 0 testvalue outm va00"),
                  freed + "{}");
    // An ordinary variable stays where it is.
    event = [](ZELKMachine& machine) {
        // The variable becomes a float in the middle of the command, yet the results print as
        // integers.
        machine.localVariables[0].SetFloat(2.75f);
        ++machine.containerChangeCount;
    };
    Check({
        {"setv va00 6 addv va00 testvalue outv va00", "3"},
        {"setv va00 6 andv va00 testvalue outv va00", "0"},
    });
}
