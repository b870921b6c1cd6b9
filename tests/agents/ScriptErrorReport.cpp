/*
 * Checks what reaches the standard error stream when a command of a running script throws, and
 * what then becomes of the agent. The second line of the installed script calls an event that
 * throws; the agent is removed, with or without a report, unless it counts as the pointer.
 */
#include <gmock/gmock.h>

#include "common/AuthorSettings.h"
#include "common/Catalogue.h"
#include "tests/agents/AgentTest.h"

using testing::HasSubstr;

namespace {

class ScriptErrorReport : public AgentTest {
  protected:
    ScriptErrorReport() { Install(1000, "testnote 1\ntestevent 2"); }

    // What the user would be shown.
    std::string Fail() {
        ScriptTest::event = [](ZELKMachine&) { throw BasicException("out of order\nat once"); };
        testing::internal::CaptureStderr();
        Start(agent, 1000);
        Update(agent);
        return testing::internal::GetCapturedStderr();
    }
};

TEST_F(ScriptErrorReport, TellsWhatFailedWhere) {
    theCatalogue.ReadText("TAG \"Agent Help 2 3 4\" \"pebble\"", "help");
    const std::string id = std::to_string(agent.uniqueId);
    // The name in brackets comes from the catalogue, under a tag made of the classifier. The mark
    // {@} stands before the command that failed.
    EXPECT_THAT(Fail(), HasSubstr("Error in the agent 2 3 4 (pebble) while it ran the script 2 3 4 1000 "
                                  "with the unique ID " +
                                  id + " \nout of order\nat once\n [testnote 1\n{@}testevent 2]\n\n"));
    EXPECT_FALSE(handle.IsValid());
}

TEST_F(ScriptErrorReport, AsksNobodyWithAutoKill) {
    theAuthorSettings.myAutokill = true;
    const std::string shown = Fail();
    // The setting is global, so it goes back before anything else is checked.
    theAuthorSettings.myAutokill = false;
    EXPECT_EQ(shown, "");
    EXPECT_FALSE(handle.IsValid());
}

TEST_F(ScriptErrorReport, NeverTakesThePointerAway) {
    // The flag alone makes this plain agent count as the pointer.
    agent.kindFlags |= PointerAgentKind;
    EXPECT_THAT(Fail(), HasSubstr("out of order"));
    EXPECT_TRUE(handle.IsValid() && !agent.halted);
    // The script goes on behind the command that has failed.
    EXPECT_TRUE(agent.IsRunningScript());
}

TEST_F(ScriptErrorReport, DoesWithoutTexts) {
    theCatalogue.Clear();
    EXPECT_THAT(Fail(), HasSubstr("out of order"));
}

}  // namespace
