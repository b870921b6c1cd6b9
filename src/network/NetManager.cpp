#include "network/NetManager.h"

#include <cstring>
#include <ctime>
#include <optional>
#include <utility>

#include "common/Characters.h"
#include "network/NetLog.h"
#include "platform/Files.h"

namespace {

// In front of everything that users send one another.
struct Envelope {
    enum Kind : uint32_t { File = 0, Script = 1, LastKind = 2 };

    uint32_t size = 12;
    uint32_t kind = File;
    uint32_t reserved = 0;

    std::string Write() const { return {reinterpret_cast<const char*>(this), sizeof *this}; }
    static std::optional<Envelope> Read(std::string_view bytes) {
        Envelope envelope;
        if (bytes.size() < sizeof envelope) return {};
        std::memcpy(&envelope, bytes.data(), sizeof envelope);
        if (envelope.size != sizeof envelope || envelope.reserved != 0 || envelope.kind > LastKind) return {};
        return envelope;
    }
};
static_assert(sizeof(Envelope) == 12);

constexpr int32_t channelOfUsers = 1;
// Together with all that stands in front of it, a file must fit into one message.
constexpr int64_t longestFile = 16777180;
// The connection fails when too much waits in it.
constexpr uint64_t mostUnderWay = 32 * 1024 * 1024;

}  // namespace

std::string FormatUserId(const ZandorId& id) {
    return id == ZandorId() ? std::string() : std::to_string(id.number) + "+" + std::to_string(id.part);
}

ZandorId ParseUserId(std::string_view text) {
    const size_t plus = text.find('+');
    if (plus == 0 || plus == std::string_view::npos || plus + 1 == text.size()) return {};
    uint32_t number = 0;
    for (const char digit : text.substr(0, plus)) {
        if (!IsDigit(digit)) return {};
        number = number * 10 + uint32_t(digit - '0');
    }
    int32_t part = 0;
    for (const char digit : text.substr(plus + 1)) {
        if (!IsDigit(digit)) return {};
        part = part * 10 + (digit - '0');
        if (part > INT16_MAX) return {};
    }
    const ZandorId id{int32_t(number), int16_t(part)};
    return id.IsValid() ? id : ZandorId();
}

std::string UserIdTextFromFileName(std::string_view name) {
    const size_t start = name.rfind('-');
    const size_t end = name.rfind('.');
    if (start == std::string_view::npos || end == std::string_view::npos || start > end) return {};
    return std::string(name.substr(start + 1, end - start - 1));
}

std::string NetManager::MakeWarpFileName(const std::string& directory, const std::string& user) {
    const std::string start = directory + std::to_string(int64_t(std::time(nullptr))) + "T";
    std::string path;
    do {
        path = start + std::to_string(++fileCounter) + "-" + user + "." + std::string(WarpExtension);
    } while (platform::GetFileInfo(path));
    return path;
}

std::string NetManager::MakeOutboxFileName(std::string_view user) {
    const ZandorId id = ParseUserId(user);
    return id.IsValid() ? MakeWarpFileName(warpOutDirectory, FormatUserId(id)) : std::string();
}

// --- What arrives ---

void NetManager::PumpIncoming() {
    while (auto message = client.TakeMessage()) {
        const auto envelope = Envelope::Read(message->data);
        const bool isFromSomebody = message->sender.IsValid() || message->sender == ZandorId();
        if (message->channel != channelOfUsers || !isFromSomebody || !envelope) continue;
        if (envelope->kind == Envelope::Script)
            scriptMessages.push_back({FormatUserId(message->sender), message->data.substr(sizeof(Envelope))});
        if (envelope->kind == Envelope::File && !StoreFile(*message)) {
            // The next call tries again.
            client.PutBackMessage(std::move(*message));
            return;
        }
    }
}

bool NetManager::StoreFile(const ZandorUserMessage& message) {
    const std::string path = MakeWarpFileName(warpInDirectory, FormatUserId(message.sender));
    const std::string_view content = std::string_view(message.data).substr(sizeof(Envelope));
    const bool isStored = !warpInDirectory.empty() && platform::WriteWholeFile(path, content, platform::Flush::Later);
    if (!isStored && !isStoringReported) LogNetworkTrouble("[VOREL] NetManager: Writing " + path + " failed!");
    isStoringReported = !isStored;
    return isStored;
}

std::vector<NetManager::ScriptMessage> NetManager::TakeScriptMessages() {
    return std::exchange(scriptMessages, {});
}

// --- What leaves ---

bool NetManager::SendScriptMessage(const ZandorId& recipient, std::string_view body) {
    return client.SendMessage(recipient, Envelope{.kind = Envelope::Script}.Write().append(body));
}

void NetManager::SendOutbox() {
    DeleteDeliveredFiles();
    if (!client.IsLoggedIn()) {
        // What did not arrive goes out again with the next connection.
        filesUnderWay.clear();
        reportedFiles.clear();
        return;
    }
    if (warpOutDirectory.empty()) return;
    const auto files = platform::ListDirectory(warpOutDirectory, "*." + std::string(WarpExtension));
    if (!files) return;
    for (const platform::DirectoryEntry& file : *files) {
        const std::string path = warpOutDirectory + file.name;
        if (file.isDirectory || filesUnderWay.contains(path)) continue;
        if (client.GetSentCount() - client.GetDeliveredCount() > mostUnderWay) return;
        SendFile(path);
    }
}

void NetManager::SendFile(const std::string& path) {
    const ZandorId recipient = ParseUserId(UserIdTextFromFileName(path));
    if (!recipient.IsValid())
        return Report(path, "[VOREL] NetManager: Not sending warp with invalid destination in filename ");
    const auto info = platform::GetFileInfo(path);
    if (!info) return Report(path, "[VOREL] NetManager: Could not stat outbox file ");
    if (info->size > longestFile) return Report(path, "[VOREL] NetManager: Outbox file too large for Zandor message ");
    const auto content = platform::ReadWholeFile(path);
    if (!content || int64_t(content->size()) != info->size) return;
    if (client.SendMessage(recipient, Envelope{.kind = Envelope::File}.Write().append(*content)))
        filesUnderWay[path] = client.GetSentCount();
}

void NetManager::DeleteDeliveredFiles() {
    if (filesUnderWay.empty()) return;
    const uint64_t delivered = client.GetDeliveredCount();
    // One that cannot be deleted stays in the list, or it would be sent again and again.
    std::erase_if(filesUnderWay,
                  [&](const auto& file) { return file.second <= delivered && platform::DeleteFile(file.first); });
}

void NetManager::Report(const std::string& path, const std::string& message) {
    if (reportedFiles.insert(path).second) LogNetworkTrouble(message + path);
}

void NetManager::Disconnect() {
    PumpIncoming();
    DeleteDeliveredFiles();
    client.Disconnect();
    filesUnderWay.clear();
    reportedFiles.clear();
}
