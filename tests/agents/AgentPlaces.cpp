/*
 * Tries out agents in a small world whose metaroom runs from x 1000 to 2000 and joins at its ends,
 * so that 1990 and 1010 are 20 apart. The tests place boxes by their centres, then question them
 * at once or let them take turns through Update. Where turns are taken, their order can decide the
 * outcome. Impact scripts report through notes, which TakeNotes hands over and clears.
 */
#include <gmock/gmock.h>

#include "tests/agents/AgentTest.h"
#include "world/map/Map.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// A metaroom that wraps, 1000 pixels wide, with two rooms; a wall in the middle stops whoever needs more than 50.
class AgentPlaces : public AgentTest {
  protected:
    // EXPECT stands here because gtest's ASSERT macros cannot be used in a constructor. The
    // members below are initialised before this body runs, so map is already bound. The rooms end
    // at y 400 although the metaroom is 500 high, which leaves a strip that belongs to no room.
    AgentPlaces() {
        map.Clear();
        int32_t left = -1, right = -1;
        EXPECT_TRUE(map.SetSize(20'000, 20'000));
        EXPECT_TRUE(map.AddMetaRoom(1000, 0, 1000, 500, "", metaRoom));
        EXPECT_TRUE(map.AddRoom(metaRoom, 1000, 1500, 0, 0, 400, 400, left));
        EXPECT_TRUE(map.AddRoom(metaRoom, 1500, 2000, 0, 0, 400, 400, right));
        EXPECT_TRUE(map.SetMetaRoomWrap(metaRoom, true));
        EXPECT_TRUE(map.SetDoorPermeability(left, right, 100));
    }
    // With its centre there.
    static Agent& AddBox(Vector2 centre, Classifier kind = {2, 3, 5}, float size = 20) {
        Agent& box = AddAgent(kind);
        box.SetWidth(size);
        box.SetHeight(size);
        // MoveTo takes the upper left corner: a box of 20 centred on (1005, 200) goes to (995,
        // 190).
        box.MoveTo({centre.x - size / 2, centre.y - size / 2});
        return box;
    }

    Map& map = theWorld->GetMap();
    int32_t metaRoom = -1;
};

// The boxes span 995 to 1015 and 1980 to 2000. Less the width of 1000, the second spans 980 to
// 1000 and overlaps the first by 5.
TEST_F(AgentPlaces, AreNearAcrossTheSeam) {
    Agent& left = AddBox({1005, 200});
    Agent& right = AddBox({1990, 200});
    EXPECT_EQ(left.GetMetaRoom(), metaRoom);
    EXPECT_TRUE(left.Touches(right.GetSelfHandle()));
    EXPECT_FALSE(left.Touches(left.GetSelfHandle()));
    EXPECT_TRUE(right.OverlapsRect({998, 195, 1006, 205}));
    EXPECT_FALSE(right.OverlapsRect({1100, 195, 1106, 205}));
    EXPECT_FALSE(right.OverlapsRect({1001, 300, 1006, 305}));
    // Through the seam the centres are 15 apart, 1005 against 990.
    left.range = 20;
    EXPECT_TRUE(left.CanSee(right.GetSelfHandle()));
    left.range = 14;
    EXPECT_FALSE(left.CanSee(right.GetSelfHandle()));
    // Its centre lies beyond the edge.
    left.MoveTo({985, 200});
    EXPECT_EQ(left.GetMetaRoom(), metaRoom);
    left.ShiftIntoWrapRange(metaRoom);
    EXPECT_EQ(left.position.x, 1985);
}

TEST_F(AgentPlaces, MustFitIntoTheRooms) {
    Agent& box = AddBox({1200, 200});
    box.attributes = Agent::SufferCollisions;
    EXPECT_TRUE(box.TestCurrentPosition(false) && box.IsInRoomSystem());
    EXPECT_FALSE(box.TestPosition({1200, 390}, false));
    // The box covers y 190 to 209, so the floor at 400 is 191 away and the ceiling at 0 is 190. A
    // huge number means that nothing was found within range, as happens to the floor once range is
    // 100.
    EXPECT_NEAR(box.GetObstacleDistance(FloorSide), 400 - 209, 0.2);
    EXPECT_NEAR(box.GetObstacleDistance(CeilingSide), 190, 0.2);
    EXPECT_GT(box.GetObstacleDistance(LeftSide), 1e30f);
    box.range = 100;
    EXPECT_GT(box.GetObstacleDistance(FloorSide), 1e30f);

    // The lower edge comes to 405, beyond the floor, so collisions cannot be switched on before
    // the box has moved up to 380.
    box.MoveTo({1200, 385});
    EXPECT_FALSE(box.IsInRoomSystem());
    EXPECT_FALSE(box.SetAttributes(Agent::SufferCollisions));
    ASSERT_TRUE(box.MoveToSafePlaceNearby());
    EXPECT_TRUE(box.IsInRoomSystem());
    EXPECT_NEAR(box.position.y, 380, 1);
    EXPECT_FALSE(box.MoveToSafePlace({9000, 9000}));
    EXPECT_NEAR(box.position.y, 380, 1);
}

TEST_F(AgentPlaces, RememberTheRoomUntilTheMapChanges) {
    Agent& box = AddBox({1200, 200});
    const int32_t room = box.GetRoom();
    EXPECT_GE(room, 0);
    // The box does not move between the two questions, so a room number kept from the first must
    // not outlive this change.
    map.SetMetaRoomWrap(metaRoom, false);
    ASSERT_TRUE(map.DeleteRoom(room));
    EXPECT_EQ(box.GetRoom(), -1);
}

// The search through cells and the one through all agents find the same, in the same order.
TEST_F(AgentPlaces, TellWhoIsInSight) {
    Agent& eye = AddBox({1010, 200});
    eye.range = 100;
    std::vector<AgentHandle> expected;
    for (const float x : {1050, 1960, 1300, 1985}) {
        Agent& seen = AddBox({x, 210}, {2, 4, x == 1985 ? 1 : 2});
        if (x != 1300) expected.push_back(seen.GetSelfHandle());
    }
    for (int32_t number = 0; number < 100; ++number) AddBox({float(1200 + number * 5), 100}, {2, 9, 9});
    // A query that is open at its end lists agents by kind and then by age, so the one of species
    // 1, though made last, comes first.
    std::rotate(expected.begin(), expected.end() - 1, expected.end());

    std::vector<AgentHandle> found;
    GetAgentManager().FindVisible(eye.GetSelfHandle(), {2, 4, 0}, found);
    EXPECT_EQ(found, expected);
    found.clear();
    GetAgentManager().FindVisible(eye.GetSelfHandle(), {0, 4, 0}, found);
    EXPECT_EQ(found.size(), 3u);
    found.clear();
    // A range that covers more cells than there are agents.
    eye.range = 1e7f;
    GetAgentManager().FindVisible(eye.GetSelfHandle(), {2, 4, 0}, found);
    EXPECT_EQ(found.size(), 4u);
}

// Small and large ones, and those across the seam: the same as if each one were asked, in the same order.
TEST_F(AgentPlaces, TellWhoTouches) {
    // The factors scatter the boxes the same way in each run: number 30 is centred on x 1000 +
    // 1110 % 1000 = 1110 and y 1590 % 400 = 390, with size 35. Number 0 spans 650 to 1350, across
    // the seam.
    for (int32_t number = 0; number < 200; ++number)
        AddBox({float(1000 + number * 37 % 1000), float(number * 53 % 400)}, {2, number % 3, number % 5},
               number % 50 == 0 ? 700 : float(5 + number % 100));
    size_t count = 0;
    for (const FloatRect& rectangle : {FloatRect{990, 100, 1010, 120}, {1400, 200, 1401, 201}, {1950, 0, 2040, 90}}) {
        for (const Classifier& query : {Classifier(0, 0, 0), {2, 1, 0}, {2, 1, 3}, {0, 1, 0}}) {
            std::vector<AgentHandle> expected, found;
            GetAgentManager().FindByClassifier(query, expected);
            std::erase_if(expected, [&](const AgentHandle& each) { return !each.AsAgent().OverlapsRect(rectangle); });
            GetAgentManager().FindTouching(query, rectangle, found);
            EXPECT_EQ(found, expected);
            count += found.size();
        }
    }
    // Equal but empty lists would prove nothing, hence a least total.
    EXPECT_GT(count, 30u);
}

TEST_F(AgentPlaces, OfPassengersAreInTheHand) {
    Agent& carrier = AddBox({1200, 100}, {2, 3, 6});
    Agent& other = AddBox({1300, 100});
    // The one was made before the carrier and the other after it: both keep up.
    for (Agent* const passenger : {&agent, &other}) {
        carrier.attributes = Agent::SufferPhysics;
        carrier.velocity = {3, 0};
        carrier.PickUp(passenger->GetSelfHandle());
        Agent& follower = AddBox({1400, 100}, {2, 3, 7});
        follower.attributes = Agent::Floatable;
        follower.floatTarget = passenger->GetSelfHandle();
        passenger->floatDependents.push_back(follower.GetSelfHandle());
        follower.SetMovementStatus(Agent::Floating);
        const Vector2 offset = follower.position - passenger->position;
        for (int32_t tick = 0; tick < 30; ++tick) {
            // The walk goes from the newest agent to the oldest: the follower first, then other,
            // the carrier and agent. Places are compared after the whole walk, when passenger and
            // follower must have caught up whatever their turn was.
            GetAgentManager().ForEachAgent([](Agent& updated) { updated.Update(); });
            ASSERT_EQ(passenger->position + passenger->GetPickUpPoint(-1), carrier.GetCarryPoint(-1, false));
            ASSERT_EQ(follower.position - passenger->position, offset);
        }
        ASSERT_TRUE(passenger->RequestDrop(carrier.GetSelfHandle(), ZELKVar(), ZELKVar(), false));
        EXPECT_EQ(passenger->movementStatus, Agent::Autonomous);
        EXPECT_TRUE(carrier.CanCarry(passenger->GetSelfHandle()));
        carrier.MoveTo({1200, 100});
    }
}

// It floats with another one, or will do so again.
TEST_F(AgentPlaces, FollowAPartnerOverTheSeamOnlyWhileFloating) {
    for (const bool floats : {true, false}) {
        Agent& partner = AddBox({1990, 100}, {2, 3, 6});
        Agent& box = AddBox({1700, 100});
        box.floatTarget = partner.GetSelfHandle();
        partner.floatDependents.push_back(box.GetSelfHandle());
        if (floats) box.SetAttributes(Agent::Floatable);
        partner.MoveBy({20, 0});
        partner.ShiftIntoWrapRange(metaRoom);
        // MoveBy leaves the box at 1700, while the shift by -1000 takes a floating one along to
        // 700, outside the metaroom. Ending the float brings it back.
        EXPECT_EQ(partner.GetCentre().x, 1010);
        EXPECT_EQ(box.GetCentre().x, floats ? 700 : 1700);
        box.SetAttributes(0);
        EXPECT_EQ(box.GetCentre().x, 1700);
    }
}

// The centres are 60 apart through the seam and touch at 20, so at 7 a tick the boxes meet in the
// sixth tick, with the moving one at 1990. It hands over its speed and stays there. Both are of
// the kind with the script, yet one meeting gives one note.
TEST_F(AgentPlaces, ChangeWhenPresencesMeet) {
    Install(ScriptEvent::Impact, "testnote 8", {2, 3, 5});
    Agent& moving = AddBox({1950, 200});
    Agent& still = AddBox({1010, 200});
    for (Agent* const ball : {&moving, &still}) {
        ball->attributes = Agent::Presence;
        ball->SetFriction(0);
    }
    moving.motion.SetWorldVelocity({7, 0});
    for (int32_t tick = 0; tick < 10; ++tick)
        for (Agent* const ball : {&moving, &still}) ball->Update();
    EXPECT_EQ(TakeNotes().size(), 1u);
    EXPECT_NEAR(moving.velocity.x, 0, 0.01);
    EXPECT_NEAR(still.velocity.x, 7, 0.01);
    EXPECT_NEAR(map.WrappedDeltaX(metaRoom, moving.GetCentre().x, 1990), 0, 0.1);
}

// Its scripts set the speed before its turn, or in the middle of it.
TEST_F(AgentPlaces, KeepTheSpeedThatScriptsSetNearOthers) {
    Agent& starter = AddBox({1200, 200});
    Agent& distant = AddBox({1260, 200});
    for (Agent* const ball : {&starter, &distant}) ball->attributes = Agent::Presence;
    starter.motion.forwardVelocity = 4;
    distant.Update();
    starter.Update();
    EXPECT_NEAR(starter.GetCentre().y, 196, 0.01);

    Install(ScriptEvent::Impact, "fvel 7", {2, 3, 5});
    starter.motion.forwardVelocity = 0;
    // Both overlap the starter, now at (1200, 196), so the script sets the speed in the middle of
    // Update, and the rest of that turn must not overwrite it.
    for (const float x : {1190, 1210}) AddBox({x, 196}).attributes = Agent::Presence;
    starter.Update();
    EXPECT_EQ(starter.motion.forwardVelocity, 7);
}

// An older one that the script of the first impact has put there.
TEST_F(AgentPlaces, MeetWhoeverIsMovedIntoTheWayMeanwhile) {
    // mvto takes the corner, so the agent lands on x 1205 to 1225, over the moving box's 1190 to
    // 1210. Two notes from a single Update show that it was met as well.
    Install(ScriptEvent::Impact, "inst testnote 1 rtar 2 3 7 mvto 1205 200", {2, 3, 5});
    AddBox({1500, 200}, {2, 3, 7}).attributes = Agent::Presence;
    AddBox({1210, 200}, {2, 3, 6}).attributes = Agent::Presence;
    Agent& moving = AddBox({1200, 200});
    moving.attributes = Agent::Presence;
    moving.Update();
    EXPECT_THAT(TakeNotes(), testing::ElementsAre(1, 1));
}

TEST_F(AgentPlaces, EndWhereALargeObstacleBegins) {
    Install(ScriptEvent::Impact, "testnote 8", {2, 3, 5});
    for (int32_t number = 0; number < 60; ++number) AddBox({float(1010 + number * 15), 450}, {2, 9, 9});
    // It never looks for others itself.
    AddBox({1500, 250}, {2, 3, 6}, 600).attributes = Agent::Presence;
    Agent& moving = AddBox({1100, 250});
    moving.attributes = Agent::Presence;
    moving.motion.SetWorldVelocity({8, 0});
    // The large box begins at 1500 - 300 = 1200, which stops the other's centre at 1190. That is
    // 90 from the start and no multiple of 8, so the last step must be cut short.
    for (int32_t tick = 0; tick < 100 && TakeNotes().empty(); ++tick) moving.Update();
    EXPECT_NEAR(moving.GetCentre().x, 1190, 0.1);
}

// However long they touch, and though one impact follows the other before its script is over.
TEST_F(AgentPlaces, AreSharedByACrowdThatLivesOn) {
    Install(1000, "testnote 2 testnote 3", {2, 3, 5});
    Install(ScriptEvent::Impact, "testnote 1 call 1000 0 0 testnote 4", {2, 3, 5});
    std::vector<Agent*> crowd;
    for (int32_t number = 0; number < 10; ++number) {
        crowd.push_back(&AddBox({float(1200 + number % 3), 200}));
        crowd.back()->attributes = Agent::Presence;
    }
    for (int32_t tick = 0; tick < 100; ++tick)
        for (Agent* const member : crowd) member->Update();
    for (Agent* const member : crowd) {
        EXPECT_TRUE(member->running);
        // Without Presence no new impacts come, so the scripts can run out. Note 4 follows the
        // call and shows that a caller got to its end.
        member->attributes = 0;
        for (int32_t tick = 0; tick < 100; ++tick) member->Update();
        EXPECT_FALSE(member->IsRunningScript());
    }
    EXPECT_THAT(TakeNotes(), testing::Contains(4));
}

}  // namespace
