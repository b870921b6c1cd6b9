/*
 * Checks what one update of an agent does, and what is still done for a frozen one. Scripts leave
 * numbers through testnote and testevent, and the tests compare them after some ticks. A Probe
 * replaces the parts of an agent that move and draw, so that an update can be made to fail, to
 * kill its agent or to show its lines. The Update of the fixture also kills an agent that has
 * halted, so the test that expects a halted one calls the agent's own Update.
 */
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
    // Runs in the middle of Agent::Update. One flag leaves it by an exception, the other kills the
    // very agent that is being updated.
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
    // Fills in the classifier and the place before the agent is registered. The expected ends of
    // lines below are counted from the default place.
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
    // The timer is due at the 3rd and the 6th of these seven ticks.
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
    // At a rate of 1 the timer is due during the wait as well. If those ticks were kept, or could
    // break in, a 1 would stand before the 2.
    for (int tick = 0; tick < 6; ++tick) Update(agent);
    EXPECT_EQ(TakeNotes().front(), 2);
}

TEST_F(AgentUpdate, StopsInsideATickWhenAScriptPausesTheAgent) {
    Install(ScriptEvent::Timer, "testevent 1 testnote 2");
    ScriptTest::event = [](ZELKMachine& machine) { machine.ownr.AsAgent().running = false; };
    agent.timerRate = 1;
    // The first tick notes 1, and then the event clears running, so testnote 2 is not reached. The
    // second tick must not go on with the script either.
    Update(agent);
    Update(agent);
    EXPECT_THAT(TakeNotes(), ElementsAre(1));
}

TEST_F(AgentUpdate, TellsOfANewWindowSizeAsSoonAsTheAgentCanHear) {
    Install(ScriptEvent::WindowResized, "testnote 1");
    Install(1000, "testevent 2 wait 3");
    // The lock keeps other scripts from breaking in while this one waits, so the news of the
    // window has to stay pending.
    ScriptTest::event = [](ZELKMachine& machine) { machine.locked = true; };
    Start(agent, 1000);
    agent.windowResizedPending = true;
    Update(agent);
    EXPECT_TRUE(agent.windowResizedPending);
    // Six ticks outlast the wait of 3. The 1 then comes after the 2: the event was put off and not
    // lost.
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
    // Records the event number and the first two parameters of each script that is started.
    ScriptTest::event = [&](ZELKMachine& machine) {
        seen.push_back(
            {machine.GetScript()->GetClassifier().Event(), machine.p1.GetInteger(), machine.p2.GetInteger()});
    };
    for (int32_t event = ScriptEvent::RawKeyDown; event <= ScriptEvent::RawTranslatedChar; ++event)
        Install(event, "testevent 1");
    // 127 sets seven bits, one for each kind of input posted above.
    agent.inputMask = 127;
    Update(agent);
    // Keys and characters come in p1, while the mouse position and the wheel fill both parameters.
    // A button gives only its number, 2 for the right and 4 for the middle one, and not the place
    // of the click.
    EXPECT_THAT(seen,
                ElementsAre(std::array{73, 65, 0}, std::array{74, 66, 0}, std::array{75, 7, 8}, std::array{76, 2, 0},
                            std::array{77, 4, 0}, std::array{78, 120, -240}, std::array{79, 97, 0}));
    seen.clear();
    // An update reads the queue without emptying it, so all seven inputs are still there and the
    // mask picks out one. After Clear nothing more arrives.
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
    // Calls the agent itself, because the Update of the fixture would kill it as soon as it has
    // halted. The width of 30.4 is reported as 30.
    probe.Update();
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("20 wide and 10 high, and is 30 wide and 10 high"));
    EXPECT_TRUE(probe.halted);
    // The picture still does not fit, but its size is now the known one. Without another change
    // there is nothing to report.
    probe.halted = false;
    probe.Update();
    EXPECT_FALSE(probe.halted);
}

TEST_F(AgentUpdate, FreezesAnAgentThatCannotBeUpdated) {
    probe.fails = true;
    testing::internal::CaptureStderr();
    Update(probe);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("Agent::Update\nlost its way"));
    // It is frozen and not halted, so the fixture leaves it alive and its state can still be
    // looked at.
    EXPECT_FALSE(probe.running || probe.halted);
}

TEST_F(AgentUpdate, EndsWithTheAgent) {
    // An emission is waiting when MoveFree kills the agent. If the rest of the update still ran,
    // the smell would stay in the room after its source had gone.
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
    // The box and the core share one list of lines. The first runs along the box, from x 100 to
    // 100 + 20.
    ASSERT_EQ(probe.lines.size(), 6u);
    EXPECT_EQ(probe.lines[0].from, (Point{100, 100}));
    EXPECT_EQ(probe.lines[0].to, (Point{120, 100}));
    EXPECT_EQ(probe.lines[0].style.blue, 3);
    probe.SetBoundingBox(false, 0, 0, 0);
    probe.showsCore = false;
    // With both marks off, the update has to take away the lines of the tick before.
    Update(probe);
    EXPECT_THAT(probe.lines, IsEmpty());
}

TEST_F(AgentUpdate, WearsOutItsWires) {
    Probe& other = AddProbe({500, 100});
    auto input = std::make_unique<InputPort>(probe.GetSelfHandle(), "in", "", Vector2{1, 2}, 1000);
    auto output = std::make_unique<OutputPort>(other.GetSelfHandle(), "out", "", Vector2{3, 4});
    // The ports are joined while they are still held here. Moving the pointers into the agents
    // does not move the ports themselves, so the connection stays right.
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
    // Each end is the place of the agent plus that of the port: 500 + 3 and 100 + 4 at the output,
    // 100 + 1 and 100 + 2 at the input.
    EXPECT_EQ(probe.lines[0].from, (Point{503, 104}));
    EXPECT_EQ(probe.lines[0].to, (Point{101, 102}));
    EXPECT_EQ(probe.lines[0].style.red, 235);
    // Stretched, and then too long.
    other.MoveTo({750, 100});
    Update(probe);
    // From 101 to 753 the wire is now 652 long. It has no green left, but it holds.
    EXPECT_EQ(probe.lines[0].style.green, 0);
    EXPECT_THAT(TakeNotes(), IsEmpty());
    // Another world allows less.
    const float usual = std::exchange(theAuthorSettings.myPortLineSnapDistance, 640.0f);
    // 652 is more than 640, so this update breaks the wire. The setting is global and is put back
    // at once.
    Update(probe);
    theAuthorSettings.myPortLineSnapDistance = usual;
    EXPECT_EQ(probe.ports.GetInput(2)->source, nullptr);
    EXPECT_THAT(other.ports.GetOutput(0)->inputs, IsEmpty());
    // The break is told by messages, so there is nothing to note before they are delivered. Both
    // agents are of kind 2 3 4 and run the same script, which makes one note for each end.
    theWorld->DeliverMessages();
    EXPECT_THAT(TakeNotes(), ElementsAre(1, 1));
}

// A script has stopped it, and others move what belongs to it.
TEST_F(AgentUpdate, LeavesFrozenAgentsWhereTheyBelong) {
    Map& map = theWorld->GetMap();
    map.Clear();
    map.SetSize(5000, 1000);
    int32_t metaRoom, left, right;
    ASSERT_TRUE(map.AddMetaRoom(0, 0, 4000, 900, "", metaRoom));
    ASSERT_TRUE(map.AddRoom(metaRoom, 0, 1000, 0, 0, 900, 900, left));
    ASSERT_TRUE(map.AddRoom(metaRoom, 1000, 2000, 0, 0, 900, 900, right));
    // Behind a closed door no smell gets from one room to the other, so whatever is found in a
    // room was put there by the probe.
    ASSERT_TRUE(map.SetDoorPermeability(left, right, 0));
    map.SetPropertyRates(0, 6, 1, 0, 1);
    const auto getSmell = [&](int32_t room) { return map.GetRoom(room)->properties[6].value; };

    Probe& carrier = AddProbe({500, 100});
    Probe& follower = AddProbe({500, 100});
    carrier.PickUp(probe.GetSelfHandle());
    follower.attributes = Agent::Floatable;
    follower.SetMovementStatus(Agent::Floating);
    follower.floatTarget = probe.GetSelfHandle();
    // The tie is made by hand in both directions: the follower names its target, and the target
    // lists the follower.
    probe.floatDependents.push_back(follower.GetSelfHandle());
    follower.SetFloatingPlace(probe.position + Vector2{7, 0});
    follower.UpdateFloatingPosition();
    probe.requestedEmission = {6, 1, true};
    probe.emissionState = Agent::EmissionState::ChangeRequested;
    Install(ScriptEvent::Timer, "testnote 1");
    probe.timerRate = 1;
    for (Probe* const frozen : {&probe, &carrier, &follower}) frozen->running = false;

    const int32_t updates = probe.updateCount;
    // At 500 the carrier stands in the left room, at 1500 in the right one. UpdateFrozen of the
    // probe alone has to fetch it to the carrier, take the follower along at a distance of 7, and
    // move the smell from room to room.
    for (const auto& [x, room, other] : {std::tuple(500.0f, left, right), {1500.0f, right, left}}) {
        carrier.MoveTo({x, 100});
        probe.UpdateFrozen();
        EXPECT_EQ(probe.position, carrier.GetCarryPoint(-1, false) - probe.GetPickUpPoint(-1));
        EXPECT_EQ(follower.position, probe.position + (Vector2{7, 0}));
        EXPECT_EQ(getSmell(room), 10);
        EXPECT_EQ(getSmell(other), 0);
    }
    // None of this counts as an update, and the timer has stood still although its rate is 1.
    EXPECT_EQ(probe.updateCount, updates);
    EXPECT_THAT(TakeNotes(), IsEmpty());
}

// They are drawn anew only when something has changed.
TEST_F(AgentUpdate, ShowsTheWiresOfFrozenAgents) {
    theWorld->GetMap().SetSize(5000, 1000);
    int32_t metaRoom;
    ASSERT_TRUE(theWorld->GetMap().AddMetaRoom(0, 0, 4000, 900, "", metaRoom));
    Probe& other = AddProbe({500, 100});
    auto input = std::make_unique<InputPort>(probe.GetSelfHandle(), "in", "", Vector2{1, 2}, 1000);
    auto output = std::make_unique<OutputPort>(other.GetSelfHandle(), "out", "", Vector2{3, 4});
    input->ConnectTo(*output);
    probe.ports.SetInput(0, std::move(input));
    other.ports.SetOutput(0, std::move(output));
    probe.running = false;
    probe.UpdateFrozen();
    ASSERT_EQ(probe.lines.size(), 1u);
    EXPECT_EQ(probe.lines[0].from, (Point{503, 104}));
    // Marks the line that was drawn. Drawing it anew would replace the mark.
    probe.lines[0].style.red = 1;
    probe.UpdateFrozen();
    EXPECT_EQ(probe.lines[0].style.red, 1);
    // Beyond the end of any wire: it snaps when the agent wakes.
    other.MoveTo({1500, 100});
    probe.UpdateFrozen();
    ASSERT_EQ(probe.lines.size(), 1u);
    EXPECT_EQ(probe.lines[0].from, (Point{1503, 104}));
    EXPECT_TRUE(probe.ports.GetInput(0)->source);
    // Losing the connection is a change too, and the old line must go although the agent stays
    // frozen.
    probe.ports.DisconnectAll();
    probe.UpdateFrozen();
    EXPECT_THAT(probe.lines, IsEmpty());
}

// It has the number of the one before, and nothing of its smell.
TEST_F(AgentUpdate, SmellsInARoomThatWasMadeAnew) {
    Map& map = theWorld->GetMap();
    map.Clear();
    map.SetSize(5000, 1000);
    int32_t metaRoom, room, next;
    ASSERT_TRUE(map.AddMetaRoom(0, 0, 4000, 900, "", metaRoom));
    ASSERT_TRUE(map.AddRoom(metaRoom, 0, 1000, 0, 0, 900, 900, room));
    map.SetPropertyRates(0, 6, 1, 0, 1);
    probe.requestedEmission = {6, 1, true};
    probe.emissionState = Agent::EmissionState::ChangeRequested;
    Update(probe);
    // Gives a new room the number of the deleted one, which the last check makes sure of.
    const auto remake = [&] {
        ASSERT_TRUE(map.DeleteRoom(room));
        ASSERT_TRUE(map.AddRoom(metaRoom, 0, 1000, 0, 0, 900, 900, next));
        ASSERT_EQ(next, room);
    };
    remake();
    Update(probe);
    // An agent that went by the number alone would think it smells here already, and the value
    // would stay 0.
    EXPECT_EQ(map.GetRoom(room)->properties[6].value, 10);
    remake();
    // There was no update since the room was remade, so it never got the smell. Taking 10 away
    // from it all the same would leave -10.
    GetAgentManager().KillAgent(probe.GetSelfHandle());
    EXPECT_EQ(map.GetRoom(room)->properties[6].value, 0);
}

// Nothing would ever end its fall there.
TEST_F(AgentUpdate, StopsWhatBeginsToFloat) {
    agent.velocity = {3, 4};
    agent.unplaced = true;
    agent.SetAttributes(Agent::Floatable);
    EXPECT_EQ(agent.velocity, (Vector2{3, 4})) << "it was never placed: the speed is meant";
    // Taken away first, so that the next call makes it floatable anew, this time as an agent that
    // has been placed.
    agent.SetAttributes(0);
    agent.unplaced = false;
    agent.SetAttributes(Agent::Floatable);
    EXPECT_EQ(agent.velocity, Vector2());
}

}  // namespace
