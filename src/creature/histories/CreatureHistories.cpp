/*
 * Keeps a record of events for each moniker and stores it in archives. CreatureHistories owns the
 * records in a sorted map, which gives both the lookup and the order for stepping from one moniker
 * to the next. AddEvent stamps an event with the time, the world and the age of the creature, then
 * tells the agents. Photographs are files that events refer to by name, so dropping an event goes
 * through ReleasePhoto.
 */
#include "creature/histories/CreatureHistories.h"

#include <algorithm>
#include <ctime>
#include <iterator>
#include <utility>

#include "agents/manager/AgentManager.h"
#include "agents/ScriptEvents.h"
#include "common/FileNames.h"
#include "creature/Creature.h"
#include "creature/faculties/LifeFaculty.h"
#include "display/galleries/MadeImages.h"
#include "persistence/FilePath.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "world/World.h"

// The order of the fields is the format: Read must take them in the same order, and a new field
// needs a version check there.
void LifeEvent::Write(QuillarksArchive& archive) const {
    archive.Write(type);
    archive.Write(worldTick);
    archive.Write(ageInTicks);
    archive.Write(realTime);
    archive.Write(lifeStage);
    for (const std::string* text : {&moniker1, &moniker2, &userText, &photo, &worldName, &worldId, &networkUser})
        archive.Write(*text);
    archive.Write(unreported);
    archive.Write(reportedUserText);
}

void LifeEvent::Read(QuillarksArchive& archive) {
    const int32_t version = archive.GetVersion();
    archive.Read(type);
    archive.Read(worldTick);
    archive.Read(ageInTicks);
    archive.Read(realTime);
    archive.Read(lifeStage);
    for (std::string* text : {&moniker1, &moniker2, &userText, &photo, &worldName, &worldId}) archive.Read(*text);
    // A field that an older archive lacks keeps its default, so such an event counts as unreported
    // and has no network user.
    if (version >= Since::NetworkUsers) archive.Read(networkUser);
    if (version >= Since::Reports) archive.Read(unreported);
    if (version >= Since::ReportedTexts) archive.Read(reportedUserText);
}

void CreatureHistory::Write(QuillarksArchive& archive) const {
    archive.Write(moniker);
    archive.Write(name);
    archive.Write(sex);
    archive.Write(genus);
    archive.Write(variant);
    archive.Write(events);
    archive.Write(pointMutations);
    archive.Write(crossoverPoints);
    archive.Write(unreported);
    archive.Write(warpVeteran);
    archive.Write(reportedName);
}

void CreatureHistory::Read(QuillarksArchive& archive) {
    const int32_t version = archive.GetVersion();
    archive.Read(moniker);
    archive.Read(name);
    archive.Read(sex);
    archive.Read(genus);
    archive.Read(variant);
    archive.Read(events);
    archive.Read(pointMutations);
    archive.Read(crossoverPoints);
    if (version >= Since::Reports) {
        archive.Read(unreported);
        archive.Read(warpVeteran);
    }
    if (version >= Since::ReportedTexts) archive.Read(reportedName);
}

void CreatureHistory::AddEvent(int32_t type, const std::string& moniker1, const std::string& moniker2,
                               bool isAnnounced) {
    // The record for the empty moniker is shared by all who ask for it, so it must not gather
    // events.
    if (moniker.empty()) return;
    LifeEvent& event = events.emplace_back();
    event.type = type;
    event.worldTick = int32_t(theWorld->worldTick);
    event.realTime = int32_t(std::time(nullptr));
    // Without such a creature, age and life stage stay at -1. This happens when a parent or child
    // that is elsewhere gets an event.
    if (const Creature* const creature = GetAgentManager().FindCreatureByMoniker(moniker).Get<Creature>()) {
        event.ageInTicks = creature->GetLifeFaculty().GetAgeInTicks();
        event.lifeStage = creature->GetLifeFaculty().GetStage();
    }
    event.moniker1 = moniker1;
    event.moniker2 = moniker2;
    event.worldName = theWorld->name;
    event.worldId = theWorld->uniqueId;
    if (!isAnnounced) return;
    // Scripts get the index of the new event, counted from 0: the third one is announced as 2.
    const int32_t number = int32_t(events.size()) - 1;
    GetAgentManager().QueueBroadcast(ScriptEvent::LifeEvent, ZELKVar(), ZELKVar(moniker), ZELKVar(number));
}

CreatureHistory& CreatureHistories::GetHistory(const std::string& moniker) {
    if (moniker.empty()) return emptyHistory;
    // Makes a blank record when there is none, which is why the moniker is set afterwards.
    // References to records in a std::map stay valid while others are added, until the record
    // itself is erased.
    CreatureHistory& history = histories[moniker];
    history.moniker = moniker;
    return history;
}

const CreatureHistory* CreatureHistories::FindHistory(const std::string& moniker) const {
    const auto found = histories.find(moniker);
    return found == histories.end() ? nullptr : &found->second;
}

std::string CreatureHistories::NextMoniker(const std::string& moniker) const {
    const auto found = histories.find(moniker);
    // An unknown moniker starts at the first record. With no records at all, begin() is end() and
    // the result is empty.
    const auto next = found == histories.end() ? histories.begin() : std::next(found);
    return next == histories.end() ? std::string() : next->first;
}

std::string CreatureHistories::PreviousMoniker(const std::string& moniker) const {
    const auto found = histories.find(moniker);
    // For an unknown moniker, found is end(), and the step back from there gives the last record.
    // In an empty map end() is begin(), so there is no step back.
    return found == histories.begin() ? std::string() : std::prev(found)->first;
}

// Searches all events of all histories. An empty name matches an event without a photograph, so
// callers should ask only about real names.
bool CreatureHistories::IsShown(const std::string& photo) const {
    return std::ranges::any_of(histories, [&](const auto& entry) {
        const std::vector<LifeEvent>& events = entry.second.events;
        return std::ranges::find(events, photo, &LifeEvent::photo) != events.end();
    });
}

// Collects all names in one pass, which suits checking many files better than calling IsShown for
// each.
std::unordered_set<std::string> CreatureHistories::GetShownPhotos() const {
    std::unordered_set<std::string> photos;
    for (const auto& [moniker, history] : histories)
        for (const LifeEvent& event : history.events)
            if (!event.photo.empty()) photos.insert(event.photo);
    return photos;
}

void CreatureHistories::ReleasePhoto(LifeEvent& event) {
    // The name is taken out of the event first, so this event no longer counts among those that
    // show the photograph.
    const std::string photo = std::exchange(event.photo, {});
    // Histories come from other machines, too.
    if (!IsPlainName(photo)) return;
    for (const FilePath& file : FindPhotographs(photo)) theWorld->MarkFileForAttic(file);
}

void CreatureHistories::PurgeHistory(const std::string& moniker) {
    const auto found = histories.find(moniker);
    if (found == histories.end()) return;
    // Must come before the erasure, as the names of the photographs are lost with the events.
    for (LifeEvent& event : found->second.events) ReleasePhoto(event);
    histories.erase(found);
}

void CreatureHistories::Write(QuillarksArchive& archive) const {
    archive.Write(histories);
}

void CreatureHistories::Read(QuillarksArchive& archive) {
    for (uint32_t left = archive.ReadCount(); left > 0; --left) {
        const auto moniker = archive.Get<std::string>();
        // A new object each time, so that fields missing from an older archive get their defaults
        // and not the values of the record before.
        CreatureHistory history;
        archive.Read(history);
        // Skipped only after the whole record was read; otherwise the next one would be read from
        // the wrong place.
        if (moniker.empty()) continue;
        // The key decides, even if the record itself names another moniker.
        history.moniker = moniker;
        histories.insert_or_assign(moniker, std::move(history));
    }
}
