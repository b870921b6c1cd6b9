#pragma once

#include <string>

// The settings files themselves are read by App::LoadConfiguration.

// The first line that cannot be read, with its place. Empty when there is none.
std::string FindMalformedSetting();
