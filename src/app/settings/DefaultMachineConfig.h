#pragma once

#include <string>

// Writes a first machine.cfg when the current directory holds a game that the engine knows, and says so on standard
// output. Otherwise nothing happens.
void GenerateDefaultMachineConfiguration(const std::string& fileName);
