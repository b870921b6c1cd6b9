#include <algorithm>
#include <sstream>

#include "display/engine/DisplayEngine.h"
#include "platform/Files.h"
#include "platform/TextEncoding.h"
#include "script/scriptorium/ZlkInstaller.h"
#include "world/GameVariables.h"
#include "world/World.h"
#include "world/WorldHooks.h"

// A world is filled by the scripts of the game's bootstrap folders, each folder once. Folders that come later, with an
// update or another game, are installed when the world is loaded next.

static void SortWithoutRepeats(std::vector<std::string>& names) {
    std::ranges::sort(names);
    names.erase(std::unique(names.begin(), names.end()), names.end());
}

// As files are found: whoever copies a game, or a world into another one, may change the letter case of names.
static std::string GetKey(const std::string& name) {
    return platform::UpperCase(platform::EnsureUtf8(name));
}

static auto IsNamed(const std::string& name) {
    return [key = GetKey(name)](const std::string& other) { return GetKey(other) == key; };
}

static std::vector<std::string> ListBootstrapFolders(int32_t directory) {
    std::vector<std::string> folders;
    ListSubdirectories(DirectoryManager::GetDirectory(BootstrapDirectory, directory, false), folders);
    return folders;
}

static std::string GetFolderPath(const std::string& folder) {
    return FilePath(folder, BootstrapDirectory).GetFullPath() + "/";
}

// The user can keep what other games bring out of a world. It stays as it was when the world met them first.
bool World::IsBootstrapDirectoryOff(int32_t directory) const {
    const std::string variable = "engine_no_auxiliary_bootstrap_" + std::to_string(directory);
    const ZELKVar& initial = theZureVariables.Get(variable);
    int32_t isOff = initial.IsInteger() ? initial.GetInteger() : 1;
    const std::string path = GetDirectory() + variable;
    if (const auto stored = platform::ReadWholeFile(path)) {
        std::istringstream text(*stored);
        int32_t number;
        if (text >> number) isOff = number;
    } else {
        platform::WriteWholeFile(path, std::to_string(isOff), platform::Flush::Later);
    }
    return isOff != 0;
}

void World::InstallNewBootstrapFolders() {
    std::vector<std::string> allFolders;
    std::vector<std::string> newFolders;
    for (int32_t directory = 0; directory < DirectoryManager::GetDirectoryCount(BootstrapDirectory); ++directory) {
        std::vector<std::string> folders = ListBootstrapFolders(directory);
        // Of the same folder in several games the first one counts.
        for (std::string& folder : folders)
            if (const auto known = std::ranges::find_if(allFolders, IsNamed(folder)); known != allFolders.end())
                folder = *known;
        allFolders.insert(allFolders.end(), folders.begin(), folders.end());
        if (!IsBootstrapDirectoryOff(directory)) newFolders.insert(newFolders.end(), folders.begin(), folders.end());
    }
    std::erase_if(newFolders, [this](const std::string& folder) {
        return std::ranges::any_of(appliedBootstrapFolders, IsNamed(folder));
    });
    SortWithoutRepeats(allFolders);
    SortWithoutRepeats(newFolders);
    std::erase_if(allFolders, IsNamed(SwitcherFolder));

    if (!newFolders.empty()) InstallFolders(allFolders, newFolders);
    appliedBootstrapFolders.insert(appliedBootstrapFolders.end(), newFolders.begin(), newFolders.end());
    std::ranges::sort(appliedBootstrapFolders);

    const std::string onceOnly = GetDirectory() + OneShotScript;
    if (platform::GetFileInfo(onceOnly)) {
        ZlkInstaller().InstallFile(onceOnly);
        platform::DeleteFile(onceOnly);
    }
}

// Later folders replace scripts of earlier ones. So those behind the first new one give theirs once more, but make no
// agents a second time.
void World::InstallFolders(const std::vector<std::string>& allFolders, const std::vector<std::string>& newFolders) {
    size_t fileCount = 0;
    for (const std::string& folder : newFolders)
        if (const auto files = platform::ListDirectory(GetFolderPath(folder), "*")) fileCount += files->size();
    GetWorldHooks().startReadingProgress();
    if (!IsStartup()) GetDisplayEngine().StartProgress(int32_t(fileCount));
    for (auto folder = std::ranges::find(allFolders, newFolders.front()); folder != allFolders.end(); ++folder) {
        const bool isNew = std::ranges::binary_search(newFolders, *folder);
        ZlkInstaller().InstallFolder(GetFolderPath(*folder), {.installScripts = isNew});
    }
    GetWorldHooks().endProgress();
}
