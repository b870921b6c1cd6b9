/*
 * Finds which body part file fits a wanted kind best and builds its name. Directory listings are
 * parsed into entries, kept by part, extension, category and overlay, and scored against the
 * wanted kind; the winner is handed out as a code of four bytes, which GetBodyPartFileName turns
 * back into a name or path. Listings and names stay cached until they are cleared, so changes on
 * disk show only after RefreshBodyPartFileCaches has noticed them or ClearBodyPartFileCaches was
 * called.
 */
#include "creature/body/BodyPartFiles.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <set>
#include <tuple>
#include <vector>

#include "common/Dialect.h"
#include "common/FileNames.h"
#include "common/Format.h"
#include "persistence/DirectoryManager.h"
#include "persistence/FilePath.h"
#include "platform/DirectoryCache.h"
#include "platform/Files.h"

namespace {

// A file that exists.
struct Entry {
    int32_t age;
    int32_t variant;
    int32_t isFemale;
    int32_t genus;
};

using ListKey = std::tuple<int32_t, std::string, int32_t, int32_t>;  // part, extension, category, overlay
using NameKey = std::tuple<BodyPartFileCode, std::string, int32_t, int32_t>;

// Empty listings are kept too, so a search that found nothing doesn't go to the disk again.
std::map<ListKey, std::vector<Entry>> lists;
std::map<NameKey, std::string> names;

std::string GetOverlayPrefix(int32_t overlay) {
    if (overlay == noOverlay) return {};
    if (overlay > 0) return FormatText("over%d_", overlay);
    return theDialect == Dialect::Mossbrook ? "over0_" : "over_";
}

// The stem is that of "a04b" or, for higher variants, "a04ff".
bool ReadEntry(std::string_view stem, Entry& entry) {
    if (stem.size() < 4 || stem.size() > 5 || stem[1] < '0' || stem[1] > '7' || stem[2] < '0' || stem[2] > '9')
        return false;
    // The second character holds both sex and genus: 5 is female of genus 1, since 5 / 4 = 1 and 5
    // % 4 = 1. So "a54b" is female, genus 1, age 4, variant 1.
    entry.isFemale = (stem[1] - '0') / 4;
    entry.genus = (stem[1] - '0') % 4;
    entry.age = stem[2] - '0';
    if (stem.size() == 4) {
        entry.variant = stem[3] - 'a';
        return stem[3] >= 'a' && stem[3] <= 'z';
    }
    const std::string_view digits = stem.substr(3);
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), entry.variant, 16);
    // Keeps the variant within the one byte that MakeCode has for it.
    entry.variant = std::max(entry.variant, 0) & 255;
    return error == std::errc();
}

std::vector<std::string> ListDirectories(int32_t category) {
    std::vector<std::string> directories;
    for (int32_t i = 0; i < DirectoryManager::GetDirectoryCount(category); ++i)
        directories.push_back(DirectoryManager::GetDirectory(category, i, false));
    std::string worldDirectory;
    if (DirectoryManager::GetWorldDirectoryVersion(category, worldDirectory, false))
        directories.push_back(worldDirectory);
    // The main directory comes last. Where two entries score the same, the one listed earlier
    // wins, so this order matters.
    directories.push_back(DirectoryManager::GetMainDirectory(category, true));
    return directories;
}

std::vector<Entry> ListEntries(const ListKey& key) {
    const auto& [part, extension, category, overlay] = key;
    const std::vector<std::string> directories = ListDirectories(category);
    const std::string prefix = GetOverlayPrefix(overlay);
    std::vector<Entry> entries;
    // Together with the part's letter these match stems of four and of five characters, the two
    // lengths that ReadEntry accepts.
    for (const char* const wildcards : {"???", "????"})
        for (const std::string& directory : directories) {
            if (directory.empty()) continue;
            const std::string pattern = prefix + char('a' + part) + wildcards + "." + extension;
            const auto found = platform::ListDirectory(directory, pattern);
            if (!found) continue;
            for (const platform::DirectoryEntry& file : *found) {
                std::string stem = file.name.substr(prefix.size());
                // Takes off the extension and its dot: "over_a04b.c16" has lost its prefix above
                // and becomes "a04b" here.
                stem.resize(stem.size() - extension.size() - 1);
                ToLowerInPlace(stem);
                Entry entry{};
                if (!file.isDirectory && ReadEntry(stem, entry)) entries.push_back(entry);
            }
        }
    return entries;
}

// The bytes are, from the lowest, the letter, the digit of sex and genus, the digit of the age and
// the plain variant. Part 0, female, genus 1, age 4, variant 1 gives 0x01343561. The letter is
// never zero, so a code of 0 is free to mean that there is no file.
BodyPartFileCode MakeCode(int32_t part, const Entry& entry) {
    return BodyPartFileCode('a' + part) | BodyPartFileCode('0' + entry.genus + 4 * entry.isFemale) << 8 |
           BodyPartFileCode('0' + entry.age) << 16 | BodyPartFileCode(entry.variant) << 24;
}

// In the ranges that names have.
struct Wanted : Entry {
    // Negative values become 0 and high ones wrap: age 12 is looked for as 2, variant 256 as 0.
    explicit Wanted(const BodyPartKind& kind)
        : Entry{.age = std::max(kind.age, 0) % 10,
                .variant = std::max(kind.variant, 0) & 255,
                .isFemale = kind.sex >= 2,
                .genus = std::max(kind.genus, 0) & 3},
          part(std::max(kind.part, 0) % 26) {}
    int32_t part;
};

// What is lower than wanted is near; what is higher costs its whole value.
int32_t GetDistance(int32_t wanted, int32_t present) {
    // For a wanted 4, a present 2 costs 2 and a present 0 costs 4, but a present 5 costs 5.
    return wanted >= present ? wanted - present : present;
}

// The extension points into the list that the caller passed, which must outlive the candidate.
struct Candidate {
    int32_t score;  // the lowest fits best
    BodyPartFileCode code;
    const std::string* extension;
};

std::vector<Candidate> ListCandidates(const BodyPartKind& kind, std::span<const std::string> extensions,
                                      int32_t category, int32_t overlay) {
    const Wanted wanted(kind);
    std::vector<Candidate> candidates;
    for (const std::string& type : extensions) {
        const ListKey key(wanted.part, type, category, overlay);
        auto list = lists.find(key);
        if (list == lists.end()) list = lists.emplace(key, ListEntries(key)).first;
        // The weights keep the ranks apart: age costs at most 9, below the 10 for the wrong sex,
        // and sex and variant together at most 1 + 2 * 255 = 511, below the 512 for one step of
        // genus. For a wanted "a04b", "a02b" costs 2, "a44b" 10 and "a04a" 20.
        for (const Entry& entry : list->second) {
            // Genus before variant before sex before age.
            const int32_t score =
                GetDistance(wanted.age, entry.age) +
                10 * ((entry.isFemale != wanted.isFemale) + 2 * GetDistance(wanted.variant, entry.variant) +
                      512 * GetDistance(wanted.genus, entry.genus));
            candidates.push_back({score, MakeCode(wanted.part, entry), &type});
        }
    }
    return candidates;
}

}  // namespace

std::span<const std::string> GetBodyImageExtensions() {
    static const std::string extensions[] = {"s32", "c16"};
    return extensions;
}

BodyPartFileCode FindClosestBodyPartFileOfTypes(const BodyPartKind& kind, std::span<const std::string> extensions,
                                                int32_t category, std::string& extension, int32_t overlay) {
    const std::vector<Candidate> candidates = ListCandidates(kind, extensions, category, overlay);
    // The first of equals is taken, so with the extensions of GetBodyImageExtensions an s32 file
    // goes before a c16 file of the same score.
    const auto best = std::ranges::min_element(candidates, {}, &Candidate::score);
    extension = best == candidates.end() ? std::string() : *best->extension;
    return best == candidates.end() ? 0 : best->code;
}

bool LoadClosestBodyPartFile(const BodyPartKind& kind, int32_t category, int32_t overlay,
                             const LoadBodyPartFile& load) {
    std::vector<Candidate> candidates = ListCandidates(kind, GetBodyImageExtensions(), category, overlay);
    std::ranges::stable_sort(candidates, {}, &Candidate::score);
    // A file of the same name in two directories gives the same code twice. It is tried once, as a
    // second attempt would ask for the same thing.
    std::set<std::pair<BodyPartFileCode, std::string>> tried;
    // Goes from the best fit to the worst and stops at the first that loads. The result is false
    // if none does or there are no candidates.
    return std::ranges::any_of(candidates, [&](const Candidate& candidate) {
        return tried.emplace(candidate.code, *candidate.extension).second && load(candidate.code, *candidate.extension);
    });
}

BodyPartFileCode FindClosestBodyPartFile(const BodyPartKind& kind, const std::string& extension, int32_t category) {
    std::string found;
    return FindClosestBodyPartFileOfTypes(kind, {&extension, 1}, category, found);
}

// Gives the code of the exact name for this kind without looking whether such a file exists.
BodyPartFileCode GetFittingBodyPartFile(const BodyPartKind& kind) {
    const Wanted wanted(kind);
    return MakeCode(wanted.part, wanted);
}

std::string GetBodyPartFileName(BodyPartFileCode code, const std::string& extension, int32_t category,
                                int32_t overlay) {
    const NameKey key(code, extension, category, overlay);
    if (const auto known = names.find(key); known != names.end()) return known->second;

    const uint32_t variant = code >> 24;
    std::string name = GetOverlayPrefix(overlay);
    for (int32_t shift = 0; shift < 24; shift += 8) name += char(code >> shift & 255);
    // Variant 1 becomes "b", while 26 and above become two hexadecimal digits: 26 is "1a" and 255
    // is "ff".
    name += variant < 26 ? std::string(1, char('a' + variant)) : FormatText("%02x", variant);
    name += "." + extension;
    // A negative category asks for the bare name. Otherwise the world's own directory is
    // preferred, provided the file is there.
    if (category >= 0) {
        std::string directory;
        const bool isOfWorld = DirectoryManager::GetWorldDirectoryVersion(category, directory, false) &&
                               platform::GetFileInfo(directory + name);
        name = isOfWorld ? directory + name : FilePath(name, category).GetFullPath();
    }
    return names[key] = name;
}

void ClearBodyPartFileCaches() {
    // Both go together, as cached names may hold paths that were chosen by which files existed
    // then.
    lists.clear();
    names.clear();
}

void RefreshBodyPartFileCaches() {
    // Static, because it must remember the directories from one call to the next to notice a
    // change.
    static platform::DirectoryWatch watch;
    std::vector<std::string> directories;
    for (const int32_t category : {ImagesDirectory, BodyDataDirectory, OverlayDataDirectory}) {
        const std::vector<std::string> found = ListDirectories(category);
        directories.insert(directories.end(), found.begin(), found.end());
    }
    if (watch.HasChanged(directories)) ClearBodyPartFileCaches();
}
