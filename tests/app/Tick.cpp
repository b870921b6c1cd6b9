/*
 * Runs whole ticks through App::RunTick and checks what happened in them and in what order. The
 * test agents and the test module append a line to one shared list when the engine calls them, and
 * Tick returns that list and leaves it empty, so an expectation sees a single tick. A test shapes
 * an agent's turn by storing a closure in duringUpdate.
 */
#include <gmock/gmock.h>

#include <stdexcept>

#include "agents/manager/AgentProfiler.h"
#include "agents/ScriptEvents.h"
#include "app/App.h"
#include "common/GameClock.h"
#include "network/ModuleInterface.h"
#include "tests/world/WorldTest.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

std::vector<std::string> events;

class WatchedAgent : public Agent {
  public:
    explicit WatchedAgent(std::string name) : name(std::move(name)) {}

    // The name is recorded before the closure runs, so an agent that throws in its turn is still
    // in the list.
    void Update() override {
        events.push_back(name);
        duringUpdate();
    }
    void HandleHit(const Message&) override {
        events.push_back(name + " is hit");
        if (isTouchy) throw std::out_of_range("hurts");
    }

    // Starts as a closure that does nothing, because calling an empty std::function throws
    // std::bad_function_call.
    std::function<void()> duringUpdate = [] {};
    bool isTouchy = false;

  private:
    std::string name;
};

class WatchedModule : public ModuleInterface {
  public:
    std::string GetName() const override { return "watched"; }
    int32_t GetVersion() const override { return 1; }
    void Init(ZELKDescription&) override {}
    void Shutdown() override {}
    void Update(uint32_t tick) override { events.push_back("module " + std::to_string(tick)); }
    void WorldLoaded() override {}
    void WorldDestroyed() override {}
    void AgentTwinned(const AgentHandle&, const AgentHandle&) override {}
    bool HasState() const override { return false; }
    bool Write(QuillarksArchive&) const override { return true; }
    bool Read(QuillarksArchive&) override { return true; }
};

class TickTest : public WorldTest {
  protected:
    TickTest() { events.clear(); }

    static WatchedAgent& Add(const std::string& name) {
        auto* const agent = new WatchedAgent(name);
        GetAgentManager().RegisterAgent(AgentHandle(agent));
        return *agent;
    }
    std::vector<std::string> Tick() {
        app.RunTick();
        return std::exchange(events, {});
    }

    App app;
};

}  // namespace

TEST_F(TickTest, DeliversWhatAgentsSendInTheSameTick) {
    WatchedModule module;
    theModules.push_back(&module);
    WatchedAgent& ball = Add("ball");
    WatchedAgent& bat = Add("bat");
    bat.duringUpdate = [&] { theWorld->WriteMessage(bat.GetSelfHandle(), ball.GetSelfHandle(), 3); };
    // Modules come first, then agents from the newest to the oldest, then messages: bat was added
    // last but runs before ball, and its message arrives after ball's own update.
    EXPECT_THAT(Tick(), ElementsAre("module 1", "bat", "ball", "ball is hit"));
    EXPECT_THAT(Tick(), ElementsAre("module 2", "bat", "ball", "ball is hit"));
    // The module lives on the stack, so the global list must drop its address before the test
    // returns.
    theModules.clear();
}

TEST_F(TickTest, UpdatesWhoIsThereAndAwake) {
    WatchedAgent& old = Add("old");
    WatchedAgent& victim = Add("victim");
    WatchedAgent& sleeper = Add("sleeper");
    WatchedAgent& mother = Add("mother");
    sleeper.running = false;
    mother.duringUpdate = [&] {
        Add("child");
        GetAgentManager().KillAgent(victim.GetSelfHandle());
        mother.duringUpdate = [] {};
    };
    // An agent that its own script ends.
    old.duringUpdate = [&] { old.halted = true; };
    // mother, the newest, runs first. child joins too late for this tick, victim is killed before
    // its turn and sleeper is not running. old halts itself in its turn and is missing from the
    // next tick.
    EXPECT_THAT(Tick(), ElementsAre("mother", "old"));
    EXPECT_THAT(Tick(), ElementsAre("child", "mother"));
}

TEST_F(TickTest, GoesOnWhenAnAgentFails) {
    WatchedAgent& old = Add("old");
    WatchedAgent& broken = Add("broken");
    broken.duringUpdate = [&] {
        for (WatchedAgent* const agent : {&broken, &old})
            theWorld->WriteMessage(old.GetSelfHandle(), agent->GetSelfHandle(), MessageNumber::Hit);
        throw std::out_of_range("has lost something");
    };
    testing::internal::CaptureStderr();
    // broken sends a hit to itself and to old before it throws. The one to old still arrives, the
    // one to broken does not.
    EXPECT_THAT(Tick(), ElementsAre("broken", "old", "old is hit"));
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("has lost something"));
    EXPECT_THAT(Tick(), ElementsAre("old"));
    old.isTouchy = true;
    for (int i = 0; i < 2; ++i) theWorld->WriteMessage({}, old.GetSelfHandle(), MessageNumber::Hit);
    EXPECT_THAT(Tick(), ElementsAre("old", "old is hit", "old is hit"));
    // A failure while handling a message does not stop an agent, unlike one in its update.
    EXPECT_THAT(Tick(), ElementsAre("old"));
}

TEST_F(TickTest, StopsTheClockOfAPausedWorldOnly) {
    Add("agent");
    theWorld->worldTick = 7;
    EXPECT_EQ(theClock.myLastTickInterval, -1);
    Tick();
    EXPECT_EQ(theWorld->worldTick, 8u);
    EXPECT_EQ(theClock.myWorldTime, 50u);
    theWorld->paused = true;
    // In a paused world agents are still updated and myTickCount goes on to 2.
    EXPECT_THAT(Tick(), ElementsAre("agent"));
    EXPECT_EQ(theWorld->worldTick, 8u);
    EXPECT_EQ(theClock.myWorldTime, 50u);
    EXPECT_EQ(theClock.myTickCount, 2u);
    theWorld->paused = false;
    // From 0xFFFFFFFE the counter goes straight to 0, so 0xFFFFFFFF is passed over.
    theWorld->worldTick = 0xFFFFFFFE;
    Tick();
    EXPECT_EQ(theWorld->worldTick, 0u);
}

TEST_F(TickTest, MeasuresPaceAndAgents) {
    EXPECT_FLOAT_EQ(theClock.GetPace(), 0.9f);
    WatchedAgent& agent = Add("agent");
    Tick();
    EXPECT_EQ(agent.profileCount, 0);
    theAgentProfiler = {.isOn = true};
    theClock.myTickDurations.fill(100);
    theClock.myWorldTickInterval = 25;
    Tick();
    EXPECT_EQ(agent.profileCount, 1);
    EXPECT_GT(agent.profileTime, 0u);
    EXPECT_EQ(theAgentProfiler.tickCount, 1);
    // The durations are 100 and the interval is 25, so this tick adds a pace of 100 / 25 = 4.
    EXPECT_DOUBLE_EQ(theAgentProfiler.paceSum, 4);
    theAgentProfiler = {};
}

TEST_F(TickTest, DoesNothingWithoutAWorldToGoOnWith) {
    Add("agent");
    app.myFatalLoadFailure = true;
    EXPECT_THAT(Tick(), ElementsAre());
    EXPECT_EQ(theClock.myTickCount, 0u);
}
