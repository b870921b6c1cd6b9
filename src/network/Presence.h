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

    // False when the server does not answer within ten seconds. The game stands still meanwhile, but only once: as long
    // as the server says nothing at all, the game just looks whether an answer has come.
    bool IsOnline(const std::string& user);
    void Unwatch(const std::string& user);

    // Has the server report on the user. True while a script must wait for the first report.
    bool WatchAndAwaitReport(const ZandorId& user);

  private:
    using Clock = std::chrono::steady_clock;
    struct Question {
        std::shared_ptr<VorelTransactionPoll> poll;
        Clock::time_point start;
        bool isAnswered = false;  // and has shown once that the server speaks
    };

    void ReviewQuestions();

    CZandorClient& client;
    std::map<ZandorId, Question> questions;  // that the server has not answered in time
    uint32_t loginNumber = 0;                // of the connection on which they were asked
    bool isServerSilent = false;
    std::map<ZandorId, Clock::time_point> awaitedReports;
};
