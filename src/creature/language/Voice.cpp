/*
 * Turns a text into a series of sound tokens with start times. Load fills the masks, sounds and
 * delays from the catalogue, and Read from an archive. BeginSpeech then reduces the text to
 * letters and single blanks, and repeated calls of NextSound walk through it, with ChooseSound
 * picking a sound by a letter and its two neighbours. The position and time are kept between those
 * calls, so a new BeginSpeech ends the speech before it.
 */
#include "creature/language/Voice.h"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <utility>

#include "common/Catalogue.h"
#include "common/Characters.h"
#include "common/Numbers.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

namespace {

const RegisterPersistent<Voice> registration("Voice");

// What stands for a blank, and for the beginning and the end of a text.
constexpr int32_t gap = 26;

// Scripts make texts of any length. Each letter is a sound that waits for its time.
constexpr size_t longestSpeech = 10'000;

int32_t Classify(char letter) {
    return letter >= 'a' && letter <= 'z' ? letter - 'a' : gap;
}

// Sounds serve in four groups, by what is around the letter.
struct SoundGroup {
    int32_t first;
    int32_t count;
    // For first 4 and count 7 this is 0x7F shifted by 4, or 0x7F0. The four groups share no bits.
    uint32_t GetMask() const { return ((1u << count) - 1) << first; }
};
constexpr SoundGroup betweenWords{0, 4};
constexpr SoundGroup wordStart{4, 7};
constexpr SoundGroup wordEnd{11, 7};
constexpr SoundGroup insideWord{18, 14};

}  // namespace

bool Voice::Load(const std::string& tag) {
    if (!theCatalogue.HasTag(tag)) return false;
    // The first text under the tag names the table of masks; after it come pairs of a sound's name
    // and its delay. Both tags are checked before anything is changed.
    const std::string table = theCatalogue.GetText(tag, 0);
    if (!theCatalogue.HasTag(table)) return false;
    int32_t entry = 0;
    // A text that is no number leaves what was there.
    for (auto& row : letterMasks)
        for (uint32_t& mask : row) std::sscanf(theCatalogue.Get(table, entry++), "%x", &mask);
    for (int32_t sound = 0; sound < SoundCount; ++sound) {
        const std::string& soundName = theCatalogue.GetText(tag, 2 * sound + 1);
        // Up to four letters are packed into the token, the first in the lowest byte: "abcd" gives
        // 0x64636261.
        sounds[sound] = 0;
        for (size_t place = 0; place < std::min<size_t>(soundName.size(), 4); ++place)
            sounds[sound] |= uint32_t(uint8_t(soundName[place])) << 8 * place;
        std::sscanf(theCatalogue.Get(tag, 2 * sound + 2), "%d", &delays[sound]);
    }
    name = tag;
    return true;
}

bool Voice::FindCreatureVoice(int32_t genus, int32_t variant, int32_t sex, int32_t lifeStage) {
    static constexpr const char* species[] = {"Tovi", "Marrok", "Rusko", "Olym"};
    static constexpr const char* stages[] = {"Embryo", "Baby",  "Child", "Adolescent",
                                             "Youth",  "Adult", "Old",   "Senile"};
    const std::string prefix = variant == 0 ? " " : " " + std::to_string(variant) + " ";
    const std::array<const char*, 2> sexes = sex == 2 ? std::array{"Female ", "Male "} : std::array{"Male ", "Female "};
    if (genus > int32_t(std::size(species)) || lifeStage >= int32_t(std::size(stages))) return false;
    // Falls back from the own genus to lower ones, within a genus to the other sex, and within a
    // sex to younger stages. For genus 2, sex 2, stage 1 and no variant, it tries "Marrok Female
    // Baby", "Marrok Female Embryo", then "Marrok Male Baby".
    for (int32_t kind = genus; kind > 0; --kind)
        for (const char* const sexName : sexes)
            for (int32_t stage = lifeStage; stage >= 0; --stage)
                if (Load(species[kind - 1] + prefix + sexName + stages[stage])) return true;
    return false;
}

bool Voice::SetCreatureVoice(int32_t genus, int32_t sex, int32_t lifeStage) {
    return FindCreatureVoice(genus, 0, sex, lifeStage) || Load("DefaultVoice");
}

bool Voice::BeginSpeech(const std::string& newText) {
    if (!IsLoaded()) return false;
    // The dots at both ends count as gaps and give the first and last letter a neighbour to look
    // at. "Hi, you!" becomes ".hi you.".
    text = ".";
    for (const char character : newText) {
        if (text.size() > longestSpeech) break;
        const char letter = ToLower(character);
        const bool isGapAfterWord = letter == ' ' && Classify(text.back()) != gap;
        if (Classify(letter) != gap || isGapAfterWord) text += letter;
    }
    text += '.';
    position = 1;
    time = 0;
    return text.size() > 2;
}

bool Voice::NextSound(uint32_t& token, int32_t& startTime) {
    token = 0;
    startTime = 0;
    const auto last = int32_t(text.size()) - 1;
    // A token of 0 is passed over, but its delay still moves the start of the next sound.
    while (token == 0) {
        if (position >= last) return false;
        const int32_t before = Classify(text[position - 1]);
        const int32_t here = Classify(text[position]);
        const int32_t after = Classify(text[position + 1]);
        const int32_t sound = ChooseSound(before, here, after);
        token = sounds[sound];
        startTime = time;
        time = WrappingAdd(time, delays[sound]);
        // Inside a word every other letter is silent.
        const bool isInside = position + 1 < last && here != gap && after != gap && Classify(text[position + 2]) != gap;
        // In "push" the p skips the u, because two more letters of the word follow it. The s has
        // just one after it, so the h is sounded too.
        position += isInside ? 2 : 1;
    }
    return true;
}

int32_t Voice::ChooseSound(int32_t before, int32_t here, int32_t after) const {
    uint32_t fitting = letterMasks[0][before] & letterMasks[1][here] & letterMasks[2][after];
    const int32_t sum = before + here + after;
    const SoundGroup* group = nullptr;
    // A gap at the letter itself decides the group before one in front of it or behind it. A
    // single letter has gaps on both sides, and as the start and end groups share no sound,
    // nothing is left to fit.
    for (const auto& [letter, ofLetter] : {std::pair(here, &betweenWords), {before, &wordStart}, {after, &wordEnd}}) {
        if (letter != gap) continue;
        fitting &= ofLetter->GetMask();
        if (!group) group = ofLetter;
    }
    if (!group) {
        group = &insideWord;
        fitting &= group->GetMask();
    }
    // The sum still gives a fixed choice: a lone "a" makes 26 + 0 + 26 = 52, 52 % 7 = 3, and so
    // sound 4 + 3 = 7.
    if (fitting == 0) return group->first + sum % group->count;
    // Each step clears the lowest bit, so the same three letters give the same sound. With three
    // fitting sounds and a sum of 31 one bit is cleared and the second sound is taken.
    for (int32_t others = sum % std::popcount(fitting); others > 0; --others) fitting &= fitting - 1;
    return std::countr_zero(fitting);
}

bool Voice::Write(QuillarksArchive& archive) const {
    archive.Write(letterMasks);
    for (int32_t sound = 0; sound < SoundCount; ++sound) {
        archive.Write(sounds[sound]);
        archive.Write(delays[sound]);
    }
    return true;
}

bool Voice::Read(QuillarksArchive& archive) {
    if (archive.GetVersion() < Since::Oldest) return false;
    archive.Read(letterMasks);
    for (int32_t sound = 0; sound < SoundCount; ++sound) {
        archive.Read(sounds[sound]);
        archive.Read(delays[sound]);
    }
    // The archive holds no name, so the contents are compared with those of a new voice to tell
    // whether one was stored.
    const Voice unset;
    // Any name will do: it tells that there is a voice.
    if (letterMasks != unset.letterMasks || sounds != unset.sounds || delays != unset.delays) name = "Lozenged";
    // After reading, blanks make no sound, but their delays remain and keep the pause between
    // words.
    for (int32_t sound = 0; sound < betweenWords.count; ++sound) sounds[sound] = 0;
    return true;
}
