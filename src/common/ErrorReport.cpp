/*
 * Puts errors and other questions before the user in a dialog, together with a description of the
 * machine. The general error dialog and the one for script errors both go through AskInWindow,
 * which brackets the question with hooks set by the program above. The hooks live in one shared
 * object, so SetErrorReportHooks has to run before a dialog for them to take effect in it.
 */
#include "common/ErrorReport.h"

#include <time.h>

#include <utility>

#include "common/FlightRecorder.h"
#include "platform/Dialogs.h"
#include "platform/Process.h"
#include "platform/SystemInfo.h"

namespace {

// Made on first use, so that it exists even for a caller that runs while other static objects are
// still being constructed.
ErrorReportHooks& Hooks() {
    static ErrorReportHooks hooks;
    return hooks;
}

std::string GetLocalTime() {
    const time_t now = time(nullptr);
    tm local{};
    localtime_r(&now, &local);
    char text[64];  // English, whatever the language of the game
    std::string line = asctime_r(&local, text);
    // asctime_r ends its text with "\n", which would split the line that GetSystemDescription goes
    // on with.
    line.pop_back();
    return line;
}

}  // namespace

void SetErrorReportHooks(ErrorReportHooks hooks) {
    Hooks() = std::move(hooks);
}

std::string GetReportText(std::string_view tag, int32_t index, const char* builtIn) {
    return theCatalogue.HasTag(tag) && index < theCatalogue.GetCount(tag) ? theCatalogue.GetText(tag, index) : builtIn;
}

int AskInWindow(const platform::Question& question) {
    if (Hooks().beforeDialog) Hooks().beforeDialog();
    // The caller's question is const, so the redraw hook goes into a copy.
    platform::Question asked = question;
    asked.redrawWindow = Hooks().redrawWindow;
    const int answer = platform::Ask(asked);
    if (Hooks().afterDialog) Hooks().afterDialog();
    return answer;
}

std::string GetSystemDescription() {
    std::string text = Hooks().describeSystem ? Hooks().describeSystem() : platform::GetSystemText() + "\n";
    text += GetLocalTime();
    if (const std::string user = platform::GetUserName(); !user.empty()) text += " - " + user;
    if (Hooks().describeVersion) text += " - " + Hooks().describeVersion();
    for (const auto& [tag, mark] : {std::pair("build_number", " b"), std::pair("port_number", " p")})
        if (theCatalogue.HasTag(tag)) text += mark + GetReportText(tag, 0, "");
    return text;
}

void ShowErrorMessage(const std::string& message, const std::string& source) {
    // Must stand in the order of the buttons below, as the answer is an index into them.
    enum Button { Continue, Quit, BrutalAbort };
    platform::Question question;
    question.title = source;
    question.text = message;
    // Leaves an empty line between the message and the system description, whether or not the
    // message ends its own line.
    if (!message.ends_with('\n')) question.text += '\n';
    question.text += '\n' + GetSystemDescription();
    question.buttons = {"Continue", "Quit", "Brutal Abort"};

    // Logged before the dialog opens, so that the error is on record even if the program ends
    // while the question stands.
    FlightRecorder::Log(FlightRecorder::Error, "Error dialog (%s): %s", source, message);
    FlightRecorder::Log(FlightRecorder::Error, "Error in: %s", source);
    FlightRecorder::Log(FlightRecorder::Error, "%s", question.text);
    const int answer = AskInWindow(question);
    FlightRecorder::Log(FlightRecorder::Error, "Action: %s", question.buttons[size_t(answer)]);

    if (answer == BrutalAbort) {
        FlightRecorder::Log(FlightRecorder::Shutdown, "Dararo, BRUTAL ABORT!!!!!!!");
        platform::EndProcessNow(-1);
    }
    // Quit only calls the hook; the function then returns to its caller just as for Continue.
    if (answer == Quit) {
        FlightRecorder::Log(FlightRecorder::Shutdown,
                            "Quit button for the ShowErrorMessage() clicked... Signalling Termination...\n");
        if (Hooks().requestQuit) Hooks().requestQuit();
    }
}

void ShowExceptionError(const std::exception& exception, const std::string& source) {
    ShowErrorMessage(exception.what(), source);
}

RunErrorChoice AskAboutRunError(const std::string& report, bool canShowAgent, bool& showAgent) {
    struct Button {
        RunErrorChoice choice;
        int32_t label;  // of "runtime_error"
        const char* builtIn;
    };
    // The answer is an index into this table, which ties a button to its choice and its catalogue
    // label: index 1 is HaltAgent with label 2. The unattended and ending buttons below are such
    // indices too and have to follow when the order changes.
    constexpr Button buttons[] = {
        {RunErrorChoice::StopScripts, 8, "Stop scripts"},
        {RunErrorChoice::HaltAgent, 2, "Remove agent"},
        {RunErrorChoice::FreezeAgent, 1, "Freeze agent"},
        {RunErrorChoice::Ignore, 0, "Ignore"},
        {RunErrorChoice::PauseWorld, 6, "Pause world (Shift+Pause goes on)"},
    };
    platform::Question question;
    question.title = GetReportText("system_title", 0, "Quillarks");
    question.text = report;
    for (const Button& button : buttons)
        question.buttons.push_back(GetReportText("runtime_error", button.label, button.builtIn));
    question.unattendedButton = 1;  // removes the agent, or its error would come back in every tick
    question.endingButton = 3;      // leaves it as it is: the world is saved now, and the user can be asked next time
    question.tickLabel = GetReportText("runtime_error", 3, "Show me the agent");
    question.tickEnabled = canShowAgent;
    question.ticked = &showAgent;
    return buttons[AskInWindow(question)].choice;
}
