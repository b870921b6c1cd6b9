#include <algorithm>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "script/commands/Handlers.h"

// Blocks, loops, subroutines and waiting. What a construct needs until its end lies on the machine's stack of integers:
//
//     loops over agents   the agents left, the start of the block; the agents are on their own stack
//     REPS                the start of the block, the rounds left
//     LOOP                the start of the block
//     GSUB                the place to return to
//     WAIT                the ticks left
namespace {

// --- Conditions ---

// Both DOIF and ELIF. The block before an ELIF ends in a jump behind ENDI.
void Command_DOIF(ZELKMachine& machine) {
    const int32_t otherwise = machine.FetchOffset();
    if (!machine.EvaluateCondition()) machine.JumpTo(otherwise);
}
void Command_ELSE(ZELKMachine& machine) {
    machine.FetchOffset();
}
void Command_ENDI(ZELKMachine&) {}

// --- Loops over agents ---

void Command_ENUM(ZELKMachine& machine) {
    const int32_t next = machine.FetchOffset();
    const Classifier query = FetchClassifier(machine);
    VisitAgents(machine, next,
                [&](std::vector<AgentHandle>& found) { GetAgentManager().FindByClassifier(query, found); });
}

// The agent that looks around or touches: TARG in scripts without an owner.
AgentHandle GetObserver(ZELKMachine& machine) {
    return machine.ownr.IsValid() ? machine.ownr : GetTarget(machine).GetHandle();
}

void Command_ESEE(ZELKMachine& machine) {
    const AgentHandle viewer = GetObserver(machine);
    const int32_t next = machine.FetchOffset();
    const Classifier query = FetchClassifier(machine);
    VisitAgents(machine, next,
                [&](std::vector<AgentHandle>& found) { GetAgentManager().FindVisible(viewer, query, found); });
}

void Command_ETCH(ZELKMachine& machine) {
    const AgentHandle toucher = GetObserver(machine);
    const int32_t next = machine.FetchOffset();
    const Classifier query = FetchClassifier(machine);
    const FloatRect rectangle = toucher.AsAgent().GetAreaInWorld();
    VisitAgents(machine, next,
                [&](std::vector<AgentHandle>& found) { GetAgentManager().FindTouching(query, rectangle, found); });
}

// Ends them all, and those of other commands too. An agent that has left the world since the loop began has its turn
// all the same; TARG is null then.
void Command_NEXT(ZELKMachine& machine) {
    const int32_t block = machine.GetTopInteger();
    int32_t& agentsLeft = machine.GetTopInteger(2);
    if (agentsLeft < 1 || machine.agentStack.empty()) {
        machine.PopIntegers(2);
        machine.targ = machine.ownr;
        return;
    }
    --agentsLeft;
    machine.targ = machine.agentStack.back();
    machine.agentStack.pop_back();
    machine.ReturnTo(block);
}

// --- Other loops ---

void Command_REPS(ZELKMachine& machine) {
    const int32_t rounds = machine.FetchInteger();
    if (rounds < 1) ThrowRunError(RunError::NothingToRepeat);
    machine.PushIntegers(machine.GetPlace(), rounds);
}
void Command_REPE(ZELKMachine& machine) {
    const int32_t block = machine.GetTopInteger(2);
    int32_t& roundsLeft = machine.GetTopInteger();
    if (roundsLeft <= 1) return machine.PopIntegers(2);
    --roundsLeft;
    machine.ReturnTo(block);
}

void Command_LOOP(ZELKMachine& machine) {
    machine.PushInteger(machine.GetPlace());
}
void Command_UNTL(ZELKMachine& machine) {
    // Off the stack first: the loop is over as well when the condition fails with an error.
    const int32_t block = machine.PopInteger();
    if (machine.EvaluateCondition()) return;
    machine.PushInteger(block);
    machine.ReturnTo(block);
}
void Command_EVER(ZELKMachine& machine) {
    machine.ReturnTo(machine.GetTopInteger());
}

// --- Jumps and subroutines ---

void Command_GOTO(ZELKMachine& machine) {
    machine.JumpTo(machine.FetchOffset());
}
void Command_GSUB(ZELKMachine& machine) {
    const int32_t subroutine = machine.FetchOffset();
    machine.PushInteger(machine.GetPlace());
    machine.JumpTo(subroutine);
}
void Command_RETN(ZELKMachine& machine) {
    machine.ReturnTo(machine.PopInteger());
}

// Also SUBR: a script must not run into a subroutine from above.
void Command_STOP(ZELKMachine& machine) {
    machine.StopScript();
}

// --- Time ---

void Command_INST(ZELKMachine& machine) {
    machine.instantMode = true;
}
void Command_SLOW(ZELKMachine& machine) {
    machine.instantMode = false;
}

// Goes on in the update that is so many after this one.
void Command_WAIT(ZELKMachine& machine) {
    if (!machine.IsBlocking()) {
        const int32_t ticks = machine.FetchInteger();
        machine.Block();
        machine.PushInteger(std::max(ticks, 1));
        return;
    }
    int32_t& ticksLeft = machine.GetTopInteger();
    if (ticksLeft > 1) {
        --ticksLeft;
        return;
    }
    machine.PopInteger();
    machine.Unblock();
}

const RegisterHandlers registration = {
    {"DOIF", Command_DOIF}, {"ELIF", Command_DOIF}, {"ELSE", Command_ELSE}, {"ENDI", Command_ENDI},
    {"ENUM", Command_ENUM}, {"ESEE", Command_ESEE}, {"ETCH", Command_ETCH}, {"NEXT", Command_NEXT},
    {"REPS", Command_REPS}, {"REPE", Command_REPE}, {"LOOP", Command_LOOP}, {"UNTL", Command_UNTL},
    {"EVER", Command_EVER}, {"GOTO", Command_GOTO}, {"GSUB", Command_GSUB}, {"RETN", Command_RETN},
    {"SUBR", Command_STOP}, {"STOP", Command_STOP}, {"INST", Command_INST}, {"SLOW", Command_SLOW},
    {"WAIT", Command_WAIT},
};

}  // namespace
