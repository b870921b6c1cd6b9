#include "agents/manager/AgentManager.h"

// There is no pointer without images of agents.
AgentHandle AgentManager::CreatePointer() {
    return {};
}
