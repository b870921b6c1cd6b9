/*
 * Tests the pacer that turns elapsed time into ticks, without real time. The clock it reads is the
 * counter now, and a tick only counts itself, adds tickDuration to that counter and runs a
 * closure, so results are exact. Elapsed time is in milliseconds, the counter in nanoseconds.
 */
#include "app/TickPacer.h"

#include <gtest/gtest.h>

#include "app/App.h"
#include "common/GameClock.h"
#include "common/TickRequests.h"

namespace {

class TickPacing : public testing::Test {
  protected:
    TickPacing() { Reset(); }
    ~TickPacing() override { Reset(); }

    // The ticks of one pass of the main loop.
    int Run(double elapsed) {
        const int before = count;
        const bool ran = pacer.Run(elapsed);
        EXPECT_EQ(ran, count > before);
        return count - before;
    }

    App& app = GetApp();
    int count = 0;
    uint64_t now = 0;
    uint64_t tickDuration = 0;
    std::function<void()> duringTick = [] {};
    TickPacer pacer{[this] {
                        ++count;
                        now += tickDuration;
                        duringTick();
                    },
                    [this] { return now; }};

  private:
    // The clock and the requests are global, so they are reset both before and after a test.
    void Reset() {
        theClock.myBaseTickInterval = theClock.myWorldTickInterval = 50;
        theClock.myWorldRunning = true;
        theClock.mySingleStepRequested = theClock.myFastestTicks = theTickRequests.myTerminationSignalled = false;
    }
};

}  // namespace

TEST_F(TickPacing, RunsOneTickForEachPeriod) {
    int ticks = 0;
    // Frames of a display that does not quite fit.
    for (int frame = 0; frame < 6000; ++frame) ticks += Run(1000 / 59.94);
    // 6000 frames last about 100100.1 ms, which holds 2002 periods of 50 ms. Losing the fraction
    // of a period at each frame would give fewer.
    EXPECT_EQ(ticks, 2002);
}

TEST_F(TickPacing, DropsWhatAStallHasLeftOver) {
    struct Case {
        int32_t interval;
        double stall;
        int ticks;
        double rest;  // until the next tick is due
    };
    // A pass makes up for 200 ms at most: 4 ticks of 50 or 40 of 5. Further whole periods are
    // dropped but the fraction stays: 1020 is 20 periods and 20 ms, so the next tick is due in 30.
    const Case cases[] = {
        {50, 200, 4, 50}, {50, 1020, 4, 30}, {100, 1000, 2, 100}, {5, 1000, 40, 5}, {200, 990, 1, 10}};
    for (const Case& test : cases) {
        theClock.myWorldTickInterval = test.interval;
        EXPECT_EQ(Run(test.stall), test.ticks) << test.interval;
        EXPECT_EQ(Run(test.rest - 1), 0) << test.interval;
        EXPECT_EQ(Run(1), 1) << test.interval;
    }
    // Scripts may ask for days between two ticks.
    theClock.myBaseTickInterval = 1'000'000'000;
    theClock.myWorldTickInterval = 1;
    EXPECT_EQ(Run(100'000'000), 5);
}

TEST_F(TickPacing, LeavesTimeForInputWhenTicksAreSlow) {
    tickDuration = 30'000'000;
    // Four ticks are due, but two of 30 ms use up the time for this pass, as does a single one of
    // 80 ms below.
    EXPECT_EQ(Run(200), 2);
    tickDuration = 80'000'000;
    EXPECT_EQ(Run(200), 1);
    // The time that it took is not owed either.
    tickDuration = 0;
    EXPECT_EQ(Run(0), 0);
}

TEST_F(TickPacing, StopsWhenATickStopsTheWorldOrEndsTheProgram) {
    duringTick = [&] { theClock.myWorldRunning = false; };
    EXPECT_EQ(Run(200), 1);
    EXPECT_EQ(Run(200), 0);
    theClock.myWorldRunning = true;
    duringTick = [&] { theTickRequests.myTerminationSignalled = true; };
    EXPECT_EQ(Run(200), 1);
    EXPECT_EQ(Run(200), 0);
}

TEST_F(TickPacing, StepsOneTickAtATime) {
    theClock.myWorldRunning = false;
    theClock.mySingleStepRequested = true;
    // A requested step runs at once, though only 10 of 50 ms have passed, and uses up the request.
    EXPECT_EQ(Run(10), 1);
    EXPECT_EQ(Run(500), 0);
    theClock.myWorldRunning = true;
    // Time that passed while the world stood still does not count, so a full 50 ms are needed.
    EXPECT_EQ(Run(49), 0);
    EXPECT_EQ(Run(1), 1);
}

TEST_F(TickPacing, RunsAsFastAsItCanWhenAsked) {
    theClock.myFastestTicks = true;
    for (int pass = 0; pass < 5; ++pass) EXPECT_EQ(Run(0.01), 1);
    theClock.myWorldRunning = false;
    EXPECT_EQ(Run(100), 0);
}
