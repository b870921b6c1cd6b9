#include <algorithm>
#include <tuple>

#include "agents/manager/AgentManager.h"
#include "creature/Creature.h"
#include "creature/faculties/LifeFaculty.h"
#include "creature/histories/CreatureHistories.h"

static bool IsDeparture(const LifeEvent& event) {
    return event.type == LifeEvent::Exported || event.type == LifeEvent::WarpedOut;
}

static bool IsArrival(const LifeEvent& event) {
    return event.type == LifeEvent::Imported || event.type == LifeEvent::WarpedIn;
}

CreatureHistories::Status CreatureHistories::OutOfWorldStatus(const std::string& moniker) const {
    const CreatureHistory* const history = FindHistory(moniker);
    if (!history) return Unknown;
    const std::vector<LifeEvent>& events = history->events;
    const auto lastJourney = std::find_if(
        events.rbegin(), events.rend(), [](const LifeEvent& event) { return IsDeparture(event) || IsArrival(event); });
    const bool hasDied =
        std::ranges::any_of(events, [](const LifeEvent& event) { return event.type == LifeEvent::Died; });

    if (const Creature* const creature = GetAgentManager().FindCreatureByMoniker(moniker).Get<Creature>())
        return hasDied ? Dead : creature->GetLifeFaculty().born ? Alive : NotYetBorn;
    if (hasDied) return DeadAndGone;
    if (lastJourney != events.rend() && IsDeparture(*lastJourney)) return Exported;
    if (GetAgentManager().FindAgentByMoniker(moniker).IsValid()) return InGeneSlot;
    if (GetAgentManager().FindGrowingCreature(moniker).IsValid()) return NotYetBorn;
    return events.empty() ? Unknown : Unreferenced;
}

// Without the texts and marks that may have changed since.
static bool IsSameEvent(const LifeEvent& a, const LifeEvent& b) {
    const auto facts = [](const LifeEvent& event) {
        return std::tie(event.type, event.worldTick, event.ageInTicks, event.realTime, event.lifeStage, event.moniker1,
                        event.moniker2, event.worldName, event.worldId);
    };
    return facts(a) == facts(b);
}

bool CreatureHistories::AcceptHistory(const std::string& moniker, const CreatureHistory& incoming, bool apply) {
    if (moniker.empty()) return false;
    const Status status = OutOfWorldStatus(moniker);
    if (status == Unknown) {
        if (!apply) return true;
        CreatureHistory& history = GetHistory(moniker);
        history = incoming;
        history.moniker = moniker;
        return true;
    }
    if (status != Exported) return false;

    CreatureHistory& local = GetHistory(moniker);
    // The creature and its history went with the last departure.
    const auto departure = std::find_if(local.events.rbegin(), local.events.rend(), IsDeparture).base();
    const auto sharedCount = departure - local.events.begin();
    if (std::ssize(incoming.events) < sharedCount ||
        !std::equal(local.events.begin(), departure, incoming.events.begin(), IsSameEvent))
        return false;
    if (local.moniker != incoming.moniker || local.sex != incoming.sex || local.genus != incoming.genus ||
        local.variant != incoming.variant)
        return false;
    if (!apply) return true;

    CreatureHistory merged = incoming;
    merged.events.insert(merged.events.end(), departure, local.events.end());
    merged.unreported = local.unreported && incoming.unreported;
    merged.warpVeteran = local.warpVeteran || incoming.warpVeteran;
    // Photographs that the merged history still shows are its own now. Only the others go.
    for (LifeEvent& event : local.events)
        if (std::ranges::find(merged.events, event.photo, &LifeEvent::photo) != merged.events.end())
            event.photo.clear();
    PurgeHistory(moniker);
    GetHistory(moniker) = std::move(merged);
    return true;
}
