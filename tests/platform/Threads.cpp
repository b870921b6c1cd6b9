/*
 * Checks that a Thread can be joined repeatedly or left to run alone, and that RunOnLargeStack
 * carries deep recursion and exceptions on the calling thread. Promises fix the order in which the
 * threads go on.
 */
#include "platform/Threads.h"

#include <gtest/gtest.h>

#include <atomic>
#include <cstring>
#include <future>
#include <stdexcept>
#include <system_error>

using namespace platform;

TEST(Threads, JoinsOnceAndRunsOnWithoutItsObject) {
    Thread thread;
    thread.Join();
    std::promise<void> go, done;
    std::atomic<int> runs = 0;
    ASSERT_TRUE(thread.Start([&] {
        EXPECT_THROW(thread.Join(), std::system_error) << "a thread cannot wait for itself";
        go.get_future().wait();
        ++runs;
    }));
    go.set_value();
    thread.Join();
    thread.Join();
    EXPECT_EQ(runs, 1);

    std::promise<void> second;
    {
        // This object is destroyed while its thread still waits for second, which is set only
        // after the block; a destructor that joined would never return.
        Thread left;
        ASSERT_TRUE(left.Start([&] {
            second.get_future().wait();
            done.set_value();
        }));
    }
    second.set_value();
    done.get_future().wait();
}

namespace {

// Depth times 4 KB: far more than an ordinary stack holds.
[[gnu::noinline]] int Nest(int depth, int throwAt) {
    volatile char frame[4096];
    std::memset(const_cast<char*>(frame), depth & 0x7F, sizeof frame);
    if (depth == throwAt) throw std::runtime_error("deep");
    const int below = depth > 0 ? Nest(depth - 1, throwAt) : 0;
    // Adding after the call keeps every frame in use until the deeper ones return. Each depth from
    // 5000 down to 0 gives 1, which makes 5001.
    return below + (frame[depth % 4096] == (depth & 0x7F));
}

}  // namespace

TEST(Threads, LargeStackCarriesDeepCallsAndExceptions) {
    thread_local int onThisThread;
    onThisThread = 0;
    for (int round = 0; round < 2; ++round) {
        int result = 0;
        RunOnLargeStack([&] {
            ++onThisThread;
            result = Nest(5'000, -1);
        });
        EXPECT_EQ(result, 5'001);
        try {
            RunOnLargeStack([&] {
                // Another one within, and an exception that is caught there while a second one is under way.
                EXPECT_THROW(RunOnLargeStack([] { Nest(5'000, 1); }), std::runtime_error);
                Nest(5'000, 2);
            });
            ADD_FAILURE() << "the exception was lost";
        } catch (const std::runtime_error& error) {
            EXPECT_STREQ(error.what(), "deep");
        }
    }
    // Both rounds have counted in this thread's own variable, so the work ran on the same thread
    // and only the stack was another.
    EXPECT_EQ(onThisThread, 2);
    EXPECT_EQ(std::uncaught_exceptions(), 0);
}
