/*
 * Registers the words that make and remove agents. The three words for making one differ only in
 * the AgentManager method that they hand to MakeAgent, which reads the same seven operands for
 * each.
 */
#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "agents/ScriptEvents.h"
#include "script/commands/Handlers.h"

namespace {

void Command_KILL(ZELKMachine& machine) {
    const auto agent = FetchLiveAgent(machine);
    // Copies of the hand may go.
    if (agent.GetHandle() == GetAgentManager().GetPointer()) return;
    if (agent.GetHandle() == machine.ownr) {
        // It is in the middle of its update: the agent manager takes it out of the world afterwards.
        agent->halted = true;
        agent->StopAllScripts();
    } else {
        GetAgentManager().KillAgent(agent.GetHandle());
    }
}

using Factory = AgentHandle (AgentManager::*)(const Classifier&, const AgentAppearance&);

// The operands are read one per statement because C++ does not fix the order in which function
// arguments are evaluated, and scripts give them in this order.
void MakeAgent(ZELKMachine& machine, Factory create) {
    const int32_t family = machine.FetchInteger();
    const int32_t genus = machine.FetchInteger();
    const int32_t species = machine.FetchInteger();
    AgentAppearance appearance;
    appearance.spriteFile = machine.FetchString();
    appearance.imageCount = machine.FetchInteger();
    appearance.firstImage = machine.FetchInteger();
    appearance.plane = machine.FetchInteger();
    const AgentHandle agent = (GetAgentManager().*create)(Classifier(family, genus, species), appearance);
    // The new agent becomes TARG before its constructor script starts, so TARG already names it if
    // that script fails.
    machine.targ = agent;
    Agent& made = agent.AsAgent();
    // A compound agent or a vehicle starts with part 0 chosen; making a simple agent leaves the
    // number as it was.
    if (create != &AgentManager::CreateSimpleAgent) machine.partNumber = 0;
    made.ExecuteScriptForEvent(ScriptEvent::Constructor, ZELKVar(), ZELKVar(), ZELKVar());
}

void Command_NEW_SIMP(ZELKMachine& machine) {
    MakeAgent(machine, &AgentManager::CreateSimpleAgent);
}
void Command_NEW_COMP(ZELKMachine& machine) {
    MakeAgent(machine, &AgentManager::CreateCompoundAgent);
}
void Command_NEW_VHCL(ZELKMachine& machine) {
    MakeAgent(machine, &AgentManager::CreateVehicle);
}

const RegisterHandlers registration = {
    {"KILL", Command_KILL},
    {"NEW: SIMP", Command_NEW_SIMP},
    {"NEW: COMP", Command_NEW_COMP},
    {"NEW: VHCL", Command_NEW_VHCL},
};

}  // namespace
