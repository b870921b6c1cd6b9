#pragma once

#include <array>
#include <cmath>
#include <cstdint>
#include <string>
#include <vector>

#include "creature/brain/BrainComponent.h"

struct Neuron {
    int32_t id = 0;  // its place in the lobe
    StateVariables states{};
};

// A layer of neurons. Whoever has something to tell the brain adds it to their inputs; after an update, the lobe has
// elected one of them.
class Lobe : public BrainComponent {
  public:
    static constexpr int32_t MostNeurons = 65025;

    // Without neurons: to be read, or to stand for a lobe that does not exist.
    Lobe() = default;
    // Throws GenomeInitFailedException, also when there is no room for so many neurons.
    Lobe(Genome& genome, size_t room);

    const char* GetClassName() const override { return "Lobe"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;
    void Initialise() override;
    void Update() override;
    void Print() const override;

    int32_t GetNeuronCount() const { return int32_t(neurons.size()); }
    bool HasNeuron(int32_t neuron) const { return uint32_t(neuron) < neurons.size(); }
    // Nothing happens when there is no such neuron, or for an amount without end, which would spread through the brain
    // as no number and stay.
    void AddInput(int32_t neuron, float amount) {
        if (HasNeuron(neuron) && std::isfinite(amount)) inputs[size_t(neuron)] += amount;
    }
    // 0 when there is no such neuron.
    float GetState(int32_t neuron, int32_t state) const {
        return HasNeuron(neuron) ? neurons[size_t(neuron)].states[size_t(state)] : 0;
    }
    // The neuron that the last update has elected.
    int32_t GetSpareIndex() const { return spareIndex; }
    StateVariables& GetSpareStates() const { return *spareStates; }
    std::string GetName() const { return name.data(); }

    // Their number never changes: others hold addresses of single states.
    std::vector<Neuron> neurons;
    std::vector<float> inputs;  // since the last update, by neuron

    int32_t token = 0;  // the name, as genes hold it
    int32_t tissue = 0;
    // For display only.
    int32_t x = 0;
    int32_t y = 0;
    int32_t width = 0;  // in neurons
    int32_t height = 0;
    int32_t red = 0;
    int32_t green = 0;
    int32_t blue = 0;

  private:
    SVRule::Binding BindNeuron(Neuron& neuron) const;
    void Elect(int32_t neuron);

    std::array<char, 5> name{};
    int32_t spareIndex = 0;
    StateVariables* spareStates = &SVRule::sharedInputs;
};
