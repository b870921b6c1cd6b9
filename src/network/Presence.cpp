#include "network/Presence.h"

#include "network/client/CZandorClient.h"
#include "network/NetManager.h"

using std::chrono::milliseconds;
using std::chrono::seconds;

// After that the user counts as offline.
static constexpr seconds patience(10);
// After that a question is taken for lost.
static constexpr seconds lifeOfQuestion(60);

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

    // Those that went with a connection.
    std::erase_if(questions, [](const auto& entry) { return HasFailed(*entry.second.poll); });
    const auto [entry, isFirst] = questions.try_emplace(id);
    Question& question = entry->second;
    const Clock::time_point now = Clock::now();
    if (isFirst || now - question.start > lifeOfQuestion) {
        if (question.poll) client.Cancel(*question.poll);
        question = {client.Ask({.type = MessageType::AskOnline, .user = id}), now};
    }
    // The game stands still meanwhile, but only once: as long as the server owes an answer about this user, the game
    // just looks whether it has come.
    if (question.poll && !question.poll->Wait(isFirst ? int(milliseconds(patience).count()) : 0)) return false;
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
