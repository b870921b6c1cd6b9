/*
 * Script words that tie an agent to another it floats with, or make it let go of what it carries.
 */
#include "agents/kinds/PointerAgent.h"
#include "script/commands/Handlers.h"

// What agents float with, and what they carry.
namespace {

void Command_FREL(ZELKMachine& machine) {
    const AgentHandle anchor = machine.FetchAgent();
    const AgentHandle target = machine.targ;
    Agent& agent = target.AsAgent();
    // The old tie goes first, as a new one is entered on both sides: the agent's floatTarget and
    // the anchor's floatDependents. Without a valid anchor no new one is made.
    agent.LeaveFloatRelation();
    agent.floatsWithCamera = false;
    if (anchor.IsValid()) {
        agent.floatTarget = anchor;
        anchor.AsAgent().floatDependents.push_back(target);
    }
    agent.RefreshDrawingLayer();
}
AgentHandle AgentRV_FREL(ZELKMachine& machine) {
    return GetTarget(machine)->floatTarget;
}

void Command_DROP(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    if (target.GetHandle().IsPointerAgent()) return target.GetHandle().AsPointerAgent<PointerAgent>().LetGo();
    const AgentHandle carried = target->GetCarried();
    // The request goes to the carried agent, naming the carrier. Carrying nothing is no error.
    if (carried.IsValid()) carried.AsAgent().RequestDrop(target.GetHandle(), ZELKVar(), ZELKVar(), true);
}

const RegisterHandlers registration = {{"FREL", Command_FREL}, {"FREL", AgentRV_FREL}, {"DROP", Command_DROP}};

}  // namespace
