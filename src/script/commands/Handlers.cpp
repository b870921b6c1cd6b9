/*
 * Fetches and checks what handlers work on, and throws where it is missing, so that handlers can
 * go on without tests of their own. The three agent getters all pass through Hold and differ only
 * in the handle and in the error.
 */
#include "script/commands/Handlers.h"

#include "agents/Agent.h"
#include "common/FileNames.h"
#include "world/World.h"

namespace {

// The register is left empty when its agent has gone.
HeldAgent<Agent> Hold(const AgentHandle& handle, RunError missing) {
    // The test must come before AsAgent, which is asked only of a valid handle here.
    if (!handle.IsValid()) ThrowInvalidAgentHandle(missing);
    return {handle, handle.AsAgent()};
}

}  // namespace

HeldAgent<Agent> GetTarget(ZELKMachine& machine) {
    return Hold(machine.targ, RunError::NoTarget);
}

HeldAgent<Agent> GetOwner(ZELKMachine& machine) {
    return Hold(machine.ownr, RunError::NoOwner);
}

HeldAgent<Agent> FetchLiveAgent(ZELKMachine& machine) {
    return Hold(machine.FetchAgent(), RunError::NoAgent);
}

Classifier FetchClassifier(ZELKMachine& machine) {
    // Named values fix the order of reading. The list in braces is evaluated from left to right,
    // so the species is read last.
    const int32_t family = machine.FetchInteger();
    const int32_t genus = machine.FetchInteger();
    return {family, genus, machine.FetchInteger()};
}

Vector2 FetchVector(ZELKMachine& machine) {
    const float x = machine.FetchFloat();
    return {x, machine.FetchFloat()};
}

std::string FetchFileName(ZELKMachine& machine) {
    std::string name = machine.FetchString();
    SanitiseFileName(name);
    return name;
}

void CheckPart(const Agent& agent, int32_t part) {
    if (!agent.IsPartValid(part)) ThrowRunError(RunError::NoPart, part);
}

std::ostream& GetOutput(ZELKMachine& machine) {
    if (!machine.GetOutputStream()) ThrowRunError(RunError::NoOutput);
    return *machine.GetOutputStream();
}

std::string WriteNumber(const NumberOperand& number) {
    return number.isInteger ? std::to_string(number.integer) : FormatText("%f", number.real);
}

World& GetWorld() {
    if (!theWorld) throw ZELKMachineRunError("No world is loaded");
    return *theWorld;
}
