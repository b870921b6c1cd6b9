/*
 * Gives scripts access to the values stored with an agent, by number or by name. The variable
 * handlers return a reference into the agent's own storage, so the machine works on the stored
 * value itself. AVAR and the words for named variables also reset the machine's notes about the
 * access, and namedVariableAccess tells these two kinds apart.
 */
#include "agents/Agent.h"
#include "script/commands/Handlers.h"

// What agents keep for scripts.
namespace {

// OV00 and MV00 follow VA00 to VA99 in the table of variables.
constexpr int32_t firstOfTarget = 100;
constexpr int32_t firstOfOwner = 200;

ZELKVar& Variable_OVxx(ZELKMachine& machine) {
    // One handler serves the whole range, and the index tells which variable is meant: 105 gives
    // variable 5.
    return GetTarget(machine)->variables[machine.currentFunctionIndex - firstOfTarget];
}
ZELKVar& Variable_MVxx(ZELKMachine& machine) {
    return GetOwner(machine)->variables[machine.currentFunctionIndex - firstOfOwner];
}
ZELKVar& Variable_AVAR(ZELKMachine& machine) {
    const AgentHandle agent = machine.FetchAgent();
    const int32_t number = machine.FetchInteger();
    if (!agent.IsValid()) ThrowInvalidAgentHandle(RunError::NoAgent);
    if (number < 0 || number >= Agent::VariableCount) ThrowRunError(RunError::OutOfRange);
    // The number may have left notes of its own.
    machine.containerRoot = nullptr;
    machine.namedVariableAccess = false;
    machine.elementDepth = 0;
    return agent.AsAgent().variables[number];
}

// --- Variables with names: any value may be one ---

ZELKVar& FindNamedVariable(ZELKMachine& machine, const ZELKVar& name, Agent& agent) {
    // Reset only now, after the name has been read and the agent found, because reading the name
    // may itself access a variable and leave its notes in these fields.
    machine.containerRoot = nullptr;
    machine.namedVariableAccess = true;
    machine.elementDepth = 0;
    return agent.namedVariables[name];
}
ZELKVar& Variable_NAME(ZELKMachine& machine) {
    const ZELKVar name = machine.FetchValue();
    return FindNamedVariable(machine, name, *GetTarget(machine));
}
ZELKVar& Variable_MAME(ZELKMachine& machine) {
    const ZELKVar name = machine.FetchValue();
    return FindNamedVariable(machine, name, *GetOwner(machine));
}
void Command_DELN(ZELKMachine& machine) {
    const ZELKVar name = machine.FetchValue();
    Agent::NamedVariables& variables = GetTarget(machine)->namedVariables;
    const auto found = variables.find(name);
    if (found == variables.end()) return;
    // Must come before the erase, which destroys the value that found refers to.
    ZELKMachine::NoteRemoval(found->second);
    variables.erase(found);
}
void Command_NAMN(ZELKMachine& machine) {
    ZELKVar& name = machine.FetchVariable();
    GetTarget(machine)->NextVariableName(name);
}

const RegisterHandlers registration = {
    {"OVxx", Variable_OVxx}, {"MVxx", Variable_MVxx}, {"AVAR", Variable_AVAR}, {"NAME", Variable_NAME},
    {"MAME", Variable_MAME}, {"DELN", Command_DELN},  {"NAMN", Command_NAMN},
};

}  // namespace
