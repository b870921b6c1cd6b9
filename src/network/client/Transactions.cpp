#include "network/client/Transactions.h"

#include <chrono>
#include <utility>

bool VorelTransactionPoll::Wait(int milliseconds) const {
    std::unique_lock lock(guard);
    return completed.wait_for(lock, std::chrono::milliseconds(milliseconds), [this] { return done; });
}

bool VorelTransactionPoll::IsDone() const {
    const std::lock_guard lock(guard);
    return done;
}

std::string VorelTransactionPoll::GetResponse() const {
    const std::lock_guard lock(guard);
    return response;
}

void VorelTransactionPoll::Complete(std::string newResponse) {
    const std::lock_guard lock(guard);
    if (done) return;
    response = std::move(newResponse);
    done = true;
    completed.notify_all();
}

uint32_t Transactions::Add(const std::shared_ptr<VorelTransactionPoll>& poll, size_t fixedSize) {
    const std::lock_guard lock(guard);
    if (closed) return 0;
    uint32_t number = 1;
    for (const auto& [taken, expected] : waiting) {
        if (taken != number) break;
        ++number;
    }
    waiting[number] = {poll, fixedSize};
    return number;
}

std::optional<Transactions::Expected> Transactions::Take(uint32_t number) {
    const std::lock_guard lock(guard);
    const auto node = waiting.extract(number);
    if (node.empty()) return {};
    return node.mapped();
}

void Transactions::Cancel(const VorelTransactionPoll& poll) {
    const std::lock_guard lock(guard);
    for (auto& [number, expected] : waiting)
        if (expected.poll.get() == &poll) expected.poll.reset();
}

void Transactions::FailAll() {
    std::map<uint32_t, Expected> failed;
    {
        const std::lock_guard lock(guard);
        closed = true;
        failed.swap(waiting);
    }
    for (const auto& [number, expected] : failed)
        if (expected.poll) expected.poll->Fail();
}
