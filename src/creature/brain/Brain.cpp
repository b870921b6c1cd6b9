/*
 * Grows a brain from genes, gives chemistry access to its neurons, and stores and restores it. The
 * list of components owns lobes and tracts in the order of their updates, while two further lists
 * merely point to them in the order they were made. Growing needs its order: lobes, then tracts,
 * which are made from the lobes, then sorting and initialising, and last the instincts. It adds to
 * what is there, so a later call continues the numbering and counts the cells of earlier ones.
 */
#include "creature/brain/Brain.h"

#include <algorithm>

#include "common/Catalogue.h"
#include "common/Numbers.h"
#include "creature/AgentCategories.h"
#include "creature/brain/Instinct.h"
#include "creature/brain/Lobe.h"
#include "creature/brain/Tract.h"
#include "creature/chemistry/Loci.h"
#include "creature/genome/Genome.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

namespace {

const RegisterPersistent<Brain> registration("Brain");

constexpr size_t mostLobes = 255;
constexpr size_t mostTracts = 255;
// Neurons and dendrites together, hundreds of times what a thinking creature has. With all lobes and tracts at their
// largest, a brain would take gigabytes; with so many, the creature still fits into its file.
constexpr size_t mostCells = 131'072;
constexpr int32_t mostStoredResponses = 65025;

using Place = std::vector<std::unique_ptr<BrainComponent>>::iterator;

int32_t GetKey(const Place& place) {
    return (*place)->updateTime;
}

int32_t GetMedian(int32_t a, int32_t b, int32_t c) {
    // For 5, 9 and 7: the lower of the first two is 5, the higher is 9, the lower of 9 and 7 is 7,
    // and the higher of 5 and 7 is the result, 7.
    return std::max(std::min(a, b), std::min(std::max(a, b), c));
}

// Components with the same update time run in the order that this very sort gives them. Another one would make another
// brain of the same genes.
void SortByUpdateTime(Place first, Place last) {
    // Sixteen components or fewer are left to the insertion sort at the end.
    while (last - first > 16) {
        // The pivot is a key of the range itself, with another at least as high and one at least
        // as low among the three. That is why the scans below find a stop without testing for the
        // ends.
        const int32_t pivot = GetMedian(GetKey(first), GetKey(first + (last - first) / 2), GetKey(last - 1));
        Place i = first;
        Place j = last;
        while (true) {
            while (GetKey(i) < pivot) ++i;
            do --j;
            while (pivot < GetKey(j));
            if (i >= j) break;
            std::iter_swap(i, j);
            ++i;
        }
        // Calls itself for the shorter side and goes on with the longer one, which keeps the
        // recursion shallow.
        if (i - first < last - i) {
            SortByUpdateTime(first, i);
            first = i;
        } else {
            SortByUpdateTime(i, last);
            last = i;
        }
    }
    for (Place next = first; next < last; ++next) {
        // Puts a component behind those with the same key: 2 goes into 1, 3, 3 at the second
        // place, and a further 3 would go to the end. The swaps above do not keep the order of
        // equals, so the result depends on both halves of this function.
        const auto place = std::upper_bound(
            first, next, GetKey(next), [](int32_t key, const auto& component) { return key < component->updateTime; });
        std::rotate(place, next, next + 1);
    }
}

}  // namespace

Brain::Brain()
    : chemicals(SVRule::noChemicals.data()),
      dreamingChemical(ReadInteger(theCatalogue.Get("Brain Parameters", 0)) & 255),
      dreamStartChemical(ReadInteger(theCatalogue.Get("Brain Parameters", 1)) & 255) {}

Brain::~Brain() = default;

void Brain::ReadFromGenome(Genome& genome) {
    size_t cellCount = 0;
    for (const Lobe* const lobe : lobes) cellCount += lobe->neurons.size();
    for (const Tract* const tract : tracts) cellCount += tract->dendrites.size();
    // The smaller of the two is taken off so that the unsigned difference cannot wrap: 131,000
    // cells leave room for 72, and more than the limit leaves 0.
    size_t room = mostCells - std::min(cellCount, mostCells);

    genome.Rewind();
    // The search comes last in the condition, so no gene is looked for once a limit is reached.
    while (room > 0 && lobes.size() < mostLobes && genome.FindGene(BrainGene, LobeGene, BrainGeneSubtypeCount)) {
        try {
            auto lobe = std::make_unique<Lobe>(genome, room);
            room -= lobe->neurons.size();
            // Counts on from the last lobe that was made. A gene that fails leaves no gap in the
            // numbers.
            lobe->id = lobes.empty() ? 0 : lobes.back()->id + 1;
            if (lobe->GetName() == "driv") {
                // One stored response for each neuron of this lobe, with -1 for no attention and
                // no decision yet.
                storedResponses.resize(lobe->neurons.size());
                for (StoredResponse& response : storedResponses) response.attention = response.decision = -1;
            }
            // The plain pointer is taken before the ownership moves on. The lobe itself stays
            // where it is, so the pointer holds.
            lobes.push_back(lobe.get());
            components.push_back(std::move(lobe));
        } catch (const GenomeInitFailedException&) {
            // The brain does without it.
        }
    }

    genome.Rewind();
    while (room > 0 && tracts.size() < mostTracts && genome.FindGene(BrainGene, TractGene, BrainGeneSubtypeCount)) {
        try {
            // May refer to any lobe, which is why all of them are made before the first tract.
            auto tract = std::make_unique<Tract>(genome, lobes, room);
            room -= tract->dendrites.size();
            tract->id = tracts.empty() ? 0 : tracts.back()->id + 1;
            tracts.push_back(tract.get());
            components.push_back(std::move(tract));
        } catch (const GenomeInitFailedException&) {
            // Likewise.
        }
    }

    SortByUpdateTime(components.begin(), components.end());
    // Hands the present array to the new components before they are initialised, which happens in
    // the sorted order.
    SetChemicals(chemicals);
    for (const auto& component : components) component->Initialise();

    genome.Rewind();
    // Goes through all instinct genes, but keeps no more than the limit.
    while (genome.FindGene(CreatureGene, InstinctGene, CreatureGeneSubtypeCount))
        if (instincts.size() < MostInstincts) instincts.push_back(std::make_unique<Instinct>(*this, genome));
}

void Brain::AddInstinct(std::unique_ptr<Instinct> instinct) {
    // Above the limit the instinct is dropped and destroyed here.
    if (instincts.size() < MostInstincts) instincts.push_back(std::move(instinct));
}

void Brain::SetChemicals(float* concentrations) {
    // Kept as a plain pointer for components that are made later. The array belongs to the caller
    // and must outlive its use here.
    chemicals = concentrations;
    for (const auto& component : components) component->SetChemicals(concentrations);
}

Lobe& Brain::GetLobe(int32_t token) {
    const auto found = std::find_if(lobes.begin(), lobes.end(), [&](const Lobe* lobe) { return lobe->token == token; });
    // One empty lobe stands in for every token that is not found, in all brains, so callers get a
    // reference in any case.
    static Lobe missingLobe;
    return found == lobes.end() ? missingLobe : **found;
}

int32_t Brain::ActionScriptToNeuron(int32_t script) {
    return theAgentCategories.ScriptToDecision(script);
}

// The first four states of each neuron are loci.
float* Brain::GetLocusAddress(int32_t /*kind*/, int32_t organ, int32_t tissue, int32_t locus) {
    // A negative locus must go before the division: the remainder would be negative as well and
    // index in front of the states.
    if (organ != Locus::BrainOrgan || locus < 0) return nullptr;
    // Searches from the end, so the last lobe of a tissue wins, whereas GetLobe takes the first
    // with its token.
    const auto found =
        std::find_if(lobes.rbegin(), lobes.rend(), [&](const Lobe* lobe) { return lobe->tissue == tissue; });
    if (found == lobes.rend() || !(*found)->HasNeuron(locus / 4)) return nullptr;
    // Locus 10 is state 2 of neuron 2, as 10 / 4 is 2 and 10 % 4 is 2.
    return &(*found)->neurons[size_t(locus / 4)].states[size_t(locus % 4)];
}

bool Brain::Write(QuillarksArchive& archive) const {
    Faculty::Write(archive);
    // Lobes and tracts go before the components. Read takes the first two as owners and the third
    // as mere pointers to them.
    archive.Write(lobes);
    archive.Write(tracts);
    archive.Write(components);
    archive.Write(dreaming);
    archive.Write(instincts);
    archive.Write(testedDrive);
    archive.WriteCount(storedResponses.size());
    for (const StoredResponse& response : storedResponses) archive.Write(response);
    archive.Write(active);
    return true;
}

bool Brain::Read(QuillarksArchive& archive) {
    // What follows appends to the lists, so it expects a brain that is still empty.
    if (archive.GetVersion() < Since::Oldest || !Faculty::Read(archive)) return false;
    // These own everything until its place in the order is confirmed. If reading breaks off, they
    // free what was not yet handed over.
    std::vector<std::unique_ptr<Lobe>> ownLobes;
    std::vector<std::unique_ptr<Tract>> ownTracts;
    archive.Read(ownLobes, mostLobes);
    archive.Read(ownTracts, mostTracts);
    std::vector<BrainComponent*> order;
    archive.Read(order);

    // Every component has its turn, and none has two.
    archive.CheckRange(order.size() == ownLobes.size() + ownTracts.size());
    const auto takeOwn = [&](auto& owners, const BrainComponent* component) {
        const auto found =
            std::find_if(owners.begin(), owners.end(), [&](const auto& owner) { return owner.get() == component; });
        // A component named twice is refused, since its owner was emptied the first time. A null
        // must be refused by itself, because it would match such an emptied owner. As the counts
        // agree, each owner is taken exactly once.
        if (!component || found == owners.end()) return false;
        components.push_back(std::move(*found));
        return true;
    };
    // Must come before the loop that empties the owners, or the pointers would be null.
    for (const auto& lobe : ownLobes) lobes.push_back(lobe.get());
    for (const auto& tract : ownTracts) tracts.push_back(tract.get());
    for (const BrainComponent* component : order)
        archive.CheckRange(takeOwn(ownLobes, component) || takeOwn(ownTracts, component));
    // Both ends of a tract must be lobes of this brain, not of another one or null.
    for (const Tract* tract : tracts)
        for (const Lobe* lobe : {tract->source.lobe, tract->destination.lobe})
            archive.CheckRange(std::find(lobes.begin(), lobes.end(), lobe) != lobes.end());

    archive.Read(dreaming);
    archive.Read(instincts, MostInstincts);
    for (const auto& instinct : instincts) archive.CheckRange(instinct && instinct->brain == this);
    archive.Read(testedDrive);
    const uint32_t responseCount = archive.ReadCount();
    // Tested before the resize, so that a wrong count does not claim memory.
    archive.CheckRange(responseCount <= uint32_t(mostStoredResponses));
    storedResponses.resize(responseCount);
    for (StoredResponse& response : storedResponses) archive.Read(response);
    // Older archives do not have it, and the member keeps its value.
    if (archive.GetVersion() >= Since::BrainActivity) archive.Read(active);
    return true;
}
