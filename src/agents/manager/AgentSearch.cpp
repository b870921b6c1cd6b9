#include "agents/manager/AgentManager.h"

// Agents without images do not see one another.
void AgentManager::FindVisible(const AgentHandle&, const Classifier&, std::vector<AgentHandle>&) {}

AgentHandle AgentManager::FindUnderPoint(Vector2 point, const AgentHandle& excluded, uint32_t mask, uint32_t value,
                                         bool includeClickThrough) {
    const bool looksThrough = excluded.IsPointerAgent() && !includeClickThrough;
    AgentHandle found;
    int32_t highestPlane = -1;
    ForEachAgent([&](const Agent& agent) {
        if (agent.TestAttributes(mask) != value || (looksThrough && agent.TestAttributes(Agent::ClickThrough))) return;
        const int32_t plane = agent.GetPlane(0);
        if (plane <= highestPlane || agent.GetSelfHandle() == excluded || !agent.HitTest(point, false)) return;
        found = agent.GetSelfHandle();
        highestPlane = plane;
    });
    return found;
}
