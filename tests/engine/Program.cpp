/*
 * These tests run the built programs as separate processes and judge them from outside, by exit
 * codes, output, answers to scripts and the files they leave. Most go through RunningGame: it
 * prepares a private game folder, Start returns once the program answers, Run sends scripts, and a
 * signal or "quit" followed by WaitForEnd closes the round. Files that matter at startup must
 * therefore be written before Start. Where a program is expected to end by itself, RunProgram is
 * used instead, as it hands back the exit code and the output together.
 */
#include <gmock/gmock.h>
#include <signal.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <thread>

#include "platform/Process.h"
#include "tests/engine/RunningGame.h"
#include "tests/Programs.h"

using testing::HasSubstr;

TEST(Program, CarriesOutRequestsAndEndsInOrder) {
    RunningGame game;
    game.Write("Bootstrap/000 Switcher/start.zlk", "setv game \"bootstrapped\" 7\n");
    // Older games bring the network module, which is part of the program.
    game.Write("Engine-Rezazuzaz.dll", "");
    // One game object serves all rounds: WaitForEnd must have seen the old process end before
    // Start may replace it.
    for (const int signal : {SIGTERM, SIGINT, SIGHUP}) {
        // The leftover is planted anew before each start, so every round shows that starting
        // clears it, not just the first.
        game.Write("Creature Galleries/crashed.creaturegallery", "left over");
        game.Start();
        EXPECT_EQ(game.Read("Creature Galleries/crashed.creaturegallery"), "");
        EXPECT_EQ(game.Run("outs \"hello\""), "hello");
        EXPECT_EQ(game.Run("outv game \"bootstrapped\""), "7");
        game.SendSignal(signal);
        EXPECT_EQ(game.WaitForEnd(), 0) << game.GetOutput();
    }
    game.Start();
    EXPECT_FALSE(std::filesystem::exists(game.GetDirectory() + "/None")) << "nobody uses the network";
    game.Run("quit");
    EXPECT_EQ(game.WaitForEnd(), 0) << game.GetOutput();
    EXPECT_THAT(game.Read("quillarks_engine_logfile.txt"),
                HasSubstr("ZELK Command Quit has activated from install script"));
}

TEST(Program, SaysWhereItIsStarted) {
    const TestFolder folder;
    const ProgramEnd end =
        RunProgram("lantern", {}, folder.Path(), {{"OZM_UNATTENDED", "1"}, {"XDG_CONFIG_HOME", folder / "config"}});
    // The path is followed by a slash and an empty line, so the text must match to the character.
    EXPECT_THAT(end.output, HasSubstr("There is no game in " + folder.Path() + "/\n\nThe engine is started in"));
}

TEST(Program, SaysHowItIsUsed) {
    const TestFolder folder;
    for (const char* const program : {"lantern", "zelk"}) {
        const ProgramEnd end = RunProgram(program, {"--help"}, folder.Path());
        EXPECT_EQ(end.exitCode, 0) << program;
        EXPECT_THAT(end.output, testing::StartsWith(program));
    }
    // Asking for help must leave no trace: a log or settings file in the working directory would
    // fail this.
    EXPECT_TRUE(std::filesystem::is_empty(folder.Path()));
}

// They send the whole file of an agent, and hear of a word that is in every manual.
TEST(Program, TellsAuthorsWhichRequestTakesAnEventScript) {
    RunningGame game;
    game.Start();
    const TestFolder folder;
    const std::string zelk = std::filesystem::path(platform::GetProgramPath()).parent_path() / "zelk";
    // Goes through the real command line tool, with the script on its standard input. It relies on
    // the quotes around each path, as the folder names may hold blanks, and on the game started
    // above still running.
    const auto send = [&](const std::string& script) {
        const std::string file = folder.Write("script.zlk", script);
        // The order of the redirections counts: "2>&1" comes after the output file, so that error
        // messages land in the answer too.
        std::system(("'" + zelk + "' Testgame <'" + file + "' >'" + (folder / "answer") + "' 2>&1").c_str());
        return folder.Read("answer");
    };
    EXPECT_THAT(send("outv 1\nscrp 2 5 1 1\nendm\n"), HasSubstr("zelk Testgame \"scrp FAMILY GENUS SPECIES EVENT\""));
    // This script is wrong as well, but has no event header, so the hint about events would only
    // mislead.
    EXPECT_THAT(send("outv 1 hop\n"), testing::Not(HasSubstr("FAMILY")));
}

TEST(Program, LeavesAloneWhatThePlayerWritesIntoItsSettings) {
    RunningGame game;
    game.Start();
    const std::string settings = "# Tomorrow\nLanguage de\nFullScreen 1\nSplitDirectory 0\n";
    game.Write("user.cfg", settings);
    game.SendSignal(SIGTERM);
    EXPECT_EQ(game.WaitForEnd(), 0);
    // The program may add lines of its own behind these, but must keep the player's comment, order
    // and values as they were.
    EXPECT_THAT(game.Read("user.cfg"), testing::StartsWith(settings));
}

// In a game that only the administrator can change.
TEST(Program, FindsAPlaceForUsersWithoutDocuments) {
    namespace fs = std::filesystem;
    RunningGame game;
    // Split gives "Documents/Quillarks/Testgame"; two steps up is the documents folder itself. It
    // is still empty, which fs::remove needs.
    const fs::path documents = fs::path(game.Split()).parent_path().parent_path();
    fs::remove(documents);
    // Read only after the game was made, because its constructor points XDG_DATA_HOME to a folder
    // of its own.
    const std::string place = std::string(getenv("XDG_DATA_HOME")) + "/quillarks/Quillarks/Testgame/";
    // The first round has no documents folder. At its end a world is put into the substitute place
    // and the documents folder is made, so the second round must choose between the two and stay
    // with the world.
    for (const bool haveDocuments : {false, true}) {
        game.Start();
        EXPECT_THAT(game.GetOutput(), HasSubstr("user data under " + place + "\n"));
        game.SendSignal(SIGTERM);
        EXPECT_EQ(game.WaitForEnd(), 0);
        // Who gets documents later keeps his worlds.
        fs::create_directories(place + "My Worlds/Garden");
        if (!haveDocuments) fs::create_directory(documents);
    }
}

TEST(Program, TicksTwentyTimesASecondAndSleepsInBetween) {
    using Clock = std::chrono::steady_clock;
    RunningGame game;
    game.Start();
    const auto getTick = [&] { return std::stoi(game.Run("outv wtik")); };
    const auto getSecondsSince = [](Clock::time_point start) {
        return std::chrono::duration<double>(Clock::now() - start).count();
    };
    // A busy machine may cost some ticks; there are never more, but for one that was late. Sooner or later they all
    // come: the time limit of the tests ends this when they don't.
    for (double rate = 0; rate < 15;) {
        // Times are taken on both sides of the first request, since the tick was read somewhere
        // between them. The longer span serves the upper bound and the shorter one the rate, so a
        // slow answer does not count against the program.
        const auto beforeFirst = Clock::now();
        const int firstTick = getTick();
        const auto afterFirst = Clock::now();
        const double timeUsed = game.GetTimeUsed();
        std::this_thread::sleep_for(std::chrono::seconds(2));
        const double seconds = getSecondsSince(afterFirst);
        // Less than a quarter of one processor: about half a second of work in the two seconds of
        // sleep.
        EXPECT_LT(game.GetTimeUsed() - timeUsed, seconds / 4);
        const int ticks = getTick() - firstTick;
        // Two seconds allow 20 * 2 + 2 = 42 ticks. With 40 ticks the rate is 20 and the loop ends;
        // with 28 it is 14 and the measurement is repeated.
        EXPECT_LE(ticks, getSecondsSince(beforeFirst) * 20 + 2);
        rate = ticks / seconds;
    }
}

TEST(Program, SurvivesEndlessScriptsWithoutProcessFiles) {
    // Tried in a process of its own first, so that the test can be skipped where the system
    // forbids it and the test program itself is left unchanged.
    if (RunInProcess([] { return LoseProcessFiles() ? 0 : 1; }) != 0) GTEST_SKIP() << "not allowed here";
    RunningGame game;
    game.Start({}, LoseProcessFiles);
    // The request stores this text in va01 and then runs it. The text names va01 as the script to
    // run in turn, so the nesting has no end of its own.
    const std::string again = "sets va02 zelk 1 0 0 0 va01 0 0 va09";
    const std::string request = "execute\nsets va01 \"" + again + "\" " + again;
    // Sent directly and not with Run, which would fail the test for a script that reports an
    // error. The limit is 300,000 milliseconds, five minutes.
    EXPECT_THAT(platform::SendRequest("Testgame", request, 300'000).text, HasSubstr("Too many scripts"));
    EXPECT_EQ(game.Run("outs \"still here\""), "still here");
}

TEST(Program, RunsOnceForEachGame) {
    RunningGame game;
    game.Start();
    // In the same session, and in another one or by another user.
    const TestFolder otherSession;
    // A runtime directory is expected to belong to its user alone, so the substitute gets the same
    // permissions as a real one.
    std::filesystem::permissions(otherSession.Path(), std::filesystem::perms::owner_all);
    // The second session has another runtime directory, so the running game must be noticed
    // without the help of files in there.
    for (const std::string& session : {std::string(getenv("XDG_RUNTIME_DIR")), otherSession.Path()}) {
        const ProgramEnd second = RunProgram("lantern", {}, game.GetDirectory(), {{"XDG_RUNTIME_DIR", session}});
        EXPECT_EQ(second.exitCode, 0);
        EXPECT_THAT(second.output, HasSubstr("Testgame is running already."));
    }
    // The refused starts must not have disturbed the game that was there first.
    EXPECT_EQ(game.Run("outs \"still here\""), "still here");
}

TEST(Program, SaysWhatKeepsItFromStarting) {
    // The environment comes last and has a default, so that rows which don't need it can leave it
    // out.
    struct Case {
        const char* name;
        const char* file;
        const char* text;
        int exitCode;
        const char* report;
        std::vector<std::pair<std::string, std::string>> environment = {};
    };
    // Each row spoils one thing and names the report it must bring. In the last row the
    // environment is the cause, and the file is only there to fill the columns.
    const Case cases[] = {
        {"settings", "user.cfg", "one two three", 0, "user.cfg, line 1: one two three"},
        {"folders", "machine.cfg", "\"Main Directory\" nowhere", 0, "NLE0002: The following directory doesn't exist"},
        {"texts", "Catalogue/least.catalogue", "", 1, "CLE0015: Couldn't find Tag \"Agent Categories\""},
        {"module", "engine-other.dll", "", 0, "\"engine-other.dll\" is a second network module"},
        {"screen", "unused", "", 1, "Failed to initialise SDL", {{"SDL_VIDEODRIVER", "none"}}},
    };
    for (const Case& test : cases) {
        // A new game for each row, so that the damage of one cannot cause the report of the next.
        const RunningGame game;
        game.Write(test.file, test.text);
        const ProgramEnd end = RunProgram("lantern", {}, game.GetDirectory(), test.environment);
        EXPECT_EQ(end.exitCode, test.exitCode) << test.name;
        EXPECT_THAT(end.output, HasSubstr(test.report)) << test.name;
    }
    const RunningGame game;
    EXPECT_THAT(RunProgram("lantern", {"--crash-report-dialog", "/a b/report.txt"}, game.GetDirectory()).output,
                HasSubstr("/a b/report.txt"));
    EXPECT_EQ(RunProgram("lantern", {"/p", "1234"}, game.GetDirectory()).output, "");
    EXPECT_EQ(game.Read("zelk.lx"), "");
}

// Nobody but the administrator may write to the folder of the game: what the player has set is kept all the same.
TEST(Program, RemembersSettingsWhereTheGameCannotBeChanged) {
    RunningGame game;
    // Split adds a line to user.cfg, so it has to come before the settings are read for the
    // comparison below.
    const std::string ofUser = game.Split();
    // As good as a folder that cannot be written, even for the administrator.
    std::filesystem::create_directory(game.GetDirectory() + "/split_install_test.tmp");
    const std::string settings = game.Read("user.cfg");
    // Something to report.
    std::filesystem::create_directories(ofUser + "/My Worlds/Startup/Catalogue");
    std::ofstream(ofUser + "/My Worlds/Startup/Catalogue/spoilt.catalogue") << "TAG";
    // The script prints 1 in the first run and 2 in the second: the 2.0 that it passes in the
    // first run has outlived the end of the program.
    for (const char* const scale : {"1", "2"}) {
        game.Start();
        EXPECT_EQ(game.Run("outs vtos ftoi uisc uisc 2.0"), scale);
        game.SendSignal(SIGTERM);
        EXPECT_EQ(game.WaitForEnd(), 0);
    }
    // What was remembered must lie with the user: the file in the folder of the game is the same
    // as before both runs.
    EXPECT_EQ(game.Read("user.cfg"), settings);
    EXPECT_TRUE(std::filesystem::exists(ofUser + "/quillarks_engine_logfile.txt"));
}
