/*
 * Pins the random number generator to a known series for a seed and checks that integer and float
 * draws keep to their bounds.
 */
#include "common/Random.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>

TEST(Random, ASeedGivesItsSeries) {
    SeedRandom(0);
    EXPECT_EQ(NextRandom(), 1013904223u);
    EXPECT_EQ(NextRandom(), 1013904223u * 1664525u + 1013904223u);
    SeedRandom(0);
    EXPECT_EQ(RandomInteger(0, 1), 0);
    // The draw above took exactly one number, so this is the second of the series again.
    EXPECT_EQ(NextRandom(), 1013904223u * 1664525u + 1013904223u);
}

TEST(Random, DrawsStayWithinTheirRange) {
    constexpr int32_t smallest = std::numeric_limits<int32_t>::min(), largest = std::numeric_limits<int32_t>::max();
    SeedRandom(7);
    int counts[10] = {};
    for (int i = 0; i < 20000; ++i) {
        // The bounds may come in either order, and both can be drawn here.
        const int32_t value = RandomInteger(10, 1);
        ASSERT_TRUE(value >= 1 && value <= 10);
        ++counts[value - 1];
        ASSERT_EQ(RandomInteger(5, 5), 5);
        ASSERT_NE(RandomInteger(smallest, largest), largest);
        const float real = RandomFloat(2.0f, -1.0f);
        ASSERT_TRUE(real >= -1.0f && real < 2.0f);
        // The two are neighbours: nothing lies between them.
        ASSERT_EQ(RandomFloat(16777216.0f, 16777218.0f), 16777216.0f);
    }
    // Ten values share 20000 draws, about 2000 each; 1800 leaves room for chance.
    EXPECT_GT(*std::min_element(counts, counts + 10), 1800);
    EXPECT_EQ(RandomFloat(1.0f, 1.0f), 1.0f);
}
