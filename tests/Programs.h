#pragma once

#include <sys/types.h>

#include <functional>
#include <string>
#include <utility>
#include <vector>

// As fork, but the new process ends with the test, also when that is killed from outside.
pid_t ForkFromTest();

struct ProgramEnd {
    int exitCode = -1;  // -1: ended by a signal
    int signal = 0;
    std::string output;  // standard output and error, also of programs that it has started
};

// Runs a program that the build has made, and waits until it and all that it has started have ended.
ProgramEnd RunProgram(const std::string& name, const std::vector<std::string>& arguments, const std::string& directory,
                      const std::vector<std::pair<std::string, std::string>>& environment = {});

// The exit code of the body in a process of its own, or the signal that ended it, negative.
int RunInProcess(const std::function<int()>& body);

// What a process does before it goes on, or starts a program, under a system that is set up in another way. False when
// this one does not allow it.
bool LoseFilePermissions();  // as on disks that know none: every change of them is refused, and so are second names
bool LoseStackLimit();
bool LoseProcessFiles();  // there is no /proc
