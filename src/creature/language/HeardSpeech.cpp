/*
 * Lets a creature react to speech. HandleSpeech cleans the text, tries it as a command to learn a
 * word, and otherwise has it parsed into a pattern of letters. That pattern decides between
 * praise, blame and order, and then whether and how Reply answers. Orders go to the brain as input
 * to its noun and verb lobes, so they compete with the creature's own wishes.
 */
#include <algorithm>

#include "agents/Agent.h"
#include "common/Catalogue.h"
#include "common/FileNames.h"
#include "common/Numbers.h"
#include "common/Random.h"
#include "creature/brain/Brain.h"
#include "creature/Creature.h"
#include "creature/faculties/MotorFaculty.h"
#include "creature/faculties/SensoryFaculty.h"
#include "creature/language/LinguisticFaculty.h"
#include "creature/language/SentenceParser.h"
#include "world/World.h"

// A sentence may teach a word, praise, blame, order or ask; some say only how the speaker is.

namespace {

// By the number of their genes.
enum SpeechStimulus : int32_t { UserSpoke = 10, CreatureSpoke = 11, Praised = 40, Blamed = 42 };

constexpr float obedience = 0.7f;  // of a word that is known perfectly

constexpr std::string_view praises[] = {"pg", "gp", "g"};
constexpr std::string_view blames[] = {"pb", "bp", "b"};
constexpr std::string_view orders[] = {"pv", "vnp", "1vnp", "2vnp", "pvn", "pvc", "1vcp", "2vcp",
                                       "vn", "vc",  "v",    "1vc",  "2vc", "1vn", "2vn",  "vcp"};
constexpr std::string_view nameQuestion = "1vnc";

// The whole pattern must match: "vn" does not count as "vnp".
bool IsOneOf(const std::string& pattern, const auto& patterns) {
    return std::ranges::find(patterns, pattern) != std::end(patterns);
}

// Blanks at the start are dropped, runs of them become one space, and letters become small: " Push
// \t Ball " gives "push ball". The search for names and the commands rely on this form.
std::string Simplify(const std::string& heard) {
    std::string text;
    for (const char letter : heard) {
        const bool isBlank = letter == ' ' || letter == '\t' || letter == '\r' || letter == '\n';
        if (!isBlank)
            text += letter;
        else if (!text.empty() && text.back() != ' ')
            text += ' ';
    }
    if (text.ends_with(' ')) text.pop_back();
    ToLowerInPlace(text);
    return text;
}

// The catalogue holds the numbers of the actions as text, one in each entry. A tag without entries
// lists nothing.
bool IsListed(const char* tag, int32_t action) {
    for (int32_t i = 0; i < theCatalogue.GetCount(tag); ++i)
        if (ReadInteger(theCatalogue.Get(tag, i)) == action) return true;
    return false;
}

}  // namespace

bool SensoryFaculty::HearsOwnName(const std::string& heard) const {
    const VocabWord& name = creature->GetLinguisticFaculty().GetWord(LinguisticFaculty::Personal, 0);
    // A name without strength has not been learnt, so the creature does not respond to it.
    if (heard.empty() || !(name.strength > 0)) return false;
    // The blanks around text and name make only whole words match: "ann" is not found in "joanna".
    const std::string text = " " + Simplify(heard) + " ";
    return text.find(" " + name.spoken + " ") != std::string::npos ||
           text.find(" " + name.word + " ") != std::string::npos;
}

void SensoryFaculty::HandleSpeech(const Stimulus& stimulus, CreatureNames& names) {
    LinguisticFaculty& language = creature->GetLinguisticFaculty();
    const std::string text = Simplify(stimulus.text);
    const bool isUser = stimulus.source.IsPointerAgent();
    UnderstoodSentence sentence;
    // A command to learn is not parsed as a sentence too, but it still counts as speech below.
    if (!language.LearnFromCommand(text) && language.UnderstandSentence(stimulus, text, names, sentence)) {
        sentence.pattern = LinguisticFaculty::DelocaliseSyntax(sentence.pattern);
        // Only the user can praise or blame. The same words from a creature bring neither
        // stimulus.
        if (isUser && IsOneOf(sentence.pattern, praises))
            StimulateFromGene(stimulus.source, Praised, -1, 1, false);
        else if (isUser && IsOneOf(sentence.pattern, blames))
            StimulateFromGene(stimulus.source, Blamed, -1, 1, false);
        else if (IsOneOf(sentence.pattern, orders))
            ObeySentence(stimulus, sentence);
        Reply(stimulus, sentence, names);
    }
    // Given for any speech, understood or not, so praise from the user brings two stimuli.
    if (isUser)
        StimulateFromGene(stimulus.source, UserSpoke, -1, 1, false);
    else if (stimulus.source.IsCreature())
        StimulateFromGene(stimulus.source, CreatureSpoke, -1, 1, false);
}

// As far as it likes: the words only raise what the creature may choose to do.
void SensoryFaculty::ObeySentence(const Stimulus& stimulus, const UnderstoodSentence& sentence) {
    LinguisticFaculty& language = creature->GetLinguisticFaculty();
    Brain& brain = creature->GetBrain();

    // Whom or what it is about. A creature that speaks of a thing means the one that it looks at itself.
    AgentHandle named = sentence.creature;
    int32_t category = sentence.noun;
    if (named.IsValid()) {
        category = MakeCreatureRepresentative(named);
    } else if (category >= 0) {
        // What the speaker looks at counts only if it is of the category spoken of. Otherwise the
        // listener's own representative of that category is meant.
        if (stimulus.source.IsCreature()) named = stimulus.source.AsCreature().GetItAgent();
        if (named.IsValid() && GetCategoryOfAgent(named) == category)
            MakeRepresentative(named);
        else
            named = GetRepresentative(category);
    }

    float liking = 0;
    float strength = 0;
    GetFriendOrFoeOpinion(named, liking, strength);
    // An objection to harming a friend or being good to a foe. Opinions between -0.1 and 0.1 raise
    // none, and the order reaches the brain all the same.
    if ((liking > 0.1f && IsListed("Bad Action Script", sentence.verb)) ||
        (liking < -0.1f && IsListed("Good Action Script", sentence.verb)))
        language.SayOpinion(named, 4, false);

    const int32_t verbNeuron = Brain::ActionScriptToNeuron(sentence.verb);
    const float verbAmount = obedience * language.GetWord(LinguisticFaculty::Verb, sentence.verb).strength;
    const bool hasNoun = category >= 0 && category < language.GetWordCount(LinguisticFaculty::Noun);
    // A noun that was spoken counts by how well its word is known: a strength of 0.5 gives 0.35. A
    // creature meant without a noun gets the full 0.7, and a category outside the vocabulary gets
    // 0.
    const float nounAmount = hasNoun && sentence.noun >= 0
                                 ? obedience * language.GetWord(LinguisticFaculty::Noun, category).strength
                             : hasNoun ? obedience
                                       : 0;
    brain.AddLobeInput("noun", category, nounAmount);
    brain.AddLobeInput("verb", verbNeuron, verbAmount);
    // Once more, when the creature looks there.
    if (hasNoun && category != creature->GetMotorFaculty().attention)
        language.pendingOrder = {verbNeuron, category, verbAmount, nounAmount};
}

// Who is spoken to may answer.
void SensoryFaculty::Reply(const Stimulus& stimulus, const UnderstoodSentence& sentence, CreatureNames& names) {
    LinguisticFaculty& language = creature->GetLinguisticFaculty();
    const int32_t delay = stimulus.source.IsCreature() ? 9 : 4;
    // With the lowest bit cleared the draw is at most 65534 / 65535, hence below 1: a chance of 1
    // always answers, and a chance of 0 never does.
    const float draw = float((NextRandom() >> 16) & ~1u) / 65535;
    const bool isQuestion = sentence.pattern == nameQuestion;
    if (!isQuestion && !(draw < theWorld->gameVariables.GetFloat("engine_chattiness_chance"))) return;

    const std::string& pattern = sentence.pattern;
    if (isQuestion) {
        const auto& entries = names.Get();
        // A creature missing from the list of names is called by the default name.
        const auto name = std::ranges::find(entries, sentence.creature, &CreatureNames::Entry::creature);
        language.QueueSentence(name == entries.end() ? CreatureNames::GetDefaultName() : name->spoken, true, delay, -1,
                               sentence.noun, false);
    } else if (pattern.find('o') != std::string::npos && sentence.creature.IsValid()) {
        language.SayOpinion(sentence.creature, delay, true);
    } else if (pattern.find_first_of("dz") != std::string::npos) {
        language.SayNeed(sentence.drive, delay, true);
    } else if (pattern.find('h') != std::string::npos) {
        language.SayNeed(-1, delay, true);
    } else if (IsOneOf(pattern, orders)) {
        language.SayDecision();
    }
}
