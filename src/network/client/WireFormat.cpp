#include "network/client/WireFormat.h"

#include <cstring>

namespace {

template <typename T>
T Get(std::string_view bytes, size_t offset) {
    T value;
    std::memcpy(&value, bytes.data() + offset, sizeof value);
    return value;
}

template <typename... Values>
void Append(std::string& bytes, Values... values) {
    (bytes.append(reinterpret_cast<const char*>(&values), sizeof values), ...);
}

ZandorId GetId(std::string_view bytes, size_t offset) {
    return {Get<int32_t>(bytes, offset), Get<int16_t>(bytes, offset + 4)};
}

// In front of the data of a message from user to user.
constexpr size_t userBlockSize = 24;
constexpr size_t presenceBlockSize = 24;
// The channel of all users' messages.
constexpr int32_t userChannel = 1;

}  // namespace

std::optional<VorelMessageHeader> VorelMessageHeader::Read(std::string_view bytes) {
    if (bytes.size() < sizeof(VorelMessageHeader)) return {};
    return Get<VorelMessageHeader>(bytes, 0);
}

std::string VorelMessageHeader::Write() const {
    return {reinterpret_cast<const char*>(this), sizeof *this};
}

VorelMessageHeader MakeHeader(uint32_t type, const ZandorId& connection, const ZandorId& user) {
    VorelMessageHeader header;
    header.type = type;
    header.connectionLow = uint32_t(connection.number);
    header.connectionHigh = connection.part;
    header.userLow = uint32_t(user.number);
    header.userHigh = user.part;
    return header;
}

std::string MakeLogin(const std::string& user, const std::string& password) {
    constexpr uint32_t protocolVersion = 20240219;
    VorelMessageHeader header;
    header.type = MessageType::Login;
    header.transactionId = 1;
    std::string message = header.Write();
    // A zero byte ends each text, so none may stand in it.
    const std::string name = user.c_str();
    const std::string secret = password.c_str();
    Append(message, uint32_t(1), uint32_t(2), protocolVersion, uint32_t(name.size() + 1), uint32_t(secret.size() + 1));
    return message.append(name.c_str(), name.size() + 1).append(secret.c_str(), secret.size() + 1);
}

LoginReply LoginReply::Read(const char* bytes) {
    const std::string_view reply(bytes, Size);
    return {uint8_t(reply[0]), uint8_t(reply[1]), GetId(reply, 4), GetId(reply, 12), Get<uint32_t>(reply, 44)};
}

std::string MakeUserMessage(const ZandorId& connection, const ZandorId& sender, const ZandorId& recipient,
                            std::string_view data) {
    VorelMessageHeader header = MakeHeader(MessageType::User, connection, sender);
    header.dataLength = uint32_t(userBlockSize + data.size());
    std::string message;
    message.reserve(sizeof header + 8 + header.dataLength);
    Append(message, header, recipient.number, int32_t(recipient.part));
    Append(message, header.dataLength, sender.part, int16_t(0), sender.number, uint32_t(data.size()), uint32_t(0),
           userChannel);
    return message.append(data);
}

std::optional<ZandorUserMessage> ReadUserMessage(std::string data) {
    if (data.size() < userBlockSize) return {};
    const auto blockLength = Get<uint32_t>(data, 0);
    const auto length = Get<uint32_t>(data, 12);
    if (Get<uint16_t>(data, 6) != 0 || Get<uint32_t>(data, 16) != 0) return {};
    if (blockLength < userBlockSize || blockLength > data.size() || length > blockLength - userBlockSize) return {};
    ZandorUserMessage message;
    message.channel = Get<int32_t>(data, 20);
    message.sender = {Get<int32_t>(data, 8), Get<int16_t>(data, 4)};
    // It may be a whole file: no second copy of it.
    data.erase(0, userBlockSize);
    data.resize(length);
    message.data = std::move(data);
    return message;
}

std::optional<Envelope> Envelope::Read(std::string_view bytes) {
    if (bytes.size() < sizeof(Envelope)) return {};
    const auto envelope = Get<Envelope>(bytes, 0);
    if (envelope.size != sizeof envelope || envelope.reserved != 0 || envelope.kind > LastKind) return {};
    return envelope;
}

std::string Envelope::Write() const {
    return {reinterpret_cast<const char*>(this), sizeof *this};
}

std::optional<ZandorPresence> ReadPresence(std::string_view data) {
    if (data.size() < presenceBlockSize) return {};
    // Two texts that nobody needs, then the nickname.
    const uint64_t first = Get<uint32_t>(data, 12);
    const uint64_t second = Get<uint32_t>(data, 16);
    const uint64_t nickname = Get<uint32_t>(data, 20);
    const uint64_t start = presenceBlockSize + first + second;
    if (start + nickname > data.size()) return {};
    return ZandorPresence{GetId(data, 4), std::string(data.substr(start, nickname))};
}

std::string MakeKeepAliveReply(const ZandorId& connection, const VorelMessageHeader& probe) {
    VorelMessageHeader header = MakeHeader(MessageType::KeepAliveReply, connection);
    header.userLow = probe.userLow;
    header.userHigh = probe.userHigh;
    header.reserved = probe.reserved << 16;
    std::string message = header.Write();
    Append(message, int32_t(14));
    return message;
}
