/*
 * Runs the built program as a child process in a copy of a made game, and talks to it through
 * platform requests. The constructor lays out the folder and points the XDG variables of the test
 * process to it, so that child and test find each other; the destructor puts them back. Start
 * forks and waits for the first answer, Run sends scripts, and HasEnded collects the exit code.
 * The process number ties these together: it is zero whenever there is no child left to collect.
 */
#include "tests/engine/RunningGame.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <thread>

#include "platform/Process.h"
#include "tests/Programs.h"

namespace fs = std::filesystem;

namespace {

constexpr const char* gameName = "Testgame";

// The games and the program are looked for beside the running test program.
fs::path GetBuildDirectory() {
    return fs::path(platform::GetProgramPath()).parent_path();
}

// A season of the meadow takes many minutes on a busy machine.
constexpr std::chrono::milliseconds patience = std::chrono::minutes(20);

// True when the condition comes true in time.
template <typename Condition>
bool WaitFor(Condition condition) {
    // The condition is tried before the clock is looked at, so it gets at least one chance. A slow
    // condition can stretch the wait beyond the limit.
    const auto limit = std::chrono::steady_clock::now() + patience;
    while (!condition()) {
        if (std::chrono::steady_clock::now() > limit) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return true;
}

}  // namespace

RunningGame::RunningGame(const std::string& madeGame) {
    // Writing to a program that has just ended would otherwise end the whole test with SIGPIPE;
    // now the write merely fails.
    signal(SIGPIPE, SIG_IGN);
    fs::copy(GetBuildDirectory() / madeGame, GetDirectory(), fs::copy_options::recursive);
    // Tests bring their own scripts, and need no more than an empty world.
    if (madeGame == leastGame) fs::remove_all(GetDirectory() + "/Bootstrap");
    // The dot is the working directory, which Start sets to the folder of the game.
    Write("machine.cfg", "\"Game Name\" " + std::string(gameName) + "\n\"Main Directory\" .\n");
    Write("user.cfg",
          "FullScreen 0\nSplitDirectory 0\nRenderer sdl\nWarnSoftwareRendering 0\nScreenTransitions 0\n"
          "DisableSound 1\n");
    // What SDL's own libraries leave to the system is no fault of the program.
    const std::string knownLeaks = folder.Write("known-leaks.txt", "leak:libdbus\n");
    setenv("LSAN_OPTIONS", ("print_suppressions=0:suppressions=" + knownLeaks).c_str(), 1);
    // The test needs them too: it talks to the program.
    for (const char* const variable : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR"}) {
        // The old value must be saved before it is replaced. A string is made from it, so each
        // variable has to be set before a game is made.
        environmentBefore.emplace_back(variable, getenv(variable));
        const std::string directory = folder / variable;
        fs::create_directories(directory);
        fs::permissions(directory, fs::perms::owner_all);
        setenv(variable, directory.c_str(), 1);
    }
}

RunningGame::~RunningGame() {
    // HasEnded comes first, as it may collect a child that is already gone. After SIGKILL the wait
    // keeps the child from staying behind as a zombie.
    if (process != 0 && !HasEnded()) {
        kill(process, SIGKILL);
        waitpid(process, nullptr, 0);
    }
    for (const auto& [variable, value] : environmentBefore) setenv(variable.c_str(), value.c_str(), 1);
}

// To be called before Start, since the program reads its settings then. The added line comes after
// "SplitDirectory 0" and has to prevail over it. The folder that is returned is only named here,
// not made.
std::string RunningGame::Split() const {
    Write("user.cfg", Read("user.cfg") + "SplitDirectory 1\n");
    const std::string documents = folder / "Documents";
    fs::create_directories(documents);
    folder.Write("XDG_CONFIG_HOME/user-dirs.dirs", "XDG_DOCUMENTS_DIR=\"" + documents + "\"\n");
    return documents + "/Quillarks/" + gameName;
}

void RunningGame::Start(const std::vector<std::string>& arguments, bool (*prepare)()) {
    const std::string program = GetBuildDirectory() / "lantern";
    // The words point into the strings of program and arguments, so these must stay unchanged
    // until execv. The list ends with a null pointer, as execv demands.
    std::vector<char*> words = {const_cast<char*>(program.c_str())};
    for (const std::string& argument : arguments) words.push_back(const_cast<char*>(argument.c_str()));
    words.push_back(nullptr);
    const std::string outputFile = folder / "output.txt";
    const std::string directory = GetDirectory();
    process = ForkFromTest();
    if (process == 0) {
        // O_TRUNC drops the output of an earlier start, so GetOutput tells of the latest one only.
        const int output = open(outputFile.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600);
        dup2(output, STDOUT_FILENO);
        dup2(output, STDERR_FILENO);
        // When any step fails, or prepare returns false, the child leaves with 126. It uses _exit
        // so that it does not run the cleanup of the test it was forked from.
        if (chdir(directory.c_str()) == 0 && (!prepare || prepare())) execv(program.c_str(), words.data());
        _exit(126);
    }
    const auto answers = [] {
        return platform::SendRequest(gameName, "", 1000).outcome == platform::RequestReply::Answered;
    };
    // HasEnded is asked first, so a program that fails at startup ends the wait at once and not
    // after the whole patience.
    ASSERT_TRUE(WaitFor([&] { return HasEnded() || answers(); })) << GetOutput();
    ASSERT_NE(process, 0) << "ended with " << exitCode << "\n" << GetOutput();
}

std::string RunningGame::Run(const std::string& script) const {
    const platform::RequestReply reply = platform::SendRequest(gameName, "execute\n" + script, int(patience.count()));
    EXPECT_EQ(reply.outcome, platform::RequestReply::Answered) << script << "\n" << GetOutput();
    EXPECT_EQ(reply.resultCode, 0u) << reply.text;
    // Who says only what was said before waits for something.
    const auto now = std::chrono::steady_clock::now();
    // A script sent for the first time counts as progress and resets the clock. A test that keeps
    // asking the same question for more than twenty minutes gets the exception.
    if (said.insert(script).second) lastNews = now;
    if (now - lastNews > patience) throw std::runtime_error("Waits in vain: " + script + "\n" + reply.text);
    return reply.text;
}

// Only for a running program: with process at zero, kill would send the signal to the whole
// process group of the test.
void RunningGame::SendSignal(int number) const {
    kill(process, number);
}

int RunningGame::WaitForEnd() {
    EXPECT_TRUE(WaitFor([this] { return HasEnded(); })) << GetOutput();
    return exitCode;
}

bool RunningGame::HasEnded() {
    int status;
    // waitpid gives 0 while the child runs, and then the answer is false. With no child the answer
    // is true, so asking again after the end does no harm.
    if (process == 0 || waitpid(process, &status, WNOHANG) != process) return process == 0;
    process = 0;
    exitCode = WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    return true;
}

// The sixth number of statm is data and stack in pages. With 1000 pages of 4096 bytes and
// 1,000,000 bytes more, the limit becomes 5,096,000.
void RunningGame::LimitMemory(size_t bytes) const {
    std::ifstream file("/proc/" + std::to_string(process) + "/statm");
    size_t dataPages = 0;
    for (int number = 1; number <= 6; ++number) file >> dataPages;
    const rlimit limit = {dataPages * size_t(sysconf(_SC_PAGESIZE)) + bytes, RLIM_INFINITY};
    prlimit(process, RLIMIT_DATA, &limit, nullptr);
}

double RunningGame::GetTimeUsed() const {
    std::ifstream file("/proc/" + std::to_string(process) + "/stat");
    std::string field;
    double ticks = 0;
    // The name of the program, the second field, has no blanks.
    for (int number = 1; file >> field && number <= 15; ++number)
        if (number >= 14) ticks += std::stod(field);
    // Fields 14 and 15 are the time in the program and in the kernel, in clock ticks: 200 and 50
    // at 100 ticks a second give 2.5 seconds.
    return ticks / double(sysconf(_SC_CLK_TCK));
}
