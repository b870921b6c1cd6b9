#include "agents/Agent.h"
#include "agents/AgentTransfer.h"
#include "agents/manager/AgentManager.h"
#include "creature/Creature.h"
#include "creature/genome/GenomeSlots.h"
#include "network/ModuleInterface.h"
#include "script/commands/Handlers.h"

// An agent is copied by way of an archive in memory: the copy has all that a saved world would keep of it.
namespace {

// Makes a copy an agent of its own. It may be gone when something has failed.
void Complete(const AgentHandle& copy, const AgentHandle& original) {
    try {
        copy.AsAgent().GetGenomeSlots().CloneAll();
        if (original.IsValid())
            for (ModuleInterface* const module : theModules) module->AgentTwinned(original, copy);
        if (copy.IsCreature()) copy.AsCreature<Creature>().RebuildFromGenome();
        GetAgentManager().RegisterAgent(copy);
    } catch (...) {
        DiscardAgent(copy);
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
        DiscardAgent(agent);
        ThrowRunError(RunError::DamagedBlob);
    }
    agent.AsAgent().DetachLinks();
    LayDownAgent(agent);
    Complete(agent, {});
    return agent;
}

const RegisterHandlers registration = {{"TWIN", AgentRV_TWIN}, {"TOBL", Command_TOBL}, {"FRBL", AgentRV_FRBL}};

}  // namespace
