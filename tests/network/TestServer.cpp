/*
 * Plays the server's end of a loopback connection, so that a test decides which bytes the client
 * gets and sees which ones it sends. The constructor opens the listener. Accept has to come before
 * reading or writing, since it fills the connection that these share. Short transfers become
 * failed expectations, and the test goes on.
 */
#include "tests/network/TestServer.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>

#include <algorithm>

TestServer::TestServer() : listener(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    EXPECT_EQ(bind(listener, reinterpret_cast<sockaddr*>(&address), size), 0);
    EXPECT_EQ(listen(listener, 4), 0);
    // The port was left at 0 for the bind, so the system chose a free one, and this call tells
    // which.
    EXPECT_EQ(getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size), 0);
    port = ntohs(address.sin_port);
}

std::string TestServer::Accept() {
    const timeval limit = {300, 0};
    setsockopt(listener, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
    pollfd end{};
    // Attempts that were given up stand in front of the one that counts.
    do {
        connection = platform::Descriptor(accept(listener, nullptr, nullptr));
        end = {connection, POLLRDHUP, 0};
    } while (poll(&end, 1, 0) == 1 && (end.revents & POLLRDHUP));
    setsockopt(connection, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
    std::string login = Read(52);
    uint32_t lengths[2];
    // The fixed part of 52 bytes ends in two lengths, at 44 and 48. With 6 and 7 there, 13 more
    // bytes are read.
    memcpy(lengths, login.data() + 44, sizeof lengths);
    return login + Read(lengths[0] + lengths[1]);
}

void TestServer::Write(const std::string& bytes) const {
    // Without the flag, a client that has closed its end could kill the test program with a
    // signal.
    EXPECT_EQ(send(connection, bytes.data(), bytes.size(), MSG_NOSIGNAL), ssize_t(bytes.size()));
}

// Both 0, the end of the stream, and -1, an error or the time limit, end the loop. Bytes that did
// not come stay zero.
std::string TestServer::Read(size_t count) const {
    std::string bytes(count, 0);
    size_t done = 0;
    // A signal can cut each call short.
    for (ssize_t part = 1; done < count && part > 0; done += size_t(std::max(part, ssize_t(0))))
        part = recv(connection, bytes.data() + done, count - done, MSG_WAITALL);
    EXPECT_EQ(done, count);
    return bytes;
}

// The caller has to know the body's size, as only that of the data is taken from the header. A
// wrong one shifts all that is read afterwards.
TestServer::Message TestServer::ReadMessage(size_t bodySize) const {
    Message message;
    message.header = *VorelMessageHeader::Read(Read(sizeof(VorelMessageHeader)));
    message.body = Read(bodySize);
    message.data = Read(message.header.dataLength);
    return message;
}

// A connection that the client has closed counts as readable too.
bool TestServer::HasMessage() const {
    pollfd input{connection, POLLIN, 0};
    return poll(&input, 1, 300) == 1;
}

void TestServer::WriteMessage(uint32_t type, const std::string& data, uint32_t transaction, const std::string& body,
                              uint32_t reserved) const {
    VorelMessageHeader header = MakeHeader(type, Connection);
    header.transactionId = transaction;
    header.dataLength = uint32_t(data.size());
    header.reserved = reserved;
    Write(header.Write() + body + data);
}

void TestServer::WriteUserMessage(const ZandorId& sender, const std::string& data, int32_t channel,
                                  uint32_t number) const {
    // The first field counts the 24 bytes in front as well: 5 bytes of data give 29 there, and 5
    // in the later field.
    const auto size = uint32_t(data.size());
    WriteMessage(MessageType::User,
                 Pack(size + 24, sender.part, int16_t(0), sender.number, size, uint32_t(0), channel) + data, 0, "",
                 number);
}

void TestServer::WritePresence(const ZandorId& user, bool isOnline, const std::string& nickname) const {
    WriteMessage(isOnline ? MessageType::Online : MessageType::Offline,
                 Pack(0, user.number, int32_t(user.part), 2, 1, uint32_t(nickname.size())) + "abc" + nickname);
}

std::string TestServer::MakeLoginReply(ZandorId connection, char refusal, uint32_t length) {
    std::string reply = Pack(char(MessageType::LoginReply), refusal, int16_t(0), connection.number,
                             int32_t(connection.part), User.number, int32_t(User.part));
    // Zeros fill the gap, so that the length stands at offset 44 and the reply has 48 bytes.
    reply.resize(44);
    return reply + Pack(length);
}

void TestServer::Welcome(CZandorClient& client) {
    Accept();
    Write(MakeLoginReply());
    EXPECT_TRUE(WaitUntil([&] { return client.GetState() == CZandorClient::State::Online; }));
}
