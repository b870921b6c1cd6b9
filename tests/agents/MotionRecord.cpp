/*
 * Checks the arithmetic of headings and velocities. Angle 0 is the direction (0, -1) and a quarter
 * turn leads to (1, 0).
 */
#include "agents/MotionRecord.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <numbers>

namespace {

constexpr float Quarter = std::numbers::pi_v<float> / 2;

void ExpectNear(Vector2 found, Vector2 expected) {
    EXPECT_NEAR(found.x, expected.x, 1e-5);
    EXPECT_NEAR(found.y, expected.y, 1e-5);
}

TEST(MotionRecord, KeepsAnglesWithinOneTurn) {
    Heading heading;
    EXPECT_EQ(heading.direction, (Vector2{-4.371139e-8f, -1}));
    heading.Set(0);
    EXPECT_EQ(heading.direction, (Vector2{-4.371139e-8f, -1}));
    const struct {
        float set, angle;
        Vector2 direction;
    } cases[] = {
        {5 * Quarter, Quarter, {1, 0}},
        {-Quarter, 3 * Quarter, {-1, 0}},
        {-1e-9f, 0, {0, -1}},
        {std::numeric_limits<float>::infinity(), 0, {0, -1}},
    };
    // Adding a whole turn to -1e-9 in float rounds to the whole turn itself, which is out of
    // range, so 0 is expected.
    for (const auto& [set, angle, direction] : cases) {
        heading.Set(set);
        EXPECT_NEAR(heading.angle, angle, 1e-5) << set;
        ExpectNear(heading.direction, direction);
    }
    heading.Set(1e30f);  // must end
    EXPECT_TRUE(heading.angle >= 0 && heading.angle < 4 * Quarter);
}

TEST(MotionRecord, TurnsAndSlowsDown) {
    MotionRecord motion;
    motion.facing.Set(4 * Quarter - 0.01f);
    motion.angularVelocity.Set(0.02f);
    motion.angularDamping = 0.5f;
    motion.forwardVelocity = 8;
    motion.forwardDamping = 0.25f;
    motion.Advance();
    // The facing passes the full turn: -0.01 + 0.02 is 0.01. Damping takes its share off
    // afterwards: 0.02 becomes 0.01, and 8 becomes 8 * 0.75 = 6.
    EXPECT_NEAR(motion.facing.angle, 0.01f, 1e-5);
    EXPECT_NEAR(motion.angularVelocity.angle, 0.01f, 1e-5);
    EXPECT_EQ(motion.forwardVelocity, 6);
    // The other way round: the turn gets smaller, not larger.
    motion.angularVelocity.Set(-0.02f);
    motion.Advance();
    EXPECT_NEAR(motion.angularVelocity.angle, 4 * Quarter - 0.01f, 1e-5);
}

TEST(MotionRecord, MovesAlongItsFacing) {
    MotionRecord motion;
    motion.forwardVelocity = 3;
    motion.sidewaysVelocity = 1;
    // Positive sideways velocity points to the left of the facing, here to (-1, 0).
    ExpectNear(motion.GetWorldVelocity(), {-1, -3});
    motion.facing.Set(Quarter);
    ExpectNear(motion.GetWorldVelocity(), {3, -1});
    motion.SetWorldVelocity({5, 2});
    EXPECT_NEAR(motion.forwardVelocity, 5, 1e-5);
    // The facing stays a quarter turn, where sideways means (0, -1), so a y of 2 is -2 sideways.
    EXPECT_NEAR(motion.sidewaysVelocity, -2, 1e-5);
}

TEST(MotionRecord, ChoosesTheNearestRotation) {
    MotionRecord motion;
    motion.rotationCount = 8;
    // 7.6 eighths round to 8, which is rotation 0 again.
    for (const auto& [eighths, index] : {std::pair(0.0f, 0), {0.6f, 1}, {1.4f, 1}, {7.4f, 7}, {7.6f, 0}}) {
        motion.facing.Set(eighths * Quarter / 2);
        EXPECT_EQ(motion.GetRotationIndex(), index) << eighths;
    }
}

}  // namespace
