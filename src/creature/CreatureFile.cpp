/*
 * Names the chunks of an exported creature, limits what it may bring, and turns its histories into
 * bytes and back. WriteHistories and ReadHistories must agree on one layout: first the list of
 * monikers, then one history for each, in the same order. Both hold to the same limits on payload
 * and life events, and whatever breaks a limit throws.
 */
#include "creature/CreatureFile.h"

#include <algorithm>
#include <sstream>

#include "common/FileNames.h"
#include "persistence/QuillarksArchive.h"

// The type "ABCD" gives ".ABCD", so that a genome's chunk ends in ".ABCD.genetics"; the two usual
// types give nothing.
std::string CreatureChunks::GetSuffix(std::string_view type) {
    return type == UsualType || type == StarterType ? std::string() : "." + std::string(type);
}

void CreatureLoad::AddChunk(std::string_view data) {
    // Each becomes a file, which is more work than a few bytes: with thousands, the game would stand still.
    constexpr uint64_t leastSize = 250'000;
    // So 512 tiny chunks just reach MostBytes, and the 513th throws.
    byteCount += std::max<uint64_t>(data.size(), leastSize);
    if (int64_t(data.size()) > largestChunk || byteCount > MostBytes)
        throw BasicException("The creature has more data than a file may hold");
}

void CreatureLoad::AddGenome() {
    // Counts before it compares: the 250th genome passes, the 251st throws.
    if (++genomeCount > MostGenomes) throw BasicException("The creature has more genomes than a file may hold");
}

// The world keeps them for good.
static void CheckEventCount(const std::vector<CreatureHistory>& histories) {
    size_t count = 0;
    for (const CreatureHistory& history : histories) count += history.events.size();
    if (count > CreatureLoad::MostLifeEvents)
        throw BasicException("More has happened to the creature than a file may hold");
}

std::string WriteHistories(const std::vector<CreatureHistory>& histories) {
    CheckEventCount(histories);
    std::ostringstream stream;
    QuillarksArchive archive(stream, QuillarksArchive::CompatibleVersion);
    archive.LimitPayload(CreatureLoad::MostBytesOfArchive);
    std::vector<std::string> monikers;
    for (const CreatureHistory& history : histories) monikers.push_back(history.moniker);
    // Tells the reader how many histories follow, and whose each is.
    archive.Write(monikers);
    for (const CreatureHistory& history : histories) archive.Write(history);
    archive.Close();
    return std::move(stream).str();
}

static void CheckFileName(const std::string& name) {
    if (!IsPlainName(name)) throw BasicException("A creature file names the file \"" + name + "\"");
}

std::vector<CreatureHistory> ReadHistories(const std::string& bytes) {
    constexpr size_t longestName = 1000;
    std::istringstream stream(bytes);
    QuillarksArchive archive(stream);
    archive.LimitPayload(CreatureLoad::MostBytesOfArchive);
    std::vector<std::string> monikers;
    archive.Read(monikers);
    std::vector<CreatureHistory> histories;
    for (const std::string& moniker : monikers) {
        CreatureHistory& history = histories.emplace_back();
        archive.Read(history);
        // The list decides, whatever moniker the history itself may have brought.
        history.moniker = moniker;
        // Everybody says it.
        history.name.resize(std::min(history.name.size(), longestName));
        // Monikers and photographs become names of files on import. An event without a photograph
        // has an empty name, which is allowed.
        CheckFileName(moniker);
        for (const LifeEvent& event : history.events)
            if (!event.photo.empty()) CheckFileName(event.photo);
    }
    CheckEventCount(histories);
    archive.CheckRest();
    return histories;
}
