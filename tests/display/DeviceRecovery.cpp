/*
 * Checks when a lost device may be tried again, how failed presents are counted and how long
 * drawing is held off. The times are plain arguments, so no test has to wait.
 */
#include "display/engine/DeviceRecovery.h"

#include <gtest/gtest.h>

namespace {

TEST(DeviceRecovery, SpacesItsAttempts) {
    DeviceRecovery recovery;
    EXPECT_FALSE(recovery.IsAttemptDue(5000));
    recovery.MarkLost();
    EXPECT_TRUE(recovery.IsAttemptDue(5000));
    recovery.RecordAttempt(5000, false);
    EXPECT_TRUE(recovery.IsLost());
    EXPECT_FALSE(recovery.IsAttemptDue(5249));
    EXPECT_TRUE(recovery.IsAttemptDue(5250));
    recovery.RecordAttempt(5250, true);
    EXPECT_FALSE(recovery.IsLost());
    // After the success at 5250 a new loss waits until 6250, unlike the 250 after a failure.
    recovery.MarkLost();
    EXPECT_FALSE(recovery.IsAttemptDue(6249));
    EXPECT_TRUE(recovery.IsAttemptDue(6250));
}

TEST(DeviceRecovery, TellsOfTheFirstFailureInARow) {
    DeviceRecovery recovery;
    EXPECT_TRUE(recovery.RecordFailedPresent(1000));
    EXPECT_FALSE(recovery.RecordFailedPresent(1500));
    // Counted from the first failure: 2000 - 1000, not 2000 - 1500.
    EXPECT_EQ(recovery.GetFailingTime(2000), 1000u);
    recovery.RecordPresent();
    EXPECT_EQ(recovery.GetFailingTime(2100), 0u);
    EXPECT_TRUE(recovery.RecordFailedPresent(2200));
}

TEST(DeviceRecovery, HoldsDrawingOffFromTheLastChangeOn) {
    DeviceRecovery recovery;
    EXPECT_FALSE(recovery.IsHeldOff(0));
    recovery.HoldOff(1000);
    recovery.HoldOff(1100);
    // The second call replaces the first, so the end is 1100 + 250, not 1000 + 250.
    EXPECT_TRUE(recovery.IsHeldOff(1349));
    EXPECT_FALSE(recovery.IsHeldOff(1350));
}

}  // namespace
