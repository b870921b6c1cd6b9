#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "script/commands/Handlers.h"

namespace {

void Command_KILL(ZELKMachine& machine) {
    const auto agent = FetchLiveAgent(machine);
    if (agent.GetHandle().IsPointerAgent()) return;
    if (agent.GetHandle() == machine.ownr) {
        // It is in the middle of its update: the agent manager takes it out of the world afterwards.
        agent->halted = true;
        agent->StopAllScripts();
    } else {
        GetAgentManager().KillAgent(agent.GetHandle());
    }
}

const RegisterHandlers registration = {{"KILL", Command_KILL}};

}  // namespace
