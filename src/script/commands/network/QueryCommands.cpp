#include <algorithm>
#include <array>
#include <chrono>
#include <cstring>
#include <functional>

#include "network/NetworkImplementation.h"
#include "script/commands/Handlers.h"

// Questions to the server. The script waits for the answer, the game does not.
namespace {

using Clock = std::chrono::steady_clock;
constexpr std::chrono::seconds patience(10);

// One that a script has asked. Any script that asks the same meanwhile may take the answer.
struct AskedQuestion {
    std::shared_ptr<VorelTransactionPoll> poll;
    Clock::time_point start;
    uint32_t loginNumber = 0;  // of the connection on which it was asked
};
AskedQuestion randomUser;
AskedQuestion statistics;
std::map<ZandorId, AskedQuestion> nicknames;

// Asks, or looks whether the answer has come. Nothing while it may still come; an empty text when there will be none.
std::optional<std::string> GetAnswer(AskedQuestion& asked, const CZandorClient::Question& question) {
    CZandorClient& client = GetNetworkModule().manager.client;
    // What was answered on a connection goes with it.
    if (!client.IsLoggedIn() || asked.loginNumber != client.GetLoginNumber()) asked.poll.reset();
    if (asked.poll && asked.poll->IsDone()) {
        std::string answer = std::exchange(asked.poll, nullptr)->GetResponse();
        if (!answer.empty()) return answer;
    }
    if (!asked.poll) {
        asked = {client.Ask(question), Clock::now(), client.GetLoginNumber()};
    } else if (Clock::now() - asked.start > patience) {
        client.Cancel(*asked.poll);
        asked.poll.reset();
    }
    return asked.poll ? std::nullopt : std::optional(std::string());
}

void Command_RUSO(ZELKMachine& machine) {
    ZELKVar& result = machine.FetchVariable();
    const ZandorId self = GetNetworkModule().manager.client.GetUserId();
    const auto answer = GetAnswer(randomUser, {.type = MessageType::AskRandomUser, .user = self, .reserved = 3});
    if (!answer) return machine.RepeatLater();
    const auto header = VorelMessageHeader::Read(*answer);
    result.SetString(header && header->reserved != 0
                         ? std::to_string(int32_t(header->userLow)) + "+" + std::to_string(header->userHigh)
                         : std::string());
}

void Command_UNIK(ZELKMachine& machine) {
    std::string userText;
    if (machine.stringStack.empty()) {
        userText = machine.FetchString();
    } else {
        // It has waited, for the user of then: the operand may name another one by now.
        userText = std::move(machine.stringStack.back());
        machine.stringStack.pop_back();
        machine.FetchValue();
    }
    const ZandorId user = ParseUserId(userText);
    ZELKVar& result = machine.FetchVariable();
    CZandorClient& client = GetNetworkModule().manager.client;
    std::string nickname;
    if (user.IsValid()) nickname = client.GetNickname(user);
    if (user.IsValid() && nickname.empty()) {
        const auto answer = GetAnswer(nicknames[user], {.type = MessageType::AskNickname, .user = user});
        if (!answer) {
            machine.RepeatLater();
            machine.stringStack.push_back(std::move(userText));
            return;
        }
        nicknames.erase(user);
        const auto found =
            ReadPresence(std::string_view(*answer).substr(std::min(answer->size(), sizeof(VorelMessageHeader))));
        if (found) {
            nickname = found->nickname;
            client.SetNickname(user, nickname);
        }
    }
    result.SetString(nickname);
}

void Command_STAT(ZELKMachine& machine) {
    struct Statistics {
        int32_t timeOnline, usersOnline, bytesSent, bytesReceived;
    };
    constexpr size_t answerSize = sizeof(VorelMessageHeader) + sizeof(Statistics);
    VariableOperand results[4];
    for (VariableOperand& result : results) result = machine.FetchVariableOperand();
    const auto answer = GetAnswer(statistics, {.type = MessageType::AskStatistics, .answerSize = answerSize});
    if (!answer) return machine.RepeatLater();
    Statistics values{};
    if (!answer->empty()) std::memcpy(&values, answer->data() + sizeof(VorelMessageHeader), sizeof values);
    const int32_t numbers[] = {values.timeOnline, values.usersOnline, values.bytesReceived, values.bytesSent};
    // Elements of lists first: another result may be the list itself, and its elements go when it becomes a number.
    std::array<size_t, 4> order = {0, 1, 2, 3};
    std::ranges::stable_sort(order, std::greater(), [&](size_t i) { return results[i].elementDepth; });
    for (const size_t i : order) machine.Confirm(results[i]).SetInteger(numbers[i]);
}

const RegisterHandlers registration = {
    {"NET: RUSO", Command_RUSO},
    {"NET: UNIK", Command_UNIK},
    {"NET: STAT", Command_STAT},
};

}  // namespace
