#include "agents/ScriptEvents.h"
#include "tests/world/WorldTest.h"

namespace {

class EventBroadcast : public WorldTest {
  protected:
    static int32_t GetRuns(const Agent& agent) { return agent.variables[1].GetInteger(); }
    AgentManager& manager = GetAgentManager();
};

constexpr int32_t event = ScriptEvent::WorldLoaded;
constexpr char countRuns[] = "addv ov01 1";

}  // namespace

TEST_F(EventBroadcast, RunsTheScriptOfEachAgentOnce) {
    InstallScript({2, 0, 0, event}, countRuns);
    InstallScript({2, 3, 0, event}, "addv ov01 10");
    Agent& ofBoth = AddAgent({2, 3, 4});
    Agent& ofFamily = AddAgent({2, 4, 4});
    Agent& without = AddAgent({3, 3, 4});
    manager.BroadcastEvent(event);
    EXPECT_EQ(GetRuns(ofBoth), 10);
    EXPECT_EQ(GetRuns(ofFamily), 1);
    EXPECT_EQ(GetRuns(without), 0);
}

TEST_F(EventBroadcast, LeavesOutAgentsThatArePausedOrGone) {
    InstallScript({2, 0, 0, event}, countRuns);
    InstallScript({2, 0, 0, ScriptEvent::WindowResized}, countRuns);
    Agent& paused = AddAgent({2, 1, 1});
    paused.running = false;
    Agent& halted = AddAgent({2, 1, 1});
    halted.halted = true;
    const AgentHandle haltedHandle = halted.GetSelfHandle();
    manager.BroadcastEvent(event);
    EXPECT_EQ(GetRuns(paused), 0);
    EXPECT_FALSE(paused.windowResizedPending);
    EXPECT_FALSE(haltedHandle.IsValid());
    // Only the size of the window is worth waiting for.
    manager.BroadcastEvent(ScriptEvent::WindowResized);
    EXPECT_TRUE(paused.windowResizedPending);
    paused.running = true;
    manager.BroadcastEvent(ScriptEvent::WindowResized);
    EXPECT_FALSE(paused.windowResizedPending);
    EXPECT_EQ(GetRuns(paused), 1);
}

TEST_F(EventBroadcast, ComesWithTheNextTickWhenQueued) {
    InstallScript({2, 0, 0, event}, "inst addv ov01 _p1_ setv ov02 _p2_");
    Agent& agent = AddAgent({2, 1, 1});
    manager.QueueBroadcast(event, ZELKVar(), ZELKVar(5), ZELKVar(7));
    EXPECT_EQ(GetRuns(agent), 0);
    manager.DeliverQueuedBroadcasts();
    manager.DeliverQueuedBroadcasts();
    EXPECT_EQ(GetRuns(agent), 5);
    EXPECT_EQ(agent.variables[2].GetInteger(), 7);
}

TEST_F(EventBroadcast, NeedsNoWorld) {
    theWorld.reset();
    manager.BroadcastEvent(event);
}
