/*
 * Keeps the lists of registered agents and answers searches in them. Enter files an agent by id,
 * in the list of all agents and under its kind, each time with the same serial; because serials
 * only grow, the lists stay sorted and can be searched by halving. A kill takes the agent from its
 * kind and id at once, but only empties its place among all agents, since a walk may be under way.
 * FlushRemovals closes those gaps later. The searches go through the kinds, whose order decides
 * the order of the results.
 */
#include <algorithm>

#include "agents/manager/AgentManager.h"
#include "agents/manager/AgentSpatialIndex.h"
#include "creature/Creature.h"
#include "creature/genome/GenomeSlots.h"
#include "script/machine/ZELKMachine.h"
#include "world/World.h"

// --- Coming ---

uint32_t AgentManager::TakeUniqueId() {
    // After four thousand million agents the numbers begin again: some of the first ones may still be there.
    do {
        // The first and the last number stand for no agent.
        lastUniqueId = lastUniqueId < 0xFFFFFFFE ? lastUniqueId + 1 : 1;
    } while (registrations.contains(lastUniqueId));
    // The number starts at 1, so a new manager gives out 2 first. After 0xFFFFFFFE comes 1, and
    // numbers still in use are passed over.
    return lastUniqueId;
}

void AgentManager::RegisterAgent(const AgentHandle& agent) {
    // Enter files the agent under its id, so the id has to be there first.
    agent.AsAgent().uniqueId = TakeUniqueId();
    Enter(agent);
    if (agent.IsCreature()) creatures.push_back(agent);
}

void AgentManager::RegisterCreature(const AgentHandle& creature) {
    creature.AsCreature<Agent>();
    Enter(creature);
    creatures.push_back(creature);
}

void AgentManager::Enter(const AgentHandle& handle) {
    Agent& agent = handle.AsAgent();
    const Entry entry = {handle, nextSerial++};
    // The registration remembers this classifier, and the agent is later taken from the list of
    // this kind without being asked again.
    const Classifier kind(agent.GetFamily(), agent.GetGenus(), agent.GetSpecies());
    // Comes before the other lists, so a duplicate id throws while they are still unchanged.
    if (!registrations.try_emplace(agent.uniqueId, entry, kind).second)
        throw BasicException("Two agents with the unique id " + std::to_string(agent.uniqueId));
    agents.push_back(entry);
    kinds[kind].push_back(entry);
    theAgentSpatialIndex.AddAgent(agent);
    // Its pictures learn whose they are. No archive tells them.
    agent.RefreshDrawingLayer();
    // An agent may already have a threat when it comes, as one from an archive can.
    if (agent.threat != 0) UpdateThreatSet(agent.uniqueId, true);
}

// --- Going ---

void AgentManager::KillAgent(const AgentHandle& handle) {
    // Held, for the kill may clear the caller's own handle.
    const AgentHandle held = handle;
    Agent* const agent = held.Get();
    // Scripts that run while it goes may want to kill it once more.
    if (!agent || std::ranges::find(dying, agent) != dying.end()) return;
    // Marks the agent as dying until this call ends, even by an exception. Kills inside kills end
    // in reverse order, so the last one in the list is the right one to take out.
    const struct Dying {
        Dying(std::vector<const Agent*>& list, const Agent* agent) : list(list) { list.push_back(agent); }
        ~Dying() { list.pop_back(); }
        std::vector<const Agent*>& list;
    } isDying(dying, agent);

    // Happens before MakeGarbage, so scripts that run during the kill no longer find the agent by
    // id or by kind.
    RemoveFromLists(*agent);
    if (theWorld && theWorld->GetSelectedCreature() == held) theWorld->SetSelectedCreature({});
    agent->MakeGarbage();
}

void AgentManager::RemoveFromLists(Agent& agent) {
    // Comes before the test of the registration, so a creature leaves this list even if it is not
    // registered.
    if (agent.kindFlags & CreatureKind) {
        const auto creature = std::ranges::find(creatures, agent.GetSelfHandle());
        if (creature != creatures.end()) creatures.erase(creature);
    }
    const auto found = registrations.find(agent.uniqueId);
    // The id alone is not enough: an agent that was not registered could carry the number of
    // another, whose entries must stay.
    if (found == registrations.end() || found->second.entry.agent.Get() != &agent) return;
    // Taken out of the map before the erase, since the serial and the kind are needed afterwards.
    const Registration registration = std::move(found->second);
    registrations.erase(found);
    TakeFromKind(registration);
    // The place stays, because walks go by index. Its serial stays as well, so the list remains
    // sorted and FlushRemovals can find the gap.
    std::ranges::lower_bound(agents, registration.entry.serial, {}, &Entry::serial)->agent.Clear();
    removals.push_back(registration.entry.serial);
    theAgentSpatialIndex.RemoveAgent(agent);
    if (agent.threat != 0) UpdateThreatSet(agent.uniqueId, false);
    creatureMakers.erase(agent.uniqueId);
}

void AgentManager::TakeFromKind(const Registration& registration) {
    // The kind must be listed, which holds for every registration that Enter has made.
    const auto found = kinds.find(registration.kind);
    EntryList& list = found->second;
    list.erase(std::ranges::lower_bound(list, registration.entry.serial, {}, &Entry::serial));
    // GetNextByClassifier and GetPreviousByClassifier take the front or back of a neighbouring
    // list without asking whether it has one.
    if (list.empty()) kinds.erase(found);
}

void AgentManager::KillAllAgents() {
    // The pointer is spared in this round, so it is still there while the others go.
    ForEachAgent([this](Agent& agent) {
        if (!(agent.kindFlags & PointerAgentKind)) KillAgent(agent.GetSelfHandle());
    });
    // The pointer, and what the last acts of the others have made. There is an end to that too.
    for (int32_t pass = 0; pass < 100 && !registrations.empty(); ++pass)
        ForEachAgent([this](Agent& agent) { KillAgent(agent.GetSelfHandle()); });
    FlushRemovals();
}

// Looks at none of those who stay: there may be thousands, and somebody goes in nearly every tick.
void AgentManager::FlushRemovals() {
    // Closing gaps during a walk would move agents to other indices, and some would be visited
    // twice or not at all. The removals are kept for a later flush.
    if (removals.empty() || walkCount > 0) return;
    // Kills come in any order. Sorted like the agents, they can be matched in a single pass from
    // the first gap on.
    std::ranges::sort(removals);
    auto removal = removals.begin();
    auto place = std::ranges::lower_bound(agents, *removal, {}, &Entry::serial);
    // With serials 3, 5, 8, 9 and removals 5 and 8, place starts at 5. Both are skipped, 9 moves
    // into the second place, and the last two places are erased.
    for (auto entry = place; entry != agents.end(); ++entry) {
        if (removal != removals.end() && entry->serial == *removal)
            ++removal;
        else
            *place++ = std::move(*entry);
    }
    agents.erase(place, agents.end());
    removals.clear();
}

// --- Searches ---

// The agents of every kind that the query fits, kind by kind in their order.
template <typename Visit>
void AgentManager::ForEachKind(const Classifier& query, Visit visit) const {
    // The fields before the first open one stand for a range.
    const int32_t genus = query.Family() != 0 ? query.Genus() : 0;
    // The query 2 0 5 gives the range 2 0 0: the loop runs through all of family 2 and stops at
    // the next family, and the full query then picks species 5.
    const Classifier range(query.Family(), genus, genus != 0 ? query.Species() : 0);
    for (auto kind = kinds.lower_bound(range); kind != kinds.end() && range.Matches(kind->first); ++kind)
        if (query.Matches(kind->first)) visit(kind->second);
}

bool AgentManager::HasOpenFieldBeforeGivenOne(const Classifier& query) {
    // True for 2 0 5 and 0 3 0, false for 2 3 0 and 0 0 0. It decides between the two orders that
    // the searches know.
    return (query.Family() == 0 && (query.Genus() != 0 || query.Species() != 0)) ||
           (query.Genus() == 0 && query.Species() != 0);
}

void AgentManager::FindByClassifier(const Classifier& query, std::vector<AgentHandle>& found) {
    if (!HasOpenFieldBeforeGivenOne(query)) {
        ForEachKind(query, [&](const EntryList& list) {
            for (const Entry& entry : list)
                if (entry.agent.IsValid()) found.push_back(entry.agent);
        });
        return;
    }
    // Pointers into the lists are enough, as nothing is registered or killed before they are used.
    std::vector<const Entry*> entries;
    ForEachKind(query, [&](const EntryList& list) {
        for (const Entry& entry : list)
            if (entry.agent.IsValid()) entries.push_back(&entry);
    });
    // The greatest serial is the newest agent. The kinds were visited in their own order, so the
    // serials arrive mixed.
    std::ranges::sort(entries, std::greater(), &Entry::serial);
    for (const Entry* const entry : entries) found.push_back(entry->agent);
}

int32_t AgentManager::CountByClassifier(const Classifier& query) const {
    size_t count = 0;
    // The sizes can be trusted without looking at the agents, since a kill takes its entry out of
    // these lists at once.
    ForEachKind(query, [&](const EntryList& list) { count += list.size(); });
    return int32_t(count);
}

AgentHandle AgentManager::GetByClassifier(const Classifier& query, size_t place) {
    if (HasOpenFieldBeforeGivenOne(query)) {
        std::vector<AgentHandle> found;
        FindByClassifier(query, found);
        return place < found.size() ? found[place] : AgentHandle();
    }
    AgentHandle chosen;
    size_t passed = 0;
    ForEachKind(query, [&](const EntryList& list) {
        // With lists of 3 and 4 agents, place 5 is beyond the first list; then passed is 3, and
        // index 2 of the second list is chosen. The first comparison keeps the unsigned difference
        // from wrapping.
        if (place >= passed && place - passed < list.size()) chosen = list[place - passed].agent;
        passed += list.size();
    });
    return chosen;
}

const AgentManager::Registration* AgentManager::FindRegistration(const AgentHandle& handle,
                                                                 const Classifier& query) const {
    const Agent* const agent = handle.Get();
    const auto found = agent ? registrations.find(agent->uniqueId) : registrations.end();
    // The agent itself is compared too, in case its id belongs to another. The query is then held
    // against the kind it is listed under.
    if (found == registrations.end() || found->second.entry.agent.Get() != agent) return nullptr;
    return query.Matches(found->second.kind) ? &found->second : nullptr;
}

AgentHandle AgentManager::GetNextByClassifier(const Classifier& query, const AgentHandle& from) {
    const Registration* const place = FindRegistration(from, query);
    if (!place) return GetByClassifier(query, 0);
    const Entry* next = nullptr;
    if (HasOpenFieldBeforeGivenOne(query)) {
        ForEachKind(query, [&](const EntryList& list) {
            const auto end = std::ranges::lower_bound(list, place->entry.serial, {}, &Entry::serial);
            // Here the order is newest first, so the next agent is the one with the greatest
            // serial below its own. From serial 10, the lists 4, 9 and 7, 12 offer 9 and 7, and 9
            // wins.
            if (end != list.begin() && (!next || next->serial < end[-1].serial)) next = &end[-1];
        });
    } else {
        const auto kind = kinds.find(place->kind);
        const auto behind = std::ranges::upper_bound(kind->second, place->entry.serial, {}, &Entry::serial);
        // Without an open field in front, all fitting kinds stand side by side in the map. A look
        // at the one neighbour is therefore enough.
        const auto nextKind = std::next(kind);
        if (behind != kind->second.end())
            next = &*behind;
        else if (nextKind != kinds.end() && query.Matches(nextKind->first))
            next = &nextKind->second.front();
    }
    // After the last agent the round begins again; an agent that is alone gets itself.
    return next ? next->agent : GetByClassifier(query, 0);
}

AgentHandle AgentManager::GetPreviousByClassifier(const Classifier& query, const AgentHandle& from) {
    const Registration* const place = FindRegistration(from, query);
    if (!place) return GetByClassifier(query, 0);
    const Entry* previous = nullptr;
    if (HasOpenFieldBeforeGivenOne(query)) {
        ForEachKind(query, [&](const EntryList& list) {
            const auto begin = std::ranges::upper_bound(list, place->entry.serial, {}, &Entry::serial);
            // The mirror of the search for the next one: the smallest serial above its own. From
            // 10, the lists 4, 9 and 7, 12 offer only 12.
            if (begin != list.end() && (!previous || begin->serial < previous->serial)) previous = &*begin;
        });
    } else {
        const auto kind = kinds.find(place->kind);
        const auto here = std::ranges::lower_bound(kind->second, place->entry.serial, {}, &Entry::serial);
        if (here != kind->second.begin())
            previous = &here[-1];
        else if (kind != kinds.begin() && query.Matches(std::prev(kind)->first))
            previous = &std::prev(kind)->second.back();
    }
    // Before the first comes the last. The count is at least 1, because the agent itself fits the
    // query, so the subtraction does not wrap.
    return previous ? previous->agent : GetByClassifier(query, size_t(CountByClassifier(query)) - 1);
}

AgentHandle AgentManager::FindByUniqueId(uint32_t uniqueId) const {
    const auto found = registrations.find(uniqueId);
    return found == registrations.end() ? AgentHandle() : found->second.entry.agent;
}

AgentHandle AgentManager::FindCreatureByMoniker(const std::string& moniker) {
    if (moniker.empty()) return {};
    for (const AgentHandle& creature : creatures) {
        const Agent* const agent = creature.Get();
        // Only the first slot decides whose moniker it is; FindAgentByMoniker looks at all of
        // them.
        if (agent && agent->genomeSlots && agent->genomeSlots->GetCount() > 0 && agent->genomeSlots->Get(0) == moniker)
            return creature;
    }
    return {};
}

static bool WaitsForCreature(const std::unique_ptr<ZELKMachine>& machine) {
    // A script that blocks with a skeletal creature as its targ is taken to be waiting for that
    // creature.
    return machine->IsBlocking() && machine->targ.IsSkeletalCreature();
}

void AgentManager::NoteCreatureMaker(const Agent& agent) {
    // The end of the wait does not take the id out again, only the agent's removal does.
    // FindGrowingCreature therefore asks each machine once more.
    if (std::ranges::any_of(agent.machineStack, WaitsForCreature)) creatureMakers.insert(agent.uniqueId);
}

AgentHandle AgentManager::FindGrowingCreature(const std::string& moniker) {
    if (moniker.empty()) return {};
    for (const uint32_t uniqueId : creatureMakers) {
        // One whose last script has begun to make a creature is in the world no more.
        const Agent* const maker = FindByUniqueId(uniqueId).Get();
        if (!maker) continue;
        for (const auto& machine : maker->machineStack)
            if (WaitsForCreature(machine) && machine->targ.AsCreature().GetMoniker() == moniker) return machine->targ;
    }
    return {};
}

AgentHandle AgentManager::FindAgentByMoniker(const std::string& moniker) {
    if (moniker.empty()) return {};
    // Goes from the back, so the newest agent is found if several hold the moniker. Emptied places
    // are passed over.
    for (auto entry = agents.rbegin(); entry != agents.rend(); ++entry) {
        const Agent* const agent = entry->agent.Get();
        if (!agent || !agent->genomeSlots) continue;
        const std::vector<std::string>& monikers = agent->genomeSlots->GetAll();
        if (std::ranges::find(monikers, moniker) != monikers.end()) return entry->agent;
    }
    return {};
}
