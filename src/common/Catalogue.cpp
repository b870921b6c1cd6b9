/*
 * Looks up texts by tag and index, and combines whole catalogues. App::RefreshCatalogue shows the
 * order of calls: one catalogue is filled for each directory, CheckTagsAgainst rejects
 * contradictions before Merge joins them, AddTags brings in the world's texts, and Swap puts the
 * result in use. An error thrown while the game's texts are read therefore leaves the current ones
 * as they were.
 */
#include "common/Catalogue.h"

#include <algorithm>
#include <utility>

namespace {

Catalogue programCatalogue;

}  // namespace

Catalogue& theCatalogue = programCatalogue;

const std::string& Catalogue::GetText(std::string_view name, int32_t index) const {
    const auto tag = tags.find(name);
    if (tag == tags.end()) throw Err("CLE0016: Couldn't find Tag \"%s\"", name);
    if (tag->second.isOpen) throw Err("%s", "CLE0013: Internal catalogue error, unexpected -1");
    const std::vector<std::string>& texts = tag->second.texts;
    // The sign is tested before the cast, which would turn -1 into a huge number. A tag with three
    // texts takes 0 to 2.
    if (index < 0 || size_t(index) >= texts.size())
        throw Err("CLE0012: Index %d out of range 0 to %d for tag %s", index, int32_t(texts.size()) - 1, name);
    return texts[size_t(index)];
}

const char* Catalogue::Get(std::string_view name, int32_t index) const {
    return GetText(name, index).c_str();
}

bool Catalogue::HasTag(std::string_view name) const {
    return tags.contains(name);
}

int32_t Catalogue::GetCount(std::string_view name) const {
    const auto tag = tags.find(name);
    if (tag == tags.end()) throw Err("CLE0015: Couldn't find Tag \"%s\"", name);
    return int32_t(tag->second.texts.size());
}

std::vector<std::string_view> Catalogue::FindTags(std::string_view prefix) const {
    std::vector<std::string_view> found;
    // The map is sorted, so tags with the same beginning stand together and the first other one
    // ends the search.
    for (auto tag = tags.lower_bound(prefix); tag != tags.end() && tag->first.starts_with(prefix); ++tag)
        found.push_back(tag->first);
    return found;
}

void Catalogue::CheckTagsAgainst(const Catalogue& other) const {
    for (const auto& [name, tag] : tags) {
        const auto same = other.tags.find(name);
        if (same == other.tags.end() || tag.overrides || same->second.overrides) continue;
        const std::vector<std::string>& texts = same->second.texts;
        // Only the shared length is compared: of 3 and 5 texts, the first 3. The longer list is no
        // contradiction, and Merge prefers it.
        const auto limit = tag.texts.begin() + ptrdiff_t(std::min(tag.texts.size(), texts.size()));
        const auto difference = std::mismatch(tag.texts.begin(), limit, texts.begin()).first;
        if (difference != limit)
            throw Err("CLE0019: Two tags with the same name \"%s\" but different contents at item %d", name,
                      int32_t(difference - tag.texts.begin()));
    }
}

void Catalogue::Merge(Catalogue other) {
    for (auto& [name, tag] : other.tags) {
        // When the name exists already, try_emplace leaves its argument unmoved, so the tag can
        // still be examined and moved below.
        const auto [own, isNew] = tags.try_emplace(name, std::move(tag));
        if (isNew) continue;
        const bool isLonger = tag.texts.size() > own->second.texts.size() && !own->second.overrides;
        if (tag.overrides || isLonger) own->second = std::move(tag);
    }
}

std::vector<std::string> Catalogue::AddTags(const Catalogue& other, bool (*isReserved)(std::string_view)) {
    std::vector<std::string> refused;
    for (const auto& [name, tag] : other.tags) {
        // Even an override is refused if its file broke off or its name is reserved.
        if (tag.isOpen || (tags.contains(name) && !tag.overrides) || isReserved(name))
            refused.push_back(name);
        else
            tags[name] = tag;
    }
    return refused;
}

void Catalogue::Clear() {
    tags.clear();
}

void Catalogue::Swap(Catalogue& other) noexcept {
    // The strings are not copied: pointers handed out earlier now belong to the other catalogue
    // and last only as long as it keeps them.
    tags.swap(other.tags);
}
