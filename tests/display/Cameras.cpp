/*
 * Checks where cameras end up, in exact pixels, when they are moved, panned, scrolled, zoomed or
 * made to follow an agent. Time comes from the tests: a call of Update or Scroll is given its
 * milliseconds, and 50 of them are one tick. Most tests use the shared main camera with its view
 * of 400 x 300, and some make a RemoteCamera with a smaller one. The engine's zoom, the input
 * queue and the settings are shared as well, so tests that change them for others put them back.
 */
#include <gmock/gmock.h>

#include "agents/ScriptEvents.h"
#include "app/input/InputQueue.h"
#include "common/UserSettings.h"
#include "display/cameras/RemoteCamera.h"
#include "tests/display/CameraTest.h"
#include "world/GameVariables.h"

using testing::ElementsAre;

namespace {

using Cameras = CameraTest;

// The x positions after each frame, until the pan is over.
std::vector<int32_t> Pan(MainCamera& camera, int32_t distance, float frame) {
    const int32_t start = camera.GetPosition().x;
    camera.PanTo({start + distance, camera.GetPosition().y});
    std::vector<int32_t> places;
    for (int i = 0; i < 100; ++i) {
        camera.Update(frame, true, false);
        const int32_t place = camera.GetPosition().x - start;
        // The first frame without movement ends the pan and is not recorded. A pan that never
        // starts therefore gives a single 0.
        if (!places.empty() && places.back() == place) break;
        places.push_back(place);
    }
    return places;
}

TEST_F(Cameras, StayOnTheBackground) {
    Show(plain, {100, 2100});
    EXPECT_EQ(camera.GetViewRect(), (Rect{100, 2100, 500, 2400}));
    // The last column and row of a metaroom are out of reach.
    for (const auto& [wanted, taken] : std::initializer_list<std::pair<Point, Point>>{
             {{-1, 1999}, {0, 2000}}, {{900, 2500}, {599, 2299}}, {{INT32_MAX, INT32_MIN}, {599, 2000}}}) {
        // The largest x is 999 - 400 = 599, and the largest y is 2599 - 300 = 2299. The extreme
        // integers must be limited without overflowing.
        camera.MoveTo(wanted);
        EXPECT_EQ(camera.GetPosition(), taken);
    }
    // A view wider than the metaroom begins at its left edge.
    GetDisplayEngine().SetZoom(0.25f);
    // At this zoom the window would show 1600 x 1200, so the view is cut to the size of the
    // metaroom and has no room to move.
    camera.MoveTo({500, 2100});
    EXPECT_EQ(camera.GetPosition(), (Point{0, 2000}));
    EXPECT_EQ(camera.GetViewSize(), (Size{999, 599}));
}

TEST_F(Cameras, ChooseThePlaceInANewMetaRoom) {
    Show(plain, {100, 2100});
    // The right and bottom edges are the last column and row, one less than where the metaroom of
    // 1000 x 600 ends.
    const Rect area = {2000, 2000, 2999, 2599};
    theWorld->GetMap().SetCurrentMetaRoomId(round);
    // The place (0, 0) is outside the area, and the view goes to the corner.
    camera.ChangeMetaRoom("Round", area, {}, 0, false);
    EXPECT_EQ(camera.GetPosition(), (Point{2000, 2000}));
    // With true at the end, the place is the middle of the view: 2500 - 200 and 2300 - 150. The
    // name is found in capitals, too.
    camera.ChangeMetaRoom("ROUND", area, {2500, 2300}, 0, true);
    EXPECT_EQ(camera.GetPosition(), (Point{2300, 2150}));
    EXPECT_EQ(camera.GetBackground().GetName(), "round.blk");
    // What cannot be loaded changes nothing.
    game.Write("Backgrounds/broken.blk", "no tiles");
    // No such file, a file that is no background, a path out of the folder, and no name.
    for (const char* const name : {"missing", "broken", "../round", ""}) {
        camera.ChangeMetaRoom(name, {0, 0, 99, 99}, {10, 10}, 0, false);
        EXPECT_EQ(camera.GetPosition(), (Point{2300, 2150})) << name;
        EXPECT_EQ(camera.GetBackground().GetName(), "round.blk") << name;
    }
    // Now both forms exist, and the one with 32 bits is preferred.
    game.Write("Backgrounds/round.blk32", MakeBackground(8, std::vector<uint16_t>(8 * 5)));
    EXPECT_EQ(Camera::ResolveBackgroundFile("Round").GetName(), "round.blk32");
}

TEST_F(Cameras, PhotographWhatIsInTheMiddle) {
    int32_t between = -1;
    // Closes the gap between the two others, so that a view can reach over a border on either
    // side.
    ASSERT_TRUE(theWorld->GetMap().AddMetaRoom(1000, 2000, 1000, 600, "Between", between));
    game.Write("Backgrounds/between.blk", MakeBackground(8, std::vector<uint16_t>(8 * 5)));
    // The middle decides on the metaroom, and the view of 120 x 120 is then pushed inside it. At
    // (990, 2590) it ends up at 999 - 120 = 879. Where the metaroom wraps, nothing is pushed: 2010
    // - 60 = 1950 becomes 2950.
    const struct {
        Point middle;
        const char* background;
        Point corner;
    } cases[] = {
        {{10, 2300}, "plain.blk", {0, 2240}},         // nothing to the left of it
        {{500, 2010}, "plain.blk", {440, 2000}},      // nor above it
        {{990, 2590}, "plain.blk", {879, 2479}},      // the last column and row are out of reach
        {{1010, 2300}, "between.blk", {1000, 2240}},  // beside a neighbour
        {{1990, 2300}, "between.blk", {1879, 2240}}, {{2010, 2300}, "round.blk", {2950, 2240}},  // over the seam
        {{2990, 2300}, "round.blk", {2930, 2240}},
    };
    for (const auto& [middle, background, corner] : cases) {
        const Rect view = {middle.x - 60, middle.y - 60, middle.x + 60, middle.y + 60};
        const RemoteCamera photographer(view, view, "", 5);
        EXPECT_EQ(photographer.GetBackground().GetName(), background) << middle.x << " " << middle.y;
        EXPECT_EQ(photographer.GetPosition(), corner) << middle.x << " " << middle.y;
    }
}

TEST_F(Cameras, GoRoundAWrappingMetaRoom) {
    Show(round, {2900, 2100});
    EXPECT_EQ(camera.GetViewRect(), (Rect{2900, 2100, 3300, 2400}));
    for (const auto& [wanted, taken] :
         std::initializer_list<std::pair<int32_t, int32_t>>{{1999, 2999}, {3000, 2000}, {-50, 2950}}) {
        // The distance from the left edge is taken modulo the width: -50 is 2050 before 2000,
        // which leaves 950 and gives 2950.
        camera.MoveTo({wanted, 2100});
        EXPECT_EQ(camera.GetPosition().x, taken);
    }

    camera.MoveTo({2900, 2100});
    // Column 105 of a view that begins at 2900 is 3005, beyond the seam, and so 2005 in the world.
    // WorldToScreen goes the same way back.
    EXPECT_EQ(camera.ScreenToWorld({105, 0}), (Point{2005, 2100}));
    EXPECT_EQ(camera.ScreenToWorldF({105.5f, 1}), (Vector2{2005.5f, 2101}));
    EXPECT_EQ(camera.WorldToScreen({2005, 2110}), (Point{105, 10}));
    // The middle of the view is at 3100.
    for (const auto& [x, nearest] : std::initializer_list<std::pair<float, float>>{
             {2100, 3100}, {2599, 3599}, {2600, 2600}, {2601, 2601}, {2950, 2950}}) {
        // Of the places that differ by whole rounds, the one nearest to the middle is taken. From
        // 2599 it is 3599, 499 away; 2600 is 500 away on both sides and stays.
        EXPECT_EQ(camera.WrapX({x, 2300}), nearest);
    }
    EXPECT_EQ(camera.WrapX({100, 2300}), 100) << "in another metaroom";

    // The line serves as any object would; what matters is the area.
    const auto isInView = [&](const Rect& area) {
        Line object({area.left, area.top}, {area.right, area.bottom}, {}, 0);
        return camera.IsInView(object, area);
    };
    // At 2050 the area is seen as 3050, within 2900 to 3300, while 2400 would be 3400 and is past
    // the right edge. Only x goes round, so 2500 is simply below the view.
    EXPECT_TRUE(isInView({2050, 2200, 2060, 2210}));
    EXPECT_TRUE(isInView({2950, 2200, 2960, 2210}));
    EXPECT_FALSE(isInView({2400, 2200, 2410, 2210}));
    EXPECT_FALSE(isInView({2050, 2500, 2060, 2510}));
    EXPECT_FALSE(isInView({100, 2200, 110, 2210}));

    EXPECT_EQ(Pan(camera, -900, 50).back(), -900) << "from 2900 to 2000";
    // By default a line takes the short way over the seam: 2010 becomes 3010, 20 pixels from 2990.
    // The bound ends one behind the last pixel.
    const auto line = camera.CreateLine({2990, 2200}, {2010, 2200}, {}, 0);
    ASSERT_TRUE(line);
    EXPECT_EQ(line->bound, (Rect{2990, 2200, 3011, 2201}));
    // AsGiven keeps to the points: this line is 890 long, though over the seam it would be 110.
    const auto floor = camera.CreateLine({2100, 2200}, {2990, 2200}, {}, 0, MainCamera::LineWay::AsGiven);
    ASSERT_TRUE(floor);
    EXPECT_EQ(floor->bound, (Rect{2100, 2200, 2991, 2201}));
}

TEST_F(Cameras, LeaveWrappingMetaRoomsBehind) {
    RemoteCamera remote;
    remote.Create(100, 50, "");
    // Goes from the wrapping metaroom to the plain one and back. The first view reaches over the
    // seam, from 2950 to 3050, and nothing of that may shift the place in the plain one.
    const auto show = [&](int32_t metaRoom, Point place) {
        const MetaRoom& chosen = *theWorld->GetMap().GetMetaRoom(metaRoom);
        remote.ChangeMetaRoom(chosen.background, Camera::GetArea(chosen), place, 0, false);
        return remote.GetPosition();
    };
    EXPECT_EQ(show(round, {2950, 2100}), (Point{2950, 2100}));
    EXPECT_EQ(show(plain, {500, 2300}), (Point{500, 2300}));
    EXPECT_EQ(show(round, {2950, 2100}), (Point{2950, 2100}));
    EXPECT_EQ(remote.GetMetaRoomId(), round);
}

TEST_F(Cameras, PanFasterAndSlower) {
    Show(plain, {0, 2000});
    // Each tick is 8 pixels faster than the one before: 8, 16, 24, 32, and then the 20 that are
    // left.
    EXPECT_THAT(Pan(camera, 100, 50), ElementsAre(8, 24, 48, 80, 100));
    // Speeds up to 40 pixels a tick until the middle of the way, then slows down again. The way
    // back has the same steps.
    EXPECT_THAT(Pan(camera, 200, 50), ElementsAre(8, 24, 48, 80, 120, 152, 176, 200));
    EXPECT_THAT(Pan(camera, -200, 50), ElementsAre(-8, -24, -48, -80, -120, -152, -176, -200));
    // A rest of three pixels is not worth a step: a pan by 15 stops at 12, and one by 3 does not
    // begin.
    EXPECT_THAT(Pan(camera, 15, 50), ElementsAre(8, 12));
    EXPECT_THAT(Pan(camera, 3, 50), ElementsAre(0));
    // Several frames a tick, and several ticks a frame.
    for (const float frame : {0.7f, 50 / 3.0f, 16.67f, 100.0f}) {
        camera.MoveTo({0, 2000});
        camera.PanTo({200, 2000});
        // Pan would stop too early here, as a frame of 0.7 ms can pass without movement. Even then
        // 800 frames are 560 ms, more than the eight ticks needed.
        for (int i = 0; i < 800; ++i) camera.Update(frame, true, false);
        EXPECT_EQ(camera.GetPosition().x, 200) << frame;
    }
    camera.MoveTo({0, 2000});
    // Three ticks in one frame: 8 + 16 + 24 = 48.
    EXPECT_THAT(Pan(camera, 100, 150), ElementsAre(48, 100));
}

TEST_F(Cameras, GoOnPanningBeforeAnotherPictureOfTheSameMetaRoom) {
    // The change comes after one tick, when the view is at 8 and on its way to 200. Twenty more
    // ticks are plenty to arrive, so the result shows whether the pan went on.
    const auto pan = [&](const std::function<void()>& change) {
        Show(plain, {0, 2000});
        camera.PanTo({200, 2000});
        camera.Update(50, true, false);
        change();
        for (int i = 0; i < 20; ++i) camera.Update(50, true, false);
        return camera.GetPosition();
    };
    const Rect area = Camera::GetArea(*theWorld->GetMap().GetMetaRoom(plain));
    // A place of -1 asks for none in particular, and the pan is kept.
    EXPECT_EQ(pan([&] { theWorld->SetMetaRoom(plain, 0, -1, -1); }), (Point{200, 2000}));
    EXPECT_EQ(pan([&] { camera.ChangeMetaRoomWithTransition("round", area, camera.GetPosition(), 0, false); }),
              (Point{200, 2000}));
    EXPECT_EQ(pan([&] { theWorld->SetMetaRoom(plain, 0, 300, 2100); }), (Point{300, 2100})) << "a jump ends it";
    // After the first tick the view is at exactly (8, 2000). Being asked for by name, this place
    // counts as a jump although nothing moves.
    EXPECT_EQ(pan([&] { theWorld->SetMetaRoom(plain, 0, 8, 2000); }), (Point{8, 2000})) << "to where the view is, too";
    EXPECT_EQ(pan([&] { theWorld->SetMetaRoom(round, 0, 2300, 2100); }), (Point{2300, 2100}));
}

TEST_F(Cameras, ScrollWhenThePointerIsAtAnEdge) {
    // The pointer made below needs a picture.
    game.Write("Images/hand.s16", MakeSpriteFile(1, {MakePlainImage(8, std::vector<uint16_t>(64, 5))}));
    DirectoryManager::ReadFromConfigurationFiles();
    GetAgentManager().CreatePointer();
    // In a window, scrolling at the edges is a setting of its own.
    theUserSettings.myWindowedEdgeScrolling = true;
    for (const char side : {'l', 'r', 't', 'b'})
        theZureVariables.Get(std::string("engine_nudge_border_") + side).SetInteger(2);
    // The last pixels of the view are 399 and 299.
    const std::pair<Point, Point> cases[] = {{{0, 150}, {-1, 0}},  {{399, 150}, {1, 0}}, {{200, 0}, {0, -1}},
                                             {{200, 299}, {0, 1}}, {{397, 296}, {0, 0}}, {{399, 299}, {1, 1}}};
    // The borders are 2 pixels wide, so 398 and 399 belong to the right one and 397 does not. The
    // first tick of scrolling moves by one pixel.
    for (const auto& [mouse, distance] : cases) {
        // What is left of the scrolling before.
        theInputQueue.PostMouseMove({200, 150});
        // Scrolling fades out over several ticks. With the pointer away from the edges, twenty of
        // them bring it to rest before the next case.
        for (int i = 0; i < 20; ++i) camera.Update(50, true, false);
        Show(plain, {300, 2100});
        theInputQueue.PostMouseMove(mouse);
        camera.Update(50, true, false);
        EXPECT_EQ(camera.GetPosition(), (Point{300 + distance.x, 2100 + distance.y})) << mouse.x << " " << mouse.y;
    }
    // Zoomed out, the last pixel of the screen is not the last one of the world.
    GetDisplayEngine().SetZoom(0.45f);
    for (const int32_t edge : {-1, 1}) {
        theInputQueue.PostMouseMove({400, 300});
        for (int i = 0; i < 20; ++i) camera.Update(50, true, false);
        Show(plain, {50, 2000});
        // The pointer is given in zoomed pixels: the last one of the screen is 399 / 0.45, which
        // is 886, while the view is 888 wide.
        theInputQueue.PostMouseMove({edge < 0 ? 0 : int32_t(399 / 0.45f), 300});
        camera.Update(50, true, false);
        EXPECT_EQ(camera.GetPosition().x, 50 + edge);
    }
    GetDisplayEngine().SetZoom(1);
    theInputQueue.Clear();
    theUserSettings.myWindowedEdgeScrolling = false;
    // Starts the variables afresh, which removes the borders set above.
    theZureVariables = GameVariables("ZURE");
}

TEST_F(Cameras, ScrollFasterFromTickToTick) {
    // Makes Scroll callable from here, with a time for each call.
    struct ScrolledCamera : MainCamera {
        using MainCamera::Scroll;
    } view;
    view.ChangeMetaRoom("Plain", {0, 2000, 999, 2599}, {10, 2100}, 0, false);
    theWorld->GetMap().SetCurrentMetaRoomId(plain);
    const auto scroll = [&](Point direction, float milliseconds, int frames) {
        std::vector<int32_t> steps;
        for (int i = 0; i < frames; ++i) {
            const int32_t before = view.GetPosition().x;
            view.Scroll(direction, false, milliseconds);
            steps.push_back(view.GetPosition().x - before);
        }
        return steps;
    };
    // The speed doubles with each tick up to 64 pixels, and without a direction it halves again
    // until it is 0.
    EXPECT_THAT(scroll({1, 0}, 50, 8), ElementsAre(1, 2, 4, 8, 16, 32, 64, 64));
    EXPECT_THAT(scroll({}, 50, 8), ElementsAre(32, 16, 8, 4, 2, 1, 0, 0));
    // False says that the view is at rest.
    EXPECT_FALSE(view.Scroll({}, false, 50));
    // Half a tick goes half as far.
    EXPECT_THAT(scroll({-1, 0}, 25, 6), ElementsAre(0, -1, -1, -2, -2, -4));
    // Scrolling to the side has never touched the height.
    view.Scroll({}, true, 1000);
    EXPECT_EQ(view.GetPosition().y, 2100);
}

TEST_F(Cameras, FollowAnAgentInTheirStyles) {
    Show(plain, {0, 2000});
    Agent& agent = AddAgent({2, 1, 1}, {200, 2150});
    const AgentHandle handle = agent.GetSelfHandle();
    // One frame of the agent's life: it moves, the camera follows, and then it checks whether it
    // still tracks. The result is the left edge of the view.
    const auto step = [&](float x) {
        agent.position.x = x;
        camera.FollowTrackedAgent();
        camera.CheckTracking();
        return camera.GetPosition().x;
    };
    // The rectangle leaves a margin of 50 pixels, but at the edge of the metaroom.
    camera.StartTracking(handle, {75, 75}, Camera::Brittle, 0);
    // The rectangle is 75 percent of 400, so 300 wide. An agent at 400 pushes its right edge, at
    // 350, and the view moves to 50; at 60 it pushes the left edge, and the view goes back to 10.
    EXPECT_EQ(step(0), 0);
    EXPECT_EQ(step(400), 50);
    EXPECT_EQ(step(60), 10);
    camera.MoveTo({300, 2000});
    // The view was moved away and the agent, at 60, is outside the rectangle from 350 to 650. A
    // brittle link breaks for good.
    camera.CheckTracking();
    EXPECT_FALSE(camera.GetTrackedAgent().IsValid());

    camera.StartTracking(handle, {75, 75}, Camera::Flexible, 0);
    EXPECT_EQ(step(400), 300);
    EXPECT_EQ(step(700), 350);
    // A flexible link only pauses. At 700 the agent is outside the view, which stays; at 100 it is
    // inside the rectangle from 50 to 350, and following begins again.
    camera.MoveTo({0, 2000});
    EXPECT_EQ(step(700), 0) << "the user looks elsewhere";
    EXPECT_EQ(step(100), 0);
    EXPECT_EQ(step(400), 50) << "and is back";

    camera.StartTracking(handle, {75, 75}, Camera::Hard, 0);
    camera.MoveTo({500, 2000});
    camera.CheckTracking();
    // A hard link pulls the view back: with the agent at 400 and a margin of 50, it begins at 350.
    EXPECT_EQ(camera.GetPosition().x, 350);
    // Without input even a hard link leaves the view where a script has put it, both when it is
    // checked and in Update.
    camera.SetInputEnabled(false);
    camera.MoveTo({500, 2000});
    EXPECT_EQ(step(100), 500) << "a script has stopped the view";
    camera.Update(50, true, false);
    EXPECT_EQ(camera.GetPosition().x, 500);
    camera.SetInputEnabled(true);
    agent.position = {2500, 2300};
    // An agent in another metaroom takes the world's current metaroom along, and the view is
    // centred on it: 2500 - 200 and 2300 - 150.
    EXPECT_TRUE(camera.FollowTrackedAgent());
    EXPECT_EQ(theWorld->GetMap().GetCurrentMetaRoomId(), round);
    EXPECT_EQ(camera.GetPosition(), (Point{2300, 2150}));
    GetAgentManager().KillAgent(handle);
    EXPECT_FALSE(camera.FollowTrackedAgent());
}

TEST_F(Cameras, FollowAnAgentIntoItsMetaRoomFromElsewhere) {
    Agent& agent = AddAgent({2, 1, 1}, {500, 2300});
    const AgentHandle handle = agent.GetSelfHandle();
    for (const auto style : {Camera::Brittle, Camera::Flexible, Camera::Hard}) {
        // The camera of the round before is gone; the agent goes back to the plain metaroom, where
        // the next one begins.
        agent.position = {500, 2300};
        RemoteCamera remote({450, 2250, 550, 2350}, {0, 0, 100, 100}, "", 5);
        remote.StartTracking(handle, {75, 75}, style, 0);
        remote.Tick();
        // The last place is in a corner, and near the seam.
        for (const Vector2 place : {Vector2{2500, 2300}, Vector2{505, 2300}, Vector2{2990, 2590}}) {
            agent.position = place;
            remote.Tick();
            // Three pixels stay inside the rectangle, whose margin is 12.5 of 100. The view must
            // keep its middle on the place of arrival, and even a brittle link must hold.
            agent.position = place + Vector2{-3, 0};
            remote.Tick();
            EXPECT_TRUE(remote.GetTrackedAgent().IsValid()) << style;
            EXPECT_EQ(remote.GetBackground().GetName(), place.x < 1000 ? "plain.blk" : "round.blk") << style;
            EXPECT_EQ(remote.GetCentre().x, int32_t(place.x)) << style;
        }
    }
}

// As when a script asks the pointer to let go: in a place where it fits, and the agent hears of it.
TEST_F(Cameras, LeaveBehindWhatThePointerHolds) {
    game.Write("Images/hand.s16", MakeSpriteFile(1, {MakePlainImage(8, std::vector<uint16_t>(64, 5))}));
    DirectoryManager::ReadFromConfigurationFiles();
    int32_t room = -1;
    // Its floor is at 2500, which decides below whether the stone fits.
    ASSERT_TRUE(theWorld->GetMap().AddRoom(plain, 0, 1000, 2000, 2000, 2500, 2500, room));
    // Leaves a 5 in the notes whenever the stone is dropped.
    InstallScript({2, 1, 2, ScriptEvent::Drop}, "testnote 5");
    const AgentHandle pointer = GetAgentManager().CreatePointer();
    Agent& stone = AddAgent({2, 1, 2}, {200, 2150});
    stone.SetWidth(20);
    stone.SetHeight(20);
    stone.attributes = Agent::Mouseable | Agent::SufferCollisions;
    Agent& followed = AddAgent({2, 1, 1}, {2500, 2300});
    for (const bool isCarriedAlong : {true, false}) {
        Show(plain, {0, 2000});
        camera.StartTracking(followed.GetSelfHandle(), {75, 75}, Camera::Hard, 0);
        pointer.AsAgent().PickUp(stone.GetSelfHandle());
        // So close to the floor, a stone 20 high does not fit and has to be moved when it is let
        // go.
        stone.MoveTo({200, 2495});
        // When carried along, the stone stays with the pointer. Otherwise it is dropped as the
        // camera changes to the other metaroom.
        theWorld->pointerCarriesBetweenMetaRooms = isCarriedAlong;
        EXPECT_TRUE(camera.FollowTrackedAgent());
        EXPECT_EQ(stone.GetCarrier().IsValid(), isCarriedAlong);
    }
    // One note from two rounds: the stone that was carried along had no drop to hear of.
    EXPECT_EQ(notes, std::vector{5});
    EXPECT_TRUE(stone.IsInRoomSystem());
}

TEST_F(Cameras, ZoomAroundAPoint) {
    Show(plain, {200, 2100});
    // Off the middle, to show that SetWorldZoom does not zoom around the pointer.
    theInputQueue.PostMouseMove({100, 60});
    camera.SetWorldZoom(2);
    // The middle stays at (400, 2250), and the view shrinks to 200 x 150 around it.
    EXPECT_EQ(camera.GetViewRect(), (Rect{300, 2175, 500, 2325}));
    // The pointer has not moved on the screen, but its place is counted in zoomed pixels, so it
    // halves.
    EXPECT_EQ(theInputQueue.GetMousePosition(), (Point{50, 30}));
    // The point (0, 0) is the corner of the view. It stays, and the view grows to the right and
    // downwards.
    camera.ZoomBy(0.5f, {0, 0});
    EXPECT_EQ(camera.GetViewRect(), (Rect{300, 2175, 700, 2475}));
    camera.ZoomBy(1);
    EXPECT_EQ(camera.GetPosition(), (Point{300, 2175}));
    theInputQueue.Clear();
}

}  // namespace
