/*
 * Lets balls fall, bounce, roll and slide through rooms built for each test, and looks at where
 * they end up. The fixture empties the world's map; AddMetaRoom and AddRoom then fill it, AddBall
 * places a ball, and Update is called on it directly for each tick. Places name the upper left
 * corner and y grows downwards, so a larger y is lower. Many checks allow a small tolerance,
 * because places are floats.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "common/Random.h"
#include "tests/agents/AgentTest.h"
#include "world/map/Map.h"

using testing::ElementsAre;

namespace {

// A vehicle as far as its passengers know.
class Cabin : public Agent {
  public:
    Cabin() { kindFlags |= VehicleKind; }
    FloatRect GetCabin() const override { return {position.x, position.y, position.x + 200, position.y + 100}; }
    // No room of the map is meant: the number shows that the answer has come from the vehicle.
    int32_t GetCabinRoom() const override { return 77; }
};

class AgentPhysics : public AgentTest {
  protected:
    // Starts from an empty map, so that the rooms of a test are the only ones. EXPECT is used here
    // and in the helpers because GoogleTest's ASSERT works only in functions that return void,
    // which constructors and these helpers are not.
    AgentPhysics() {
        map.Clear();
        EXPECT_TRUE(map.SetSize(20'000, 20'000));
    }

    int32_t AddMetaRoom(int32_t x, int32_t y, int32_t width, int32_t height) {
        int32_t id = -1;
        EXPECT_TRUE(map.AddMetaRoom(x, y, width, height, "", id));
        return id;
    }
    int32_t AddRoom(int32_t metaRoom, int32_t left, int32_t right, int32_t top, int32_t leftFloor, int32_t rightFloor) {
        int32_t id = -1;
        // The ceiling gets the same height at both ends and is level; only the floor may slope.
        EXPECT_TRUE(map.AddRoom(metaRoom, left, right, top, top, leftFloor, rightFloor, id));
        return id;
    }
    static Agent& AddBall(Vector2 place, float size = 20) {
        Agent& ball = AddAgent({2, 3, 5}, place);
        ball.SetWidth(size);
        ball.SetHeight(size);
        // Set again after the size, so that the place holds for the ball as it now is.
        ball.MoveTo(place);
        ball.attributes = Agent::SufferCollisions | Agent::SufferPhysics;
        ball.SetElasticity(50);
        ball.SetFriction(10);
        return ball;
    }
    static void Run(Agent& ball, int32_t ticks) {
        while (ticks-- > 0) ball.Update();
    }
    // The last row the ball covers: 20 high at y = 100, it reaches down to 119. For the same
    // reason its right edge lies at x + 19.
    static float GetBottom(const Agent& ball) { return ball.position.y + ball.height - 1; }

    Map& map = theWorld->GetMap();
};

TEST_F(AgentPhysics, FallsWithoutWallsAndFliesWithoutWeight) {
    Agent& ball = AddBall({1000, 1000});
    ball.attributes = Agent::SufferPhysics;
    ball.velocity = {2, 0};
    Run(ball, 10);
    EXPECT_EQ(ball.position.x, 1020);
    // Matches a pull of 0.3 per tick: 0.3 * 10 * 10 / 2 = 15. Adding the whole new speed in each
    // tick would give 16.5, and the old speed 13.5, both outside the tolerance.
    EXPECT_NEAR(ball.position.y, 1000 + 0.15 * 100, 0.01);
    ball.attributes = 0;
    ball.velocity = {1, -1};
    Run(ball, 10);
    EXPECT_EQ(ball.position.x, 1030);
}

TEST_F(AgentPhysics, BouncesLowerAndLowerAndLiesStill) {
    const int32_t metaRoom = AddMetaRoom(1000, 1000, 1000, 500);
    AddRoom(metaRoom, 1000, 1500, 1000, 1400, 1400);
    AddRoom(metaRoom, 1500, 2000, 1000, 1400, 1400);
    Install(ScriptEvent::Collision, "testnote 1", {2, 3, 5});
    Agent& ball = AddBall({1100, 1100});
    ball.velocity = {6, 0};
    float highest = 1100;
    int32_t bounces = 0;
    for (int32_t tick = 0; tick < 2000; ++tick) {
        const float before = ball.velocity.y;
        ball.Update();
        EXPECT_LT(GetBottom(ball), 1400);
        // The ball has just passed the top of its flight. Each top may be at most 1 above the one
        // before, or the ball would gain height from bouncing.
        if (before <= 0 && ball.velocity.y > 0) {
            EXPECT_GE(ball.position.y, highest - 1);
            highest = ball.position.y;
        }
        bounces += before > 0 && ball.velocity.y < 0;
    }
    EXPECT_GT(bounces, 3);
    EXPECT_TRUE(ball.resting);
    EXPECT_EQ(ball.lastWall, FloorSide);
    EXPECT_NEAR(GetBottom(ball), 1400, 0.25);
    // It has rolled over the seam between the rooms.
    EXPECT_GT(ball.position.x, 1500);
    // Also empties the notes, so that the check at the end sees only collisions from the long
    // rest.
    EXPECT_GT(TakeNotes().size(), 3u);

    const Vector2 place = ball.position;
    Run(ball, 20'000);
    EXPECT_EQ(ball.position, place);
    EXPECT_TRUE(TakeNotes().empty());
}

// On a floor of many pieces a ball rolls as far as on one of a single piece.
TEST_F(AgentPhysics, RollsOverTheJointsOfRooms) {
    const int32_t metaRoom = AddMetaRoom(0, 0, 4000, 1000);
    AddRoom(metaRoom, 0, 4000, 0, 400, 400);
    // Forty rooms of 100 make the same floor 500 further down, and the second ball starts 500
    // lower to match.
    for (int32_t left = 0; left < 4000; left += 100) AddRoom(metaRoom, left, left + 100, 500, 900, 900);
    // The ball starts with its bottom at 379 or 339 above a floor at 400, once for a short fall
    // and once for a longer one.
    for (const float height : {390, 350}) {
        Agent& smooth = AddBall({50, height - 30});
        Agent& jointed = AddBall({50, height - 30 + 500});
        for (Agent* const ball : {&smooth, &jointed}) {
            ball->velocity = {12, 0};
            ball->SetFriction(1);
            Run(*ball, 3000);
            EXPECT_TRUE(ball->resting);
        }
        // Makes sure that the ball has come far enough to cross several joints, without which the
        // comparison would say little.
        EXPECT_GT(smooth.position.x, 500);
        EXPECT_NEAR(smooth.position.x, jointed.position.x, 2) << height;
    }
}

TEST_F(AgentPhysics, RollsDownhillUnlessFrictionHoldsIt) {
    const int32_t metaRoom = AddMetaRoom(0, 0, 2000, 1000);
    // The floor drops 400 over a length of 1000 and then runs level, so a ball that rolls ends
    // beyond 990, while a held one stays near 200.
    AddRoom(metaRoom, 0, 1000, 0, 300, 700);
    AddRoom(metaRoom, 1000, 2000, 0, 700, 700);
    for (const auto& [friction, rolls] : {std::pair(0, true), {5, true}, {60, false}, {100, false}}) {
        Agent& ball = AddBall({200, 330});
        ball.SetElasticity(0);
        ball.SetFriction(friction);
        Run(ball, 3000);
        EXPECT_EQ(ball.position.x > 990, rolls) << friction << ": " << ball.position.x;
        if (!rolls) {
            EXPECT_TRUE(ball.resting);
            EXPECT_NEAR(ball.position.x, 200, 3);
        }
    }
}

// However steep, and however far from the corner of the map, where places are less exact.
TEST_F(AgentPhysics, SlidesDownEverySlope) {
    // Near 60,000 neighbouring floats lie 1/256 apart, which is coarse beside the small steps of a
    // ball on a gentle slope.
    ASSERT_TRUE(map.SetSize(80'000, 80'000));
    const int32_t metaRoom = AddMetaRoom(50'000, 40'000, 20'000, 20'000);
    for (int32_t number = 0; number < 18; ++number) {
        // The drops run from 11 to 640 over the 18 rooms. The next room's floor begins again at
        // 41,000, which leaves a step for the ball to stop at.
        const int32_t left = 50'000 + number * 1000, drop = 11 + number * 37;
        AddRoom(metaRoom, left, left + 1000, 40'000, 41'000, 41'000 + drop);
        Agent& ball = AddBall({float(left + 100), 40'900});
        ball.SetFriction(0);
        ball.SetElasticity(0);
        Run(ball, 5000);
        // The right edge of a ball of 20 is at x + 19, and it should come to lie at the room's
        // right side.
        EXPECT_NEAR(ball.position.x + 19, left + 1000, 10) << number;
        EXPECT_NEAR(GetBottom(ball), 41'000 + drop, 15) << number;
    }
}

TEST_F(AgentPhysics, SwingsInAValleyForEver) {
    ASSERT_TRUE(map.SetSize(80'000, 80'000));
    const int32_t metaRoom = AddMetaRoom(60'000, 60'000, 2000, 2000);
    AddRoom(metaRoom, 60'000, 61'000, 60'000, 61'000, 61'333);
    AddRoom(metaRoom, 61'000, 62'000, 60'000, 61'333, 61'000);
    for (const int32_t elasticity : {0, 30, 100}) {
        Agent& ball = AddBall({60'200, 60'900});
        ball.SetFriction(0);
        ball.SetElasticity(elasticity);
        for (int32_t tick = 0; tick < 100'000; ++tick) {
            ball.Update();
            // The valley's lowest point is 61,333; the rest is room for rounding. ASSERT ends the
            // test at the first miss, where EXPECT could report up to 100,000 of them.
            ASSERT_LT(GetBottom(ball), 61'333.1f) << elasticity << ", tick " << tick;
        }
    }
}

// Whatever happens, nobody leaves the rooms, hangs in the air or trembles.
TEST_F(AgentPhysics, KeepsManyBallsInsideTheirRooms) {
    const int32_t metaRoom = AddMetaRoom(0, 0, 3000, 2000);
    std::vector<int32_t> rooms;
    // Seven heights for six columns: neighbours share the height at their border, so the floor has
    // no steps.
    const int32_t floors[] = {900, 700, 800, 800, 950, 600, 900};
    for (int32_t column = 0; column < 6; ++column) {
        const int32_t left = column * 500;
        rooms.push_back(AddRoom(metaRoom, left, left + 500, 0, floors[column], floors[column + 1]));
    }
    // A fixed seed gives the same balls in each run, so that a failure can be repeated.
    SeedRandom(7);
    const auto choose = [](int32_t low, int32_t high) { return float(RandomInteger(low, high)); };
    std::vector<Agent*> balls;
    for (int32_t number = 0; number < 60; ++number) {
        Agent& ball = AddBall({choose(30, 2900), choose(50, 450)}, choose(5, 60));
        ball.velocity = {choose(-40, 40), choose(-30, 30)};
        // The cycles of 10, 7 and 3 have no common factor, so none of the 60 balls shares its
        // combination with another.
        ball.SetElasticity(number % 10 * 10);
        ball.SetFriction(number % 7 * 15);
        ball.SetAerodynamics(number % 3);
        balls.push_back(&ball);
    }
    for (int32_t tick = 0; tick < 10'000; ++tick)
        for (Agent* const ball : balls) ball->Update();
    for (const Agent* const ball : balls) {
        const Vector2 foot = {ball->position.x + (ball->width - 1) / 2, GetBottom(*ball)};
        // Has to come before the column is worked out: a negative place cannot be turned into a
        // size_t.
        ASSERT_TRUE(foot.x >= 0 && foot.x <= 3000 && ball->position.y >= 0) << foot.x << " " << foot.y;
        const auto column = std::min(size_t(foot.x / 500), size_t(5));
        // The floor below the middle of the ball. At x = 750 it is column 1, halfway from 700 to
        // 800, so 750. The limit of 5 above is for x = 3000, which would give column 6.
        const float floor = std::lerp(float(floors[column]), float(floors[column + 1]), foot.x / 500 - float(column));
        EXPECT_LT(foot.y, floor + 0.01f);
        if (!ball->resting) continue;
        // On a slope a ball may rest on a corner with its middle above the floor, so it counts as
        // hanging only from its own height upwards.
        EXPECT_GT(foot.y, floor - ball->height) << "hangs at " << foot.x << ", size " << ball->width;
    }
}

// Neither in a crevice nor at the edge of a ceiling.
TEST_F(AgentPhysics, DoesNotStayUpWhereNothingHoldsIt) {
    const int32_t metaRoom = AddMetaRoom(0, 0, 1000, 1000);
    int32_t room = -1;
    // Calls the map directly, since the helper makes only level ceilings. The ceiling rises from
    // 300 to 100 and falls again within 60, a narrow gap for a ball of 20.
    ASSERT_TRUE(map.AddRoom(metaRoom, 100, 130, 300, 100, 500, 500, room));
    ASSERT_TRUE(map.AddRoom(metaRoom, 130, 160, 100, 300, 500, 500, room));
    ASSERT_TRUE(map.AddRoom(metaRoom, 400, 500, 100, 100, 500, 500, room));
    ASSERT_TRUE(map.AddRoom(metaRoom, 500, 600, 300, 300, 500, 500, room));
    // The first ball flies up into the gap. The others cover 485 to 504 and 495 to 514, so both
    // meet the edge at 500, where the ceiling drops from 100 to 300.
    for (const Vector2 place : {Vector2{120, 400}, {485, 400}, {495, 400}}) {
        for (const int32_t elasticity : {0, 5, 90}) {
            Agent& ball = AddBall(place);
            ball.SetElasticity(elasticity);
            ball.velocityX.SetFloat(0.3f);
            ball.velocityY.SetFloat(-30);
            Run(ball, 1000);
            EXPECT_NEAR(GetBottom(ball), 500, 0.3f) << place.x << " " << elasticity;
        }
    }
}

TEST_F(AgentPhysics, GoesOnAcrossTheSeamOfAWrappingMetaRoom) {
    const int32_t metaRoom = AddMetaRoom(1000, 0, 1000, 500);
    AddRoom(metaRoom, 1000, 1500, 0, 400, 400);
    AddRoom(metaRoom, 1500, 2000, 0, 400, 400);
    ASSERT_TRUE(map.SetMetaRoomWrap(metaRoom, true));
    Agent& ball = AddBall({1700, 300});
    ball.velocity = {7, 0};
    ball.SetFriction(0);
    ball.SetElasticity(0);
    float travelled = 0;
    for (int32_t tick = 0; tick < 5000; ++tick) {
        const float before = ball.GetCentre().x;
        ball.Update();
        // Counts a step over the seam as the short way: from 1998 to 1005 it is 7 forward, not 993
        // back. At 7 per tick, 5000 ticks make 35,000, or 35 rounds.
        travelled += map.WrappedDeltaX(metaRoom, before, ball.GetCentre().x);
        ASSERT_TRUE(ball.GetCentre().x >= 1000 && ball.GetCentre().x < 2000);
        ASSERT_LT(GetBottom(ball), 400);
    }
    EXPECT_NEAR(travelled, 35'000, 200);
    EXPECT_EQ(ball.velocity.x, 7);
}

TEST_F(AgentPhysics, StaysInTheCabinOfItsVehicle) {
    auto* const vehicle = new Cabin;
    GetAgentManager().RegisterAgent(vehicle->GetSelfHandle());
    vehicle->position = {500, 500};
    Agent& ball = AddBall({550, 520});
    // Put aboard by hand, which takes both the carrier and the movement status.
    ball.carrier = vehicle->GetSelfHandle();
    ball.movementStatus = Agent::InVehicle;
    EXPECT_EQ(ball.GetRoom(), 77);
    EXPECT_TRUE(ball.TestCurrentPosition(true));
    // The cabin reaches from 500 to 700, and a ball at 690 would end at 709.
    EXPECT_FALSE(ball.TestPosition({690, 520}, true));
    // The cabin's floor is at 600 and the ball's bottom at 520 + 19 = 539, which leaves 61.
    EXPECT_NEAR(ball.GetObstacleDistance(FloorSide), 600 - 539, 0.2);
    // The map has no room there, and nobody sees anything outside all rooms.
    EXPECT_FALSE(ball.CanSee(AddBall({600, 520}).GetSelfHandle()));
    ball.velocity = {15, -3};
    Run(ball, 2000);
    EXPECT_TRUE(ball.resting);
    EXPECT_NEAR(GetBottom(ball), 600, 0.25);
    EXPECT_TRUE(ball.position.x > 500 && ball.position.x + 19 < 700);
}

}  // namespace
