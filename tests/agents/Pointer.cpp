/*
 * Tests the agent that stands for the mouse: how it clicks, carries, throws, draws wires between
 * ports and survives copying and saving. Most tests go through Tick, which feeds the input queue,
 * updates the pointer, delivers the messages and returns what the scripts have noted, so that an
 * expectation lists script events in their order. A second fixture shows the world at twice its
 * size while the hand keeps its own, to check that positions are converted between the two scales.
 */
#include <gmock/gmock.h>

#include "agents/kinds/CompoundAgent.h"
#include "agents/kinds/PointerAgent.h"
#include "agents/kinds/Vehicle.h"
#include "agents/parts/UIButton.h"
#include "app/input/InputQueue.h"
#include "common/Numbers.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/DisplayEngine.h"
#include "display/entity/EntityImage.h"
#include "display/scene/DrawableObject.h"
#include "display/scene/DrawIndex.h"
#include "tests/agents/KindTest.h"
#include "world/map/Map.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Pointer : public KindTest {
  protected:
    // Scripts for 2 1 1 note the number of their own event, while those for the box's classifier
    // note 1 and 2. A click on the box can thus be told from one beside it.
    Pointer() {
        pointer = MakePointer();
        box = GetAgentManager().CreateSimpleAgent({2, 3, 5}, look);
        box.AsAgent().MoveTo({100, 100});
        box.AsAgent().attributes = Agent::Mouseable | Agent::Activateable;
        for (int32_t event = ScriptEvent::PointerActivate1; event <= ScriptEvent::PointerActionDispatch; ++event)
            Install(event, "testnote " + std::to_string(event), {2, 1, 1});
        Install(ScriptEvent::PointerActivate1, "testnote 1", {2, 3, 5});
        Install(ScriptEvent::Activate1, "testnote 2", {2, 3, 5});
    }
    // The input queue is global, so the next test would otherwise start with this one's mouse
    // position and presses.
    ~Pointer() override {
        theInputQueue.PostMouseMove({});
        theInputQueue.Clear();
        theInputQueue.Clear();
        theInputQueue.Clear();
    }

    // A tick with the mouse there, and what the scripts have noted.
    std::vector<int32_t> Tick(Point mouse, std::vector<MouseButton> presses = {}) {
        theInputQueue.PostMouseMove(mouse);
        for (const MouseButton button : presses) theInputQueue.PostMouseButton(RawMouseDown, mouse, button);
        Update(pointer.AsAgent());
        theWorld->DeliverMessages();
        // Only after the update has read the input; if it stayed, the next tick would meet the
        // same presses again.
        theInputQueue.Clear();
        return TakeNotes();
    }
    PointerAgent& Hand() const { return pointer.AsPointerAgent<PointerAgent>(); }

    AgentHandle pointer;
    AgentHandle box;
};

}  // namespace

TEST_F(Pointer, ClicksCarriesAndThrows) {
    EXPECT_EQ(GetAgentManager().GetPointer(), pointer);
    EXPECT_THAT(Tick({300, 300}, {LeftButton}), ElementsAre(ScriptEvent::PointerClickedBackground));
    // With the hotspot (2, 3) the fingertip is at (104, 103), inside the box, which is 11 x 4 at
    // (100, 100). The pointer's script notes its 1 before the box notes its 2.
    EXPECT_THAT(Tick({102, 100}, {LeftButton}), ElementsAre(1, 2));
    EXPECT_EQ(Hand().position, (Vector2{102, 100}));
    Tick({102, 100}, {RightButton});
    EXPECT_EQ(Hand().carried, box);
    Tick({132, 130});
    Tick({162, 160});
    // The mean of the last three moves, 0, 30 and 30: the hand stood still in the tick that picked
    // the box up.
    EXPECT_EQ(Hand().GetThrowVelocity(), (Vector2{20, 20}));
    // While carried, the box leaves its own plane 100 for one just below the largest int32_t.
    EXPECT_EQ(box.Get()->GetPlane(0), 0x7FFFFFFF - 100);
    // In the other mode the buttons change their places.
    Hand().buttonMode = PointerAgent::RightActivates | PointerAgent::LeftPicksUp;
    Tick({162, 160}, {LeftButton});
    EXPECT_FALSE(Hand().carried.IsValid());
    Hand().handlesClicks = false;
    // In this mode the right button activates, so here it would note a click on the background if
    // the pointer still handled clicks.
    EXPECT_THAT(Tick({300, 300}, {RightButton}), IsEmpty());
}

TEST_F(Pointer, ThrowsWhatTurnsButNothingIntoACabin) {
    const AgentHandle made = GetAgentManager().CreateVehicle({2, 3, 6}, look);
    auto& lift = made.AsVehicle<Vehicle>();
    lift.cabin = {0, 0, 100, 100};
    lift.attributes = Agent::GreedyCabin;
    for (const uint32_t turning : {0u, uint32_t(Agent::Rotatable), uint32_t(Agent::Presence)}) {
        box.Get()->attributes = Agent::Mouseable | Agent::SufferCollisions | turning;
        for (const bool hitsLift : {false, true}) {
            // At (100, 100) the cabin reaches from 100 to 200 both ways and encloses the drop at
            // (150, 150). At x = 500 it is far off, and the box is simply thrown.
            lift.MoveTo(hitsLift ? Vector2{100, 100} : Vector2{500, 100});
            Hand().MoveTo({150, 150});
            Hand().PickUp(box);
            Hand().velocity = {6, -3};
            ASSERT_TRUE(box.Get()->RequestDrop(pointer, ZELKVar(), ZELKVar(), false));
            EXPECT_EQ(box.Get()->GetCarrier() == made, hitsLift);
            Update(box.AsAgent());
            // A box caught by the cabin comes to rest; a thrown one takes over the velocity of the
            // hand.
            const Vector2 expected = hitsLift ? Vector2{} : Vector2{6, -3};
            EXPECT_NEAR(box.Get()->velocity.x, expected.x, 0.001f) << turning << hitsLift;
            EXPECT_NEAR(box.Get()->velocity.y, expected.y, 0.001f) << turning << hitsLift;
        }
        // The second round leaves the box in the cabin, and the next attributes need it free
        // again.
        lift.Drop(box);
    }
}

TEST_F(Pointer, IsNoneOfItsCopies) {
    const uint32_t id = pointer.Get()->uniqueId;
    // The pointer outlives the kill and still has type 4. Its copy stays in ov00, is saved with it
    // and has the same type, but it can be killed, which the NULL further down shows.
    EXPECT_EQ(Ask(pointer, "seta ov00 twin targ 0 kill targ outv type targ"), "4");
    ASSERT_TRUE(theWorld->Save());
    ASSERT_TRUE(Load()) << loadError;
    const AgentHandle loaded = GetAgentManager().GetPointer();
    // Two agents of the pointer's type were saved; the original has to become the pointer again,
    // not the copy.
    EXPECT_EQ(loaded.AsAgent().uniqueId, id);
    EXPECT_EQ(Ask(loaded, "targ ov00 outv type targ kill targ outm targ"), "4NULL");
}

TEST_F(Pointer, DrawsWiresFromPortToPort) {
    const AgentHandle lamp = GetAgentManager().CreateSimpleAgent({2, 3, 8}, look);
    lamp.AsAgent().MoveTo({300, 100});
    lamp.AsAgent().ports.SetInput(0, std::make_unique<InputPort>(lamp, "in", "", Vector2{4, 4}, 1000));
    box.AsAgent().ports.SetOutput(0, std::make_unique<OutputPort>(box, "out", "", Vector2{4, 4}));
    const InputPort& input = *lamp.Get()->ports.GetInput(0);
    // Adding the hotspot (2, 3) puts the fingertip one pixel above the port of each agent.
    const Point atBox = {102, 100}, atLamp = {302, 100};

    EXPECT_THAT(Tick(atBox, {LeftButton}), ElementsAre(ScriptEvent::PointerPortSelect));
    // A click where there is no port is an error but keeps the wire in the hand, so the next click
    // can still connect it.
    EXPECT_THAT(Tick({200, 300}, {LeftButton}), ElementsAre(ScriptEvent::PointerPortError));
    EXPECT_THAT(Tick(atLamp, {LeftButton}), ElementsAre(ScriptEvent::PointerPortConnect));
    EXPECT_EQ(input.source, box.Get()->ports.GetOutput(0));
    // A click on a connected input takes the wire off and back into the hand, still tied to its
    // output.
    EXPECT_THAT(Tick(atLamp, {LeftButton}),
                ElementsAre(ScriptEvent::PointerPortDisconnect, ScriptEvent::PointerPortSelect));
    EXPECT_FALSE(input.source);
    // The port is at x = 104: a hand 800 away from it keeps the wire, one 808 away loses it.
    EXPECT_THAT(Tick({904, 104}), IsEmpty());
    EXPECT_THAT(Tick({912, 104}), ElementsAre(ScriptEvent::PointerPortCancel));
    // The port goes while its wire is in the hand.
    Tick(atBox, {LeftButton});
    box.Get()->ports.SetOutput(0, nullptr);
    EXPECT_THAT(Tick(atBox), ElementsAre(ScriptEvent::PointerPortCancel));
}

TEST_F(Pointer, ComesBackWithItsFields) {
    Hand().buttonMode = 2;
    Hand().handlesClicks = false;
    const AgentHandle copy = Copy(Hand());
    ASSERT_TRUE(copy.IsPointerAgent());
    const auto& read = copy.AsPointerAgent<PointerAgent>();
    EXPECT_EQ(read.buttonMode, 2);
    EXPECT_FALSE(read.handlesClicks);
    EXPECT_EQ(read.hotspot, (Vector2{2, 3}));
    GetAgentManager().KillAgent(copy);
}

namespace {

// The world is seen at twice its size, the hand and what floats on the screen are not.
class ZoomedPointer : public Pointer {
  protected:
    class Engine : public DisplayEngine {
      public:
        Engine() {
            layout.Fit({.size = {400, 300}, .pixels = {400, 300}, .fixedSize = {}});
            SetZoom(2);
        }
    };
    ZoomedPointer() {
        SetDisplayEngine(std::make_unique<Engine>());
        // With the camera at the origin, world and view differ only in scale. The wide hotspot
        // makes a wrong scale show: its 20 pixels are 10 of the world.
        GetMainCamera().MoveTo({});
        Hand().hotspot = {20, 3};
    }
    // The engine is global and must not outlast the fixture.
    ~ZoomedPointer() override { SetDisplayEngine(nullptr); }

    // So that the hand touches this point of it.
    void PutUnderHand(Agent& floating, Vector2 point) const {
        // What floats is placed in screen coordinates, so the hand's place in the world is
        // converted first. The hotspot is added as it is, because the hand is not zoomed.
        floating.SetAttributes(floating.attributes | Agent::Floatable);
        floating.MoveRelative(GetMainCamera().ViewToInterface(Hand().position) + Hand().hotspot - point -
                              floating.position);
    }
    std::vector<Rect> FindLines() const {
        std::vector<DrawIndex::Entry> found;
        // Brings the index up to date first, so that it has the wire as the last tick left it.
        DrawIndex::Get().Update();
        DrawIndex::Get().Find({0, 0, 1000, 1000}, found);
        std::vector<Rect> lines;
        for (const DrawIndex::Entry& entry : found)
            if (entry.object->IsLine()) lines.push_back(entry.object->bound);
        return lines;
    }
};

}  // namespace

TEST_F(ZoomedPointer, HitsWhatIsSeenUnderItsFingertip) {
    ASSERT_NE(GetDisplayEngine().GetZoom(), GetDisplayEngine().GetInterfaceScale());
    Tick({80, 70});
    // The fingertip is at (80 + 20 / 2, 70 + 3 / 2) = (90, 71.5), just inside a box that begins at
    // x = 89.
    box.AsAgent().MoveTo({89, 71});
    EXPECT_EQ(Hand().FindAgentUnderHotspot(), box);
    // Without the scale the fingertip would be at (100, 73) and would hit this box.
    box.AsAgent().MoveTo({92, 71});
    EXPECT_FALSE(Hand().FindAgentUnderHotspot().IsValid()) << "20 pixels of the screen are 10 of the world";
    PutUnderHand(box.AsAgent(), {1, 1});
    EXPECT_EQ(Hand().FindAgentUnderHotspot(), box);
    Hand().PickUp(box);
    // Now the hotspot counts in full: (100, 73) is inside a box at (99, 72), while (90, 71.5)
    // would miss it.
    box.AsAgent().MoveTo({99, 72});
    EXPECT_EQ(Hand().FindAgentUnderHotspot(), box) << "what came from the screen is held at the scale of the hand";
}

TEST_F(ZoomedPointer, ClicksPanelsWhereTheHandIsSeen) {
    const AgentHandle panel = GetAgentManager().CreateCompoundAgent({2, 3, 6}, look);
    // The button begins at x = 30, clear of the panel's own image, which is 11 wide. A point can
    // therefore hit one without the other.
    panel.AsCompoundAgent<CompoundAgent>().AddPart(
        1, std::make_unique<UIButton>(GalleryFilePath("door"), 0, 1, Vector2{30, 0}, 1, std::vector<uint8_t>(), 1000,
                                      false));
    panel.Get()->SetAttributes(Agent::Activateable);
    Install(ScriptEvent::Activate1, "testnote _P1_ testnote _P2_", {2, 3, 6});
    Install(1000, "testnote 1000", {2, 3, 6});
    Tick({80, 70});
    PutUnderHand(panel.AsAgent(), {35, 2});
    EXPECT_THAT(Tick({80, 70}, {LeftButton}), ElementsAre(1000)) << "a click on a button is none on its agent";
    PutUnderHand(panel.AsAgent(), {7, 2});
    // The parameters are the touched point within the panel. The script gets only as far as its
    // first note in this tick; the second one, 2, needs another update.
    EXPECT_THAT(Tick({80, 70}, {LeftButton}), ElementsAre(7));
    Update(panel.AsAgent());
    EXPECT_THAT(TakeNotes(), ElementsAre(2));
}

// What comes from a panel keeps the scale of the hand until it is dropped.
TEST_F(ZoomedPointer, DropsIntoTheVehicleThatIsSeenBehind) {
    const AgentHandle lift = GetAgentManager().CreateVehicle({2, 3, 9}, look);
    lift.AsVehicle<Vehicle>().cabin = {0, 0, 40, 40};
    Tick({80, 70});
    PutUnderHand(box.AsAgent(), {1, 1});
    Hand().PickUp(box);
    ASSERT_TRUE(box.Get()->held);
    box.Get()->MoveTo(Hand().position + Vector2{60, 30});
    // Distances from the hand look half as long in the world, so the box is seen halfway between
    // the hand and its actual centre.
    const Vector2 seen = Hand().position + (box.Get()->GetCentre() - Hand().position) * 0.5f;
    lift.Get()->MoveTo(seen - Vector2{20, 20});
    EXPECT_TRUE(lift.Get()->HasRoomFor(box.AsAgent()));
    // The cabin now starts 10 to the right of where the box is seen. It still contains the box's
    // unscaled centre, so a test of that point would wrongly find room.
    lift.Get()->MoveTo(seen + Vector2{10, 0});
    EXPECT_FALSE(lift.Get()->HasRoomFor(box.AsAgent()));
}

TEST_F(ZoomedPointer, DropsNothingIntoWalls) {
    Map& map = theWorld->GetMap();
    map.Clear();
    int32_t metaRoom = -1, room = -1;
    ASSERT_TRUE(map.SetSize(1000, 1000));
    ASSERT_TRUE(map.AddMetaRoom(0, 0, 1000, 1000, "", metaRoom));
    ASSERT_TRUE(map.AddRoom(metaRoom, 0, 1000, 90, 90, 400, 400, room));
    Tick({80, 70});
    PutUnderHand(box.AsAgent(), {1, 1});
    Hand().PickUp(box);
    box.Get()->SetAttributes(Agent::Mouseable | Agent::SufferCollisions);
    // The position (110, 100) is below the ceiling at 90, but the box is seen at y = 70 + 30 / 2 =
    // 85, inside the wall. Dropped at that height, it would be outside the rooms.
    box.Get()->MoveTo(Hand().position + Vector2{30, 30});
    ASSERT_TRUE(box.Get()->held && box.Get()->IsInRoomSystem());
    EXPECT_TRUE(box.Get()->RequestDrop(pointer, ZELKVar(), ZELKVar(), false));
    EXPECT_TRUE(box.Get()->IsInRoomSystem()) << box.Get()->position.y;
}

TEST_F(ZoomedPointer, DrawsWiresFromWhereThePortIsSeen) {
    box.Get()->ports.SetOutput(0, std::make_unique<OutputPort>(box, "out", "", Vector2{4, 2}));
    Tick({80, 70});
    PutUnderHand(box.AsAgent(), {4, 2});
    const Vector2 port = GetMainCamera().InterfaceToView(box.Get()->position + Vector2{4, 2});
    EXPECT_THAT(Tick({80, 70}, {LeftButton}), ElementsAre(ScriptEvent::PointerPortSelect));
    // Moving only to the right makes the left end of the wire the one at the port.
    Tick({120, 70});
    ASSERT_EQ(FindLines().size(), 1u);
    const Rect wire = FindLines()[0];
    EXPECT_EQ((Point{wire.left, wire.top}), (Point{RoundToInteger(port.x), RoundToInteger(port.y)}));
}

TEST_F(ZoomedPointer, DrawsWiresTheShortWayAcrossTheSeam) {
    const int32_t metaRoom = MakeWrappingRoom();
    ASSERT_TRUE(theWorld->SetMetaRoom(metaRoom, 0, 0, 0));
    box.AsAgent().MoveTo({992, 70});
    // The port is at 992 + 13 = 1005, which is 5 beyond the seam of a metaroom 1000 wide.
    box.Get()->ports.SetOutput(0, std::make_unique<OutputPort>(box, "out", "", Vector2{13, 2}));
    Hand().hotspot = {};
    EXPECT_THAT(Tick({1, 71}, {LeftButton}), ElementsAre(ScriptEvent::PointerPortSelect));
    Tick({40, 70});
    ASSERT_EQ(FindLines().size(), 1u);
    const Rect wire = FindLines()[0];
    // From 5 to the hand at 40, with the right edge one further, instead of from 1005 back across
    // the whole metaroom.
    EXPECT_EQ((Point{wire.left, wire.right}), (Point{5, 41}));
}
