/*
 * Tests requests that outside tools send to the running engine. Most tests hand the text straight
 * to RequestManager::CarryOut and look at reply and code. The last one sends it through
 * theRequestChannel, which must be started first, with a second thread playing the tool.
 */
#include <gmock/gmock.h>
#include <signal.h>

#include <chrono>
#include <thread>

#include "app/requests/RequestChannel.h"
#include "app/requests/RequestManager.h"
#include "script/scriptorium/Scriptorium.h"
#include "tests/script/ScriptTest.h"
#include "world/World.h"

using testing::HasSubstr;
using testing::StartsWith;

namespace {

class Requests : public ScriptTest {
  protected:
    Requests() {
        // Writing to a connection whose other end has closed would otherwise end the whole test
        // program.
        signal(SIGPIPE, SIG_IGN);
        theWorld = std::make_unique<World>();
    }
    ~Requests() override { theWorld.reset(); }

    // As the main loop does, until the tool has its answer.
    static platform::RequestReply Ask(const std::string& text) {
        platform::RequestReply reply{};
        std::atomic<bool> isAnswered = false;
        // SendRequest waits for the answer, so it needs a thread of its own while this one handles
        // the request. `reply` belongs to that thread until the flag is set, which is why the flag
        // comes last.
        std::thread tool([&] {
            reply = platform::SendRequest("Test Game", text, 300'000);
            isAnswered = true;
        });
        while (!isAnswered)
            if (!RequestManager::HandleIncoming()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
        tool.join();
        return reply;
    }
};

}  // namespace

TEST_F(Requests, ReadTheirFirstLineWordByWord) {
    // Any of \r\n, \r and \n ends the first line, and only its first word counts. Case and a
    // leading space matter: an unknown word gives an empty reply, yet still code 0.
    const struct {
        const char* text;
        const char* reply;
    } cases[] = {
        {"", ""},
        {"execute", ""},
        {"execute\r\nouts \"hello\"", "hello"},
        {"execute\routs \"hello\"", "hello"},
        {"iscr  \t more words\nouts \"a\"\nouts \"b\"", "ab"},
        {"Execute\nouts \"hello\"", ""},
        {" execute\nouts \"hello\"", ""},
        {"execute\n\nouts \"hello\"", "hello"},
    };
    for (const auto& [text, reply] : cases) {
        const RequestResult result = RequestManager::CarryOut(text);
        EXPECT_EQ(result.reply, reply) << text;
        EXPECT_EQ(result.code, 0u);
    }
}

TEST_F(Requests, ReplyWithTheErrorAloneAndItsPlace) {
    // {@} marks the place of the error. Output from before it is dropped, so "hello" never opens
    // the reply. The third case has three numbers where scrp takes four.
    const struct {
        const char* text;
        const char* reply;
    } cases[] = {
        {"execute\nouts \"hello\" outs 7", "\n [outs \"hello\" outs {@}7]"},
        {"execute\nouts \"hello\" outs from", " [outs \"hello\" {@}outs from]"},
        {"scrp 1 2 3\nstop", "scrp"},
        {"scrp 1 2 3 4\nouts 7", "\n [outs {@}7]"},
    };
    for (const auto& [text, reply] : cases) {
        const RequestResult result = RequestManager::CarryOut(text);
        EXPECT_THAT(result.reply, HasSubstr(reply)) << text;
        EXPECT_THAT(result.reply, testing::Not(StartsWith("hello")));
        EXPECT_EQ(result.code, 1u);
    }
}

TEST_F(Requests, InstallScriptsForEvents) {
    // "+1" is read as 1, and the words after the fourth number are ignored.
    EXPECT_EQ(RequestManager::CarryOut("scrp 3 9 +1 1000 7 8\r\nwait 5").reply, "The script is installed");
    MacroScript* const script = theWorld->GetScriptorium().FindExactScript(Classifier(3, 9, 1, 1000));
    ASSERT_TRUE(script);
    EXPECT_EQ(script->GetDebugInfo()->source, "wait 5");

    ZELKMachine machine;
    // From here the script is running in `machine`, which must live until the second request has
    // been refused.
    Start(machine, *script);
    const RequestResult refused = RequestManager::CarryOut("scrp 3 9 1 1000\nwait 6");
    EXPECT_EQ(refused.reply, "The script 3 9 1 1000 is running at this moment and cannot be replaced");
    EXPECT_EQ(refused.code, 1u);
}

TEST_F(Requests, ComeThroughTheChannel) {
    ASSERT_TRUE(theRequestChannel.Start("Test Game", [] {}));
    EXPECT_FALSE(RequestManager::HandleIncoming());
    EXPECT_EQ(Ask("execute\nouts \"hello\"").text, "hello");
    const platform::RequestReply failed = Ask("execute\nouts from");
    EXPECT_EQ(failed.resultCode, 1u);
    EXPECT_THAT(failed.text, HasSubstr("A string was expected"));

    // 2^24 - 1 bytes are as much as it carries.
    const std::string fill = "execute\nsets va00 \"x\" reps 24 adds va00 va00 repe ";
    const platform::RequestReply full = Ask(fill + "outs subs va00 1 16777215");
    EXPECT_EQ(full.resultCode, 0u);
    EXPECT_EQ(full.text, std::string(16777215, 'x'));
    const platform::RequestReply tooLong = Ask(fill + "outs va00");
    EXPECT_EQ(tooLong.resultCode, 1u);
    EXPECT_EQ(tooLong.text, "Error: response exceeded the 16777215 byte interface buffer");

    theRequestChannel.Stop();
    // Sent without Ask, as nothing is left to handle it.
    EXPECT_EQ(platform::SendRequest("Test Game", "execute", 100).outcome, platform::RequestReply::NoEngine);
}
