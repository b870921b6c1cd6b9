#include "agents/Agent.h"
#include "agents/kinds/CompoundAgent.h"
#include "agents/kinds/PointerAgent.h"
#include "agents/manager/AgentManager.h"
#include "agents/ScriptEvents.h"
#include "app/App.h"
#include "common/Numbers.h"
#include "creature/AgentCategories.h"
#include "creature/Creature.h"
#include "script/commands/Handlers.h"
#include "script/scriptorium/Scriptorium.h"
#include "world/World.h"

// What an agent is like: what it takes part in, what creatures may do to it, how it moves, whether it runs and is seen.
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
    if (GetApp().myDialect != 1 && !HasScriptsFor(uint32_t(permissions), *target))
        ThrowRunError(RunError::NoScriptToPermit, permissions);
    target->permissions = uint32_t(permissions);
}
int32_t IntegerRV_BHVR(ZELKMachine& machine) {
    return int32_t(GetTarget(machine)->permissions);
}

// --- Physics ---

void Command_FRIC(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->SetFriction(machine.FetchInteger());
}
void Command_ELAS(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->SetElasticity(machine.FetchInteger());
}
void Command_AERO(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->SetAerodynamics(machine.FetchInteger());
}
void Command_ACCG(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->gravity = machine.FetchFloat();
    if (target->gravity != 0 && target->TestAttributes(Agent::SufferPhysics)) target->resting = false;
}

// --- Parts and sizes ---

// Commands that use the part test it.
void Command_PART(ZELKMachine& machine) {
    machine.partNumber = machine.FetchInteger();
}

// From -1 on through all parts and back to it. A number beyond the last one begins anew.
int32_t IntegerRV_PNXT(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const int32_t previous = machine.FetchInteger();
    if (!target.GetHandle().IsCompoundAgent()) return previous == 0 ? -1 : 0;
    const auto& compound = target.GetHandle().AsCompoundAgent<CompoundAgent>();
    const int32_t count = compound.GetPartCount();
    if (previous < 0 || previous >= count) return 0;
    for (int32_t part = previous + 1; part < count; ++part)
        if (compound.GetPart(part)) return part;
    return -1;
}
int32_t IntegerRV_PWTH(ZELKMachine& machine) {
    return RoundToInteger(GetTarget(machine)->GetPartSize(machine.partNumber).x);
}
int32_t IntegerRV_WDTH(ZELKMachine& machine) {
    return RoundToInteger(GetTarget(machine)->GetWidth());
}
int32_t IntegerRV_HGHT(ZELKMachine& machine) {
    return RoundToInteger(GetTarget(machine)->GetHeight());
}

// --- Running ---

void Command_TICK(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->timerRate = machine.FetchInteger();
    target->timerCounter = 0;
}

void Command_PAUS(ZELKMachine& machine) {
    const int32_t isPaused = machine.FetchInteger();
    GetTarget(machine)->running = isPaused != 1;
}
int32_t IntegerRV_PAUS(ZELKMachine& machine) {
    return !GetTarget(machine)->running;
}
void Command_STPT(ZELKMachine& machine) {
    GetTarget(machine)->StopAllScripts();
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

// --- Names and numbers ---

PointerAgent& GetPointer() {
    return GetAgentManager().GetPointer().AsPointerAgent<PointerAgent>();
}
// Creatures that still call the hand by its old name learn the new one.
void Command_HAND(ZELKMachine& machine) {
    const std::string name = machine.FetchString();
    PointerAgent& pointer = GetPointer();
    if (name == pointer.name) return;
    const int32_t category =
        pointer.category >= 0 ? pointer.category : theAgentCategories.Find(pointer.GetClassifier());
    if (category >= 0)
        for (const AgentHandle& creature : GetAgentManager().GetCreatures())
            creature.AsCreature<Creature>().LearnNewName(category, pointer.name, name);
    pointer.name = name;
}
void StringRV_HAND(ZELKMachine&, std::string& result) {
    result = GetPointer().name;
}

// The lawn is cut as long as little grass stands on it.
int32_t IntegerRV_MOWS(ZELKMachine&) {
    return GetAgentManager().CountByClassifier({2, 6, 1}) < 14;
}

const RegisterHandlers registration = {
    {"ATTR", Command_ATTR},   {"ATTR", IntegerRV_ATTR}, {"BHVR", Command_BHVR},   {"BHVR", IntegerRV_BHVR},
    {"FRIC", Command_FRIC},   {"ELAS", Command_ELAS},   {"AERO", Command_AERO},   {"ACCG", Command_ACCG},
    {"PART", Command_PART},   {"PNXT", IntegerRV_PNXT}, {"PWTH", IntegerRV_PWTH}, {"WDTH", IntegerRV_WDTH},
    {"HGHT", IntegerRV_HGHT}, {"TICK", Command_TICK},   {"PAUS", Command_PAUS},   {"PAUS", IntegerRV_PAUS},
    {"STPT", Command_STPT},   {"SHOW", Command_SHOW},   {"SHOW", IntegerRV_SHOW}, {"VISI", IntegerRV_VISI},
    {"ONTV", IntegerRV_ONTV}, {"MOWS", IntegerRV_MOWS}, {"HAND", Command_HAND},   {"HAND", StringRV_HAND},
};

}  // namespace
