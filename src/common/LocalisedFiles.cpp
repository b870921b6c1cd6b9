/*
 * Chooses one language copy of each data file. The name of a file is split into a neutral name and
 * a language code, the code is ranked against the wanted language, and the lowest rank wins for
 * each neutral name. ListLocalisedFiles does this for a directory together with files given from
 * elsewhere; the small functions before it take names and codes apart.
 */
#include "common/LocalisedFiles.h"

#include <strings.h>

#include <algorithm>
#include <string_view>
#include <unordered_map>

#include "common/Characters.h"
#include "platform/Files.h"

namespace {

// Both parts are views into the code that was split, which has to live longer than the Language.
struct Language {
    std::string_view name;
    std::string_view region;
    // Files of packages are installed in small letters: "de-at" is "de-AT".
    bool operator==(const Language& other) const {
        // Only the region ignores case. The name has to match exactly, which is what keeps "EN"
        // apart from "en".
        return name == other.name && std::ranges::equal(region, other.region, [](char left, char right) {
                   return ToLower(left) == ToLower(right);
               });
    }
};

// "de-AT" is the language "de" in the region "AT".
Language SplitLanguageCode(std::string_view code) {
    // Splits at the first dash only; without one the whole code is the name and the region stays
    // empty.
    const size_t dash = code.find('-');
    if (dash == std::string_view::npos) return {code, {}};
    return {code.substr(0, dash), code.substr(dash + 1)};
}

// How well a copy fits; 0 is best. Only "EN" in capitals serves as the second language of everybody.
int RankLanguage(const Language& copy, const Language& wanted) {
    // The order of the tests matters, as the first match decides. For "de-AT" the copies rank:
    // "de-AT" 0, "de" 1, no language 2, "EN" 3, "EN-GB" 4, "fr" 5. For "de" a copy "de-AT" is only
    // a 5.
    if (copy == wanted) return 0;
    if (copy == Language{wanted.name, {}}) return 1;
    if (copy == Language{}) return 2;
    if (copy == Language{"EN", {}}) return 3;
    if (copy.name == "EN") return 4;
    return 5;
}

std::string_view GetFileName(std::string_view path) {
    // Without a separator find_last_of gives npos, and adding 1 wraps it to 0: the whole path is
    // the name.
    return path.substr(path.find_last_of("/\\") + 1);
}

}  // namespace

std::string GetLanguageOfFile(std::string_view path) {
    const std::string_view name = GetFileName(path);
    const std::string_view stem = name.substr(0, name.find('.'));
    const size_t dash = stem.find('-');
    return dash == stem.npos ? std::string() : std::string(stem.substr(dash + 1));
}

bool IsLanguageCode(std::string_view code) {
    const auto isPairOfLetters = [](std::string_view part) {
        return part.size() == 2 && std::ranges::all_of(part, IsLetter);
    };
    const Language language = SplitLanguageCode(code);
    return isPairOfLetters(language.name) && (language.region.empty() || isPairOfLetters(language.region));
}

bool ListLocalisedFiles(const std::string& directory, const std::string& languageCode, const std::string& pattern,
                        std::vector<std::string>& paths, const std::vector<std::string>& others) {
    const auto entries = platform::ListDirectory(directory, pattern);
    if (!entries) return false;
    // After a colon, as in "C:", no slash may be added, since that would turn a path relative to
    // the drive into one from its root.
    const bool needsSeparator =
        !directory.empty() && std::string_view("/\\:").find(directory.back()) == std::string::npos;
    const std::string prefix = needsSeparator ? directory + "/" : directory;
    const Language wanted = SplitLanguageCode(languageCode);

    // The others come first, so they win over files of the directory that have the same rank.
    std::vector<std::string> files = others;
    for (const platform::DirectoryEntry& entry : *entries) {
        const bool isReplaced = std::ranges::any_of(others, [&](const std::string& other) {
            // strcasecmp needs a terminating zero. The view has one behind it because it is the
            // tail of a std::string.
            return strcasecmp(GetFileName(other).data(), entry.name.c_str()) == 0;
        });
        if (!entry.isDirectory && !isReplaced) files.push_back(prefix + entry.name);
    }

    struct Choice {
        // An index and not a pointer, because paths may move its elements while it grows.
        size_t path;  // its place in paths
        int rank;
    };
    std::unordered_map<std::string, Choice> choices;  // by the name without the language
    for (const std::string& file : files) {
        const std::string_view name = GetFileName(file);
        // Limited to the size, since substr throws for a start of npos. A name without a dot then
        // simply has an empty ending.
        const size_t dot = std::min(name.find('.'), name.size());
        const std::string_view stem = name.substr(0, dot);
        const size_t dash = std::min(stem.find('-'), stem.size());
        const std::string code = GetLanguageOfFile(file);
        const int rank = RankLanguage(SplitLanguageCode(code), wanted);
        // "name-de-AT.ext" and "name.ext" both give "name.ext" and so compete for one place.
        const std::string neutralName = std::string(stem.substr(0, dash)) + std::string(name.substr(dot));

        const auto [choice, isNew] = choices.try_emplace(neutralName, Choice{paths.size(), rank});
        if (isNew) {
            paths.push_back(file);
        } else if (rank < choice->second.rank) {
            // A better copy takes over the place of the earlier one, so the order of paths follows
            // the first sight of each neutral name. Equal ranks change nothing.
            choice->second.rank = rank;
            paths[choice->second.path] = file;
        }
    }
    return !choices.empty();
}
