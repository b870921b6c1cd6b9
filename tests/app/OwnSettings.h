/*
 * Gives a test a game folder, a registry folder and unread settings, and puts the process back
 * afterwards. The current directory, XDG_CONFIG_HOME, both config objects, the game name and the
 * dialect belong to the whole process, so two such objects must not overlap. Restart forgets what
 * is in memory but leaves files and registry in place.
 */
#pragma once

#include <cstdlib>
#include <filesystem>
#include <new>

#include "app/App.h"
#include "common/ConfigFile.h"
#include "common/Dialect.h"
#include "tests/Support.h"

// An empty folder that is the current directory, with a registry of its own, and a program that has read no settings
// yet.
class OwnSettings {
  public:
    OwnSettings() : before(std::filesystem::current_path()), registryBefore(getenv("XDG_CONFIG_HOME")) {
        std::filesystem::create_directories(folder / "game");
        std::filesystem::current_path(folder / "game");
        setenv("XDG_CONFIG_HOME", (folder / "settings").c_str(), 1);
        std::filesystem::create_directories(folder / "settings");
        ForgetAll();
    }
    ~OwnSettings() {
        // Members are destroyed after this body, so the process has left the folder before
        // `folder` goes.
        ForgetAll();
        setenv("XDG_CONFIG_HOME", registryBefore.c_str(), 1);
        std::filesystem::current_path(before);
    }
    OwnSettings(const OwnSettings&) = delete;
    OwnSettings& operator=(const OwnSettings&) = delete;

    // As if the program ended here, and started anew under this name.
    static void Restart(const std::string& gameName = "") {
        ForgetAll();
        // Must follow ForgetAll, which clears the name.
        GetApp().myGameName = gameName;
    }

    // The name is appended as text, so Path("") ends in a slash.
    std::string Path(const std::string& name) const { return folder / "game/" + name; }
    void Write(const std::string& name, const std::string& text = "") const { folder.Write("game/" + name, text); }
    std::string Read(const std::string& name) const { return folder.Read("game/" + name); }
    void MakeFolders(std::initializer_list<const char*> names) const {
        for (const char* const name : names) std::filesystem::create_directories(Path(name));
    }

  private:
    static void ForgetAll() {
        for (ConfigFile* const config : {&MachineConfig(), &UserConfig()}) {
            // Rebuilt at the same address, so references to these objects stay usable.
            config->~ConfigFile();
            new (config) ConfigFile;
        }
        GetApp().myGameName.clear();
        theDialect = Dialect::Standard;
    }

    TestFolder folder;
    std::filesystem::path before;
    std::string registryBefore;
};
