#include "app/App.h"
#include "common/pray/PrayManager.h"
#include "network/NetworkImplementation.h"
#include "network/WarpDirectories.h"
#include "platform/Files.h"
#include "platform/LateWrites.h"
#include "platform/SecretStore.h"
#include "world/World.h"

// The user as the server knows him, and what belongs to him on this machine.

void NetworkImplementation::SetUser(const std::string& nickname, std::string password) {
    // Every world that ends leaves no user: there is nothing to save then.
    if (!nickname.empty()) {
        if (password.empty()) password = GetSavedPassword(nickname);
        SavePassword(nickname, password);
    }
    ZandorLogin& login = manager.login;
    if (nickname == login.user && password == login.password) return;
    // Nor may a login of the last user end under the new name, or what has come for him go to the next one.
    const CZandorClient::State state = manager.client.GetState();
    if (state != CZandorClient::State::Offline && state != CZandorClient::State::ConnectFailed) manager.Disconnect();
    if (nickname != login.user) userId.clear();
    login.user = nickname;
    login.password = password;
    UseDirectoriesOfUser();
    GetPrayManager().Refresh();
}

void NetworkImplementation::LearnUserId() {
    if (manager.client.IsLoggedIn()) userId = FormatUserId(manager.client.GetUserId());
}

std::string NetworkImplementation::GetSavedPassword(const std::string& nickname) const {
    return platform::UnprotectForUser(savedPasswords.GetString("Password " + nickname)).value_or("");
}

// Or forgets it, unless the world wants passwords to be saved.
void NetworkImplementation::SavePassword(const std::string& nickname, const std::string& password) {
    const std::string key = "Password " + nickname;
    const bool isWanted = theWorld && theWorld->gameVariables.GetInteger("engine_rezazuzaz_save_passwords") == 1;
    // A saved one that cannot be read stays: its key may come back.
    if (isWanted && password.empty()) return;
    const auto sealed = isWanted ? platform::ProtectForUser(password) : std::nullopt;
    if (sealed)
        savedPasswords.Set(key, *sealed);
    else
        savedPasswords.Remove(key);
    const std::string& file = savedPasswords.GetFileName();
    if (sealed && !platform::GetFileInfo(file)) platform::CreatePrivateFile(file);
    savedPasswords.Save();
}

void NetworkImplementation::UseDirectoriesOfUser() {
    SetWarpDirectories(GetWarpOutDirectory(), GetWarpInDirectory());
    App::SetUpPrayDirectories();
}

// In earlier programs, what has no name yet had left its world when the program was killed.
static void NameUnsentCreatures(const std::string& outbox) {
    const std::string_view ending = ".tmp";
    const auto files = platform::ListDirectory(outbox, "*.warp" + std::string(ending));
    if (!files) return;
    for (const platform::DirectoryEntry& file : *files)
        platform::RenameNew(outbox + file.name, outbox + file.name.substr(0, file.name.size() - ending.size()));
}

void NetworkImplementation::SetWarpDirectories(const std::string& out, const std::string& in) {
    manager.warpOutDirectory = out;
    NameUnsentCreatures(out);
    platform::DeleteUnfinishedFiles(out);
    // What has arrived already is for the last user.
    manager.PumpIncoming();
    manager.warpInDirectory = in;
    platform::DeleteUnfinishedFiles(in);
    // Before the game can take away what came last.
    manager.GetInbox(in);
}
