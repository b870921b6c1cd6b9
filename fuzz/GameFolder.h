#pragma once

#include "common/ConfigFile.h"
#include "persistence/DirectoryManager.h"

// The game in the folder "fuzz-game", without a split installation.
inline void UseFuzzGame() {
    MachineConfig().Load("fuzz-game/machine.cfg");
    MachineConfig().Set("Main Directory", "./fuzz-game");
    UserConfig().Load("fuzz-game/user.cfg");
    UserConfig().Set("SplitDirectory", "0");
    DirectoryManager::ReadFromConfigurationFiles();
}
