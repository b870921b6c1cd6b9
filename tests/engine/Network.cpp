/*
 * Runs the network code against a real server process on this machine, which is killed without
 * warning to show what outlives it. Players are either NetManager objects inside the test, which
 * move files only when SendOutbox and PumpIncoming are called, or a whole game steered by scripts
 * and signals. A new name gets the next user number at its first login, so the order of logins
 * decides who is 1+0 and who is 2+0, and files and messages are addressed by these numbers.
 * Nothing signals progress, so the tests poll with WaitUntil.
 */
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>

#include <cstdio>
#include <filesystem>
#include <fstream>

#include "network/MessageValues.h"
#include "network/NetManager.h"
#include "platform/Files.h"
#include "script/values/ZELKVar.h"
#include "tests/engine/RunningGame.h"
#include "tests/Programs.h"

namespace {

// The small server for a few friends.
class SmallServer {
  public:
    SmallServer() { Start(); }
    ~SmallServer() { Kill(); }
    SmallServer(const SmallServer&) = delete;
    SmallServer& operator=(const SmallServer&) = delete;

    // The new process gets the same records, so it knows what the old one had written there.
    // Connections are lost and the port is read anew, so players have to log in again.
    void Restart() {
        Kill();
        Start();
    }

    // Set by Start from what the server prints, so it has to be read again after a Restart.
    int port = 0;

  private:
    void Start() {
        int output[2];
        EXPECT_EQ(pipe(output), 0);
        const std::string program = GetSourcePath("tests/network/ZandorServer.py");
        const std::string records = folder / "records";
        process = ForkFromTest();
        if (process == 0) {
            dup2(output[1], STDOUT_FILENO);
            execl(program.c_str(), program.c_str(), "0", records.c_str(), nullptr);
            // Reached only if execl fails. The copy of the test has to end here without running
            // exit handlers or destructors that belong to the parent.
            _exit(126);
        }
        // With this end still open here, a server that dies before printing would leave the read
        // below waiting forever instead of meeting the end of the file.
        close(output[1]);
        std::FILE* const file = fdopen(output[0], "r");
        EXPECT_EQ(std::fscanf(file, "%d", &port), 1);
        std::fclose(file);
    }
    // SIGKILL cannot be caught, so the server has no chance to save anything on its way out. The
    // wait makes sure that it is gone before a successor opens the same records.
    void Kill() const {
        kill(process, SIGKILL);
        waitpid(process, nullptr, 0);
    }

    // Members are destroyed after the body of the destructor, so the server is dead before its
    // records go.
    TestFolder folder;
    pid_t process = 0;
};

template <typename Condition>
bool WaitUntil(Condition condition) {
    // 3000 rounds of 100 ms are about five minutes. The condition is tried before the first sleep
    // and may do work of its own, such as sending, since it runs again in each round until it
    // holds.
    for (int i = 0; i < 3000; ++i) {
        if (condition()) return true;
        usleep(100'000);
    }
    return false;
}

// Gives the state when the attempt is over.
CZandorClient::State LogIn(NetManager& player, const SmallServer& server, const std::string& name,
                           const std::string& password = "secret") {
    player.Disconnect();
    player.client.Connect({"127.0.0.1", server.port, name, password});
    EXPECT_TRUE(WaitUntil([&] { return player.client.GetState() != CZandorClient::State::Connecting; }));
    return player.client.GetState();
}

}  // namespace

// The server is killed at three stages of one delivery: when it has the file but does not know
// Ann, when she has received but not stored it, and when she has confirmed it. The first two must
// not lose the file, the third must not bring it again.
TEST(Network, TheSmallServerForgetsNobodyAndNothing) {
    using State = CZandorClient::State;
    const auto countFiles = [](const std::string& directory) {
        return platform::ListDirectory(directory, "*.warp")->size();
    };
    SmallServer server;
    TestFolder folder;
    NetManager bob;
    NetManager ann;
    bob.warpOutDirectory = folder / "bob/";
    ann.warpInDirectory = folder / "ann/";
    // Makes the folder exist, as countFiles needs a listing, and does not match *.warp, so the
    // count starts at 0.
    folder.Write("ann/readme.txt", "");
    // For somebody who has never been there.
    folder.Write("bob/1T1-2+0.warp", "a file");
    ASSERT_EQ(LogIn(bob, server, "Bob"), State::Online);
    EXPECT_TRUE(WaitUntil([&] {
        bob.SendOutbox();
        return countFiles(folder / "bob") == 0;
    }));

    server.Restart();
    ASSERT_EQ(LogIn(ann, server, "Ann"), State::Online);
    // Had the server forgotten Bob, Ann would be the first user and get 1+0, and the file for 2+0
    // would not be hers.
    EXPECT_EQ(FormatUserId(ann.client.GetUserId()), "2+0");
    EXPECT_EQ(LogIn(bob, server, "Bob", "guessed"), State::ConnectFailed);
    ASSERT_EQ(LogIn(bob, server, "Bob"), State::Online);
    EXPECT_EQ(FormatUserId(bob.client.GetUserId()), "1+0");
    // The file is on its way, but she has not stored it.
    std::optional<ZandorUserMessage> message;
    // Taking the message straight from the client bypasses PumpIncoming, the step that stores
    // files.
    EXPECT_TRUE(WaitUntil([&] { return (message = ann.client.TakeMessage()).has_value(); }));

    server.Restart();
    ASSERT_EQ(LogIn(ann, server, "Ann"), State::Online);
    EXPECT_TRUE(WaitUntil([&] {
        ann.PumpIncoming();
        return countFiles(folder / "ann") == 1;
    }));
    // Each side answers in order: she has read the probe behind the file, and then the server her reply.
    EXPECT_TRUE(ann.client.Ask({.type = MessageType::AskOnline})->Wait(300'000));
    // This pump sends the reply to the probe, and the second answer shows that the server has read
    // it. Without that question the server could be killed too early and would rightly send the
    // file again.
    ann.PumpIncoming();
    EXPECT_TRUE(ann.client.Ask({.type = MessageType::AskOnline})->Wait(300'000));
    server.Restart();
    ASSERT_EQ(LogIn(ann, server, "Ann"), State::Online);
    // Whatever the server still held for her would arrive ahead of this answer and be stored by
    // the pump.
    EXPECT_TRUE(ann.client.Ask({.type = MessageType::AskOnline})->Wait(300'000));
    ann.PumpIncoming();
    EXPECT_EQ(countFiles(folder / "ann"), 1u);
}

// However many wait for somebody who has no room for them.
TEST(Network, BringsMessagesBetweenFiles) {
    constexpr int fileCount = 30;
    const SmallServer server;
    TestFolder folder;
    NetManager bob, ann;
    bob.warpOutDirectory = folder / "out/";
    for (int i = 0; i < fileCount; ++i) folder.Write("out/1T" + std::to_string(i) + "-2+0.warp", "a file");
    ASSERT_EQ(LogIn(bob, server, "Bob"), CZandorClient::State::Online);
    EXPECT_TRUE(WaitUntil([&] {
        bob.SendOutbox();
        return platform::ListDirectory(bob.warpOutDirectory, "*")->empty();
    }));
    ASSERT_EQ(LogIn(ann, server, "Ann"), CZandorClient::State::Online);
    // Bob was first to log in, so Ann is 2+0.
    EXPECT_TRUE(bob.SendScriptMessage({2, 0}, "hello"));
    int filesBefore = 0;
    EXPECT_TRUE(WaitUntil([&] {
        // Each round drains what has arrived. Nothing is pumped, so no file is ever stored or
        // confirmed.
        while (const auto message = ann.client.TakeMessage()) {
            if (message->data.ends_with("hello")) return true;
            ++filesBefore;
        }
        return false;
    }));
    // The message was sent after all 30 files had left the outbox. In strict order 30 would come
    // before it, so 29 or fewer show that it overtook some.
    EXPECT_LT(filesBefore, fileCount);
}

TEST(Network, MeetsOnTheServerThatThePlayerOfAnInstalledGameHasChosen) {
    const SmallServer server;
    RunningGame game;
    const std::string ofPlayer = game.Split();
    // As good as a folder that cannot be written, even for the administrator.
    std::filesystem::create_directory(game.GetDirectory() + "/split_install_test.tmp");
    // The small server is not at port 1, so a connection proves that the player's own settings
    // were used.
    game.Write("server.cfg", "\"Override Server\" 127.0.0.1\n\"Override Port\" 1\n");
    game.Write("Bootstrap/000 Switcher/start.zlk",
               "new: simp 3 2 3 \"dot\" 1 0 0 tick 1\n"
               "scrp 3 2 3 9\ntick 0 net: pass \"Alice\" \"secret\" net: line 1\nendm\n");
    std::filesystem::create_directories(ofPlayer);
    // The stream is a temporary, so the file is complete and closed before the game starts.
    std::ofstream(ofPlayer + "/server.cfg")
        << "\"Override Server\" 127.0.0.1\n\"Override Port\" " << server.port << "\n";
    game.Start();
    EXPECT_TRUE(WaitUntil([&] { return game.Run("outv net: line") == "1"; })) << game.GetOutput();
}

// Though all are equal, and whenever the game is killed.
TEST(Network, BringsEachOfManyFilesOnce) {
    constexpr size_t fileCount = 200;
    const SmallServer server;
    TestFolder folder;
    NetManager bob;
    bob.warpOutDirectory = folder / "out/";
    // With equal contents, only the names tell one file from another.
    for (size_t i = 0; i < fileCount; ++i) folder.Write("out/1T" + std::to_string(i) + "-2+0.warp", "PRAY");
    ASSERT_EQ(LogIn(bob, server, "Bob"), CZandorClient::State::Online);
    EXPECT_TRUE(WaitUntil([&] {
        bob.SendOutbox();
        return platform::ListDirectory(bob.warpOutDirectory, "*")->empty();
    }));

    RunningGame game;
    game.Write("server.cfg", "\"Override Server\" 127.0.0.1\n\"Override Port\" " + std::to_string(server.port) + "\n");
    // Unlike a single attempt, this timer script asks again whenever the line is down. Alice comes
    // after Bob and so is 2+0.
    game.Write("Bootstrap/000 Switcher/start.zlk",
               "new: simp 3 2 3 \"dot\" 1 0 0 tick 1\n"
               "scrp 3 2 3 9\ndoif net: line eq 0 net: pass \"Alice\" \"secret\" net: line 1 endi\nendm\n");
    const auto countFiles = [&] {
        // There may be no such folder yet when the polling begins, which counts as 0.
        const auto files = platform::ListDirectory(game.GetDirectory() + "/alice/Warp In", "*.warp");
        return files ? files->size() : 0;
    };
    // The game is killed once at least 66 files are there, and again at 133 or more, probably amid
    // the delivery.
    for (const size_t share : {fileCount / 3, fileCount * 2 / 3}) {
        game.Start();
        EXPECT_TRUE(WaitUntil([&] { return countFiles() >= share; })) << game.GetOutput();
        game.SendSignal(SIGKILL);
        EXPECT_EQ(game.WaitForEnd(), -1);
    }
    game.Start();
    EXPECT_TRUE(WaitUntil([&] { return countFiles() >= fileCount; })) << game.GetOutput();
    game.SendSignal(SIGTERM);
    EXPECT_EQ(game.WaitForEnd(), 0);
    // The wait above is content with more than 200, so a file brought twice shows only here, after
    // the game has ended.
    EXPECT_EQ(countFiles(), fileCount);
}

// One of them is the program, the other one the test.
TEST(Network, BringsPlayersTogether) {
    const SmallServer server;
    RunningGame game;
    game.Write("server.cfg", "\"Override Server\" 127.0.0.1\n\"Override Port\" " + std::to_string(server.port) + "\n");
    // Script 9 logs in and asks to be told about 2+0, script 137 notes who has come, and script
    // 1000 sends its two parameters back to the sender.
    game.Write("Bootstrap/000 Switcher/start.zlk",
               "new: simp 3 2 3 \"dot\" 1 0 0 tick 1 net: hear \"news\"\n"
               "scrp 3 2 3 9\ntick 0 net: pass \"Alice\" \"secret\" net: line 1 net: whon \"2+0\"\nendm\n"
               "scrp 3 2 3 137\nsets game \"friend\" _p1_\nendm\n"
               "scrp 3 2 3 1000\nnet: writ from \"news\" 1000 _p1_ _p2_\nendm\n");
    game.Start();
    // The script that has asked for the connection hears of it a tick later, and gets the number of the user then.
    ASSERT_TRUE(WaitUntil([&] { return game.Run("outs net: user") == "1+0"; })) << game.GetOutput();
    EXPECT_EQ(game.Run("outs net: pass outv net: line"), "Alice1");

    NetManager bob;
    TestFolder folder;
    folder.Write("out/1T1-1+0.warp", "a file");
    bob.warpOutDirectory = folder / "out/";
    bob.client.Connect({"127.0.0.1", server.port, "Bob", "secret"});
    ASSERT_TRUE(WaitUntil([&] { return bob.client.IsLoggedIn(); }));
    EXPECT_TRUE(WaitUntil([&] { return game.Run("outm game \"friend\"") == "2+0"; }));

    bob.SendOutbox();
    // The layout is channel, script number and two parameters. The script answers with the same
    // four, so the answer must equal this byte for byte.
    std::string message;
    AppendString(message, "news");
    AppendInteger(message, 1000);
    AppendValue(message, ZELKVar(7));
    AppendValue(message, ZELKVar("hello"));
    EXPECT_TRUE(bob.SendScriptMessage({1, 0}, message));
    std::vector<NetManager::ScriptMessage> answers;
    EXPECT_TRUE(WaitUntil([&] {
        bob.PumpIncoming();
        answers = bob.TakeScriptMessages();
        return !answers.empty();
    }));
    ASSERT_FALSE(answers.empty());
    EXPECT_EQ(answers[0].sender, "1+0");
    EXPECT_EQ(answers[0].body, message);
    // In the outbox the name ended in the receiver, 1+0; here it ends in the sender, 2+0.
    const auto files = platform::ListDirectory(game.GetDirectory() + "/alice/Warp In", "*-2+0.warp");
    EXPECT_TRUE(files && files->size() == 1);
    // A server that is gone is no trouble, nor is the end with a connection.
    game.SendSignal(SIGTERM);
    EXPECT_EQ(game.WaitForEnd(), 0);
}
