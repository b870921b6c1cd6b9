#pragma once

#include <string>

// For logs, error reports and scripts that ask.
std::string DescribeOperatingSystem();
// How the game is drawn, and which modules are loaded.
std::string DescribeDisplay();
// Name and version of each, separated by commas; empty without any.
std::string ListModules();
