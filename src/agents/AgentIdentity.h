#pragma once

#include <cstdint>

#include "persistence/Classifier.h"
#include "persistence/PersistentObject.h"

// The kinds that an agent belongs to, one bit each.
enum AgentKind : uint32_t {
    AnyAgentKind = 1,
    SimpleAgentKind = 2,
    PointerAgentKind = 4,
    CompoundAgentKind = 8,  // not set for a skeletal creature, although its class is a compound agent
    VehicleKind = 16,
    CreatureKind = 32,
    SkeletalCreatureKind = 64,
};

// The part of an agent that handles and values work on: whether it still lives in the world, what it is, and who holds
// it. Agent is the only class of the engine that derives from it.
class AgentIdentity : public PersistentObject {
  public:
    AgentIdentity() = default;
    AgentIdentity(const AgentIdentity&) = delete;
    AgentIdentity& operator=(const AgentIdentity&) = delete;

    bool IsAgent() const final { return true; }

    // A plain counter: agents are held and released on the main thread alone. The last one to let go destroys the
    // agent.
    void Hold() { ++referenceCount; }
    void LetGo() {
        if (--referenceCount == 0) Destroy();
    }
    // A script that runs in the middle of another one's command may release the very agent whose variable that command
    // is about to write. The machines see to it that such agents stay until the command is over.
    static void KeepReleased(bool on);

    int32_t referenceCount = 0;
    uint32_t kindFlags = AnyAgentKind;  // 0 after a failed construction and for garbage
    Classifier classifier;              // family, genus and species; the event is 0
    uint32_t uniqueId = 0;              // given by the agent manager
    bool garbage = false;               // it has left the world, for good; every handle to it reads as null

  private:
    void Destroy();
};
