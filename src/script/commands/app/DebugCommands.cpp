/*
 * Lets authors stop and step the world, follow the scripts of one agent, log values and measure
 * the time that agents take. The commands for time mostly set flags in the clock and in static
 * fields of the machine, which take effect after the command has ended. OUTV, OUTS and OUTM add
 * lines to one log for the whole program, and POLL writes it out and empties it. CTAG decides
 * whether later lines begin with the place in the script that wrote them.
 */
#include <deque>
#include <ostream>
#include <sstream>

#include "agents/manager/AgentManager.h"
#include "agents/manager/AgentProfiler.h"
#include "app/input/InputQueue.h"
#include "common/GameClock.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/DisplayEngine.h"
#include "script/commands/Handlers.h"
#include "script/language/HtmlDocumentation.h"
#include "script/language/ZELKDescription.h"
#include "script/values/ValueText.h"
#include "world/World.h"

// For authors and their tools: DBG:, and the two functions that tell its state.
namespace {

// --- The flow of time ---

void Command_PAWS(ZELKMachine&) {
    theClock.myWorldRunning = false;
}
int32_t IntegerRV_PAWS(ZELKMachine&) {
    return !theClock.myWorldRunning;
}

// Clearing the pause along with the change keeps a halt from an earlier agent from carrying over
// to the new one. A null agent ends the following.
void FollowScriptsOf(const AgentHandle& agent) {
    ZELKMachine::tackAgent = agent;
    ZELKMachine::tackPaused = false;
}

// Undoes TACK as well as PAWS: the clock runs again and no agent is followed.
void Command_PLAY(ZELKMachine&) {
    theClock.myWorldRunning = true;
    FollowScriptsOf({});
}

// Leaves a request and runs no tick itself. The running flag stays as it is, so a stopped world is
// still stopped after the step.
void Command_TOCK(ZELKMachine&) {
    theClock.mySingleStepRequested = true;
}

void Command_TACK(ZELKMachine& machine) {
    FollowScriptsOf(machine.FetchAgent());
}
AgentHandle AgentRV_TACK(ZELKMachine&) {
    return ZELKMachine::tackAgent;
}

void Command_FLSH(ZELKMachine&) {
    theInputQueue.Clear();
}

// Changes the number alone; no ticks are run to reach it. The counter has no sign, so -1 becomes
// 4294967295.
void Command_WTIK(ZELKMachine& machine) {
    const int32_t tick = machine.FetchInteger();
    GetWorld().worldTick = uint32_t(tick);
}

// --- The debug log ---

std::deque<std::string> debugLog;
// Read when a line is added, so lines already in the log keep the form they have.
bool tellsContext = false;

void AddToLog(const ZELKMachine& machine, const ZELKVar& value) {
    std::ostringstream line;
    if (tellsContext) {
        // A machine may have no script; the tag is then made from null pointers.
        const MacroScript* const script = machine.GetScript();
        line << MakeContextTag(script ? &script->GetClassifier() : nullptr, script ? script->GetDebugInfo() : nullptr,
                               machine.GetInstructionStart());
    }
    // The value becomes text at once, so the line still tells the state of this moment when it is
    // polled later.
    WriteValueText(line, value);
    debugLog.push_back(line.str());
    // Perhaps no tool ever asks for them.
    constexpr size_t longestLog = 100'000;
    if (debugLog.size() > longestLog) debugLog.pop_front();
}

// Keeps the type of the operand, so that an integer is logged as an integer and not as a float.
void Command_OUTV(ZELKMachine& machine) {
    const NumberOperand number = machine.FetchNumber();
    AddToLog(machine, number.isInteger ? ZELKVar(number.integer) : ZELKVar(number.real));
}
void Command_OUTS(ZELKMachine& machine) {
    AddToLog(machine, ZELKVar(machine.FetchString()));
}
void Command_OUTM(ZELKMachine& machine) {
    AddToLog(machine, machine.FetchValue());
}
void Command_CTAG(ZELKMachine& machine) {
    tellsContext = machine.FetchInteger() != 0;
}

// Emptying the log after writing it means that the next POLL gives just the lines added since.
void Command_POLL(ZELKMachine& machine) {
    std::ostream& output = GetOutput(machine);
    for (const std::string& line : debugLog) output << line << "\n";
    debugLog.clear();
}

// --- The time that agents take ---

void Command_CPRO(ZELKMachine&) {
    theAgentProfiler.Restart();
}
void Command_SPRO(ZELKMachine&) {
    theAgentProfiler.isOn = false;
}
void Command_PROF(ZELKMachine& machine) {
    // With no tick measured, the profiler is switched off before the report instead of after it,
    // so WriteReport can tell the two cases apart by isOn. Either way it is off at the end, and
    // PROF does not switch it on again.
    if (theAgentProfiler.tickCount == 0) theAgentProfiler.isOn = false;
    theAgentProfiler.WriteReport(GetOutput(machine));
    theAgentProfiler.isOn = false;
}

// --- Others ---

void Command_HTML(ZELKMachine& machine) {
    // The operand works the other way round from a plain flag: 0 sorts by name, any other number
    // does not.
    const bool isAlphabetical = machine.FetchInteger() == 0;
    WriteHtmlDocumentation(theZELKDescription, GetOutput(machine), isAlphabetical);
}

void Command_ASRT(ZELKMachine& machine) {
    if (!machine.EvaluateCondition()) ThrowRunError(RunError::AssertionFailed);
}

void Command_SHDR(ZELKMachine&) {
    // The order matters: the engine loads the shaders anew, the agents then take up the new ones,
    // and the camera refreshes last so that the picture shows them.
    GetDisplayEngine().ReloadShaders();
    GetAgentManager().ForEachAgent([](Agent& agent) {
        // Caught for each agent by itself, so that one whose shader fails does not keep the rest
        // from getting theirs.
        try {
            agent.UpdateShaders();
        } catch (const BasicException&) {
            // It is drawn without one.
        }
    });
    GetMainCamera().Refresh();
}

// The commands carry the prefix as part of their name, while the functions PAWS and TACK go
// without it.
const RegisterHandlers registration = {
    {"DBG: PAWS", Command_PAWS}, {"DBG: PLAY", Command_PLAY}, {"DBG: TOCK", Command_TOCK}, {"DBG: FLSH", Command_FLSH},
    {"DBG: POLL", Command_POLL}, {"DBG: OUTV", Command_OUTV}, {"DBG: OUTS", Command_OUTS}, {"DBG: OUTM", Command_OUTM},
    {"DBG: PROF", Command_PROF}, {"DBG: CPRO", Command_CPRO}, {"DBG: SPRO", Command_SPRO}, {"DBG: HTML", Command_HTML},
    {"DBG: ASRT", Command_ASRT}, {"DBG: WTIK", Command_WTIK}, {"DBG: TACK", Command_TACK}, {"DBG: CTAG", Command_CTAG},
    {"DBG: SHDR", Command_SHDR}, {"PAWS", IntegerRV_PAWS},    {"TACK", AgentRV_TACK},
};

}  // namespace
