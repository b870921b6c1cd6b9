#pragma once

#include <string>

// What a script writes must not get lost in silence. To be called at once after the failure.

// What could not be written and why, as far as errno knows; the log tells it as well.
std::string ReportUnwritten(const std::string& path);
// The same as a run error.
[[noreturn]] void ThrowUnwritten(const std::string& path);
