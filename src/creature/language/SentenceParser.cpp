/*
 * Turns heard text into word numbers and a pattern of letters, and lets the listener pick up words
 * from a creature that speaks. UnderstandSentence walks through the text, tries phrases with
 * FindWord, then as names from CreatureNames, and hands the result to LearnFromSpeaker at the end.
 * Listening can change the vocabulary, since both FindWord and LearnFromSpeaker call Hear on the
 * listener's own words.
 */
#include "creature/language/SentenceParser.h"

#include <algorithm>

#include "agents/manager/AgentManager.h"
#include "common/Catalogue.h"
#include "creature/Creature.h"
#include "creature/language/LinguisticFaculty.h"
#include "creature/Stimulus.h"

namespace {

constexpr size_t longestText = 1024;  // sentences also come from other machines

// 0 for words that a pattern does not show.
char GetLetter(int32_t type, int32_t index) {
    switch (type) {
        case LinguisticFaculty::Verb:
            return 'v';
        case LinguisticFaculty::Noun:
            return 'n';
        case LinguisticFaculty::Drive:
            return 'd';
        case LinguisticFaculty::NiceDrive:
            return 'z';
        case LinguisticFaculty::Personal:
            return 'p';
        case LinguisticFaculty::Special:
            // The index of the special word picks the letter: 0 gives g, 4 gives h, 5 to 8 give o,
            // and 2 gives the zero of a word that is not shown. The string has to grow with the
            // list of special words.
            return "gb\0\0hoooo12h"[index];
        default:
            return 0;
    }
}

}  // namespace

const std::string& CreatureNames::GetDefaultName() {
    return theCatalogue.GetText("Learnt Personals", 0);
}

const std::vector<CreatureNames::Entry>& CreatureNames::Get() {
    if (isBuilt) return entries;
    // The list is a snapshot: a name learnt after this call does not show up in the same object.
    isBuilt = true;
    for (const AgentHandle& creature : GetAgentManager().GetCreatures()) {
        if (!creature.IsCreature()) continue;
        const VocabWord& name = creature.AsCreature().GetLinguisticFaculty().GetWord(LinguisticFaculty::Personal, 0);
        if (name.strength > 0 && name.word != GetDefaultName()) entries.push_back({creature, name.spoken, name.word});
    }
    return entries;
}

size_t LinguisticFaculty::GetLongestWord(CreatureNames& names) const {
    size_t longest = 0;
    for (const std::vector<VocabWord>& words : vocabulary)
        for (const VocabWord& word : words) longest = std::max({longest, word.word.size(), word.spoken.size()});
    for (const CreatureNames::Entry& name : names.Get())
        longest = std::max({longest, name.word.size(), name.spoken.size()});
    return longest;
}

// Only what the creature has heard often enough to know it.
bool LinguisticFaculty::FindWord(std::string_view phrase, Match& match) {
    // Types are searched by their number, so a phrase that is known both as a verb and as a noun
    // counts as the verb.
    for (int32_t type = 0; type < TypeCount; ++type) {
        if (type == Personal && !HasOwnName()) continue;
        for (int32_t index = 0; index < GetWordCount(type); ++index) {
            VocabWord& word = GetWord(type, index);
            if (!(word.strength > 0)) continue;
            const bool isSpoken = word.spoken == phrase;
            if (!isSpoken && word.word != phrase) continue;
            if (!isSpoken) word.Hear(std::string(word.word));
            match.type = type;
            match.index = index;
            return true;
        }
    }
    return false;
}

bool LinguisticFaculty::UnderstandSentence(const Stimulus& speech, std::string_view text, CreatureNames& names,
                                           UnderstoodSentence& understood) {
    text = text.substr(0, longestText);
    const size_t longestWord = GetLongestWord(names);
    const bool isUser = speech.source.IsPointerAgent();
    std::array<int32_t, TypeCount> first;
    first.fill(-1);
    bool isUnderstood = false;

    // A single letter is a word only when it is all that is said.
    for (size_t position = 0; position + (position == 0 ? 1 : 2) <= text.size();) {
        const VocabWord& look = GetWord(Special, Look);
        // The user's "look" is recognised even at strength 0, and as the mere beginning of the
        // remaining text. It takes the place of the first special word but adds no letter.
        if (isUser && first[Special] == -1)
            for (const std::string& form : {look.spoken, look.word})
                if (!form.empty() && text.substr(position).starts_with(form)) first[Special] = Look;

        const size_t start = text[position] == ' ' ? position + 1 : position;
        // Without a match the search moves on by one letter, not by one word: "xpush" fails as a
        // whole, then "push" is found from the second letter.
        size_t next = start + 1;
        // One word, then two, and so on.
        for (size_t end = start; end < text.size() && end - start <= longestWord;) {
            // The shortest known phrase wins: "red ball" is tried after "red" has failed.
            end = std::min(text.find(' ', end + 1), text.size());
            const std::string_view phrase = text.substr(start, end - start);
            Match match;
            if (FindWord(phrase, match)) {
                if (first[size_t(match.type)] == -1) {
                    first[size_t(match.type)] = match.index;
                    // Both kinds of drive share the index, so a later word of either kind is
                    // ignored. Just the letter d or z tells which one was heard.
                    if (match.type == Drive) first[NiceDrive] = match.index;
                    if (match.type == NiceDrive) first[Drive] = match.index;
                    if (const char letter = GetLetter(match.type, match.index)) understood.pattern += letter;
                }
            } else {
                const auto& entries = names.Get();
                const auto name = std::ranges::find_if(entries, [&](const CreatureNames::Entry& entry) {
                    return !(entry.creature == agent->GetSelfHandle()) &&
                           (entry.spoken == phrase || entry.word == phrase);
                });
                if (name == entries.end()) continue;
                // Unlike words, a later name replaces an earlier one, and each adds its c.
                understood.creature = name->creature;
                understood.pattern += 'c';
            }
            isUnderstood = true;
            next = end + 1;
            break;
        }
        position = next;
    }
    understood.verb = first[Verb];
    understood.noun = first[Noun];
    understood.drive = first[Drive];
    understood.special = first[Special];
    // Runs even when nothing was understood: a word that was missed is one to learn.
    LearnFromSpeaker(speech, understood);
    return isUnderstood;
}

// A creature takes over how others say what they know better.
void LinguisticFaculty::LearnFromSpeaker(const Stimulus& speech, const UnderstoodSentence& understood) {
    if (!speech.source.IsCreature()) return;
    const LinguisticFaculty& speaker = speech.source.AsCreature().GetLinguisticFaculty();
    const auto learn = [&](int32_t type, int32_t meant, int32_t heard) {
        if (meant < 0 || meant >= GetWordCount(type) || meant == heard) return;
        const VocabWord& theirs = speaker.GetWord(type, meant);
        VocabWord& own = GetWord(type, meant);
        // An own word of strength 0.17 falls to 0.07 at the first different form and to 0 at the
        // second, when Hear puts that form in its place.
        if (theirs.strength > own.strength) own.Hear(theirs.spoken);
    };
    learn(Verb, speech.verb, understood.verb);
    learn(Noun, speech.noun, understood.noun);
}
