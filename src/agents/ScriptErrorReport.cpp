/*
 * Turns an error from a running script into a report and acts on the answer to it. HandleRunError
 * has the text built by DescribeRunError, logs it, and then either halts the agent at once, when
 * the autokill setting is on, or asks what to do and carries out the choice. Each outcome leaves
 * its own line in the flight recorder through LogAction.
 */
#include <sstream>

#include "agents/Agent.h"
#include "common/AuthorSettings.h"
#include "common/ErrorReport.h"
#include "common/FlightRecorder.h"
#include "common/GameClock.h"
#include "script/machine/ZELKMachine.h"

namespace {

void LogAction(int32_t text) {
    // The text goes in as an argument and not as the format, so a percent sign in it stays
    // literal.
    FlightRecorder::Log(FlightRecorder::Error, "%s", GetReportText("runtime_error_log", text, ""));
}

}  // namespace

std::string Agent::DescribeRunError(const BasicException& error) const {
    const auto getText = [](int32_t index) { return GetReportText("runtime_error", index, ""); };
    std::ostringstream report;
    std::string kind = classifier.Format();
    classifier.AppendHelpName(kind);
    report << getText(4) << kind << ' ';
    const MacroScript* const script = GetMachine().GetScript();
    if (script) report << getText(7) << ' ' << script->GetClassifier().Format(true) << ' ';
    report << getText(5) << ' ' << uniqueId << " \n" << error.what();
    if (script && script->GetDebugInfo()) {
        report << '\n';
        script->GetDebugInfo()->WriteErrorContext(GetMachine().GetInstructionStart(), report);
    }
    report << "\n\n" << GetSystemDescription();
    return report.str();
}

void Agent::HandleRunError(const BasicException& error) {
    // The script has taken its own agent out of the world: nobody is left to ask about.
    if (machineStack.empty()) return;
    const AgentHandle self = selfHandle;
    const std::string report = DescribeRunError(error);
    LogAction(0);
    FlightRecorder::Log(FlightRecorder::Error, "%s", report);

    if (theAuthorSettings.myAutokill) {
        LogAction(5);
        Halt();
        return;
    }
    bool showAgent = false;
    const RunErrorChoice choice = AskAboutRunError(report, IsRunningScript(), showAgent);
    if (showAgent && IsRunningScript()) BringIntoView();
    switch (choice) {
        case RunErrorChoice::Ignore:
            LogAction(4);
            break;
        case RunErrorChoice::FreezeAgent:
            LogAction(1);
            // Freezing only clears this flag: unlike Halt, it does not stop the scripts here, and
            // it applies to the pointer too.
            running = false;
            break;
        case RunErrorChoice::HaltAgent:
            LogAction(2);
            Halt();
            break;
        case RunErrorChoice::PauseWorld:
            LogAction(3);
            theClock.myWorldRunning = false;
            break;
        case RunErrorChoice::StopScripts:
            LogAction(6);
            StopAllScripts();
            break;
    }
}

void Agent::Halt() {
    // Without the pointer nobody could play on.
    if ((kindFlags & PointerAgentKind) != 0) return;
    // Set before the scripts are stopped, so that whatever runs during StopAllScripts already
    // finds the agent halted.
    halted = true;
    StopAllScripts();
}
