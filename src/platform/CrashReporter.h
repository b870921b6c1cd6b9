#pragma once

#include <string>

namespace platform {

// From here on a crash writes "engine_crash.txt" into the working directory (where that is impossible, the home
// directory) and starts the program anew with "--crash-report-dialog" and the report's path. First thing in main.
void SetUpCrashReporter(const std::string& application, const std::string& version);

// What the program started anew has to show.
void ShowCrashDialog(const std::string& application, const std::string& reportPath);

}  // namespace platform
