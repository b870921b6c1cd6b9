#include "platform/Process.h"

#include <fcntl.h>
#include <SDL3/SDL.h>
#include <signal.h>
#include <sys/file.h>
#include <sys/resource.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <filesystem>

#include "platform/Descriptor.h"
#include "platform/Dialogs.h"
#include "platform/DisplayConnection.h"
#include "platform/Files.h"
#include "platform/SystemInfo.h"
#include "platform/TextEncoding.h"

namespace fs = std::filesystem;

namespace platform {

std::string GetProgramPath() {
    std::error_code error;
    return fs::read_symlink("/proc/self/exe", error).string();
}

// Until the file is closed. False only when somebody else has locked it.
static bool Lock(const std::string& path, int flags, Descriptor& lock) {
    if (lock.IsOpen()) return true;
    Descriptor file(Repeat([&] { return open(path.c_str(), flags | O_CLOEXEC, 0600); }));
    if (file.IsOpen() && Repeat([&] { return flock(file, LOCK_EX | LOCK_NB); }) != 0 && errno == EWOULDBLOCK)
        return false;
    lock = std::move(file);
    return true;
}

bool TakeInstanceLock(const std::string& game, const std::string& folder) {
    static Descriptor folderLock, gameLock;  // open until the process ends
    if (!Lock(ResolvePath(folder), O_RDONLY | O_DIRECTORY, folderLock)) return false;
    const auto directory = GetPrivateDirectory(Private::RunTime);
    if (!directory) return true;
    std::string name = game;
    std::replace(name.begin(), name.end(), '/', '_');
    return Lock(*directory + "/" + name + "_unique", O_RDWR | O_CREAT, gameLock);
}

namespace {

std::atomic<bool> quitSignalled = false;
static_assert(std::atomic<bool>::is_always_lock_free);

void SetHandler(int signalNumber, void (*handler)(int)) {
    struct sigaction action {};
    action.sa_handler = handler;
    action.sa_flags = SA_RESTART | SA_ONSTACK;
    sigaction(signalNumber, &action, nullptr);
}

void HandleQuitSignal(int signalNumber) {
    quitSignalled = true;
    // Who closes a terminal sends two hang-ups, and the end of a session one before or behind its own signal: no
    // impatience.
    static std::atomic<bool> isAsked = false;
    if (signalNumber == SIGHUP || !isAsked.exchange(true)) return;
    SetHandler(signalNumber, SIG_DFL);
    raise(signalNumber);
}

}  // namespace

void InstallQuitSignals() {
    // SDL would make a quit event of them, and that only means the Escape key here.
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    SetHandler(SIGINT, HandleQuitSignal);
    SetHandler(SIGTERM, HandleQuitSignal);
    struct sigaction hangUp;
    if (sigaction(SIGHUP, nullptr, &hangUp) == 0 && hangUp.sa_handler != SIG_IGN) SetHandler(SIGHUP, HandleQuitSignal);
    // A write that is refused fails then, and the engine goes on with all that is not saved yet. Not ignored: programs
    // that we start would inherit that.
    SetHandler(SIGPIPE, [](int) {});
    SetHandler(SIGXFSZ, [](int) {});
}

bool QuitSignalled() {
    return quitSignalled || IsDisplayLost();
}

namespace {

void CaptureStream(std::FILE* stream, int number, const char* fileName) {
    if (fcntl(number, F_GETFD) < 0) {
        std::error_code error;
        for (const fs::path& path : {fs::path(fileName), fs::temp_directory_path(error) / fileName}) {
            const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_NOFOLLOW, 0666);
            if (file < 0) continue;
            // The lowest free number is usually the wanted one already.
            if (file != number) {
                dup2(file, number);
                close(file);
            }
            break;
        }
    }
    std::clearerr(stream);
    std::setvbuf(stream, nullptr, _IONBF, 0);
}

}  // namespace

void CaptureConsole() {
    CaptureStream(stdout, STDOUT_FILENO, "stdout.txt");
    CaptureStream(stderr, STDERR_FILENO, "stderr.txt");
}

void LimitMemory() {
    const MemoryStatus memory = GetMemoryStatus();
    const rlim_t most = memory.total / 4 * 3;
    // Address sanitizers reserve far more than that from the start.
    const uint64_t inUse = memory.totalAddresses - memory.availableAddresses;
    rlimit limit;
    if (getrlimit(RLIMIT_DATA, &limit) != 0 || limit.rlim_cur <= most || inUse >= most) return;
    limit.rlim_cur = most;
    setrlimit(RLIMIT_DATA, &limit);
}

bool OpenWebPage(const std::string& address) {
    const std::string utf8 = EnsureUtf8(address);
    if (SomebodyCanAnswer()) return SDL_OpenURL(utf8.c_str());
    std::fprintf(stderr, "%s\n", utf8.c_str());
    return true;
}

void EndProcessNow(int code) {
    _exit(code);
}

}  // namespace platform
