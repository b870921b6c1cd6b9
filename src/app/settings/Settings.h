#pragma once

#include <string>

// The settings files themselves are read by App::LoadConfiguration.

// The file with the layered music that the game begins with.
std::string GetDefaultMusicFile();
