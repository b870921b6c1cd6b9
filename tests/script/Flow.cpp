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
        for (; !machine.IsStopped(); ++updates) machine.UpdateVM(100);
        return updates;
    }
};

}  // namespace

TEST_F(Flow, RunsTheFirstBlockWhoseConditionHolds) {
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
    Check({
        {"gsub twice outs \"b\" gsub twice stop subr twice reps 2 outs \"a\" repe retn", "aabaa"},
        {"gsub one outs \"3\" stop subr one outs \"1\" gsub two retn subr two outs \"2\" retn", "123"},
        {"goto there outs \"a\" subr there outs \"b\"", "b"},
        // Nobody runs into a subroutine.
        {"outs \"a\" subr here outs \"b\"", "a"},
        {"retn outs \"a\"", "[A loop or a subroutine ends here that has not begun]a"},
    });
}

TEST_F(Flow, WaitsForUpdates) {
    for (const auto& [ticks, updates] : {std::pair("1", 2), {"0", 2}, {"-3", 2}, {"5", 6}, {"2.5", 3}})
        EXPECT_EQ(CountUpdates("inst wait " + std::string(ticks)), updates) << ticks;
    EXPECT_EQ(CountUpdates("reps 3 wait 2 repe"), 7);
    EXPECT_EQ(RunThrough("wait 3 outs \"a\"").substr(0, 20), "[This command waits,");
}
