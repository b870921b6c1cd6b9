#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "network/client/NetThread.h"
#include "network/client/Transactions.h"
#include "network/client/VorelLowLevelClient.h"
#include "network/client/WireFormat.h"

struct ZandorLogin {
    std::string host;
    int32_t port = 0;
    std::string user;
    std::string password;
};

// The one connection to the server. Its operations are for one thread, the game's, and never wait for the server: what
// that says is kept until somebody asks.
class CZandorClient : private VorelLowLevelClientHandlers {
  public:
    enum class State { Offline, Connecting, Online, ConnectionLost, ConnectFailed };
    // Why the last attempt has failed. A smaller number is the server's own reason.
    enum ConnectError : int32_t {
        NoError = 0,
        NotReached = 256,
        NoReply = 257,
        RefusedWithoutReason = 258,
        ReplyTooLong = 259,
    };

    CZandorClient() = default;
    ~CZandorClient() { Disconnect(); }

    // --- The connection ---

    // Does nothing unless the client is offline. The state tells what comes of it.
    void Connect(ZandorLogin login);
    // Offline afterwards, whatever the state was. Returns soon, even when the server hangs.
    void Disconnect();

    State GetState() const;
    int32_t GetLastError() const { return lastError; }
    // Why the connection was lost.
    std::string GetFailureReason() const;
    // Empty until a login has succeeded.
    ZandorId GetUserId() const;
    bool IsLoggedIn() const;
    // Another one for each login: what one connection has answered may be wrong in the next.
    uint32_t GetLoginNumber() const;

    // --- Messages ---

    // False when it cannot be sent.
    bool SendMessage(const ZandorId& recipient, std::string_view data);
    // The oldest one.
    std::optional<ZandorUserMessage> TakeMessage();
    // All files that were taken are on the disk, or all before the given one. The server keeps them until it learns
    // that: a probe is not answered as long as one that came before it is missing.
    void ConfirmFiles(const ZandorUserMessage* firstMissing = nullptr);

    // --- Other users ---

    // Has the server report when the user comes and goes. False when nobody can be asked now or later.
    bool WatchUser(const ZandorId& user);
    void StopWatching(const ZandorId& user);
    // Nothing when the server has not reported on the user, or is not asked to.
    std::optional<bool> GetPresence(const ZandorId& user) const;
    // Who came (true) or went (false) since the last call.
    std::map<ZandorId, bool> TakePresenceChanges();
    // Empty when it is not known.
    std::string GetNickname(const ZandorId& user) const;
    void SetNickname(const ZandorId& user, const std::string& nickname);

    // --- Questions ---

    struct Question {
        uint32_t type = 0;
        ZandorId user = {};
        uint32_t reserved = 0;
        size_t answerSize = sizeof(VorelMessageHeader);  // without the data
        std::string_view data = {};
    };
    // Null when the client is not online.
    std::shared_ptr<VorelTransactionPoll> Ask(const Question& question);
    // Nobody waits for the answer any more.
    void Cancel(VorelTransactionPoll& poll);

  private:
    void LogIn(const ZandorLogin& login);
    // Gives the error; nothing when the attempt was stopped.
    std::optional<int32_t> LogInOn(VorelSocket& socket, const ZandorLogin& login, LoginReply& reply);
    // The lock is held by whoever calls these.
    bool SendWatch(uint32_t type, const ZandorId& user);
    void StartWatching(const ZandorId& user);
    void ForgetConnection();
    void KeepNickname(const ZandorId& user, std::string_view nickname);

    bool HandleMessage(const VorelMessageHeader& header, VorelSocket& socket) override;
    void HandleDisconnected() override;
    bool ReceiveUserMessage(const VorelMessageHeader& header, VorelSocket& socket);
    bool ReceivePresence(const VorelMessageHeader& header, VorelSocket& socket);
    bool ReceiveProbe(const VorelMessageHeader& header, VorelSocket& socket);
    void WaitForRoom(std::unique_lock<std::mutex>& lock);

    NetThread connectThread;
    std::atomic<bool> stopping = false;  // the connecting thread gives up
    std::atomic<int32_t> lastError = NoError;

    mutable std::mutex guard;  // of all below
    State state = State::Offline;
    ZandorId userId;
    ZandorId connectionId;
    uint32_t loginNumber = 0;
    // Made by the connecting thread, and only ended when that has been joined. It outlives the loss of the connection.
    std::unique_ptr<VorelLowLevelClient> connection;

    std::deque<ZandorUserMessage> inbox;
    size_t inboxSize = 0;     // in bytes
    uint64_t inboxCount = 0;  // of all messages that have ever been there
    std::condition_variable roomInInbox;
    bool areFilesSafe = true;  // those that have come with this connection
    struct HeldProbe {
        uint64_t place;  // so many messages came before it
        VorelMessageHeader header;
    };
    std::deque<HeldProbe> heldProbes;
    std::set<ZandorId> pendingWatches;  // to be watched as soon as the client is online
    std::set<ZandorId> watched;
    std::map<ZandorId, bool> presence;  // of the watched, as last reported
    std::map<ZandorId, bool> presenceChanges;
    std::map<ZandorId, std::string> nicknames;
};
