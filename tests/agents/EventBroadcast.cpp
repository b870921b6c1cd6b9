/*
 * Tests how an event reaches the scripts of many agents, at once through BroadcastEvent or with
 * the next tick through the queue. Scripts leave a number in the notes, and testevent also calls
 * the fixture's event function, which lets a test kill, add or queue something in the middle of a
 * broadcast.
 */
#include <gmock/gmock.h>

#include "agents/ScriptEvents.h"
#include "tests/world/WorldTest.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

class EventBroadcast : public WorldTest {
  protected:
    AgentManager& manager = GetAgentManager();
};

constexpr int32_t loaded = ScriptEvent::WorldLoaded;
constexpr int32_t resized = ScriptEvent::WindowResized;

}  // namespace

TEST_F(EventBroadcast, RunsTheClosestScriptOfEachAgentOnce) {
    InstallScript({2, 0, 0, loaded}, "testnote 20");
    InstallScript({2, 3, 0, loaded}, "testnote 23");
    // A 0 in a script's classifier fits whatever the agent has there. The agent 2 3 4 fits both
    // scripts and runs just the closer one, 2 4 4 falls back on the general one, and 3 3 4 has
    // none.
    for (const Classifier& kind : {Classifier(2, 4, 4), Classifier(2, 3, 4), Classifier(3, 3, 4)}) AddAgent(kind);
    manager.BroadcastEvent(loaded);
    EXPECT_THAT(notes, ElementsAre(23, 20));
}

TEST_F(EventBroadcast, LeavesOutAgentsThatArePausedOrGone) {
    for (const int32_t number : {loaded, resized}) InstallScript({2, 0, 0, number}, "testnote 1");
    Agent& paused = AddAgent({2, 1, 1});
    paused.running = false;
    Agent& halted = AddAgent({2, 1, 1});
    halted.halted = true;
    const AgentHandle haltedHandle = halted.GetSelfHandle();
    manager.BroadcastEvent(loaded);
    EXPECT_THAT(notes, IsEmpty());
    EXPECT_FALSE(paused.windowResizedPending);
    // The broadcast also clears away agents that were halted.
    EXPECT_FALSE(haltedHandle.IsValid());
    // Only the size of the window is worth waiting for.
    manager.BroadcastEvent(resized);
    EXPECT_TRUE(paused.windowResizedPending);
    paused.running = true;
    // The event that was kept and the new one make a single run, hence one note.
    manager.BroadcastEvent(resized);
    EXPECT_FALSE(paused.windowResizedPending);
    EXPECT_THAT(notes, ElementsAre(1));
}

// The script of the first one kills the second one, and makes a third.
TEST_F(EventBroadcast, LastsWhileAgentsComeAndGo) {
    InstallScript({2, 0, 0, loaded}, "testevent 1");
    AddAgent({2, 1, 1});
    const AgentHandle second = AddAgent({2, 1, 1}).GetSelfHandle();
    event = [&](ZELKMachine&) {
        manager.KillAgent(second);
        AddAgent({2, 1, 1});
    };
    manager.BroadcastEvent(loaded);
    EXPECT_THAT(notes, ElementsAre(1));
    // Two at first, less the one killed, plus the new one, which did not hear the broadcast it was
    // born in.
    EXPECT_EQ(manager.CountByClassifier({2, 1, 1}), 2);
}

TEST_F(EventBroadcast, ComesWithTheNextTickWhenQueued) {
    InstallScript({2, 0, 0, loaded}, "testevent _p1_");
    InstallScript({3, 0, 0, loaded}, "testnote _p2_");
    for (const int32_t family : {2, 3}) AddAgent({family, 1, 1});
    // What scripts queue meanwhile waits for the tick after it.
    event = [&](ZELKMachine&) { manager.QueueBroadcast(loaded, ZELKVar(), ZELKVar(8), ZELKVar(9)); };
    manager.QueueBroadcast(loaded, ZELKVar(), ZELKVar(5), ZELKVar(7));
    EXPECT_THAT(notes, IsEmpty());
    // Family 2 notes the first parameter and family 3 the second, so one broadcast gives 5 and 7.
    // The one queued meanwhile brings 8 and 9 with the second call.
    manager.DeliverQueuedBroadcasts();
    EXPECT_THAT(notes, ElementsAre(5, 7));
    manager.DeliverQueuedBroadcasts();
    EXPECT_THAT(notes, ElementsAre(5, 7, 8, 9));
}

TEST_F(EventBroadcast, EndsWhenSeveralAgentsSetItOffAgainEachTime) {
    InstallScript({2, 0, 0, loaded}, "testevent 1");
    for (int32_t i = 0; i < 5; ++i) AddAgent({2, 1, 1});
    // Five agents turn one broadcast into 5, then 25, then 125, so twenty ticks would be out of
    // reach unless the queue had a limit.
    event = [&](ZELKMachine&) { manager.QueueBroadcast(loaded, {}, {}, {}); };
    testing::internal::CaptureStderr();
    manager.QueueBroadcast(loaded, {}, {}, {});
    for (int32_t tick = 0; tick < 20; ++tick) manager.DeliverQueuedBroadcasts();
    const std::string reports = testing::internal::GetCapturedStderr();
    EXPECT_THAT(reports, HasSubstr("Too many events are waiting, and are forgotten: scripts for event 128 "));
    // First and last place are the same, so it was reported once and not with every event dropped.
    EXPECT_EQ(reports.find("Too many"), reports.rfind("Too many"));
    // From now on as before.
    notes.clear();
    event = [](ZELKMachine&) {};
    manager.QueueBroadcast(loaded, {}, {}, {});
    manager.DeliverQueuedBroadcasts();
    // Exactly one run for each agent, so nothing of the flood is left in the queue.
    EXPECT_EQ(notes.size(), 5u);
}

TEST_F(EventBroadcast, NeedsNoWorld) {
    theWorld.reset();
    // The manager must find no agents here rather than fail.
    manager.BroadcastEvent(loaded);
}
