#include "agents/Agent.h"
#include "agents/ScriptEvents.h"
#include "common/Dialect.h"
#include "script/commands/Handlers.h"
#include "script/scriptorium/Scriptorium.h"
#include "world/World.h"

// What an agent takes part in, what creatures may do to it, and whether it is seen.
namespace {

// --- Attributes and permissions ---

void Command_ATTR(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    // The attributes stay even where the agent may not be with them.
    if (!target->SetAttributes(uint32_t(machine.FetchInteger())))
        ThrowRunError(RunError::NoRoomThere, target->position.x, target->position.y);
}
int32_t IntegerRV_ATTR(ZELKMachine& machine) {
    return int32_t(GetTarget(machine)->attributes);
}

// What creatures may do needs a script that answers it.
bool HasScriptsFor(uint32_t permissions, const Agent& agent) {
    struct Answer {
        uint32_t permission;
        int32_t event;
    };
    constexpr Answer answers[] = {
        {Agent::MayActivate1, ScriptEvent::Activate1},
        {Agent::MayActivate2, ScriptEvent::Activate2},
        {Agent::MayDeactivate, ScriptEvent::Deactivate},
        {Agent::MayHit, ScriptEvent::Hit},
        {Agent::MayEat, ScriptEvent::Eat},
    };
    const Scriptorium& scriptorium = GetWorld().GetScriptorium();
    Classifier script = agent.GetClassifier();
    for (const auto& [permission, event] : answers) {
        script.SetEvent(event);
        if ((permissions & permission) && !scriptorium.FindScript(script)) return false;
    }
    return true;
}
void Command_BHVR(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const int32_t permissions = machine.FetchInteger();
    if (theDialect != Dialect::Mossbrook && !HasScriptsFor(uint32_t(permissions), *target))
        ThrowRunError(RunError::NoScriptToPermit, permissions);
    target->permissions = uint32_t(permissions);
}
int32_t IntegerRV_BHVR(ZELKMachine& machine) {
    return int32_t(GetTarget(machine)->permissions);
}

// --- On the cameras ---

void Command_SHOW(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    if (machine.FetchInteger() != 0)
        target->Show();
    else
        target->Hide();
}
int32_t IntegerRV_SHOW(ZELKMachine& machine) {
    return GetTarget(machine)->IsShown();
}

// Both take a number that once chose between cameras. It must be there, but only the main camera counts.
int32_t IntegerRV_VISI(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    machine.FetchInteger();
    return target->IsOnScreen();
}
int32_t IntegerRV_ONTV(ZELKMachine& machine) {
    const AgentHandle agent = machine.FetchAgent();
    machine.FetchInteger();
    if (!agent.IsValid()) ThrowInvalidAgentHandle(RunError::NoAgent);
    return agent.AsAgent().IsOnScreen();
}

const RegisterHandlers registration = {
    {"ATTR", Command_ATTR}, {"ATTR", IntegerRV_ATTR}, {"BHVR", Command_BHVR},   {"BHVR", IntegerRV_BHVR},
    {"SHOW", Command_SHOW}, {"SHOW", IntegerRV_SHOW}, {"VISI", IntegerRV_VISI}, {"ONTV", IntegerRV_ONTV},
};

}  // namespace
