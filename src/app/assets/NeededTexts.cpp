#include "app/assets/NeededTexts.h"

#include <algorithm>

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

bool IsNeededByProgram(std::string_view tag) {
    return std::ranges::any_of(neededTags, [tag](std::string_view needed) {
        return needed.ends_with(' ') ? tag.starts_with(needed) : tag == needed;
    });
}

std::vector<std::string_view> ListTextsOfCreatures(int32_t genus) {
    return {"Bad Action Script",      "Good Action Script",
            "Brain Parameters",       "Migration Parameters",
            "Creature Reach",         "Moniker Friendly Names",
            "drive_chemical_numbers", "Creature Actions",
            "Creature Drives",        "Learnt Nice Drives",
            "Learnt Personals",       "Learnt Qualifiers",
            "Learnt Specials",        LinguisticFaculty::GetBabbleTag(genus)};
}
