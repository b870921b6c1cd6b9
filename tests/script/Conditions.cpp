/*
 * Runs DOIF conditions and reads the outcome from the script's output. Evaluate puts a condition
 * between optional preparations and two branches that write true or false; a run error shows up as
 * its text instead. The later tests change the machine's short circuit mode and the dialect, which
 * are global, and therefore set them back to -1 and Standard at their end.
 */
#include <gmock/gmock.h>

#include "common/Dialect.h"
#include "tests/script/ScriptTest.h"

using testing::StartsWith;

namespace {

class Conditions : public ScriptTest {
  protected:
    static std::string Evaluate(const std::string& condition, const std::string& before = "") {
        return Run(before + " doif " + condition + " outs \"true\" else outs \"false\" endi");
    }
};

}  // namespace

TEST_F(Conditions, CompareByTheKindOfTheLeftSide) {
    // VA05 holds the same agent as OWNR and TARG. VA06 repeats the elements of VA04 and adds one,
    // so the shorter list counts as less.
    const std::string before =
        "setv va01 7 setv va02 2.5 sets va03 \"abc\" setm va04 {1 2} seta va05 targ setm va06 {1 2 0}";
    // Results are matched by their beginning, because an error's text goes on with its place.
    // 16777217 is 2^24 + 1, which a single float cannot hold; it becomes 16777216, and the two are
    // equal.
    const struct {
        const char* condition;
        const char* result;
    } cases[] = {
        // Numbers compare as single floats.
        {"1 eq 1.0", "true"},
        {"5 gt 2.5", "true"},
        {"3 lt 3", "false"},
        {"16777217 eq 16777216", "true"},
        {"va01 ge va02", "true"},
        {"va02 le 2", "false"},
        {"va99 eq 0", "true"},
        {"1 eq \"a\"", "A number was expected (at"},
        {"1 eq va03", "A number was expected"},
        // Texts by their bytes.
        {"\"abc\" lt \"abd\"", "true"},
        {"\"ab\" lt \"abc\"", "true"},
        {"\"B\" lt \"a\"", "true"},
        {"va03 ne \"ABC\"", "true"},
        {"va03 eq 7", "A string was expected"},
        // Agents are the same, or they are not.
        {"ownr eq targ", "true"},
        {"va05 eq ownr", "true"},
        {"_it_ ne va05", "false"},
        {"targ gt ownr", "Agents can be compared by EQ and NE only"},
        {"va05 eq 0", "An agent was expected"},
        // Lists by their elements.
        {"{1 2} eq va04", "true"},
        {"va04 lt va06", "true"},
        {"va06 le {1 2.0}", "false"},
        {"{3} eq {3.0}", "true"},
        {"va04 eq 1", "Value is not a list"},
        {"{1} eq 1", "Value is not a list"},
    };
    for (const auto& [condition, result] : cases)
        EXPECT_THAT(Evaluate(condition, before), StartsWith(result)) << condition;
}

TEST_F(Conditions, JoinFromLeftToRight) {
    for (const int32_t mode : {0, 1}) {
        ZELKMachine::shortCircuitMode = mode;
        for (int32_t bits = 0; bits < 8; ++bits) {
            // Each bit becomes `1 eq 1` or `1 eq 0`, so the eight rounds cover every mix of true
            // and false.
            const bool a = bits & 1, b = bits & 2, c = bits & 4;
            const std::string first = "1 eq " + std::to_string(a), second = " 1 eq " + std::to_string(b),
                              third = " 1 eq " + std::to_string(c);
            EXPECT_EQ(Evaluate(first + " and" + second + " or" + third), ((a && b) || c) ? "true" : "false");
            // AND does not bind more tightly than OR. With only the first comparison true, this
            // gives (true or false) and false, which is false; the usual precedence would give
            // true.
            EXPECT_EQ(Evaluate(first + " or" + second + " and" + third), ((a || b) && c) ? "true" : "false");
        }
    }
    ZELKMachine::shortCircuitMode = -1;
}

TEST_F(Conditions, LeaveOutWhatNoLongerMatters) {
    // Mode -1 leaves the choice to the dialect, while 0 and 1 settle it whatever the dialect is.
    const struct {
        int32_t mode;
        Dialect dialect;
        bool endsEarly;
    } cases[] = {{-1, Dialect::Standard, true},
                 {-1, Dialect::Mossbrook, false},
                 {-1, Dialect::Brinelings, false},
                 {0, Dialect::Standard, false},
                 {1, Dialect::Mossbrook, true}};
    for (const auto& each : cases) {
        ZELKMachine::shortCircuitMode = each.mode;
        theDialect = each.dialect;
        int32_t evaluated = 0;
        event = [&](ZELKMachine&) { ++evaluated; };
        EXPECT_EQ(Evaluate("1 eq 2 and testvalue eq 1 and testvalue eq 1"), "false");
        EXPECT_EQ(Evaluate("1 eq 1 or testvalue eq 1"), "true");
        // Leaving out the AND part must not leave out what follows OR.
        EXPECT_EQ(Evaluate("1 eq 2 and testvalue eq 1 or 1 eq 1"), "true");
        // TESTVALUE occurs 2 + 1 + 1 = 4 times in the three conditions, and none of them can
        // change a result.
        EXPECT_EQ(evaluated, each.endsEarly ? 0 : 4);
    }
    ZELKMachine::shortCircuitMode = -1;
    theDialect = Dialect::Standard;
}
