#pragma once

#include <chrono>
#include <memory>
#include <set>
#include <string>

#include "creature/histories/CreatureHistories.h"

class CZandorClient;
class VorelTransactionPoll;

// Tells the server, in the background, what has become of the creatures that came or went over the network: for each of
// them what it has not been told yet.
class HistoryUpload {
  public:
    explicit HistoryUpload(CZandorClient& client) : client(client) {}

    // Looks at the next creature, or at the answer to the last upload. The user is named in the events that are sent;
    // nothing is sent without one.
    void Step(CreatureHistories& histories, const std::string& user);
    // With the world go its histories.
    void Forget();

  private:
    using Clock = std::chrono::steady_clock;

    // False while the server is still expected to answer.
    bool FinishUpload(CreatureHistories& histories);
    static void MarkReported(CreatureHistory& history, const CreatureHistory& uploaded);

    CZandorClient& client;
    std::string cursor;                          // the moniker looked at last
    std::shared_ptr<VorelTransactionPoll> poll;  // null when no upload is under way
    Clock::time_point uploadStart;
    CreatureHistory uploaded;  // as it was then
    std::set<std::string> tooLong;
};

// Names the user in the events that have none.
void StampUser(CreatureHistory& history, const std::string& user);
