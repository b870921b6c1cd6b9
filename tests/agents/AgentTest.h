#pragma once

#include "agents/ScriptEvents.h"
#include "common/GameClock.h"
#include "tests/script/ScriptTest.h"
#include "tests/world/WorldTest.h"

// One agent of kind 2 3 4 in a small world. Its scripts may also use the words of ScriptTest.
class AgentTest : public WorldTest {
  protected:
    AgentTest() { ScriptTest::AddTestWords(); }
    ~AgentTest() override { ScriptTest::Forget(); }

    // For the kind of the agent, or for another one.
    static void Install(int32_t event, const std::string& source, Classifier kind = {2, 3, 4}) {
        kind.SetEvent(event);
        InstallScript(kind, source);
    }
    static ScriptResult Start(Agent& started, int32_t event) {
        return started.ExecuteScriptForEvent(event, ZELKVar(AgentHandle()), ZELKVar(), ZELKVar());
    }
    // As the program does it every tick.
    static void Update(Agent& updated) {
        const AgentHandle held = updated.GetSelfHandle();
        ++theClock.myTickCount;
        if (updated.running && !updated.halted) updated.Update();
        if (updated.halted) GetAgentManager().KillAgent(held);
    }
    // What the scripts have noted since the last question.
    static std::vector<int32_t> TakeNotes() { return std::exchange(ScriptTest::notes, {}); }

    Agent& agent = AddAgent({2, 3, 4});
    const AgentHandle handle = agent.GetSelfHandle();
};
