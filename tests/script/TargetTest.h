#pragma once

#include <initializer_list>
#include <string>

#include "script/machine/RunErrors.h"
#include "tests/agents/PartTest.h"

// Scripts that begin with a target of their own: six images, of which its own ones begin with the second.
class TargetTest : public PartTest {
  protected:
    static void CheckSimple(std::initializer_list<Case> cases) {
        CheckWith("new: simp 2 3 5 \"door\" 5 1 100 ", cases);
    }
    // That is part 0.
    static void CheckCompound(std::initializer_list<Case> cases) {
        CheckWith("new: comp 2 3 5 \"door\" 5 1 100 ", cases);
    }
    static void CheckWith(const std::string& start, std::initializer_list<Case> cases) {
        for (const auto& [source, output] : cases) EXPECT_EQ(RunThrough(start + source), output) << source;
    }
    // The same with an agent that is there already.
    static std::string Ask(const AgentHandle& target, const std::string& source) {
        event = [&target](ZELKMachine& machine) { machine.targ = target; };
        return RunThrough("testevent 0 " + source);
    }
    static void CheckFor(const AgentHandle& target, std::initializer_list<Case> cases) {
        for (const auto& [source, output] : cases) EXPECT_EQ(Ask(target, source), output) << source;
    }
    // What a script leaves in its output for a command that fails.
    template <typename... Arguments>
    static std::string Fail(RunError error, const Arguments&... arguments) {
        return "[" + FormatText(GetRunErrorText(error), arguments...) + "]";
    }
};
