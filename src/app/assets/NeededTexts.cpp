#include "app/assets/NeededTexts.h"

#include <algorithm>

#include "common/Catalogue.h"
#include "creature/language/LinguisticFaculty.h"

// Those that end with a blank stand for all tags that begin so.
static constexpr std::string_view neededTags[] = {
    // Messages
    "PalmDump Error", "PalmUndump Error", "agent_profiler", "agent_profiler_columns", "app_error", "archive_error",
    "creature_error", "creature_head_sprite_out_of_range", "display_engine", "file_error", "gallery_error",
    "genome_error", "genome_old_dna", "genome_too_long_gene", "invalid_map_error", "module_error", "net_zandor",
    "orderise", "runtime_error", "runtime_error_log", "script_error", "system_title", "window_error", "zelk",
    "zelk_user_abort_frozen_script",
    // The game and its packages
    "Agent Categories", "Agent Classifiers", "Navigable CA Indices", "Pointer Information",
    "Pray System File Extensions", "Super-Navigable CA Indices", "World Friendly Name", "pray_allow_chunks ",
    "pray_uncompress_sanity_check ", "progress_indicators",
    // Minds and bodies
    "Action Script To Neuron Mappings", "Bad Action Script", "Brain Parameters", "Category Representative Algorithms",
    "Creature Reach", "Decision Offsets to Expected Agent Script", "Good Action Script", "Migration Parameters",
    "Moniker Friendly Names", "Moniker Friendly Names ", "drive_chemical_numbers",
    // Speech
    "Base Syntax", "Creature Actions", "Creature Drives", "Default Marrok Speak", "Default Olym Speak",
    "Default Rusko Speak", "Default Speak", "Default Tovi Speak", "DefaultVoice", "Learnt Nice Drives",
    "Learnt Personals", "Learnt Qualifiers", "Learnt Specials", "Localised Syntax"};

namespace {

// The voices among which creatures choose; others are those of scripts.
bool IsVoiceOfCreatures(std::string_view tag) {
    constexpr std::string_view species[] = {"Tovi ", "Marrok ", "Rusko ", "Olym "};
    const auto beginsTag = [tag](std::string_view name) { return tag.starts_with(name); };
    const bool hasSex = tag.find("Male ") != tag.npos || tag.find("Female ") != tag.npos;
    return tag == "DefaultVoice" || (hasSex && std::ranges::any_of(species, beginsTag));
}

// A voice names its table of letters, and then each sound and the time that this one takes.
bool IsCompleteVoice(const Catalogue& texts, std::string_view tag) {
    constexpr int32_t voiceSize = 65, tableSize = 81;
    if (!texts.HasTag(tag) || texts.GetCount(tag) < voiceSize) return false;
    const std::string& table = texts.GetText(tag, 0);
    return texts.HasTag(table) && texts.GetCount(table) >= tableSize;
}

bool HasSameTexts(const Catalogue& texts, const Catalogue& others, std::string_view tag) {
    if (!texts.HasTag(tag) || !others.HasTag(tag) || texts.GetCount(tag) != others.GetCount(tag)) return false;
    for (int32_t i = 0; i < texts.GetCount(tag); ++i)
        if (texts.GetText(tag, i) != others.GetText(tag, i)) return false;
    return true;
}

}  // namespace

bool IsNeededByProgram(std::string_view tag) {
    return std::ranges::any_of(neededTags, [tag](std::string_view needed) {
        return needed.ends_with(' ') ? tag.starts_with(needed) : tag == needed;
    });
}

bool IsRuleForPackages(std::string_view tag) {
    return tag == "Pray System File Extensions" || tag.starts_with("pray_");
}

std::vector<NeededTexts> ListTextsOfCreatures(int32_t genus) {
    // For each of the seven kinds of words, four times over.
    constexpr int32_t babbleCount = 28;
    return {{"Bad Action Script", 0},      {"Good Action Script", 0},
            {"Brain Parameters", 2},       {"Migration Parameters", 2},
            {"Creature Reach", 2},         {"Moniker Friendly Names", 1},
            {"drive_chemical_numbers", 0}, {"Creature Actions", 14},
            {"Creature Drives", 20},       {"Learnt Nice Drives", 20},
            {"Learnt Personals", 1},       {"Learnt Qualifiers", 5},
            {"Learnt Specials", 12},       {LinguisticFaculty::GetBabbleTag(genus), babbleCount}};
}

std::string FindLostTexts(const Catalogue& before, const Catalogue& now) {
    for (const std::string_view tag : before.FindTags("")) {
        if (IsVoiceOfCreatures(tag) && IsCompleteVoice(before, tag) && !IsCompleteVoice(now, tag))
            return std::string(tag);
        if (!IsNeededByProgram(tag)) continue;
        const int32_t count = now.HasTag(tag) ? now.GetCount(tag) : -1;
        const int32_t countBefore = before.GetCount(tag);
        // Saved creatures remember something of each category: of those there must not be more either.
        if (count < countBefore || (tag == "Agent Categories" && count != countBefore)) return std::string(tag);
    }
    for (const std::string_view tag : now.FindTags("")) {
        if (IsRuleForPackages(tag) && !HasSameTexts(before, now, tag)) return std::string(tag);
        // Creatures would take to a new voice, and fail to speak.
        if (IsVoiceOfCreatures(tag) && !before.HasTag(tag) && !IsCompleteVoice(now, tag)) return std::string(tag);
    }
    return {};
}
