#pragma once

#include "common/ConfigFile.h"
#include "network/AgentRegisters.h"
#include "network/HistoryUpload.h"
#include "network/ModuleInterface.h"
#include "network/NetManager.h"
#include "network/Presence.h"
#include "script/values/ZELKVar.h"

// The network module: where the client and the world meet. The words of the language work on its fields.
class NetworkImplementation final : public NetworkInterface {
  public:
    std::string GetName() const override { return "rezazuzaz"; }
    int32_t GetVersion() const override { return 148; }

    void Init(ZELKDescription& description) override;
    void Shutdown() override;
    void Update(uint32_t tickCount) override;
    void WorldLoaded() override;
    void WorldDestroyed() override;
    void AgentTwinned(const AgentHandle& original, const AgentHandle& copy) override;

    bool HasState() const override { return true; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    void SetWarpDirectories(const std::string& out, const std::string& in) override;
    std::string GetUserId() const override { return userId; }
    std::string GetNickname() const override { return manager.login.user; }
    void UploadHistory(CreatureHistories& histories) override;
    bool StampHistoryUser(CreatureHistories& histories, const std::string& moniker) override;

    // An empty password stands for the saved one. Ends the connection of another user.
    void SetUser(const std::string& nickname, std::string password);

    // The server's answer to a login. Whoever tells scripts of the connection does this first: they ask for the user,
    // and one of them may have interrupted the very script that went online.
    void LearnUserId();

    // Runs the events that tell agents whether a user is online.
    void TellAgents(const std::vector<AgentHandle>& agents, const std::string& user, bool isOnline);

    NetManager manager;
    Presence presence{manager.client};
    // "Whose wanted": who is told when a user comes and goes, by his id as the script gave it.
    AgentRegister wanted;
    // Who hears the messages of a channel, by its name.
    AgentRegister hearing;
    std::string userId;  // of the present nickname, once it has been online
    ConfigFile serverSettings;

  private:
    void DeliverMessages();
    void AnnounceConnection();
    void AnnouncePresence();
    void TellAllWanted();
    static void RunEvent(const AgentHandle& agent, int32_t event, const ZELKVar& from, const ZELKVar& first,
                         const ZELKVar& second);

    std::string GetSavedPassword(const std::string& nickname) const;
    void SavePassword(const std::string& nickname, const std::string& password);
    void UseDirectoriesOfUser();

    HistoryUpload historyUpload{manager.client};
    ConfigFile savedPasswords;
    bool wasOnline = false;  // as the agents were told last
};

// The one module. It is never destroyed: its threads may outlive what ends with the program.
NetworkImplementation& GetNetworkModule();
