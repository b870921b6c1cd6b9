#pragma once

#include <cstdint>
#include <string>
#include <vector>

class AgentHandle;
class CreatureHistories;
class QuillarksArchive;
class ZELKDescription;

// A part of the program that adds words to the language and stores something with the world. There is one: the network.
class ModuleInterface {
  public:
    // Stored in world files: it never changes.
    virtual std::string GetName() const = 0;
    virtual int32_t GetVersion() const = 0;

    // At start, when the engine's own words are there.
    virtual void Init(ZELKDescription& description) = 0;
    virtual void Shutdown() = 0;
    virtual void Update(uint32_t tickCount) = 0;
    virtual void WorldLoaded() = 0;
    virtual void WorldDestroyed() = 0;
    virtual void AgentTwinned(const AgentHandle& original, const AgentHandle& copy) = 0;

    // Does it store anything with the world?
    virtual bool HasState() const = 0;
    virtual bool Write(QuillarksArchive& archive) const = 0;
    virtual bool Read(QuillarksArchive& archive) = 0;

  protected:
    ~ModuleInterface() = default;
};

// What the engine asks of the network beyond that.
class NetworkInterface : public ModuleInterface {
  public:
    virtual void SetWarpDirectories(const std::string& out, const std::string& in) = 0;
    // As text; empty until the user has been online under the present nickname.
    virtual std::string GetUserId() const = 0;
    virtual std::string GetNickname() const = 0;
    // One step of telling the server about the creatures of this world.
    virtual void UploadHistory(CreatureHistories& histories) = 0;
    // Names the user in the creature's life events that have none. False when nobody knows who that is.
    virtual bool StampHistoryUser(CreatureHistories& histories, const std::string& moniker) = 0;

  protected:
    ~NetworkInterface() = default;
};

// All modules, in the order in which they are asked.
inline std::vector<ModuleInterface*> theModules;
// Null when there is none.
inline NetworkInterface* theNetwork = nullptr;
