/*
 * Ties the network module to the life of the program and of a world. Init loads the settings
 * before it sets up the directories of the user. A world brings its user along: Read restores the
 * agent registers and then switches the user through SetUser, while WorldLoaded tells the agents
 * how things stand. WorldDestroyed undoes this and leaves no user behind.
 */
#include "network/NetworkImplementation.h"

#include "persistence/DirectoryManager.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "platform/Files.h"
#include "script/language/LanguageAssembly.h"

NetworkImplementation& GetNetworkModule() {
    static auto& module = *new NetworkImplementation;
    return module;
}

void NetworkImplementation::Init(ZELKDescription& description) {
    RegisterNetworkWords(description);
    savedPasswords.Load(DirectoryManager::GetSettingsDirectory() + "password.cfg");
    // In an installed game, players may have another server than its author.
    const std::string serverFile = DirectoryManager::GetSettingsDirectory() + "server.cfg";
    serverSettings.Load(platform::GetFileInfo(serverFile) ? serverFile : "server.cfg");
    UseDirectoriesOfUser();
}

void NetworkImplementation::Shutdown() {
    manager.Disconnect();
    // No tick follows that would store the rest.
    manager.timeForFiles = std::chrono::seconds(2);
    manager.PumpIncoming();
}

// AnnounceConnection also sets wasOnline, so the next Update does not announce the same state
// again.
void NetworkImplementation::WorldLoaded() {
    AnnounceConnection();
    TellAllWanted();
}

void NetworkImplementation::WorldDestroyed() {
    manager.Disconnect();
    // They are for the agents of this world.
    manager.DropScriptMessages();
    historyUpload.Forget();
    // The names come from the register itself, so the watches must end before it is cleared.
    for (const auto& [user, agents] : wanted.GetAll()) presence.Unwatch(user);
    wanted.Clear();
    // Their agents go with the world.
    hearing.Clear();
    SetUser({}, {});
}

void NetworkImplementation::AgentTwinned(const AgentHandle& original, const AgentHandle& copy) {
    wanted.AddCopy(original, copy);
    hearing.AddCopy(original, copy);
}

// Read takes the values back in this order. A further one belongs at the end, behind a version
// test of its own.
bool NetworkImplementation::Write(QuillarksArchive& archive) const {
    wanted.Write(archive);
    hearing.Write(archive);
    archive.Write(GetNickname());
    archive.Write(userId);
    return true;
}

bool NetworkImplementation::Read(QuillarksArchive& archive) {
    wanted.Read(archive);
    hearing.Read(archive);
    // The empty password makes SetUser look up the saved one.
    if (archive.GetVersion() >= Since::Nicknames) SetUser(archive.Get<std::string>(), {});
    // Another nickname has just made it empty.
    if (archive.GetVersion() >= Since::UserIds) archive.Read(userId);
    return true;
}

void NetworkImplementation::UploadHistory(CreatureHistories& histories) {
    historyUpload.Step(histories, userId);
}

bool NetworkImplementation::StampHistoryUser(CreatureHistories& histories, const std::string& moniker) {
    // Without an id, as before the first login of a nickname, the history stays as it is.
    if (userId.empty()) return false;
    StampUser(histories.GetHistory(moniker), userId);
    return true;
}
