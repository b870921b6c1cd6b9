#pragma once

#include <cstdint>
#include <string>

#include "persistence/DirectoryManager.h"

// Where the files of a category go that packages and scripts know by number; NoDirectory for any other number.
DirectoryKind GetDependencyDirectory(int32_t category);

// Looks for all files that the agent of a package needs, and with install puts those that are missing in their places.
// A list with a mistake installs nothing. The result, where count is the number of files and n that of the one at
// fault:
//
//     0                     all are there
//     n                     it is missing, and so are perhaps those behind it
//     2 * count + n         its category is none
//     -1, -2                the chunk tells no type of agent, or no count
//     -(n + 2)              it has no name
//     -2 * count - (n + 2)  it has no category
int32_t ScanAgentDependencies(const std::string& agentName, bool install);
