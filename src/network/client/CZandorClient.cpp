/*
 * Keeps one connection to the server, with other threads at work beside the game's. The connecting
 * thread logs in and hands its socket to a VorelLowLevelClient, whose reading thread calls
 * HandleMessage for what comes unasked. Both leave their results in fields under guard, where the
 * game picks them up: messages in inbox, reports in presence and presenceChanges. While state is
 * Online, connection is set. After a loss or a failed attempt, Disconnect has to come before the
 * next Connect.
 */
#include "network/client/CZandorClient.h"

#include <new>
#include <utility>

namespace {

// That is 67,108,864 bytes. WaitForRoom compares before a message is added, so the inbox can
// exceed this by one message.
constexpr size_t fullInbox = 64 * 1024 * 1024;

// A server may name as many users as it likes, and call them anything.
constexpr size_t mostNicknames = 10'000;
constexpr size_t longestNickname = 1000;

// What it takes in memory: a long one may say that it holds little.
size_t GetSize(const ZandorUserMessage& message) {
    return sizeof message + message.data.capacity();
}

}  // namespace

// --- The connection ---

void CZandorClient::Connect(ZandorLogin login) {
    {
        const std::lock_guard lock(guard);
        if (state != State::Offline) return;
        state = State::Connecting;
        pendingWatches.clear();
    }
    // Before the thread starts, or this could wipe out the error that it reports.
    lastError = NoError;
    if (connectThread.Start([this, login = std::move(login)] { LogIn(login); })) return;
    const std::lock_guard lock(guard);
    state = State::ConnectFailed;
    lastError = NotReached;
}

void CZandorClient::Disconnect() {
    // Ends the waits of the connecting thread early. That must be joined before connection is
    // taken, as it could still set one up.
    stopping = true;
    connectThread.Join();
    std::unique_ptr<VorelLowLevelClient> ended;
    {
        const std::lock_guard lock(guard);
        // The reading thread must not take the end of the connection for a loss.
        state = State::Offline;
        // Wakes a reading thread that waits for room in an inbox which nobody may empty now: its
        // wait also ends when the state is not Online.
        roomInInbox.notify_one();
        ended = std::move(connection);
        pendingWatches.clear();
        ForgetConnection();
    }
    // Its threads may be waiting for the lock.
    ended.reset();
    stopping = false;
}

void CZandorClient::LogIn(const ZandorLogin& login) {
    auto socket = std::make_unique<VorelSocket>();
    LoginReply reply{};
    std::optional<int32_t> error = NoReply;
    try {
        error = LogInOn(*socket, login, reply);
    } catch (const std::bad_alloc&) {
        // What the server sends has no room.
    }
    const std::lock_guard lock(guard);
    if (!error) {
        state = State::Offline;
    } else if (*error != NoError) {
        lastError = *error;
        state = State::ConnectFailed;
    } else {
        // Nobody sees this before the lock is released, so connection can follow. By then it must
        // be Online, as HandleMessage refuses everything in another state.
        state = State::Online;
        connectionId = reply.connection;
        userId = reply.user;
        ++loginNumber;
        ForgetConnection();
        // The connection reads at once, but what it reads waits for the lock.
        connection =
            std::make_unique<VorelLowLevelClient>(std::move(socket), static_cast<VorelLowLevelClientHandlers&>(*this));
        if (!connection->CanRead()) {
            connection.reset();
            lastError = NotReached;
            state = State::ConnectFailed;
            return;
        }
        // Only now, as SendWatch needs both the state and the connection.
        for (const ZandorId& user : std::exchange(pendingWatches, {})) StartWatching(user);
    }
}

std::optional<int32_t> CZandorClient::LogInOn(VorelSocket& socket, const ZandorLogin& login, LoginReply& reply) {
    // An attempt that Disconnect stops is no failure: the empty result makes LogIn go back to
    // Offline without an error.
    const auto fail = [this](int32_t error) { return stopping ? std::nullopt : std::optional(error); };
    if (!socket.Connect(login.host, login.port, stopping) || !socket.Send(MakeLogin(login.user, login.password)))
        return fail(NotReached);
    char bytes[LoginReply::Size];
    if (!socket.WaitForBytes(sizeof bytes, stopping) || !socket.ReadExact(bytes, sizeof bytes)) return fail(NoReply);
    reply = LoginReply::Read(bytes);
    if (reply.type != MessageType::LoginReply) return NoReply;
    // A connection number of 0 is a refusal. A reason of 3 is passed on as 3, but 0 would read as
    // NoError and becomes 258.
    if (reply.connection.number == 0) return reply.refusal != 0 ? int32_t(reply.refusal) : RefusedWithoutReason;
    if (reply.dataLength >= VorelMessageHeader::MostData) return ReplyTooLong;
    // The rest of the reply must be off the socket before the connection takes over, or these
    // bytes would be read as a header.
    if (!socket.WaitForBytes(reply.dataLength, stopping) || !socket.Skip(reply.dataLength)) return fail(NoReply);
    return NoError;
}

CZandorClient::State CZandorClient::GetState() const {
    const std::lock_guard lock(guard);
    return state;
}

std::string CZandorClient::GetFailureReason() const {
    const std::lock_guard lock(guard);
    // A lost connection is still there to be asked. After Disconnect the text is empty.
    return connection ? connection->GetFailureReason() : "";
}

ZandorId CZandorClient::GetUserId() const {
    const std::lock_guard lock(guard);
    return userId;
}

bool CZandorClient::IsLoggedIn() const {
    const std::lock_guard lock(guard);
    // Whoever learns here that the connection is lost can begin the next one at once.
    return state == State::Online;
}

uint32_t CZandorClient::GetLoginNumber() const {
    const std::lock_guard lock(guard);
    return loginNumber;
}

// --- Messages ---

bool CZandorClient::SendMessage(const ZandorId& recipient, std::string_view data) {
    if (!recipient.IsValid()) return false;
    const std::lock_guard lock(guard);
    return state == State::Online && connection->IsActive() &&
           connection->GetSocket().Send(MakeUserMessage(connectionId, userId, recipient, data));
}

std::optional<ZandorUserMessage> CZandorClient::TakeMessage() {
    const std::lock_guard lock(guard);
    if (inbox.empty()) return {};
    // This must equal what ReceiveUserMessage added, so nothing may change a message while it is
    // in the inbox.
    inboxSize -= GetSize(inbox.front());
    std::optional<ZandorUserMessage> message = std::move(inbox.front());
    inbox.pop_front();
    roomInInbox.notify_one();
    return message;
}

// Answers the probes that were held back for files. With messages 0, 1 and 2 received, a probe
// behind them has place 3. If message 2 is missing, safeCount is 2 and the probe waits; once all
// three are taken and none is missing, it is 3 and the probe is answered. Places never fall along
// the queue, so the first probe that must wait ends the loop.
void CZandorClient::ConfirmFiles(const ZandorUserMessage* firstMissing) {
    const std::lock_guard lock(guard);
    // From here on probes are answered at once, until the next file comes.
    if (inbox.empty() && !firstMissing) areFilesSafe = true;
    const uint64_t safeCount = firstMissing ? firstMissing->place : inboxCount - inbox.size();
    for (; !heldProbes.empty() && heldProbes.front().place <= safeCount; heldProbes.pop_front())
        if (connection) connection->GetSocket().Send(MakeKeepAliveReply(connectionId, heldProbes.front().header));
    // Held probes count against the limit too, so answering them makes room.
    roomInInbox.notify_one();
}

// --- Other users ---

bool CZandorClient::WatchUser(const ZandorId& user) {
    if (!user.IsValid()) return false;
    const std::lock_guard lock(guard);
    // LogIn sends these once it has succeeded.
    if (state == State::Connecting) pendingWatches.insert(user);
    if (state == State::Online) StartWatching(user);
    return state == State::Connecting || state == State::Online;
}

void CZandorClient::StartWatching(const ZandorId& user) {
    // A user enters watched only when the request went out, so a failed one is tried again at the
    // next call.
    if (!watched.contains(user) && SendWatch(MessageType::Watch, user)) watched.insert(user);
}

void CZandorClient::StopWatching(const ZandorId& user) {
    const std::lock_guard lock(guard);
    pendingWatches.erase(user);
    // If it cannot be sent, the user stays watched, as the server has not been told.
    if (!watched.contains(user) || !SendWatch(MessageType::StopWatching, user)) return;
    watched.erase(user);
    presence.erase(user);
}

bool CZandorClient::SendWatch(uint32_t type, const ZandorId& user) {
    return state == State::Online && connection->IsActive() &&
           connection->GetSocket().Send(MakeHeader(type, connectionId, user).Write());
}

// The inbox, the nicknames and userId stay, as they keep their meaning without the connection.
// Held probes must go: an answer would carry the connectionId of the next login.
void CZandorClient::ForgetConnection() {
    areFilesSafe = true;
    heldProbes.clear();
    // What is known of a user holds only as long as the server reports on him.
    presence.clear();
    presenceChanges.clear();
    watched.clear();
}

std::optional<bool> CZandorClient::GetPresence(const ZandorId& user) const {
    const std::lock_guard lock(guard);
    const auto found = presence.find(user);
    return found == presence.end() ? std::nullopt : std::optional(found->second);
}

std::map<ZandorId, bool> CZandorClient::TakePresenceChanges() {
    const std::lock_guard lock(guard);
    // There is one entry for each user: if he comes and goes between two calls, only the going is
    // left.
    return std::exchange(presenceChanges, {});
}

std::string CZandorClient::GetNickname(const ZandorId& user) const {
    const std::lock_guard lock(guard);
    const auto found = nicknames.find(user);
    return found == nicknames.end() ? std::string() : found->second;
}

void CZandorClient::SetNickname(const ZandorId& user, const std::string& nickname) {
    const std::lock_guard lock(guard);
    KeepNickname(user, nickname);
}

void CZandorClient::KeepNickname(const ZandorId& user, std::string_view nickname) {
    // With 10,000 names kept, a new user displaces the one with the lowest id, not the oldest
    // entry.
    if (nicknames.size() >= mostNicknames && !nicknames.contains(user)) nicknames.erase(nicknames.begin());
    nicknames[user] = nickname.substr(0, longestNickname);
}

// --- Questions ---

std::shared_ptr<VorelTransactionPoll> CZandorClient::Ask(const Question& question) {
    const std::lock_guard lock(guard);
    if (state != State::Online) return nullptr;
    VorelMessageHeader header = MakeHeader(question.type, connectionId, question.user);
    header.reserved = question.reserved;
    // The caller waits on the poll after the lock is released, so the reading thread can go on
    // meanwhile.
    return connection->StartTransaction(header, question.data, question.answerSize);
}

void CZandorClient::Cancel(VorelTransactionPoll& poll) {
    const std::lock_guard lock(guard);
    // Without a connection nothing would finish the poll, so it is failed here.
    if (connection)
        connection->Cancel(poll);
    else
        poll.Fail();
}

// --- What the server says unasked, on the reading thread ---

bool CZandorClient::HandleMessage(const VorelMessageHeader& header, VorelSocket& socket) {
    if (!IsLoggedIn()) return false;
    // Tested before anything is allocated, as the strings below are made as long as the header
    // says.
    if (header.dataLength > VorelMessageHeader::MostData) return false;
    constexpr size_t keepAliveReplyBody = 4;
    switch (header.type) {
        case MessageType::User:
            return ReceiveUserMessage(header, socket);
        case MessageType::Online:
        case MessageType::Offline:
            return ReceivePresence(header, socket);
        case MessageType::KeepAliveReply:
            return socket.Skip(keepAliveReplyBody + header.dataLength);
        case MessageType::KeepAliveProbe:
            return ReceiveProbe(header, socket);
        default:
            return socket.Skip(header.dataLength);
    }
}

bool CZandorClient::ReceiveUserMessage(const VorelMessageHeader& header, VorelSocket& socket) {
    std::string data(header.dataLength, 0);
    if (!socket.ReadExact(data.data(), data.size())) return false;
    auto message = ReadUserMessage(std::move(data));
    // The whole body has been read by now, so a malformed message can be dropped and the
    // connection goes on.
    if (!message) return true;
    if (header.reserved >= ZandorUserMessage::LowestNumber) message->number = header.reserved;
    const auto envelope = Envelope::Read(message->data);
    std::unique_lock lock(guard);
    WaitForRoom(lock);
    // The count starts at 0 and is not reset by a new login, so places keep growing from one
    // connection to the next. ConfirmFiles relies on that.
    message->place = inboxCount++;
    inbox.push_back(std::move(*message));
    // Measured after the move, on the very object that TakeMessage will measure again.
    inboxSize += GetSize(inbox.back());
    if (envelope && envelope->kind == Envelope::File) areFilesSafe = false;
    return true;
}

bool CZandorClient::ReceivePresence(const VorelMessageHeader& header, VorelSocket& socket) {
    std::string data(header.dataLength, 0);
    if (!socket.ReadExact(data.data(), data.size())) return false;
    const auto report = ReadPresence(data);
    if (!report) return true;
    const std::lock_guard lock(guard);
    KeepNickname(report->user, report->nickname);
    // A nickname is kept for anybody, but presence only for the watched: a report that was under
    // way when StopWatching ran must not bring the user back.
    if (watched.contains(report->user))
        presence[report->user] = presenceChanges[report->user] = header.type == MessageType::Online;
    return true;
}

bool CZandorClient::ReceiveProbe(const VorelMessageHeader& header, VorelSocket& socket) {
    constexpr size_t bodySize = 12;
    if (!socket.Skip(bodySize + header.dataLength)) return false;
    std::unique_lock lock(guard);
    if (areFilesSafe) return socket.Send(MakeKeepAliveReply(connectionId, header));
    WaitForRoom(lock);
    // The count tells which messages came before the probe: after the first three it is 3.
    heldProbes.push_back({inboxCount, header});
    return true;
}

// A disk that is full leaves messages here. Further ones stay with the server meanwhile: they come from anybody, and
// must not fill the memory.
void CZandorClient::WaitForRoom(std::unique_lock<std::mutex>& lock) {
    // The wait gives up the lock, so that TakeMessage and ConfirmFiles can make room. If a change
    // of state ends it, the caller still stores what it has, even above the limit.
    roomInInbox.wait(lock, [this] {
        return inboxSize + heldProbes.size() * sizeof(HeldProbe) < fullInbox || state != State::Online;
    });
}

void CZandorClient::HandleDisconnected() {
    const std::lock_guard lock(guard);
    // Disconnect has set Offline before it ends the connection, and a failed start has set
    // ConnectFailed. Neither may turn into a loss.
    if (state != State::Online) return;
    state = State::ConnectionLost;
    ForgetConnection();
}
