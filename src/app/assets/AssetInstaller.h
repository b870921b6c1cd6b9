#pragma once

#include <cstdint>
#include <string>

// Puts a file that came in a package into its directory, unless one of that name is there. Without install it only
// looks whether the file is in either place. The copy in the given package is preferred. False when the file is
// missing.
bool InstallDependencyFile(std::string name, int32_t directoryKind, bool install, const std::string& parentFile);
