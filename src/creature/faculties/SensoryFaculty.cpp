/*
 * Keeps the lasting state of the senses: the table of stimuli that genes fill in, the agent that
 * stands for each category, and the creatures met. The constructor sizes the lists by category
 * from theAgentCategories, and the rest of the class indexes them by category number.
 * ReadFromGenome then overwrites entries of the stimulus table. Write and Read go through the same
 * fields in the same order, so a change to one needs the same change in the other.
 */
#include "creature/faculties/SensoryFaculty.h"

#include <algorithm>

#include "agents/Agent.h"
#include "common/Catalogue.h"
#include "common/Numbers.h"
#include "creature/AgentCategories.h"
#include "creature/brain/Brain.h"
#include "creature/brain/Lobe.h"
#include "creature/CreatureFacultyInterface.h"
#include "creature/genome/Genome.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

namespace {

const RegisterPersistent<SensoryFaculty> registration("SensoryFaculty");

std::vector<int32_t> ReadNumbers(const char* tag) {
    std::vector<int32_t> numbers;
    for (int32_t i = 0; i < theCatalogue.GetCount(tag); ++i) numbers.push_back(ReadInteger(theCatalogue.Get(tag, i)));
    return numbers;
}

// Genes name the chemicals of drives by small numbers.
int32_t DecodeChemical(uint8_t code) {
    // Codes 0 to 107 give chemicals 148 to 255, codes 108 to 254 give 1 to 147, and 255 gives 0,
    // which is no chemical. So code 0 becomes 148, 107 becomes 255 and 108 becomes 1.
    constexpr int32_t firstDriveChemical = 148, otherChemicals = 108;
    return code == 255 ? 0 : code < otherChemicals ? code + firstDriveChemical : code - otherChemicals + 1;
}

// The order here is the format of the archive, and ReadStimulus must mirror it. The mode goes out
// as 16 bits and has to come back as the same type.
void WriteStimulus(QuillarksArchive& archive, const Stimulus& stimulus) {
    archive.Write(stimulus.number);
    archive.Write(int16_t(stimulus.mode));
    archive.Write(stimulus.action);
    archive.Write(stimulus.source);
    archive.Write(stimulus.creature);
    archive.Write(stimulus.significance);
    archive.Write(stimulus.intensity);
    archive.Write(stimulus.noun);
    archive.Write(stimulus.verb);
    archive.Write(stimulus.text);
    archive.Write(stimulus.features);
    for (size_t i = 0; i < stimulus.chemicals.size(); ++i) {
        archive.Write(stimulus.chemicals[i]);
        archive.Write(stimulus.amounts[i]);
    }
    archive.Write(stimulus.strength);
    archive.Write(stimulus.silent);
}

void ReadStimulus(QuillarksArchive& archive, Stimulus& stimulus) {
    archive.Read(stimulus.number);
    stimulus.mode = archive.Get<int16_t>();
    archive.Read(stimulus.action);
    archive.Read(stimulus.source);
    archive.Read(stimulus.creature);
    archive.Read(stimulus.significance);
    archive.Read(stimulus.intensity);
    archive.Read(stimulus.noun);
    archive.Read(stimulus.verb);
    archive.Read(stimulus.text);
    archive.Read(stimulus.features);
    // The same rule as in ReadFromGenome: without this feature a stimulus has no intensity,
    // whatever the archive holds.
    if (!(stimulus.features & Stimulus::ConcernsSource)) stimulus.intensity = 0;
    for (size_t i = 0; i < stimulus.chemicals.size(); ++i) {
        archive.Read(stimulus.chemicals[i]);
        archive.Read(stimulus.amounts[i]);
    }
    archive.Read(stimulus.strength);
    archive.Read(stimulus.silent);
}

}  // namespace

SensoryFaculty::SensoryFaculty()
    : representatives(size_t(theAgentCategories.GetCount())), driveChemicals(ReadNumbers("drive_chemical_numbers")) {
    LoadCategoryAlgorithms();
}

void SensoryFaculty::LoadCategoryAlgorithms() {
    categoryAlgorithms = ReadNumbers("Category Representative Algorithms");
    // A short catalogue list is filled up with 0, which is the choice of the nearest, and a long
    // one is cut. ChooseRepresentative relies on one entry for each category and does not check
    // the index.
    categoryAlgorithms.resize(size_t(theAgentCategories.GetCount()));
}

void SensoryFaculty::ReadFromGenome(Genome& genome) {
    genome.Rewind();
    while (genome.FindGene(CreatureGene, StimulusGene, CreatureGeneSubtypeCount)) {
        // A later gene with the same number overwrites what an earlier one set.
        Stimulus& stimulus = stimuli[genome.ReadCodon(StimulusCount)];
        stimulus.significance = genome.ReadFloat();
        const uint8_t verb = genome.ReadByte();
        stimulus.verb = verb == 255 ? -1 : verb;
        // The intensity stands before the features in the gene, so it is held here until they tell
        // whether it counts.
        const float intensity = genome.ReadFloat();
        stimulus.features = genome.ReadByte();
        stimulus.intensity = stimulus.features & Stimulus::ConcernsSource ? intensity : 0;
        for (size_t i = 0; i < stimulus.chemicals.size(); ++i) {
            stimulus.chemicals[i] = DecodeChemical(genome.ReadByte());
            stimulus.amounts[i] = genome.ReadSignedFloat();
        }
    }
}

void SensoryFaculty::SizeToFriendOrFoeLobe() {
    // One neuron of the lobe gets no acquaintance: 11 neurons make room for 10. With one neuron or
    // none the list stays as it is.
    const int32_t count = creature->GetBrain().GetLobe("forf").GetNeuronCount() - 1;
    if (count > 0) acquaintances.resize(size_t(count));
}

void SensoryFaculty::ClearAgentReferences() {
    for (AgentHandle& representative : representatives) representative.Clear();
    // Only the handle goes. Moniker and age stay, so the place still tells whom it belongs to.
    for (Acquaintance& acquaintance : acquaintances) acquaintance.agent.Clear();
    for (Stimulus& stimulus : stimuli) {
        stimulus.source.Clear();
        stimulus.creature.Clear();
    }
    seenByCategory.clear();
}

bool SensoryFaculty::Write(QuillarksArchive& archive) const {
    Faculty::Write(archive);
    // No count is written, so reading depends on the same number of categories.
    for (const AgentHandle& representative : representatives) archive.Write(representative);
    for (const Stimulus& stimulus : stimuli) WriteStimulus(archive, stimulus);
    // Acquaintances are stored by column: all agents, then all monikers, then all ages, each with
    // its own count. Read takes them back as three lists.
    const auto writeAll = [&](auto field) {
        archive.WriteCount(acquaintances.size());
        for (const Acquaintance& acquaintance : acquaintances) archive.Write(acquaintance.*field);
    };
    writeAll(&Acquaintance::agent);
    writeAll(&Acquaintance::moniker);
    writeAll(&Acquaintance::since);
    archive.Write(addedThisUpdate);
    archive.Write(categoryAlgorithms);
    return true;
}

bool SensoryFaculty::Read(QuillarksArchive& archive) {
    if (!Faculty::Read(archive)) return false;
    for (AgentHandle& representative : representatives) archive.Read(representative);
    for (Stimulus& stimulus : stimuli) ReadStimulus(archive, stimulus);
    std::vector<AgentHandle> agents;
    std::vector<std::string> monikers;
    std::vector<int32_t> ages;
    archive.Read(agents);
    archive.Read(monikers);
    archive.Read(ages);
    archive.CheckRange(agents.size() <= size_t(Lobe::MostNeurons));
    // The list of agents decides the length. A shorter column is filled up with empty monikers or
    // ages of 0.
    monikers.resize(agents.size());
    ages.resize(agents.size());
    acquaintances.clear();
    for (size_t i = 0; i < agents.size(); ++i) acquaintances.push_back({agents[i], monikers[i], ages[i]});
    archive.Read(addedThisUpdate);
    // Earlier archives do not hold the algorithms; those that the constructor took from the
    // catalogue then stay.
    if (archive.GetVersion() >= Since::CategoryAlgorithms) archive.Read(categoryAlgorithms);
    categoryAlgorithms.resize(representatives.size());
    return true;
}

int32_t SensoryFaculty::GetCategoryOfAgent(const AgentHandle& handle) {
    constexpr int32_t notYetKnown = -2;
    Agent* const agent = handle.Get();
    if (!agent) return -1;
    if (agent->GetCategory() >= 0) return agent->GetCategory();
    // Searched once for each agent: -2 means not searched yet, and the answer replaces it. A
    // category set on the agent itself comes first.
    if (agent->derivedCategory == notYetKnown) agent->derivedCategory = theAgentCategories.Find(agent->GetClassifier());
    return agent->derivedCategory;
}

AgentHandle SensoryFaculty::GetRepresentative(int32_t category) const {
    // As an unsigned number a negative category is huge, so one comparison rejects both ends.
    if (uint32_t(category) >= representatives.size()) return {};
    const AgentHandle& representative = representatives[size_t(category)];
    return representative.IsValid() ? representative : AgentHandle();
}
