#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <string_view>

#include "network/client/NetThread.h"
#include "network/client/Transactions.h"
#include "network/client/VorelSocket.h"
#include "network/client/WireFormat.h"

// Gets what the server says unasked. Both are called on the connection's reading thread.
class VorelLowLevelClientHandlers {
  public:
    // Reads exactly the rest of the message. False ends the connection.
    virtual bool HandleMessage(const VorelMessageHeader& header, VorelSocket& socket) = 0;
    // Once, at the end.
    virtual void HandleDisconnected() = 0;

  protected:
    ~VorelLowLevelClientHandlers() = default;
};

// A connection that is logged in, with a thread that reads from it.
class VorelLowLevelClient {
  public:
    VorelLowLevelClient(std::unique_ptr<VorelSocket> connectedSocket, VorelLowLevelClientHandlers& handlers);
    // Ends the connection and its threads: not for the reading thread.
    ~VorelLowLevelClient();

    // False when the system has refused the reading thread: the connection is of no use then.
    bool CanRead() const { return canRead; }
    bool IsActive() const { return active; }
    VorelSocket& GetSocket() { return *socket; }

    // Asks the server; never waits. The number of the question is filled in.
    std::shared_ptr<VorelTransactionPoll> StartTransaction(VorelMessageHeader question, std::string_view data,
                                                           size_t fixedSize);
    void Cancel(VorelTransactionPoll& poll);
    // Why the connection has ended.
    const char* GetFailureReason() const { return failureReason; }

  private:
    void ReadMessages();
    const char* ReadMessage();
    const char* ReadAnswer(const VorelMessageHeader& header);

    std::atomic<bool> active = true;
    std::atomic<const char*> failureReason = "Unknown";
    const std::unique_ptr<VorelSocket> socket;
    VorelLowLevelClientHandlers& handlers;
    Transactions transactions;
    NetThread reader;
    const bool canRead;
};
