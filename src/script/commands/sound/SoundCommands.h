#pragma once

#include <string>

// For a name with its extension: a run error unless the Sounds directory itself has such a file.
void CheckSoundFile(const std::string& name);
