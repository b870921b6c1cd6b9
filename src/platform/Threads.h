#pragma once

#include <chrono>
#include <cstddef>
#include <functional>
#include <memory>

namespace platform {

// A thread that is prepared for crash reports. The destructor neither waits for it nor stops it: it runs on.
class Thread {
  public:
    // False when the system refuses another thread.
    bool Start(std::function<void()> body);
    // Waits for the end. Returns at once when called again, or when nothing was started.
    void Join();

  private:
    struct State;
    std::shared_ptr<State> state;
};

// Gives the calling thread a stack of its own for reporting a crash; without one a stack overflow cannot be reported.
// For callbacks that SDL runs on its threads; every Thread has it already.
void PrepareThreadForCrashReport();

// Runs the work at once, on this thread, but on a stack of 256 MB: for saving and loading, where objects that refer to
// one another nest thousands of calls deep. An exception passes through.
void RunOnLargeStack(const std::function<void()>& work);

// The bytes that are left of the stack in use. Whoever follows data of unknown depth stops in time.
size_t GetStackLeft();

// How long the calling thread has worked since it started. The time in which it waited does not count.
std::chrono::milliseconds GetTimeOfWork();
// For a wait of the thread's own choice, which keeps everybody else waiting too.
void CountAsWork(std::chrono::nanoseconds time);

}  // namespace platform
