/*
 * Shows scripts what a creature attends to, decides, feels and is about to dream, and lets them
 * make it speak, form an opinion or know its words. The handlers fetch the creature in TARG and
 * ask the part of it that holds the answer: the motor faculty for what it does, the brain's lobes
 * for what it wants, the linguistic faculty for speech. FORF joins two of these, the acquaintances
 * of the sensory faculty and the neurons of a lobe, by their position.
 */
#include <algorithm>

#include "agents/kinds/PointerAgent.h"
#include "agents/manager/AgentManager.h"
#include "common/Catalogue.h"
#include "common/FileNames.h"
#include "creature/AgentCategories.h"
#include "creature/brain/Brain.h"
#include "creature/brain/Lobe.h"
#include "creature/Creature.h"
#include "creature/faculties/MotorFaculty.h"
#include "creature/faculties/SensoryFaculty.h"
#include "creature/language/LinguisticFaculty.h"
#include "script/commands/Handlers.h"

// What a creature attends to, decides and feels, and what it says about that.
namespace {

constexpr int32_t speechDelay = 4;

// --- Attention and decisions ---

int32_t IntegerRV_ATTN(ZELKMachine& machine) {
    return GetTargetCreature(machine)->GetMotorFaculty().attention;
}
int32_t IntegerRV_DECN(ZELKMachine& machine) {
    return GetTargetCreature(machine)->GetMotorFaculty().decision;
}
int32_t IntegerRV_INVO(ZELKMachine& machine) {
    return GetTargetCreature(machine)->GetMotorFaculty().involuntaryAction;
}

// What the brain wants, whatever the creature does.
int32_t IntegerRV_BRAT(ZELKMachine& machine) {
    return GetTargetCreature(machine)->GetBrain().GetLobe("attn").GetSpareIndex();
}
int32_t IntegerRV_BRDC(ZELKMachine& machine) {
    return GetTargetCreature(machine)->GetBrain().GetLobe("decn").GetSpareIndex();
}

AgentHandle AgentRV_IITT(ZELKMachine& machine) {
    return GetTargetCreature(machine)->GetItAgent();
}
int32_t IntegerRV_INSN(ZELKMachine& machine) {
    return int32_t(GetTargetCreature(machine)->GetBrain().GetInstincts().size());
}

// --- Drives ---

float FloatRV_DRIV(ZELKMachine& machine) {
    const auto creature = GetTargetCreature(machine);
    // A negative number becomes a very large one here, -1 for example 4294967295. A level of -1 or
    // less is the answer for a drive that does not exist, and the next line turns it into an
    // error.
    const float level = creature->GetDriveLevel(uint32_t(machine.FetchInteger()));
    if (level <= -1) ThrowRunError(RunError::NoDrive);
    return level;
}
int32_t IntegerRV_DRVX(ZELKMachine& machine) {
    const auto creature = GetTargetCreature(machine);
    // Of several equally strong drives the first one wins: levels of 0.2, 0.7 and 0.7 give 1. If
    // all are zero, the answer is 0.
    return int32_t(std::ranges::max_element(creature->drives) - creature->drives.begin());
}

// --- Speech ---

void Command_SAYN(ZELKMachine& machine) {
    GetTargetCreature(machine)->GetLinguisticFaculty().SayNeed(-1, speechDelay, false);
}

// Creatures have opinions of one another and of the hand.
bool IsSomebody(const AgentHandle& agent) {
    return agent.IsCreature() || agent.IsPointerAgent();
}
void Command_LIKE(ZELKMachine& machine) {
    const auto creature = GetTargetCreature(machine);
    const AgentHandle about = machine.FetchAgent();
    // About any other agent the creature says nothing, and the script gets no error.
    if (IsSomebody(about)) creature->GetLinguisticFaculty().SayOpinion(about, speechDelay, false);
}

void Command_FORF(ZELKMachine& machine) {
    constexpr size_t learningState = 3;
    const auto creature = GetTargetCreature(machine);
    const AgentHandle other = machine.FetchAgent();
    if (!IsSomebody(other)) return;
    const auto& acquaintances = creature->GetSensoryFaculty().acquaintances;
    const auto known = std::ranges::find(acquaintances, other, &SensoryFaculty::Acquaintance::agent);
    // An acquaintance's place in the list is also the number of its neuron in the lobe. Whoever
    // reorders the list has to move the opinions too.
    const auto neuron = int32_t(known - acquaintances.begin());
    Lobe& opinions = creature->GetBrain().GetLobe("forf");
    // Both tests are needed. For a stranger the number equals the length of the list and may well
    // be that of a neuron, and a list longer than the lobe has acquaintances without one.
    if (known != acquaintances.end() && opinions.HasNeuron(neuron))
        opinions.neurons[size_t(neuron)].states[learningState] = 1;
}

// --- Vocabulary ---

std::string GetNoun(int32_t category) {
    const AgentHandle& pointer = GetAgentManager().GetPointer();
    // Whether there is a pointer at all is asked first, since its category and name can only be
    // had from a real one. If it falls in this category, its own name replaces that of the
    // category.
    const bool isPointer = pointer.IsPointerAgent() && SensoryFaculty::GetCategoryOfAgent(pointer) == category;
    return isPointer ? pointer.AsPointerAgent().name : theAgentCategories.GetName(category);
}

void Command_VOCB(ZELKMachine& machine) {
    // Indexed by the type of word, so the order has to follow that of the types in
    // LinguisticFaculty. The empty place belongs to nouns, whose words come from GetNoun and not
    // from the catalogue.
    constexpr const char* tags[] = {
        "Creature Actions",  nullptr, "Creature Drives", "Learnt Specials", "Learnt Qualifiers", "Learnt Personals",
        "Learnt Nice Drives"};
    // Stops the build when a type of word is added without a tag. It cannot notice a wrong order.
    static_assert(std::size(tags) == LinguisticFaculty::TypeCount);
    const auto creature = GetTargetCreature(machine);
    LinguisticFaculty& language = creature->GetLinguisticFaculty();
    for (int32_t type = 0; type < LinguisticFaculty::TypeCount; ++type)
        for (int32_t index = 0; index < language.GetWordCount(type); ++index) {
            // A reference, so the assignment below changes the creature's own vocabulary.
            VocabWord& word = language.GetWord(type, index);
            // A creature keeps the name that somebody has begun to teach it.
            if (type == LinguisticFaculty::Personal && word.strength != 0) continue;
            std::string text =
                type == LinguisticFaculty::Noun ? GetNoun(index) : theCatalogue.GetText(tags[type], index);
            ToLowerInPlace(text);
            // Replaces the whole entry. Apart from the personal words skipped above, whatever the
            // creature had learnt or half learnt in its place is lost.
            word = {text, text, 1};
        }
}

const RegisterHandlers registration = {
    {"ATTN", IntegerRV_ATTN}, {"DECN", IntegerRV_DECN}, {"INVO", IntegerRV_INVO}, {"BRAT", IntegerRV_BRAT},
    {"BRDC", IntegerRV_BRDC}, {"IITT", AgentRV_IITT},   {"INS#", IntegerRV_INSN}, {"DRIV", FloatRV_DRIV},
    {"DRV!", IntegerRV_DRVX}, {"SAYN", Command_SAYN},   {"LIKE", Command_LIKE},   {"FORF", Command_FORF},
    {"VOCB", Command_VOCB},
};

}  // namespace
