/*
 * Checks the instance lock, the quit signals and the capture of closed output streams. These calls
 * change the state of a whole process, so the tests make them in child processes and judge by what
 * comes back: an exit status, or a negative signal number if a signal ended the child. The lock
 * test also keeps one child alive through two pipes while others compete with it.
 */
#include "platform/Process.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <filesystem>

#include "tests/Programs.h"
#include "tests/Support.h"

using namespace platform;

TEST(Process, OneEngineForEachGameAndFolderUntilItEnds) {
    const TestFolder folder;
    for (const char* const name : {"worlds", "other worlds"}) std::filesystem::create_directory(folder / name);
    int ready[2], done[2];
    ASSERT_EQ(pipe(ready), 0);
    ASSERT_EQ(pipe(done), 0);
    const pid_t engine = fork();
    if (engine == 0) {
        // The child waits on done for end of file, which comes only when no write end is open; its
        // own copy would keep the read waiting for ever.
        close(done[1]);
        char byte = TakeInstanceLock("Some/Game", folder / "worlds") ? 'y' : 'n';
        if (write(ready[1], &byte, 1) == 1 && read(done[0], &byte, 1) == 0) raise(SIGKILL);
        _exit(1);
    }
    char taken = '?';
    ASSERT_EQ(read(ready[0], &taken, 1), 1);
    EXPECT_EQ(taken, 'y');
    const auto take = [&](const char* game, const char* worlds) {
        return RunInProcess([&] {
            const bool isTaken = TakeInstanceLock(game, folder / worlds);
            // Asking twice must give the same answer; otherwise -1 comes back, which matches
            // neither expected result.
            return isTaken == TakeInstanceLock(game, folder / worlds) ? isTaken : -1;
        });
    };
    EXPECT_EQ(take("Some/Game", "other worlds"), 0);
    EXPECT_EQ(take("Other Game", "Worlds"), 0);
    EXPECT_EQ(take("Other Game", "other worlds"), 1);
    EXPECT_EQ(take("Other Game", "nowhere"), 1);
    for (const int file : {ready[0], ready[1], done[0], done[1]}) close(file);
    // Closing the pipes has made the child kill itself, so no code of its own can release the
    // lock. Waiting makes sure that it is gone before the next attempt.
    waitpid(engine, nullptr, 0);
    EXPECT_EQ(take("Some/Game", "worlds"), 1) << "however the engine has ended";
}

TEST(Process, FirstSignalAsksAndSecondOneEnds) {
    for (const int first : {SIGINT, SIGTERM, SIGHUP})
        EXPECT_EQ(RunInProcess([&] {
                      InstallQuitSignals();
                      if (QuitSignalled()) return 1;
                      raise(first);
                      if (!QuitSignalled()) return 2;
                      raise(SIGHUP);  // the end of a session sends it behind the first
                      raise(SIGTERM);
                      // When SIGHUP was the first signal, one SIGTERM behind it is still forgiven,
                      // as the next case shows, so it takes this second one to end the process.
                      raise(SIGTERM);
                      return 3;
                  }),
                  -SIGTERM)
            << first;
    EXPECT_EQ(RunInProcess([] {
                  InstallQuitSignals();
                  raise(SIGHUP);
                  raise(SIGTERM);
                  return 0;
              }),
              0)
        << "who logs out closes the terminal first";
    EXPECT_EQ(RunInProcess([] {
                  signal(SIGHUP, SIG_IGN);
                  InstallQuitSignals();
                  raise(SIGHUP);
                  int ends[2];
                  if (QuitSignalled() || pipe(ends) != 0) return 1;
                  // With no reader, write must fail with EPIPE instead of ending the process by
                  // SIGPIPE.
                  close(ends[0]);
                  return write(ends[1], "x", 1) == -1 && errno == EPIPE ? 0 : 2;
              }),
              0)
        << "under nohup, and when nobody reads the output";
}

TEST(Process, ClosedStreamsGoToFiles) {
    const TestFolder folder;
    std::filesystem::create_directory(folder / "work");
    const auto print = [&](const char* place) {
        return RunInProcess([&] {
            if (chdir((folder / "work").c_str()) != 0) return 1;
            setenv("TMPDIR", folder.Path().c_str(), 1);
            for (const int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO}) close(stream);
            CaptureConsole();
            std::printf("output %s", place);
            std::fprintf(stderr, "errors %s", place);
            EndProcessNow(-1);  // nothing waits in a buffer
        });
    };
    EXPECT_EQ(print("here"), 255);
    EXPECT_EQ(folder.Read("work/stdout.txt"), "output here");
    EXPECT_EQ(folder.Read("work/stderr.txt"), "errors here");
    std::filesystem::remove(folder / "work/stdout.txt");
    // A directory of that name cannot be opened as a file, so standard output moves to TMPDIR
    // while standard error stays in the working directory.
    std::filesystem::create_directory(folder / "work/stdout.txt");
    EXPECT_EQ(print("there"), 255);
    EXPECT_EQ(folder.Read("stdout.txt"), "output there");
    EXPECT_EQ(folder.Read("work/stderr.txt"), "errors there");
}
