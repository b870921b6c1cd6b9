#include "agents/manager/AgentManager.h"

// What was replaced may be damaged: an agent that cannot show it does not keep the others from it.
template <typename Do>
static void TryForEachAgent(AgentManager& manager, Do tryAgent) {
    manager.ForEachAgent([&](Agent& agent) {
        try {
            tryAgent(agent);
        } catch (const BasicException&) {
        }
    });
}

void AgentManager::GalleryReleasing(Gallery& gallery) {
    TryForEachAgent(*this, [&](Agent& agent) { agent.GalleryReleasing(gallery); });
}

void AgentManager::RefreshAgentGalleries(Gallery& gallery) {
    TryForEachAgent(*this, [&](Agent& agent) { agent.GalleryReloaded(gallery); });
}
