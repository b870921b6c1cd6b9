/*
 * Checks how strings are changed in variables, read in part and searched. Each case is a source
 * with its expected output, in which a run error appears as a text in brackets. The script goes on
 * after an error, so one case can show several errors and then the unchanged value.
 */
#include "tests/script/ScriptTest.h"

namespace {

class Strings : public ScriptTest {};

}  // namespace

TEST_F(Strings, AreStoredAndEdited) {
    const std::string notAString = "[A string was expected: VTOS makes one of a number]";
    const std::string noCharacter = "[The string has no character at this position: the first one is 1]";
    const std::string noCode = "[A character is a number from 0 to 255]";
    Check({
        {"sets va00 \"ab\" adds va00 \"cd\" adds va00 va00 outs va00", "abcdabcd"},
        {"adds va00 vtos testvalue outm va00", notAString + "0"},
        {"sets va00 va01 outv va00", notAString + "0"},
        {"sets va00 \"abc\" char va00 2 66 char va00 3.4 200 outs va00", "aB\xC8"},
        {"sets va00 \"abc\" char va00 0 65 char va00 4 65 char va00 1 -1 char va00 1 256 char va01 1 65 outs va00",
         noCharacter + noCharacter + noCode + noCode + notAString + "abc"},
        {"sets va00 \"abc\" char va00 2 0 outv strl va00 outx va00", "3\"a\\0c\""},
        {"seta va00 ownr outm va00 seta va00 va01 outm va00", "NULL[An agent was expected]NULL"},
    });
}

TEST_F(Strings, AreReadInPart) {
    const std::string outside = "[This piece reaches beyond the string: the first character is 1]";
    // Characters are read as signed: \xC8 is 200 and comes out as 200 - 256 = -56. A piece may
    // begin right behind the string if its length is 0, and a length of -1 means the rest. A
    // length of 2147483647 is refused like other pieces that reach too far.
    Check({
        {"outv strl \"\" outv strl \"abc\"", "03"},
        {"sets va00 \"\xC8z\" outv char va00 1 outs \" \" outv char va00 2", "-56 122"},
        {"outv char \"abc\" 4", "[The string has no character at this position: the first one is 1]"},
        {"outx subs \"abc\" 1 3 outx subs \"abc\" 4 0 outx subs \"abc\" 2 -1 outx subs \"abc\" 2 1",
         "\"abc\"\"\"\"bc\"\"b\""},
        {"outx subs \"abc\" 4 1 outx subs \"abc\" 0 1 outx subs \"abc\" 9 -1 outx subs \"abc\" 2 2147483647",
         outside + outside + outside + outside},
        {"outs lowa \"AbC \xC4\" outs uppa \"aBc \xE4\"",
         "abc \xC4"
         "ABC \xE4"},
    });
    // The result counts from 1 in the whole string, wherever the search begins: from 3, the second
    // BC is found at 5. An empty text is found up to 7, one behind the six characters, but not at
    // 8.
    const struct {
        const char* operands;
        const char* position;
    } searches[] = {{"2 \"BC\"", "2"}, {"3 \"BC\"", "5"},  {"0 \"BC\"", "-1"},      {"7 \"\"", "7"},
                    {"8 \"\"", "-1"},  {"1 \"bc\"", "-1"}, {"6 \"ABCABCA\"", "-1"}, {"-5 \"\"", "-1"}};
    for (const auto& [operands, position] : searches)
        EXPECT_EQ(RunThrough("outv sins \"ABCABC\" " + std::string(operands)), position) << operands;
}

// Functions read their operands one after the other.
TEST_F(Strings, AreReadBeforeWhatChangesThem) {
    // testvalue calls this in the middle of reading the operands and makes a list of va00. The
    // results must still come from "abcd", since va00 was read before.
    event = [](ZELKMachine& machine) { machine.localVariables[0].SetList(); };
    const std::string set = "sets va00 \"abcd\" setv va01 1 ";
    Check({{set + "outv char va00 testvalue outm va00", "97{}"},
           {set + "outs subs va00 va01 testvalue", "a"},
           {set + "outv sins va00 va01 subs \"d\" testvalue 1", "4"}});
}

TEST_F(Strings, AreSearchedForLongTextsInNoTime) {
    // The loop gives 2^23 letters, n for short. The text sought is n times a, b, n times a. It is
    // longer than the 2n letters searched first, which gives -1. Then it is appended, and the b
    // follows 3n letters, so the match begins at 2n + 1 = 16777217. Comparing afresh at each
    // position would take about n steps for each of 2n positions.
    Check(
        {{"sets va00 \"a\" reps 23 adds va00 va00 repe sets va01 va00 adds va01 \"b\" adds va01 va00 adds va00 va00 "
          "outv sins va00 1 va01 adds va00 va01 outv sins va00 1 va01",
          "-116777217"}});
}
