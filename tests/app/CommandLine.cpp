/*
 * Checks how arguments become a mode, a flag and a game's name, and how the path of a crash report
 * is found among them. The first test runs a table of cases through ReadCommandLine and compares
 * the three results.
 */
#include "app/CommandLine.h"

#include <gtest/gtest.h>

TEST(CommandLine, TellsGamesFromScreenSaverModes) {
    using Mode = CommandLine::Mode;
    struct Case {
        std::vector<std::string> arguments;
        Mode mode;
        bool autokill;
        std::string gameName;
        // Comes last with a default, so that only the row about a renamed screen saver has to give
        // it.
        std::string program = "/games/lantern";
    };
    // A mode must be the whole first word, with or without a slash or dash, so "shore" stays a
    // name. Words after it are joined as the name, but what follows a colon is dropped. In the
    // last row the name of the .SCR file beats the argument.
    const Case cases[] = {
        {{}, Mode::Game, false, ""},
        {{"Meadow"}, Mode::Game, false, "Meadow"},
        {{"Deep", "Meadow"}, Mode::Game, false, "Deep Meadow"},
        {{"--autokill"}, Mode::Game, true, ""},
        {{"--autokill", "Meadow"}, Mode::Game, true, "Meadow"},
        // Names may begin with the letters of the modes.
        {{"shore"}, Mode::Game, false, "shore"},
        {{"pond"}, Mode::Game, false, "pond"},
        {{"s"}, Mode::ScreenSaver, false, ""},
        {{"/s"}, Mode::ScreenSaver, false, ""},
        {{"-s", "Meadow"}, Mode::ScreenSaver, false, "Meadow"},
        {{"/p", "1234"}, Mode::Preview, false, "1234"},
        {{"/c:1234"}, Mode::Configuration, false, ""},
        {{"/s", "Meadow"}, Mode::ScreenSaver, false, "Pond 2.0", "/my.games/Pond 2.0.SCR"},
    };
    for (const Case& test : cases) {
        const CommandLine read = ReadCommandLine(test.arguments, test.program);
        const std::string name = test.arguments.empty() ? "nothing" : test.arguments[0];
        EXPECT_EQ(read.mode, test.mode) << name;
        EXPECT_EQ(read.autokill, test.autokill) << name;
        EXPECT_EQ(read.gameName, test.gameName) << name;
    }
}

TEST(CommandLine, FindsTheCrashReport) {
    EXPECT_EQ(FindCrashReportPath({"--crash-report-dialog", "/home/a b/report.txt"}), "/home/a b/report.txt");
    // A quoted path ends at its closing quote, and the rest is ignored.
    EXPECT_EQ(FindCrashReportPath({"--crash-report-dialog", "\"/home/a b/report.txt\" more"}), "/home/a b/report.txt");
    EXPECT_EQ(FindCrashReportPath({"--crash-report-dialog"}), "");
    EXPECT_EQ(FindCrashReportPath({"Meadow"}), "");
}
