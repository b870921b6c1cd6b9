#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "tests/engine/RunningGame.h"

using testing::HasSubstr;
using testing::Not;

namespace {

// With its own scripts, and what else lies beside them.
void StartWithScripts(RunningGame& game) {
    std::filesystem::copy(GetSourcePath("games/least/scripts"), game.GetDirectory() + "/Bootstrap",
                          std::filesystem::copy_options::recursive);
    game.Start();
    while (!testing::Test::HasFailure() && game.Run("outs wnam") != "Garden") continue;
}

// What stands between ``` in a section of the README.
std::vector<std::string> ReadExamples(const std::string& section) {
    std::ifstream file(GetSourcePath("README.md"));
    std::vector<std::string> examples;
    bool isInSection = false, isInExample = false;
    for (std::string line; std::getline(file, line);) {
        if (!isInExample && line.starts_with("## ")) isInSection = line == "## " + section;
        if (!isInSection) continue;
        if (line == "```") {
            isInExample = !isInExample;
            if (isInExample) examples.emplace_back();
        } else if (isInExample) {
            examples.back() += line + "\n";
        }
    }
    return examples;
}

}  // namespace

// Everybody's first game begins as a copy of it.
TEST(LeastGame, StartsWithoutAnyError) {
    RunningGame game;
    game.Write("user.cfg", "FullScreen 0\nRenderer sdl\nWarnSoftwareRendering 0\n");
    StartWithScripts(game);
    game.Run("enum 2 5 1 mesg wrt+ targ 0 0 0 0 next");
    // Until the timer has come, too.
    while (!HasFailure() && std::stoi(game.Run("outv wtik")) < 50) continue;
    EXPECT_EQ(game.Run("enum 2 5 1 doif room targ ne -1 outs \"at home\" endi next"), "at home");
    game.Run("quit");
    EXPECT_EQ(game.WaitForEnd(), 0);
    EXPECT_THAT(game.Read("quillarks_engine_logfile.txt"), Not(HasSubstr("rror")));
}

// The first one writes line by line what its comments say, the second one is a whole agent.
TEST(LeastGame, RunsWhatTheReadmeTeaches) {
    const std::vector<std::string> examples = ReadExamples("The language in a page");
    ASSERT_EQ(examples.size(), 2u);
    RunningGame game;
    game.Write("Bootstrap/030 pip/pip.zlk", examples[1]);
    StartWithScripts(game);
    std::istringstream lines(examples[0]);
    for (std::string line; std::getline(lines, line);) {
        const size_t comment = line.rfind("* ");
        ASSERT_NE(comment, std::string::npos) << line;
        EXPECT_EQ(game.Run(line), line.substr(comment + 2)) << line;
    }

    // It counts its clicks, until the other agent asks it to begin again.
    for (const char* const count : {"1", "2", "3", "0"}) {
        game.Run("enum 2 6 1 mesg writ targ 0 next");
        while (!HasFailure() && game.Run("enum 2 6 1 outv ov00 next") != count) continue;
    }
    game.Run("ject \"pip.zlk\" 1");
    EXPECT_EQ(game.Run("outv totl 2 6 1"), "0");
}
