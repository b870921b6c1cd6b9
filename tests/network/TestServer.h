#pragma once

#include <string>

#include "network/client/CZandorClient.h"
#include "platform/Descriptor.h"

// Waits a while for what other threads do.
template <typename Condition>
bool WaitUntil(Condition condition) {
    for (int i = 0; i < 20'000; ++i) {
        if (condition()) return true;
        usleep(5000);
    }
    return condition();
}

// For what the program does in time, but not on a machine that stands still for a moment: each attempt begins anew.
template <typename Attempt>
bool SucceedsSometimes(Attempt attempt) {
    for (int i = 0; i < 10; ++i)
        if (attempt()) return true;
    return false;
}

// The server's side of one connection, played by the test: it reads and writes messages as they are.
class TestServer {
  public:
    static constexpr ZandorId User = {12345, 2};
    static constexpr ZandorId Connection = {77, 3};

    TestServer();
    ZandorLogin GetLogin() const { return {"127.0.0.1", port, "Alice", "secret"}; }

    // The next connection, in place of the last one. Gives the login.
    std::string Accept();
    void Write(const std::string& bytes) const;
    // Fails the test when no more comes.
    std::string Read(size_t count) const;
    struct Message {
        VorelMessageHeader header;
        std::string body;
        std::string data;
    };
    Message ReadMessage(size_t bodySize = 0) const;
    // Waits for it, but not for long.
    bool HasMessage() const;
    void WriteMessage(uint32_t type, const std::string& data, uint32_t transaction = 0, const std::string& body = "",
                      uint32_t reserved = 0) const;
    // As another user sends it.
    void WriteUserMessage(const ZandorId& sender, const std::string& data, int32_t channel = 1,
                          uint32_t number = 0) const;
    void WritePresence(const ZandorId& user, bool isOnline, const std::string& nickname) const;
    void Close() { connection.Close(); }

    static std::string MakeLoginReply(ZandorId connection = Connection, char refusal = 0, uint32_t length = 0);
    // Until both sides are connected.
    void Welcome(CZandorClient& client);

  private:
    platform::Descriptor listener;
    platform::Descriptor connection;
    int port = 0;
};

template <typename... Values>
std::string Pack(Values... values) {
    std::string bytes;
    (bytes.append(reinterpret_cast<const char*>(&values), sizeof values), ...);
    return bytes;
}
