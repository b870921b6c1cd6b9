#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

// "Linux 6.1.0 build #1 SMP (x86_64)".
std::string GetSystemText();
// The login name, or an empty text.
std::string GetUserName();

// In bytes; 0 where unknown.
struct MemoryStatus {
    uint32_t percentInUse;
    uint64_t total;
    uint64_t available;
    uint64_t totalWithSwap;
    uint64_t availableWithSwap;
    uint64_t totalAddresses;
    uint64_t availableAddresses;
};
MemoryStatus GetMemoryStatus();

std::string GetHomeDirectory();
std::optional<std::string> GetDocumentsDirectory();

enum class Private {
    Settings,  // kept, and worth carrying to another machine
    Data,      // kept, of this machine
    RunTime,   // gone when the user logs out
};
// A directory of the engine that is open to its user only, made when missing. Nothing when there can be none, and, for
// RunTime, when what is there is a link, belongs to another user or is open to others.
std::optional<std::string> GetPrivateDirectory(Private kind);

// The system's text for an errno.
std::string GetErrorText(int code);
std::array<uint8_t, 16> MakeUuid();
// To standard error when OZM_DEBUG_OUTPUT is set, else nowhere.
void WriteDebugOutput(std::string_view text);

}  // namespace platform
