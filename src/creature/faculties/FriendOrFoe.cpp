/*
 * Keeps what a creature remembers of other creatures and of the pointer in step with the brain:
 * the place of an entry in acquaintances is also the number of its neuron in "forf". Meeting a
 * known one marks it as present, while a newcomer takes a free place, gets a first opinion and has
 * its actions marked in "comb". After one newcomer, addedThisUpdate keeps out the next until it is
 * cleared. Opinions are read back from the same neurons, and a speaker that is seen can become the
 * representative of its category.
 */
#include <algorithm>

#include "agents/manager/AgentManager.h"
#include "common/Catalogue.h"
#include "common/Numbers.h"
#include "creature/AgentCategories.h"
#include "creature/brain/Brain.h"
#include "creature/brain/Lobe.h"
#include "creature/Creature.h"
#include "creature/faculties/LifeFaculty.h"
#include "creature/faculties/SensoryFaculty.h"
#include "world/World.h"

// Each creature that is remembered has a neuron of the lobe "forf", where the brain keeps its opinion.

namespace {

// Indices into the states of a neuron; MarkActions uses IsNew for the neurons of "comb" too.
enum OpinionState : int32_t { Liking = 0, OpinionStrength = 2, Strangeness = 4, IsPresent = 5, IsNew = 7 };

// First likings by kinship. PrimeKinship takes the first case that fits, so they do not add up.
constexpr float parentOrChild = 0.8f;
constexpr float sibling = 0.225f;
constexpr float sameKind = 0.175f;

}  // namespace

SensoryFaculty::Acquaintance* SensoryFaculty::FindAcquaintance(const AgentHandle& other) {
    const auto found = std::ranges::find(acquaintances, other, &Acquaintance::agent);
    return found == acquaintances.end() ? nullptr : &*found;
}

// The acquaintance must be the element of acquaintances itself, not a copy, because its address
// gives the neuron: the third entry gives 2. Without such a neuron nothing is marked.
void SensoryFaculty::MarkOpinion(const Acquaintance& acquaintance, int32_t state, float value) {
    Lobe& opinions = creature->GetBrain().GetLobe("forf");
    const auto neuron = int32_t(&acquaintance - acquaintances.data());
    if (opinions.HasNeuron(neuron)) opinions.neurons[size_t(neuron)].states[size_t(state)] = value;
}

void SensoryFaculty::UpdateFriendOrFoe(const AgentHandle& met) {
    if (!met.IsPointerAgent() && !met.IsCreature()) return;
    // Leaving here keeps the opinion that the brain has formed since the first meeting; priming it
    // again would overwrite that.
    if (const Acquaintance* const known = FindAcquaintance(met)) return MarkOpinion(*known, IsPresent, 1);
    if (addedThisUpdate || (met.IsCreature() && met.AsCreature().GetLifeFaculty().IsDead())) return;
    Acquaintance* const place = FindFreePlace();
    if (!place) return;

    place->agent = met;
    place->since = creature->GetLifeFaculty().GetAgeInTicks();
    if (met.IsCreature()) {
        place->moniker = met.AsCreature().GetMoniker();
        // Reads the other creature through place->agent, which must be set by now.
        PrimeKinship(*place);
    } else {
        // The pointer needs some moniker as well, since FindFreePlace takes an empty one for a
        // place that was never used.
        place->moniker = theWorld->uniqueId;
        MarkOpinion(*place, Strangeness, -1);
    }
    MarkOpinion(*place, IsNew, 1);
    MarkOpinion(*place, IsPresent, 1);
    MarkActions(met, "Bad Action Script");
    MarkActions(met, "Good Action Script");
    addedThisUpdate = true;
}

// One that was never used, else the first whose agent is gone.
SensoryFaculty::Acquaintance* SensoryFaculty::FindFreePlace() {
    // With a valid agent in the first place, a vanished one in the second and an unused third, the
    // third is taken and the second keeps its memory. Null when each place has a valid agent.
    Acquaintance* free = nullptr;
    for (Acquaintance& acquaintance : acquaintances) {
        if (acquaintance.agent.IsValid()) continue;
        if (acquaintance.moniker.empty()) return &acquaintance;
        if (!free) free = &acquaintance;
    }
    return free;
}

void SensoryFaculty::PrimeKinship(const Acquaintance& acquaintance) {
    const Creature& other = acquaintance.agent.AsCreature();
    const std::string& mother = creature->GetMotherMoniker();
    const std::string& father = creature->GetFatherMoniker();
    const std::string moniker = creature->GetShortMoniker();
    const std::string otherMoniker = other.GetShortMoniker();
    constexpr int32_t lonelyGenus = 2;
    // Looks both ways, as the other one may be the parent or the child.
    if (otherMoniker == mother || otherMoniker == father || other.motherMoniker == moniker ||
        other.fatherMoniker == moniker)
        MarkOpinion(acquaintance, Liking, parentOrChild);
    else if ((!mother.empty() && mother == other.motherMoniker) || (!father.empty() && father == other.fatherMoniker))
        MarkOpinion(acquaintance, Liking, sibling);
    else if (other.GetFamily() == agent->GetFamily() && other.GetGenus() == agent->GetGenus() &&
             agent->GetGenus() != lonelyGenus)
        MarkOpinion(acquaintance, Liking, sameKind);
    else
        MarkOpinion(acquaintance, Strangeness, -1);
}

// The brain weighs what it may do to the newcomer anew.
void SensoryFaculty::MarkActions(const AgentHandle& met, const char* tag) {
    Lobe& combinations = creature->GetBrain().GetLobe("comb");
    const int32_t category = GetCategoryOfAgent(met);
    for (int32_t i = 0; i < theCatalogue.GetCount(tag); ++i) {
        const int32_t decision = Brain::ActionScriptToNeuron(ReadInteger(theCatalogue.Get(tag, i)));
        // Each decision has a row of neurons, one for each category: with 40 categories, decision
        // 2 and category 5 give neuron 85.
        const int32_t neuron = decision * theAgentCategories.GetCount() + category;
        // The sum alone is not enough to test: decision 2 with category -1 would give 79, a neuron
        // of decision 1.
        if (decision >= 0 && category >= 0 && combinations.HasNeuron(neuron))
            combinations.neurons[size_t(neuron)].states[IsNew] = 1;
    }
}

void SensoryFaculty::GetFriendOrFoeOpinion(const AgentHandle& other, float& liking, float& strength) {
    // An unknown or vanished agent leaves both at 0, which looks the same as having no feelings
    // about it.
    liking = strength = 0;
    const Acquaintance* const known = other.IsValid() ? FindAcquaintance(other) : nullptr;
    if (!known) return;
    const Lobe& opinions = creature->GetBrain().GetLobe("forf");
    const auto neuron = int32_t(known - acquaintances.data());
    liking = opinions.GetState(neuron, Liking);
    strength = opinions.GetState(neuron, OpinionStrength);
}

int32_t SensoryFaculty::MakeRepresentative(const AgentHandle& speaker) {
    if (!speaker.IsValid() || !creature->GetLifeFaculty().IsAwake() || !agent->CanSee(speaker)) return -1;
    const int32_t category = GetCategoryOfAgent(speaker);
    // As unsigned, a negative category becomes a huge number, so one comparison covers both ends
    // of the range.
    if (uint32_t(category) >= representatives.size() || GetRepresentative(category) == speaker) return category;
    representatives[size_t(category)] = speaker;
    UpdateFriendOrFoe(speaker);
    FeedCategoryPosition(category);
    return category;
}

// Unlike MakeRepresentative, this takes creatures only and leaves the acquaintances as they are.
int32_t SensoryFaculty::MakeCreatureRepresentative(const AgentHandle& speaker) {
    if (!speaker.IsCreature() || !creature->GetLifeFaculty().IsAwake() || !agent->CanSee(speaker)) return -1;
    const int32_t category = GetCategoryOfAgent(speaker);
    if (uint32_t(category) >= representatives.size() || GetRepresentative(category) == speaker) return category;
    representatives[size_t(category)] = speaker;
    FeedCategoryPosition(category);
    // What it wanted of the other one does not count.
    Lobe& nouns = creature->GetBrain().GetLobe("noun");
    if (nouns.HasNeuron(category)) nouns.neurons[size_t(category)].states[0] = 0;
    return category;
}
