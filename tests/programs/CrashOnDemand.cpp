#include <SDL3/SDL.h>
#include <sys/mman.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>
#include <stdexcept>
#include <string>
#include <thread>

#include "platform/CrashReporter.h"
#include "platform/FileMapping.h"
#include "platform/Threads.h"

// Crashes in the way that the first argument names. The faults are single instructions, so that a sanitizer does not
// find them first.

// Open to other files, or the compiler would know that there is but one override.
struct Abstract {
    Abstract();
    virtual ~Abstract() = default;
    virtual void Missing() = 0;
};
[[gnu::noinline]] void CallMissing(Abstract* object) {
    asm volatile("" : "+r"(object));  // nor whose constructor is running
    object->Missing();
    asm volatile("");  // after the call, so that it is one and this function stays in the backtrace
}
Abstract::Abstract() {
    CallMissing(this);
}
struct Concrete : Abstract {
    void Missing() override {}
};

namespace {

void ReadFrom(uintptr_t address) {
    asm volatile("mov (%0), %%al" ::"r"(address) : "rax", "memory");
}

[[gnu::noinline]] void WriteTo(uintptr_t address) {
    asm volatile("movb $1, (%0)" ::"r"(address) : "memory");
}

[[gnu::noinline]] void CallNowhere(uintptr_t address) {
    asm volatile("call *%0" ::"r"(address) : "memory");
}

void ExecuteData() {
    void* const page = mmap(nullptr, 4096, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    CallNowhere(reinterpret_cast<uintptr_t>(page));
}

[[gnu::noinline]] int Recurse(int depth) {
    volatile char frame[512];
    frame[depth % 512] = char(depth);
    return depth < 0 ? 0 : Recurse(depth + 1) + frame[depth % 512];
}

void DivideByZero() {
    asm volatile("xor %%ecx, %%ecx; mov $1, %%eax; cltd; idiv %%ecx" ::: "rax", "rcx", "rdx");
}

// Overwrites the chain of frames above, as a buffer that is too small does.
[[gnu::noinline]] void RuinStack() {
    asm volatile("mov $0x1234567, %%rbp; mov %%rbp, (%%rsp); mov %%rbp, 8(%%rsp); movb $1, (%%rbp)" ::: "memory");
}

void CrashInTwoThreads() {
    std::thread other([] { WriteTo(8); });
    WriteTo(16);
    other.join();
}

void CrashInThread() {
    platform::Thread thread;
    thread.Start([] { Recurse(0); });
    thread.Join();
}

// Not a crash: somebody else saves a picture while the program shows it.
void ReadShortenedFile() {
    platform::FileHandle file;
    platform::FileMapping mapping;
    if (!file.Open("picture", platform::Access::ReadWrite, true) || !file.SetLength(100'000) ||
        !mapping.Open(file, 0, platform::View::Read) || !file.SetLength(10))
        std::abort();
    ReadFrom(reinterpret_cast<uintptr_t>(mapping.Data()) + 99'999);
    std::puts("still there");
}

}  // namespace

int main(int argc, char** argv) {
    const std::string kind = argc > 1 ? argv[1] : "";
    if (kind == "--crash-report-dialog") {
        platform::ShowCrashDialog("Test Engine", argv[2]);
        return 0;
    }
    platform::SetUpCrashReporter("Test Engine", "1.2.3");
    const std::map<std::string, void (*)()> crashes = {
        {"nothing", [] {}},
        {"read", [] { ReadFrom(0); }},
        {"write", [] { WriteTo(0x1000); }},
        {"non-canonical", [] { ReadFrom(0x8000'0000'0000'0000); }},
        {"execute", ExecuteData},
        {"nowhere", [] { CallNowhere(0); }},
        {"overflow", [] { Recurse(0); }},
        {"overflow in thread", CrashInThread},
        {"overflow on large stack", [] { platform::RunOnLargeStack([] { Recurse(0); }); }},
        {"divide", DivideByZero},
        {"illegal", [] { asm volatile("ud2"); }},
        {"ruined stack", RuinStack},
        {"shortened file", ReadShortenedFile},
        {"abort", std::abort},
        {"throw", [] { throw std::runtime_error("nobody catches this"); }},
        {"pure", [] { Concrete object; }},
        {"two threads", CrashInTwoThreads},
        {"SDL error", [] {
             SDL_SetError("the disk is on fire");
             ReadFrom(0);
         }}};
    crashes.at(kind)();
    return 0;
}
