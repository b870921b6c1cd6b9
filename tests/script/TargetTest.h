#pragma once

#include "script/machine/RunErrors.h"
#include "tests/agents/KindTest.h"

// Scripts about an agent that is TARG when they begin.
class TargetTest : public KindTest {
  protected:
    using ScriptTest::Check;
    static std::string Ask(const AgentHandle& target, const std::string& source) {
        event = [&target](ZELKMachine& machine) { machine.targ = target; };
        return RunThrough("testevent 0 " + source);
    }
    static void Check(const AgentHandle& target, std::initializer_list<Case> cases) {
        for (const auto& [source, output] : cases) EXPECT_EQ(Ask(target, source), output) << source;
    }
    // How RunThrough shows the error.
    template <typename... Arguments>
    static std::string Fail(RunError error, const Arguments&... arguments) {
        return "[" + FormatText(GetRunErrorText(error), arguments...) + "]";
    }
};
