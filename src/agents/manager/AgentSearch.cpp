#include "agents/manager/AgentManager.h"

// Agents without images neither see one another nor lie under a point.

void AgentManager::FindVisible(const AgentHandle&, const Classifier&, std::vector<AgentHandle>&) {}

AgentHandle AgentManager::FindUnderPoint(Vector2, const AgentHandle&, uint32_t, uint32_t, bool) {
    return {};
}
