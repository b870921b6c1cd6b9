#include "platform/Threads.h"

#include <pthread.h>
#include <signal.h>
#include <sys/auxv.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <time.h>
#include <ucontext.h>

#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <exception>
#include <mutex>
#include <system_error>
#include <thread>
#include <utility>

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/common_interface_defs.h>
#endif

namespace platform {

namespace {

// Of the thread that runs: the mark by which its object is known.
thread_local const void* ownMark = nullptr;

thread_local std::chrono::nanoseconds chosenWaits{0};

class SignalStack {
  public:
    SignalStack() {
        void* const memory = mmap(nullptr, Size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
        if (memory == MAP_FAILED) return;
        stack_t stack{};
        stack.ss_sp = memory;
        stack.ss_size = Size;
        if (sigaltstack(&stack, &previous) == 0)
            own = memory;
        else
            munmap(memory, Size);
    }
    ~SignalStack() {
        if (!own) return;
        sigaltstack(&previous, nullptr);
        munmap(own, Size);
    }
    SignalStack(const SignalStack&) = delete;
    SignalStack& operator=(const SignalStack&) = delete;

  private:
    static constexpr size_t Size = 64 * 1024;
    void* own = nullptr;
    stack_t previous{};
};

}  // namespace

struct Thread::State {
    std::mutex joining;
    std::thread thread;
    // Shared with the thread, which must not own the object that it runs in.
    std::shared_ptr<const char> mark = std::make_shared<const char>('\0');

    ~State() {
        if (thread.joinable()) thread.detach();
    }
};

bool Thread::Start(std::function<void()> body) {
    // Complete before the thread runs, which may ask for its own object at once.
    state = std::make_shared<State>();
    const std::lock_guard lock(state->joining);
    try {
        state->thread = std::thread([body = std::move(body), mark = state->mark]() mutable {
            ownMark = mark.get();
            // The library ends the program when it has no memory for the destructor of a thread_local object. Whoever
            // saves the world then must come back.
            const SignalStack stack;
            body();
            body = nullptr;
        });
    } catch (const std::system_error& error) {
        errno = error.code().value();
        return false;
    }
    return true;
}

void Thread::Join() {
    const auto joined = state;
    if (!joined) return;
    if (ownMark == joined->mark.get())
        throw std::system_error(std::make_error_code(std::errc::resource_deadlock_would_occur));
    const std::lock_guard lock(joined->joining);
    if (joined->thread.joinable()) joined->thread.join();
}

void PrepareThreadForCrashReport() {
    thread_local const SignalStack stack;
}

namespace {

constexpr size_t largeStackSize = size_t(256) << 20;
constexpr size_t guardSize = 64 * 1024;

// The lowest address of the stack in use; null until somebody asks.
thread_local const char* stackEnd = nullptr;

// The address sanitizer keeps notes about each stack and has to hear of every change.
class StackSwitch {
  public:
#ifdef __SANITIZE_ADDRESS__
    void LeaveFor(const void* stack, size_t size) {
        __sanitizer_start_switch_fiber(&kept, stack, size);
    }
    void Arrive() {
        __sanitizer_finish_switch_fiber(nullptr, &callerStack, &callerSize);
    }
    void LeaveForCaller() {
        __sanitizer_start_switch_fiber(nullptr, callerStack, callerSize);
    }
    void Return() {
        __sanitizer_finish_switch_fiber(kept, nullptr, nullptr);
    }

  private:
    void* kept = nullptr;
    const void* callerStack = nullptr;
    size_t callerSize = 0;
#else
    void LeaveFor(const void*, size_t) {}
    void Arrive() {}
    void LeaveForCaller() {}
    void Return() {}
#endif
};

struct LargeStackCall {
    const std::function<void()>& work;
    ucontext_t caller{};
    ucontext_t callee{};
    std::exception_ptr error{};
    StackSwitch stackSwitch{};
};

// makecontext hands on integers only.
void RunCall(unsigned high, unsigned low) {
    auto& call = *reinterpret_cast<LargeStackCall*>(uintptr_t(high) << 32 | low);
    call.stackSwitch.Arrive();
    try {
        call.work();
    } catch (...) {
        call.error = std::current_exception();
    }
    call.stackSwitch.LeaveForCaller();
}

}  // namespace

void RunOnLargeStack(const std::function<void()>& work) {
    void* const memory = mmap(nullptr, guardSize + largeStackSize, PROT_READ | PROT_WRITE,
                              MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE | MAP_STACK, -1, 0);
    // The stack at hand is deep enough for nearly every world: better than none saved.
    if (memory == MAP_FAILED) return work();
    const std::unique_ptr<void, void (*)(void*)> owner(
        memory, [](void* mapped) { munmap(mapped, guardSize + largeStackSize); });
    mprotect(memory, guardSize, PROT_NONE);

    LargeStackCall call{work};
    getcontext(&call.callee);
    call.callee.uc_stack.ss_sp = static_cast<char*>(memory) + guardSize;
    call.callee.uc_stack.ss_size = largeStackSize;
    call.callee.uc_link = &call.caller;
    const auto address = reinterpret_cast<uintptr_t>(&call);
    makecontext(&call.callee, reinterpret_cast<void (*)()>(RunCall), 2, unsigned(address >> 32), unsigned(address));
    const char* const callerEnd = std::exchange(stackEnd, static_cast<char*>(call.callee.uc_stack.ss_sp));
    call.stackSwitch.LeaveFor(call.callee.uc_stack.ss_sp, largeStackSize);
    swapcontext(&call.caller, &call.callee);
    stackEnd = callerEnd;
    call.stackSwitch.Return();
    if (call.error) std::rethrow_exception(call.error);
}

static const char* FindStackEnd() {
    pthread_attr_t attributes;
    if (pthread_getattr_np(pthread_self(), &attributes) == 0) {
        void* lowest = nullptr;
        size_t size = 0;
        pthread_attr_getstack(&attributes, &lowest, &size);
        pthread_attr_destroy(&attributes);
        return static_cast<const char*>(lowest);
    }
    // Only the main stack has to be looked up in /proc, which may be missing. The program's name lies at its beginning.
    constexpr rlim_t enough = 1 << 30;
    rlimit limit{};
    getrlimit(RLIMIT_STACK, &limit);
    return reinterpret_cast<const char*>(getauxval(AT_EXECFN) - std::min(limit.rlim_cur, enough));
}

size_t GetStackLeft() {
    if (!stackEnd) stackEnd = FindStackEnd();
    return size_t(static_cast<const char*>(__builtin_frame_address(0)) - stackEnd);
}

std::chrono::milliseconds GetTimeOfWork() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::seconds(time.tv_sec) +
                                                                 std::chrono::nanoseconds(time.tv_nsec) + chosenWaits);
}

void CountAsWork(std::chrono::nanoseconds time) {
    chosenWaits += time;
}

}  // namespace platform
