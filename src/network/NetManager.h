#pragma once

#include <chrono>
#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "network/ArrivedFiles.h"
#include "network/client/CZandorClient.h"

// Users as scripts and file names know them: "12345+2". Empty for nobody.
std::string FormatUserId(const ZandorId& id);
// Nobody when the text is not of that form.
ZandorId ParseUserId(std::string_view text);
// What stands between the last "-" and the last "." of the file's name.
std::string UserIdTextFromFileName(std::string_view path);

// What users send one another: files, through two directories, and messages for scripts.
//
// Files may hold creatures that exist nowhere else. Behind one that leaves goes a question: a server answers in order,
// so the file is deleted when the answer is there, and else goes out again with the next connection. One that arrives
// is kept until it is written, and the server is told only then that it has arrived.
class NetManager {
  public:
    static constexpr std::string_view WarpExtension = "warp";
    static constexpr int32_t DefaultPort = 49152;

    // Sorts what the client has received. Files that take longer than there is time for wait for the next call.
    void PumpIncoming();
    // What is known of the files that have arrived there.
    ArrivedFiles& GetInbox(const std::string& directory);
    // Sends the files that lie in the directory for that.
    void SendOutbox();
    // Waits a moment for the answers about files that have just been sent.
    void Disconnect();

    // A new path for a file that goes to the user: write the file elsewhere and rename it. Empty when the text names
    // nobody.
    std::string MakeOutboxFileName(std::string_view user);
    // Why nobody would get the package if it had the new path; empty when all is well.
    static std::string FindObstacle(const std::string& package, const std::string& outboxPath);

    // Sends it to the scripts of another user. False when the client cannot.
    bool SendScriptMessage(const ZandorId& recipient, std::string_view body);
    struct ScriptMessage {
        size_t GetSize() const { return sizeof *this + sender.capacity() + body.capacity(); }

        std::string sender;
        std::string body;
        uint64_t place = 0;  // among all that has come
    };
    // None as long as files that the same user has sent before it are still to be written.
    std::vector<ScriptMessage> TakeScriptMessages();
    // Those that nobody has taken.
    void DropScriptMessages();

    // The game stands still meanwhile.
    std::chrono::milliseconds timeForFiles{20};
    CZandorClient client;
    ZandorLogin login{"localhost", DefaultPort, {}, {}};  // for the next connection
    // They end with a separator; empty until there is a user.
    std::string warpOutDirectory;
    std::string warpInDirectory;

  private:
    std::string MakeWarpFileName(const std::string& directory, const std::string& user, uint32_t number = 0);
    struct ArrivedFile {
        size_t GetSize() const { return sizeof *this + directory.capacity() + message.data.capacity(); }

        std::string directory;
        ZandorUserMessage message;
    };
    struct SentFile {
        size_t size;
        std::shared_ptr<VorelTransactionPoll> answer;  // to the question behind it
    };
    using Clock = std::chrono::steady_clock;

    bool TakeMessage();
    void StoreFiles(Clock::time_point end);
    bool StoreFile(const ArrivedFile& file);
    void SendFile(const std::string& path);
    void DeleteDeliveredFiles();
    size_t GetSizeUnderWay() const;
    // Once for each file and connection.
    void Report(const std::string& path, const std::string& message);

    int32_t fileCounter = 0;
    std::vector<ScriptMessage> scriptMessages;
    std::map<std::string, ArrivedFiles> inboxes;  // by directory
    // For which there was no room or no time. They may be for a user who has left since then.
    std::deque<ArrivedFile> waitingFiles;
    size_t waitingSize = 0;  // in bytes, with the messages
    bool isLate = false;     // no time
    Clock::time_point nextAttempt;
    bool isStoringReported = false;
    // Of the present connection.
    std::map<std::string, SentFile> filesUnderWay;  // by path
    std::set<std::string> reportedFiles;
};
