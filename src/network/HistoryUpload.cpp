/*
 * Walks through the creature histories, one per step, and sends what is new in them to the server,
 * with at most one upload under way. Each step first settles the last upload, then moves the
 * cursor on and, if that creature has news, builds a message and keeps a copy of the history as it
 * was sent. When the answer comes, only what that copy holds is marked as reported, so what has
 * happened meanwhile is still news.
 */
#include "network/HistoryUpload.h"

#include <algorithm>
#include <utility>

#include "network/client/CZandorClient.h"
#include "network/MessageValues.h"
#include "network/NetLog.h"

namespace {

// While one upload waits for its answer, no other starts; after this time it is given up.
constexpr std::chrono::seconds patience(120);
// In bytes. A creature whose message is longer is logged once and then passed over until Forget.
constexpr size_t longestUpload = 65536;

// Others concern only the world where they have happened.
bool IsUploaded(const LifeEvent& event) {
    switch (event.type) {
        case LifeEvent::Conceived:
        case LifeEvent::Spliced:
        case LifeEvent::Engineered:
        case LifeEvent::Born:
        case LifeEvent::Aged:
        case LifeEvent::Exported:
        case LifeEvent::Imported:
        case LifeEvent::Died:
        case LifeEvent::BecamePregnant:
        case LifeEvent::Impregnated:
        case LifeEvent::Cloned:
        case LifeEvent::WarpedOut:
        case LifeEvent::WarpedIn:
            return true;
        default:
            return false;
    }
}

// Also clears the flag of events that are not for the server, up to the first one that is news.
// Left set, it would start an upload that says nothing of them.
bool HasNews(CreatureHistory& history) {
    if (history.unreported) return true;
    for (LifeEvent& event : history.events) {
        if (!IsUploaded(event)) event.unreported = false;
        if (event.unreported) return true;
    }
    return false;
}

void AppendEvent(std::string& message, const LifeEvent& event) {
    for (const int32_t number : {event.type, event.worldTick, event.ageInTicks, event.realTime, event.lifeStage})
        AppendInteger(message, number);
    for (const std::string* const text :
         {&event.moniker1, &event.moniker2, &event.worldName, &event.worldId, &event.networkUser})
        AppendString(message, *text);
}

// Writes the number of events that fit, and then each with its place among those that the server knows of.
template <typename Fits, typename Write>
void AppendEvents(std::string& message, const CreatureHistory& history, Fits fits, Write append) {
    // Collected apart, because the count stands in front of the entries and is known only at the
    // end.
    std::string list;
    int32_t count = 0;
    int32_t index = 0;
    for (const LifeEvent& event : history.events) {
        if (!IsUploaded(event)) continue;
        if (fits(event)) {
            append(list, event);
            AppendInteger(list, index);
            ++count;
        }
        // Counts the events that are not sent this time, too, but not those that IsUploaded
        // refuses: with Born, an event of such a kind and Died, the index of Died is 1.
        ++index;
    }
    AppendInteger(message, count);
    message += list;
}

std::string MakeUpload(const CreatureHistory& history) {
    std::string message;
    AppendString(message, history.moniker);
    // One byte, 0 or 1: it tells whether the five numbers follow.
    message += char(history.unreported);
    if (history.unreported) {
        for (const int32_t number :
             {history.sex, history.genus, history.variant, history.pointMutations, history.crossoverPoints})
            AppendInteger(message, number);
    }
    AppendEvents(
        message, history, [](const LifeEvent& event) { return event.unreported; }, AppendEvent);
    // An empty text takes the place of a name that has been reported already.
    AppendString(message, history.name == history.reportedName ? std::string() : history.name);
    AppendEvents(
        message, history, [](const LifeEvent& event) { return event.userText != event.reportedUserText; },
        [](std::string& list, const LifeEvent& event) { AppendString(list, event.userText); });
    return message;
}

}  // namespace

void HistoryUpload::Step(CreatureHistories& histories, const std::string& user) {
    if (!FinishUpload(histories)) return;
    cursor = histories.NextMoniker(cursor);
    if (cursor.empty() || !client.IsLoggedIn() || user.empty()) return;
    CreatureHistory& history = histories.GetHistory(cursor);
    if (!history.warpVeteran || !HasNews(history) || tooLong.contains(cursor)) return;
    // Before the message is built and the copy is made, so that both name the user.
    StampUser(history, user);
    const std::string message = MakeUpload(history);
    if (message.size() > longestUpload) {
        LogNetworkTrouble("The history of " + cursor + " is too long for the server");
        tooLong.insert(cursor);
        return;
    }
    // When this gives null, nothing gets marked, and the news waits for the creature's next turn.
    poll = client.Ask({.type = MessageType::UploadHistory, .user = client.GetUserId(), .data = message});
    uploadStart = Clock::now();
    uploaded = history;
}

bool HistoryUpload::FinishUpload(CreatureHistories& histories) {
    if (!poll) return true;
    if (!poll->IsDone()) {
        if (Clock::now() - uploadStart < patience) return false;
        client.Cancel(*poll);
    }
    // Any answer will do. What was not answered is sent again when its turn comes.
    const bool isAnswered = !std::exchange(poll, nullptr)->GetResponse().empty();
    // Looked up anew, since the history may have gone while the answer was awaited.
    const auto found = histories.GetAll().find(uploaded.moniker);
    if (isAnswered && found != histories.GetAll().end()) MarkReported(found->second, uploaded);
    return true;
}

void HistoryUpload::Forget() {
    // Otherwise a late answer could mark a history in the next world that has the same moniker.
    poll.reset();
    cursor.clear();
    tooLong.clear();
}

void HistoryUpload::MarkReported(CreatureHistory& history, const CreatureHistory& uploaded) {
    history.unreported = false;
    history.reportedName = uploaded.name;
    // A creature that has come back may have another past now.
    if (uploaded.events.size() > history.events.size()) return;
    // Events added since the copy was made keep their flag: with 5 in the copy and 7 now, the last
    // two are still news.
    for (size_t i = 0; i < uploaded.events.size(); ++i) {
        history.events[i].unreported = false;
        history.events[i].reportedUserText = uploaded.events[i].userText;
    }
}

// Changes the stored history itself. A name that is already there stays, so a later user does not
// replace an earlier one.
void StampUser(CreatureHistory& history, const std::string& user) {
    for (LifeEvent& event : history.events)
        if (event.networkUser.empty()) event.networkUser = user;
}
