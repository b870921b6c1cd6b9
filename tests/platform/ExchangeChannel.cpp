/*
 * Checks the channel through which outside tools send requests to the engine. A tool calls
 * SendRequest; on the other side AnsweringEngine waits on an opened ExchangeChannel in a thread,
 * reads a request and answers it. Tools are played by the test itself or by forked processes,
 * which can be killed in the middle of a request. The channel has files in the private run-time
 * directory, named after the game.
 */
#include "platform/ExchangeChannel.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstring>
#include <functional>
#include <random>
#include <thread>

#include "platform/Files.h"
#include "platform/SystemInfo.h"

using namespace platform;

namespace {

// Answers every request with "reply to REQUEST", and result code 1 for those that begin with "fail".
class AnsweringEngine {
  public:
    explicit AnsweringEngine(ExchangeChannel& channel) : channel(channel) {
        listener = std::thread([this] {
            while (this->channel.WaitForRequest()) {
                const std::string request = this->channel.ReadRequest();
                ++requests;
                this->channel.Answer(request.starts_with("fail"), "reply to " + request);
            }
        });
    }
    ~AnsweringEngine() {
        // Stop ends the wait in the listener, which can then be joined. Close comes last, as the
        // thread uses the channel until then.
        channel.Stop();
        listener.join();
        channel.Close();
    }
    std::atomic<int> requests = 0;

  private:
    ExchangeChannel& channel;
    std::thread listener;
};

pid_t StartProcess(const std::function<int()>& body) {
    const pid_t process = fork();
    // With _exit the child leaves without running the exit handlers that it copied from the test
    // program.
    if (process == 0) _exit(body());
    return process;
}

int WaitForEnd(pid_t process) {
    int status = 0;
    waitpid(process, &status, 0);
    // An exit code, or the negative number of the signal that ended the process.
    return WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
}

std::string GetFile(const std::string& name) {
    return GetPrivateDirectory(Private::RunTime).value() + "/" + name;
}

}  // namespace

TEST(ExchangeChannel, CarriesRequestsAndReplies) {
    // A write to a pipe without a reader now fails with an error instead of ending the test
    // program.
    signal(SIGPIPE, SIG_IGN);
    EXPECT_EQ(SendRequest("Some Game", "hello", 1000).outcome, RequestReply::NoEngine);
    ExchangeChannel channel;
    ASSERT_TRUE(channel.Open("Some/Game"));

    const auto block = ReadWholeFile(GetFile("Some_Game_mem"));
    // Six header words of 4 bytes make 24, and the room for text is 16,777,216.
    ASSERT_EQ(block->size(), 16'777'240u);
    const uint32_t header[] = {0x406D7A6F, uint32_t(getpid()), 0, 0, 16'777'216, 0};
    EXPECT_EQ(std::memcmp(block->data(), header, sizeof header), 0);
    struct stat state;
    for (const char* name : {"Some_Game_mem", "Some_Game_mutex", "Some_Game_request", "Some_Game_result"}) {
        ASSERT_EQ(stat(GetFile(name).c_str(), &state), 0) << name;
        EXPECT_EQ(state.st_mode & 0777, 0600u) << name;
    }
    ExchangeChannel second;
    EXPECT_FALSE(second.Open("Some/Game"));
    EXPECT_EQ(errno, EWOULDBLOCK);

    {
        AnsweringEngine engine(channel);
        const std::string large(3'000'000, 'x');
        const std::pair<std::string, uint32_t> cases[] = {{"", 0}, {"hello", 0}, {"fail", 1}, {large, 0}};
        for (const auto& [text, code] : cases) {
            const RequestReply reply = SendRequest("Some/Game", text, 300'000);
            EXPECT_EQ(reply.outcome, RequestReply::Answered);
            EXPECT_EQ(reply.resultCode, code);
            // With EXPECT_EQ a failure would print millions of letters.
            EXPECT_TRUE(reply.text == "reply to " + text);
        }
        // Room for the request, but none for the longer reply.
        const RequestReply reply = SendRequest("Some/Game", std::string(16'777'215, 'x'), 300'000);
        EXPECT_EQ(reply.outcome, RequestReply::Answered);
        EXPECT_EQ(reply.resultCode, 1u);
        EXPECT_EQ(reply.text, "");
        EXPECT_EQ(SendRequest("Some/Game", std::string(16'777'216, 'x'), 1000).outcome, RequestReply::NoRoom);
    }
    // The engine of the block above has closed the channel.
    EXPECT_EQ(SendRequest("Some/Game", "hello", 1000).outcome, RequestReply::NoEngine);
    EXPECT_FALSE(channel.Open(std::string(120, 'n')));
}

// Games are named in their own letters, and tools are told the name in those of the system.
TEST(ExchangeChannel, IsFoundByEitherSpellingOfTheGame) {
    ExchangeChannel channel;
    ASSERT_TRUE(channel.Open("Fr\xF6sche"));
    const AnsweringEngine engine(channel);
    for (const char* const name : {"Fr\xF6sche", "Frösche"})
        EXPECT_EQ(SendRequest(name, "hello", 300'000).text, "reply to hello") << name;
}

// Whatever happens to the tools, nobody gets another one's reply and the channel never blocks.
TEST(ExchangeChannel, SurvivesToolsThatDieOrGiveUp) {
    signal(SIGPIPE, SIG_IGN);
    ExchangeChannel channel;
    ASSERT_TRUE(channel.Open("Game"));
    std::vector<pid_t> steady, doomed;
    const auto ask = [](int limit, int rounds) {
        for (int round = 0; round < rounds; ++round) {
            const std::string text = std::to_string(getpid()) + " " + std::to_string(round) + std::string(5000, '.');
            const RequestReply reply = SendRequest("Game", text, limit);
            // Giving up is allowed to the tools with the limit of 1 millisecond. An answer must
            // carry the caller's own process number and round, so another tool's reply is noticed.
            const bool timedOut = reply.outcome == RequestReply::TimedOut && limit < 100;
            if (!timedOut && (reply.outcome != RequestReply::Answered || reply.text != "reply to " + text)) return 1;
        }
        return 0;
    };
    // All processes before the engine's thread: a copy of a process with threads is a delicate thing.
    for (int i = 0; i < 4; ++i) steady.push_back(StartProcess([&] { return ask(300'000, 50); }));
    for (int i = 0; i < 2; ++i) steady.push_back(StartProcess([&] { return ask(1, 100); }));
    for (int i = 0; i < 6; ++i)
        doomed.push_back(StartProcess([&, i] {
            std::this_thread::sleep_for(std::chrono::milliseconds(i * 20));
            return ask(300'000, 1'000'000);
        }));
    AnsweringEngine engine(channel);
    // A fixed seed gives the same delays in each run, though not the same moments in the exchange.
    std::mt19937 random(7);
    for (const pid_t process : doomed) {
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 50'000));
        kill(process, SIGKILL);
        EXPECT_EQ(WaitForEnd(process), -SIGKILL);
    }
    for (const pid_t process : steady) EXPECT_EQ(WaitForEnd(process), 0);
    // The four patient tools send 50 requests each.
    EXPECT_GE(engine.requests, 200);
}

TEST(ExchangeChannel, OutlivesAnEngineThatCrashes) {
    signal(SIGPIPE, SIG_IGN);
    int taken[2];
    ASSERT_EQ(pipe(taken), 0);
    const pid_t crashing = StartProcess([&] {
        ExchangeChannel channel;
        // The byte is written once the channel is open, so the parent does not send too early.
        // SIGKILL then leaves no chance to clean up.
        if (!channel.Open("Game") || write(taken[1], "1", 1) != 1 || !channel.WaitForRequest()) return 1;
        raise(SIGKILL);
        return 1;
    });
    char opened;
    ASSERT_EQ(read(taken[0], &opened, 1), 1);
    EXPECT_EQ(SendRequest("Game", "hello", 300'000).outcome, RequestReply::NoEngine) << "without a wait for the limit";
    EXPECT_EQ(WaitForEnd(crashing), -SIGKILL);

    // A tool that stands still with its locks holds the next engine up for a moment only.
    const int mutex = open(GetFile("Game_mutex").c_str(), O_RDWR);
    // The lock belongs to this opening of the file, so it holds against the same process as well.
    // Closing the descriptor below gives it up.
    ASSERT_EQ(flock(mutex, LOCK_EX), 0);
    ExchangeChannel channel;
    ASSERT_TRUE(channel.Open("Game"));
    EXPECT_EQ(SendRequest("Game", "hello", 50).outcome, RequestReply::TimedOut);
    close(mutex);
    AnsweringEngine engine(channel);
    EXPECT_EQ(SendRequest("Game", "hello", 300'000).text, "reply to hello");
    close(taken[0]);
    close(taken[1]);
}
