/*
 * Finds the chemistry by which a body could make energy from spent energy and its own sources, and
 * flags it as suppressed. Reactions become nodes, emitters and neuroemitter outputs become
 * sources, and reachability over them tells whether fuel can arise. Reactions that give fuel at no
 * cost are taken out first. If fuel can still be reached, candidates around the way from food to
 * fuel are switched off and on in two shared tables to choose which to suppress. The result goes
 * into the live chemistry and into records. Earlier flags are not looked at, so they must be
 * cleared beforehand.
 */
#include "creature/chemistry/MetabolicFairness.h"

#include <algorithm>
#include <bitset>

#include "creature/chemistry/Biochemistry.h"
#include "creature/chemistry/Organ.h"
#include "creature/CreatureFacultyInterface.h"
#include "creature/faculties/SensoryFaculty.h"

namespace {

using Part = SuppressionRecord::Part;
using ChemicalSet = std::bitset<Biochemistry::ChemicalCount>;

constexpr int32_t fuel = Biochemistry::Energy;
constexpr int32_t spent = Biochemistry::SpentEnergy;

// A reaction of some organ.
struct Node {
    // How much more of the chemical there is afterwards.
    float GetGain(int32_t chemical) const {
        // One chemical may stand on both sides, or twice on one: 1 food and 1 fuel giving 2 fuel
        // gains 1 of fuel and loses 1 of food.
        float gain = 0;
        for (const Part& part : outputs)
            if (part.chemical == chemical) gain += part.amount;
        for (const Part& part : inputs)
            if (part.chemical == chemical) gain -= part.amount;
        return gain;
    }
    // Does it make more of one of them?
    bool Makes(const ChemicalSet& chemicals) const {
        // An output that the reaction also takes in at the same amount, as with a catalyst, has a
        // gain of 0 and does not count.
        return std::ranges::any_of(outputs, [&](const Part& output) {
            return chemicals[size_t(output.chemical)] && GetGain(output.chemical) > 0;
        });
    }

    int32_t organ = 0;
    int32_t index = 0;
    std::vector<Part> inputs;
    std::vector<Part> outputs;
};

// An emitter, or one output of a neuroemitter, which makes a chemical from nothing.
struct Source {
    // An emitter has output -1 and the number of its organ; an output of a neuroemitter has its
    // own number from 0 up, and organ -1.
    bool IsEmitter() const { return output < 0; }
    int32_t organ = -1;
    int32_t index = 0;
    int32_t output = -1;
    int32_t chemical = 0;
};

// The number counts into the nodes or the sources, as isNode says. Sufficient means that this one
// alone, with all other candidates off, lets fuel be made.
struct Candidate {
    bool isNode;
    size_t number;
    int32_t depth = 0;
    bool isSufficient = false;
    bool isSuppressed = false;
};

// Good for one Run: the constructor gathers the graph, and Run leaves the tables of what is usable
// changed. Nodes and sources hold indices into the chemistry, so organs, reactions and emitters
// must not be added or removed until Record has used them.
class Analysis {
  public:
    explicit Analysis(Biochemistry& chemistry);
    std::vector<SuppressionRecord> Run();

  private:
    void FindNodesAndSources();
    void FindDrivesAndDiet();
    bool IsFuelFree(const Node& node) const;
    // What can come to be out of spent energy and what the sources give.
    ChemicalSet Reach() const;
    bool CanMakeFuel() const { return Reach()[fuel]; }

    bool IsInternal(int32_t chemical) const {
        return chemical != fuel && chemical != spent && !drives[size_t(chemical)];
    }
    ChemicalSet FindInternalProducts() const;
    ChemicalSet FindFuelCycle() const;
    std::vector<size_t> FindInternallyFedNodes(const ChemicalSet& reachable, const ChemicalSet& cycle) const;
    ChemicalSet FindFeeders(const std::vector<size_t>& fed, const ChemicalSet& cycle) const;
    std::vector<int32_t> FindDepths() const;
    bool UsesOnlyDrives(const Node& node) const;
    std::vector<Candidate> FindCandidates(const ChemicalSet& reachable) const;
    void Select(std::vector<Candidate>& candidates);
    std::vector<SuppressionRecord> Record(const std::vector<Candidate>& candidates) const;

    Biochemistry& chemistry;
    std::vector<Node> nodes;
    std::vector<Source> sources;
    ChemicalSet drives;
    ChemicalSet diet;
    // Reach sees only what is on in this table and the next, which is how Select tries out a
    // suppression.
    std::vector<bool> isNodeUsable;
    std::vector<bool> isSourceEnabled;
    // These stay unusable for the rest of the analysis and are suppressed whatever Select decides.
    std::vector<bool> isNodeFuelFree;
};

Analysis::Analysis(Biochemistry& chemistry) : chemistry(chemistry) {
    FindNodesAndSources();
    FindDrivesAndDiet();
}

void Analysis::FindNodesAndSources() {
    // Chemical 0 marks an empty place. A reaction with no reactants at all becomes a node without
    // inputs, which Reach fires at once.
    const auto copyParts = [](const Reaction::Part(&from)[2], std::vector<Part>& to) {
        for (const Reaction::Part& part : from)
            if (part.chemical != 0) to.push_back({part.chemical, part.amount});
    };
    for (int32_t number = 0; number < chemistry.GetOrganCount(); ++number) {
        const Organ& organ = chemistry.GetOrgan(number);
        for (size_t i = 0; i < organ.reactions.size(); ++i) {
            Node& node = nodes.emplace_back(Node{number, int32_t(i), {}, {}});
            copyParts(organ.reactions[i].reactants, node.inputs);
            copyParts(organ.reactions[i].products, node.outputs);
        }
        for (size_t i = 0; i < organ.emitters.size(); ++i)
            if (organ.emitters[i].chemical != 0 && organ.emitters[i].gain > 0)
                sources.push_back({number, int32_t(i), -1, organ.emitters[i].chemical});
    }
    const std::vector<Neuroemitter>& neuroemitters = chemistry.GetNeuroemitters();
    for (size_t i = 0; i < neuroemitters.size(); ++i)
        for (size_t j = 0; j < neuroemitters[i].outputs.size(); ++j) {
            const Neuroemitter::Output& output = neuroemitters[i].outputs[j];
            if (output.chemical != 0 && output.amount > 0)
                sources.push_back({-1, int32_t(i), int32_t(j), output.chemical});
        }
    isNodeUsable.assign(nodes.size(), true);
    isSourceEnabled.assign(sources.size(), true);
    isNodeFuelFree.assign(nodes.size(), false);
}

void Analysis::FindDrivesAndDiet() {
    const CreatureFacultyInterface* const creature = chemistry.GetCreature();
    if (!creature) return;
    const SensoryFaculty& senses = creature->GetSensoryFaculty();
    const auto add = [](ChemicalSet& set, int32_t chemical) {
        if (chemical > 0 && chemical < Biochemistry::ChemicalCount) set.set(size_t(chemical));
    };
    for (int32_t drive = 0; drive < senses.GetDriveCount(); ++drive) add(drives, senses.GetDriveChemical(drive));
    constexpr int32_t firstEatingStimulus = 77, lastEatingStimulus = 81;
    for (int32_t number = firstEatingStimulus; number <= lastEatingStimulus; ++number) {
        const Stimulus& eaten = senses.GetStimulus(number);
        for (size_t i = 0; i < eaten.chemicals.size(); ++i)
            if (eaten.amounts[i] > 0) add(diet, eaten.chemicals[i]);
    }
}

// Neither spent energy nor a catalyst counts as a cost: 1 enzyme and 1 spent giving 1 enzyme and 1
// fuel is free, as the gain of the enzyme is 0. If 1 food is used up as well, it is not.
bool Analysis::IsFuelFree(const Node& node) const {
    return node.GetGain(fuel) > 0 && std::ranges::none_of(node.inputs, [&](const Part& input) {
               return input.chemical != fuel && input.chemical != spent && node.GetGain(input.chemical) < 0;
           });
}

// Each node waits for its distinct inputs and fires when the last one arrives. Only presence
// counts, not amounts, and nothing is used up, so the answer is what could ever arise from the
// nodes and sources that are on.
ChemicalSet Analysis::Reach() const {
    ChemicalSet reached;
    std::vector<int32_t> fresh;
    const auto add = [&](int32_t chemical) {
        if (reached[size_t(chemical)]) return;
        reached.set(size_t(chemical));
        fresh.push_back(chemical);
    };
    // The nodes that wait for each chemical, and for how many each node waits.
    std::vector<std::vector<size_t>> waiting(Biochemistry::ChemicalCount);
    std::vector<int32_t> missing(nodes.size());
    const auto fire = [&](const Node& node) {
        for (const Part& output : node.outputs) add(output.chemical);
    };
    add(spent);
    for (size_t i = 0; i < sources.size(); ++i)
        if (isSourceEnabled[i]) add(sources[i].chemical);
    for (size_t i = 0; i < nodes.size(); ++i) {
        if (!isNodeUsable[i]) continue;
        for (const Part& input : nodes[i].inputs) {
            std::vector<size_t>& list = waiting[size_t(input.chemical)];
            // Nodes are entered in order, so a reactant named twice finds its own node at the end
            // of the list and is waited for only once.
            if (!list.empty() && list.back() == i) continue;
            list.push_back(i);
            ++missing[i];
        }
        // A node without inputs fires at once. The others cannot miss a chemical found so far, as
        // none is taken from fresh before all nodes are entered.
        if (missing[i] == 0) fire(nodes[i]);
    }
    while (!fresh.empty()) {
        const int32_t chemical = fresh.back();
        fresh.pop_back();
        for (const size_t node : waiting[size_t(chemical)])
            if (--missing[node] == 0) fire(nodes[node]);
    }
    return reached;
}

// What the body makes of its own chemicals.
ChemicalSet Analysis::FindInternalProducts() const {
    ChemicalSet products;
    for (size_t i = 0; i < nodes.size(); ++i) {
        const Node& node = nodes[i];
        if (!isNodeUsable[i] ||
            std::ranges::none_of(node.inputs, [&](const Part& input) { return IsInternal(input.chemical); }))
            continue;
        for (const Part& output : node.outputs)
            if (node.GetGain(output.chemical) > 0) products.set(size_t(output.chemical));
    }
    return products;
}

// Food, and all that is on the way from it to energy.
ChemicalSet Analysis::FindFuelCycle() const {
    // Grown in three steps: the diet and fuel, then those inputs of fuel makers that the body
    // makes itself, then what usable nodes gain from an internal member. If food gives sugar and
    // sugar gives fuel, sugar joins in the second step.
    const ChemicalSet internal = FindInternalProducts();
    ChemicalSet cycle = diet & ~drives;
    cycle.reset(spent);
    cycle.set(fuel);
    for (size_t i = 0; i < nodes.size(); ++i) {
        if (!isNodeUsable[i] || !(nodes[i].GetGain(fuel) > 0)) continue;
        for (const Part& input : nodes[i].inputs)
            if (IsInternal(input.chemical) && internal[size_t(input.chemical)]) cycle.set(size_t(input.chemical));
    }
    for (bool hasGrown = true; hasGrown;) {
        hasGrown = false;
        for (size_t i = 0; i < nodes.size(); ++i) {
            const Node& node = nodes[i];
            // Fuel is in the cycle but is not internal, so what is made from fuel does not join by
            // that alone.
            const auto isInCycle = [&](const Part& input) {
                return IsInternal(input.chemical) && cycle[size_t(input.chemical)];
            };
            if (!isNodeUsable[i] || std::ranges::none_of(node.inputs, isInCycle)) continue;
            for (const Part& output : node.outputs) {
                const auto chemical = size_t(output.chemical);
                if (output.chemical == spent || drives[chemical] || cycle[chemical] ||
                    !(node.GetGain(output.chemical) > 0))
                    continue;
                cycle.set(chemical);
                hasGrown = true;
            }
        }
    }
    return cycle;
}

// Nodes that can run without food: each input is spent energy, or can be reached and lies outside
// the cycle. A node without inputs passes too. Fuel belongs to the cycle, so a node that takes
// fuel does not pass.
std::vector<size_t> Analysis::FindInternallyFedNodes(const ChemicalSet& reachable, const ChemicalSet& cycle) const {
    std::vector<size_t> fed;
    for (size_t i = 0; i < nodes.size(); ++i)
        if (isNodeUsable[i] && std::ranges::all_of(nodes[i].inputs, [&](const Part& input) {
                const auto chemical = size_t(input.chemical);
                return input.chemical == spent || (reachable[chemical] && !cycle[chemical]);
            }))
            fed.push_back(i);
    return fed;
}

// What such nodes use up to feed the cycle, directly or through others.
ChemicalSet Analysis::FindFeeders(const std::vector<size_t>& fed, const ChemicalSet& cycle) const {
    ChemicalSet feeders;
    // Works backwards: if X gives Y and Y gives food, Y becomes wanted first and then X, for which
    // another pass may be needed. Each pass that goes on has added a chemical, so the loop ends.
    ChemicalSet wanted = cycle;
    for (bool hasGrown = true; hasGrown;) {
        hasGrown = false;
        for (const size_t number : fed) {
            const Node& node = nodes[number];
            if (!node.Makes(wanted)) continue;
            for (const Part& input : node.inputs) {
                const auto chemical = size_t(input.chemical);
                if (input.chemical == spent || drives[chemical] || feeders[chemical] ||
                    !(node.GetGain(input.chemical) < 0))
                    continue;
                feeders.set(chemical);
                wanted.set(chemical);
                hasGrown = true;
            }
        }
    }
    return feeders;
}

// By how many reactions each chemical is away from what is there anyway; -1 where there is no way.
std::vector<int32_t> Analysis::FindDepths() const {
    std::vector<int32_t> depths(Biochemistry::ChemicalCount, -1);
    depths[spent] = 0;
    for (const Source& source : sources) depths[size_t(source.chemical)] = 0;
    std::vector<int32_t> found;
    // If spent energy gives A and A gives B, A is at depth 1 and B at 2. The first round has to
    // run although nothing has been found yet.
    for (int32_t depth = 0; depth == 0 || !found.empty(); ++depth) {
        found.clear();
        for (size_t i = 0; i < nodes.size(); ++i) {
            const auto isThere = [&](const Part& input) { return depths[size_t(input.chemical)] >= 0; };
            if (!isNodeUsable[i] || !std::ranges::all_of(nodes[i].inputs, isThere)) continue;
            for (const Part& output : nodes[i].outputs)
                if (depths[size_t(output.chemical)] < 0) found.push_back(output.chemical);
        }
        // Entered only after the round, or a chemical found in it would help to find others at the
        // same depth.
        for (const int32_t chemical : found) depths[size_t(chemical)] = depth + 1;
    }
    return depths;
}

// False as well when nothing but spent energy is used up: such a node stays a candidate if it
// makes a feeder.
bool Analysis::UsesOnlyDrives(const Node& node) const {
    bool isAny = false;
    for (const Part& input : node.inputs) {
        if (input.chemical == spent || !(node.GetGain(input.chemical) < 0)) continue;
        if (!drives[size_t(input.chemical)]) return false;
        isAny = true;
    }
    return isAny;
}

std::vector<Candidate> Analysis::FindCandidates(const ChemicalSet& reachable) const {
    const ChemicalSet cycle = FindFuelCycle();
    const std::vector<size_t> fed = FindInternallyFedNodes(reachable, cycle);
    const ChemicalSet feeders = FindFeeders(fed, cycle);
    const std::vector<int32_t> depths = FindDepths();

    std::vector<Candidate> candidates;
    for (size_t i = 0; i < sources.size(); ++i)
        if (cycle[size_t(sources[i].chemical)]) candidates.push_back({false, i});
    const auto firstNode = ptrdiff_t(candidates.size());
    for (const size_t number : fed) {
        const Node& node = nodes[number];
        if (!node.Makes(cycle) && (!node.Makes(feeders) || UsesOnlyDrives(node))) continue;
        int32_t deepest = 0;
        for (const Part& input : node.inputs) deepest = std::max(deepest, depths[size_t(input.chemical)]);
        candidates.push_back({true, number, deepest + 1});
    }
    // Deepest first, with equals in their old order and the sources left in front. This matters in
    // Select: of candidates that make fuel only together, the last to be switched on is
    // suppressed, so sources tend to stay and nodes of small depth tend to go.
    std::stable_sort(candidates.begin() + firstNode, candidates.end(),
                     [](const Candidate& a, const Candidate& b) { return a.depth > b.depth; });
    return candidates;
}

// As few as possible: those that make energy alone, then those that complete the others. But among tens of thousands,
// as only a stranger's genes make them, that would take seconds: then all of them.
void Analysis::Select(std::vector<Candidate>& candidates) {
    // With 4,000 candidates and 6,000 nodes and sources the product is 24,000,000, and all
    // candidates are suppressed untried.
    constexpr size_t mostComparisons = 20'000'000;
    if (candidates.size() * (nodes.size() + sources.size()) > mostComparisons) {
        for (Candidate& candidate : candidates) candidate.isSuppressed = true;
        return;
    }
    const auto enable = [&](const Candidate& candidate, bool isOn) {
        (candidate.isNode ? isNodeUsable : isSourceEnabled)[candidate.number] = isOn;
    };
    // With all of them off, each is then switched on alone. One that lets fuel be made by itself
    // is suppressed, and stays off during the second pass.
    for (const Candidate& candidate : candidates) enable(candidate, false);
    for (Candidate& candidate : candidates) {
        enable(candidate, true);
        candidate.isSufficient = candidate.isSuppressed = CanMakeFuel();
        enable(candidate, false);
    }
    // The rest are switched on one after another and stay on unless fuel can be made with those
    // kept so far. If a reaction needs foods A and B, each from its own source, neither is
    // sufficient: A stays on, B completes the way and is suppressed.
    for (Candidate& candidate : candidates) {
        if (candidate.isSufficient) continue;
        enable(candidate, true);
        candidate.isSuppressed = CanMakeFuel();
        if (candidate.isSuppressed) enable(candidate, false);
    }
}

std::vector<SuppressionRecord> Analysis::Record(const std::vector<Candidate>& candidates) const {
    // Starting from the fuel-free nodes means they are suppressed even when there are no
    // candidates.
    std::vector<bool> isNodeSuppressed = isNodeFuelFree;
    std::vector<bool> isSourceSuppressed(sources.size());
    for (const Candidate& candidate : candidates)
        if (candidate.isSuppressed) (candidate.isNode ? isNodeSuppressed : isSourceSuppressed)[candidate.number] = true;

    std::vector<SuppressionRecord> records;
    for (size_t i = 0; i < nodes.size(); ++i) {
        if (!isNodeSuppressed[i]) continue;
        const Node& node = nodes[i];
        // The method is const, but the chemistry is held by reference: the flag is set on the live
        // reaction.
        chemistry.GetOrgan(node.organ).reactions[size_t(node.index)].isSuppressed = true;
        SuppressionRecord& record = records.emplace_back();
        record.reason = isNodeFuelFree[i] ? SuppressionRecord::FuelFree : SuppressionRecord::Renewable;
        record.organ = node.organ;
        record.index = node.index;
        record.inputs = node.inputs;
        record.outputs = node.outputs;
    }
    for (size_t i = 0; i < sources.size(); ++i) {
        if (!isSourceSuppressed[i]) continue;
        const Source& source = sources[i];
        SuppressionRecord& record = records.emplace_back();
        record.organ = source.organ;
        record.index = source.index;
        record.output = source.output;
        record.chemical = source.chemical;
        if (source.IsEmitter()) {
            Emitter& emitter = chemistry.GetOrgan(source.organ).emitters[size_t(source.index)];
            emitter.isSuppressed = true;
            record.kind = SuppressionRecord::OfEmitter;
            record.sourceOrgan = emitter.organ;
            record.sourceTissue = emitter.tissue;
            record.sourceLocus = emitter.locus;
            record.amount = emitter.gain;
        } else {
            Neuroemitter::Output& output =
                chemistry.GetNeuroemitters()[size_t(source.index)].outputs[size_t(source.output)];
            output.isSuppressed = true;
            record.kind = SuppressionRecord::OfNeuroemitterOutput;
            record.amount = output.amount;
        }
    }
    return records;
}

std::vector<SuppressionRecord> Analysis::Run() {
    // Taken out before Reach is asked, so that the other nodes are judged as if these were already
    // suppressed.
    for (size_t i = 0; i < nodes.size(); ++i)
        if (IsFuelFree(nodes[i])) {
            isNodeFuelFree[i] = true;
            isNodeUsable[i] = false;
        }
    std::vector<Candidate> candidates;
    if (const ChemicalSet reachable = Reach(); reachable[fuel]) {
        candidates = FindCandidates(reachable);
        Select(candidates);
    }
    return Record(candidates);
}

}  // namespace

// Flags are only set here, so ClearSuppressions has to come first, as in AnalyseFairness. The
// records are copies and do not follow later changes of the chemistry.
std::vector<SuppressionRecord> SuppressUnfairChemistry(Biochemistry& chemistry) {
    return Analysis(chemistry).Run();
}

// Undoes the flags in the three places where Record sets them; the list of records is for the
// caller to replace.
void ClearSuppressions(Biochemistry& chemistry) {
    for (int32_t number = 0; number < chemistry.GetOrganCount(); ++number) {
        Organ& organ = chemistry.GetOrgan(number);
        for (Reaction& reaction : organ.reactions) reaction.isSuppressed = false;
        for (Emitter& emitter : organ.emitters) emitter.isSuppressed = false;
    }
    for (Neuroemitter& emitter : chemistry.GetNeuroemitters())
        for (Neuroemitter::Output& output : emitter.outputs) output.isSuppressed = false;
}
