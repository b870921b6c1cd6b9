/*
 * Runs the scripts for an event on all agents whose kind has one, either at once or from a queue
 * that is delivered later. Scripts may queue further events while they run; these wait for the
 * next delivery, so a chain of events cannot keep one delivery going forever.
 */
#include <unordered_set>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "agents/ScriptEvents.h"
#include "common/ErrorReport.h"
#include "script/scriptorium/Scriptorium.h"
#include "world/World.h"

void AgentManager::BroadcastEvent(int32_t event, const ZELKVar& from, const ZELKVar& first, const ZELKVar& second) {
    // All are found before the first script runs. Several scripts may fit an agent: it runs the closest one, once.
    std::vector<AgentHandle> receivers;
    if (theWorld) {
        for (const Classifier& kind : theWorld->GetScriptorium().GetEventClassifiers(event))
            FindByClassifier(kind, receivers);
    }
    std::unordered_set<uint32_t> reached;
    for (const AgentHandle& receiver : receivers) {
        // An earlier script may have removed this agent, so the handle is asked again. The id
        // keeps out agents found through several kinds.
        Agent* const agent = receiver.Get();
        if (!agent || !reached.insert(agent->uniqueId).second) continue;
        const bool isResize = event == ScriptEvent::WindowResized;
        if (!agent->halted && agent->running) {
            const ScriptResult result = agent->ExecuteScriptForEvent(event, from, first, second);
            // A busy agent keeps the resize marked as pending; any other result clears the mark.
            if (isResize) agent->windowResizedPending = result == ScriptResult::Busy;
        } else if (!agent->halted && isResize) {
            agent->windowResizedPending = true;
        }
        // Also catches an agent that its script has just halted.
        if (agent->halted) KillAgent(receiver);
    }
    FlushRemovals();
}

void AgentManager::QueueBroadcast(int32_t event, const ZELKVar& from, const ZELKVar& first, const ZELKVar& second) {
    // Several agents that each answer an event by setting it off again would fill the memory within some ticks.
    constexpr size_t mostQueued = 100'000;
    // The whole queue is dropped, not just the newest event, and nothing more is accepted until
    // the next delivery begins.
    if (queuedBroadcasts.size() >= mostQueued) {
        ForgetQueuedBroadcasts();
        refusesBroadcasts = true;
        ShowFormattedError("Too many events are waiting, and are forgotten: scripts for event %d set it off again\n",
                           "AgentManager::QueueBroadcast", event);
    }
    if (!refusesBroadcasts) queuedBroadcasts.push_back({event, from, first, second});
}

void AgentManager::DeliverQueuedBroadcasts() {
    // Taken out first, so that events queued by the scripts go into a fresh queue.
    const std::deque<Broadcast> due = std::exchange(queuedBroadcasts, {});
    refusesBroadcasts = false;
    for (const Broadcast& broadcast : due) {
        // If a script overflows the new queue, the rest of this delivery is dropped too.
        if (refusesBroadcasts) return;
        BroadcastEvent(broadcast.event, broadcast.from, broadcast.first, broadcast.second);
    }
}
