#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "common/Catalogue.h"
#include "common/Exceptions.h"
#include "common/Format.h"

namespace platform {
struct Question;
}

// Errors that the user must see, and the texts of errors, from the catalogue.

// The source, an empty line, and the catalogue text with its arguments. Throws Catalogue::Err for an unknown text.
template <typename... Arguments>
std::string BuildErrorMessage(std::string_view tag, int32_t index, std::string_view source,
                              const Arguments&... arguments) {
    return std::string(source) + "\n\n" + FormatText(theCatalogue.GetText(tag, index), arguments...);
}

template <typename... Arguments>
[[noreturn]] void ThrowErrorMessage(std::string_view tag, int32_t index, std::string_view source,
                                    const Arguments&... arguments) {
    throw BasicException(BuildErrorMessage(tag, index, source, arguments...));
}

// The error dialog: continue, quit or abort at once.
void ShowErrorMessage(const std::string& message, const std::string& source);

template <typename... Arguments>
void ShowCatalogueError(std::string_view tag, int32_t index, const std::string& source, const Arguments&... arguments) {
    ShowErrorMessage(FormatText(theCatalogue.GetText(tag, index), arguments...), source);
}

template <typename... Arguments>
void ShowFormattedError(std::string_view format, const std::string& source, const Arguments&... arguments) {
    ShowErrorMessage(FormatText(format, arguments...), source);
}

void ShowExceptionError(const std::exception& exception, const std::string& source);

// What the user wants after an error in an agent's script.
enum class RunErrorChoice { Ignore = 1, FreezeAgent = 2, HaltAgent = 3, PauseWorld = 4, StopScripts = 5 };

// The dialog for an error in an agent's script. The user can also ask to be shown the agent, when it can be shown.
// Halts the agent when nobody is there to answer.
RunErrorChoice AskAboutRunError(const std::string& report, bool canShowAgent, bool& showAgent);

// For the texts around an error: a catalogue without them must not hide the error itself.
std::string GetReportText(std::string_view tag, int32_t index, const char* builtIn);

// Any other question that the user must see: leaves the full screen for it. Gives the index of the button.
int AskInWindow(const platform::Question& question);

// The machine and the engine in a few lines, for dialogs and logs.
std::string GetSystemDescription();

// What the program above supplies. Each may be left empty.
struct ErrorReportHooks {
    std::function<std::string()> describeSystem;   // operating system and display, each line ended
    std::function<std::string()> describeVersion;  // the engine's version text
    std::function<void()> beforeDialog;            // leave the full screen
    std::function<void()> redrawWindow;            // behind the dialog
    std::function<void()> afterDialog;
    std::function<void()> requestQuit;
};
void SetErrorReportHooks(ErrorReportHooks hooks);
