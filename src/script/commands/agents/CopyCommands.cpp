#include <sstream>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "creature/Creature.h"
#include "creature/genome/GenomeSlots.h"
#include "network/ModuleInterface.h"
#include "persistence/QuillarksArchive.h"
#include "script/commands/Handlers.h"

// An agent is copied by way of an archive in memory: the copy has all that a saved world would keep of it.
namespace {

std::string WriteAgent(const AgentHandle& agent, QuillarksArchive::CloneMode mode) {
    std::ostringstream stream;
    QuillarksArchive archive(stream, QuillarksArchive::CurrentVersion);
    archive.SetCloneMode(mode);
    archive.Write(agent);
    archive.Close();
    return std::move(stream).str();
}

// Takes a copy that is not complete out of the world again. The genomes that it names are those of another agent: their
// files stay.
void Discard(const AgentHandle& copy) {
    if (!copy.IsValid()) return;
    copy.AsAgent().GetGenomeSlots().Restore({});
    copy.AsAgent().MakeGarbage();
}

// Null when there is none in the bytes.
AgentHandle ReadAgent(const std::string& bytes, QuillarksArchive::CloneMode mode) {
    std::istringstream stream(bytes);
    QuillarksArchive archive(stream);
    archive.SetCloneMode(mode);
    archive.SetReadingClone(true);
    AgentHandle agent;
    const auto discardAllBut = [&archive](const AgentHandle& kept) {
        for (const AgentHandle& read : AgentManager::GetAgentsRead(archive))
            if (!(read == kept)) Discard(read);
    };
    try {
        archive.Read(agent);
        archive.CheckRest();
    } catch (...) {
        discardAllBut({});
        throw;
    }
    // We write one alone. A blob from elsewhere may hold others, whom nobody would ever find.
    discardAllBut(agent);
    return agent;
}

// Makes a copy an agent of its own. It may be gone when something has failed.
void Complete(const AgentHandle& copy, const AgentHandle& original) {
    try {
        copy.AsAgent().GetGenomeSlots().CloneAll();
        if (original.IsValid())
            for (ModuleInterface* const module : theModules) module->AgentTwinned(original, copy);
        if (copy.IsCreature()) copy.AsCreature<Creature>().RebuildFromGenome();
        GetAgentManager().RegisterAgent(copy);
    } catch (...) {
        Discard(copy);
        throw;
    }
}

AgentHandle AgentRV_TWIN(ZELKMachine& machine) {
    const AgentHandle original = machine.FetchAgent();
    const bool isAlone = machine.FetchInteger() == 1;
    if (!original.IsValid()) ThrowInvalidAgentHandle(RunError::NoAgent);
    // Scripts that this sets off may end the original; there is nothing to copy then.
    original.AsAgent().DetachLinks();
    const auto mode = isAlone ? QuillarksArchive::CloneAlone : QuillarksArchive::CloneWithOthers;
    const AgentHandle copy = ReadAgent(WriteAgent(original, mode), mode);
    Complete(copy, original);
    return copy;
}

void Command_TOBL(ZELKMachine& machine) {
    const VariableOperand result = machine.FetchVariableOperand();
    const AgentHandle agent = machine.FetchAgent();
    ZELKVar& variable = machine.Confirm(result);
    if (!agent.IsValid()) ThrowInvalidAgentHandle(RunError::NoAgent);
    if (agent.IsCreature()) ThrowRunError(RunError::CreatureInBlob);
    variable.SetBlob(WriteAgent(agent, QuillarksArchive::CloneAlone));
}

// Whoever carried the agent when it was stored does not carry the new one.
void LayDown(Agent& agent) {
    const bool isCarried = agent.movementStatus == Agent::InVehicle || agent.movementStatus == Agent::Carried;
    if (!isCarried || agent.carrier.IsValid()) return;
    agent.SetMovementStatus(agent.TestAttributes(Agent::Floatable) ? Agent::Floating : Agent::Autonomous);
    agent.ApplyPlane(agent.GetStoredPlane());
    agent.SetCameraShy(agent.TestAttributes(Agent::CameraShy) != 0);
    agent.held = false;
}

AgentHandle AgentRV_FRBL(ZELKMachine& machine) {
    const ZELKVar blob = machine.FetchValue();
    if (!blob.IsBlob()) ThrowRunError(RunError::NotABlob);
    AgentHandle agent;
    try {
        agent = ReadAgent(blob.GetBlob(), QuillarksArchive::CloneAlone);
    } catch (const std::exception&) {
        ThrowRunError(RunError::DamagedBlob);
    }
    // One that was dying when it was stored does not come back.
    if (!agent.IsValid() || agent.AsAgent().halted) {
        Discard(agent);
        ThrowRunError(RunError::DamagedBlob);
    }
    agent.AsAgent().DetachLinks();
    LayDown(agent.AsAgent());
    Complete(agent, {});
    return agent;
}

const RegisterHandlers registration = {{"TWIN", AgentRV_TWIN}, {"TOBL", Command_TOBL}, {"FRBL", AgentRV_FRBL}};

}  // namespace
