#include "platform/CrashReporter.h"

#include <cxxabi.h>
#include <dlfcn.h>
#include <fcntl.h>
#include <link.h>
#include <SDL3/SDL.h>
#include <semaphore.h>
#include <setjmp.h>
#include <signal.h>
#include <sys/uio.h>
#include <time.h>
#include <ucontext.h>
#include <unwind.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstring>
#include <exception>
#include <optional>
#include <span>
#include <utility>

#include "platform/CrashReportFile.h"
#include "platform/CrashSymbols.h"
#include "platform/Dialogs.h"
#include "platform/FileMapping.h"
#include "platform/Files.h"
#include "platform/Process.h"
#include "platform/SystemInfo.h"
#include "platform/Threads.h"

// Nothing here may allocate memory or take a lock once the process has crashed: whatever it needs is made ready by
// SetUpCrashReporter. Only the helper thread, which has not crashed, does more.

namespace platform {

namespace {

constexpr size_t maximumPath = 4096;
constexpr size_t maximumDepth = 128;

struct CrashState {
    char application[64];
    char version[48];
    char reportPath[maximumPath];
    char fallbackPath[maximumPath];
    char programPath[maximumPath];
    char mapPath[maximumPath];
    const char* writtenPath;
    uintptr_t loadAddress;

    std::atomic<bool> installed;
    std::atomic<bool> reportStarted;
    std::atomic<bool> reportFinished;
    uintptr_t backtrace[maximumDepth];
    size_t depth;
    sem_t helperWanted;
    sem_t helperDone;
};
constinit CrashState crash{};

thread_local bool inHandler = false;
thread_local bool isHelper = false;
// Set while this thread walks a stack that may be in ruins: where to go on when that crashes as well.
thread_local sigjmp_buf* volatile afterWalk = nullptr;

struct Fault {
    uint32_t code;
    const char* name;
    const char* access;  // null when no address was accessed
    uintptr_t address;
};

Fault DescribeFault(const siginfo_t& info, const ucontext_t& context) {
    const auto address = reinterpret_cast<uintptr_t>(info.si_addr);
    const auto stack = uintptr_t(context.uc_mcontext.gregs[REG_RSP]);
    const auto errorBits = context.uc_mcontext.gregs[REG_ERR];
    const bool executed = errorBits & 16;
    const bool sent = info.si_code <= 0;
    switch (info.si_signo) {
        case SIGSEGV:
            if (sent) return {0xC0000005, "Access violation", nullptr, 0};
            // The processor does not tell which address it refused.
            if (info.si_code == SI_KERNEL) return {0xC0000005, "Access violation", "Accessed ", ~uintptr_t(0)};
            if (!executed && address + 65536 > stack && address < stack + 65536)
                return {0xC00000FD, "Stack overflow", nullptr, 0};
            return {0xC0000005, "Access violation",
                    executed        ? "Executed at "
                    : errorBits & 2 ? "Wrote to "
                                    : "Read from ",
                    address};
        case SIGBUS:
            if (info.si_code == BUS_ADRALN) return {0x80000002, "Datatype misalignment", nullptr, 0};
            return {0xC0000006, "In-page error", nullptr, 0};
        case SIGFPE:
            if (info.si_code == FPE_FLTDIV) return {0xC000008E, "Float divide by zero", nullptr, 0};
            if (info.si_code == FPE_FLTOVF) return {0xC0000091, "Float overflow", nullptr, 0};
            if (info.si_code == FPE_FLTUND) return {0xC0000093, "Float underflow", nullptr, 0};
            return {0xC0000094, "Integer divide by zero", nullptr, 0};
        case SIGILL:
            if (info.si_code == ILL_PRVOPC) return {0xC0000096, "Privileged instruction", nullptr, 0};
            return {0xC000001D, "Illegal instruction", nullptr, 0};
        default:
            return {uint32_t(info.si_signo), "Unknown exception", nullptr, 0};
    }
}

// Frames before the one that crashed belong to this reporter. Without a crashed one only the first is left out.
struct Walk {
    std::optional<uintptr_t> crashed;
    bool started;
};

_Unwind_Reason_Code AddFrame(_Unwind_Context* frame, void* data) {
    auto& walk = *static_cast<Walk*>(data);
    const uintptr_t address = _Unwind_GetIP(frame);
    if (!walk.started) {
        walk.started = !walk.crashed || address == *walk.crashed;
        return _URC_NO_REASON;
    }
    if (address == 0 || crash.depth == maximumDepth) return _URC_END_OF_STACK;
    crash.backtrace[crash.depth++] = address;
    return _URC_NO_REASON;
}

bool IsInAModule(uintptr_t address) {
    dl_find_object module;
    return _dl_find_object(reinterpret_cast<void*>(address), &module) == 0;
}

// A call to nowhere leaves the unwinder without a clue: it gets the caller instead.
void StepOutOfNowhere(greg_t* registers) {
    uintptr_t caller = 0;
    const iovec to = {&caller, sizeof caller};
    const iovec from = {reinterpret_cast<void*>(registers[REG_RSP]), sizeof caller};
    if (process_vm_readv(getpid(), &to, 1, &from, 1, 0) != ssize_t(sizeof caller)) return;
    registers[REG_RIP] = greg_t(caller);
    registers[REG_RSP] += greg_t(sizeof caller);
    crash.backtrace[crash.depth++] = caller;
}

void FillBacktrace(ucontext_t* context) {
    crash.depth = 0;
    Walk walk{};
    greg_t* const registers = context ? context->uc_mcontext.gregs : nullptr;
    const greg_t instruction = registers ? registers[REG_RIP] : 0;
    const greg_t stack = registers ? registers[REG_RSP] : 0;
    if (registers) {
        crash.backtrace[crash.depth++] = uintptr_t(instruction);
        if (!IsInAModule(uintptr_t(instruction))) StepOutOfNowhere(registers);
        walk.crashed = uintptr_t(registers[REG_RIP]);
    }
    sigjmp_buf recovery;
    if (sigsetjmp(recovery, 1) == 0) {
        afterWalk = &recovery;
        _Unwind_Backtrace(AddFrame, &walk);
    }
    afterWalk = nullptr;
    if (registers) {
        registers[REG_RIP] = instruction;
        registers[REG_RSP] = stack;
    }
}

int OpenReport() {
    for (const char* path : {crash.reportPath, crash.fallbackPath}) {
        const int file = open(path, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0644);
        crash.writtenPath = path;
        if (file >= 0) return file;
    }
    return -1;
}

// The helper may wait for a lock that the crashed thread holds: then the report does without its part.
void LetHelperWrite() {
    timespec end;
    clock_gettime(CLOCK_REALTIME, &end);
    end.tv_sec += 15;
    sem_post(&crash.helperWanted);
    while (sem_timedwait(&crash.helperDone, &end) != 0 && errno == EINTR) {
    }
}

void StartDialogProcess() {
    if (_Fork() != 0) return;
    sigset_t none;
    sigemptyset(&none);
    sigprocmask(SIG_SETMASK, &none, nullptr);
    char option[] = "--crash-report-dialog";
    char* const arguments[] = {crash.programPath, option, const_cast<char*>(crash.writtenPath), nullptr};
    // By this name it is found even when the program's file has been replaced since the start.
    execv("/proc/self/exe", arguments);
    _exit(127);
}

void WriteCrashReport(const char* text, const siginfo_t* info, ucontext_t* context) {
    const int file = OpenReport();
    if (file < 0) return;
    const CrashReportFile report(file);
    report << crash.application << " " << crash.version << " crashed.\n\n";
    if (text) {
        report << text << "\n";
    } else {
        const Fault fault = DescribeFault(*info, *context);
        report << fault.name << " (" << uintptr_t(fault.code) << ")\nFault address "
               << uintptr_t(context->uc_mcontext.gregs[REG_RIP]) << "\n";
        if (fault.access) report << fault.access << fault.address << "\n";
    }
    report << "Image base " << crash.loadAddress << "\n\n";

    FillBacktrace(context);
    report << "Backtrace (most recent first):\n";
    for (const uintptr_t address : std::span(crash.backtrace, crash.depth)) report << "  " << address << "\n";

    const char* const error = SDL_GetError();
    report << "\nLast SDL error on crashing thread (may be unrelated):\n  "
           << (error && *error ? std::string_view(error, strnlen(error, 2047)) : "(none available)") << "\n";
    close(file);
    LetHelperWrite();
    StartDialogProcess();
}

// Comes back when the report is complete.
void ReportCrash(const char* text, const siginfo_t* info, ucontext_t* context) {
    if (!crash.installed) return;
    if (isHelper) {
        // The thread that waits for it goes on, and ends the process.
        sem_post(&crash.helperDone);
        for (;;) pause();
    }
    const bool again = std::exchange(inHandler, true);
    if (!crash.reportStarted.exchange(true)) {
        WriteCrashReport(text, info, context);
        // Only now: a thread that waits here ends the process when it goes on.
        crash.reportFinished = true;
    } else if (!again) {
        const timespec pause = {0, 10'000'000};
        for (int i = 0; i < 3000 && !crash.reportFinished; ++i) nanosleep(&pause, nullptr);
    }
}

void HandleSignal(int signalNumber, siginfo_t* info, void* context) {
    if (afterWalk) siglongjmp(*afterWalk, 1);
    if (signalNumber == SIGBUS && info->si_code == BUS_ADRERR && FillLostPage(info->si_addr)) return;
    ReportCrash(signalNumber == SIGABRT ? "abort() called" : nullptr, info, static_cast<ucontext_t*>(context));
    // The exit status tells the truth.
    signal(signalNumber, SIG_DFL);
    raise(signalNumber);
}

[[noreturn]] void EndByAbort(const char* text) {
    ReportCrash(text, nullptr, nullptr);
    signal(SIGABRT, SIG_DFL);
    std::abort();
}

void HandleTerminate() {
    EndByAbort("std::terminate called - an exception escaped, or one was thrown during unwinding");
}

void RunHelper() {
    isHelper = true;
    while (sem_wait(&crash.helperWanted) != 0) {
    }
    WriteCrashReportExtras(crash.writtenPath, {crash.backtrace, crash.depth}, crash.mapPath, crash.loadAddress);
    sem_post(&crash.helperDone);
}

// Cut where it does not fit.
void Fill(std::span<char> buffer, const std::string& text) {
    const size_t length = std::min(text.size(), buffer.size() - 1);
    std::memcpy(buffer.data(), text.data(), length);
    buffer[length] = '\0';
}

}  // namespace

void SetUpCrashReporter(const std::string& application, const std::string& version) {
    Fill(crash.application, application);
    Fill(crash.version, version);
    Fill(crash.reportPath, AbsolutePath("engine_crash.txt"));
    Fill(crash.fallbackPath, GetHomeDirectory() + "/engine_crash.txt");
    Fill(crash.programPath, GetProgramPath());
    Fill(crash.mapPath, GetProgramPath() + ".map");
    const auto takeFirst = [](dl_phdr_info* module, size_t, void*) {
        crash.loadAddress = module->dlpi_addr;
        return 1;
    };
    dl_iterate_phdr(takeFirst, nullptr);
    if (crash.installed) return;

    PrepareThreadForCrashReport();
    sem_init(&crash.helperWanted, 0, 0);
    sem_init(&crash.helperDone, 0, 0);
    // No thread can be created in a damaged process.
    Thread().Start(RunHelper);
    // The first call loads the library that it stands in.
    _Unwind_Backtrace([](_Unwind_Context*, void*) { return _URC_END_OF_STACK; }, nullptr);
    struct sigaction action {};
    action.sa_sigaction = HandleSignal;
    // A crash within the handler has to come back to it.
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
    for (const int signalNumber : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT}) sigaction(signalNumber, &action, nullptr);
    std::set_terminate(HandleTerminate);
    crash.installed = true;
}

void ShowCrashDialog(const std::string& application, const std::string& reportPath) {
    Question question{
        application + " crash", application + " has crashed.\n\nA crash report was saved to:\n" + reportPath, {"OK"}};
    question.escapeButton = 0;
    Ask(question);
}

}  // namespace platform

// Takes the place of the C++ library's own.
extern "C" void __cxxabiv1::__cxa_pure_virtual() {
    platform::EndByAbort("pure virtual function called");
}
