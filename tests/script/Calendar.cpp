/*
 * Checks how the world's tick count becomes a time of day, day, season and year, and how it is
 * handed to scripts as a signed number. GetDate sets the tick, asks for the present date and asks
 * again through the words for past dates, which must agree. The tests change the global world and
 * clock, so the fixture makes a new world for each test and puts the clock back afterwards.
 */
#include "common/GameClock.h"
#include "tests/script/ScriptTest.h"
#include "world/World.h"

namespace {

class Calendar : public ScriptTest {
  protected:
    Calendar() { theWorld = std::make_unique<World>(); }
    ~Calendar() override {
        theWorld.reset();
        theClock.myBaseTickInterval = 50;
    }

    // Part of the day, day of the season, season and year.
    static std::string GetDate(uint32_t tick) {
        theWorld->worldTick = tick;
        const std::string now = RunThrough("outv time outs \" \" outv date outs \" \" outv sean outs \" \" outv year");
        // Scripts have signed integers only, so large ticks are passed as negative ones:
        // 4294967295 becomes -1 and still has to mean the same date.
        const std::string then = std::to_string(int32_t(tick));
        EXPECT_EQ(RunThrough("outv hist time " + then + " outs \" \" outv hist date " + then +
                             " outs \" \" outv hist sean " + then + " outs \" \" outv hist year " + then),
                  now);
        return now;
    }
};

}  // namespace

TEST_F(Calendar, CountsTicksOfTheWorld) {
    // A day has 24,000 ticks, a season three days, a year four seasons.
    const std::pair<uint32_t, const char*> cases[] = {
        {0, "0 0 0 0"},      {4799, "0 0 0 0"},   {4800, "1 0 0 0"},   {9600, "2 0 0 0"},           {14400, "3 0 0 0"},
        {19200, "4 0 0 0"},  {24000, "0 1 0 0"},  {71999, "4 2 0 0"},  {72000, "0 0 1 0"},          {216000, "0 0 3 0"},
        {287999, "4 2 3 0"}, {288000, "0 0 0 1"}, {576000, "0 0 0 2"}, {4294967295, "4 0 0 14913"},
    };
    for (const auto& [tick, date] : cases) EXPECT_EQ(GetDate(tick), date) << tick;
}

// Numbers of scripts end at 2147483647. The sun does not jump there.
TEST_F(Calendar, IsNeverNegative) {
    // 2147328000 is 7456 years. Only 155647 ticks are left from there to 2147483647, too few for
    // another year.
    constexpr uint32_t year = 288000, lastWholeYear = 2147328000;
    for (const uint32_t tick : {0u, lastWholeYear - 1, lastWholeYear, 2147483647u, 2147483648u, 4294967294u}) {
        theWorld->worldTick = tick;
        const int32_t now = std::stoi(RunThrough("outv wtik"));
        EXPECT_GE(now, 0) << tick;
        // Whole years may be dropped to keep the number small, but the place within the year has
        // to stay.
        EXPECT_EQ(uint32_t(now) % year, tick % year) << tick;
    }
    theWorld->worldTick = lastWholeYear - 1;
    EXPECT_EQ(RunThrough("outv wtik"), "2147327999");
    // Without a length of the year there is nothing to drop, and the answer is 0.
    theWorld->daysInYear = 0;
    theWorld->worldTick = 2147483648;
    EXPECT_EQ(RunThrough("outv wtik"), "0");
}

TEST_F(Calendar, StandsStillWhenItsLengthsMakeNoSense) {
    theClock.myBaseTickInterval = 1001;
    EXPECT_EQ(GetDate(100000), "0 0 0 0");
    theClock.myBaseTickInterval = 50;
    theWorld->lengthOfSeasonInDays = 0;
    theWorld->numberOfSeasons = 0;
    theWorld->daysInYear = 0;
    // With lengths of zero, day, season and year stay at 0, but the part of the day goes on.
    EXPECT_EQ(GetDate(4800), "1 0 0 0");
}
