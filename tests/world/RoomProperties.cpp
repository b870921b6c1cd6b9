/*
 * Checks how the values of room properties change with time and how they are read.
 * StepRoomProperties works on one property per call and goes through them in turn, so the
 * fixture's Step runs the map until the wanted one has had its turn. The tests set rates and
 * values, step, and compare what GetRoomProperty returns, or they ask the map directly for limits
 * and best neighbours. Heat stands for the properties that are stepped, and the navigable smell
 * for those that hold a sum.
 */
#include <cmath>

#include "tests/world/MapTest.h"

static constexpr int32_t heat = 2;
static constexpr int32_t navigableSmell = 6;

class RoomProperties : public MapTest {
  protected:
    // Other properties are stepped on the way, and a second call for the same one goes through the
    // whole round. A property outside the valid range would never come up, and the loop would not
    // end.
    void Step(int32_t property) {
        while (map.GetNextPropertyIndex() != property) map.StepRoomProperties();
        map.StepRoomProperties();
    }
    float GetValue(int32_t room, int32_t property) {
        // No valid reading is negative, so a value the map failed to fill in stands out.
        float value = -1;
        EXPECT_TRUE(map.GetRoomProperty(room, property, value));
        return value;
    }
};

TEST_F(RoomProperties, HeatSpreadsThroughOpenDoorsOnly) {
    AddDefaultMap();
    // Without gain and loss, diffusion is the only thing that can change the heat.
    ASSERT_TRUE(map.SetPropertyRates(0, heat, 0, 0, 1));
    ASSERT_TRUE(map.SetRoomProperty(1, heat, 1));
    Step(heat);
    // Out of room 1 leads one door, to room 0; room 3 behind the closed door has to wait for the way round.
    const Room& source = *map.GetRoom(1);
    EXPECT_FLOAT_EQ(GetValue(1, heat), 1 - source.transferTotal / 2);
    // Each room moves halfway towards its neighbour, weighted by its own share of the border. What
    // room 1 loses therefore need not equal what room 0 gains.
    EXPECT_FLOAT_EQ(GetValue(0, heat), 0.5f * 300 / map.GetRoom(0)->perimeter);
    EXPECT_EQ(GetValue(2, heat), 0);
    EXPECT_EQ(GetValue(3, heat), 0);
    Step(heat);
    // Heat gets one door further with each step: first room 0, now room 2, and room 3 later still.
    EXPECT_GT(GetValue(2, heat), 0);
    EXPECT_EQ(GetValue(3, heat), 0);
    for (int32_t i = 0; i < 300; ++i) Step(heat);
    for (const int32_t room : {1, 2, 3}) EXPECT_NEAR(GetValue(room, heat), GetValue(0, heat), 0.001);
    // The rooms must have evened out at a real level. Values that had all sunk to zero would pass
    // the check above too.
    EXPECT_GT(GetValue(0, heat), 0.1);
}

TEST_F(RoomProperties, GainTakesUpEmissionsAndLossLetsGo) {
    struct Case {
        const char* name;
        float value, emission, gain, loss, expected;
    };
    // An emission e pulls the value towards e / (1 + e), with the gain as the pace upwards and the
    // loss downwards. In "rise" the goal is 3 / 4, and half the way from 0 is 0.375. In "fall to
    // the emission" the goal is 1 / 2, and 0.8 - 0.3 * 0.5 gives 0.65.
    const Case cases[] = {
        {"decay", 0.5f, 0, 0.1f, 0.2f, 0.4f},
        {"balance", 0.5f, 1, 0.5f, 0, 0.5f},
        {"rise", 0, 3, 0.5f, 1, 0.375f},
        {"fall to the emission", 0.8f, 1, 0, 0.5f, 0.65f},
        {"a negative emission counts as none", 0.5f, -2, 0, 0.2f, 0.4f},
    };
    AddMetaRoom(0, 0, 100, 100);
    AddBox(0, 0, 0, 100, 100);
    for (const Case& entry : cases) {
        SCOPED_TRACE(entry.name);
        ASSERT_TRUE(map.SetPropertyRates(0, heat, entry.gain, entry.loss, 1));
        ASSERT_TRUE(map.SetRoomProperty(0, heat, entry.value));
        ASSERT_TRUE(map.AddPendingEmission(0, heat, entry.emission));
        Step(heat);
        EXPECT_FLOAT_EQ(GetValue(0, heat), entry.expected);
        // The step keeps the old value beside the new one and uses up the emission, so the next
        // case starts without it.
        EXPECT_EQ(map.GetRoom(0)->properties[heat].previousValue, entry.value);
        EXPECT_EQ(map.GetRoom(0)->properties[heat].pendingEmission, 0);
    }
}

// However odd they were, all is well as soon as they are sound again.
TEST_F(RoomProperties, RecoverFromOddRates) {
    AddDefaultMap();
    for (const auto& [change, diffusion] : {std::pair(0.1f, -0.5f), {100.0f, 0.5f}, {0.0f, 100.0f}}) {
        SCOPED_TRACE(diffusion);
        ASSERT_TRUE(map.SetRoomProperty(1, heat, 0.5f));
        ASSERT_TRUE(map.SetPropertyRates(0, heat, change, change, diffusion));
        for (int32_t i = 0; i < 100; ++i) Step(heat);
        // With full loss and no emission, the heat has to drop to zero within a few steps. A NaN
        // left behind by the odd rates would fail the comparison below.
        ASSERT_TRUE(map.SetPropertyRates(0, heat, 1, 1, 0.5f));
        for (int32_t i = 0; i < 3; ++i) Step(heat);
        for (const int32_t id : map.GetRoomIds()) EXPECT_EQ(GetValue(id, heat), 0) << id;
    }
}

// What the step has laid out must follow every change of the map.
TEST_F(RoomProperties, ChangesOfTheMapTakeEffectInTheNextStep) {
    AddMetaRoom(0, 0, 1000, 100);
    // Gaps of 100 keep the rooms apart, so at first there is no door at all.
    for (int32_t i = 0; i < 3; ++i) AddBox(0, i * 200, 0, i * 200 + 100, 100);
    // Type 0 diffuses fully, type 1 not at all.
    for (const int32_t type : {0, 1}) ASSERT_TRUE(map.SetPropertyRates(type, heat, 0, 0, float(1 - type)));
    // Sets every room anew, so one question does not depend on the heat left by the one before.
    const auto spreads = [&](int32_t from, int32_t to) {
        for (const int32_t id : map.GetRoomIds()) map.SetRoomProperty(id, heat, id == from ? 1 : 0);
        Step(heat);
        return GetValue(to, heat) > 0;
    };
    EXPECT_FALSE(spreads(0, 1));
    ASSERT_TRUE(map.SetLinkStrength(0, 1, 100));
    EXPECT_TRUE(spreads(0, 1));
    ASSERT_TRUE(map.SetRoomType(1, 1));  // diffuses nothing
    EXPECT_FALSE(spreads(0, 1));
    ASSERT_TRUE(map.SetRoomType(1, 0));
    ASSERT_TRUE(map.SetLinkStrength(0, 1, 0));
    EXPECT_FALSE(spreads(0, 1));
    // The new room fills the gap between rooms 0 and 1 and gets open doors to both without further
    // calls.
    const int32_t between = AddBox(0, 100, 0, 200, 100);
    EXPECT_TRUE(spreads(0, between));
    EXPECT_TRUE(spreads(between, 1));
    ASSERT_TRUE(map.SetDoorPermeability(between, 1, 0));
    EXPECT_FALSE(spreads(between, 1));
    ASSERT_TRUE(map.DeleteRoom(1));
    EXPECT_TRUE(spreads(0, between));
    map.Clear();
    map.Reset();
    // An empty map must bear stepping too, and a full round ends at the index where it began.
    for (int32_t i = 0; i < Room::PropertyCount; ++i) map.StepRoomProperties();
    EXPECT_EQ(map.GetNextPropertyIndex(), 0);
}

TEST_F(RoomProperties, NavigableValuesAreSeenBetweenZeroAndOne) {
    AddMetaRoom(0, 0, 100, 100);
    AddBox(0, 0, 0, 100, 100);
    ASSERT_TRUE(map.SetRoomProperty(0, navigableSmell, 3));
    // A sum s is read as s / (1 + s), here 3 / 4.
    EXPECT_EQ(GetValue(0, navigableSmell), 0.75f);
    float others = 0;
    // An own emission of 0.2 makes up 2 of the sum of 3, as 1 adds 10. The remaining 1 reads as 1
    // / 2.
    ASSERT_TRUE(map.ReadPropertyWithoutOwnEmission(0, navigableSmell, 0.2f, others));
    EXPECT_FLOAT_EQ(others, 0.5f);
    EXPECT_FALSE(map.ReadPropertyWithoutOwnEmission(0, heat, 0.2f, others));
    ASSERT_TRUE(map.SetRoomProperty(0, navigableSmell, -0.5f));
    EXPECT_EQ(GetValue(0, navigableSmell), 0);

    // Navigable sums cannot be adjusted this way. For heat the result is kept between zero and
    // one, and a NaN becomes zero.
    EXPECT_FALSE(map.AdjustRoomProperty(0, navigableSmell, 1));
    EXPECT_TRUE(map.AdjustRoomProperty(0, heat, 7));
    EXPECT_EQ(GetValue(0, heat), 1);
    EXPECT_TRUE(map.AdjustRoomProperty(0, heat, std::nanf("")));
    EXPECT_EQ(GetValue(0, heat), 0);
    float untouched = 5;
    for (const auto& [room, property] : {std::pair(1, heat), {-1, heat}, {0, 256}, {0, -1}}) {
        EXPECT_FALSE(map.GetRoomProperty(room, property, untouched));
        EXPECT_FALSE(map.SetRoomProperty(room, property, 1));
    }
    EXPECT_EQ(untouched, 5);
}

TEST_F(RoomProperties, TheBestNeighbourBeatsTheRoomItself) {
    AddMetaRoom(0, 0, 1000, 1000);
    const int32_t middle = AddBox(0, 100, 100, 200, 200);
    const int32_t left = AddBox(0, 0, 100, 100, 200);
    const int32_t right = AddBox(0, 200, 100, 300, 200);
    const int32_t above = AddBox(0, 100, 0, 200, 100);
    const int32_t linked = AddBox(0, 500, 500, 600, 600);
    ASSERT_TRUE(map.SetLinkStrength(linked, middle, 10));
    const auto setAll = [&](std::initializer_list<std::pair<int32_t, float>> values) {
        for (const auto& [room, value] : values) ASSERT_TRUE(map.SetRoomProperty(room, heat, value));
    };
    setAll({{middle, 0.5f}, {left, 0.7f}, {right, 0.7f}, {above, 0.8f}, {linked, 0.9f}});
    int32_t found = -1;
    // Direction 0 looks to the sides only, 1 also up and down, 2 also along links, so each finds a
    // higher value than the one before. Left and right are equal at 0.7, and left wins. The lowest
    // is the middle room itself, as all others are warmer.
    for (const auto& [directions, expected] : {std::pair(0, left), {1, above}, {2, linked}}) {
        EXPECT_TRUE(map.FindHighestNeighbour(middle, heat, directions, found));
        EXPECT_EQ(found, expected);
        EXPECT_TRUE(map.FindLowestNeighbour(middle, heat, directions, found));
        EXPECT_EQ(found, middle);
    }
    setAll({{left, 0.5f}, {right, 0.4f}});
    EXPECT_TRUE(map.FindLowestNeighbour(middle, heat, 0, found));
    EXPECT_EQ(found, right);
    // An unknown property still succeeds and names the room itself, while an unknown room fails.
    EXPECT_TRUE(map.FindHighestNeighbour(middle, 999, 0, found));
    EXPECT_EQ(found, middle);
    EXPECT_FALSE(map.FindHighestNeighbour(99, heat, 0, found));
}
