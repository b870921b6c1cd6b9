/*
 * Carries what the network brings to the scripts of agents. In each tick Update takes in what has
 * come, delivers messages to those who hear the channel, then announces a change of the connection
 * and at last the changes of other users. Messages and news of users reach an agent through
 * RunEvent, which catches the exceptions of a script so that the next agent still gets its turn.
 */
#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "agents/ScriptEvents.h"
#include "common/ErrorReport.h"
#include "network/MessageValues.h"
#include "network/NetLog.h"
#include "network/NetworkImplementation.h"

void NetworkImplementation::Update(uint32_t tickCount) {
    manager.SendOutbox();
    // Agents that have gone are looked for now and then.
    const uint32_t phase = tickCount % 20;
    // The two registers are purged ten ticks apart: hearing at 10, 30 and 50, wanted at 20, 40 and
    // 60.
    if (phase == 10) hearing.Purge();
    manager.PumpIncoming();
    LearnUserId();
    DeliverMessages();
    if (wasOnline != manager.client.IsLoggedIn()) {
        AnnounceConnection();
        // AnnounceConnection has just updated wasOnline, so this runs when the connection has
        // gone. IsOnline then says false for each user, and the agents hear that he is offline.
        if (!wasOnline) TellAllWanted();
    }
    if (phase == 0 && tickCount > 0)
        for (const std::string& user : wanted.Purge()) presence.Unwatch(user);
    AnnouncePresence();
}

// They come from strangers: those that break off are dropped.
void NetworkImplementation::DeliverMessages() {
    for (const NetManager::ScriptMessage& message : manager.TakeScriptMessages()) {
        MessageReader reader(message.body);
        const auto channel = reader.ReadString();
        const auto number = reader.ReadInteger();
        const auto first = reader.ReadValue();
        const auto second = reader.ReadValue();
        // The tests ask whether a value could be read, so an event number of 0 passes.
        if (!channel || !number || !first || !second) continue;
        for (const AgentHandle& agent : hearing.Find(*channel))
            RunEvent(agent, *number, ZELKVar(message.sender), *first, *second);
    }
}

void NetworkImplementation::AnnounceConnection() {
    wasOnline = manager.client.IsLoggedIn();
    LearnUserId();
    // A connection that was ended on purpose is Offline, not ConnectionLost, and is not logged.
    if (!wasOnline && manager.client.GetState() == CZandorClient::State::ConnectionLost)
        LogNetworkTrouble("The connection to the server is lost: " + manager.client.GetFailureReason());
    GetAgentManager().BroadcastEvent(wasOnline ? ScriptEvent::NetOnline : ScriptEvent::NetOffline);
}

void NetworkImplementation::AnnouncePresence() {
    for (const auto& [id, isOnline] : manager.client.TakePresenceChanges()) {
        const std::string user = FormatUserId(id);
        TellAgents(wanted.Find(user), user, isOnline);
    }
}

void NetworkImplementation::TellAllWanted() {
    // A copy, because the scripts that run meanwhile may change the register.
    const AgentRegister::Map entries = wanted.GetAll();
    for (const auto& [user, agents] : entries) TellAgents(agents, user, presence.IsOnline(user));
}

void NetworkImplementation::TellAgents(const std::vector<AgentHandle>& agents, const std::string& user, bool isOnline) {
    for (const AgentHandle& agent : agents)
        RunEvent(agent, isOnline ? ScriptEvent::UserOnline : ScriptEvent::UserOffline, ZELKVar(0), ZELKVar(user),
                 ZELKVar(0));
}

// What a message of another user sets off must not end the game.
void NetworkImplementation::RunEvent(const AgentHandle& agent, int32_t event, const ZELKVar& from, const ZELKVar& first,
                                     const ZELKVar& second) {
    if (!agent.IsValid()) return;
    // The script may also change the list that the reference points into; this copy stays.
    const AgentHandle held = agent;
    try {
        held.Get()->ExecuteScriptForEvent(event, from, first, second);
    } catch (const std::exception& exception) {
        ShowExceptionError(exception, "NetworkImplementation::Update");
    }
}
