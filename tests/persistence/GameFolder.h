/*
 * Gives a test a temporary game of its own and undoes it afterwards: the constructor enters the
 * folder and loads its settings, Set records what it changes, and the destructor takes that back.
 */
#pragma once

#include <filesystem>
#include <utility>
#include <vector>

#include "common/ConfigFile.h"
#include "persistence/DirectoryManager.h"
#include "tests/Support.h"

// An installed game in a folder that is the current directory, with settings of its own.
class GameFolder {
  public:
    GameFolder() : before(std::filesystem::current_path()) {
        std::filesystem::current_path(folder.Path());
        MachineConfig().Load(folder / "machine.cfg");
        UserConfig().Load(folder / "user.cfg");
        Set(MachineConfig(), "Game Name", "Testgame");
        Set(MachineConfig(), "Main Directory", ".");
        Set(UserConfig(), "SplitDirectory", "0");
    }
    ~GameFolder() {
        // The configurations outlive this object, so its keys must go. They are removed, not
        // restored; a key that was set twice is simply removed twice.
        for (const auto& [config, key] : set) config->Remove(key);
        DirectoryManager::SetCurrentWorldName(nullptr);
        // Leaves the folder before the member that owns it is destroyed.
        std::filesystem::current_path(before);
    }

    void Set(ConfigFile& config, const std::string& key, const std::string& value) {
        config.Set(key, value);
        set.emplace_back(&config, key);
    }
    std::string Write(const std::string& name, const std::string& bytes = "x") const {
        return folder.Write(name, bytes);
    }
    std::string operator/(const std::string& name) const { return folder / name; }

  private:
    TestFolder folder;
    std::filesystem::path before;
    std::vector<std::pair<ConfigFile*, std::string>> set;
};
