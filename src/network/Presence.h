#pragma once

#include <chrono>
#include <map>
#include <memory>
#include <string>

#include "network/client/WireFormat.h"

class CZandorClient;
class VorelTransactionPoll;

// Who is online, as far as scripts want to know.
class Presence {
  public:
    explicit Presence(CZandorClient& client) : client(client) {}

    // False when the server does not answer within ten seconds.
    bool IsOnline(const std::string& user);
    void Unwatch(const std::string& user);

    // Has the server report on the user. True while a script must wait for the first report.
    bool WatchAndAwaitReport(const ZandorId& user);

  private:
    using Clock = std::chrono::steady_clock;
    struct Question {
        std::shared_ptr<VorelTransactionPoll> poll;
        Clock::time_point start;
    };

    CZandorClient& client;
    std::map<ZandorId, Question> questions;  // that the server has not answered in time
    std::map<ZandorId, Clock::time_point> awaitedReports;
};
