#include <algorithm>
#include <iterator>
#include <sstream>
#include <utility>

#include "script/commands/Handlers.h"
#include "script/compiler/ZELKCompiler.h"
#include "script/machine/ScriptTime.h"
#include "script/scriptorium/Scriptorium.h"
#include "world/World.h"

// ZELK runs text as scripts, and gives what they write.
namespace {

// Takes the text up to the next "endm" outside of strings; that may stand in the middle of a word.
std::string_view TakePiece(std::string_view& text) {
    constexpr std::string_view mark = "endm";
    bool isInString = false;
    bool isEscaped = false;
    for (size_t place = 0; place < text.size(); ++place) {
        if (text[place] == '"' && !isEscaped) isInString = !isInString;
        isEscaped = text[place] == '\\' && !isEscaped;
        if (isInString || !text.substr(place).starts_with(mark)) continue;
        const std::string_view piece = text.substr(0, place);
        text.remove_prefix(place + mark.size());
        return piece;
    }
    return std::exchange(text, {});
}

// One call of the function.
class ZelkCall {
  public:
    explicit ZelkCall(ZELKMachine& machine) : caller(machine) {
        sharesEnvironment = caller.FetchInteger() != 0;
        sharesOwner = caller.FetchInteger() != 0;
        p1 = caller.FetchValue();
        p2 = caller.FetchValue();
        text = caller.FetchString();
        throwsFailures = caller.FetchInteger() != 0;
        catchesErrors = caller.FetchInteger() != 0;
        // Even for scripts that free nothing: what a command may do must not depend on them.
        ++ZELKMachine::containerChangeCount;
        report = caller.FetchVariableOperand();
    }

    std::string Run() {
        runner.SetOutputStream(&output);
        runner.keepsEnvironment = sharesEnvironment;
        for (std::string_view rest = text; !rest.empty();) {
            const std::string_view piece = TakePiece(rest);
            rest.remove_prefix(std::min(rest.find_first_not_of(' '), rest.size()));
            if (piece.starts_with("scrp") ? !InstallScript(piece) : !RunScript(piece)) return answer;
        }
        return output.str();
    }

  private:
    // These answer false when the call ends with a failure. It also ends when a script has stopped the very one that
    // waits for it; what the caller's machine holds belongs to another script then.

    bool InstallScript(std::string_view piece) {
        std::istringstream source{std::string(piece)};
        std::string word;
        int32_t family = 0, genus = 0, species = 0, event = 0;
        if (!(source >> word >> family >> genus >> species >> event)) return Fail(RunError::NoClassifierOfScript);
        const std::string rest(std::istreambuf_iterator<char>(source), {});
        std::unique_ptr<MacroScript> script = Compile(rest);
        if (!script) return false;
        script->SetClassifier({family, genus, species, event});
        return GetWorld().GetScriptorium().InstallScript(script) || Fail(RunError::ScriptNotInstalled);
    }

    bool RunScript(std::string_view piece) {
        std::unique_ptr<MacroScript> compiled = Compile(piece);
        if (!compiled) return false;
        compiled->BelongToMachines();
        MacroScript& script = *compiled.release();
        if (sharesOwner)
            runner.StartScript(script, caller.ownr, caller.from, p1, p2);
        else
            runner.StartScript(script, {}, ZELKVar(AgentHandle()), p1, p2);
        if (sharesEnvironment) {
            runner.targ = caller.targ;
            runner.partNumber = caller.partNumber;
            runner.localVariables.CopyForGuest(caller.localVariables);
        }
        ++ZELKMachine::containerChangeCount;
        try {
            runner.UpdateVM(ZELKMachine::NoLimit);
        } catch (const ZELKMachineRunError& error) {
            // One that is given up, too, keeps no error for itself.
            if (!catchesErrors || isScriptGivenUp) throw;
            return !caller.HasScriptEnded() && FailScript(error.what());
        }
        if (caller.HasScriptEnded()) return false;
        if (sharesEnvironment) {
            caller.targ = runner.targ;
            caller.partNumber = runner.partNumber;
            caller.localVariables = std::move(runner.localVariables);
        }
        return true;
    }

    // Null when the call ends with a failure.
    std::unique_ptr<MacroScript> Compile(std::string_view source) {
        ZELKCompiler compiler;
        std::unique_ptr<MacroScript> script;
        try {
            script = compiler.Compile(source);
        } catch (const std::exception&) {
            Fail(RunError::CompilerFailed);
            return nullptr;
        }
        if (!script) FailScript(compiler.GetErrorText());
        return script;
    }

    bool FailScript(std::string_view reason) {
        caller.Confirm(report).SetString(reason);
        answer = "###";
        return false;
    }
    bool Fail(RunError error) {
        if (throwsFailures) ThrowRunError(error);
        caller.Confirm(report).SetInteger(int32_t(error));
        answer = "***";
        return false;
    }

    ZELKMachine& caller;
    bool sharesEnvironment;  // PART, TARG and the local variables
    bool sharesOwner;        // OWNR and FROM
    ZELKVar p1;
    ZELKVar p2;
    std::string text;
    bool throwsFailures;
    bool catchesErrors;
    VariableOperand report;

    std::ostringstream output;
    ZELKMachine runner;
    std::string answer;
};

void StringRV_ZELK(ZELKMachine& machine, std::string& result) {
    result = ZelkCall(machine).Run();
}

const RegisterHandlers registration = {{"ZELK", StringRV_ZELK}};

}  // namespace
