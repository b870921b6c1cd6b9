/*
 * Grows a layer of neurons from a gene or an archive, and lets two rules work on each neuron at
 * every update. Inputs add up between updates; Update uses them up and elects the last neuron that
 * a rule has marked. The states of the elected neuron are held by address, so whoever resizes the
 * neurons must elect again.
 */
#include "creature/brain/Lobe.h"

#include <cstring>
#include <utility>

#include "common/Format.h"
#include "creature/genome/Genome.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"

namespace {

const RegisterPersistent<Lobe> registration("Lobe");

constexpr int32_t withoutNeurons = 4;

}  // namespace

Lobe::Lobe(Genome& genome, size_t room) {
    token = int32_t(genome.ReadToken());
    // The first character is in the lowest byte, so on a little-endian machine a plain copy gives
    // the name. The fifth character stays 0 and ends it.
    std::memcpy(name.data(), &token, sizeof token);
    updateTime = genome.ReadWord();
    x = genome.ReadWord();
    y = genome.ReadWord();
    width = genome.ReadByte();
    height = genome.ReadByte();
    red = genome.ReadByte();
    green = genome.ReadByte();
    blue = genome.ReadByte();
    // Not used, but it must be read for the next byte to be the right one.
    genome.ReadByte();
    tissue = genome.ReadByte();
    // Only the lowest bit counts: 3 means yes, 2 means no.
    initRuleAlways = genome.ReadByte() & 1;
    for (int32_t unused = 0; unused < 7; ++unused) genome.ReadByte();
    initRule.ReadFromGenome(genome);
    updateRule.ReadFromGenome(genome);

    const int32_t count = width * height;
    // Elect needs at least one neuron, so an empty lobe is refused as well as one too large for
    // the room left.
    if (count == 0 || size_t(count) > room) throw GenomeInitFailedException(withoutNeurons, GetName());
    inputs.resize(size_t(count));
    neurons.resize(size_t(count));
    for (int32_t i = 0; i < count; ++i) neurons[size_t(i)].id = i;
    Elect(0);
}

bool Lobe::Write(QuillarksArchive& archive) const {
    if (!BrainComponent::Write(archive)) return false;
    archive.Write(spareIndex);
    archive.Write(token);
    archive.Write(tissue);
    archive.Write(GetNeuronCount());
    for (const Neuron& neuron : neurons) {
        archive.Write(neuron.id);
        for (const float& state : neuron.states) archive.WriteFloatRefTarget(state);
    }
    for (const int32_t value : {x, y, width, height, red, green, blue}) archive.Write(value);
    archive.Write(name);
    archive.WriteBytes(inputs.data(), inputs.size() * sizeof(float));
    return true;
}

bool Lobe::Read(QuillarksArchive& archive) {
    if (!BrainComponent::Read(archive)) return false;
    // Kept aside, since it can be elected only when the neurons are there.
    const auto spare = archive.Get<int32_t>();
    archive.Read(token);
    archive.Read(tissue);
    const auto count = archive.Get<int32_t>();
    archive.CheckRange(count >= 1 && count <= MostNeurons);
    neurons.resize(size_t(count));
    for (Neuron& neuron : neurons) {
        archive.Read(neuron.id);
        for (float& state : neuron.states) archive.ReadFloatRefTarget(state);
        KeepNumbers(neuron.states);
    }
    for (int32_t* const value : {&x, &y, &width, &height, &red, &green, &blue}) archive.Read(*value);
    // Multiplied in 64 bits: 65536 by 65536 would wrap to 0 in 32.
    archive.CheckRange(int64_t(width) * height == count);
    archive.Read(name);
    // GetName reads up to a 0, so there must be one whatever was saved.
    name.back() = 0;
    inputs.resize(size_t(count));
    archive.ReadBytes(inputs.data(), inputs.size() * sizeof(float));
    KeepNumbers(inputs);
    Elect(HasNeuron(spare) ? spare : 0);
    return true;
}

// The neuron must exist; nothing here tests for it.
void Lobe::Elect(int32_t neuron) {
    spareIndex = neuron;
    spareStates = &neurons[size_t(neuron)].states;
}

SVRule::Binding Lobe::BindNeuron(Neuron& neuron) const {
    SVRule::Binding binding;
    binding.neuron = &neuron.states;
    // Both numbers are the neuron's own, so either kind of chemical operand gives the same: index
    // 10 in neuron 3 means chemical 13.
    binding.firstId = neuron.id;
    binding.secondId = neuron.id;
    return binding;
}

void Lobe::Initialise() {
    // The flag is saved, so a lobe that was read keeps its states.
    if (initialised) return;
    initialised = true;
    for (Neuron& neuron : neurons) {
        // Here the first rule belongs to Update, and the neurons just start from 0.
        if (initRuleAlways) {
            neuron.states.fill(0);
        } else {
            SVRule::Binding binding = BindNeuron(neuron);
            binding.accumulator = SVRule::sharedInputs[0];
            initRule.Run(binding);
        }
    }
}

void Lobe::Update() {
    // A lobe that does not run keeps its inputs, which go on adding up, and its elected neuron.
    if (updateTime == 0 || neurons.empty()) return;
    // Each neuron is measured against the best one before it, the first against nothing.
    StateVariables nobody{};
    StateVariables* best = &nobody;
    for (Neuron& neuron : neurons) {
        float& input = inputs[size_t(&neuron - neurons.data())];
        // Taken and set to 0 in one go, so that each input counts for one update only.
        SVRule::sharedInputs[0] = std::exchange(input, 0);
        SVRule::Binding binding = BindNeuron(neuron);
        binding.spare = best;
        bool isMarked = false;
        if (initRuleAlways) {
            binding.accumulator = SVRule::sharedInputs[0];
            isMarked = initRule.Run(binding);
        }
        // Starts from the input again, not from what the first rule has left in its accumulator.
        binding.accumulator = SVRule::sharedInputs[0];
        isMarked |= updateRule.Run(binding);
        if (!isMarked) continue;
        // With opcode 42 as the test and states of 0.2, 0.5 and 0.3, neurons 0 and 1 are marked in
        // turn, 2 is not, and 1 stays elected.
        Elect(int32_t(&neuron - neurons.data()));
        best = spareStates;
    }
    // No neuron was marked, so the first one stands in: there is always an elected neuron.
    if (best == &nobody) Elect(0);
}

void Lobe::Print() const {
    for (const Neuron& neuron : neurons) DebugPrint("LOBE %s: state %d: %f\n", name.data(), 0, neuron.states[0]);
}
