#include <algorithm>

#include "agents/Agent.h"
#include "script/machine/ScriptTime.h"
#include "script/machine/ZELKMachine.h"

namespace {

// After so many steps in one update, the user is asked whether the script is to go on.
constexpr int64_t stepsOfFrozenScript = 1'000'000;

// So often the clock is looked at: a single step may copy a text of many megabytes.
constexpr int64_t stepsBetweenLooks = 64;
static_assert(stepsOfFrozenScript % stepsBetweenLooks == 0);

}  // namespace

// A call of UpdateVM in progress. There may be several for one machine: a command can send an event to the owner of its
// own script, and the script for that event takes the machine over.
class ZELKMachine::Update {
  public:
    explicit Update(ZELKMachine& machine) : machine(machine) {
        ++machine.updateDepth;
        EnterScript(!around);
        if (around) AgentIdentity::KeepReleased(true);
        ++runCount;
        machine.code = machine.script->GetCode().data();
    }
    ~Update() {
        innermost = around;
        LeaveScript();
        // The command that has set it off goes no further.
        if (isScriptGivenUp) around->machine.StopScript();
        if (machine.HasScriptEnded()) machine.ip = machine.ipOfSuccessor;
        machine.code = NoCode.data();
        if (--machine.updateDepth > 0) {
            machine.ipOfSuccessor = std::exchange(machine.ip, 0);
        } else if (machine.discarded) {
            delete &machine;
        }
        if (around) return;
        AgentIdentity::KeepReleased(false);
        removals.clear();
    }
    Update(const Update&) = delete;
    Update& operator=(const Update&) = delete;

    static void NoteRemoval(const ZELKVar& variable) {
        if (innermost) removals.push_back({&variable, ++runCount});
    }
    // Another one may have its place since.
    static bool WasRemoved(const ZELKVar* variable, uint32_t since) {
        return std::ranges::any_of(removals, [&](const Removal& removal) {
            return removal.variable == variable && int32_t(removal.runCount - since) > 0;
        });
    }

  private:
    struct Removal {
        const ZELKVar* variable;
        uint32_t runCount;
    };
    static inline std::vector<Removal> removals;  // since the outermost script began
    static inline Update* innermost = nullptr;
    Update* const around = std::exchange(innermost, this);
    ZELKMachine& machine;
};

void ZELKMachine::UpdateVM(int32_t quanta) {
    if (ownr.IsValid() && ownr.Get()->halted) return;
    if (IsStopped()) return;
    // A command that has failed may have left its operands half read.
    const StatementMap& statements = script->GetStatements();
    if (!statements.Contains(ip)) ip = statements.FindNext(instructionStart);

    const Update update(*this);
    quantaLeft = quanta;
    try {
        CheckNewScript();
        RunSteps();
    } catch (const ScriptEnded&) {
        // That of the command; the machine may have another one.
    } catch (const ScriptsGivenUp&) {
        // The outermost only hears of it, when it has run them by ZELK.
        if (isScriptGivenUp) StopScript();
        Unblock();
        throw;
    } catch (const ZELKMachineRunError&) {
        Unblock();
        throw;
    } catch (const std::exception& error) {
        Unblock();
        RethrowAsRunError(error);
    }
    if (isScriptGivenUp) throw ScriptsGivenUp();
}

void ZELKMachine::RunSteps() {
    for (int64_t steps = 0; quantaLeft > 0 || quantaLeft == NoLimit;) {
        if (tackAgent.IsValid() && tackAgent == ownr && !WaitForDebugger()) return;
        ForgetVariableNotes();
        if (IsBlocking()) {
            RunWaitingCommand();
        } else {
            instructionStart = ip;
            currentOpcode = FetchWord();
            Find(dispatch.commands, currentOpcode)(*this);
        }
        if (quantaLeft > 0 && !instantMode) --quantaLeft;
        if (runState != RunState::Running || HasScriptEnded()) return;

        if (++steps % stepsBetweenLooks == 0) CheckScriptTime(steps % stepsOfFrozenScript == 0);
    }
}

// It has read its operands, and must find none. An archive may claim of any command that it waits.
void ZELKMachine::RunWaitingCommand() {
    const int32_t place = std::exchange(ip, 0);
    code = NoOperands.data();
    const auto goBack = [&] {
        if (HasScriptEnded()) return;
        ip = place;
        code = script->GetCode().data();
    };
    try {
        Find(dispatch.commands, currentOpcode)(*this);
    } catch (...) {
        goBack();
        throw;
    }
    goBack();
}

bool ZELKMachine::WaitForDebugger() {
    // A tool's script may end the agent or its script meanwhile: nobody would let that go on.
    const auto mayGoOn = [this] {
        return !IsStopped() && !HasScriptEnded() && !(ownr.IsValid() && ownr.Get()->halted);
    };
    tackPaused = true;
    while (tackPaused && servePause && mayGoOn()) RunInPause(servePause);
    tackPaused = false;
    return mayGoOn();
}

void ZELKMachine::NoteRemoval(const ZELKVar& variable) {
    Update::NoteRemoval(variable);
}

bool ZELKMachine::IsStillThere(const VariableOperand& operand) {
    const ZELKVar* const root = operand.containerRoot ? operand.containerRoot : operand.variable;
    if (operand.isNamed && Update::WasRemoved(root, operand.runCount)) return false;
    return operand.elementDepth == 0 || root->Contains(operand.variable, operand.elementDepth);
}

void ZELKMachine::Discard(std::unique_ptr<ZELKMachine> machine) {
    if (!machine || machine->updateDepth == 0) return;
    machine->StopScript();
    machine.release()->discarded = true;
}

void ZELKMachine::CheckMayWait() const {
    CheckScriptEnded();
    if (quantaLeft == NoLimit) ThrowRunError(RunError::CannotWait);
}

void ZELKMachine::Block() {
    CheckMayWait();
    runState = RunState::Blocking;
    instantMode = false;
}

void ZELKMachine::RepeatLater() {
    CheckMayWait();
    ip = instructionStart;
    quantaLeft = 0;
    instantMode = false;
}

void ZELKMachine::ThrowTooDeep() {
    throw ZELKMachineRunError("Loops and subroutines are nested too deeply");
}

void ZELKMachine::ThrowNothingBegun() {
    throw ZELKMachineRunError("A loop or a subroutine ends here that has not begun");
}
