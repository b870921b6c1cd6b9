/*
 * Plays the server by hand against a CZandorClient and checks what the client sends, keeps and
 * reports. A test connects, writes messages to the client or breaks the connection, and then looks
 * at the client's state, inbox, presence list or pending questions. The client works on while the
 * test does, so states are waited for with WaitFor, and Synchronise must come before a check that
 * depends on something the server has just written.
 */
#include <gmock/gmock.h>

#include <chrono>

#include "tests/network/TestServer.h"

using State = CZandorClient::State;
using testing::ElementsAre;
using testing::Pair;

namespace {

class Client : public testing::Test {
  protected:
    void Connect() {
        // This only begins the login, and the client stays in Connecting until the server has
        // answered it.
        client.Connect(server.GetLogin());
        server.Welcome(client);
    }
    bool WaitFor(State state) {
        return WaitUntil([&] { return client.GetState() == state; });
    }
    // The client has read everything that was written before.
    void Synchronise() {
        // Messages are read in order, so the reply proves that those before the probe were read.
        // It is held back while a received file is unconfirmed, so this cannot be used then. It
        // also fails when the client has sent something else first.
        server.WriteMessage(MessageType::KeepAliveProbe, "", 0, std::string(12, 0));
        EXPECT_EQ(server.ReadMessage(4).header.type, MessageType::KeepAliveReply);
    }
    static uint32_t GetNumber(const TestServer::Message& question) { return question.header.transactionId; }

    TestServer server;
    CZandorClient client;
};

const ZandorId bob = {6, 0};
const ZandorId carol = {7, 1};

}  // namespace

TEST_F(Client, LogsIn) {
    client.Connect(server.GetLogin());
    EXPECT_EQ(client.GetState(), State::Connecting);
    // The last two numbers are the lengths of name and password with their closing zeros: 6 for
    // "Alice" and 7 for "secret", together the 13 bytes that follow.
    const std::string start = Pack(37, 0, 0, 0, 0, 1, 0, 0, 1, 2, 20240219, 6, 7);
    EXPECT_EQ(server.Accept(), start + std::string("Alice\0secret", 13));
    // In pieces, and with data that nobody needs.
    const std::string reply = server.MakeLoginReply(TestServer::Connection, 0, 5) + "extra";
    server.Write(reply.substr(0, 20));
    server.Write(reply.substr(20));
    ASSERT_TRUE(WaitFor(State::Online));
    EXPECT_TRUE(client.IsLoggedIn());
    EXPECT_EQ(client.GetUserId(), TestServer::User);
    // Fails if the five bytes of "extra" were left in the stream, since they would be taken for
    // the start of the probe.
    Synchronise();
    client.Disconnect();
    EXPECT_EQ(client.GetState(), State::Offline);
    EXPECT_FALSE(client.IsLoggedIn());
}

TEST_F(Client, TellsWhyALoginHasFailed) {
    const auto tryReply = [&](const std::string& reply) {
        client.Connect(server.GetLogin());
        server.Accept();
        server.Write(reply);
        server.Close();
        EXPECT_TRUE(WaitFor(State::ConnectFailed));
        client.Disconnect();
        // Read after Disconnect: the reason must outlast it.
        return client.GetLastError();
    };
    EXPECT_EQ(tryReply(server.MakeLoginReply({}, 7)), 7);
    EXPECT_EQ(tryReply(server.MakeLoginReply({}, 0)), CZandorClient::RefusedWithoutReason);
    // Only announces 16 MiB, without sending them. The client must refuse by the number alone.
    EXPECT_EQ(tryReply(server.MakeLoginReply({1, 0}, 0, 0x1000000)), CZandorClient::ReplyTooLong);
    EXPECT_EQ(tryReply(std::string(48, 'x')), CZandorClient::NoReply);
    EXPECT_EQ(tryReply("half"), CZandorClient::NoReply);
    // Nobody listens there.
    client.Connect({"127.0.0.1", 1, "Alice", ""});
    EXPECT_TRUE(WaitFor(State::ConnectFailed));
    EXPECT_EQ(client.GetLastError(), CZandorClient::NotReached);
}

TEST_F(Client, NeverWaitsForAServerThatHangs) {
    const auto start = std::chrono::steady_clock::now();
    client.Connect(server.GetLogin());
    server.Accept();
    client.Disconnect();
    EXPECT_EQ(client.GetState(), State::Offline);
    // Leaving in the middle of a login is no failure, so no reason is kept.
    EXPECT_EQ(client.GetLastError(), CZandorClient::NoError);
    Connect();
    // More than the system buffers, to somebody who does not read.
    const std::string data(10'000'000, 'x');
    EXPECT_TRUE(client.SendMessage(bob, data));
    client.Disconnect();
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(60));
    // What waits has a limit, and the connection ends there.
    Connect();
    int sent = 0;
    while (sent < 20 && client.SendMessage(bob, data)) ++sent;
    // Each message has 10 MB. At least 60 MB must be taken in while the server reads nothing, and
    // the client must refuse before 100 MB.
    EXPECT_GE(sent, 6);
    EXPECT_LT(sent, 10);
    EXPECT_TRUE(WaitFor(State::ConnectionLost));
}

// The server deletes a file when the probe behind it is answered.
TEST_F(Client, AnswersAProbeOnlyWhenTheFilesBeforeItAreSafe) {
    Connect();
    server.WriteUserMessage(bob, Envelope{.kind = Envelope::Script}.Write());
    // A script that waits in the inbox does not hold the reply back; only the file below does.
    Synchronise();
    const std::string probe = Pack(int32_t(MessageType::KeepAliveProbe), 0, 0, 55, 0, 0, 0, 0) + std::string(12, 0);
    server.WriteUserMessage(bob, Envelope{.kind = Envelope::File}.Write() + "creature");
    server.Write(probe);
    EXPECT_FALSE(server.HasMessage());
    // Nobody has taken it.
    client.ConfirmFiles();
    EXPECT_FALSE(server.HasMessage());
    while (client.TakeMessage()) continue;
    client.ConfirmFiles();
    const auto reply = server.ReadMessage(4);
    EXPECT_EQ(reply.header.type, MessageType::KeepAliveReply);
    // The reply brings back the 55 that the probe carried in this field.
    EXPECT_EQ(reply.header.userLow, 55u);
    Synchronise();
}

TEST_F(Client, ExchangesMessagesWithUsers) {
    EXPECT_FALSE(client.SendMessage(bob, "hello"));
    Connect();
    EXPECT_FALSE(client.SendMessage({}, "hello"));
    EXPECT_TRUE(client.SendMessage(bob, "hello"));
    const auto sent = server.ReadMessage(8);
    EXPECT_EQ(sent.header.type, MessageType::User);
    EXPECT_EQ(sent.header.connectionLow, 77u);
    EXPECT_EQ(sent.header.userLow, 12345u);
    EXPECT_EQ(sent.body, Pack(6, 0));
    // The head has 24 bytes: one number of four, two of two and four of four. With the 5 letters
    // of "hello" that makes the 29 in front. The sender stands in it as part 2 and number 12345.
    EXPECT_EQ(sent.data, Pack(29, int16_t(2), int16_t(0), 12345, 5, 0, 1) + "hello");

    // Those that contradict themselves are passed over, and the next ones are still understood.
    const std::string rest = Pack(int16_t(0), int16_t(0), 6, 5, 0, 1) + "hello";
    // With its length in front, each of the middle three has 29 bytes. 23 is less than the head
    // alone, 30 is more than has come, and 28 leaves no room for the fifth letter.
    for (const std::string& data : {std::string("short"), Pack(23) + rest, Pack(30) + rest, Pack(28) + rest,
                                    Pack(29, int16_t(0), int16_t(1), 6, 5, 0, 1) + "hello"})
        server.WriteMessage(MessageType::User, data);
    server.WriteMessage(99, "nobody knows this");
    server.WriteUserMessage(carol, "first");
    server.WriteUserMessage(bob, "", 4);
    Synchronise();
    auto message = client.TakeMessage();
    ASSERT_TRUE(message);
    EXPECT_EQ(message->sender, carol);
    EXPECT_EQ(message->data, "first");
    EXPECT_EQ(client.TakeMessage()->channel, 4);
    EXPECT_FALSE(client.TakeMessage());

    // Nothing is allocated for a length that cannot be.
    VorelMessageHeader tooLong = MakeHeader(MessageType::User, {});
    tooLong.dataLength = VorelMessageHeader::MostData + 1;
    server.Write(tooLong.Write());
    EXPECT_TRUE(WaitFor(State::ConnectionLost));
}

TEST_F(Client, HearsOfUsersWhomItWatches) {
    EXPECT_FALSE(client.WatchUser(bob));
    client.Connect(server.GetLogin());
    // While the login still runs, the wish is kept and sent once the client is online. Asking
    // twice sends one message.
    EXPECT_TRUE(client.WatchUser(bob));
    EXPECT_TRUE(client.WatchUser(bob));
    server.Welcome(client);
    const auto watch = server.ReadMessage();
    EXPECT_EQ(watch.header.type, MessageType::Watch);
    EXPECT_EQ(watch.header.userLow, 6u);
    EXPECT_TRUE(client.WatchUser(bob));
    // Stopping to watch somebody who was never watched must not reach the server. Synchronise
    // would read that message instead of the reply.
    client.StopWatching(carol);
    // Nothing more was sent.
    Synchronise();

    server.WritePresence(bob, true, "Bob");
    server.WritePresence(carol, true, "Carol");
    Synchronise();
    EXPECT_EQ(client.GetPresence(bob), true);
    EXPECT_EQ(client.GetPresence(carol), std::nullopt);
    EXPECT_EQ(client.GetNickname(carol), "Carol");
    server.WritePresence(bob, false, "Bob");
    Synchronise();
    // Bob came and went since the changes were last taken, and only his latest state is handed
    // out. Carol is not watched, so she is missing here.
    EXPECT_THAT(client.TakePresenceChanges(), ElementsAre(Pair(bob, false)));
    client.StopWatching(bob);
    EXPECT_EQ(server.ReadMessage().header.type, MessageType::StopWatching);
    EXPECT_EQ(client.GetPresence(bob), std::nullopt);

    // What was reported last says nothing once the connection is lost.
    client.WatchUser(bob);
    server.ReadMessage();
    server.WritePresence(bob, true, "Bob");
    Synchronise();
    server.Close();
    EXPECT_TRUE(WaitFor(State::ConnectionLost));
    EXPECT_THAT(client.TakePresenceChanges(), testing::IsEmpty());
}

// A server that names ever new users, or whose messages are longer than what they hold, does not fill the memory.
TEST_F(Client, KeepsOnlySoMuchOfWhatAServerSays) {
    Connect();
    const std::string endless(20'000, 'x');
    server.WritePresence({1, 0}, true, "Ann");
    for (int32_t user = 2; user < 10'100; ++user)
        server.WritePresence({user, 0}, true, user % 100 == 0 ? endless : "Eve");
    Synchronise();
    // With 10,099 users named, the first is forgotten and the last still known. User 10,000 has
    // one of the endless names, which is kept shortened.
    EXPECT_EQ(client.GetNickname({1, 0}), "");
    EXPECT_EQ(client.GetNickname({10'099, 0}), "Eve");
    EXPECT_LT(client.GetNickname({10'000, 0}).size(), endless.size());

    // While the inbox is full, the client reads no further.
    const std::string hollow = Pack(24 + (1 << 20), int16_t(0), int16_t(0), 6, 0, 0, 1) + std::string(1 << 20, 'x');
    // Each is a little over 1 MiB but gives 0 as the length of its text. Counted by their texts,
    // all 65 would be nothing and never fill the inbox.
    for (int i = 0; i < 65; ++i) server.WriteMessage(MessageType::User, hollow);
    server.WriteMessage(MessageType::KeepAliveProbe, "", 0, std::string(12, 0));
    EXPECT_FALSE(server.HasMessage());
    while (!server.HasMessage()) client.TakeMessage();
}

TEST_F(Client, MatchesAnswersWithQuestions) {
    EXPECT_EQ(client.Ask({.type = MessageType::AskNickname}), nullptr);
    Connect();
    constexpr size_t size = sizeof(VorelMessageHeader);
    const auto first = client.Ask({.type = MessageType::AskNickname, .user = bob});
    // Says how long the answer is without its data: here 16 bytes follow the header. The other
    // questions leave it out and get a header alone.
    const auto second = client.Ask({.type = MessageType::AskStatistics, .answerSize = size + 16});
    EXPECT_EQ(GetNumber(server.ReadMessage()), 1u);
    EXPECT_EQ(GetNumber(server.ReadMessage()), 2u);
    EXPECT_FALSE(first->Wait(1));
    server.WriteMessage(MessageType::AskNickname, "answer", 1);
    ASSERT_TRUE(first->Wait(300'000));
    EXPECT_EQ(first->GetResponse().substr(size), "answer");

    // The answer to a question that nobody asks any more must not go to another one, nor break the stream.
    client.Cancel(*second);
    EXPECT_TRUE(second->IsDone());
    EXPECT_EQ(second->GetResponse(), "");
    const auto third = client.Ask({.type = MessageType::AskOnline});
    const auto fourth = client.Ask({.type = MessageType::AskOnline});
    // The first question is answered, so its number 1 is free again. The cancelled one keeps 2
    // until its late answer has come, so the fourth question gets 3.
    EXPECT_EQ(GetNumber(server.ReadMessage()), 1u);
    EXPECT_EQ(GetNumber(server.ReadMessage()), 3u);
    // Nobody waits for these 16 bytes and "late", but they must be read away, or the next answer
    // would be looked for in their middle.
    server.WriteMessage(MessageType::AskStatistics, "late", 2, std::string(16, 'x'));
    server.WriteMessage(MessageType::AskOnline, "", 3);
    ASSERT_TRUE(fourth->Wait(300'000));
    EXPECT_EQ(fourth->GetResponse().size(), size);
    // The answer of the same type went to number 3: the number decides, not the type or the order
    // of asking.
    EXPECT_FALSE(third->IsDone());
    const auto fifth = client.Ask({.type = MessageType::AskOnline});
    EXPECT_EQ(GetNumber(server.ReadMessage()), 2u);

    server.Close();
    // A lost connection also ends the waiting. Wait then gives true, and the empty response is
    // what tells this from an answer.
    EXPECT_TRUE(third->Wait(300'000));
    EXPECT_TRUE(fifth->Wait(300'000));
    EXPECT_EQ(third->GetResponse(), "");
    EXPECT_TRUE(WaitFor(State::ConnectionLost));
    EXPECT_EQ(client.Ask({.type = MessageType::AskOnline}), nullptr);
}
