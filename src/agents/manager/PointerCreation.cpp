#include "agents/manager/AgentManager.h"

// The hand is a picture, and agents have none yet.
AgentHandle AgentManager::CreatePointer() {
    return {};
}
