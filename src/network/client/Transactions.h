#pragma once

#include <condition_variable>
#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

// A question to the server, and the answer once it is there.
class VorelTransactionPoll {
  public:
    // True as soon as the question is over, whether it was answered or has failed.
    bool Wait(int milliseconds) const;
    bool IsDone() const;
    // The whole message; empty when the question has failed.
    std::string GetResponse() const;

    // Only the first call counts.
    void Complete(std::string response);
    void Fail() { Complete({}); }

  private:
    mutable std::mutex guard;
    mutable std::condition_variable completed;
    bool done = false;
    std::string response;
};

// The questions of one connection that wait for their answers, by the numbers that both carry.
class Transactions {
  public:
    struct Expected {
        std::shared_ptr<VorelTransactionPoll> poll;  // null when nobody waits any more
        size_t fixedSize;                            // of the answer: its header and the body
    };

    // The smallest free number; 0 when the connection has ended.
    uint32_t Add(const std::shared_ptr<VorelTransactionPoll>& poll, size_t fixedSize);
    // Of the question that was answered.
    std::optional<Expected> Take(uint32_t number);
    // Its number stays taken until the answer comes: that must not be taken for the answer to another question.
    void Cancel(const VorelTransactionPoll& poll);
    // All, and those that are added later.
    void FailAll();

  private:
    std::mutex guard;
    std::map<uint32_t, Expected> waiting;
    bool closed = false;
};
