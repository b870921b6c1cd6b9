/*
 * Carries files and script messages between users. Incoming messages are sorted by their envelope
 * into two queues; files are then written to the inbox directory within a time limit, and script
 * messages are held until they are taken. Both queues share one count of bytes, which must go down
 * whenever something leaves them, or nothing more is accepted. Outgoing files are read from the
 * outbox directory and stay in the list of those under way until the question sent behind them is
 * answered.
 */
#include "network/NetManager.h"

#include <ctime>
#include <optional>
#include <utility>

#include "common/Characters.h"
#include "common/pray/PrayManager.h"
#include "network/ArrivedFiles.h"
#include "network/NetLog.h"
#include "platform/Files.h"

namespace {

// TakeMessage drops what comes through another channel.
constexpr int32_t channelOfUsers = 1;
// Together with all that stands in front of it, a file must fit into one message.
constexpr int64_t longestFile = 16777180;
// The connection fails when too much waits in it, and each file takes its time in every tick.
constexpr size_t mostUnderWay = 32 * 1024 * 1024;
// Files that were answered but could not be deleted count here as well.
constexpr size_t mostFilesUnderWay = 100;

// Files come from anybody, and the memory is not theirs to fill. What is more stays with the server.
constexpr size_t mostWaiting = 32 * 1024 * 1024;
// More may come while they are taken.
constexpr int32_t mostMessagesAtOnce = 10'000;

// For the server to answer whoever leaves. Meanwhile the game stands still.
constexpr std::chrono::seconds patience(2);

// Number 7 from user 12345+2 gives "T7-12345+2.warp", from which UserIdTextFromFileName gets
// "12345+2" back.
std::string MakeNameEnding(uint32_t number, const std::string& user) {
    return "T" + std::to_string(number) + "-" + user + "." + std::string(NetManager::WarpExtension);
}

}  // namespace

std::string FormatUserId(const ZandorId& id) {
    return id == ZandorId() ? std::string() : std::to_string(id.number) + "+" + std::to_string(id.part);
}

ZandorId ParseUserId(std::string_view text) {
    const size_t plus = text.find('+');
    // The plus must be there, with something on both sides of it. A second one fails below, as it
    // is no digit.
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
        // Checked after each digit, so the sum cannot overflow: 40000 is refused at its last
        // digit, and no longer number gets further.
        if (part > INT16_MAX) return {};
    }
    const ZandorId id{int32_t(number), int16_t(part)};
    return id.IsValid() ? id : ZandorId();
}

std::string UserIdTextFromFileName(std::string_view path) {
    // Without a slash, rfind gives npos, and adding 1 makes it 0: the whole path is the name.
    const std::string_view name = path.substr(path.rfind('/') + 1);
    const size_t start = name.rfind('-');
    const size_t end = name.rfind('.');
    if (start == std::string_view::npos || end == std::string_view::npos || start > end) return {};
    return std::string(name.substr(start + 1, end - start - 1));
}

std::string NetManager::MakeWarpFileName(const std::string& directory, const std::string& user, uint32_t number) {
    const std::string start = directory + std::to_string(int64_t(std::time(nullptr)));
    std::string path;
    do {
        // The given number is used for the first try only. If that path is taken, or the number is
        // 0, the counter supplies new ones until a path is free.
        path = start + MakeNameEnding(number != 0 ? std::exchange(number, 0) : uint32_t(++fileCounter), user);
    } while (platform::GetFileInfo(path));
    return path;
}

std::string NetManager::MakeOutboxFileName(std::string_view user) {
    const ZandorId id = ParseUserId(user);
    // Formatting the parsed id anew gives each user one spelling: "012+2" becomes "12+2".
    return id.IsValid() ? MakeWarpFileName(warpOutDirectory, FormatUserId(id)) : std::string();
}

std::string NetManager::FindObstacle(const std::string& package, const std::string& outboxPath) {
    // Found here, before the file gets its outbox name; SendFile could only log it and leave it
    // lying.
    const auto info = platform::GetFileInfo(package);
    if (info && info->size > longestFile) return "It is larger than the network can carry";
    return PrayManager::FindViolation(package, outboxPath);
}

// --- What arrives ---

void NetManager::PumpIncoming() {
    // The limit keeps a steady stream of messages from holding up the game.
    for (int32_t count = 0; count < mostMessagesAtOnce && TakeMessage(); ++count) continue;
    StoreFiles(Clock::now() + timeForFiles);
    for (auto& [directory, inbox] : inboxes) inbox.Save();
    // Gets the oldest file that is still waiting, or null when none is. This must come after
    // storing and saving.
    client.ConfirmFiles(waitingFiles.empty() ? nullptr : &waitingFiles.front().message);
}

// False when there is none, or no room for it.
bool NetManager::TakeMessage() {
    // The limit is checked before a message is taken, so the last one may go beyond it.
    auto message = waitingSize < mostWaiting ? client.TakeMessage() : std::nullopt;
    if (!message) return false;
    const auto envelope = Envelope::Read(message->data);
    const bool isFromSomebody = message->sender.IsValid() || message->sender == ZandorId();
    // A message that is dropped counts as taken, too: false would end the loops of the callers
    // while more is waiting.
    if (message->channel != channelOfUsers || !isFromSomebody || !envelope) return true;
    if (envelope->kind == Envelope::Script) {
        scriptMessages.push_back(
            {FormatUserId(message->sender), message->data.substr(sizeof(Envelope)), message->place});
        waitingSize += scriptMessages.back().GetSize();
    }
    if (envelope->kind != Envelope::File) return true;
    // The directory is kept with the file, since another user may be there when it is written at
    // last.
    waitingFiles.push_back({warpInDirectory, std::move(*message)});
    waitingSize += waitingFiles.back().GetSize();
    return true;
}

// Tries at least one file, however little time there is, because the clock is read only after a
// try. When one fails, the others for its directory are passed over, while those for other
// directories go on. If the first of two files takes 25 of 20 milliseconds, it is stored, the
// second sets isLate, and the next call begins with that one.
void NetManager::StoreFiles(Clock::time_point end) {
    if (waitingFiles.empty() || Clock::now() < nextAttempt) return;
    std::set<std::string> fullDirectories;
    bool isOver = false;
    isLate = false;
    for (auto file = waitingFiles.begin(); file != waitingFiles.end() && !isLate;) {
        if (fullDirectories.contains(file->directory)) {
            ++file;
        } else if (isOver) {
            // Set only when a file is left that could have been tried; files for full directories
            // do not make it late.
            isLate = true;
        } else {
            if (StoreFile(*file)) {
                waitingSize -= file->GetSize();
                file = waitingFiles.erase(file);
            } else {
                fullDirectories.insert(file->directory);
            }
            isOver = Clock::now() >= end;
        }
    }
    // With the queue empty, the next trouble is worth a new line in the log.
    if (waitingFiles.empty()) isStoringReported = false;
    // After a failure the disk is left alone for a second. Files that merely lacked time go on at
    // the next call.
    if (!fullDirectories.empty() && !isLate) nextAttempt = Clock::now() + std::chrono::seconds(1);
}

// True when the file need not wait any longer: it has been written, or was there before.
bool NetManager::StoreFile(const ArrivedFile& file) {
    // There is no user yet; the file waits without a word in the log.
    if (file.directory.empty()) return false;
    const std::string_view content = std::string_view(file.message.data).substr(sizeof(Envelope));
    const std::string user = FormatUserId(file.message.sender);
    const uint32_t number = file.message.number;
    ArrivedFiles& inbox = GetInbox(file.directory);
    if (inbox.Has(content, number != 0 ? MakeNameEnding(number, user) : std::string())) return true;
    const std::string path = MakeWarpFileName(file.directory, user, number);
    std::string trouble;
    if (!inbox.HasRoomFor(content.size()))
        trouble = "[VOREL] NetManager: No more files are taken until there is room again in " + file.directory;
    else if (!inbox.Add(path, content))
        trouble = "[VOREL] NetManager: Writing " + path + " failed!";
    // Only the first trouble is logged until the queue has been empty.
    if (!trouble.empty() && !std::exchange(isStoringReported, true)) LogNetworkTrouble(trouble);
    return trouble.empty();
}

ArrivedFiles& NetManager::GetInbox(const std::string& directory) {
    // The inbox is made at the first request for its directory; references to it stay good, as a
    // map does not move its elements.
    return inboxes.try_emplace(directory, directory).first->second;
}

std::vector<NetManager::ScriptMessage> NetManager::TakeScriptMessages() {
    std::map<ZandorId, uint64_t> firstFiles;  // that are late, by sender
    // Files are in order of arrival, and try_emplace keeps the first for each sender. With a late
    // file at place 3, that sender's message at 2 is taken and the one at 5 stays. Files that wait
    // only for room hold nothing back.
    if (isLate && !scriptMessages.empty())
        for (const ArrivedFile& file : waitingFiles) firstFiles.try_emplace(file.message.sender, file.message.place);
    std::vector<ScriptMessage> taken;
    std::erase_if(scriptMessages, [&](ScriptMessage& message) {
        const auto file = firstFiles.find(ParseUserId(message.sender));
        if (file != firstFiles.end() && file->second < message.place) return false;
        // Before the move, which changes the capacities that GetSize adds up.
        waitingSize -= message.GetSize();
        taken.push_back(std::move(message));
        return true;
    });
    return taken;
}

void NetManager::DropScriptMessages() {
    for (const ScriptMessage& message : scriptMessages) waitingSize -= message.GetSize();
    scriptMessages.clear();
}

// --- What leaves ---

bool NetManager::SendScriptMessage(const ZandorId& recipient, std::string_view body) {
    return client.SendMessage(recipient, Envelope{.kind = Envelope::Script}.Write().append(body));
}

void NetManager::SendOutbox() {
    // First of all, since the answers that have come would be lost when the list is cleared below.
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
        // Checked before each file, so the last one may exceed the size. The rest goes out in
        // later calls.
        if (filesUnderWay.size() >= mostFilesUnderWay || GetSizeUnderWay() > mostUnderWay) return;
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
    // The size has changed since it was asked for, or reading failed: a later call tries again.
    if (!content || int64_t(content->size()) != info->size) return;
    if (!client.SendMessage(recipient, Envelope{.kind = Envelope::File}.Write().append(*content))) return;
    // Any question will do.
    if (auto answer = client.Ask({.type = MessageType::AskOnline, .user = client.GetUserId()}))
        filesUnderWay[path] = {content->size(), std::move(answer)};
}

void NetManager::DeleteDeliveredFiles() {
    std::erase_if(filesUnderWay, [](const auto& entry) {
        const auto& [path, file] = entry;
        if (!file.answer->IsDone()) return false;
        // Without an answer the connection has ended. A file that cannot be deleted stays in the list, or it would be
        // sent again and again.
        return file.answer->GetResponse().empty() || platform::DeleteFile(path);
    });
}

size_t NetManager::GetSizeUnderWay() const {
    size_t size = 0;
    for (const auto& [path, file] : filesUnderWay) size += file.size;
    return size;
}

void NetManager::Report(const std::string& path, const std::string& message) {
    // The insertion succeeds only the first time, so a file that stays in the outbox is not logged
    // at every call.
    if (reportedFiles.insert(path).second) LogNetworkTrouble(message + path);
}

void NetManager::Disconnect() {
    // Stores and confirms what is there while the connection still stands.
    PumpIncoming();
    // One end for all files: together they wait about two seconds, not two seconds each.
    const Clock::time_point end = Clock::now() + patience;
    for (const auto& [path, file] : filesUnderWay)
        file.answer->Wait(int(duration_cast<std::chrono::milliseconds>(end - Clock::now()).count()));
    client.Disconnect();
    // Before the list is cleared, so that files with an answer are deleted and not sent again.
    DeleteDeliveredFiles();
    filesUnderWay.clear();
    reportedFiles.clear();
    // What came last, too, is for this user. The server still has what finds no room.
    while (TakeMessage()) continue;
    while (client.TakeMessage()) continue;
    // Writes what was just taken. What still finds no room or time keeps its directory and waits
    // for later calls.
    PumpIncoming();
}
