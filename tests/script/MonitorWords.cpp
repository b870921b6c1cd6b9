/*
 * Reads the answers of the creature monitor, which are fields parted by bars: recorded events, the
 * state of a chemical, waiting instincts and acquaintances. Opening a monitor starts a numbered
 * session; from then on changes to chemicals are recorded together with the script that made them.
 * A reader fetches events from a given index with a size limit and finds at the end how many came
 * and where to go on.
 */
#include "creature/CreatureMonitor.h"

#include <gmock/gmock.h>

#include "creature/brain/Brain.h"
#include "script/machine/ResponseStream.h"
#include "tests/script/CreatureWordTest.h"

using testing::EndsWith;
using testing::HasSubstr;
using testing::MatchesRegex;

namespace {

class MonitorWords : public CreatureWordTest {
  protected:
    Creature& creature = MakeCreature({MakeLobe("driv", 2), MakeLobe("no|n", 2, 7)});
};

}  // namespace

TEST_F(MonitorWords, AnswerWithoutAMonitor) {
    const std::string outOfRange = Fail(RunError::OutOfRange);
    // With no monitor the session is 0, and evnt gives back the asked index 7 as the next one.
    // chem takes -1 to 255; evnt refuses a negative index or size.
    CheckFor(creature, {{"outv mon: sesn mon: shut", "0"},
                        {"mon: evnt 7 2048", "MONEVT1|0|0|0|0|0|END|0|7|"},
                        {"mon: chem -1", "MONCHEM1|0|0|0|0|"},
                        {"mon: evnt -1 1 mon: evnt 1 -1", outOfRange + outOfRange},
                        {"mon: chem 256 mon: chem -2", Fail(RunError::NoChemical) + Fail(RunError::NoChemical)}});
    EXPECT_EQ(Ask(agent, "mon: open"), Fail(RunError::TargetNotACreature));
}

TEST_F(MonitorWords, TellWhichScriptChangedWhat) {
    const std::string session = Ask(creature, "mon: open mon: open outv mon: sesn");
    // Chemical 0 leaves no event, so these make two, and the drive change below makes the third.
    EXPECT_EQ(Ask(creature, "chem 0 1 chem 5 0.5 chem 5 0.75"), "");
    Install(700, "rtar 4 0 0 driv 7 0.25");
    Start(agent, 700);
    Update(agent);
    const std::string events = Ask(creature, "mon: evnt 0 10000");
    EXPECT_THAT(events, MatchesRegex("MONEVT1\\|" + session + "\\|1\\|4\\|.*END\\|3\\|3\\|"));
    // The 9 is where the second chem begins in its script, after the nine characters of "chem 0 1
    // ".
    EXPECT_THAT(events, HasSubstr("|CHEM|9|"));
    // The level was 0.5 and cannot pass 1, so of the 0.75 asked for just 0.5 took effect.
    EXPECT_THAT(events, HasSubstr("|5|0.75|0.5|3|"));
    // The driv word stands at 11, behind "rtar 4 0 0 ", in script 700 of agent 2 3 4.
    EXPECT_THAT(events, MatchesRegex(".*\\|DRIV\\|14\\|2\\|3\\|4\\|700\\|[0-9]+\\|11\\|.*")) << "and where in it";
    EXPECT_THAT(events, HasSubstr("|7|155|0.25|0.25|5|7|"));
    // From index 2 one event is left, and 3 comes next. Sixty characters hold no whole event, so
    // the next index stays where it was and nothing is lost.
    EXPECT_THAT(Ask(creature, "mon: evnt 2 10000"), EndsWith("END|1|3|"));
    EXPECT_THAT(Ask(creature, "mon: evnt 0 60"), EndsWith("END|0|0|"));
    EXPECT_THAT(Ask(creature, "mon: chem 155"),
                MatchesRegex("MONCHEM1\\|.*\\|1\\|155\\|3\\|2\\|3\\|4\\|700\\|0.25\\|1\\|.*"));
    EXPECT_THAT(Ask(creature, "mon: chem 5"), HasSubstr("|1|2|"));

    // A response takes as many whole events as it has room for.
    std::array<char, 140> memory;
    ResponseStream response(memory);
    event = [&](ZELKMachine& machine) {
        machine.targ = creature.GetSelfHandle();
        machine.SetOutputStream(&response);
    };
    EXPECT_EQ(RunThrough("testevent 0 mon: evnt 0 10000"), "");
    EXPECT_FALSE(response.HasOverflowed());
    EXPECT_THAT(std::string(response.GetText()), MatchesRegex(".*END\\|[12]\\|[12]\\|"));

    // Opening again after shutting starts a session with another number, so a reader can tell that
    // its old indices no longer hold.
    EXPECT_NE(Ask(creature, "mon: shut mon: open outv mon: sesn"), session);
    EXPECT_EQ(Ask(creature, "mon: shut outv mon: sesn"), "0");
}

TEST_F(MonitorWords, ShowInstinctsAndKnowledge) {
    // The instinct added last comes first. Amounts appear with their sign turned, as they are
    // stored, and unused inputs as four stars.
    CheckFor(creature, {{"mon: insq", "MONINSQ1|0|0|"},
                        {"adin 3 4 0.5 7 adin 1 2 -0.25 9 mon: insq",
                         "MONINSQ1|0|2|noun|2|2|****|0|-1|****|0|-1|1|9|0.25|noun|4|4|****|0|-1|****|0|-1|3|7|-0.5|"},
                        {"mon: know", "MONKNOW1|2|-1|-1|0|-1|-1|0|"}});
    creature.GetBrain().SetDreaming(true);
    EXPECT_THAT(Ask(creature, "mon: insq"), HasSubstr("MONINSQ1|1|2|"));
}
