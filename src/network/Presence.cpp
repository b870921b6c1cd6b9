#include "network/Presence.h"

#include <algorithm>

#include "network/client/CZandorClient.h"
#include "network/NetManager.h"

using std::chrono::seconds;

// After that the user counts as offline.
static constexpr seconds patience(10);
// The game stands still meanwhile.
static constexpr int longestHold = 500;

static bool HasFailed(const VorelTransactionPoll& poll) {
    return poll.IsDone() && poll.GetResponse().empty();
}

static bool IsOnlineAnswer(const VorelTransactionPoll& poll) {
    const auto answer = VorelMessageHeader::Read(poll.GetResponse());
    return answer && ((answer->connectionLow != 0 && answer->connectionHigh != 0) || answer->reserved != 0);
}

bool Presence::IsOnline(const std::string& user) {
    if (!client.IsLoggedIn()) return false;
    const ZandorId id = ParseUserId(user);
    if (!id.IsValid()) return false;
    if (const auto reported = client.GetPresence(id)) return *reported;

    const Clock::time_point now = Clock::now();
    std::erase_if(questions, [&](const auto& entry) {
        const Question& question = entry.second;
        // Or it went with the connection.
        const bool isOver = now - question.start > patience || HasFailed(*question.poll);
        if (isOver) client.Cancel(*question.poll);
        return isOver;
    });
    // A server that owes an answer hangs, perhaps: the game does not wait for it again, but looks whether the answer
    // has come meanwhile.
    const bool mayWait = std::ranges::all_of(questions, [](const auto& asked) { return asked.second.poll->IsDone(); });
    const auto [entry, isNew] = questions.try_emplace(id);
    Question& question = entry->second;
    if (isNew) question = {client.Ask({.type = MessageType::AskOnline, .user = id}), now};
    if (question.poll && !question.poll->Wait(mayWait ? longestHold : 0)) return false;
    const bool isOnline = question.poll && IsOnlineAnswer(*question.poll);
    questions.erase(entry);
    return isOnline;
}

void Presence::Unwatch(const std::string& user) {
    const ZandorId id = ParseUserId(user);
    client.StopWatching(id);
    awaitedReports.erase(id);
}

bool Presence::WatchAndAwaitReport(const ZandorId& user) {
    const auto entry = awaitedReports.try_emplace(user, Clock::now()).first;
    if (client.WatchUser(user) && !client.GetPresence(user) && Clock::now() - entry->second < patience) return true;
    awaitedReports.erase(entry);
    return false;
}
