/*
 * Works out at startup where each kind of file is read and written, and answers from the resulting
 * table afterwards. ReadFromConfigurationFiles first decides whether the user's files go to a
 * folder of their own, then fills the table kind by kind, the main directory first because
 * defaults for the others are built on it. The getters index that table, so they give empty texts
 * until it is filled. Paths inside a world are put together on demand from the worlds directory,
 * the name of the world and the last folder name of a kind.
 */
#include "persistence/DirectoryManager.h"

#include <strings.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <optional>
#include <vector>

#include "common/ConfigFile.h"
#include "common/ErrorReport.h"
#include "common/FileNames.h"
#include "persistence/MissingFolders.h"
#include "platform/Files.h"
#include "platform/KnownFiles.h"
#include "platform/SystemInfo.h"

namespace {

struct KindNames {
    const char* key;     // in machine.cfg
    const char* folder;  // where the key is missing, and below the user's documents
};

// Indexed by DirectoryKind, so the rows must keep the order of that enum. The main directory has
// an empty folder name: as a default below the user's root it is that root itself.
constexpr std::array<KindNames, DirectoryKindCount> kindNames = {{
    {"Main Directory", ""},
    {"Sounds Directory", "Sounds"},
    {"Images Directory", "Images"},
    {"Genetics Directory", "Genetics"},
    {"Body Data Directory", "Body Data"},
    {"Overlay Data Directory", "Overlay Data"},
    {"Backgrounds Directory", "Backgrounds"},
    {"Catalogue Directory", "Catalogue"},
    {"Bootstrap Directory", "Bootstrap"},
    {"Worlds Directory", "My Worlds"},
    {"Exported Vivizadav Directory", "My Vivizadav"},
    {"Resource Files Directory", "My Agents"},
    {"Journal Directory", "Journal"},
    {"Creature Database Directory", "Creature Galleries"},
    {"Users Directory", "Users"},
    {"Shaders Directory", "Shaders"},
}};
// Exported creatures have a second name in some games.
constexpr KindNames otherExportNames = {"Exported Quillarks Directory", "My Quillarks"};

constexpr char source[] = "DirectoryManager::ReadFromConfigurationFiles";

// Both paths are equal unless ReadKind finds that new files of the kind belong elsewhere.
struct Entry {
    std::string read;
    std::string write;
};

// One list per kind, entry 0 being the main directory and entry n the one configured as "Auxiliary
// n". ReadKind appends in that order.
std::array<std::vector<Entry>, DirectoryKindCount> directories;
// The entry that GetMainDirectory prefers. It is not checked against the lists here, as they
// differ in length: GetMainEntry does that for each call.
int32_t mainAuxiliary = 0;
std::string settingsDirectory;
std::function<std::string()> currentWorldName;

bool IsSeparator(char letter) {
    return letter == '/' || letter == '\\';
}

std::string WithSeparator(std::string path) {
    if (path.empty() || !IsSeparator(path.back())) path += '/';
    return path;
}

// Finds out by opening a file for writing rather than by looking at permissions. The name is
// relative, so the answer is about the current directory. The handle is a temporary that is
// destroyed at the end of the condition, before the file is deleted.
bool MayWriteToGame() {
    constexpr char probe[] = "split_install_test.tmp";
    if (!platform::FileHandle().Open(probe, platform::Access::ReadWrite, true)) return false;
    platform::DeleteFile(probe);
    return true;
}

// A folder for what the user makes.
struct UserDataRoot {
    // Must be declared before path: members are initialized in the order of declaration, and path
    // is built from this one.
    std::string ofAllGames;
    std::string path;
    const char* place;

    UserDataRoot(const std::string& parent, const char* place)
        : ofAllGames(WithSeparator(parent) + "Quillarks/"),
          path(WithSeparator(ofAllGames + MachineConfig().GetString("Game Name"))),
          place(place) {}
    // Any folder counts here, even "Startup", unlike in the check of the installed worlds in
    // DecideUserDataRoot.
    bool HasWorlds() const { return DirectoryManager::HasSubdirectory(path + "My Worlds", true); }
    // The outer folder has to come first, as the other lies in it.
    bool Make() const { return platform::MakeDirectory(ofAllGames) && platform::MakeDirectory(path); }
};

// The best one first. Not every user has documents; who gets a folder for them later finds his worlds all the same.
std::vector<UserDataRoot> FindUserDataRoots() {
    std::vector<UserDataRoot> roots;
    if (const auto documents = platform::GetDocumentsDirectory())
        roots.emplace_back(*documents, "existing worlds found under Documents");
    // Worlds under the documents settle it, and the data folder is not even looked up.
    if (!roots.empty() && roots.front().HasWorlds()) return roots;
    if (const auto data = platform::GetPrivateDirectory(platform::Private::Data)) {
        roots.emplace_back(*data, "existing worlds found in the user's data folder");
        // Puts the root that has worlds in front, where DecideUserDataRoot looks for them. Without
        // documents the list has one element, and swapping it with itself changes nothing.
        if (roots.back().HasWorlds()) std::swap(roots.front(), roots.back());
    }
    return roots;
}

// Where the user's files go in a split installation; empty when it is not split.
std::string DecideUserDataRoot() {
    // Three rules, the first that applies wins: the user's own setting, then worlds that already
    // exist in a user folder, then whether the game's folder can be written.
    const std::vector<UserDataRoot> roots = FindUserDataRoots();
    bool split;
    const char* reason;
    std::string installedWorlds = MachineConfig().GetString("Worlds Directory");
    if (installedWorlds.empty())
        installedWorlds = WithSeparator(MachineConfig().GetString("Main Directory")) + "My Worlds";
    if (UserConfig().HasKey("SplitDirectory")) {
        int32_t wanted = 0;
        UserConfig().GetInteger("SplitDirectory", wanted);
        // Any number but 0 asks for a split.
        split = wanted != 0;
        reason = split ? "SplitDirectory=1 in user.cfg" : "SplitDirectory=0 in user.cfg";
    } else if (!roots.empty() && roots.front().HasWorlds() &&
               !DirectoryManager::HasSubdirectory(installedWorlds, false)) {
        // Reached when the user folder has worlds and the installed one has none besides
        // "Startup". Otherwise a player's existing worlds would drop out of sight if the game's
        // folder happened to be writable.
        split = true;
        reason = roots.front().place;
    } else {
        split = !MayWriteToGame();
        reason = split ? "install directory is not writable" : "install directory is writable";
    }

    // Make fails for a root whose folders cannot be made, so the search moves on to the next: a
    // failure under the documents leads to the data folder.
    if (const auto root = std::ranges::find_if(roots, &UserDataRoot::Make); split && root != roots.end()) {
        std::printf("Split install: ON (%s) - user data under %s\n", reason, root->path.c_str());
        return root->path;
    }
    // Also reached when a split was wanted but no root could be used. The empty result then makes
    // the rest of the program work as if unsplit.
    std::printf("Split install: OFF (%s)\n", split ? "could not locate Documents folder" : reason);
    return {};
}

// What the user makes, and nothing else: it lives in one place.
bool IsUserKind(int32_t kind) {
    return kind == WorldsDirectory || kind == ExportedQuillarksDirectory || kind == JournalDirectory ||
           kind == CreatureDatabaseDirectory || kind == UsersDirectory;
}

std::string GetConfiguredPath(int32_t kind, int32_t entry) {
    // Entry 2 of the sounds is looked up as "Auxiliary 2 Sounds Directory", entry 0 as plain
    // "Sounds Directory".
    const std::string prefix = entry == 0 ? "" : "Auxiliary " + std::to_string(entry) + " ";
    std::string path = MachineConfig().GetString(prefix + kindNames[kind].key);
    if (path.empty() && kind == ExportedQuillarksDirectory)
        path = MachineConfig().GetString(prefix + otherExportNames.key);
    return path;
}

// The parent must end with a separator, as the folder name is simply appended. The second export
// name is taken when its folder exists and the first one does not. Failure to make the folder is
// not reported: ReadKind tests the path that it reads from.
std::string MakeDefaultFolder(int32_t kind, const std::string& parent) {
    std::string path = parent + kindNames[kind].folder;
    if (kind == ExportedQuillarksDirectory && !platform::Exists(path) &&
        platform::Exists(parent + otherExportNames.folder))
        path = parent + otherExportNames.folder;
    platform::MakeDirectory(path);
    return WithSeparator(path);
}

// A bare folder name is a folder of the current directory: every path but the main one has two separators.
std::string WithParent(const std::string& path) {
    // "Sounds/" becomes "./Sounds/", while "/Sounds/" and "games/Sounds/" stay.
    // GetWorldDirectoryVersion cuts the last folder name out from between two separators and would
    // give up on "Sounds/".
    const size_t first = path.find_first_of("/\\");
    return first > 0 && path.find_first_of("/\\", first + 1) == std::string::npos ? "./" + path : path;
}

// Files of these kinds get names that scripts and packages choose.
bool TakesAnyName(int32_t kind) {
    return kind != MainDirectory && kind != BootstrapDirectory && kind != WorldsDirectory &&
           kind != CreatureDatabaseDirectory && kind != UsersDirectory;
}

// False after an error was shown.
bool ReadKind(int32_t kind, const std::string& userDataRoot) {
    // Appends entries until one is missing, and expects the list of the kind to be empty at the
    // start. For every kind but the main one, the main directory must have been read before, since
    // defaults are made below its entry 0.
    const bool isSplit = !userDataRoot.empty();
    std::vector<Entry>& entries = directories[kind];
    for (int32_t n = 0;; ++n) {
        std::string path;
        if (isSplit && IsUserKind(kind)) {
            // In a split installation a user kind has the one folder below the user's root, and
            // machine.cfg is not asked about it.
            if (n > 0) return true;
            path = MakeDefaultFolder(kind, userDataRoot);
        } else {
            path = GetConfiguredPath(kind, n);
            const bool isConfigured = !path.empty();
            // The first number without a setting ends the list: with "Auxiliary 1" and "Auxiliary
            // 3" but no 2, the third is never seen.
            if (path.empty() && n > 0) return true;
            if (path.empty() && kind == MainDirectory) {
                ShowFormattedError("NLE0001: '%s' setting not found.", source, kindNames[kind].key);
                return false;
            }
            if (path.empty()) path = MakeDefaultFolder(kind, directories[MainDirectory][0].read);
            // Nobody can make a folder that is missing in a write-protected game: then the user's serves for all.
            if (isSplit && !isConfigured && !platform::Exists(path)) path = MakeDefaultFolder(kind, userDataRoot);
        }
        path = WithSeparator(path);
        if (!platform::Exists(path)) {
            // A missing auxiliary folder ends the list quietly, and higher numbers are not tried.
            // A missing entry 0 is an error that stops the start.
            if (n > 0) return true;
            ShowFormattedError(
                "NLE0002: The following directory doesn't exist:\n%s\nMake sure the configuration file entry is "
                "correct!",
                source, path);
            return false;
        }
        if (kind != MainDirectory) path = WithParent(path);
        // Installed kinds are still read from the game, but written below the user's root. The
        // bootstrap is left out and keeps one path for both.
        const bool writesElsewhere = isSplit && !IsUserKind(kind) && kind != BootstrapDirectory;
        // Unless a case below applies, files are written where they are read. Without a split, a
        // folder for which IsFolderOfGame holds is not written to if names are freely chosen:
        // entry 0 then writes to the default folder below the main directory, and auxiliary
        // entries share the write path of entry 0.
        std::string own = path;
        if (writesElsewhere)
            own = MakeDefaultFolder(kind, userDataRoot);
        else if (TakesAnyName(kind) && IsFolderOfGame(path))
            own = n > 0 ? entries[0].write : MakeDefaultFolder(kind, directories[MainDirectory][0].read);
        entries.push_back({std::move(path), std::move(own)});
    }
}

int32_t GetMainEntry(int32_t kind) {
    // With "Main Auxiliary" 2, a kind that has entries 0 and 1 falls back to 0.
    return mainAuxiliary < DirectoryManager::GetDirectoryCount(kind) ? mainAuxiliary : 0;
}

}  // namespace

bool LeadsOut(std::string_view name) {
    // A leading separator makes the name absolute. After that the parts are compared whole:
    // "a/../b" leads out, "..a/b" does not. Even "a/.." counts, although it would end inside the
    // directory.
    if (!name.empty() && IsSeparator(name[0])) return true;
    while (!name.empty()) {
        const std::string_view part = name.substr(0, name.find_first_of("/\\"));
        if (part == "..") return true;
        // Drops the part and its separator. The last part has none, so the length is capped: for
        // "a/b" first 2 letters go, then 1.
        name.remove_prefix(std::min(part.size() + 1, name.size()));
    }
    return false;
}

bool DirectoryManager::ReadFromConfigurationFiles() {
    mainAuxiliary = 0;
    MachineConfig().GetInteger("Main Auxiliary", mainAuxiliary);
    if (mainAuxiliary < 0) mainAuxiliary = 0;
    const std::string userDataRoot = DecideUserDataRoot();
    // Settings move to the user's root when the installation is split and the game's folder cannot
    // be written. A split chosen for another reason leaves them with the game.
    settingsDirectory = userDataRoot.empty() || MayWriteToGame() ? "" : userDataRoot;
    // What the user has changed in earlier runs.
    if (const std::string file = settingsDirectory + "user.cfg";
        !settingsDirectory.empty() && !UserConfig().Load(file)) {
        ShowFormattedError("NLE0015: Parsing error reading in configuration file, %s", source, file);
        return false;
    }

    // Lets a second call start afresh, as ReadKind appends.
    for (auto& entries : directories) entries.clear();
    // Only one game has users.
    const bool hasUsers = MachineConfig().GetString("Game Name") == "Tidewharf";
    // Ascending order matters: MainDirectory is 0, and both ReadKind and the case below use its
    // entry 0.
    for (int32_t kind = 0; kind < DirectoryKindCount; ++kind) {
        if (kind == UsersDirectory && !hasUsers) {
            // The kind still needs an entry, so it borrows that of the main directory.
            directories[kind] = {directories[MainDirectory][0]};
        } else if (!ReadKind(kind, userDataRoot)) {
            return false;
        }
    }
    // Some games name their own folder for worlds, and have all others in there.
    std::vector<std::string> worlds, others;
    for (int32_t kind = 0; kind < DirectoryKindCount; ++kind)
        for (const Entry& entry : directories[kind]) (kind == WorldsDirectory ? worlds : others).push_back(entry.read);
    platform::SetForeignDirectories(worlds, others);
    FindFoldersBesideWorlds();
    return true;
}

// A kind or entry out of range, NoDirectory included, gives an empty text and a line on stderr.
std::string DirectoryManager::GetDirectory(int32_t kind, int32_t entry, bool writable) {
    if (kind < 0 || kind >= DirectoryKindCount) {
        std::fprintf(stderr, "Tried to read directory %d when we only have %d\n", kind, int(DirectoryKindCount));
        return {};
    }
    const std::vector<Entry>& entries = directories[kind];
    if (entry < 0 || size_t(entry) >= entries.size()) {
        std::fprintf(stderr, "Tried to read auxiliary %d when we only have %zu for directory %d\n", entry,
                     entries.size(), kind);
        return {};
    }
    return writable ? entries[entry].write : entries[entry].read;
}

std::string DirectoryManager::GetMainDirectory(int32_t kind, bool writable) {
    return GetDirectory(kind, GetMainEntry(kind), writable);
}

int32_t DirectoryManager::GetDirectoryCount(int32_t kind) {
    return kind < 0 || kind >= DirectoryKindCount ? 0 : int32_t(directories[kind].size());
}

// Compares the two paths of the same entry, so equal ones mean that there is no separate place.
std::string DirectoryManager::GetUserDirectory(int32_t kind) {
    const std::string directory = GetMainDirectory(kind, true);
    return directory == GetMainDirectory(kind) ? std::string() : directory;
}

const std::string& DirectoryManager::GetSettingsDirectory() {
    return settingsDirectory;
}

// The path is useful even when the result is false: for a missing folder it tells where that
// folder would be. It stays empty when the world name is refused.
bool DirectoryManager::GetWorldDirectory(const std::string& folder, std::string& path, bool create,
                                         const std::string& worldName) {
    path.clear();
    // An empty name stands for the current world. Before SetCurrentWorldName has been called it
    // stays empty.
    const std::string world = worldName.empty() && currentWorldName ? currentWorldName() : worldName;
    // Scripts name worlds too: none may lead out of the worlds directory, or be that directory.
    if (!world.empty() && (!IsPlainName(world) || IsFolderBesideWorlds(world))) return false;
    path = GetMainDirectory(WorldsDirectory);
    if (!world.empty()) path += world + "/";
    path += folder + "/";
    // Without a world the path leads straight below the worlds directory, and nothing may be
    // created there.
    if (world.empty()) return false;
    // Something else may be in the way: a world from a stranger may hold links, which count as missing.
    return platform::Exists(path) || (create && platform::DeleteFile(path) && platform::MakeDirectory(path));
}

bool DirectoryManager::GetWorldDirectoryVersion(int32_t kind, std::string& path, bool create,
                                                const std::string& worldName) {
    path.clear();
    // Where a game names its own folder for journals, that of the world is not meant: scripts choose their names.
    path = GetMainDirectory(kind, kind == JournalDirectory);
    // For "./Sounds/" the separators are at 8 and 1, which gives the 6 letters from 2 on:
    // "Sounds". In the world "Meadow" the folder is then "Meadow/Sounds/" below the worlds
    // directory.
    const size_t last = path.find_last_of("/\\");
    // At 0 there is no folder name before the separator, and last - 1 below would wrap around to a
    // search of the whole text.
    if (last == std::string::npos || last == 0) return false;
    const size_t previous = path.find_last_of("/\\", last - 1);
    if (previous == std::string::npos) return false;
    // The folder name is a copy, so it survives the clearing of path in the call.
    return GetWorldDirectory(path.substr(previous + 1, last - previous - 1), path, create, worldName);
}

// A directory that cannot be listed counts as having none. "Startup" is compared without regard to
// case.
bool DirectoryManager::HasSubdirectory(const std::string& directory, bool anyName) {
    for (const auto& entry : platform::ListDirectory(directory, "*").value_or(std::vector<platform::DirectoryEntry>()))
        if (entry.isDirectory && (anyName || strcasecmp(entry.name.c_str(), "Startup") != 0)) return true;
    return false;
}

void DirectoryManager::SetCurrentWorldName(std::function<std::string()> name) {
    currentWorldName = std::move(name);
}
