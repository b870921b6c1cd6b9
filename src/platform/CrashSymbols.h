#pragma once

#include <cstdint>
#include <span>

namespace platform {

// The second half of a crash report: the loaded modules, and the backtrace with the names from the program's map file.
// Runs on a thread of its own, so it may allocate memory and read files.
void WriteCrashReportExtras(const char* reportPath, std::span<const uintptr_t> backtrace, const char* mapPath,
                            uintptr_t imageBase);

}  // namespace platform
