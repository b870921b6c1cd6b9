#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The messages between client and server, built and taken apart: nothing here knows of sockets. Numbers are
// little-endian, as in memory.

// A user, or a connection of one.
struct ZandorId {
    int32_t number = 0;
    int16_t part = 0;

    bool IsValid() const { return number > 0 && part >= 0; }
    auto operator<=>(const ZandorId&) const = default;
};

struct MessageType {
    enum : uint32_t {
        User = 9,
        LoginReply = 10,
        Online = 13,
        Offline = 14,
        AskNickname = 15,
        Watch = 16,
        StopWatching = 17,
        AskOnline = 19,
        KeepAliveReply = 20,
        AskStatistics = 24,
        KeepAliveProbe = 30,
        Login = 37,
        AskRandomUser = 545,
        UploadHistory = 801,
    };
};

// Begins every message, except for the reply to a login. Then comes a body whose size the type tells, and then as many
// bytes as the header says.
struct VorelMessageHeader {
    static constexpr uint32_t MostData = 0x1000000;

    // Empty when the text is too short.
    static std::optional<VorelMessageHeader> Read(std::string_view bytes);
    std::string Write() const;

    uint32_t type = 0;
    uint32_t connectionLow = 0;
    int32_t connectionHigh = 0;
    uint32_t userLow = 0;
    int32_t userHigh = 0;
    uint32_t transactionId = 0;  // 0 for a message that is neither a question nor an answer
    uint32_t dataLength = 0;
    uint32_t reserved = 0;
};
static_assert(sizeof(VorelMessageHeader) == 32);

VorelMessageHeader MakeHeader(uint32_t type, const ZandorId& connection, const ZandorId& user = {});

// --- Login ---

// Holds the password as it is: never log it.
std::string MakeLogin(const std::string& user, const std::string& password);

struct LoginReply {
    static constexpr size_t Size = 48;
    // Of that many bytes.
    static LoginReply Read(const char* bytes);

    uint8_t type;
    uint8_t refusal;
    ZandorId connection;  // the number 0 refuses the login
    ZandorId user;
    uint32_t dataLength;
};

// --- Messages from user to user ---

struct ZandorUserMessage {
    int32_t channel = 0;
    ZandorId sender;
    // Of a file that the server keeps until it has arrived: it comes again under the same number. 0 when there is none.
    uint32_t number = 0;
    // What other servers may leave in its place is smaller, and stands for no file.
    static constexpr uint32_t LowestNumber = 1u << 31;
    uint64_t place = 0;  // so many messages have come before it
    std::string data;
};

std::string MakeUserMessage(const ZandorId& connection, const ZandorId& sender, const ZandorId& recipient,
                            std::string_view data);
// From the data of the message; nothing when they contradict themselves.
std::optional<ZandorUserMessage> ReadUserMessage(std::string data);

// In front of everything that users send one another.
struct Envelope {
    enum Kind : uint32_t { File = 0, Script = 1, LastKind = 2 };

    // Nothing when the bytes do not begin with one.
    static std::optional<Envelope> Read(std::string_view bytes);
    std::string Write() const;

    uint32_t size = 12;
    uint32_t kind = File;
    uint32_t reserved = 0;
};
static_assert(sizeof(Envelope) == 12);

// --- Others ---

struct ZandorPresence {
    ZandorId user;
    std::string nickname;
};

std::optional<ZandorPresence> ReadPresence(std::string_view data);

std::string MakeKeepAliveReply(const ZandorId& connection, const VorelMessageHeader& probe);
