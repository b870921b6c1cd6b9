#include <optional>
#include <unordered_map>
#include <utility>

#include "agents/Agent.h"
#include "agents/manager/AgentProfiler.h"
#include "agents/ScriptEvents.h"
#include "common/ErrorReport.h"
#include "script/machine/RunErrors.h"
#include "world/World.h"

// --- Sending ---

void World::WriteMessage(const AgentHandle& from, const AgentHandle& to, int32_t messageNumber, const ZELKVar& param1,
                         const ZELKVar& param2, int32_t delay) {
    // One whose messages are forgotten may still say something while it goes. It will be nobody when that arrives.
    ZELKVar sender(from);
    if (departed.contains(sender)) sender.SetAgent({});
    Message message{std::move(sender), to, messageNumber, param1, param2};
    MarkAgents(message);
    if (delay == 0) {
        immediateMessages.push_back(std::move(message));
    } else {
        const int64_t dueTick = int64_t(worldTick) + delay;
        message.dueTick = uint32_t(dueTick);
        timedMessages.emplace(dueTick, std::move(message));
    }
}

// Agents that each pass on to several what they hear would fill the memory within some ticks.
void World::WriteMessageOfScript(const AgentHandle& from, const AgentHandle& to, int32_t messageNumber,
                                 const ZELKVar& param1, const ZELKVar& param2, int32_t delay) {
    constexpr size_t mostWaiting = 1'000'000;
    if (immediateMessages.size() + timedMessages.size() >= mostWaiting) {
        RemoveFlood();
        throw ZELKMachineRunError(
            "Too many messages are waiting, and are forgotten: agents pass on to many others what each of them hears");
    }
    WriteMessage(from, to, messageNumber, param1, param2, delay);
}

// Else the next script would fail in the same way. Who waits for a few messages only still gets them.
void World::RemoveFlood() {
    constexpr int32_t mostForOne = 10;
    std::unordered_map<const Agent*, int32_t> counts;
    for (const Message& message : immediateMessages) ++counts[message.to.Get()];
    for (const auto& [dueTick, message] : timedMessages) ++counts[message.to.Get()];
    const auto isFlood = [&](const Message& message) { return counts[message.to.Get()] > mostForOne; };
    std::erase_if(immediateMessages, isFlood);
    std::erase_if(timedMessages, [&](const auto& timed) { return isFlood(timed.second); });
}

// Only agents with messages have to be looked for in the queues when they go.
void World::MarkAgents(const Message& message) {
    if (Agent* const sender = message.from.GetAgent().Get()) sender->hasMessages = true;
    if (Agent* const receiver = message.to.Get()) receiver->hasMessages = true;
}

bool World::IsForgotten(const Message& message) const {
    return !departed.empty() && (!message.to.IsValid() || departed.contains(message.from));
}

void World::RemoveForgottenMessages() {
    if (departed.empty()) return;
    std::erase_if(immediateMessages, [&](const Message& message) { return IsForgotten(message); });
    std::erase_if(timedMessages, [&](const auto& timed) { return IsForgotten(timed.second); });
    departed.clear();
}

void World::RestartClock() {
    auto waiting = std::exchange(timedMessages, {});
    while (!waiting.empty()) {
        auto next = waiting.extract(waiting.begin());
        next.key() -= worldTick;
        next.mapped().dueTick = uint32_t(next.key());
        timedMessages.insert(timedMessages.end(), std::move(next));
    }
    worldTick = 0;
}

// --- Delivery ---

// What was sent before reaches its agents now. What they send in answer does so too, up to a limit: two agents that
// answer each other for ever must not hold the tick.
void World::DeliverMessages() {
    RemoveForgottenMessages();
    size_t waiting = immediateMessages.size();
    int32_t answersLeft = 4096;
    for (;;) {
        // Handlers may have killed agents.
        while (!immediateMessages.empty() && IsForgotten(immediateMessages.front())) immediateMessages.pop_front();
        while (!timedMessages.empty() && IsForgotten(timedMessages.begin()->second))
            timedMessages.erase(timedMessages.begin());
        // And they add to both queues: each message leaves before it is delivered.
        std::optional<Message> next;
        if (!immediateMessages.empty() && (waiting > 0 || answersLeft > 0)) {
            if (waiting > 0)
                --waiting;
            else
                --answersLeft;
            next = std::move(immediateMessages.front());
            immediateMessages.pop_front();
        } else if (!timedMessages.empty() && timedMessages.begin()->first <= worldTick) {
            next = std::move(timedMessages.begin()->second);
            timedMessages.erase(timedMessages.begin());
        } else {
            return;
        }
        const AgentHandle receiver = next->to;
        Agent* const agent = receiver.Get();
        // Messages to others are lost.
        if (!agent || !agent->running || agent->halted) continue;
        const uint64_t start = theAgentProfiler.Start();
        try {
            Deliver(*next, *agent);
        } catch (const std::exception& error) {
            // The others get theirs all the same.
            ShowExceptionError(error, "World::DeliverMessages");
        }
        theAgentProfiler.Stop(*agent, start);
    }
}

void World::Deliver(const Message& message, Agent& agent) {
    struct Handler {
        int32_t number;
        uint32_t permission;  // that a creature needs; 0 for none
        void (Agent::*handle)(const Message&);
    };
    static constexpr Handler handlers[] = {
        {MessageNumber::Activate1, Agent::MayActivate1, &Agent::HandleActivate1},
        {MessageNumber::Activate2, Agent::MayActivate2, &Agent::HandleActivate2},
        {MessageNumber::Deactivate, Agent::MayDeactivate, &Agent::HandleDeactivate},
        {MessageNumber::Hit, Agent::MayHit, &Agent::HandleHit},
        {MessageNumber::Pickup, Agent::MayPickUp, &Agent::HandlePickup},
        {MessageNumber::Drop, 0, &Agent::HandleDrop},
        {MessageNumber::Eat, Agent::MayEat, &Agent::HandleEat},
        {MessageNumber::HoldHands, 0, &Agent::HandleHoldHands},
        {MessageNumber::StopHoldHands, 0, &Agent::HandleStopHoldHands},
    };

    for (const Handler& handler : handlers) {
        if (handler.number != message.messageNumber) continue;
        const bool isForbidden = handler.permission != 0 && (agent.permissions & handler.permission) == 0 &&
                                 message.from.GetAgent().IsCreature();
        if (!isForbidden) (agent.*handler.handle)(message);
        return;
    }
    if (message.messageNumber >= MessageNumber::FirstForParts && message.messageNumber <= MessageNumber::LastForParts)
        agent.HandleOther(message);
    else
        agent.HandleMessage(message);
}
