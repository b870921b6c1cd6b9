/*
 * Decides when a creature talks, builds its sentences and utters them. Update delivers an order
 * that waited, then counts down or speaks the front of speechQueue; if the queue is empty, it may
 * make up something new. SayDecision, SayNeed and SayOpinion follow the letters of a localised
 * pattern, append the words in that order and hand the text to QueueSentence. SpeakSentence gives
 * it sound and a speech bubble, and a broadcast sentence also goes out as a Hear stimulus.
 */
#include <algorithm>
#include <cmath>

#include "agents/kinds/PointerAgent.h"
#include "agents/manager/AgentManager.h"
#include "agents/ScriptEvents.h"
#include "common/Catalogue.h"
#include "common/Numbers.h"
#include "common/Random.h"
#include "creature/brain/Brain.h"
#include "creature/chemistry/Biochemistry.h"
#include "creature/Creature.h"
#include "creature/faculties/LifeFaculty.h"
#include "creature/faculties/MotorFaculty.h"
#include "creature/faculties/SensoryFaculty.h"
#include "creature/language/LinguisticFaculty.h"
#include "creature/language/SentenceParser.h"
#include "creature/language/Voice.h"
#include "creature/Stimulus.h"
#include "world/map/Map.h"
#include "world/World.h"

namespace {

constexpr size_t mostSentences = 4;
constexpr int32_t usualDelay = 4;
constexpr float needThreshold = 0.25f;  // of a drive, above which the creature complains

// The two tags are parallel lists: the place of the pattern in one gives the text in the other.
// Without a tag, a match or a counterpart the pattern comes back unchanged.
std::string FindPattern(const std::string& pattern, const char* from, const char* to) {
    if (!theCatalogue.HasTag(from) || !theCatalogue.HasTag(to)) return pattern;
    for (int32_t i = 0; i < theCatalogue.GetCount(from); ++i)
        if (theCatalogue.GetText(from, i) == pattern)
            return i < theCatalogue.GetCount(to) ? theCatalogue.GetText(to, i) : pattern;
    return pattern;
}

// The variable has two names.
bool AreCreaturesSilent() {
    for (const char* const name : {"engine_dumb_quillarks", "engine_dumb_vivizadav"})
        if (const ZELKVar* const value = theWorld->gameVariables.Find(name);
            value && value->IsNumber() && value->GetInteger() == 1)
            return true;
    return false;
}

// The blank follows the piece, so that the order of pieces does not matter. FinishSentence takes
// the last one off.
void Append(std::string& sentence, const std::string& words) {
    sentence += words;
    sentence += ' ';
}

void FinishSentence(std::string& sentence) {
    if (!sentence.empty()) sentence.pop_back();
}

}  // namespace

std::string LinguisticFaculty::LocaliseSyntax(const std::string& pattern) {
    return FindPattern(pattern, "Base Syntax", "Localised Syntax");
}

std::string LinguisticFaculty::DelocaliseSyntax(const std::string& pattern) {
    return FindPattern(pattern, "Localised Syntax", "Base Syntax");
}

void LinguisticFaculty::Update() {
    const LifeFaculty::LifeState state = creature->GetLifeFaculty().GetLifeState();
    // In other states the delay of the queue stands still too, and a pending order keeps waiting.
    if (state != LifeFaculty::Awake && state != LifeFaculty::Zombie) return;
    DeliverOrder();
    if (!SpeakNextSentence()) SaySomething();
}

void LinguisticFaculty::DeliverOrder() {
    // The order waits until the attention is on its noun, then goes into the brain once. The reset
    // below sets the verb back to -1, which stops it from being given again.
    if (pendingOrder.verb == -1 || pendingOrder.noun != creature->GetMotorFaculty().attention) return;
    Brain& brain = creature->GetBrain();
    brain.AddLobeInput("verb", pendingOrder.verb, pendingOrder.verbAmount);
    brain.AddLobeInput("noun", pendingOrder.noun, pendingOrder.nounAmount);
    pendingOrder = PendingOrder();
}

// --- Sentences that wait ---

void LinguisticFaculty::QueueSentence(const std::string& text, bool isBroadcast, int32_t delay, int32_t verb,
                                      int32_t noun, bool flag) {
    if (speechQueue.size() >= mostSentences) return;
    // Only the front sentence counts down. With a delay of 4, four updates pass and the fifth
    // speaks it; the next sentence starts its own delay then.
    if (speechQueue.empty()) speechDelay = delay;
    speechQueue.push_back({text, verb, noun, isBroadcast, delay, flag});
}

// False when none waits.
bool LinguisticFaculty::SpeakNextSentence() {
    if (speechQueue.empty()) return false;
    if (speechDelay > 0) {
        --speechDelay;
        return true;
    }
    const Sentence sentence = std::move(speechQueue.front());
    speechQueue.pop_front();
    if (!speechQueue.empty()) speechDelay = speechQueue.front().delay;
    SpeakSentence(sentence.text);
    if (sentence.isBroadcast) {
        Stimulus stimulus;
        stimulus.mode = Stimulus::Hear;
        stimulus.source = agent->GetSelfHandle();
        stimulus.text = sentence.text;
        // The word numbers travel with the text, so that LearnFromSpeaker can compare what was
        // meant with what a listener understood.
        stimulus.verb = sentence.verb;
        stimulus.noun = sentence.noun;
        stimulus.speechFlag = sentence.flag;
        stimulus.Send(false);
    }
    return true;
}

bool LinguisticFaculty::PrepareVoice() {
    const LifeFaculty& life = creature->GetLifeFaculty();
    // A voice is kept until the creature is in a later stage of life than the one it was chosen
    // for.
    if (voiceReady && voiceAge >= life.GetStage()) return true;
    Voice& voice = agent->GetVoice();
    const int32_t genus = agent->GetGenus();
    const int32_t sex = agent->GetClassifier().Species();
    // The voice of a variant comes first. Failing that, the search is repeated without the variant
    // and ends at the default voice.
    const bool isFound = (life.variant != 0 && voice.FindCreatureVoice(genus, life.variant, sex, life.GetStage())) ||
                         voice.SetCreatureVoice(genus, sex, life.GetStage());
    if (!isFound) return false;
    voiceReady = true;
    voiceAge = life.GetStage();
    return true;
}

void LinguisticFaculty::SpeakSentence(const std::string& text) {
    if (!AreCreaturesSilent()) {
        // Without a voice there is no bubble either, while silenced creatures skip the sound and
        // still get the bubble.
        if (!PrepareVoice()) return;
        Voice& voice = agent->GetVoice();
        uint32_t sound = 0;
        int32_t delay = 0;
        if (voice.BeginSpeech(text))
            while (voice.NextSound(sound, delay)) agent->PlaySoundToken(sound, delay);
    }
    const ZELKVar self(agent->GetSelfHandle());
    GetAgentManager().QueueBroadcast(ScriptEvent::MakeSpeechBubble, self, ZELKVar(text), self);
}

// --- What it has to say ---

// Now and then, to whoever is near.
void LinguisticFaculty::SaySomething() {
    constexpr uint32_t chance = 0x21DFFFF;
    if (NextRandom() > chance) return;
    const float topic = RandomFloat(0, 1);
    const AgentHandle partner = FindPartner();
    // With a partner, a topic above 0.7 gives the decision, one above 0.4 a need and the rest an
    // opinion. Without one, a topic above 0.5 gives the decision and the rest a need.
    if (topic > 0.7f || (topic > 0.5f && !partner.IsValid()))
        SayDecision();
    else if (topic > 0.4f || !partner.IsValid())
        SayNeed(-1, usualDelay, false);
    else
        SayOpinion(partner, usualDelay, false);
}

AgentHandle LinguisticFaculty::FindPartner() const {
    AgentHandle partner;
    float nearest = agent->GetRange() + 1;
    const auto consider = [&](const AgentHandle& other) {
        const OwnPoint there = other.AsAgent().GetPosition();
        const float distance = std::fabs(agent->GetWayTo(other.AsAgent(), agent->GetPosition(), there).x);
        if (distance >= nearest) return;
        partner = other;
        nearest = distance;
    };
    for (const AgentHandle& other : GetAgentManager().GetCreatures())
        if (other.IsValid() && agent->CanSee(other)) consider(other);
    // The pointer needs no CanSee. As it comes last, it must be strictly nearer than the best
    // creature, by horizontal distance.
    if (const AgentHandle& pointer = GetAgentManager().GetPointer(); pointer.IsValid()) consider(pointer);
    return partner;
}

bool LinguisticFaculty::HasOwnName() const {
    return GetWord(Personal, 0).word != CreatureNames::GetDefaultName();
}

void LinguisticFaculty::AppendOwnName(std::string& sentence) {
    VocabWord& name = GetWord(Personal, 0);
    // The present form goes into this sentence; Hear below can improve it for the next one.
    Append(sentence, name.spoken);
    // Whoever uses a word learns to say it.
    if (HasOwnName()) name.Hear(std::string(name.word));
}

std::string LinguisticFaculty::GetQuantifier(float share) const {
    const int32_t count = GetWordCount(Qualifier);
    // With five qualifiers a share of 0.5 gives 2 and so the second word, while a share under 0.2
    // gives none. The upper bound keeps a share above 1 at the last word.
    const int32_t strength = std::min(TruncateToInteger(share * float(count)), count);
    // The blank is included because SayNeed adds this text without Append.
    return strength > 0 ? GetWord(Qualifier, strength - 1).spoken + " " : std::string();
}

void LinguisticFaculty::SayDecision() {
    constexpr uint32_t nameChance = 0x5555FFFF;
    const MotorFaculty& motor = creature->GetMotorFaculty();
    const int32_t decision = motor.decision;
    if (decision < 0 || decision >= GetWordCount(Verb)) return;
    int32_t noun = -1;
    std::string sentence;
    for (const char letter : LocaliseSyntax("pvn")) {
        if (letter == 'p' && NextRandom() <= nameChance) AppendOwnName(sentence);
        if (letter == 'v') Append(sentence, GetWord(Verb, decision).spoken);
        // The thing is named just when the verb needs one and the attention is a valid noun.
        // Otherwise noun stays -1, and listeners learn no noun from the sentence.
        if (letter == 'n' && MotorFaculty::NeedsObject(decision) && motor.attention >= 0 &&
            motor.attention < GetWordCount(Noun)) {
            noun = motor.attention;
            Append(sentence, GetWord(Noun, noun).spoken);
        }
    }
    FinishSentence(sentence);
    QueueSentence(sentence, true, usualDelay, decision, noun, false);
}

void LinguisticFaculty::SayNeed(int32_t drive, int32_t delay, bool flag) {
    constexpr int32_t firstToxin = 82, lastToxin = 89;
    constexpr float harmless = 0.2f;
    // Starting at the harmless level means that illness exceeds it just when one of the chemicals
    // does. Illness then outranks the drive, even one that was asked for.
    float illness = harmless;
    for (int32_t chemical = firstToxin; chemical <= lastToxin; ++chemical)
        illness = std::max(illness, creature->GetBiochemistry().GetConcentration(chemical));

    std::string quantifier;
    std::string phrase;
    if (illness > harmless) {
        // What lies above the threshold is stretched to the whole scale: a concentration of 0.6
        // gives (0.6 - 0.2) / 0.8 = 0.5.
        quantifier = GetQuantifier((illness - harmless) / (1 - harmless));
        phrase = GetWord(Special, Ill).spoken;
    } else {
        const bool isAnyDrive = drive < 0 || drive >= GetWordCount(Drive);
        if (isAnyDrive) {
            drive = 0;
            for (int32_t other = 1; other < GetWordCount(Drive); ++other)
                if (creature->GetDriveLevel(uint32_t(other)) > creature->GetDriveLevel(uint32_t(drive))) drive = other;
        }
        const float level = creature->GetDriveLevel(uint32_t(drive));
        if (level >= needThreshold) {
            quantifier = GetQuantifier((level - needThreshold) / (1 - needThreshold));
            phrase = GetWord(Drive, drive).spoken;
        } else if (isAnyDrive) {
            phrase = GetWord(Special, AllIsWell).spoken;
        } else {
            // Reached just for a drive that was asked for and is low. The scale runs downwards
            // here: a level of 0.125 gives 0.5, and the lower the level, the stronger the word.
            quantifier = GetQuantifier((needThreshold - level) / needThreshold);
            phrase = GetWord(NiceDrive, drive).spoken;
        }
    }

    std::string sentence;
    for (const char letter : LocaliseSyntax("pqd")) {
        if (letter == 'p') AppendOwnName(sentence);
        if (letter == 'q') sentence += quantifier;
        if (letter == 'd') Append(sentence, phrase);
    }
    FinishSentence(sentence);
    // No verb or noun is meant, so LearnFromSpeaker takes nothing from this sentence.
    QueueSentence(sentence, true, delay, -1, -1, flag);
}

void LinguisticFaculty::SayOpinion(const AgentHandle& about, int32_t delay, bool flag) {
    if (!about.IsValid()) return;
    constexpr int32_t reservedGenus = 2;
    const bool isReserved = agent->GetGenus() == reservedGenus;
    const auto sayStrongerNeed = [&](int32_t first, int32_t second) {
        const bool isFirst = creature->GetDriveLevel(uint32_t(first)) > creature->GetDriveLevel(uint32_t(second));
        SayNeed(isFirst ? first : second, delay, flag);
    };

    float liking = 0;
    float strength = 0;
    creature->GetSensoryFaculty().GetFriendOrFoeOpinion(about, liking, strength);
    int32_t opinion = 0;
    if (liking > 0.1f) {
        // Creatures of genus 2 say nothing when they like somebody outside their genus, and say
        // Like where others would say Love.
        if (isReserved && !(about.IsCreature() && about.AsAgent().GetGenus() == reservedGenus)) return;
        // A liking of 0.8 with a strength of 0.05 leads to a need, with a strength of 0.3 to Love.
        if (strength < 0.1f) return sayStrongerNeed(12, 10);
        opinion = liking > 0.7f && !isReserved ? Love : Like;
    } else if (liking < -0.1f) {
        // On this side the strength has to be negative to count: -0.05 is weak and leads to a
        // need, -0.3 to an opinion.
        if (strength > -0.1f) return sayStrongerNeed(13, 8);
        opinion = liking < -0.7f ? Hate : Dislike;
    } else {
        return;
    }

    std::string sentence;
    for (const char letter : LocaliseSyntax("poc")) {
        if (letter == 'p') AppendOwnName(sentence);
        if (letter == 'o') Append(sentence, GetWord(Special, opinion).spoken);
        if (letter == 'c')
            if (const std::string name = DescribeAgent(about); !name.empty()) Append(sentence, name);
    }
    FinishSentence(sentence);
    QueueSentence(sentence, true, delay, -1, -1, flag);
}

// A creature by its name, if it has one; else the word for its kind.
std::string LinguisticFaculty::DescribeAgent(const AgentHandle& about) const {
    if (about.IsCreature()) {
        const LinguisticFaculty& other = about.AsCreature().GetLinguisticFaculty();
        const VocabWord& name = other.GetWord(Personal, 0);
        // The name is given as its owner says it. A namesake of the speaker falls through to the
        // word for its kind.
        if (!name.spoken.empty() && other.HasOwnName() && name.word != GetWord(Personal, 0).word) return name.spoken;
    } else if (!about.IsPointerAgent()) {
        return {};
    }
    const int32_t category = SensoryFaculty::GetCategoryOfAgent(about);
    // The category serves as the index of the noun. One out of range gives an empty text, and
    // SayOpinion then leaves out whom it means.
    return category >= 0 && category < GetWordCount(Noun) ? GetWord(Noun, category).spoken : std::string();
}
