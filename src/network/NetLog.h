#pragma once

#include <string>

// One line about trouble with the network in the engine's log.
void LogNetworkTrouble(const std::string& message);
