/*
 * Starts the scripts of events on an agent's stack of machines and turns the messages it receives
 * into such events. A new event takes over the machine on top, if the script running there may be
 * interrupted, while CallScript puts another machine above it so that the caller can go on later.
 * RunScript drives the top machine and deals with the errors it throws, and finished machines go
 * back to a pool. Since scripts run inside these calls, carriers, machines and the agent's place
 * in the world may have changed when they return.
 */
#include "agents/Agent.h"
#include "agents/ScriptEvents.h"
#include "common/ErrorReport.h"
#include "script/machine/ScriptTime.h"
#include "script/machine/ZELKMachine.h"
#include "script/scriptorium/Scriptorium.h"
#include "world/World.h"

// A script may do anything to its own agent and to all others: an agent that has left the world has no machines any
// more. Callers hold the agent for as long as they work on it.

ScriptResult Agent::ExecuteScript(const Classifier& script, const ZELKVar& sender, const ZELKVar& first,
                                  const ZELKVar& second) {
    // An agent without machines gives the same answer as one without a matching script.
    if (machineStack.empty()) return ScriptResult::NoScript;
    ZELKMachine& machine = GetMachine();
    if (!machine.IsStopped()) {
        const int32_t event = script.Event();
        // A running script gives way to events other than the timer unless it is locked; the
        // exception event breaks even the lock. A timer event during a running script therefore
        // ends in Busy, locked or not.
        const bool mayInterrupt =
            event == ScriptEvent::AgentException || (event != ScriptEvent::Timer && !machine.locked);
        if (!mayInterrupt) return ScriptResult::Busy;
    }
    // The search comes before anything is touched, so an event without a script does not disturb
    // the one that is running.
    MacroScript* const found = theWorld->GetScriptorium().FindScript(script);
    if (!found) return ScriptResult::NoScript;

    machine.StartScript(*found, selfHandle, sender, first, second);
    // The script gets its first quantum at once. Started therefore does not mean that it is still
    // running: it may have ended or failed by now.
    RunScript(1);
    return ScriptResult::Started;
}

ScriptResult Agent::ExecuteScriptForEvent(int32_t event, const ZELKVar& sender, const ZELKVar& first,
                                          const ZELKVar& second) {
    return ExecuteScript(Classifier(GetFamily(), GetGenus(), GetSpecies(), event), sender, first, second);
}

ScriptResult Agent::ExecuteScriptFromAgent(const Classifier& script, const AgentHandle& sender, const ZELKVar& first,
                                           const ZELKVar& second) {
    return ExecuteScript(script, ZELKVar(sender), first, second);
}

ScriptResult Agent::ExecuteScriptForEventFromAgent(int32_t event, const AgentHandle& sender, const ZELKVar& first,
                                                   const ZELKVar& second) {
    return ExecuteScriptForEvent(event, ZELKVar(sender), first, second);
}

void Agent::RunScript(int32_t quanta) {
    // Holds the agent while its script runs, because the lines below still use its members.
    const AgentHandle self = selfHandle;
    try {
        GetMachine().UpdateVM(quanta);
    } catch (const InvalidAgentHandle& error) {
        // The agent's own exception script has the first say. Only when none can be started is the
        // failure handled as an ordinary run error.
        if (!ExecuteExceptionScript(error)) HandleRunError(error);
    } catch (const ScriptsGivenUp&) {
        // The reason has been reported.
    } catch (const ZELKMachineRunError& error) {
        HandleRunError(error);
    }
    ReturnFinishedMachine();
}

bool Agent::ExecuteExceptionScript(const InvalidAgentHandle& error) {
    if (machineStack.empty() || GetMachine().IsStopped()) return false;
    // Read now, because starting the exception script replaces the script in this machine.
    const int32_t failedEvent = GetMachine().GetScript()->GetClassifier().Event();
    // A failure within the exception script does not start it again, which would go on without
    // end.
    return failedEvent != ScriptEvent::AgentException &&
           ExecuteScriptForEventFromAgent(ScriptEvent::AgentException, selfHandle, ZELKVar(failedEvent),
                                          ZELKVar(error.what())) == ScriptResult::Started;
}

void Agent::ReturnFinishedMachine() {
    // The lowest machine stays even when it has stopped, so that the next event finds one to run
    // on.
    if (machineStack.size() < 2 || !GetMachine().IsStopped()) return;
    machinePool.push_back(std::move(machineStack.back()));
    machineStack.pop_back();
}

// Runs a script on top of the present one. If it needs more than its first quantum, its machine
// stays on top and the caller loses the rest of its quanta, so the next RunScript drives the
// called script.
void Agent::CallScript(int32_t event, const ZELKVar& first, const ZELKVar& second) {
    if (machineStack.empty()) return;
    ZELKMachine* const caller = &GetMachine();
    if (machinePool.empty()) {
        // The depth is tested only when a new machine is needed. One from the pool was already
        // counted when it was made.
        if (machineStack.size() >= MostMachines) throw BasicException("CallScript recursion too deep");
        machinePool.push_back(std::make_unique<ZELKMachine>());
    }
    machineStack.push_back(std::move(machinePool.back()));
    machinePool.pop_back();
    GetMachine().instantMode = caller->instantMode;

    const AgentHandle self = selfHandle;
    // There may be no such script.
    if (ExecuteScriptForEventFromAgent(event, self, first, second) == ScriptResult::NoScript) ReturnFinishedMachine();
    // The caller goes on when the called script has ended.
    if (!machineStack.empty() && &GetMachine() != caller) caller->quantaLeft = 0;
}

// Goes from the top down. Each machine must be stopped before it is returned, as a running one
// would stay on the stack and the loop would not end. The last is stopped but kept.
void Agent::StopAllScripts() {
    if (machineStack.empty()) return;
    while (machineStack.size() > 1) {
        GetMachine().StopScript();
        ReturnFinishedMachine();
    }
    GetMachine().StopScript();
}

bool Agent::IsRunningScript() const {
    return !machineStack.empty() && !GetMachine().IsStopped();
}

void Agent::HandleActivate1(const Message& message) {
    ExecuteScriptForRequest(ScriptEvent::Activate1, message, "activate 1");
}

void Agent::HandleActivate2(const Message& message) {
    ExecuteScriptForRequest(ScriptEvent::Activate2, message, "activate 2");
}

void Agent::HandleDeactivate(const Message& message) {
    ExecuteScriptForRequest(ScriptEvent::Deactivate, message, "deactivate");
}

void Agent::HandleHit(const Message& message) {
    ExecuteScriptForRequest(ScriptEvent::Hit, message, "hit");
}

void Agent::HandleEat(const Message& message) {
    ExecuteScriptForRequest(ScriptEvent::Eat, message, "eat");
}

void Agent::ExecuteScriptForRequest(int32_t event, const Message& message, const char* request) {
    const ScriptResult result = ExecuteScriptForEvent(event, message.from, message.param1, message.param2);
    // Only creatures cause the report, and only for a missing script: a busy agent ignores the
    // request silently.
    if (result == ScriptResult::NoScript && message.from.GetAgent().IsCreature())
        ShowFormattedError("No %s script available for <%u, %u, %u> despite BHVR\n", "Agent::Handle[etc]", request,
                           GetFamily(), GetGenus(), GetSpecies());
}

void Agent::HandlePickup(const Message& message) {
    const AgentHandle self = selfHandle;
    const AgentHandle picker = message.from.GetAgent();
    if (!MayBePickedUpBy(picker) || picker == carrier || !picker.Get()->CanCarry(self)) return;

    if (const AgentHandle previous = carrier; previous.IsValid()) {
        // Chosen by the kind of the old carrier, whereas the pickup event below depends on the new
        // one.
        const int32_t event = previous.IsVehicle() ? ScriptEvent::VehicleDrop : ScriptEvent::Drop;
        previous.Get()->Drop(self);
        ExecuteScriptForEventFromAgent(event, previous, ZELKVar(), ZELKVar());
        // Scripts of both have run, and may have changed everything.
        if (!self.IsValid() || !MayBePickedUpBy(picker) || carrier.IsValid() || !picker.Get()->CanCarry(self)) return;
    }
    picker.Get()->PickUp(self);
    unplaced = false;
    ExecuteScriptForEvent(picker.IsVehicle() ? ScriptEvent::VehiclePickup : ScriptEvent::Pickup, ZELKVar(picker),
                          message.param1, message.param2);
}

// Pointers, creatures and others each need their own permission, while a vehicle needs none. A
// picker that itself hangs on this agent is refused, or the two would carry each other.
bool Agent::MayBePickedUpBy(const AgentHandle& picker) const {
    if (!picker.IsValid()) return false;
    bool isAllowed = TestAttributes(Carryable) != 0;
    if (picker.IsPointerAgent())
        isAllowed = TestAttributes(Mouseable) != 0;
    else if (picker.IsCreature())
        isAllowed = (permissions & MayPickUp) != 0;
    else if (picker.IsVehicle())
        isAllowed = true;
    return isAllowed && !picker.Get()->HangsOn(*this);
}

void Agent::HandleDrop(const Message& message) {
    const AgentHandle sender = message.from.GetAgent();
    if (sender.IsValid()) RequestDrop(sender, message.param1, message.param2, false);
}

void Agent::HandleOther(const Message& message) {
    HandleMessage(message);
}

void Agent::HandleMessage(const Message& message) {
    ExecuteScriptForEvent(message.messageNumber, message.from, message.param1, message.param2);
}

// A negative index means one fixed action. Otherwise each click takes the next message and skips
// those of -1: with 4, -1, 6 and the index at 1, the result is 6 and the index returns to 0. One
// round at most is made, so an empty list or one of nothing but -1 gives -1.
int32_t Agent::GetClickMessage(Point) {
    if (clickIndex < 0) return clickAction;
    clickAction = -1;
    // Some may be left out, or all.
    for (size_t tries = 0; clickAction == -1 && tries < clickMessages.size(); ++tries) {
        clickAction = clickMessages[size_t(clickIndex)];
        clickIndex = (clickIndex + 1) % int32_t(clickMessages.size());
    }
    return clickAction;
}
