/*
 * Plays the tool that holds one agent's script before its steps. While the machine is paused it
 * keeps calling servePause, which passes on to the test's own serve function; that function may
 * release the script, end it or kill its agent.
 */
#include <gmock/gmock.h>

#include <functional>

#include "tests/agents/AgentTest.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// The program around the machine, while it waits: a tool lets the script go on.
class Debugger : public AgentTest {
  protected:
    // The hook looks up serve at each call, so a test can exchange it at any time.
    Debugger() {
        ZELKMachine::servePause = [] { serve(); };
        ZELKMachine::tackAgent = handle;
        Install(1000, "testnote 1 testnote 2 testnote 3");
    }
    // These are static members of the machine; left set, they would hold scripts in later tests
    // and call functions whose locals are gone.
    ~Debugger() override {
        ZELKMachine::servePause = nullptr;
        ZELKMachine::tackAgent.Clear();
        ZELKMachine::tackPaused = false;
    }

    static inline std::function<void()> serve;
};

}  // namespace

TEST_F(Debugger, HoldsOneAgentBeforeEachStep) {
    std::vector<size_t> noted;
    serve = [&] {
        noted.push_back(ScriptTest::notes.size());
        // Every second call releases the script, so each held step is noted twice: 0, 0 before the
        // first and 1, 1 before the second. The fourth call also stops following the agent, and
        // the third step runs unheld.
        if (noted.size() % 2 == 0) ZELKMachine::tackPaused = false;
        if (noted.size() == 4) ZELKMachine::tackAgent.Clear();
    };
    // Another agent is not held, so serve is never called for it.
    Start(AddAgent({2, 3, 4}), 1000);
    EXPECT_THAT(noted, IsEmpty());
    EXPECT_THAT(TakeNotes(), ElementsAre(1));

    Start(agent, 1000);
    Update(agent);
    EXPECT_THAT(noted, ElementsAre(0, 0, 1, 1));
    EXPECT_THAT(TakeNotes(), ElementsAre(1, 2, 3));
}

TEST_F(Debugger, MayEndTheScriptThatItHolds) {
    Install(1001, "testnote 7 wait 1");
    // Killing the agent comes last, since the other actions still need it.
    const std::function<void()> actions[] = {
        [&] { agent.StopAllScripts(); },
        [&] {
            // The new script belongs to the same agent; if that were still followed, it would be
            // held in turn and serve would start it yet again.
            ZELKMachine::tackAgent.Clear();
            Start(agent, 1001);
        },
        [&] { GetAgentManager().KillAgent(agent.GetSelfHandle()); },
    };
    for (const auto& action : actions) {
        // Nobody lets it go on after that.
        serve = action;
        ZELKMachine::tackAgent = handle;
        Start(agent, 1000);
        EXPECT_FALSE(ZELKMachine::tackPaused);
        // The script was held before its first step, so note 1 must not appear; the 7 of the
        // script started in its place may.
        EXPECT_THAT(TakeNotes(), testing::Not(testing::Contains(1)));
    }
    EXPECT_FALSE(handle.IsValid());
}
