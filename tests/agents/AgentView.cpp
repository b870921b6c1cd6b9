/*
 * Checks that an agent is drawn, hit by the mouse, heard and described to scripts at one and the
 * same place. Metarooms here are 1000 wide: plain begins at 0, round at 2000, and the fixture adds
 * a neighbour right behind the seam at 3000. So 3010 can mean 2010 of the round one or a spot next
 * door, and agents must be taken for what they belong to. Tests show a metaroom, set the scales,
 * place agents, and compare the frame or the output of scripts with numbers.
 */
#include <gmock/gmock.h>
#include <SDL3/SDL_init.h>

#include "agents/kinds/PointerAgent.h"
#include "agents/kinds/Vehicle.h"
#include "agents/ScriptEvents.h"
#include "app/input/InputQueue.h"
#include "common/AuthorSettings.h"
#include "display/entity/EntityImage.h"
#include "display/scene/DrawIndex.h"
#include "display/scene/Sprite.h"
#include "persistence/DirectoryManager.h"
#include "sound/MidiPlayer.h"
#include "sound/SoundManager.h"
#include "tests/display/CameraTest.h"

namespace {

// What is seen is touched and heard there, at every zoom and on both sides of a seam. The window has 400 x 300 pixels.
class AgentView : public CameraTest {
  protected:
    static constexpr int32_t Side = 20;

    AgentView() {
        // The hand is 8 x 8, the box 20 x 20 and the cart 100 x 60. The expected middles and edges
        // in the tests are worked out from these sizes.
        game.Write("Images/hand.s16", MakeSpriteFile(1, {MakePlainImage(8, std::vector<uint16_t>(64, 5))}));
        game.Write("Images/box.s16", MakeSpriteFile(1, {MakePlainImage(Side, std::vector<uint16_t>(Side * Side, 5))}));
        game.Write("Images/cart.s16", MakeSpriteFile(1, {MakePlainImage(100, std::vector<uint16_t>(100 * 60, 5))}));
        DirectoryManager::ReadFromConfigurationFiles();
        // Right beside the one that wraps.
        EXPECT_TRUE(theWorld->GetMap().AddMetaRoom(3000, 2000, 1000, 600, "Plain", neighbour));
        EXPECT_TRUE(theWorld->GetMap().AddRoom(neighbour, 3000, 4000, 2000, 2000, 2600, 2600, neighbourRoom));
        pointer = GetAgentManager().CreatePointer();
        // Without a hotspot the hand points with its own position, so the mouse can be compared
        // with places directly.
        pointer.AsPointerAgent<PointerAgent>().hotspot = {};
    }
    // The input queue is global. The mouse goes back to the origin and the waiting events are
    // dropped, so that the next test does not start with them.
    ~AgentView() override {
        theInputQueue.PostMouseMove({});
        theInputQueue.Clear();
    }

    // The tests find boxes again by these values: scripts by the species 5, and the one about
    // drawing order by the plane 10.
    static Agent& AddBox(int32_t species = 5) {
        return GetAgentManager().CreateSimpleAgent({2, 3, species}, {"box", 1, 0, 10}).AsAgent();
    }
    static Agent& AddCart() {
        const AgentHandle cart = GetAgentManager().CreateVehicle({2, 3, 6}, {"cart", 1, 0, 5});
        return cart.AsAgent();
    }
    struct Ride {
        Agent& cart;
        Agent& passenger;
    };
    // The passenger hangs over the seam, into the metaroom next door.
    static Ride AddCartOnSeam() {
        // The cart reaches from 2945 to 3045, across the seam. The box is put at 2010, and being
        // picked up turns that into 3010, beside its bearer instead of nearly 1000 away from it.
        const Ride ride = {AddCart(), AddBox()};
        ride.cart.MoveTo({2945, 2300});
        ride.passenger.MoveTo({2010, 2320});
        ride.cart.PickUp(ride.passenger.GetSelfHandle());
        return ride;
    }
    void Scale(float zoom, float interfaceScale) {
        GetDisplayEngine().SetInterfaceScale(interfaceScale);
        camera.SetWorldZoom(zoom);
        camera.UpdateViewRect();
    }
    // In pixels of the window.
    bool IsUnderMouse(const Agent& agent, Vector2 place) const {
        const float zoom = GetDisplayEngine().GetZoom();
        // The event holds whole numbers only: at a zoom of 2 the place 5 becomes 2. The refinement
        // after it restores 2.5. The hand then goes to the mouse at once, without waiting for a
        // tick.
        theInputQueue.PostMouseMove({int32_t(place.x / zoom), int32_t(place.y / zoom)});
        theInputQueue.RefineMousePosition(place * (1 / zoom));
        pointer.Get()->UpdateFloatingPosition();
        return agent.HitTest(pointer.AsPointerAgent<PointerAgent>().GetHotspotFor(agent), false);
    }
    // Where the last frame has it, in pixels of the window.
    Vector2 Draw(const Agent& agent, float scale) {
        // A whole frame is drawn first, because the place is read from the sprite as that frame
        // left it. The scale turns it into pixels of the window.
        camera.Render(true, false);
        camera.GetSprite().DrawWorld();
        camera.GetSprite().DrawFloating();
        const Point place = agent.GetMainImage()->sprite->position;
        return {float(place.x) * scale, float(place.y) * scale};
    }

    int32_t room = theWorld->GetMap().GetMetaRoom(round)->roomIds.front();
    int32_t neighbour = -1;
    int32_t neighbourRoom = -1;
    AgentHandle pointer;
};

TEST_F(AgentView, IsThatOfTheWindowForWhatFloats) {
    Agent& box = AddBox();
    box.SetAttributes(Agent::Floatable);
    for (const int32_t metaRoom : {plain, round}) {
        // From 990 only 10 units are left before the seam, so in the round metaroom nearly the
        // whole window shows what lies behind it.
        for (const int32_t corner : {0, 550, 990}) {
            for (const float zoom : {0.25f, 0.5f, 1.0f, 2.0f}) {
                for (const float scale : {0.5f, 1.0f, 2.0f}) {
                    Show(metaRoom, {corner + (metaRoom == round ? 2000 : 0), 2200});
                    Scale(zoom, scale);
                    // In a plain metaroom the window shows no more than that.
                    const float right = metaRoom == plain ? std::min(400.0f, 1000 * zoom) : 400;
                    const float bottom = std::min(300.0f, 600 * zoom);
                    // One place near the first corner, one near the last, and one 400 pixels past
                    // the right edge. The margin of 60 has room for the box, which is 40 pixels
                    // wide at a scale of 2.
                    for (const Vector2 place : {Vector2{4, 8}, {right - 60, bottom - 60}, {right + 400, 8}}) {
                        SCOPED_TRACE(testing::Message() << metaRoom << " from " << corner << ", x" << zoom << " x"
                                                        << scale << ": " << place.x << ", " << place.y);
                        // The offset is counted in units of the interface: 8 pixels at a scale of
                        // 0.5 are 16 of them.
                        box.floatOffset = place * (1 / scale);
                        box.UpdateFloatingPosition();
                        const bool isSeen = place.x < right;
                        EXPECT_EQ(box.IsOnScreen(), isSeen);
                        EXPECT_EQ(box.GetMetaRoom(), metaRoom);
                        int32_t volume = -1, pan = 0;
                        // The placement can be refused or come with another volume. Both count as
                        // not being heard in full.
                        const bool isLoud = box.GetSoundPlacement(volume, pan) && volume == 0;
                        EXPECT_EQ(isLoud, isSeen);
                        if (!isSeen) continue;
                        const Vector2 drawn = Draw(box, scale);
                        EXPECT_NEAR(drawn.x, place.x, scale);
                        EXPECT_NEAR(drawn.y, place.y, scale);
                        const float middle = Side * scale / 2;
                        EXPECT_TRUE(IsUnderMouse(box, drawn + Vector2{middle, middle}));
                        // The box ends at twice the middle, so this point lies half a box to the
                        // right of it.
                        EXPECT_FALSE(IsUnderMouse(box, drawn + Vector2{3 * middle + zoom, middle}));
                    }
                }
            }
        }
    }
}

TEST_F(AgentView, IsThatOfTheCartForPassengers) {
    Show(round, {2900, 2200});
    const auto [cart, box] = AddCartOnSeam();
    EXPECT_EQ(box.position, (Vector2{3010, 2320})) << "where it was";
    EXPECT_EQ(box.GetMetaRoom(), round);
    // By its bare position it would be in the room next door, which begins at 3000.
    EXPECT_NE(box.GetRoom(), neighbourRoom);
    EXPECT_GE(box.GetRoom(), 0);
    EXPECT_TRUE(box.IsOnScreen());
    // The view begins at 2900, 2200: 3010 - 2900 is 110, and 2320 - 2200 is 120.
    EXPECT_EQ(Draw(box, 1), (Vector2{110, 120}));
    EXPECT_TRUE(IsUnderMouse(box, {120, 130}));

    Agent& friendOfIt = AddBox();
    friendOfIt.MoveTo({2050, 2320});
    EXPECT_TRUE(box.CanSee(friendOfIt.GetSelfHandle()) && friendOfIt.CanSee(box.GetSelfHandle()));
    // The middle of the box is at 3020, which is 2020 on this side, and that of the other at 2060.
    // The way is 40, not -960.
    EXPECT_EQ(box.GetWayTo(friendOfIt, box.GetCentre(), friendOfIt.GetCentre()).x, 40);
    Show(neighbour, {3000, 2200});
    // This view begins at 3000 and would cover x 3010, but it shows another metaroom.
    EXPECT_FALSE(box.IsOnScreen());
    cart.Drop(box.GetSelfHandle());
    // Once let go, it has no bearer to stay beside, and its position is brought back into the
    // metaroom: 3010 - 1000.
    EXPECT_EQ(box.position, (Vector2{2010, 2320}));
}

// It rides over the seam, and its position lies in the metaroom next door: what scripts are told of it does not.
TEST_F(AgentView, LeadsScriptsToPassengers) {
    Show(round, {2900, 2200});
    const Agent& box = AddCartOnSeam().passenger;
    const std::string here = " outv meta outs \" \" outv cmrx", isHere = std::to_string(round) + " 2020";
    // Each script runs with the box as its target. 2010, 2020 and 2030 are its left edge, middle
    // and right edge with the seam taken off. The camera commands must all end in the round
    // metaroom with the view around 2020.
    CheckWith("rtar 2 3 5 ",
              {{"outv posl outs \" \" outv posx outs \" \" outv posr", "2010.000000 2020.000000 2030.000000"},
               {"outv torx " + std::to_string(room), "490.000000"},
               {"outv grid targ left", std::to_string(room)},
               {"cmrt 0" + here, isHere},
               {"cmra 2300 2200 0 cmrp posx posy 0" + here, isHere},
               {"esee 2 3 6 outs \"seen\" next", "seen"},
               {"rtar 2 3 6 etch 2 3 5 outs \"touched\" next", "touched"}});
    AddBox(7).MoveTo({2040, 2320});
    // The other way round: an agent that does not ride has to find the passenger too.
    Check({{"rtar 2 3 7 esee 2 3 5 outs \"seen\" next", "seen"}});

    // The view follows it, and does not go next door.
    for (const auto style : {Camera::Flexible, Camera::Hard}) {
        Show(round, {2900, 2200});
        camera.StartTracking(box.GetSelfHandle(), {20, 20}, style, 0);
        camera.CheckTracking();
        camera.FollowTrackedAgent();
        EXPECT_EQ(theWorld->GetMap().GetCurrentMetaRoomId(), round) << style;
        // Giving up the tracking would also keep the view in its metaroom, so the agent must still
        // be the tracked one.
        EXPECT_EQ(camera.GetTrackedAgent(), box.GetSelfHandle());
    }
}

// The mouse is on this side of the seam, and the middle of the hand on the other one.
TEST_F(AgentView, LeadsScriptsToTheHand) {
    Show(round, {2900, 2200});
    pointer.AsAgent().MoveTo({2998, 2300});
    // The hand is 8 wide, so its middle is at 2998 + 4 = 3002, which is 2002 on this side.
    CheckWith("targ pntr ", {{"outv posx", "2002.000000"}, {"outv gmap posx posy", std::to_string(round)}});
}

// The middle of the view lies beyond the seam.
TEST_F(AgentView, BringsTheMusicOfItsOwnMetaRoom) {
    SDL_InitSubSystem(SDL_INIT_AUDIO);
    theSoundManager = std::make_unique<SoundManager>();
    theAuthorSettings.myUseMidiMusicSystem = true;
    // The two rooms ask for different tracks. The complaint about a missing file names the one
    // that was chosen, so no music has to be there.
    theWorld->GetMap().GetRoom(room)->musicTrack = "meadow song";
    theWorld->GetMap().GetRoom(neighbourRoom)->musicTrack = "song from next door";
    Show(round, {2900, 2200});
    theMidiPlayer.ForgetTrack();
    testing::internal::CaptureStderr();
    theMidiPlayer.PlayMidiFile("nothing", false);
    theWorld->UpdateMusic(true);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("There is no music \"meadow song.mid\""));
    // These are global and are undone for the next test. The sound manager has to go before the
    // audio system is shut down.
    theAuthorSettings.myUseMidiMusicSystem = false;
    theSoundManager.reset();
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

// The window of an error offers to show its agent.
TEST_F(AgentView, IsBroughtToWhereverTheAgentIs) {
    Agent& box = AddCartOnSeam().passenger;
    Agent& distant = AddBox();
    distant.MoveTo({500, 2500});
    // Starts from each metaroom in turn, so the call has to change the metaroom in some cases and
    // keep it in others.
    for (const int32_t metaRoom : {plain, round, neighbour}) {
        for (const auto& [agent, home] : {std::pair(&box, round), {&distant, plain}}) {
            Show(metaRoom, {0, 0});
            agent->BringIntoView();
            EXPECT_EQ(theWorld->GetMap().GetCurrentMetaRoomId(), home) << metaRoom;
            EXPECT_TRUE(agent->IsOnScreen()) << metaRoom;
        }
    }
}

// What touches on the screen does so for scripts, and what only has the same place on the map does not.
TEST_F(AgentView, LetsPresencesMeetWhereTheyAreSeen) {
    InstallScript({2, 3, 7, ScriptEvent::Impact}, "inst testnote 1");
    Show(plain, {300, 2200});
    Agent& ball = AddBox(7);
    Agent& box = AddBox();
    for (Agent* const each : {&ball, &box}) {
        each->SetAttributes(Agent::Presence);
        each->unplaced = false;
        // Without gravity and aerodynamics, the ball moves by the speed it is given below and
        // nothing else.
        each->SetAerodynamics(0);
        each->gravity = 0;
    }
    box.SetAttributes(Agent::Presence | Agent::Floatable);
    const auto meets = [&](Vector2 place) {
        // Starts the ball with its middle 2 to the left of the place, so that a speed of 2 brings
        // it exactly there in one update.
        ball.MoveTo(place - Vector2{Side / 2.0f + 2, Side / 2.0f});
        ball.velocity = {2, 0};
        ball.resting = false;
        notes.clear();
        ball.Update();
        return !notes.empty();
    };
    for (const float zoom : {0.5f, 1.0f, 2.0f}) {
        Scale(zoom, 1);
        box.floatOffset = {60, 80};
        box.UpdateFloatingPosition();
        EXPECT_TRUE(meets(box.GetCentreInWorld())) << zoom;
        // At a zoom of 2 the middle of the box, 70 pixels from the edge of the window, covers what
        // lies 35 into the view. Its bare position is 70 into it. The two agree at a zoom of 1
        // only.
        EXPECT_EQ(meets(Vector2(box.GetCentre())), zoom == 1) << zoom;
    }
}

// However far the user zooms out, what floats keeps its distance on the screen.
TEST_F(AgentView, DoesNotPullApartWhatFloats) {
    Agent& box = AddBox();
    Agent& other = AddBox();
    for (Agent* const each : {&box, &other}) {
        each->SetAttributes(Agent::Floatable | Agent::Presence);
        each->unplaced = false;
    }
    box.ports.SetOutput(0, std::make_unique<OutputPort>(box.GetSelfHandle(), "out", "", Vector2{}));
    other.ports.SetInput(0, std::make_unique<InputPort>(other.GetSelfHandle(), "in", "", Vector2{}, 1000));
    const InputPort& input = *other.ports.GetInput(0);
    other.ports.GetInput(0)->ConnectTo(*box.ports.GetOutput(0));
    Agent& lying = AddBox();
    for (const float zoom : {0.25f, 0.5f, 1.0f, 2.0f}) {
        SCOPED_TRACE(zoom);
        Show(plain, {300, 2200});
        Scale(zoom, 1);
        box.floatOffset = {20, 10};
        other.floatOffset = {320, 290};
        for (Agent* const each : {&box, &other}) {
            each->UpdateFloatingPosition();
            each->Update();
        }
        // The offsets differ by 300 and 280, and so must the way at every zoom. Taken as a
        // distance in the world it would be 1200 and 1120 at a zoom of 0.25, which could cost the
        // wire between them.
        const Vector2 way = box.GetWayTo(other, box.GetCentre(), other.GetCentre());
        EXPECT_NEAR(way.x, 300, 0.1);
        EXPECT_NEAR(way.y, 280, 0.1);
        EXPECT_TRUE(input.source);
        // To what it covers in the world there is no way.
        lying.MoveTo(box.GetCentreInWorld() - Vector2{Side / 2.0f, Side / 2.0f});
        // Asked from both sides, since one of them has its place on the screen and the other in
        // the world.
        for (const Vector2 none : {box.GetWayTo(lying, box.GetCentre(), lying.GetCentre()),
                                   lying.GetWayTo(box, lying.GetCentre(), box.GetCentre())}) {
            EXPECT_NEAR(none.x, 0, 0.1);
            EXPECT_NEAR(none.y, 0, 0.1);
        }
    }
}

// Zoomed out, the window reaches farther down than the metaroom, which goes round there all the same.
TEST_F(AgentView, LeadsRoundTheSeamToWhatFloatsBelowTheMetaroom) {
    Agent& box = AddBox();
    Agent& lying = AddBox();
    box.SetAttributes(Agent::Floatable);
    lying.MoveTo({2930, 2300});
    for (const float zoom : {0.25f, 0.5f, 1.0f}) {
        SCOPED_TRACE(zoom);
        Show(round, {2900, 2000});
        Scale(zoom, 1);
        // 620 is more than the height of the metaroom, 600, so the box is below it even at a zoom
        // of 1.
        box.floatOffset = {10, 620};
        box.UpdateFloatingPosition();
        const Vector2 way = lying.GetWayTo(box, lying.GetCentre(), box.GetCentre());
        const Vector2 back = box.GetWayTo(lying, box.GetCentre(), lying.GetCentre());
        // In a metaroom 1000 wide that goes round, the shorter way is at most 500.
        EXPECT_LE(std::abs(way.x), 500);
        // Each agent gets the way in its own units: 10 on the screen are 40 in the world at a zoom
        // of 0.25.
        EXPECT_NEAR(way.x, -back.x / zoom, 0.1);
        EXPECT_NEAR(way.y, -back.y / zoom, 0.1);
    }
}

// It lies a little to the left of the creature that is led, and there another metaroom begins.
TEST_F(AgentView, IsThatOfTheCreatureForTheHandThatLeadsIt) {
    int32_t left = -1;
    ASSERT_TRUE(theWorld->GetMap().AddMetaRoom(1000, 2000, 1000, 600, "Plain", left));
    Show(round, {2900, 2200});
    Agent& box = AddBox();
    // The box covers 1992 to 2012. Its middle is in the round metaroom, but its left edge is
    // already in the one added above, and so is the place of a hand beside it.
    box.MoveTo({1992, 2300});
    PointerAgent& hand = pointer.AsPointerAgent<PointerAgent>();
    hand.holdsHands = true;
    hand.handHolder = box.GetSelfHandle();
    hand.Update();
    EXPECT_EQ(hand.GetMetaRoom(), round);
    EXPECT_TRUE(hand.IsOnScreen());
}

// Its place is on the other side of the seam, and is still the one beside its partner when that goes to the screen.
TEST_F(AgentView, KeepsWhatFloatsWithAnotherBesideIt) {
    Show(round, {2900, 2200});
    AddCart().MoveTo({2895, 2300});
    AddBox();
    // 2895 + 110 is 3005, which is 2005 on this side. Plain subtraction would then give 2005 -
    // 2895 = -890, but the offset has to come out as 110 again.
    CheckWith(
        "rtar 2 3 6 seta va00 targ rtar 2 3 5 attr 32 frel va00 flto 110 20 ",
        {{"outv posl", "2005.000000"}, {"mvto posl post outv fltx outs \" \" outv flty", "110.000000 20.000000"}});
}

// A passenger and parts hang over the seam.
TEST_F(AgentView, IsTheSameOfCopiesAndInALoadedWorld) {
    Show(round, {2900, 2200});
    Agent& cart = AddCart();
    Agent& box = AddBox();
    cart.MoveTo({2945, 2300});
    // The part sits 60 into a cart at 2945, so it begins at 3005, behind the seam. The twin is
    // made before the box is picked up, which leaves two carts and one box.
    EXPECT_EQ(RunThrough("rtar 2 3 6 pat: dull 1 \"box\" 0 60 10 1 seta va00 twin targ 0"), "");
    box.MoveTo({2010, 2320});
    cart.PickUp(box.GetSelfHandle());
    // Looks the agents up by their kind, because the same check runs once more on those of the
    // loaded world.
    const auto check = [&](const char* moment) {
        std::vector<AgentHandle> carts, boxes;
        GetAgentManager().FindByClassifier({2, 3, 6}, carts);
        GetAgentManager().FindByClassifier({2, 3, 5}, boxes);
        ASSERT_TRUE(carts.size() == 2 && boxes.size() == 1) << moment;
        // Both views cover the places just behind 3000, but only the round metaroom may show the
        // passenger and the parts there.
        for (const int32_t metaRoom : {neighbour, round}) {
            Show(metaRoom, {metaRoom == round ? 2900 : 3000, 2200});
            for (const EntityImage* const image :
                 {boxes[0].Get()->FindImage(0), carts[0].Get()->FindImage(1), carts[1].Get()->FindImage(1)})
                EXPECT_EQ(camera.IsInView(*image->sprite, image->GetArea()), metaRoom == round) << moment;
        }
    };
    check("before");
    ASSERT_TRUE(theWorld->Save());
    ASSERT_TRUE(Load()) << loadError;
    check("after");
}

// On one plane the newest is in front, whoever is known to others.
TEST_F(AgentView, KeepsItsOrderInALoadedWorld) {
    std::vector<uint32_t> made;
    // The names run against the order in which the boxes are made. Agents restored in the order of
    // the names would come out reversed.
    for (const char* const name : {"c", "b", "a"}) {
        const Agent& box = AddBox();
        made.push_back(box.uniqueId);
        theWorld->gameVariables.Get(name).SetAgent(box.GetSelfHandle());
    }
    ASSERT_TRUE(theWorld->Save());
    ASSERT_TRUE(Load()) << loadError;
    std::vector<DrawIndex::Entry> drawn;
    DrawIndex::Get().Update();
    DrawIndex::Get().Find({-10'000, -10'000, 10'000, 10'000}, drawn);
    // Brings the entries into their own drawing order. The plane then picks out the boxes, whose
    // ids must follow one another as they were made.
    std::ranges::sort(drawn, std::less());
    std::vector<uint32_t> loaded;
    for (const DrawIndex::Entry& entry : drawn)
        if (entry.plane == 10) loaded.push_back(entry.object->agent->uniqueId);
    EXPECT_EQ(loaded, made);
}

// The view and the mouse move between two ticks, too.
TEST_F(AgentView, IsThatOfTheBearerAtEveryMoment) {
    Agent* chain[] = {&AddBox(), &AddBox(), &AddBox()};
    const auto expectChainAt = [&](Vector2 place) {
        // Updates the camera and no agent, as happens between two ticks. The whole chain has to be
        // in its new place by then.
        camera.Update(10, true, true);
        for (const Agent* const box : chain) {
            EXPECT_EQ(Draw(*box, 1), place);
            // The next box hangs by its pick-up point. All three are alike, so that of the bearer
            // gives the same result.
            place = place - box->GetPickUpPoint(-1);
        }
    };
    for (const int32_t metaRoom : {plain, round}) {
        const int32_t left = metaRoom == round ? 2000 : 0;
        Show(metaRoom, {left + 500, 2200});
        chain[0]->SetAttributes(Agent::Floatable);
        chain[0]->floatOffset = {100, 50};
        for (int link = 0; link < 2; ++link) chain[link]->PickUp(chain[link + 1]->GetSelfHandle());
        // In the round metaroom 990 brings the seam into view, and 5 jumps back to the beginning.
        // The chain must not move on the screen.
        for (const int32_t x : {550, 990, 5, 800}) {
            camera.MoveTo({left + x, 2200});
            expectChainAt({100, 50});
        }
        // It must not float any more, since from here on the hand decides where the chain is.
        chain[0]->SetAttributes(0);
        pointer.Get()->PickUp(chain[0]->GetSelfHandle());
        for (const int32_t x : {50, 300, 60, 250}) {
            theInputQueue.PostMouseMove({x, 100});
            expectChainAt(Vector2{float(x), 100} - chain[0]->GetPickUpPoint(-1));
        }
        // All links are undone, because the next metaroom starts by joining the same three boxes
        // again.
        pointer.Get()->Drop(chain[0]->GetSelfHandle());
        for (int link = 0; link < 2; ++link) chain[link]->Drop(chain[link + 1]->GetSelfHandle());
    }
}

}  // namespace
