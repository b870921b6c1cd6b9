#pragma once

#include <initializer_list>
#include <string>

#include "tests/agents/KindTest.h"

// Scripts that begin with a target of their own: six images, of which its own ones begin with the second.
class TargetTest : public KindTest {
  protected:
    static void CheckSimple(std::initializer_list<Case> cases) {
        CheckWith("new: simp 2 3 5 \"door\" 5 1 100 ", cases);
    }
    // That is part 0.
    static void CheckCompound(std::initializer_list<Case> cases) {
        CheckWith("new: comp 2 3 5 \"door\" 5 1 100 ", cases);
    }
    // The same with an agent that is there already.
    static void CheckFor(const AgentHandle& target, std::initializer_list<Case> cases) {
        for (const auto& [source, output] : cases) EXPECT_EQ(Ask(target, source), output) << source;
    }
};
