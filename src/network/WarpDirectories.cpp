#include "network/WarpDirectories.h"

#include "common/FileNames.h"
#include "network/ModuleInterface.h"
#include "persistence/DirectoryManager.h"
#include "platform/Files.h"

static bool IsGameDirectory(const std::string& path) {
    const std::string wanted = platform::AbsolutePath(path);
    for (int32_t kind = 0; kind < DirectoryKindCount; ++kind)
        for (int32_t entry = 0; entry < DirectoryManager::GetDirectoryCount(kind); ++entry)
            if (platform::AbsolutePath(DirectoryManager::GetDirectory(kind, entry, true)) == wanted) return true;
    return false;
}

// Most games have no directory for users: a user's folder lies beside their own. It must neither be one of them nor
// stand where a file of the game belongs: many of these are missing until somebody needs them.
static bool MayHaveFolder(const std::string& user) {
    const std::string extension = ToLower(FileExtension(user));
    return IsPlainName(user) && !user.starts_with('.') && extension != "cfg" && extension != "txt" &&
           !IsGameDirectory(DirectoryManager::GetMainDirectory(UsersDirectory, true) + user + "/");
}

// Of the user of the network, for whom it is made when missing.
static std::string GetUserDirectory(const std::string& name) {
    // The name comes from the user or from a server.
    std::string user = theNetwork ? theNetwork->GetNickname() : std::string();
    const bool isSomebody = !user.empty();
    ToLowerInPlace(user);
    // The game itself may be installed where only the system writes.
    std::string path = DirectoryManager::GetMainDirectory(UsersDirectory, true);
    if (!MayHaveFolder(user)) user = "None";
    for (const std::string& folder : {user, name}) {
        path += folder + "/";
        if (isSomebody) platform::MakeDirectory(path);
    }
    return path;
}

static constexpr char inbox[] = "Warp In";

std::string GetWarpInDirectory() {
    return GetUserDirectory(inbox);
}

bool IsWarpInDirectory(const std::string& path) {
    const std::string users = DirectoryManager::GetMainDirectory(UsersDirectory, true);
    const std::string end = std::string("/") + inbox + "/";
    if (path.size() <= users.size() + end.size() || !path.starts_with(users) || !path.ends_with(end)) return false;
    return MayHaveFolder(path.substr(users.size(), path.size() - users.size() - end.size()));
}

std::string GetWarpOutDirectory() {
    return GetUserDirectory("Warp Out");
}
