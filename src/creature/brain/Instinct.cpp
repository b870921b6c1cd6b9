/*
 * Makes instincts from genes or from an experience, saves them, and describes them for a monitor.
 * Inputs name their lobes as text, and Brain::ReplayInstinct looks these up when it plays the
 * instinct. The genes give tissues instead, so the lobes must have grown before an instinct is
 * read from them.
 */
#include "creature/brain/Instinct.h"

#include <algorithm>

#include "creature/brain/Brain.h"
#include "creature/brain/BrainMonitorSink.h"
#include "creature/brain/Lobe.h"
#include "creature/genome/Genome.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

namespace {

const RegisterPersistent<Instinct> registration("Instinct");

// What the creature perceives goes to the lobes that its choices come from.
std::string GetInputLobe(const Brain& brain, int32_t tissue) {
    const auto& lobes = brain.GetLobes();
    const auto found =
        std::find_if(lobes.begin(), lobes.end(), [&](const Lobe* lobe) { return lobe->tissue == tissue; });
    // An input without a lobe is no error: it stays unused, and the replay passes over it.
    if (found == lobes.end()) return Instinct::UnusedLobe;
    const std::string name = (*found)->GetName();
    return name == "decn" ? "verb" : name == "attn" ? "noun" : name;
}

}  // namespace

// Growth of a drive is bad, hence the minus: a strength of 0.5 gives an amount of -0.5. The
// decision is already a neuron here, and the other two inputs stay unused.
Instinct::Instinct(Brain& brain, int32_t category, int32_t decision, int32_t drive, float strength)
    : brain(&brain), decision(decision), drive(drive), amount(-strength) {
    inputs[0] = {category, "noun"};
}

Instinct::Instinct(Brain& brain, Genome& genome) : brain(&brain) {
    for (Input& input : inputs) {
        // The byte counts tissues from 1, so 0 becomes -1 and finds no lobe.
        input.lobe = GetInputLobe(brain, genome.ReadByte() - 1);
        input.neuron = genome.ReadByte();
    }
    // Translated at once, while a "verb" input keeps its action script until the replay.
    decision = Brain::ActionScriptToNeuron(genome.ReadByte());
    drive = genome.ReadByte();
    amount = genome.ReadSignedFloat();
}

// The order is that of Read, and both must change together.
bool Instinct::Write(QuillarksArchive& archive) const {
    archive.WriteObject(brain);
    for (const Input& input : inputs) {
        archive.Write(input.neuron);
        archive.Write(input.lobe);
    }
    archive.Write(decision);
    archive.Write(drive);
    archive.Write(amount);
    archive.Write(reserved);
    return true;
}

bool Instinct::Read(QuillarksArchive& archive) {
    if (archive.GetVersion() < Since::Oldest) return false;
    archive.ReadObject(brain);
    for (Input& input : inputs) {
        archive.Read(input.neuron);
        archive.Read(input.lobe);
    }
    archive.Read(decision);
    archive.Read(drive);
    archive.Read(amount);
    archive.Read(reserved);
    return true;
}

void Instinct::FillReport(InstinctReport& report) const {
    // A report used before must not keep old results. ReplayInstinct fills in the decision taken,
    // the reinforcement and the number remaining afterwards.
    report = InstinctReport();
    for (size_t i = 0; i < inputs.size(); ++i) {
        const Input& input = inputs[i];
        report.lobes[i] = input.lobe.substr(0, 4);
        report.storedNeurons[i] = input.neuron;
        // Has to translate as ReplayInstinct does, or the monitor would show other neurons than
        // those that got input.
        report.neurons[i] = input.lobe == UnusedLobe ? -1
                            : input.lobe == "verb"   ? Brain::ActionScriptToNeuron(input.neuron)
                                                     : input.neuron;
    }
    report.decision = decision;
    report.drive = drive;
    report.amount = amount;
}
