/*
 * Moves one word between three ways of saying it: baby talk, easier letters and the correct form.
 * Set and Hear change the strength, and on its way up the thresholds 0.31 and 0.8 decide when
 * spoken is made anew.
 */
#include "creature/language/VocabWord.h"

#include <algorithm>

#include "common/Catalogue.h"
#include "creature/AgentCategories.h"

namespace {

constexpr float conversionStrength = 0.31f;
constexpr float correctStrength = 0.8f;
// A word taken over by hearing starts at 0.14. The third hearing brings 0.42 and easier letters,
// the sixth 0.84 and the correct form.
constexpr float hearingGain = 0.14f;
constexpr float hearingLoss = 0.1f;

std::string GetLetters(const char* tag, const char* standard) {
    return theCatalogue.HasTag(tag) ? theCatalogue.GetText(tag, 0) : standard;
}

const std::string& GetVowels() {
    static const std::string vowels = GetLetters("vocab_vowels", "aeiouAEIOU");
    return vowels;
}

const std::string& GetConsonants() {
    static const std::string consonants = GetLetters("vocab_consonants", "bcdfghjklmnpqrstvwxyzBCDFGHJKLMNPQRSTVWXYZ");
    return consonants;
}

}  // namespace

void VocabWord::Set(const std::string& newWord, int32_t lifeStage, bool isPerfect) {
    word = newWord;
    if (isPerfect) {
        strength = 1;
        spoken = word;
        return;
    }
    // At stage 0 the strength is 0 and spoken stays as it was.
    strength = lifeStage == 0 ? 0 : lifeStage == 1 ? 0.17f : 0.66f;
    if (strength >= conversionStrength)
        ConvertChunks();
    else if (strength > 0)
        BabyTalk();
}

void VocabWord::Hear(const std::string& heard) {
    if (heard == word) {
        strength = std::min(1.0f, strength + hearingGain);
        if (strength >= correctStrength)
            spoken = word;
        else if (strength >= conversionStrength)
            ConvertChunks();
        return;
    }
    strength = std::max(0.0f, strength - hearingLoss);
    if (strength > 0) return;
    // The old word is forgotten.
    word = heard;
    BabyTalk();
    strength = hearingGain;
}

void VocabWord::BabyTalk() {
    // With the standard letters "push" is cut to "pu" and doubled to "pupu", "apple" is cut after
    // its first consonant and gives "apap", and "three" gives a single "thre".
    size_t end = word.find_first_of(GetVowels());
    if (end == 0) end = word.find_first_of(GetConsonants());
    const size_t length = GetVowels().empty() || end == std::string::npos ? word.size() : end + 1;
    spoken = word.substr(0, length);
    if (word.size() < 6 ? length <= 2 : length < 5) spoken += spoken;
}

void VocabWord::ConvertChunks() {
    // Starting from the word keeps changes from piling up over several calls. Each change replaces
    // one occurrence, in the result of those before it.
    spoken = word;
    for (const auto& [from, to] : theAgentCategories.GetWordChanges())
        if (const size_t place = spoken.find(from); place != std::string::npos) spoken.replace(place, from.size(), to);
}
