#pragma once

#include <array>
#include <cmath>
#include <cstdint>
#include <span>

#include "persistence/PersistentObject.h"

class Genome;

// The states of a neuron, or the weights of a dendrite.
using StateVariables = std::array<float, 8>;

// What is no number, or without end, would spread from rule to rule and stay.
inline void KeepNumbers(std::span<float> values) {
    for (float& value : values)
        if (!std::isfinite(value)) value = 0;
}

// How a chemical that stands for reward, or for punishment, changes the weights of a tract.
struct ReinforcementDetails {
    void Write(QuillarksArchive& archive) const;
    void Read(QuillarksArchive& archive);

    bool supported = false;
    float threshold = 0;
    float rate = 0;  // of the weight, for each unit above the threshold
    uint8_t chemical = 0;
};

// What the rules of a tract can change about how it learns.
struct LearningSettings {
    float relaxRate = 0;
    ReinforcementDetails reward;
    ReinforcementDetails punishment;
};

// The little program that makes a neuron or a dendrite work: up to sixteen steps with one accumulator. It runs tens of
// thousands of times in each update of a brain.
class SVRule : public PersistentObject {
  public:
    static constexpr int32_t EntryCount = 16;

    struct Entry {
        int32_t opcode = 0;
        int32_t operandType = 0;
        int32_t operandIndex = 0;
        float value = 0;
    };

    // What a run works on. Where it has no real record for a kind of operand, the shared inputs stand in.
    struct Binding {
        StateVariables* input = &sharedInputs;  // the neuron that a dendrite comes from
        StateVariables* dendrite = &sharedInputs;
        StateVariables* neuron = &sharedInputs;
        StateVariables* spare = &sharedInputs;  // of the neuron that the lobe has elected
        int32_t firstId = 0;                    // these two are added to the numbers of chemicals
        int32_t secondId = 0;
        LearningSettings* learning = nullptr;  // null: the steps that change it do nothing
        float accumulator = 0;
    };

    const char* GetClassName() const override { return "SVRule"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;
    void ReadFromGenome(Genome& genome);

    // True when the neuron is to be elected.
    bool Run(const Binding& binding) const;

    const Entry& GetEntry(int32_t number) const { return entries[size_t(number)]; }
    void SetValue(int32_t number, float value);
    void SetChemicals(const float* concentrations) { chemicals = concentrations; }

    // One array for the whole program. The first element takes the input of a neuron into its rules; a rule may also
    // write here, and the next one reads that.
    static inline StateVariables sharedInputs{};
    static inline std::array<float, 256> noChemicals{};

  private:
    // An entry as it runs: constants are worked out, and what does nothing is a pause.
    struct Step {
        uint8_t opcode = 0;
        uint8_t source = 0;
        uint8_t index = 0;
        float constant = 0;
    };

    void Decode();
    static Step DecodeEntry(const Entry& entry);

    std::array<Step, EntryCount> steps;
    int32_t stepCount = 0;
    const float* chemicals = noChemicals.data();
    std::array<Entry, EntryCount> entries;
};
