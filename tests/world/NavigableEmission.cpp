/*
 * Checks how far and how strongly an emission of a navigable property spreads from its room
 * through doors and links. The tests lay out rooms in the fixture's map, emit an amount and read
 * the raw sums in the rooms, where an emission of 1 puts 10 into its own room. The emission
 * settings belong to no single map, so the tests pick the classic or the other way of spreading
 * through them, and the fixture puts them back afterwards. The last test looks at the written
 * report instead of the sums.
 */
#include <gmock/gmock.h>

#include <cstdlib>

#include "tests/world/MapTest.h"

static constexpr int32_t smell = 6;
static constexpr int32_t flood = 40;

class NavigableEmission : public MapTest {
  protected:
    NavigableEmission() {
        // Rooms of type 0 get full gain, no loss and full diffusion, so only doors, links and
        // distance can weaken what arrives.
        for (const int32_t property : {smell, flood}) map.SetPropertyRates(0, property, 1, 0, 1);
        map.SetSize(20000, 1000);
    }
    ~NavigableEmission() override { Map::GetEmissionSettings() = settings; }

    // Reads the stored sum itself. GetRoomProperty would squeeze a navigable value in between zero
    // and one. The room has to exist, as its pointer is used unchecked.
    float GetSum(int32_t room, int32_t property = smell) { return map.GetRoom(room)->properties[property].value; }
    // The tests count on a fresh map giving metaroom 0 and room ids from 0 upwards, from left to
    // right. Each room touches the next, since one ends where the following begins.
    void AddChain(int32_t count, int32_t metaRoomWidth) {
        AddMetaRoom(0, 0, metaRoomWidth, 100);
        for (int32_t i = 0; i < count; ++i) AddBox(0, i * 100, 0, i * 100 + 100, 100);
    }

    // Copied before the constructor's body runs, so the destructor can restore the settings even
    // after a failed ASSERT has left a test early.
    const EmissionSettings settings = Map::GetEmissionSettings();
};

TEST_F(NavigableEmission, FollowsTheFloorForThirtyRooms) {
    AddChain(70, 7000);
    ASSERT_TRUE(map.SetDoorPermeability(40, 41, 50));
    for (const bool classic : {false, true}) {
        Map::GetEmissionSettings() = {.classic = classic, .compare = false};
        map.EmitNavigableProperty(35, smell, 1);
        // Thirty steps each way are reached: 35 - 30 = 5 and 35 + 30 = 65, while 4 and 66 stay
        // empty. The door from 40 to 41 is half open, so 10 becomes 5 from there on.
        for (const auto& [room, expected] : {std::pair(35, 10.0f),
                                             {34, 10.0f},
                                             {5, 10.0f},
                                             {4, 0.0f},
                                             {40, 10.0f},
                                             {41, 5.0f},
                                             {65, 5.0f},
                                             {66, 0.0f}})
            EXPECT_EQ(GetSum(room), expected) << room;
        map.EmitNavigableProperty(35, smell, -1);
        for (const int32_t id : map.GetRoomIds()) EXPECT_EQ(GetSum(id), 0) << id;
    }
}

// Not even by a rounding: creatures follow the faintest smell.
TEST_F(NavigableEmission, LeavesNothingWhenAllIsTakenBack) {
    AddChain(3, 300);
    for (const float diffusion : {0.8f, 1e10f}) {
        SCOPED_TRACE(diffusion);
        map.SetPropertyRates(0, smell, 1, 0, diffusion);
        // The amounts are taken back in the order they came, not in reverse. Adding and
        // subtracting plain floats that way can leave a tiny remainder.
        for (const float sign : {1.0f, -1.0f})
            for (const float amount : {0.2f, 0.7f, 0.4f}) map.EmitNavigableProperty(1, smell, sign * amount);
        for (const int32_t id : map.GetRoomIds()) EXPECT_EQ(GetSum(id), 0) << id;
    }
}

TEST_F(NavigableEmission, OnlyTheClassicWayAddsUpAlongSeveralPaths) {
    AddMetaRoom(0, 0, 1000, 1000);
    AddBox(0, 0, 0, 100, 100);
    AddBox(0, 500, 0, 600, 100);
    AddBox(0, 500, 500, 600, 600);
    // The rooms do not touch, so these links are the only ways between them.
    for (const auto& [a, b] : {std::pair(0, 1), {1, 2}, {2, 0}}) ASSERT_TRUE(map.SetLinkStrength(a, b, 50));
    map.EmitNavigableProperty(0, smell, 1);
    EXPECT_EQ(GetSum(0), 10);
    EXPECT_EQ(GetSum(1), 5);
    EXPECT_EQ(GetSum(2), 2.5f);  // reached through room 1 first

    map.ClearNavigableProperties();
    EXPECT_EQ(GetSum(0), 0);
    Map::GetEmissionSettings() = {.classic = true, .compare = false};
    map.EmitNavigableProperty(0, smell, 1);
    // Now each path adds its part: room 2 gets 5 straight from room 0 and more through room 1, and
    // some finds its way back to room 0.
    EXPECT_GT(GetSum(0), 10);
    EXPECT_GT(GetSum(2), 5);

    // With both, those of the first way stay.
    map.ClearNavigableProperties();
    Map::GetEmissionSettings() = {.classic = true, .compare = true};
    map.EmitNavigableProperty(0, smell, 1);
    EXPECT_EQ(GetSum(2), 2.5f);
}

// There are more classic ways through them than anybody can wait for.
TEST_F(NavigableEmission, EndsWhereNeighboursAreLinkedInACircle) {
    AddChain(3, 300);
    for (const auto& [a, b] : {std::pair(0, 1), {1, 2}, {2, 0}}) ASSERT_TRUE(map.SetLinkStrength(a, b, 50));
    for (const bool compare : {false, true}) {
        Map::GetEmissionSettings() = {.classic = true, .compare = compare};
        map.EmitNavigableProperty(0, smell, 1);
        // Although the classic way is chosen, the sums are those of a single visit to each room:
        // 10, then half of it, then half again. Taking the emission back must leave nothing
        // either.
        EXPECT_EQ(GetSum(0), 10);
        EXPECT_EQ(GetSum(1), 5);
        EXPECT_EQ(GetSum(2), 2.5f);
        map.EmitNavigableProperty(0, smell, -1);
        for (const int32_t id : map.GetRoomIds()) EXPECT_EQ(GetSum(id), 0) << id;
    }
}

TEST_F(NavigableEmission, GoesRoundAWrappingMetaRoomOnce) {
    AddChain(5, 500);
    ASSERT_TRUE(map.SetMetaRoomWrap(0, true));
    // Rooms 0 and 4 are now neighbours, so both ways from room 2 meet, yet each room may count
    // only once.
    map.EmitNavigableProperty(2, smell, 1);
    for (int32_t id = 0; id < 5; ++id) EXPECT_EQ(GetSum(id), 10) << id;
    map.ClearNavigableProperties();
    Map::GetEmissionSettings() = {.classic = true, .compare = false};
    map.EmitNavigableProperty(2, smell, 1);
    EXPECT_EQ(GetSum(2), 10);
    for (const int32_t id : {0, 1, 3, 4}) EXPECT_EQ(GetSum(id), 20) << id;  // from both sides
}

TEST_F(NavigableEmission, FloodingReachesRoomsAboveAndBelow) {
    AddChain(40, 4000);
    AddMetaRoom(0, 200, 100, 500);
    const int32_t upper = AddBox(1, 0, 200, 100, 300);
    const int32_t lower = AddBox(1, 0, 300, 100, 400);
    // The link halves 10 to 5 on the way into the upper room, and the lower one gets the same 5
    // through the floor between them.
    ASSERT_TRUE(map.SetLinkStrength(0, upper, 50));
    map.EmitNavigableProperty(0, flood, 1);
    EXPECT_EQ(GetSum(lower, flood), 5);
    // Flooding gets 29 steps far from room 0, one less than the smell does along the floor.
    EXPECT_EQ(GetSum(29, flood), 10);
    EXPECT_EQ(GetSum(30, flood), 0);
    map.EmitNavigableProperty(0, smell, 1);
    EXPECT_EQ(GetSum(lower), 0);

    for (const auto& [room, property] : {std::pair(-1, smell), {99, smell}, {0, 256}, {0, -1}})
        map.EmitNavigableProperty(room, property, 1);  // nothing to reach
}

// What goes to the debug output is decided when the process starts, so another one has to write it.
TEST_F(NavigableEmission, ComparisonIsReportedWhenTheMapGoes) {
    // In this style the child starts the program anew and inherits the environment, so the
    // variable has to be set before EXPECT_EXIT.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    setenv("OZM_DEBUG_OUTPUT", "1", 1);
    const auto compare = [&] {
        Map::GetEmissionSettings() = {.classic = false, .compare = true};
        AddChain(3, 300);
        map.EmitNavigableProperty(0, smell, 1);
        // This closes a circle. The first emission gives the same sums in both ways, the second
        // does not, hence 1 divergence in 2 calls, or 50%.
        ASSERT_TRUE(map.SetLinkStrength(0, 2, 100));
        map.EmitNavigableProperty(0, smell, 1);
        map.Clear();
        // Ends the child at once with the expected code, without running the fixture's destructor.
        std::_Exit(0);
    };
    using testing::HasSubstr;
    EXPECT_EXIT(
        compare(), testing::ExitedWithCode(0),
        testing::AllOf(HasSubstr("CA DIVERGENCE: Room 0, CA 6 (protein): Original="),
                       HasSubstr("RECURSIVE_VISITED Implementation:\n  Total Calls:                 2\n"),
                       HasSubstr("  Total Rooms:                 6\n  Avg Rooms/Call:           3.00\n"),
                       HasSubstr("  Rooms Reduction:          +0.0% (3.0 -> 3.0 rooms/call)\n"),
                       HasSubstr("  Calls with Divergence:       1 /       2 ( 50.0%)\n"),
                       HasSubstr("ASSESSMENT: CA value divergence is significant (>15%) - review before using\n")));
    unsetenv("OZM_DEBUG_OUTPUT");
}
