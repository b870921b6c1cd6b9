/*
 * Answers questions about the machine and its user from system calls, /proc and the environment,
 * and finds or makes the directories for the program's own files. For directories, environment
 * variables come first and fixed places below the home directory second; the home itself falls
 * back to the user database. Apart from the switch for debug output, nothing is remembered, so
 * each call sees the present state.
 */
#include "platform/SystemInfo.h"

#include <pwd.h>
#include <SDL3/SDL.h>
#include <sys/random.h>
#include <sys/stat.h>
#include <sys/utsname.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <system_error>
#include <vector>

namespace fs = std::filesystem;

namespace platform {

namespace {

struct UserEntry {
    std::string name;
    std::string home;
};

// The entry's pointers lead into the local buffer, so the texts are copied out before it goes.
// Without an entry, or with one too big for the buffer, both are empty.
UserEntry GetUserEntry() {
    std::vector<char> texts(16384);
    passwd entry;
    passwd* found = nullptr;
    if (getpwuid_r(getuid(), &entry, texts.data(), texts.size(), &found) != 0 || !found) return {};
    return {found->pw_name, found->pw_dir};
}

std::string GetVariable(const char* name) {
    const char* const value = std::getenv(name);
    return value ? value : "";
}

bool IsDirectory(const std::string& path) {
    std::error_code error;
    return fs::is_directory(path, error);
}

// A relative path in these variables counts as none.
std::string GetBaseDirectory(const char* variable, const char* belowHome) {
    // An unset variable is an empty text and takes the same way: with HOME=/home/x, the settings
    // lie below /home/x/.config.
    const std::string directory = GetVariable(variable);
    return directory.starts_with('/') ? directory : GetHomeDirectory() + "/" + belowHome;
}

}  // namespace

std::string GetSystemText() {
    utsname system;
    if (uname(&system) != 0) return "Linux";
    return std::string("Linux ") + system.release + " build " + system.version + " (" + system.machine + ")";
}

std::string GetUserName() {
    return GetUserEntry().name;
}

MemoryStatus GetMemoryStatus() {
    uint64_t total = 0, available = 0, swap = 0, freeSwap = 0;
    std::ifstream memory("/proc/meminfo");
    std::string name, rest;
    // Takes lines such as "MemTotal: 16000000 kB" apart: name with its colon, number, and the rest
    // thrown away. What is not found stays 0.
    for (uint64_t kilobytes; memory >> name >> kilobytes; std::getline(memory, rest)) {
        if (name == "MemTotal:") total = kilobytes * 1024;
        if (name == "MemAvailable:") available = kilobytes * 1024;
        if (name == "SwapTotal:") swap = kilobytes * 1024;
        if (name == "SwapFree:") freeSwap = kilobytes * 1024;
    }
    uint64_t ownPages = 0;
    // The first number there is the size of the whole address space in use, in pages.
    std::ifstream("/proc/self/statm") >> ownPages;
    // 128 TiB, what a process has on x86-64 with four-level page tables.
    const uint64_t addresses = uint64_t(1) << 47;
    // With 16 GiB in all and 4 available, the load is 75. A total of 0 must not get into the
    // division, and the minimum below keeps the last subtraction from wrapping.
    return {total ? uint32_t((total - available) * 100 / total) : 0,
            total,
            available,
            total + swap,
            available + freeSwap,
            addresses,
            addresses - std::min(addresses, ownPages * uint64_t(sysconf(_SC_PAGESIZE)))};
}

std::string GetHomeDirectory() {
    std::string home = GetVariable("HOME");
    if (home.empty()) home = GetUserEntry().home;
    return home.empty() ? "." : home;
}

std::optional<std::string> GetDocumentsDirectory() {
    const char* const folder = SDL_GetUserFolder(SDL_FOLDER_DOCUMENTS);
    // Slashes at the end are cut off, but a lone "/" stays.
    std::string documents = folder ? folder : GetHomeDirectory() + "/Documents";
    while (documents.size() > 1 && documents.ends_with('/')) documents.pop_back();
    if (!IsDirectory(documents)) return std::nullopt;
    return documents;
}

std::optional<std::string> GetPrivateDirectory(Private kind) {
    std::string path;
    if (kind == Private::Settings) path = GetBaseDirectory("XDG_CONFIG_HOME", ".config") + "/quillarks";
    if (kind == Private::Data) path = GetBaseDirectory("XDG_DATA_HOME", ".local/share") + "/quillarks";
    if (kind == Private::RunTime) {
        const std::string runTime = GetVariable("XDG_RUNTIME_DIR");
        // All users share /tmp, so the name carries the user's number.
        path = IsDirectory(runTime) ? runTime + "/quillarks" : "/tmp/quillarks-" + std::to_string(getuid());
    }
    std::error_code error;
    // Only the parents are made here, with the usual rights; the last directory comes from mkdir,
    // closed to others. Its result is not looked at, since the directory mostly exists already:
    // the check after it decides.
    if (kind != Private::RunTime) fs::create_directories(fs::path(path).parent_path(), error);
    mkdir(path.c_str(), 0700);
    if (!IsDirectory(path)) return std::nullopt;
    if (kind == Private::RunTime) {
        // In /tmp, anybody may have made that name first. lstat does not follow a symbolic link,
        // so one is refused, as is a directory of another user or one open to others: 0755 & 077
        // leaves 055.
        struct stat state;
        if (lstat(path.c_str(), &state) != 0 || !S_ISDIR(state.st_mode) || state.st_uid != getuid() ||
            (state.st_mode & 077) != 0)
            return std::nullopt;
    }
    return path;
}

std::string GetErrorText(int code) {
    return std::generic_category().message(code);
}

std::array<uint8_t, 16> MakeUuid() {
    std::array<uint8_t, 16> bytes;
    // Up to 256 bytes always come at once.
    if (getrandom(bytes.data(), bytes.size(), 0) != ssize_t(bytes.size())) std::abort();
    // Marks a random UUID: the upper half of byte 6 becomes version 4, the top two bits of byte 8
    // become 10. So 0xAB turns into 0x4B in the first, and 0xFF into 0xBF in the second.
    bytes[6] = uint8_t((bytes[6] & 0x0F) | 0x40);
    bytes[8] = uint8_t((bytes[8] & 0x3F) | 0x80);
    return bytes;
}

void WriteDebugOutput(std::string_view text) {
    // Looked up at the first call only; setting the variable later changes nothing. Any value will
    // do, even an empty one.
    static const bool wanted = std::getenv("OZM_DEBUG_OUTPUT") != nullptr;
    if (wanted) std::fwrite(text.data(), 1, text.size(), stderr);
}

}  // namespace platform
