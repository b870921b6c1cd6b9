#include <gmock/gmock.h>

#include "app/input/InputQueue.h"
#include "common/AuthorSettings.h"
#include "display/engine/Lines.h"
#include "tests/agents/AgentTest.h"
#include "world/map/Map.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// Says where it fits, and keeps the lines that are drawn.
class Probe : public Agent {
  public:
    bool TestPosition(Vector2, bool) const override { return fits; }
    void DrawLine(Point from, Point to, const LineStyle& style) override { lines.push_back({from, to, style}); }
    void ResetLines() override { lines.clear(); }
    void MoveFree() override {
        if (fails) throw BasicException("lost its way");
        if (dies) GetAgentManager().KillAgent(GetSelfHandle());
    }

    struct DrawnLine {
        Point from, to;
        LineStyle style;
    };
    std::vector<DrawnLine> lines;
    bool fits = true;
    bool fails = false;
    bool dies = false;
};

class AgentUpdate : public AgentTest {
  protected:
    static Probe& AddProbe(Vector2 position = {100, 100}) {
        auto* const probe = new Probe;
        probe->classifier = Classifier(2, 3, 4);
        probe->position = position;
        probe->unplaced = false;
        GetAgentManager().RegisterAgent(probe->GetSelfHandle());
        return *probe;
    }

    Probe& probe = AddProbe();
};

TEST_F(AgentUpdate, RunsTheTimerAtItsRate) {
    Install(ScriptEvent::Timer, "testnote 1");
    agent.timerRate = 3;
    for (int tick = 0; tick < 7; ++tick) Update(agent);
    EXPECT_EQ(TakeNotes().size(), 2u);
    // A lower rate counts at once.
    agent.timerRate = 1;
    Update(agent);
    Update(agent);
    EXPECT_EQ(TakeNotes().size(), 2u);

    // What comes while another script waits is lost.
    Install(1000, "wait 4 testnote 2");
    Start(agent, 1000);
    for (int tick = 0; tick < 6; ++tick) Update(agent);
    EXPECT_EQ(TakeNotes().front(), 2);
}

TEST_F(AgentUpdate, StopsInsideATickWhenAScriptPausesTheAgent) {
    Install(ScriptEvent::Timer, "testevent 1 testnote 2");
    ScriptTest::event = [](ZELKMachine& machine) { machine.ownr.AsAgent().running = false; };
    agent.timerRate = 1;
    Update(agent);
    Update(agent);
    EXPECT_THAT(TakeNotes(), ElementsAre(1));
}

TEST_F(AgentUpdate, TellsOfANewWindowSizeAsSoonAsTheAgentCanHear) {
    Install(ScriptEvent::WindowResized, "testnote 1");
    Install(1000, "testevent 2 wait 3");
    ScriptTest::event = [](ZELKMachine& machine) { machine.locked = true; };
    Start(agent, 1000);
    agent.windowResizedPending = true;
    Update(agent);
    EXPECT_TRUE(agent.windowResizedPending);
    for (int tick = 0; tick < 6; ++tick) Update(agent);
    EXPECT_FALSE(agent.windowResizedPending);
    EXPECT_THAT(TakeNotes(), ElementsAre(2, 1));
}

TEST_F(AgentUpdate, HandsOnTheInputThatTheAgentAsksFor) {
    theInputQueue.PostKeyDown(65);
    theInputQueue.PostKeyUp(66);
    theInputQueue.PostMouseMove({7, 8});
    theInputQueue.PostMouseButton(RawMouseDown, {1, 2}, RightButton);
    theInputQueue.PostMouseButton(RawMouseUp, {1, 2}, MiddleButton);
    theInputQueue.PostMouseWheel({1, 2}, 120, -240);
    theInputQueue.PostTranslatedChar('a');
    std::vector<std::array<int32_t, 3>> seen;
    ScriptTest::event = [&](ZELKMachine& machine) {
        seen.push_back(
            {machine.GetScript()->GetClassifier().Event(), machine.p1.GetInteger(), machine.p2.GetInteger()});
    };
    for (int32_t event = ScriptEvent::RawKeyDown; event <= ScriptEvent::RawTranslatedChar; ++event)
        Install(event, "testevent 1");
    agent.inputMask = 127;
    Update(agent);
    EXPECT_THAT(seen,
                ElementsAre(std::array{73, 65, 0}, std::array{74, 66, 0}, std::array{75, 7, 8}, std::array{76, 2, 0},
                            std::array{77, 4, 0}, std::array{78, 120, -240}, std::array{79, 97, 0}));
    seen.clear();
    agent.inputMask = RawKeyUp;
    Update(agent);
    EXPECT_EQ(seen.size(), 1u);
    theInputQueue.Clear();
    Update(agent);
    EXPECT_EQ(seen.size(), 1u);
}

TEST_F(AgentUpdate, ReportsAPictureThatDoesNotFitAnyMore) {
    probe.attributes = Agent::SufferCollisions;
    probe.SetWidth(20);
    probe.SetHeight(10);
    probe.fits = false;
    Update(probe);  // the first size is no change
    EXPECT_FALSE(probe.halted);
    probe.SetWidth(30.4f);
    const AgentHandle held = probe.GetSelfHandle();
    testing::internal::CaptureStderr();
    probe.Update();
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("20 wide and 10 high, and is 30 wide and 10 high"));
    EXPECT_TRUE(probe.halted);
    probe.halted = false;
    probe.Update();
    EXPECT_FALSE(probe.halted);
}

TEST_F(AgentUpdate, FreezesAnAgentThatCannotBeUpdated) {
    probe.fails = true;
    testing::internal::CaptureStderr();
    Update(probe);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("Agent::Update\nlost its way"));
    EXPECT_FALSE(probe.running || probe.halted);
}

TEST_F(AgentUpdate, EndsWithTheAgent) {
    probe.requestedEmission = {6, 1, true};
    probe.emissionState = Agent::EmissionState::ChangeRequested;
    probe.dies = true;
    const AgentHandle held = probe.GetSelfHandle();
    const Room& room = *theWorld->GetMap().GetRoom(0);
    Update(probe);
    EXPECT_FALSE(held.IsValid());
    EXPECT_EQ(room.properties[6].value, 0);
}

TEST_F(AgentUpdate, DrawsItsMarks) {
    probe.SetWidth(20);
    probe.SetHeight(10);
    probe.SetBoundingBox(true, 1, 2, 3);
    probe.showsCore = true;
    Update(probe);
    ASSERT_EQ(probe.lines.size(), 6u);
    EXPECT_EQ(probe.lines[0].from, (Point{100, 100}));
    EXPECT_EQ(probe.lines[0].to, (Point{120, 100}));
    EXPECT_EQ(probe.lines[0].style.blue, 3);
    probe.SetBoundingBox(false, 0, 0, 0);
    probe.showsCore = false;
    Update(probe);
    EXPECT_THAT(probe.lines, IsEmpty());
}

TEST_F(AgentUpdate, WearsOutItsWires) {
    Probe& other = AddProbe({500, 100});
    auto input = std::make_unique<InputPort>(probe.GetSelfHandle(), "in", "", Vector2{1, 2}, 1000);
    auto output = std::make_unique<OutputPort>(other.GetSelfHandle(), "out", "", Vector2{3, 4});
    input->ConnectTo(*output);
    input->signalGlow = 200;
    probe.ports.SetInput(2, std::move(input));
    other.ports.SetOutput(0, std::move(output));
    theWorld->GetMap().SetSize(5000, 1000);
    int32_t metaRoom;
    ASSERT_TRUE(theWorld->GetMap().AddMetaRoom(0, 0, 4000, 900, "", metaRoom));
    Install(ScriptEvent::ConnectionBreak, "testnote 1");

    Update(probe);
    ASSERT_EQ(probe.lines.size(), 1u);
    EXPECT_EQ(probe.lines[0].from, (Point{503, 104}));
    EXPECT_EQ(probe.lines[0].to, (Point{101, 102}));
    EXPECT_EQ(probe.lines[0].style.red, 235);
    // Stretched, and then too far away.
    other.MoveTo({750, 100});
    Update(probe);
    EXPECT_EQ(probe.lines[0].style.green, 0);
    EXPECT_THAT(TakeNotes(), IsEmpty());
    other.MoveTo({1000, 100});
    // As far as the present world allows.
    const float usual = std::exchange(theAuthorSettings.myPortLineSnapDistance, 1000.0f);
    Update(probe);
    EXPECT_NE(probe.ports.GetInput(2)->source, nullptr);
    theAuthorSettings.myPortLineSnapDistance = usual;
    Update(probe);
    EXPECT_EQ(probe.ports.GetInput(2)->source, nullptr);
    EXPECT_THAT(other.ports.GetOutput(0)->inputs, IsEmpty());
    theWorld->DeliverMessages();
    EXPECT_THAT(TakeNotes(), ElementsAre(1, 1));
}

}  // namespace
