/*
 * Writes one agent into a string of bytes through an archive in memory, and reads it back as a new
 * agent. Both ways set the same limits and take a clone mode. A reader that does not want the
 * result calls DiscardAgent, and one that does can call LayDownAgent to free it from a carrier
 * that did not come along.
 */
#include "agents/AgentTransfer.h"

#include <sstream>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "creature/genome/GenomeSlots.h"
#include "platform/KnownFiles.h"

// Of pictures, above all: several times what a creature in all its clothes has.
static constexpr uint32_t mostFileNames = 1000;

std::string WriteAgent(const AgentHandle& agent, QuillarksArchive::CloneMode mode, int32_t version,
                       uint64_t mostBytes) {
    std::ostringstream stream;
    QuillarksArchive archive(stream, version);
    archive.LimitPayload(mostBytes, mostFileNames);
    archive.SetCloneMode(mode);
    archive.Write(agent);
    archive.Close();
    return std::move(stream).str();
}

AgentHandle ReadAgent(const std::string& bytes, QuillarksArchive::CloneMode mode, uint64_t mostBytes) {
    std::istringstream stream(bytes);
    QuillarksArchive archive(stream);
    archive.LimitPayload(mostBytes, mostFileNames);
    archive.SetCloneMode(mode);
    archive.SetReadingClone(true);
    const platform::KnownFiles knownFiles;
    AgentHandle agent;
    const auto discardAllBut = [&archive](const AgentHandle& kept) {
        for (const AgentHandle& read : AgentManager::GetAgentsRead(archive))
            if (!(read == kept)) DiscardAgent(read);
    };
    try {
        archive.Read(agent);
        // Inside the try block, so that an error found only at the end also discards the agents
        // read before it.
        archive.CheckRest();
    } catch (...) {
        discardAllBut({});
        throw;
    }
    // We write one alone. Bytes from elsewhere may hold others, whom nobody would ever find.
    discardAllBut(agent);
    return agent;
}

void DiscardAgent(const AgentHandle& agent) {
    if (!agent.IsValid()) return;
    // The slots are emptied first, so that the agent no longer names any genomes when it becomes
    // garbage.
    agent.AsAgent().GetGenomeSlots().Restore({});
    agent.AsAgent().MakeGarbage();
}

void LayDownAgent(const AgentHandle& handle) {
    Agent& agent = handle.AsAgent();
    const bool isCarried = agent.movementStatus == Agent::InVehicle || agent.movementStatus == Agent::Carried;
    // An agent whose carrier is valid stays carried.
    if (!isCarried || agent.carrier.IsValid()) return;
    agent.SetMovementStatus(agent.TestAttributes(Agent::Floatable) ? Agent::Floating : Agent::Autonomous);
    agent.ApplyPlane(agent.GetStoredPlane());
    agent.SetCameraShy(agent.TestAttributes(Agent::CameraShy) != 0);
    agent.held = false;
}
