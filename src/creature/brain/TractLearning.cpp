/*
 * Moves weak dendrites to more active neurons and lets chemicals change weights. Tract::Update
 * calls Migrate first, with the weak list of the update before; then, for each dendrite,
 * reinforcement comes before OfferWeakDendrite, which builds the list for the next time. While the
 * tract is observed, changes of weights are also gathered in reports, which hold totals and the
 * changes with the most active sources.
 */
#include <algorithm>

#include "creature/brain/BrainMonitorSink.h"
#include "creature/brain/Lobe.h"
#include "creature/brain/Tract.h"

// --- Dendrites that move ---

// Used by one tract at a time, and kept so that an update allocates nothing.
static std::vector<Neuron*> candidateScratch;
static std::vector<int32_t> joinScratch;

// All moves of one update lead to a single target, the most active neuron of the destination. The
// most active source neurons are then tried in order, each against the weakest dendrite left.
// Every way out empties the weak list, which the update then fills anew.
void Tract::Migrate() {
    if (weakDendrites.empty() || destination.neurons.empty()) return weakDendrites.clear();
    const auto getActivity = [](const End& end, const Neuron& neuron) { return neuron.states[size_t(end.stateIndex)]; };

    Neuron* target = nullptr;
    float highest = -1;
    for (Neuron& neuron : destination.neurons) {
        const float activity = getActivity(destination, neuron);
        if (activity > highest) {
            highest = activity;
            target = &neuron;
        }
    }
    if (!target || !(highest > 0)) return weakDendrites.clear();

    // How many dendrites join each neuron of the source lobe to the target.
    const Neuron* const firstNeuron = source.lobe->neurons.data();
    std::vector<int32_t>& joins = joinScratch;
    // Counted by place in the whole lobe, not in the span, because the pointer differences below
    // start from the first neuron of the lobe.
    joins.assign(source.lobe->neurons.size(), 0);
    for (const Dendrite& dendrite : dendrites)
        if (dendrite.destination == target) ++joins[size_t(dendrite.source - firstNeuron)];

    FindCandidates(candidateScratch);
    for (Neuron* const candidate : candidateScratch) {
        const float activity = getActivity(source, *candidate);
        // A neuron that is already joined to the target is passed over, so a move never makes a
        // second dendrite between the same two.
        if (!(activity > 0) || joins[size_t(candidate - firstNeuron)] > 0) continue;
        // The weakest come first, so this finds the weakest one left. With weights of 0.1 and 0.4,
        // a candidate of 0.9 takes the first; one of 0.3 then finds nothing below it.
        const auto found = std::find_if(weakDendrites.begin(), weakDendrites.end(), [&](const Dendrite* dendrite) {
            return dendrite->weights[weakStateIndex] < activity;
        });
        if (found == weakDendrites.end()) continue;
        Dendrite& dendrite = **found;
        // Once off the list, a dendrite cannot be moved again in this update.
        weakDendrites.erase(found);
        // The old source may have lost its only dendrite to the target, and can then be joined
        // again as a later candidate.
        if (dendrite.destination == target) --joins[size_t(dendrite.source - firstNeuron)];
        dendrite.source = candidate;
        dendrite.destination = target;
        ++joins[size_t(candidate - firstNeuron)];
        // Comes after both ends are set, because the init rule is given the ids of the new
        // neurons.
        StartDendrite(dendrite);
    }
    weakDendrites.clear();
}

// As many of the most active neurons as there are weak dendrites, the first of equals first.
void Tract::FindCandidates(std::vector<Neuron*>& candidates) const {
    // Must not be zero, or back() below would be called on an empty list; Migrate has returned by
    // then if there are no weak dendrites.
    const size_t most = weakDendrites.size();
    const auto getActivity = [&](const Neuron* neuron) { return neuron->states[size_t(source.stateIndex)]; };
    candidates.clear();
    for (Neuron& neuron : source.neurons) {
        const float activity = getActivity(&neuron);
        if (candidates.size() == most && getActivity(candidates.back()) >= activity) continue;
        const auto place = std::find_if(candidates.begin(), candidates.end(),
                                        [&](const Neuron* other) { return getActivity(other) < activity; });
        // With room for two, activities of 0.2, 0.7, 0.7 and 0.5 leave the two of 0.7 in the order
        // they came: the second pushes out 0.2, and 0.5 is not tried.
        candidates.insert(place, &neuron);
        if (candidates.size() > most) candidates.pop_back();
    }
}

// Keeps the list sorted and no longer than weakListSize. With room for two, 0.3 offered to 0.1 and
// 0.5 goes between them and 0.5 drops out. Of equals, the earlier one stays.
void Tract::OfferWeakDendrite(Dendrite& dendrite) {
    if (weakListSize == 0) return;
    const float value = dendrite.weights[weakStateIndex];
    const auto getValue = [&](const Dendrite* other) { return other->weights[weakStateIndex]; };
    if (weakDendrites.size() == weakListSize && value >= getValue(weakDendrites.back())) return;
    const auto place = std::find_if(weakDendrites.begin(), weakDendrites.end(),
                                    [&](const Dendrite* other) { return getValue(other) > value; });
    weakDendrites.insert(place, &dendrite);
    if (weakDendrites.size() > weakListSize) weakDendrites.pop_back();
}

// --- Reward and punishment ---

// Only dendrites that lead to a winner learn. Where a tract knows rewards, there is no punishment without one either.
void Tract::Reinforce(Dendrite& dendrite) {
    if (dendrite.destination->states[2] == 0) return;
    // Reward works first and is clamped before punishment follows: a weight of 0.9 with changes of
    // +0.3 and -0.2 goes to 1.0 and then to 0.8.
    if (learning.reward.supported) Reinforce(dendrite, learning.reward, 0);
    if (learning.punishment.supported) Reinforce(dendrite, learning.punishment, 1);
}

void Tract::Reinforce(Dendrite& dendrite, const ReinforcementDetails& details, int32_t kind) {
    const float level = chemicals[details.chemical];
    if (!(level > details.threshold)) return;
    float& weight = dendrite.weights[0];
    const float before = weight;
    // The sign of the rate alone decides the direction, for both kinds. A level of 0.8 over a
    // threshold of 0.5 with a rate of 0.5 adds 0.15.
    weight = std::clamp(weight + (level - details.threshold) * details.rate, -1.0f, 1.0f);
    // A weight that is already at its limit does not count as changed.
    if (!reports || weight == before) return;

    ReinforcementReport& report = reports[kind];
    report.tract = id;
    report.kind = kind;
    report.chemical = details.chemical;
    report.level = level;
    report.threshold = details.threshold;
    report.rate = details.rate;
    RecordReinforcement(report, dendrite, before);
}

void Tract::RecordReinforcement(ReinforcementReport& report, const Dendrite& dendrite, float weightBefore) {
    ++report.changeCount;
    report.changeSum += dendrite.weights[0] - weightBefore;
    const float activity = dendrite.source->states[2];
    const auto begin = report.entries.begin();
    const auto end = begin + report.entryCount;
    const auto place = std::find_if(
        begin, end, [&](const ReinforcementReport::Entry& entry) { return entry.sourceActivity < activity; });
    // Reached only when the array is full and no entry has a less active source; the totals above
    // still count the change.
    if (place == report.entries.end()) return;
    if (report.entryCount < ReinforcementReport::MostEntries) ++report.entryCount;
    // Opens a gap at the place. With 0.9, 0.5 and 0.2 and room for a fourth, 0.6 moves the last
    // two up by one; in a full array the last is overwritten.
    std::move_backward(place, begin + report.entryCount - 1, begin + report.entryCount);
    *place = {dendrite.id, dendrite.source->id, dendrite.destination->id, activity, weightBefore, dendrite.weights[0]};
}
