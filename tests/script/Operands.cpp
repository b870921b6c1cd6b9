/*
 * Runs short scripts and compares what they print, or how their error begins, to pin down how
 * operands are converted, how deep and long lists may be, and when a write to a list element is
 * refused. Numbers that scripts note go to `notes`. The `event` callback is set before the scripts
 * that use testvalue, and stays in place for later runs of the same test.
 */
#include <gmock/gmock.h>

#include "tests/script/ScriptTest.h"

using testing::StartsWith;

namespace {

class Operands : public ScriptTest {};

// NestLists(2) gives "{{}}", a list that holds one empty list.
std::string NestLists(int32_t depth) {
    return std::string(size_t(depth), '{') + std::string(size_t(depth), '}');
}

}  // namespace

TEST_F(Operands, ConvertBetweenNumbersOnly) {
    const struct {
        const char* source;
        const char* result;
    } cases[] = {
        {"testnote 2.5 testnote 3.5 testnote -2.5", "2 4 -2 "},
        {"setv va00 7.6 testnote va00 testnote va01", "8 0 "},
        {"setv va00 testvalue testnote va00", "1 "},
        {"sets va00 \"5\" testnote va00", "A number was expected"},
        {"sets va00 va01", "A string was expected"},
        {"targ va00", "An agent was expected"},
        {"testnote _p1_ setv _p2_ 4 testnote _p2_", "0 4 "},
    };
    event = [](ZELKMachine&) {};
    for (const auto& [source, result] : cases) {
        notes.clear();
        std::string output = Run(source);
        // Notes are compared only when the script printed nothing. 2.5, 3.5 and -2.5 give "2 4 -2
        // ", since halves go to the even neighbour.
        if (output.empty())
            for (const int32_t note : notes) output += std::to_string(note) + " ";
        EXPECT_THAT(output, StartsWith(result)) << source;
    }
}

TEST_F(Operands, KeepStringsOfEveryLength) {
    EXPECT_EQ(Run("outs \"\" outs \"a\" outs \"bc\" outs \"def\" outs \"ghij\""), "abcdefghij");
}

TEST_F(Operands, LimitLists) {
    EXPECT_EQ(Run("setm va00 " + NestLists(100)), "");
    EXPECT_THAT(Run("setm va00 " + NestLists(101)), StartsWith("List is nested too deeply"));
    // A list from a variable counts as well.
    EXPECT_EQ(Run("setm va00 " + NestLists(99) + " setm va01 {va00}"), "");
    // The 100 levels inside va00 and the braces around it make 101; with 99 levels the sum is just
    // allowed.
    EXPECT_THAT(Run("setm va00 " + NestLists(100) + " setm va01 {va00}"), StartsWith("List is nested too deeply"));

    std::string elements;
    for (int i = 0; i < 1'000'000; ++i) elements += " 1";
    // Exactly a million elements pass; the extra 1 in the next list is one too many.
    EXPECT_EQ(Run("setm va00 {" + elements + "}"), "");
    EXPECT_THAT(Run("setm va00 {1" + elements + "}"), StartsWith("List has too many elements"));
}

TEST_F(Operands, AreNotWrittenOnceTheirListIsGone) {
    const std::string list = "setm va00 {1 2} ";
    EXPECT_EQ(Run(list + "setv elem va00 1 5 outv elem va00 1"), "5");
    // As whatever runs scripts does.
    event = [](ZELKMachine& machine) { ++machine.containerChangeCount; };
    // The element is chosen before testvalue runs the event, and the raised count then makes the
    // write fail.
    EXPECT_THAT(Run(list + "setv elem va00 1 testvalue"),
                StartsWith("The list element or named variable being accessed"));
    EXPECT_THAT(Run("setv zure \"a\" testvalue"), StartsWith("The list element or named variable being accessed"));
    EXPECT_EQ(Run("setv va00 testvalue outv va00"), "1");
}
