/*
 * Finds out whether a user is online, from the server's reports if there are any and otherwise by
 * a question. A question that is not answered in time stays in the map, where a later call for the
 * same user collects the answer. WatchAndAwaitReport has the server report instead, and is meant
 * to be called again until it returns false.
 */
#include "network/Presence.h"

#include <utility>

#include "network/client/CZandorClient.h"
#include "network/NetManager.h"

using std::chrono::milliseconds;
using std::chrono::seconds;

// After that the user counts as offline.
static constexpr seconds patience(10);
// After that a question, or an answer that nobody has asked for again, is out of date.
static constexpr seconds lifeOfQuestion(60);

static bool IsOnlineAnswer(const VorelTransactionPoll& poll) {
    const auto answer = VorelMessageHeader::Read(poll.GetResponse());
    return answer && ((answer->connectionLow != 0 && answer->connectionHigh != 0) || answer->reserved != 0);
}

bool Presence::IsOnline(const std::string& user) {
    if (!client.IsLoggedIn()) return false;
    const ZandorId id = ParseUserId(user);
    if (!id.IsValid()) return false;
    if (const auto reported = client.GetPresence(id)) return *reported;

    // Before the lookup, so that a question from an earlier login is not taken for a present one.
    ReviewQuestions();
    const auto [entry, isFirst] = questions.try_emplace(id);
    auto& [poll, start, isAnswered] = entry->second;
    if (isFirst) {
        start = Clock::now();
        poll = client.Ask({.type = MessageType::AskOnline, .user = id});
    }
    // Only a first question may hold up the game, for up to 10,000 ms. A repeated one looks
    // without waiting.
    const bool isWorthWaiting = isFirst && !isServerSilent;
    if (poll && !poll->Wait(isWorthWaiting ? int(milliseconds(patience).count()) : 0)) {
        if (isWorthWaiting) isServerSilent = true;
        return false;
    }
    const bool isOnline = poll && IsOnlineAnswer(*poll);
    questions.erase(entry);
    return isOnline;
}

void Presence::ReviewQuestions() {
    if (std::exchange(loginNumber, client.GetLoginNumber()) != client.GetLoginNumber()) {
        questions.clear();
        isServerSilent = false;
    }
    // isAnswered lets a late answer end the silence just once. Otherwise one that lies here
    // uncollected would do so at every call, and each new question could cost ten more seconds.
    for (auto& [user, question] : questions)
        if (question.poll->IsDone() && !std::exchange(question.isAnswered, true)) isServerSilent = false;
    std::erase_if(questions, [this](const auto& entry) {
        const bool isOld = Clock::now() - entry.second.start > lifeOfQuestion;
        if (isOld) client.Cancel(*entry.second.poll);
        return isOld;
    });
}

void Presence::Unwatch(const std::string& user) {
    const ZandorId id = ParseUserId(user);
    client.StopWatching(id);
    awaitedReports.erase(id);
}

bool Presence::WatchAndAwaitReport(const ZandorId& user) {
    // An entry that exists keeps its time, so the ten seconds run from the first call and not from
    // the latest.
    const auto entry = awaitedReports.try_emplace(user, Clock::now()).first;
    if (client.WatchUser(user) && !client.GetPresence(user) && Clock::now() - entry->second < patience) return true;
    awaitedReports.erase(entry);
    return false;
}
