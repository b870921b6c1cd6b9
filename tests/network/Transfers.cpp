#include <gmock/gmock.h>

#include <filesystem>
#include <memory>
#include <thread>

#include "common/FlightRecorder.h"
#include "common/pray/PrayManager.h"
#include "network/NetManager.h"
#include "platform/Files.h"
#include "tests/network/TestServer.h"
#include "tests/Support.h"

using testing::MatchesRegex;
using testing::StartsWith;

namespace {

const std::string fileEnvelope = Pack(12, 0, 0);
const std::string scriptEnvelope = Pack(12, 1, 0);

class Transfers : public testing::Test {
  protected:
    Transfers() {
        folder.Write("out/readme.txt", "not to be sent");
        folder.Write("in/readme.txt", "");
        manager.warpOutDirectory = folder / "out/";
        manager.warpInDirectory = folder / "in/";
    }
    // As after a kill: all that the manager knew is gone.
    void Restart() {
        const std::string in = manager.warpInDirectory, out = manager.warpOutDirectory;
        std::destroy_at(&manager);
        std::construct_at(&manager);
        manager.warpInDirectory = in;
        manager.warpOutDirectory = out;
    }
    void Connect() {
        manager.client.Connect(server.GetLogin());
        server.Welcome(manager.client);
    }
    std::vector<std::string> List(const std::string& directory) const {
        std::vector<std::string> names;
        const auto files = platform::ListDirectory(folder / directory, "*");
        for (const auto& file : *files)
            if (file.name != "readme.txt" && file.name != "arrived.txt") names.push_back(file.name);
        return names;
    }
    bool Pump(size_t count, const std::string& directory = "in") {
        return WaitUntil([&] {
            manager.PumpIncoming();
            return List(directory).size() == count;
        });
    }
    // The client has read everything when it has the answer to the question behind it.
    void Synchronise() {
        const auto answer = manager.client.Ask({.type = MessageType::AskOnline});
        server.WriteMessage(MessageType::AskOnline, "", server.ReadMessage().header.transactionId);
        EXPECT_TRUE(answer->Wait(300'000));
    }
    bool IsOutboxEmpty() {
        manager.SendOutbox();
        return List("out").empty();
    }
    // All that was written before has been dealt with.
    void WaitForAnswerToProbe() {
        server.WriteMessage(MessageType::KeepAliveProbe, "", 0, std::string(12, 0));
        EXPECT_TRUE(WaitUntil([&] {
            manager.PumpIncoming();
            return server.HasMessage();
        }));
        EXPECT_EQ(server.ReadMessage(4).header.type, MessageType::KeepAliveReply);
    }

    TestFolder folder;
    TestServer server;
    NetManager manager;
};

}  // namespace

TEST(UserIds, AreTexts) {
    EXPECT_EQ(FormatUserId({12345, 2}), "12345+2");
    EXPECT_EQ(FormatUserId({}), "");
    EXPECT_EQ(ParseUserId("12345+2"), (ZandorId{12345, 2}));
    EXPECT_EQ(ParseUserId("007+32767"), (ZandorId{7, 32767}));
    for (const char* const text :
         {"", "+", "5", "0+1", "+3", "3+", "1+2+3", "12a+1", "-1+0", "1+-1", "5+32768", "5+65536", "2147483648+1"})
        EXPECT_EQ(ParseUserId(text), ZandorId()) << text;
    EXPECT_EQ(UserIdTextFromFileName("a-b/1766000000T7-12345+2.warp"), "12345+2");
    EXPECT_EQ(UserIdTextFromFileName("a.b-c"), "");
    EXPECT_EQ(UserIdTextFromFileName("plain"), "");
    EXPECT_EQ(UserIdTextFromFileName("jean-7+1/letter.warp"), "");
}

// The server may have read a file, and end before it has dealt with it. But it answers in order.
TEST_F(Transfers, DeleteAFileOnlyWhenAQuestionBehindItIsAnswered) {
    const std::string path = manager.MakeOutboxFileName("007+1");
    EXPECT_THAT(path, MatchesRegex(".*/out/[0-9]+T1-7\\+1\\.warp"));
    EXPECT_EQ(manager.MakeOutboxFileName("nobody"), "");
    const std::string creature(8'000'000, 'c');
    platform::WriteWholeFile(path, creature);
    manager.SendOutbox();

    // The connection breaks in the middle: the file goes out again with the next one.
    Connect();
    manager.SendOutbox();
    server.Read(1'000'000);
    manager.SendOutbox();
    server.Close();
    WaitUntil([&] { return !manager.client.IsLoggedIn(); });
    manager.SendOutbox();
    ASSERT_EQ(List("out").size(), 1u);

    manager.Disconnect();
    Connect();
    manager.SendOutbox();
    manager.SendOutbox();
    const auto message = server.ReadMessage(8);
    EXPECT_EQ(message.body, Pack(7, 1));
    EXPECT_EQ(message.data.substr(24), fileEnvelope + creature);
    const auto question = server.ReadMessage().header;
    EXPECT_EQ(question.type, MessageType::AskOnline);
    EXPECT_FALSE(IsOutboxEmpty());
    server.WriteMessage(question.type, "", question.transactionId);
    EXPECT_TRUE(WaitUntil([&] { return IsOutboxEmpty(); }));
    // It was sent once only.
    manager.SendScriptMessage({7, 1}, "next");
    EXPECT_EQ(server.ReadMessage(8).data.substr(24), scriptEnvelope + "next");
}

TEST_F(Transfers, LeaveWhatCannotBeSent) {
    const int32_t mask = FlightRecorder::GetMask();
    FlightRecorder::SetMask(0);
    folder.Write("out/1T1-nobody.warp", "x");
    folder.Write("out/1T2-7+0.warp", std::string(16777181, 'x'));
    folder.Write("out/1T3-7+0.warp", std::string(16777180, 'y'));
    Connect();
    manager.SendOutbox();
    EXPECT_EQ(server.ReadMessage(8).header.dataLength, VorelMessageHeader::MostData);
    server.WriteMessage(MessageType::AskOnline, "", server.ReadMessage().header.transactionId);
    EXPECT_TRUE(WaitUntil([&] {
        manager.SendOutbox();
        return List("out").size() == 2;
    }));
    FlightRecorder::SetMask(mask);
}

TEST_F(Transfers, WriteWhatArrives) {
    Connect();
    for (const std::string& data : {std::string("short"), Pack(13, 0, 0), Pack(12, 3, 0), Pack(12, 0, 1)})
        server.WriteUserMessage({6, 0}, data);
    server.WriteUserMessage({6, 0}, fileEnvelope + "other channel", 2);
    // Its name would say that it comes from somebody else.
    server.WriteUserMessage({-6, 0}, fileEnvelope + "forged");
    server.WriteUserMessage({6, 0}, scriptEnvelope + "hello");
    server.WriteUserMessage({6, 3}, fileEnvelope + "creature");
    ASSERT_TRUE(Pump(1));
    const std::string name = List("in")[0];
    EXPECT_EQ(UserIdTextFromFileName(name), "6+3");
    EXPECT_EQ(folder.Read("in/" + name), "creature");
    const auto messages = manager.TakeScriptMessages();
    ASSERT_EQ(messages.size(), 1u);
    EXPECT_EQ(messages[0].sender, "6+0");
    EXPECT_EQ(messages[0].body, "hello");
}

// Who sends a file and goes offline at once has sent it once.
TEST_F(Transfers, WaitForTheServerBeforeTheConnectionEnds) {
    EXPECT_TRUE(SucceedsSometimes([&] {
        Connect();
        folder.Write("out/1T1-7+0.warp", "x");
        manager.SendOutbox();
        std::thread slowServer([&] {
            server.ReadMessage(8);
            const uint32_t question = server.ReadMessage().header.transactionId;
            usleep(100'000);
            server.WriteMessage(MessageType::AskOnline, "", question);
        });
        manager.Disconnect();
        slowServer.join();
        return List("out").empty();
    }));
}

// When a line breaks, the sender or the server may not have learnt that a creature is there. Other files may be equal.
TEST_F(Transfers, TakeEachCreatureOnce) {
    const std::string path = folder / "creature";
    PrayManager::AppendChunk("ann.WARP.creature", "CREA", path, "Ann");
    const std::string creature = folder.Read("creature");
    Connect();
    server.WriteUserMessage({6, 0}, fileEnvelope + "letter");
    server.WriteUserMessage({6, 0}, fileEnvelope + creature);
    ASSERT_TRUE(Pump(2));
    // It has gone into a world, and comes after the next login.
    platform::DeleteFile(folder / "in/" + List("in")[1]);
    manager.Disconnect();
    Connect();
    server.WriteUserMessage({6, 0}, fileEnvelope + creature);
    server.WriteUserMessage({6, 0}, fileEnvelope + "letter");
    WaitForAnswerToProbe();
    ASSERT_EQ(List("in").size(), 2u);
    EXPECT_EQ(folder.Read("in/" + List("in")[1]), "letter");

    // The program was killed between the file and the list.
    PrayManager::AppendChunk("bob.WARP.creature", "CREA", folder / "in/1T9-6+0.warp", "Bob");
    Restart();
    Connect();
    server.WriteUserMessage({6, 0}, fileEnvelope + folder.Read("in/1T9-6+0.warp"));
    WaitForAnswerToProbe();
    EXPECT_EQ(List("in").size(), 3u);
}

// The game goes on between them, the server learns of each one, and no message comes before the file that it is about.
// Whoever sends many keeps nobody else from being heard.
TEST_F(Transfers, TakeInEachTickOnlyWhatThereIsTimeFor) {
    manager.timeForFiles = {};
    Connect();
    const auto write = [&](const std::string& name) {
        server.WriteUserMessage({6, 0}, fileEnvelope + name);
        server.WriteMessage(MessageType::KeepAliveProbe, "", 0, std::string(12, 0));
        server.WriteUserMessage({6, 0}, scriptEnvelope + name);
    };
    const auto takeMessages = [&] {
        std::string bodies;
        for (const NetManager::ScriptMessage& message : manager.TakeScriptMessages()) bodies += message.body;
        return bodies;
    };
    constexpr size_t fileCount = 7;
    for (size_t i = 0; i < fileCount; ++i) write(std::to_string(i));
    server.WriteUserMessage({7, 0}, scriptEnvelope + " of somebody else");
    Synchronise();
    for (const char* const messages : {"0 of somebody else", "1"}) {
        manager.PumpIncoming();
        EXPECT_EQ(takeMessages(), messages);
        EXPECT_EQ(server.ReadMessage(4).header.type, MessageType::KeepAliveReply);
        EXPECT_FALSE(server.HasMessage());
    }
    EXPECT_EQ(List("in").size(), 2u);

    // Going offline does not take longer either, and what has come by then is still for this user.
    manager.Disconnect();
    manager.warpInDirectory = folder / "out/";
    EXPECT_EQ(takeMessages(), "23");
    for (size_t count = 5; count <= fileCount; ++count) {
        manager.PumpIncoming();
        EXPECT_EQ(List("in").size(), count);
        EXPECT_EQ(takeMessages(), std::to_string(count - 1));
    }
}

// Those that are equal, too. The server sends a file again when the game was killed before the answer.
TEST_F(Transfers, TakeEachFileOnceThatTheServerNumbers) {
    Connect();
    const auto write = [&](std::initializer_list<uint32_t> numbers) {
        for (const uint32_t number : numbers) server.WriteUserMessage({6, 0}, fileEnvelope + "letter", 1, number);
        WaitForAnswerToProbe();
    };
    constexpr uint32_t lowest = ZandorUserMessage::LowestNumber;
    const std::string last = folder / "in/1T" + std::to_string(lowest + 2) + "-6+0.warp";
    write({lowest, lowest + 1});
    EXPECT_EQ(List("in").size(), 2u);
    // The game has taken one, and is killed after it has stored the next one.
    platform::DeleteFile(folder / "in/" + List("in")[0]);
    platform::WriteWholeFile(last, "letter");
    Restart();
    manager.GetInbox(manager.warpInDirectory);
    platform::DeleteFile(last);
    Restart();
    Connect();
    write({lowest, lowest + 1, lowest + 2, lowest + 3});
    EXPECT_EQ(List("in").size(), 2u);
    // Servers that give none.
    write({0, 0, 1, 1});
    EXPECT_EQ(List("in").size(), 6u);
}

// Strangers cannot fill the disk.
TEST_F(Transfers, LeaveFilesWithTheServerWhenTheInboxIsFull) {
    const int32_t mask = FlightRecorder::GetMask();
    FlightRecorder::SetMask(0);
    folder.Write("in/large", "");
    std::filesystem::resize_file(folder / "in/large", 100 * 1024 * 1024);
    Connect();
    server.WriteUserMessage({6, 0}, fileEnvelope + "file");
    server.WriteUserMessage({6, 0}, scriptEnvelope + "message");
    server.WriteMessage(MessageType::KeepAliveProbe, "", 0, std::string(12, 0));
    EXPECT_TRUE(WaitUntil([&] {
        manager.PumpIncoming();
        return !manager.TakeScriptMessages().empty();
    }));
    EXPECT_FALSE(server.HasMessage());
    EXPECT_EQ(List("in").size(), 1u);
    platform::DeleteFile(folder / "in/large");
    EXPECT_TRUE(Pump(1));
    EXPECT_EQ(server.ReadMessage(4).header.type, MessageType::KeepAliveReply);
    FlightRecorder::SetMask(mask);
}

// Until there is room, and for the user to whom they were sent.
TEST_F(Transfers, KeepWhatCannotBeWritten) {
    const int32_t mask = FlightRecorder::GetMask();
    FlightRecorder::SetMask(0);
    manager.warpInDirectory = folder / "missing/";
    Connect();
    server.WriteUserMessage({6, 0}, fileEnvelope + "first");
    server.WriteUserMessage({6, 0}, fileEnvelope + "second");
    server.WriteUserMessage({6, 0}, scriptEnvelope);
    Synchronise();
    manager.PumpIncoming();
    manager.Disconnect();
    manager.warpInDirectory = folder / "in/";
    folder.Write("missing/readme.txt", "");
    ASSERT_TRUE(Pump(2, "missing"));
    EXPECT_EQ(folder.Read("missing/" + List("missing")[0]), "first");
    EXPECT_EQ(manager.TakeScriptMessages().size(), 1u);
    FlightRecorder::SetMask(mask);
}
