#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "creature/brain/BrainComponent.h"

class Lobe;
struct Neuron;
struct ReinforcementReport;

// Joins a neuron of one lobe to one of another. The first weight is the one that learning changes.
struct Dendrite {
    int32_t id = 0;
    Neuron* source = nullptr;
    Neuron* destination = nullptr;
    StateVariables weights{};
};

// All dendrites from a range of neurons of one lobe to a range of neurons of another, or of the same. It learns from
// chemicals, and may move its weakest dendrites to neurons that have more to say.
class Tract : public BrainComponent {
  public:
    static constexpr int32_t MostDendrites = 65025;

    // One of the two sides.
    struct End {
        Lobe* lobe = nullptr;
        int32_t first = 0;  // both inclusive
        int32_t last = 0;
        int32_t dendriteCount = 0;  // for each neuron of the other side
        int32_t stateIndex = 0;     // the state that decides where dendrites move
        std::span<Neuron> neurons;
    };

    // To be read.
    Tract();
    // With no more dendrites than there is room for. Throws GenomeInitFailedException.
    Tract(Genome& genome, const std::vector<Lobe*>& lobes, size_t room);

    const char* GetClassName() const override { return "Tract"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;
    void Initialise() override;
    void Update() override;
    void Print() const override;

    const std::string& GetName() const { return name; }

    std::vector<Dendrite> dendrites;  // never more or fewer than it was built with
    End source;
    End destination;
    bool migratory = false;
    bool randomCount = false;  // of dendrites for each neuron
    LearningSettings learning;

  private:
    static void ReadEnd(Genome& genome, End& end, int32_t& token);
    static void WriteEnd(QuillarksArchive& archive, const End& end);
    static void ReadStoredEnd(QuillarksArchive& archive, End& end);
    static void FindNeurons(End& end);
    void LayDendrites(size_t most);
    void LayInTurn(size_t most);
    // From each neuron of one side to some of the other, never twice to the same one.
    void LayAtRandom(End& from, End& to, size_t most);
    void AddDendrite(Neuron& from, Neuron& to);
    void ReadWeakDendrites(QuillarksArchive& archive);
    void StartDendrite(Dendrite& dendrite);

    // TractLearning.cpp
    void Migrate();
    void FindCandidates(std::vector<Neuron*>& candidates) const;
    void Reinforce(Dendrite& dendrite);
    void Reinforce(Dendrite& dendrite, const ReinforcementDetails& details, int32_t kind);
    void RecordReinforcement(ReinforcementReport& report, const Dendrite& dendrite, float weightBefore);
    void OfferWeakDendrite(Dendrite& dendrite);

    std::string name;
    uint8_t weakListSize = 0;
    uint8_t weakStateIndex = 0;
    std::vector<Dendrite*> weakDendrites;    // of the last update, the weakest first
    ReinforcementReport* reports = nullptr;  // two of them, while an observed tract updates
};
