#include "app/assets/PendingUpdates.h"

#include <algorithm>
#include <span>
#include <sstream>
#include <string_view>

#include "app/assets/AgentDependencies.h"
#include "common/FileNames.h"
#include "common/Format.h"
#include "persistence/DirectoryManager.h"
#include "persistence/MissingFolders.h"
#include "platform/Files.h"
#include "platform/KnownFiles.h"

namespace {

constexpr char folderName[] = "Pending Asset Updates";
constexpr char manifestName[] = "pending.manifest";
constexpr char manifestHeader[] = "ozm pending asset updates 1";
constexpr char backupExtension[] = ".assetupdate.bak";

// In the names of staged and temporary files.
uint32_t nextFileNumber = 0;

// --- What may be replaced ---

bool IsInside(const std::string& path, DirectoryKind kind) {
    for (int32_t entry = 0; entry < DirectoryManager::GetDirectoryCount(kind); ++entry)
        for (const bool writable : {false, true}) {
            const std::string directory = DirectoryManager::GetDirectory(kind, entry, writable);
            if (!directory.empty() && platform::IsInside(path, directory)) return true;
        }
    return false;
}

// Only where packages may put their files: in the game's directories, or in those of a world.
bool IsAssetPath(const std::string& path) {
    if (IsAmongSettings(path)) return false;
    constexpr int32_t lastCategory = 12;
    for (int32_t category = 1; category <= lastCategory; ++category)
        if (const DirectoryKind kind = GetDependencyDirectory(category); kind != NoDirectory && IsInside(path, kind))
            return true;
    return IsInside(path, WorldsDirectory);
}

// The manifest decides which files the next start replaces. A line end in a name would shift all that follows it, and
// the system would read a name with a zero byte as another one.
bool IsUsable(const PendingAssetUpdate& update) {
    return IsPlainName(update.stagedName) &&
           update.destination.find_first_of(std::string_view("\r\n\0", 3)) == std::string::npos &&
           IsAssetPath(update.destination);
}

// --- Groups ---

// Calls visit(group) for each run of neighbours that belong together.
template <typename Visit>
void ForEachGroup(std::span<const PendingAssetUpdate> updates, Visit visit) {
    while (!updates.empty()) {
        const auto end = std::ranges::find_if(
            updates, [&](const PendingAssetUpdate& update) { return update.group != updates.front().group; });
        const auto count = size_t(end - updates.begin());
        visit(updates.first(count));
        updates = updates.subspan(count);
    }
}

// Takes out the groups that have nothing but these files. Gives the names of what was staged for them.
std::vector<std::string> TakeSuperseded(std::vector<PendingAssetUpdate>& updates,
                                        const std::vector<FileContent>& files) {
    const auto isReplaced = [&](const PendingAssetUpdate& update) {
        return std::ranges::find(files, update.destination, &FileContent::path) != files.end();
    };
    std::vector<PendingAssetUpdate> kept;
    std::vector<std::string> staged;
    ForEachGroup(updates, [&](std::span<const PendingAssetUpdate> group) {
        if (std::ranges::all_of(group, isReplaced))
            for (const PendingAssetUpdate& update : group) staged.push_back(update.stagedName);
        else
            kept.insert(kept.end(), group.begin(), group.end());
    });
    updates = std::move(kept);
    return staged;
}

void DeleteStaged(const std::string& folder, const std::vector<std::string>& names) {
    for (const std::string& name : names) platform::DeleteFile(folder + name);
}

// --- At the start ---

// Installs a group, or leaves everything as it was. The program may end at any moment: staged files and backups stay
// until the whole group is in place, and the next start begins anew with it.
class GroupInstallation {
  public:
    explicit GroupInstallation(const std::string& folder) : folder(folder) {}

    bool Run(std::span<const PendingAssetUpdate> group) {
        for (const PendingAssetUpdate& update : group) {
            if (Install(folder + update.stagedName, update.destination)) continue;
            std::for_each(installed.rbegin(), installed.rend(), Undo);
            return false;
        }
        for (const File& file : installed) platform::DeleteFile(file.backup);
        return true;
    }

  private:
    struct File {
        std::string staged;
        std::string path;
        std::string backup;
        bool isNew = false;  // there was none before
    };

    bool Install(const std::string& staged, const std::string& path) {
        File file = {staged, path, path + backupExtension};
        // One that is gone was moved into place by an earlier start.
        if (platform::Exists(staged)) {
            if (platform::Exists(file.backup)) platform::ReplaceFile(file.backup, path);
            file.isNew = !platform::Exists(path);
            if (!file.isNew && !platform::CopyFile(path, file.backup, true)) return false;
            if (!platform::CopyFile(staged, path, true)) {
                platform::DeleteFile(file.backup);
                return false;
            }
        }
        installed.push_back(std::move(file));
        return true;
    }

    static void Undo(const File& file) {
        if (file.isNew) platform::DeleteFile(file.path);
        if (!platform::Exists(file.backup)) return;
        platform::CopyFile(file.path, file.staged, false);
        platform::ReplaceFile(file.backup, file.path);
    }

    const std::string& folder;
    std::vector<File> installed;
};

// Staged files that were installed, and files of a moment that a crash has left.
void SweepFolder(const std::string& folder, const std::vector<PendingAssetUpdate>& waiting) {
    const auto files = platform::ListDirectory(folder, "*");
    if (!files) return;
    for (const platform::DirectoryEntry& file : *files) {
        const bool isWaiting = std::ranges::find(waiting, file.name, &PendingAssetUpdate::stagedName) != waiting.end();
        if (!file.isDirectory && !isWaiting && file.name != manifestName) platform::DeleteFile(folder + file.name);
    }
}

}  // namespace

std::string GetPendingUpdatesDirectory() {
    const std::string journal = DirectoryManager::GetMainDirectory(JournalDirectory);
    return journal.empty() ? journal : journal + folderName + "/";
}

std::string HashPathName(const std::string& name) {
    uint32_t hash = 0x811C9DC5;
    for (const char byte : name) hash = (hash ^ uint8_t(byte)) * 16777619;
    return FormatText("%08x", hash);
}

std::string MakePendingTempPath(const std::string& name, const std::string& extension) {
    const std::string folder = GetPendingUpdatesDirectory();
    platform::MakeDirectory(folder);
    return folder + "tmp" + HashPathName(name) + "_" + std::to_string(nextFileNumber++) + extension;
}

std::set<std::string>& GetDeferredAssetSet() {
    static std::set<std::string> paths;
    return paths;
}

void ClearDeferredAssetSet() {
    GetDeferredAssetSet().clear();
}

// --- The manifest ---

std::optional<std::vector<PendingAssetUpdate>> LoadPendingManifest() {
    std::vector<PendingAssetUpdate> updates;
    const std::string folder = GetPendingUpdatesDirectory();
    if (folder.empty() || !platform::Exists(folder + manifestName)) return updates;
    const auto text = platform::ReadWholeFile(folder + manifestName);
    if (!text) return {};

    std::istringstream input(*text);
    const auto readLine = [&](std::string& line) {
        if (!std::getline(input, line)) return false;
        if (line.ends_with('\r')) line.pop_back();
        return true;
    };
    // The first form had no header and no groups.
    std::string line;
    const bool haveGroups = readLine(line) && line == manifestHeader;
    if (!haveGroups) input = std::istringstream(*text);
    for (PendingAssetUpdate update; readLine(update.stagedName) && readLine(update.destination);) {
        if (!haveGroups)
            update.group = update.stagedName;
        else if (!readLine(update.group))
            break;
        if (IsUsable(update)) updates.push_back(update);
    }
    return updates;
}

bool SavePendingManifest(const std::vector<PendingAssetUpdate>& updates) {
    const std::string path = GetPendingUpdatesDirectory() + manifestName;
    if (updates.empty()) return platform::DeleteFile(path);
    std::string text = std::string(manifestHeader) + "\n";
    for (const PendingAssetUpdate& update : updates)
        for (const std::string* const line : {&update.stagedName, &update.destination, &update.group})
            text += *line + "\n";
    return platform::WriteWholeFile(path, text, platform::Flush::Later);
}

// --- Updates ---

bool DeferAssetUpdate(const std::vector<FileContent>& files) {
    const std::string folder = GetPendingUpdatesDirectory();
    auto updates = LoadPendingManifest();
    if (folder.empty() || !updates || !platform::MakeDirectory(folder)) return false;
    std::set<std::string> takenNames;
    for (const PendingAssetUpdate& update : *updates) takenNames.insert({update.stagedName, update.group});

    std::vector<std::string> staged;
    const auto giveUp = [&] {
        DeleteStaged(folder, staged);
        return false;
    };
    std::vector<std::string> superseded = TakeSuperseded(*updates, files);
    for (const FileContent& file : files) {
        const std::string fileName = file.path.substr(file.path.find_last_of("/\\") + 1);
        std::string name;
        do {
            name = HashPathName(file.path) + "_" + std::to_string(nextFileNumber++) + "_" + fileName;
        } while (!takenNames.insert(name).second);
        const PendingAssetUpdate update = {name, file.path, staged.empty() ? name : staged.front()};
        if (!IsUsable(update) || !platform::WriteWholeFile(folder + name, *file.bytes, platform::Flush::Later))
            return giveUp();
        staged.push_back(name);
        updates->push_back(update);
    }
    if (!SavePendingManifest(*updates)) return giveUp();
    DeleteStaged(folder, superseded);
    for (const FileContent& file : files) GetDeferredAssetSet().insert(file.path);
    return true;
}

void DropPendingUpdates(const std::vector<FileContent>& files) {
    auto updates = LoadPendingManifest();
    if (!updates || updates->empty()) return;
    const std::vector<std::string> superseded = TakeSuperseded(*updates, files);
    if (!superseded.empty() && SavePendingManifest(*updates)) DeleteStaged(GetPendingUpdatesDirectory(), superseded);
}

void ApplyPendingUpdates() {
    const std::string folder = GetPendingUpdatesDirectory();
    const auto updates = LoadPendingManifest();
    // What cannot be read now may be read next time.
    if (folder.empty() || !updates) return;
    std::vector<PendingAssetUpdate> waiting;
    // Behind an older update of the same file that has to wait: else that one would undo this one later.
    const auto isBlocked = [&](const PendingAssetUpdate& update) {
        return std::ranges::find(waiting, update.destination, &PendingAssetUpdate::destination) != waiting.end();
    };
    ForEachGroup(*updates, [&](std::span<const PendingAssetUpdate> group) {
        if (std::ranges::any_of(group, isBlocked) || !GroupInstallation(folder).Run(group))
            waiting.insert(waiting.end(), group.begin(), group.end());
    });
    SavePendingManifest(waiting);
    SweepFolder(folder, waiting);
}
