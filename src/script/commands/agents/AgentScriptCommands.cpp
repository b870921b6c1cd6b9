/*
 * Registers the words that run an agent's script at once, send a message, set the timer, or pause
 * and stop an agent. Each handler takes its operands from the machine, then calls the agent or the
 * world or sets a field.
 */
#include "agents/Agent.h"
#include "script/commands/Handlers.h"
#include "world/World.h"

// What runs the scripts of agents: calls, messages and the timer; and what stops them.
namespace {

// Another script of the owner, at once.
void Command_CALL(ZELKMachine& machine) {
    // Held for the whole call, since the script that runs may remove the owner. It is looked up
    // before the operands, so a missing owner is reported first.
    const auto owner = GetOwner(machine);
    const int32_t event = machine.FetchInteger();
    const ZELKVar first = machine.FetchValue();
    const ZELKVar second = machine.FetchValue();
    owner->CallScript(event, first, second);
}

void Command_MESG_WRIT(ZELKMachine& machine) {
    const auto receiver = FetchLiveAgent(machine);
    const int32_t number = machine.FetchInteger();
    GetWorld().WriteMessageOfScript(machine.ownr, receiver.GetHandle(), number);
}
void Command_MESG_WRTX(ZELKMachine& machine) {
    const auto receiver = FetchLiveAgent(machine);
    const int32_t number = machine.FetchInteger();
    const ZELKVar first = machine.FetchValue();
    const ZELKVar second = machine.FetchValue();
    const int32_t delay = machine.FetchInteger();
    // Tested only after all operands are read. A delay of 0 is accepted.
    if (delay < 0) ThrowRunError(RunError::OutOfRange);
    GetWorld().WriteMessageOfScript(machine.ownr, receiver.GetHandle(), number, first, second, delay);
}

void Command_TICK(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->timerRate = machine.FetchInteger();
    // Without this, the count reached under the old rate would carry over to the new one.
    target->timerCounter = 0;
}
int32_t IntegerRV_TICK(ZELKMachine& machine) {
    return GetTarget(machine)->timerRate;
}

void Command_PAUS(ZELKMachine& machine) {
    const int32_t isPaused = machine.FetchInteger();
    // Only 1 pauses: 0, 2 or -1 let the agent run. The operand is read before the target is
    // tested, the other way round from TICK.
    GetTarget(machine)->running = isPaused != 1;
}
int32_t IntegerRV_PAUS(ZELKMachine& machine) {
    return !GetTarget(machine)->running;
}
void Command_STPT(ZELKMachine& machine) {
    GetTarget(machine)->StopAllScripts();
}

const RegisterHandlers registration = {
    {"CALL", Command_CALL},   {"MESG WRIT", Command_MESG_WRIT}, {"MESG WRT+", Command_MESG_WRTX},
    {"TICK", Command_TICK},   {"TICK", IntegerRV_TICK},         {"PAUS", Command_PAUS},
    {"PAUS", IntegerRV_PAUS}, {"STPT", Command_STPT},
};

}  // namespace
