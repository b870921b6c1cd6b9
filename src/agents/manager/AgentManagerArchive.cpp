/*
 * Writes the manager's section of a world file and reads it back: agents with their ids, category
 * links, creatures, the last id given out and the queued broadcasts. Both directions must keep to
 * the same order and the same version tests, since the fields follow one another without names.
 * Reading enters the agents first, because the list of creatures is checked against them.
 * FinishReading comes last, when the whole world is there, and kills what does not belong in it.
 */
#include <algorithm>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "common/Dialect.h"
#include "display/engine/DisplayEngine.h"
#include "display/entity/EntityImage.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "platform/KnownFiles.h"
#include "world/World.h"
#include "world/WorldHooks.h"

// Archives from before Since::AllProperties hold just this many links and no count in front of
// them.
static constexpr int32_t oldLinkCount = 20;
// Stands in the file for an emptied place. TakeUniqueId never gives this number to an agent.
static constexpr uint32_t noAgent = 0xFFFFFFFF;

// Whether the archive holds the agents as we do, or the newest one first.
bool AgentManager::IsOldestFirst(const QuillarksArchive& archive) {
    const int32_t version = archive.GetVersion();
    return version >= Since::OldestFirst || (version < Since::NoMossbrookOrder && theDialect == Dialect::Mossbrook);
}

void AgentManager::Write(QuillarksArchive& archive) const {
    // Counts the emptied places too. Each of them writes noAgent below, so the count agrees with
    // what follows.
    archive.WriteCount(agents.size());
    if (theWorld && !theWorld->IsStartup()) GetDisplayEngine().StartProgress(int32_t(agents.size()));
    const auto write = [&](const Entry& entry) {
        const Agent* const agent = entry.agent.Get();
        archive.Write(agent ? agent->uniqueId : noAgent);
        if (agent) archive.Write(entry.agent);
        GetWorldHooks().advanceProgress(1);
    };
    // Only the order in the file differs; ReadAgents asks the same question and turns the list
    // round again.
    if (IsOldestFirst(archive))
        std::for_each(agents.begin(), agents.end(), write);
    else
        std::for_each(agents.rbegin(), agents.rend(), write);

    const bool hasAllLinks = archive.GetVersion() >= Since::AllProperties;
    if (hasAllLinks) archive.Write(PropertyCount);
    archive.WriteBytes(categoryLinks.data(), size_t(hasAllLinks ? PropertyCount : oldLinkCount) * sizeof(int32_t));
    archive.Write(creatures);
    archive.Write(lastUniqueId);
    archive.WriteCount(queuedBroadcasts.size());
    for (const Broadcast& broadcast : queuedBroadcasts) {
        archive.Write(broadcast.event);
        archive.Write(broadcast.from);
        archive.Write(broadcast.first);
        archive.Write(broadcast.second);
    }
}

bool AgentManager::Read(QuillarksArchive& archive) {
    // The version is tested first, so nothing is read from an archive that is too old.
    if (archive.GetVersion() < Since::Oldest || !ReadAgents(archive)) return false;
    const int32_t linkCount =
        archive.GetVersion() >= Since::AllProperties ? std::min(archive.Get<int32_t>(), PropertyCount) : oldLinkCount;
    // Properties for which the archive has no link end up with -1, not with a link from before.
    categoryLinks.fill(-1);
    for (int32_t property = 0; property < linkCount; ++property) archive.Read(categoryLinks[size_t(property)]);
    if (!ReadCreatures(archive)) return false;
    // Enter does not touch this number. With it restored, new ids go on from where the written
    // world had stopped.
    archive.Read(lastUniqueId);
    ReadBroadcasts(archive);
    return true;
}

bool AgentManager::ReadAgents(QuillarksArchive& archive) {
    // Each agent looks for its picture, and most share a few.
    const platform::KnownFiles knownFiles;
    const auto count = archive.Get<int32_t>();
    std::vector<AgentHandle> stored;
    for (int32_t i = 0; i < count; ++i) {
        const auto uniqueId = archive.Get<uint32_t>();
        if (uniqueId == noAgent) continue;
        const auto handle = archive.Get<AgentHandle>();
        if (!handle.IsValid()) continue;
        // The id stands in front of the agent in this section and has to be set before Enter,
        // which files the agent under it.
        handle.AsAgent().uniqueId = uniqueId;
        stored.push_back(handle);
    }
    // Enter hands out rising serials, so the oldest agent has to come first whatever the order in
    // the file.
    if (!IsOldestFirst(archive)) std::ranges::reverse(stored);
    for (const AgentHandle& handle : stored) {
        // Damage may have given two agents one number, or one agent two places.
        if (handle.AsAgent().uniqueId == 0 || FindByUniqueId(handle.AsAgent().uniqueId).IsValid()) return false;
        // RegisterAgent would give the agent a new id, and would list creatures that ReadCreatures
        // adds later.
        Enter(handle);
        // Whoever was made later is in front again, not whoever was found later.
        handle.AsAgent().ChangeImages(Agent::EveryPart, Agent::Reach::ImagesAndFronts,
                                      [](EntityImage& each) { each.SetPlane(each.GetPlane()); });
        NoteCreatureMaker(handle.AsAgent());
    }
    // Scripts may have made copies of it since.
    const auto oldest = std::ranges::find_if(stored, &AgentHandle::IsPointerAgent);
    // The list runs from the oldest on, so the first hit is the oldest. Without a hit the pointer
    // stays as it was.
    if (oldest != stored.end()) pointer = *oldest;
    // A negative count skips the loop and is reported as damage here.
    return count >= 0;
}

bool AgentManager::ReadCreatures(QuillarksArchive& archive) {
    const auto count = archive.Get<int32_t>();
    for (int32_t i = 0; i < count; ++i) {
        const auto creature = archive.Get<AgentHandle>();
        if (!creature.IsValid()) continue;
        // A creature must be the very agent that is registered under its id, and may be listed
        // only once. Anything else counts as damage.
        const bool isRegistered = creature.IsCreature() && FindByUniqueId(creature.AsAgent().uniqueId) == creature;
        if (!isRegistered || std::ranges::find(creatures, creature) != creatures.end()) return false;
        creatures.push_back(creature);
    }
    return count >= 0;
}

void AgentManager::ReadBroadcasts(QuillarksArchive& archive) {
    ForgetQueuedBroadcasts();
    for (uint32_t left = archive.ReadCount(); left > 0; --left) {
        Broadcast broadcast;
        archive.Read(broadcast.event);
        // Older archives name an agent as the sender, where newer ones hold a value of any type.
        if (archive.GetVersion() >= Since::AnySender)
            archive.Read(broadcast.from);
        else
            broadcast.from.SetAgent(archive.Get<AgentHandle>());
        archive.Read(broadcast.first);
        archive.Read(broadcast.second);
        queuedBroadcasts.push_back(std::move(broadcast));
    }
}

std::vector<AgentHandle> AgentManager::GetAgentsRead(const QuillarksArchive& archive) {
    std::vector<AgentHandle> read;
    for (PersistentObject* const object : archive.GetAgentsRead()) {
        AgentHandle agent(static_cast<AgentIdentity*>(object));
        if (agent.IsValid()) read.push_back(std::move(agent));
    }
    return read;
}

void AgentManager::FinishReading(const QuillarksArchive& archive) {
    // Whom others know but the list does not would be a ghost. Only creatures that still grow are not listed yet.
    for (const AgentHandle& agent : GetAgentsRead(archive))
        if (!agent.IsCreature() && !(FindByUniqueId(agent.AsAgent().uniqueId) == agent)) KillAgent(agent);
    // Killing during the walk is possible because places are only emptied. Halted agents go
    // instead of finishing, and the flush has to wait until the walk is over.
    ForEachAgent([this](Agent& agent) {
        if (agent.halted)
            KillAgent(agent.GetSelfHandle());
        else
            agent.FinishReading();
    });
    FlushRemovals();
}
