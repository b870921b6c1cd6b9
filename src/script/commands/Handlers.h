#pragma once

#include <iosfwd>
#include <string>

#include "agents/AgentHandle.h"
#include "common/Geometry.h"
#include "script/language/HandlerRegistry.h"
#include "script/machine/RunErrors.h"
#include "script/machine/ZELKMachine.h"

class World;

// Shared by all files of handlers. A handler is a plain function; its signature says which kind of word it carries out:
//
//     void Command_TICK(ZELKMachine& machine) {
//         const auto target = GetTarget(machine);
//         target->timerRate = machine.FetchInteger();
//         target->timerCounter = 0;
//     }
//     int32_t IntegerRV_TICK(ZELKMachine& machine) { return GetTarget(machine)->timerRate; }
//
//     const RegisterHandlers registration = {{"TICK", Command_TICK}, {"TICK", IntegerRV_TICK}};
//
// Whether the target is tested before or after the operands are read decides which of two errors a script sees: it is
// part of what a word does.

// An agent that a handler works on. It cannot disappear meanwhile, whatever scripts the handler sets off; but it may
// have left the world.
template <typename T>
class HeldAgent {
  public:
    HeldAgent(const AgentHandle& handle, T& agent) : handle(handle), agent(agent) {}

    T* operator->() const { return &agent; }
    T& operator*() const { return agent; }
    const AgentHandle& GetHandle() const { return handle; }

  private:
    AgentHandle handle;
    T& agent;
};

// TARG and OWNR. These throw an InvalidAgentHandle when there is no such agent.
HeldAgent<Agent> GetTarget(ZELKMachine& machine);
HeldAgent<Agent> GetOwner(ZELKMachine& machine);
// TARG as one of its kind. The header of the class must be included, here and wherever a kind is asked for.
template <typename T = CompoundAgent>
HeldAgent<T> GetTargetCompound(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    if (!target.GetHandle().IsCompoundAgent()) ThrowRunError(RunError::NotCompound);
    return {target.GetHandle(), target.GetHandle().template AsCompoundAgent<T>()};
}
template <typename T = Vehicle>
HeldAgent<T> GetTargetVehicle(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    if (!target.GetHandle().IsVehicle()) ThrowRunError(RunError::NotAVehicle);
    return {target.GetHandle(), target.GetHandle().template AsVehicle<T>()};
}
template <typename T = Creature>
HeldAgent<T> GetTargetCreature(ZELKMachine& machine) {
    T& creature = machine.GetCreatureTarg<T>();
    return {machine.targ, creature};
}
// An agent operand that must not be null.
HeldAgent<Agent> FetchLiveAgent(ZELKMachine& machine);
// Family, genus and species; x and y.
Classifier FetchClassifier(ZELKMachine& machine);
Vector2 FetchVector(ZELKMachine& machine);
// Scripts name files without a directory. What cannot stand in a file's name becomes something that can.
std::string FetchFileName(ZELKMachine& machine);

// A run error when the agent has no such part.
void CheckPart(const Agent& agent, int32_t part);
// For commands that write for a tool: a run error when nobody listens.
std::ostream& GetOutput(ZELKMachine& machine);
// "7" or "2.500000", however long.
std::string WriteNumber(const NumberOperand& number);
// A run error when no world is loaded: tools can send scripts all the same.
World& GetWorld();

// For a command that runs the block up to NEXT once for each of some agents, the last one first. It reads the place of
// NEXT and then its other operands; find adds the agents to the vector that it is given.
template <typename Find>
void VisitAgents(ZELKMachine& machine, int32_t next, Find find) {
    // A loop that calls itself would fill the memory with agents long before the stack of integers is full.
    constexpr size_t mostWaiting = 10'000'000;
    std::vector<AgentHandle>& waiting = machine.agentStack;
    const size_t before = waiting.size();
    if (before > mostWaiting) throw ZELKMachineRunError("Loops over agents are nested too deeply");
    machine.PushIntegers(0, machine.GetPlace());
    find(waiting);
    machine.GetTopInteger(2) = int32_t(waiting.size() - before);
    machine.JumpTo(next);
}
