/*
 * Brings agents and creatures up to date when galleries, body files or overlays are replaced in a
 * running world. Each change is tried on one agent at a time, and a standard exception ends it for
 * that agent only.
 */
#include <algorithm>

#include "agents/manager/AgentManager.h"
#include "creature/body/BodyPartFiles.h"
#include "creature/body/SkeletalCreature.h"

namespace {

// What was replaced may be damaged: an agent that cannot show it does not keep the others from it.
template <typename T, typename Do>
void Try(T& agent, Do change) {
    try {
        change(agent);
    } catch (const std::exception&) {
    }
}

// For a change that may throw: without the guard around each agent, the first failure would end
// the walk.
template <typename Do>
void TryForEachAgent(AgentManager& manager, Do change) {
    manager.ForEachAgent([&](Agent& agent) { Try(agent, change); });
}

template <typename Do>
void TryForEachSkeleton(const AgentManager& manager, Do change) {
    // A copy, so the loop holds even if a change alters the manager's own list.
    const std::vector<AgentHandle> creatures = manager.GetCreatures();
    for (const AgentHandle& creature : creatures)
        if (creature.IsSkeletalCreature()) Try(creature.AsSkeletalCreature(), change);
}

}  // namespace

void AgentManager::GalleryReleasing(Gallery& gallery) {
    TryForEachAgent(*this, [&](Agent& agent) {
        agent.ChangeImages(Agent::EveryPart, Agent::Reach::ImagesAndFronts,
                           [&gallery](EntityImage& image) { image.ReleaseGalleryBitmaps(gallery); });
    });
}

void AgentManager::RefreshAgentGalleries(Gallery& gallery) {
    TryForEachAgent(*this, [&](Agent& agent) { agent.GalleryReloaded(gallery); });
}

// Works in three steps: note who uses the files, clear the caches, rebuild. The users are gathered
// before any cache or body changes.
void AgentManager::RebuildCreatureBodies(const std::vector<FilePath>& files) {
    std::vector<AgentHandle> users;
    TryForEachSkeleton(*this, [&](SkeletalCreature& creature) {
        const auto isUsed = [&](const FilePath& file) {
            return creature.UsesBodyFile(file.GetName(), file.GetCategory());
        };
        // A creature is noted once, even if several of its files were replaced, and so is rebuilt
        // once.
        if (std::ranges::any_of(files, isUsed)) users.push_back(creature.GetSelfHandle());
    });
    // The new ones may lie elsewhere.
    ClearBodyPartFileCaches();
    for (const AgentHandle& user : users)
        Try(user.AsSkeletalCreature(), [](SkeletalCreature& creature) { creature.RebuildBody(); });
}

void AgentManager::ReapplyCreatureOverlays(const std::string& fileName) {
    TryForEachSkeleton(*this, [&](SkeletalCreature& creature) {
        // Creatures that do not use the file keep their overlays untouched.
        if (creature.UsesOverlayFile(fileName)) creature.ReloadOverlays();
    });
}
