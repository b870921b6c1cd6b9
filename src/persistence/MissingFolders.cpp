/*
 * Tells by path comparison which directories belong to the game, and derives old journal places
 * from DirectoryManager. Nearly all of it asks anew on each call. The exception is
 * foldersBesideWorlds: IsFolderBesideWorlds only searches what FindFoldersBesideWorlds last
 * collected, so it finds nothing before that has run.
 */
#include "persistence/MissingFolders.h"

#include <strings.h>

#include <algorithm>
#include <vector>

#include "persistence/DirectoryManager.h"
#include "platform/Files.h"

// One way alone would also accept a subdirectory.
static bool AreSame(const std::string& directory, const std::string& other) {
    return platform::IsInside(directory, other) && platform::IsInside(other, directory);
}

bool IsFolderOfGame(const std::string& directory) {
    if (AreSame(directory, ".")) return true;
    for (int32_t entry = 0; entry < DirectoryManager::GetDirectoryCount(MainDirectory); ++entry)
        if (AreSame(directory, DirectoryManager::GetDirectory(MainDirectory, entry, false))) return true;
    return false;
}

bool IsAmongSettings(const std::string& file) {
    // Without a separator, npos + 1 wraps to 0 and "." stands in; "data/a.txt" gives 5, thus
    // "data/".
    const size_t nameStart = file.find_last_of("/\\") + 1;
    const std::string directory = nameStart > 0 ? file.substr(0, nameStart) : ".";
    std::string world;
    return IsFolderOfGame(directory) ||
           (DirectoryManager::GetWorldDirectory("", world, false) && AreSame(directory, world));
}

std::string GetOldJournalDirectory(bool ofWorld, const std::string& worldName) {
    if (DirectoryManager::GetUserDirectory(JournalDirectory).empty()) return {};
    std::string directory = DirectoryManager::GetMainDirectory(JournalDirectory);
    if (!ofWorld) return directory;
    // The folder of a world has the name that ends the path.
    directory.pop_back();
    // Were the closing separator still there, the search would stop at it and the name be empty:
    // "games/Foo" gives "Foo".
    const std::string folder = directory.substr(directory.find_last_of("/\\") + 1);
    std::string path;
    return DirectoryManager::GetWorldDirectory(folder, path, false, worldName) ? path : std::string();
}

static std::vector<std::string> foldersBesideWorlds;

void FindFoldersBesideWorlds() {
    foldersBesideWorlds.clear();
    const std::string worlds = platform::AbsolutePath(DirectoryManager::GetMainDirectory(WorldsDirectory));
    for (int32_t kind = 0; kind < DirectoryKindCount; ++kind)
        for (int32_t entry = 0; entry < DirectoryManager::GetDirectoryCount(kind); ++entry)
            for (const bool writable : {false, true}) {
                const std::string path = platform::AbsolutePath(DirectoryManager::GetDirectory(kind, entry, writable));
                // Strictly longer, as the worlds directory itself has no name to add. With worlds
                // "/g/", "/g/Sounds/x/" adds "Sounds".
                if (path.size() > worlds.size() && path.starts_with(worlds))
                    foldersBesideWorlds.push_back(
                        path.substr(worlds.size(), path.find('/', worlds.size()) - worlds.size()));
            }
}

bool IsFolderBesideWorlds(const std::string& name) {
    // Letter case is ignored, and duplicates in the list change nothing.
    return std::ranges::any_of(
        foldersBesideWorlds, [&](const std::string& folder) { return strcasecmp(folder.c_str(), name.c_str()) == 0; });
}
