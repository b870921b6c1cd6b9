#pragma once

#include <string>

// Where creatures arrive over the network. Made for whoever uses it.
std::string GetWarpInDirectory();
// That of any user.
bool IsWarpInDirectory(const std::string& path);
// Where they wait to leave.
std::string GetWarpOutDirectory();
