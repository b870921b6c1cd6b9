#pragma once

#include <string>
#include <utility>
#include <vector>

struct ProgramEnd {
    int exitCode = -1;  // -1: ended by a signal
    int signal = 0;
    std::string output;  // standard output and error, also of programs that it has started
};

// Runs a program that the build has made, and waits until it and all that it has started have ended.
ProgramEnd RunProgram(const std::string& name, const std::vector<std::string>& arguments, const std::string& directory,
                      const std::vector<std::pair<std::string, std::string>>& environment = {});
