#pragma once

#include <string>

// The settings files themselves are read by App::LoadConfiguration.

// The first line that cannot be read, with its place. Empty when there is none.
std::string FindMalformedSetting();
// The file with the layered music that the game begins with.
std::string GetDefaultMusicFile();
