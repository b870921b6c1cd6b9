/*
 * Installs script files from the bootstrap directories while the game runs. BOOT can first empty
 * the world and then installs whole numbered folders, chosen by the bits of a number. JECT looks
 * for a single file by name and installs the parts of it that its flags select, passing on what
 * the installation writes.
 */
#include <algorithm>
#include <sstream>

#include "agents/manager/AgentManager.h"
#include "common/FileNames.h"
#include "persistence/FilePath.h"
#include "platform/Files.h"
#include "script/commands/Handlers.h"
#include "script/scriptorium/ZlkInstaller.h"
#include "world/map/Map.h"
#include "world/World.h"

// Scripts that bring in files of scripts.
namespace {

void Command_BOOT(ZELKMachine& machine) {
    const int32_t number = machine.FetchInteger();
    const int32_t folders = machine.FetchInteger();
    const bool clearsWorld = machine.FetchInteger() != 0;
    // The script may end with its agent; nothing more is asked of the machine.
    if (clearsWorld) {
        GetAgentManager().KillAllAgents();
        GetWorld().GetMap().Reset();
        GetAgentManager().CreatePointer();
    }
    const std::string directory =
        DirectoryManager::GetMainDirectory(BootstrapDirectory) + "Subboot " + std::to_string(number) + "/";
    // Folders are named after the value of their bit and go in ascending order: 5 installs "1" and
    // then "4". Zero and negative numbers install none.
    for (int32_t bit = 0; bit < 31 && folders > 0; ++bit) {
        const int32_t folder = 1 << bit;
        if (folders & folder) ZlkInstaller().InstallFolder(directory + std::to_string(folder) + "/");
    }
}

// In the folders of the bootstrap directories, but neither above nor below them. Empty when there is none.
std::string FindBootstrapFile(std::string name) {
    ToLowerInPlace(name);
    for (int32_t i = 0; i < DirectoryManager::GetDirectoryCount(BootstrapDirectory); ++i) {
        const std::string directory = DirectoryManager::GetDirectory(BootstrapDirectory, i, false);
        std::vector<std::string> folders;
        ListSubdirectories(directory, folders);
        // Sorted so that, of several folders with such a file, the same one wins whatever order
        // the system lists them in. Earlier directories go before later ones.
        std::sort(folders.begin(), folders.end());
        for (const std::string& folder : folders) {
            std::vector<std::string> files;
            ListFilesInDirectory(directory + folder + "/", files, "*");
            for (const std::string& file : files) {
                std::string lowerCase = file;
                ToLowerInPlace(lowerCase);
                // Case is ignored in the comparison, but the path has the spelling found on disk,
                // which matters where file systems tell case apart.
                if (lowerCase == name) return directory + folder + "/" + file;
            }
        }
    }
    return {};
}

void Command_JECT(ZELKMachine& machine) {
    // The flags add up: 3 takes the removal script and the event scripts, 7 all three.
    enum Flags : int32_t { Remove = 1, EventScripts = 2, Install = 4 };
    const std::string path = FindBootstrapFile(machine.FetchString());
    const int32_t flags = machine.FetchInteger();
    if (path.empty()) return;
    const ScriptSelection selection = {.eventScripts = (flags & EventScripts) != 0,
                                       .installScripts = (flags & Install) != 0,
                                       .removalScript = (flags & Remove) != 0};
    // What is installed may close the stream that this script writes to.
    std::ostringstream output;
    ZlkInstaller(machine.GetOutputStream() ? &output : nullptr).InstallFile(path, selection);
    // The stream is asked for again, since it may be gone by now.
    if (machine.GetOutputStream()) *machine.GetOutputStream() << output.str();
}

const RegisterHandlers registration = {{"BOOT", Command_BOOT}, {"JECT", Command_JECT}};

}  // namespace
