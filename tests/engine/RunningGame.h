#pragma once

#include <sys/types.h>

#include <chrono>
#include <cstddef>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "platform/ExchangeChannel.h"
#include "tests/Support.h"

// The real program, in a copy of the least game or another one, and with surroundings of its own, so that any number
// run side by side.
class RunningGame {
  public:
    static constexpr const char* leastGame = "games/least";

    explicit RunningGame(const std::string& madeGame = leastGame);
    // Ends the program, however it goes.
    ~RunningGame();
    RunningGame(const RunningGame&) = delete;
    RunningGame& operator=(const RunningGame&) = delete;

    // Files of the game.
    std::string GetDirectory() const { return folder / "game"; }
    void Write(const std::string& name, const std::string& text) const { folder.Write("game/" + name, text); }
    std::string Read(const std::string& name) const { return folder.Read("game/" + name); }
    // As if the player may not write to the folder of the game. Gives that in which his files lie from now on.
    std::string Split() const;

    // Waits until tools can talk to the program. Fails the test when it ends before that. The new process prepares
    // itself before it becomes the program.
    void Start(const std::vector<std::string>& arguments = {}, bool (*prepare)() = nullptr);
    // What the script writes. Fails the test when the script has an error, and ends it when it has repeated itself for
    // twenty minutes: what it waits for never comes.
    std::string Run(const std::string& script) const;
    void SendSignal(int number) const;
    // The exit code; -1 when a signal has ended it. Fails the test when the program does not end.
    int WaitForEnd();

    // All that the program has written so far.
    std::string GetOutput() const { return folder.Read("output.txt"); }
    // Of the processor, in seconds.
    double GetTimeUsed() const;
    // From now on the program gets only so many bytes more.
    void LimitMemory(size_t bytes) const;

  private:
    bool HasEnded();

    TestFolder folder;
    std::vector<std::pair<std::string, std::string>> environmentBefore;
    mutable std::set<std::string> said;
    mutable std::chrono::steady_clock::time_point lastNews;
    pid_t process = 0;  // 0: none
    int exitCode = 0;   // of the last one
};
