#pragma once

#include <cstdint>
#include <span>

namespace platform {

// The second half of a crash report: the loaded modules, and the backtrace with the names from the program's map file.
// It allocates memory and reads files, so it runs on a thread that has not crashed. The load address is that of the
// program's address 0.
void WriteCrashReportExtras(const char* reportPath, std::span<const uintptr_t> backtrace, const char* mapPath,
                            uintptr_t loadAddress);

}  // namespace platform
