/*
 * Creates the one manager on first use, with no category links, and keeps the set of threatening
 * agents.
 */
#include "agents/manager/AgentManager.h"

AgentManager& GetAgentManager() {
    static AgentManager manager;
    return manager;
}

AgentManager::AgentManager() {
    categoryLinks.fill(-1);
}

void AgentManager::UpdateThreatSet(uint32_t uniqueId, bool isThreat) {
    if (isThreat)
        threats.insert(uniqueId);
    else
        threats.erase(uniqueId);
}
