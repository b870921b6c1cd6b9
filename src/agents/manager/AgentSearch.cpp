/*
 * Finds agents by place: those a viewer sees, those that touch a rectangle, presences close to an
 * agent, and the topmost agent under a pointer's hotspot. The place searches gather candidates
 * from the cells of the spatial index and leave the exact test to the caller's condition. When the
 * index gives no answer, the same condition is put to all agents instead. The working lists are
 * shared by these searches, so one must be done with them before another begins. The hotspot
 * search does not use the index and walks all agents.
 */
#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

#include "agents/kinds/PointerAgent.h"
#include "agents/manager/AgentManager.h"
#include "agents/manager/AgentSpatialIndex.h"
#include "world/map/Map.h"
#include "world/World.h"

// Working lists. Nothing that is asked in between comes back here.
static std::vector<float> offsets;
// These point into the index, so they hold only until an agent enters or leaves a cell; each
// offset fills the list anew.
static std::vector<const AgentSpatialIndex::Cell*> cells;
static std::vector<AgentSpatialIndex::Entry> entries;

// Calls visit(const Cell&) for the cells around the point, across the seam of a wrapping metaroom too; a cell may come
// twice then. False when it is no use: all agents have to be asked.
template <typename Visit>
static bool VisitCellsNear(Vector2 centre, float range, Visit visit) {
    // One sum tests three numbers: an infinity or NaN in any of them makes it infinite or NaN.
    // Huge finite values that overflow the sum are turned away too, which only costs the slower
    // search.
    if (!theWorld || !theAgentSpatialIndex.IsEnabled() || !std::isfinite(centre.x + centre.y + range)) return false;
    const Map& map = theWorld->GetMap();
    offsets.clear();
    int32_t id = -1;
    if (map.GetWrappingMetaRoomCount() > 0 && map.FindMetaRoomAtPoint(centre.x, centre.y, id) &&
        map.GetMetaRoom(id)->wraps) {
        const float left = map.GetMetaRoom(id)->bounds.left, width = map.GetMetaRoom(id)->width;
        // The same margin of one that FindCells adds to its range.
        const float reach = std::abs(range) + 1;
        if (!map.WrapRepeatOffsets(id, centre.x - reach, centre.x + reach, left, left + width, offsets)) return false;
        // What is taken along over the seam is in the cells beyond it.
        for (const float offset : {-width, width})
            if (std::ranges::find(offsets, offset) == offsets.end()) offsets.push_back(offset);
    }
    // Outside a wrapping metaroom the list is still empty here, so this gives the single pass
    // around the point itself. Inside one it makes sure that the unshifted place is searched, and
    // only once.
    if (std::ranges::find(offsets, 0.0f) == offsets.end()) offsets.push_back(0);
    for (const float offset : offsets) {
        if (!theAgentSpatialIndex.FindCells({centre.x + offset, centre.y}, range, cells)) return false;
        for (const AgentSpatialIndex::Cell* const cell : cells) visit(*cell);
    }
    // Odd agents have no place in the grid, so they are handed over whatever the point is, once
    // and not per offset.
    if (const AgentSpatialIndex::Cell* const odd = theAgentSpatialIndex.FindOddCell()) visit(*odd);
    return true;
}

// The sorted entries. The same agent may stand there several times in a row.
static void AddEachOnce(std::vector<AgentHandle>& found) {
    // Comparing with the previous entry is enough because sorting has put equal agents side by
    // side: A, A, B gives A, B. Unsorted entries would let repeats through.
    const Agent* last = nullptr;
    for (const AgentSpatialIndex::Entry& entry : entries)
        if (entry.agent != std::exchange(last, entry.agent)) found.push_back(entry.agent->GetSelfHandle());
}

// Those of a kind around the point that pass the test, in the same order as the search through all agents. False when
// only that search helps.
template <typename Test>
static bool FindNear(const Classifier& query, Vector2 centre, float range, Test passes,
                     std::vector<AgentHandle>& found) {
    entries.clear();
    // The kind is compared from the copy in the entry, so agents of other kinds are not touched at
    // all.
    const auto collect = [&query](const AgentSpatialIndex::Cell& cell) {
        std::ranges::copy_if(cell, std::back_inserter(entries),
                             [&](const auto& entry) { return entry.Matches(query); });
    };
    // Nothing has been added to the result yet, so after a refusal the caller can begin again with
    // all agents without getting any twice.
    if (!VisitCellsNear(centre, range, collect)) return false;
    const auto getPlace = [](const AgentSpatialIndex::Entry& entry) {
        // The serial settles the order within one kind. As unsigned numbers, negative ones come
        // last: -1 counts as 4294967295.
        return std::tuple(uint32_t(entry.family), uint32_t(entry.genus), uint32_t(entry.species), entry.GetSerial());
    };
    // Testing before sorting leaves fewer to sort. An agent collected twice is tested twice, and
    // repeats are dropped only at the end.
    std::erase_if(entries, [&passes](const auto& entry) { return entry.agent->garbage || !passes(*entry.agent); });
    std::ranges::sort(entries, {}, getPlace);
    AddEachOnce(found);
    return true;
}

template <typename Test>
static void FindAmongAll(const Classifier& query, Test passes, std::vector<AgentHandle>& found) {
    // The list may hold earlier results of the caller. With three in it, testing starts at the
    // fourth and those three stay, whether they would pass or not.
    const auto first = ptrdiff_t(found.size());
    GetAgentManager().FindByClassifier(query, found);
    const auto fails = [&passes](const AgentHandle& agent) { return !passes(agent.AsAgent()); };
    found.erase(std::remove_if(found.begin() + first, found.end(), fails), found.end());
}

void AgentManager::FindVisible(const AgentHandle& viewer, const Classifier& query, std::vector<AgentHandle>& found) {
    const Agent& eye = viewer.AsAgent();
    const auto isSeen = [&eye](const Agent& agent) { return eye.CanSee(agent.GetSelfHandle()); };
    // The order matters: the walk through all agents runs only if the index was passed over or
    // refused, so just one of the two adds to the list.
    if (HasOpenFieldBeforeGivenOne(query) || !FindNear(query, eye.GetCentreInWorld(), eye.GetRange(), isSeen, found))
        FindAmongAll(query, isSeen, found);
}

void AgentManager::FindTouching(const Classifier& query, const FloatRect& rectangle, std::vector<AgentHandle>& found) {
    const Vector2 centre = {(rectangle.left + rectangle.right) / 2, (rectangle.top + rectangle.bottom) / 2};
    // Half of the longer side, so that the square covers the whole rectangle; swapped edges do no
    // harm.
    const float reach =
        std::max(std::abs(rectangle.right - rectangle.left), std::abs(rectangle.bottom - rectangle.top)) / 2;
    const auto touches = [&rectangle](const Agent& agent) { return agent.OverlapsRect(rectangle); };
    // Cells go by the centre of an agent, which may lie outside the rectangle that its edge
    // touches. For 100 by 40 the reach is 50, and 306 is searched.
    if (HasOpenFieldBeforeGivenOne(query) ||
        !FindNear(query, centre, reach + AgentSpatialIndex::LongestReach, touches, found))
        FindAmongAll(query, touches, found);
}

// Unlike FindVisible this takes every kind, so there is no kind to sort by.
void AgentManager::FindAllVisible(const Agent& viewer, std::vector<AgentHandle>& found) {
    const auto isSeen = [&viewer](const Agent& agent) {
        return !agent.garbage && viewer.CanSee(agent.GetSelfHandle());
    };
    entries.clear();
    const auto collect = [](const AgentSpatialIndex::Cell& cell) {
        entries.insert(entries.end(), cell.begin(), cell.end());
    };
    if (!VisitCellsNear(viewer.GetCentreInWorld(), viewer.GetRange(), collect)) {
        ForEachAgent([&](const Agent& agent) {
            if (isSeen(agent)) found.push_back(agent.GetSelfHandle());
        });
        return;
    }
    std::erase_if(entries, [&](const AgentSpatialIndex::Entry& entry) { return !isSeen(*entry.agent); });
    // The highest serial comes first, that is the agent added last. Serials are unique, so this
    // also brings the repeats together for AddEachOnce.
    std::ranges::sort(entries, std::greater(), &AgentSpatialIndex::Entry::GetSerial);
    AddEachOnce(found);
}

// The results are only candidates, in no particular order: neither distance nor overlap is tested,
// and the fallback brings presences from the whole world. Callers have to measure for themselves.
void AgentManager::FindPresencesNear(const Agent& agent, std::vector<Agent*>& found) {
    const auto add = [&](Agent& other) {
        if (&other != &agent && !other.garbage && other.TestAttributes(Agent::Presence)) found.push_back(&other);
    };
    const auto collect = [&add](const AgentSpatialIndex::Cell& cell) {
        for (const AgentSpatialIndex::Entry& entry : cell) add(*entry.agent);
    };
    const float reach = std::max(agent.GetWidth(), agent.GetHeight()) / 2;
    if (!VisitCellsNear(agent.GetCentreInWorld(), reach + AgentSpatialIndex::LongestReach, collect)) ForEachAgent(add);
}

AgentHandle AgentManager::FindUnderHotspot(const PointerAgent& hand, uint32_t mask, uint32_t value,
                                           bool includeClickThrough) {
    const Vector2 inWorld = hand.GetHotspot();
    AgentHandle found;
    // Planes below 0 can never win against this start value.
    int32_t highestPlane = -1;
    ForEachAgent([&](const Agent& agent) {
        if (agent.TestAttributes(mask) != value || (!includeClickThrough && agent.TestAttributes(Agent::ClickThrough)))
            return;
        const int32_t plane = agent.GetPlane(0);
        // Done before the hit test, so only an agent that could win is tested. With planes 100,
        // 300 and 200 all under the hotspot, 100 is taken, then 300, and 200 is passed over. On
        // equal planes the first one hit stays.
        if (plane <= highestPlane || &agent == &hand) return;
        const bool isInFront = agent.GetSeenLayer() != 0;
        // An agent with a seen layer other than 0 gets a hotspot worked out for it; for the rest
        // the world position is wrapped to where the agent is.
        if (!agent.HitTest(isInFront ? hand.GetHotspotFor(agent) : agent.WrapPointToAgent(inWorld), false)) return;
        found = agent.GetSelfHandle();
        highestPlane = plane;
    });
    return found;
}
