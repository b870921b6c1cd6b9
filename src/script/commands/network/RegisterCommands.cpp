/*
 * Script words fill and empty two registers in the network module, one of agents that want news of
 * a user and one of agents that listen to a channel, and write either out as text. WHON asks for
 * the presence watch before it registers an agent, and WHOF and WHOZ end the watch when Remove
 * reports that this is due. WHON may need several runs, and carries its state between them on the
 * machine's own stacks.
 */
#include <ostream>

#include "agents/Agent.h"
#include "network/NetworkImplementation.h"
#include "script/commands/Handlers.h"

// Interest in other users, and in the messages that they send.
namespace {

// Waits for the first report on the user, when there may be one.
void Command_WHON(ZELKMachine& machine) {
    std::string user;
    AgentHandle agent = machine.targ;
    // A blocked command is run again, and its operand must not be read twice: user and agent come
    // back from the stacks, where the run before has left them.
    if (!machine.IsBlocking()) {
        user = machine.FetchString();
    } else if (!machine.stringStack.empty() && !machine.agentStack.empty()) {
        user = std::move(machine.stringStack.back());
        agent = std::move(machine.agentStack.back());
        machine.stringStack.pop_back();
        machine.agentStack.pop_back();
    }
    machine.Unblock();

    NetworkImplementation& network = GetNetworkModule();
    const ZandorId id = ParseUserId(user);
    if (id.IsValid() && network.presence.WatchAndAwaitReport(id)) {
        machine.Block();
        machine.stringStack.push_back(user);
        machine.agentStack.push_back(agent);
        return;
    }
    // Registered only once the wait is over. The answer below goes to this one agent, not to
    // others that want the same user.
    if (id.IsValid()) network.wanted.Add(user, agent);
    const bool isOnline = network.presence.IsOnline(user);
    agent.AsAgent();
    network.TellAgents({agent}, user, isOnline);
}

void Command_WHOF(ZELKMachine& machine) {
    const std::string user = machine.FetchString();
    NetworkImplementation& network = GetNetworkModule();
    if (network.wanted.Remove(user, machine.targ)) network.presence.Unwatch(user);
}

void Command_WHOZ(ZELKMachine& machine) {
    NetworkImplementation& network = GetNetworkModule();
    // A copy, since Remove changes the register while the loop runs.
    const AgentRegister::Map entries = network.wanted.GetAll();
    for (const auto& [user, agents] : entries)
        if (network.wanted.Remove(user, machine.targ)) network.presence.Unwatch(user);
}

void Command_HEAR(ZELKMachine& machine) {
    const std::string channel = machine.FetchString();
    GetNetworkModule().hearing.Add(channel, GetTarget(machine).GetHandle());
}

int32_t IntegerRV_ULIN(ZELKMachine& machine) {
    return GetNetworkModule().presence.IsOnline(machine.FetchString());
}

void WriteRegister(ZELKMachine& machine, const AgentRegister& agentRegister, const char* title) {
    std::ostream& output = GetOutput(machine);
    output << agentRegister.GetAll().size() << title << std::endl;
    for (const auto& [name, agents] : agentRegister.GetAll()) {
        output << name << ": ";
        // A name held by the target and one other agent gives "targ someone " after the colon, in
        // the order of the register.
        for (const AgentHandle& agent : agents) output << (agent == machine.targ ? "targ " : "someone ");
        output << std::endl;
    }
}

void Command_WHOD(ZELKMachine& machine) {
    WriteRegister(machine, GetNetworkModule().wanted, " users in agent WWR");
}

void Command_HEAD(ZELKMachine& machine) {
    WriteRegister(machine, GetNetworkModule().hearing, " channels");
}

const RegisterHandlers registration = {
    {"NET: WHON", Command_WHON}, {"NET: WHOF", Command_WHOF},   {"NET: WHOZ", Command_WHOZ},
    {"NET: HEAR", Command_HEAR}, {"NET: ULIN", IntegerRV_ULIN}, {"NET: WHOD", Command_WHOD},
    {"NET: HEAD", Command_HEAD},
};

}  // namespace
