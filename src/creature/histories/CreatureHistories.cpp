#include "creature/histories/CreatureHistories.h"

#include "persistence/QuillarksArchive.h"

static constexpr int32_t versionWithUser = 16;
static constexpr int32_t versionWithReports = 23;
static constexpr int32_t versionWithReportedTexts = 28;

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
    if (version >= versionWithUser) archive.Read(networkUser);
    if (version >= versionWithReports) archive.Read(unreported);
    if (version >= versionWithReportedTexts) archive.Read(reportedUserText);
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
    if (version >= versionWithReports) {
        archive.Read(unreported);
        archive.Read(warpVeteran);
    }
    if (version >= versionWithReportedTexts) archive.Read(reportedName);
}

CreatureHistory& CreatureHistories::GetHistory(const std::string& moniker) {
    if (moniker.empty()) return emptyHistory;
    CreatureHistory& history = histories[moniker];
    history.moniker = moniker;
    return history;
}

void CreatureHistories::Write(QuillarksArchive& archive) const {
    archive.Write(histories);
}

void CreatureHistories::Read(QuillarksArchive& archive) {
    for (uint32_t left = archive.ReadCount(); left > 0; --left) {
        const auto moniker = archive.Get<std::string>();
        CreatureHistory history;
        archive.Read(history);
        if (moniker.empty()) continue;
        history.moniker = moniker;
        histories.insert_or_assign(moniker, std::move(history));
    }
}
