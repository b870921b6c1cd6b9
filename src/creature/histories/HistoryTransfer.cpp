/*
 * Decides whether a creature arriving with its history may be let in, and merges that history with
 * the one kept here. OutOfWorldStatus works out from the events and the living agents where a
 * creature is now. AcceptHistory lets in those that are unknown, known only from the events of
 * others, or gone with a matching past. JoinHistory then builds the merged record.
 */
#include <algorithm>
#include <tuple>
#include <utility>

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
    // Searched from the end, as only the latest journey tells whether the creature is away. One
    // that was exported and later imported is not.
    const auto lastJourney = std::find_if(
        events.rbegin(), events.rend(), [](const LifeEvent& event) { return IsDeparture(event) || IsArrival(event); });
    const bool hasDied =
        std::ranges::any_of(events, [](const LifeEvent& event) { return event.type == LifeEvent::Died; });

    // The order of the tests matters. A creature still present is judged first, then death
    // outweighs a departure, and a departure outweighs a genome or an unborn creature that is
    // found here.
    if (const Creature* const creature = GetAgentManager().FindCreatureByMoniker(moniker).Get<Creature>())
        return hasDied ? Dead : creature->GetLifeFaculty().born ? Alive : NotYetBorn;
    if (hasDied) return DeadAndGone;
    if (lastJourney != events.rend() && IsDeparture(*lastJourney)) return Exported;
    if (GetAgentManager().FindAgentByMoniker(moniker).IsValid()) return InGeneSlot;
    if (GetAgentManager().FindGrowingCreature(moniker).IsValid()) return NotYetBorn;
    // A record without events, such as one that GetHistory has just made, says nothing and counts
    // as unknown.
    return events.empty() ? Unknown : Unreferenced;
}

// Without the texts and marks that may have changed since.
static bool IsSameEvent(const LifeEvent& a, const LifeEvent& b) {
    // std::tie compares the fields by reference, without copying the texts. Only what stays fixed
    // once the event has happened belongs here, or a returning creature would be refused.
    const auto facts = [](const LifeEvent& event) {
        return std::tie(event.type, event.worldTick, event.ageInTicks, event.realTime, event.lifeStage, event.moniker1,
                        event.moniker2, event.worldName, event.worldId);
    };
    return facts(a) == facts(b);
}

// Children, lovers and copies leave events in the record of a creature that has never been here.
static bool HasBeenHere(const CreatureHistory& history) {
    return std::ranges::any_of(history.events, [](const LifeEvent& event) {
        switch (event.type) {
            case LifeEvent::Conceived:
            case LifeEvent::Spliced:
            case LifeEvent::Engineered:
            case LifeEvent::Cloned:
            case LifeEvent::Born:
            case LifeEvent::Aged:
            case LifeEvent::Died:
                return true;
            // Events such as ChildBorn or CloneSource, and those of scripts, do not show that the
            // creature itself was here.
            default:
                return IsDeparture(event) || IsArrival(event);
        }
    });
}

// A child that left in its mother had neither sex nor variant yet.
static bool IsSameCreature(const CreatureHistory& local, const CreatureHistory& incoming) {
    // Only for a creature that left unborn may sex and variant differ on its return; moniker and
    // genus must match in any case.
    const bool leftUnborn =
        local.sex == -1 && std::ranges::find(local.events, LifeEvent::Born, &LifeEvent::type) == local.events.end();
    return local.moniker == incoming.moniker && local.genus == incoming.genus &&
           (leftUnborn || (local.sex == incoming.sex && local.variant == incoming.variant));
}

// With apply false it only answers and changes nothing, so it can be asked beforehand.
bool CreatureHistories::AcceptHistory(const std::string& moniker, const CreatureHistory& incoming, bool apply) {
    if (moniker.empty()) return false;
    const CreatureHistory* const known = FindHistory(moniker);
    // The creature and its history went with the last departure.
    size_t sharedCount = 0;
    switch (OutOfWorldStatus(moniker)) {
        case Unknown:
            break;
        // This status and Exported are given only when a record exists, so known is not null in
        // either case.
        case Unreferenced:
            if (HasBeenHere(*known)) return false;
            break;
        case Exported: {
            // The base of a reverse iterator lies one past its element. For Born, Exported,
            // Photographed it points at Photographed, and sharedCount is 2.
            const auto departure = std::find_if(known->events.rbegin(), known->events.rend(), IsDeparture).base();
            sharedCount = size_t(departure - known->events.begin());
            // The length comes first because std::equal reads as many incoming events as there are
            // shared ones.
            if (incoming.events.size() < sharedCount ||
                !std::equal(known->events.begin(), departure, incoming.events.begin(), IsSameEvent) ||
                !IsSameCreature(*known, incoming))
                return false;
            break;
        }
        default:
            return false;
    }
    if (apply) JoinHistory(GetHistory(moniker), incoming, sharedCount);
    return true;
}

void CreatureHistories::JoinHistory(CreatureHistory& local, const CreatureHistory& incoming, size_t sharedCount) {
    // The incoming record is the basis, since it knows what happened while the creature was away.
    // Texts from here only fill its gaps.
    CreatureHistory joined = incoming;
    joined.moniker = local.moniker;
    joined.unreported = local.unreported && incoming.unreported;
    joined.warpVeteran = local.warpVeteran || incoming.warpVeteran;
    // Names, texts and photographs may have been given here while the creature was away.
    const auto fill = [](std::string& text, const std::string& localText) {
        if (text.empty()) text = localText;
    };
    fill(joined.name, local.name);
    for (size_t i = 0; i < sharedCount; ++i) {
        fill(joined.events[i].userText, local.events[i].userText);
        fill(joined.events[i].photo, local.events[i].photo);
    }
    // Events added here after the departure go to the end. With 3 shared events, 5 local and 6
    // incoming, the joined record has 6 + 2 = 8.
    joined.events.insert(joined.events.end(), local.events.begin() + ptrdiff_t(sharedCount), local.events.end());
    // Photographs that are not shown any more go.
    std::vector<LifeEvent> replaced = std::exchange(local, std::move(joined)).events;
    for (LifeEvent& event : replaced)
        if (!event.photo.empty()) ReleasePhoto(event);
}
