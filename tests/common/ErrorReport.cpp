/*
 * Tests how errors are worded, shown and logged. The log has a fixed name and goes to the current
 * directory, so the fixture moves into a temporary folder and the tests read the log there. Hooks
 * supply a fixed system description and version and note in steps when a dialog begins and ends.
 * The dialog's text also goes to stderr, where the tests capture it.
 */
#include "common/ErrorReport.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "common/FlightRecorder.h"
#include "platform/SystemInfo.h"
#include "tests/Support.h"

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::MatchesRegex;
using testing::Not;
using testing::StartsWith;

namespace {

constexpr char logName[] = "quillarks_engine_logfile.txt";

struct ErrorReportTest : testing::Test {
    // The log is closed first, so that one left open by an earlier test does not go on in its old
    // directory; the next message opens a new one here.
    void SetUp() override {
        FlightRecorder::Close();
        std::filesystem::current_path(folder.Path());
        LoadEngineCatalogue();
        ErrorReportHooks hooks;
        hooks.describeSystem = [] { return "system\ndisplay\n"; };
        hooks.describeVersion = [] { return "1.2 (modules)"; };
        hooks.beforeDialog = [this] { steps += "before "; };
        hooks.afterDialog = [this] { steps += "after "; };
        SetErrorReportHooks(hooks);
    }
    // Runs before the members are destroyed, so the log is closed and the directory left before
    // the folder goes.
    void TearDown() override {
        FlightRecorder::Close();
        FlightRecorder::SetMask(mask);
        SetErrorReportHooks({});
        std::filesystem::current_path(before);
    }

    // Initialised when the fixture is constructed, before SetUp changes the directory.
    const std::filesystem::path before = std::filesystem::current_path();
    const int32_t mask = FlightRecorder::GetMask();
    TestFolder folder;
    std::string steps;
};

}  // namespace

TEST_F(ErrorReportTest, MessagesBeginWithTheirSource) {
    EXPECT_EQ(BuildErrorMessage("file_error", 3, "File::Open", "a.wav"), "File::Open\n\nThe file \"a.wav\" is empty");
    // An entry that does not exist gives the catalogue's own exception, not a message with a gap.
    EXPECT_THROW(BuildErrorMessage("file_error", 99, "File::Open"), Catalogue::Err);
    try {
        ThrowErrorMessage("module_error", 1, "World::Read", std::string("net"));
        FAIL();
    } catch (const BasicException& error) {
        EXPECT_THAT(error.what(), AllOf(StartsWith("World::Read\n\n"), HasSubstr("\"net\"")));
    }
}

TEST_F(ErrorReportTest, TheSystemIsDescribed) {
    Catalogue numbers;
    numbers.ReadText("TAG \"build_number\" \"77\" TAG \"port_number\" \"5\"", "numbers");
    theCatalogue.Merge(numbers);
    // The date has the form of ctime, with a blank before a day of one digit: "Thu Jan  1 00:00:00
    // 1970".
    const std::string time = "system\ndisplay\n[A-Z][a-z]+ [A-Z][a-z]+ [ 0-9][0-9] [0-9:]+ [0-9]+";
    const std::string user = platform::GetUserName();
    // Without a user name its dash is left out too. The build and port numbers come from the
    // merged catalogue.
    EXPECT_THAT(GetSystemDescription(),
                MatchesRegex(time + (user.empty() ? "" : " - " + user) + " - 1.2 \\(modules\\) b77 p5"));
}

TEST_F(ErrorReportTest, ADialogIsShownInTheWindowAndLogged) {
    testing::internal::CaptureStderr();
    ShowErrorMessage("It broke", "App::Init");
    EXPECT_THAT(testing::internal::GetCapturedStderr(), StartsWith("App::Init\nIt broke\n\nsystem\ndisplay\n"));
    EXPECT_EQ(steps, "before after ");
    EXPECT_THAT(folder.Read(logName), AllOf(HasSubstr("\nError dialog (App::Init): It broke\nError in: App::Init\n"
                                                      "It broke\n\nsystem\n"),
                                            EndsWith("\nAction: Continue\n")));
}

TEST_F(ErrorReportTest, NobodyThereMeansThatAFailingAgentIsHalted) {
    theCatalogue.Clear();  // the dialog must not depend on its texts
    testing::internal::CaptureStderr();
    bool showAgent = false;
    // With nobody to answer, the question must not wait: the agent is halted and showAgent keeps
    // its value.
    EXPECT_EQ(AskAboutRunError("report", true, showAgent), RunErrorChoice::HaltAgent);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("report"));
    EXPECT_FALSE(showAgent);
}

TEST_F(ErrorReportTest, TheLogKeepsTheChosenCategories) {
    FlightRecorder::SetMask(FlightRecorder::Error);
    FlightRecorder::Log(FlightRecorder::Startup, "not written");
    // A message outside the mask does not even create the file.
    EXPECT_FALSE(std::filesystem::exists(logName));

    FlightRecorder::Log(FlightRecorder::Error, "%s is %d", "one", 1);
    // Written when the first message opens the log, not when the program starts.
    const std::string header = std::string(52, '-') + "\nLOG STARTED system\ndisplay\n";
    EXPECT_THAT(folder.Read(logName), AllOf(StartsWith(header), EndsWith("\n\none is 1\n"), Not(HasSubstr("written"))));
    FlightRecorder::Log(FlightRecorder::Always, "%s", std::string(5000, 'x'));
    // Text beyond 4094 characters is cut off. Always gets past the mask, which allows only Error
    // here.
    EXPECT_THAT(folder.Read(logName), EndsWith("\n" + std::string(4094, 'x') + "\n"));
    // A number for %s does not fit; the log then gets a fixed sentence in place of the message.
    FlightRecorder::Log(FlightRecorder::Always, "%s", 5);
    EXPECT_THAT(folder.Read(logName), EndsWith("\nLog message formatting failed\n"));

    FlightRecorder::Close();
    EXPECT_THAT(folder.Read(logName), HasSubstr("failed\n\nLOG ENDED system\n"));
    const size_t size = folder.Read(logName).size();
    FlightRecorder::Log(FlightRecorder::Error, "next run");
    // The search starts at 1 to skip the first header. Finding the next one exactly at the old
    // size shows that a reopened log is appended to, not overwritten.
    EXPECT_EQ(folder.Read(logName).find(header, 1), size);
}
