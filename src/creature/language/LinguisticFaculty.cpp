/*
 * Keeps the words a creature knows, in one list for each type of word, with a strength for each.
 * Init fills the lists with babble of strength 0; LearnWord and LearnFromCommand replace it by
 * real words. The sizes are set in the constructor, and both the commands and the archive are
 * checked against them.
 */
#include "creature/language/LinguisticFaculty.h"

#include <algorithm>
#include <sstream>

#include "agents/AgentFacultyInterface.h"
#include "common/Catalogue.h"
#include "common/Characters.h"
#include "common/FileNames.h"
#include "common/Numbers.h"
#include "common/Random.h"
#include "creature/AgentCategories.h"
#include "creature/CreatureFacultyInterface.h"
#include "creature/faculties/LifeFaculty.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

namespace {

const RegisterPersistent<LinguisticFaculty> registration("LinguisticFaculty");

// As commands to learn a word name them.
constexpr std::string_view typeNames[] = {"verb", "noun", "drive", "special", "qualifier", "personal", "nice_drive"};

// From a stranger's creature it may have megabytes, and whoever learns it says all of them.
void ReadWord(QuillarksArchive& archive, std::string& word) {
    constexpr size_t longestWord = 1000;
    archive.Read(word);
    // The smaller of both sizes, so a short word is never padded.
    word.resize(std::min(word.size(), longestWord));
}

}  // namespace

LinguisticFaculty::LinguisticFaculty() {
    // In the order of the types, the same as in typeNames. The number of nouns follows the agent
    // categories, which must therefore be loaded before a creature is made.
    const int32_t counts[] = {AgentCategories::DecisionCount, theAgentCategories.GetCount(), 20, 12, 5, 1, 20};
    for (size_t type = 0; type < vocabulary.size(); ++type) vocabulary[type].resize(size_t(counts[type]));
}

const char* LinguisticFaculty::GetBabbleTag(int32_t genus) {
    constexpr const char* tags[] = {"Default Tovi Speak", "Default Marrok Speak", "Default Rusko Speak",
                                    "Default Olym Speak"};
    // Genus 1 takes the first tag. Any number outside the list, 0 included, gets the default.
    return genus >= 1 && genus <= int32_t(std::size(tags)) ? tags[genus - 1] : "Default Speak";
}

void LinguisticFaculty::Init() {
    const char* const tag = GetBabbleTag(agent->GetGenus());
    for (int32_t type = 0; type < TypeCount; ++type)
        for (VocabWord& word : vocabulary[size_t(type)]) {
            // The top two bits choose one of four variants, for each word anew.
            const auto variant = int32_t(NextRandom() >> 30);
            // The catalogue lists the babble of all types for one variant, then for the next: type
            // 1 in variant 2 is entry 1 + 2 * TypeCount.
            word.word = word.spoken = theCatalogue.GetText(tag, type + TypeCount * variant);
            word.strength = 0;
        }
}

void LinguisticFaculty::LearnWord(int32_t type, int32_t index, const std::string& text, bool isPerfect) {
    std::string word = text;
    ToLowerInPlace(word);
    GetWord(type, index).Set(word, creature->GetLifeFaculty().GetStage(), isPerfect);
}

// Takes texts such as "learn noun 3 red ball": mode, type, index, and a word that may have several
// parts. Anything else returns false and changes nothing, so the caller can treat it as ordinary
// speech. Mode and type are compared as they are and must be in small letters.
bool LinguisticFaculty::LearnFromCommand(const std::string& text) {
    std::istringstream tokens(text);
    std::string mode, typeName, number, word, next;
    if (!(tokens >> mode >> typeName >> number >> word)) return false;
    while (tokens >> next) word += " " + next;

    const bool isPerfect = mode == "perfect";
    const auto found = std::ranges::find(typeNames, typeName);
    // At most nine digits always fit into 32 bits, and as a minus sign is no digit, the index
    // cannot be negative.
    const bool isNumber = number.size() < 10 && std::ranges::all_of(number, IsDigit);
    if ((!isPerfect && mode != "learn") || found == std::end(typeNames) || !isNumber) return false;
    // The position in typeNames is the type itself, so that list must keep the order of the
    // vocabulary.
    const auto type = int32_t(found - typeNames);
    const int32_t index = ReadInteger(number);
    if (index >= GetWordCount(type)) return false;

    VocabWord& learnt = GetWord(type, index);
    if (isPerfect)
        LearnWord(type, index, word, true);
    else
        learnt.Hear(word);
    // Said after the change, so the creature repeats the word as it now speaks it.
    QueueSentence(learnt.spoken, false, 1, -1, -1, false);
    return true;
}

bool LinguisticFaculty::Write(QuillarksArchive& archive) const {
    Faculty::Write(archive);
    for (const std::vector<VocabWord>& words : vocabulary) {
        archive.WriteCount(words.size());
        for (const VocabWord& word : words) {
            archive.Write(word.word);
            archive.Write(word.spoken);
            archive.Write(word.strength);
            // Belongs to the faculty but is stored with each word. Read has to take it in the same
            // place, and the last one read stands.
            archive.Write(voiceReady);
        }
    }
    archive.Write(speechDelay);
    archive.Write(pendingOrder);
    return true;
}

bool LinguisticFaculty::Read(QuillarksArchive& archive) {
    if (!Faculty::Read(archive)) return false;
    for (std::vector<VocabWord>& words : vocabulary) {
        // The lists cannot be matched up by position if the sizes differ, for instance when the
        // number of categories has changed.
        if (archive.ReadCount() != words.size())
            throw QuillarksArchive::Exception("LFE0001: vocab array size mismatch");
        for (VocabWord& word : words) {
            ReadWord(archive, word.word);
            ReadWord(archive, word.spoken);
            archive.Read(word.strength);
            archive.Read(voiceReady);
        }
    }
    archive.Read(speechDelay);
    if (archive.GetVersion() >= Since::PendingOrders) archive.Read(pendingOrder);
    // Not stored, so it starts afresh after loading.
    voiceAge = -1;
    return true;
}
