#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "creature/chemistry/MetabolicFairness.h"
#include "creature/faculties/Faculty.h"

class Organ;

// Releases chemicals by the activity of up to three neurons.
struct Neuroemitter {
    struct Output {
        int32_t chemical = 0;  // 0 for none
        float amount = 0;
        bool isSuppressed = false;  // see MetabolicFairness.h
    };
    float rate = 0;
    float phase = 0;  // it works when this exceeds 1
    std::array<float*, 3> inputs{};
    std::array<Output, 4> outputs;
};

// The chemicals of a creature, how fast they decay, and the organs in which they act on one another and on the rest of
// the creature.
class Biochemistry : public Faculty {
  public:
    static constexpr int32_t ChemicalCount = 256;
    static constexpr int32_t MostOrgans = 128;
    static constexpr int32_t MostNeuroemitters = 128;
    // Those with a role in code.
    enum Chemical : int32_t { Energy = 35, SpentEnergy = 36, LifeChemical = 125, InjuryChemical = 127 };

    Biochemistry();
    ~Biochemistry() override;

    const char* GetClassName() const override { return "Biochemistry"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;
    void ReadFromGenome(Genome& genome) override;
    void Update() override;

    // From 0 to 1. Those that do not exist are at 0, and stay there.
    float GetConcentration(int32_t chemical) const {
        return uint32_t(chemical) < ChemicalCount ? concentrations[size_t(chemical)] : 0;
    }
    // Kept within 0 and 1; an observer of the creature hears of the change.
    void SetConcentration(int32_t chemical, float level);
    void AddConcentration(int32_t chemical, float amount) {
        SetConcentration(chemical, GetConcentration(chemical) + amount);
    }
    // For the brain, which reads and signals in place.
    float* GetConcentrations() { return concentrations.data(); }

    int32_t GetOrganCount() const { return int32_t(organs.size()); }
    Organ& GetOrgan(int32_t number) const { return *organs[size_t(number)]; }
    std::vector<Neuroemitter>& GetNeuroemitters() { return neuroemitters; }
    CreatureFacultyInterface* GetCreature() const { return creature; }
    // Never null: see CreatureFacultyInterface.
    float* FindLocus(int32_t kind, int32_t organ, int32_t tissue, int32_t locus) const;
    float* GetInvalidLocus() const;

    // Whether energy out of nothing is suppressed: as the world has it now.
    void RefreshFairness();
    // The mode of a fair metabolism keeps the body of a living creature going.
    bool IsBornAndFair() const;
    const std::vector<SuppressionRecord>& GetSuppressions() const { return suppressions; }

    // All concentrations and rates of decay as bytes. False, and nothing changes, when they are not whole.
    std::string DumpChemicals() const;
    bool UndumpChemicals(std::string_view dump);

  private:
    void RunNeuroemitters();
    void Decay();
    void AnalyseFairness();

    // ChemistryGenes.cpp
    void ReadNeuroemitterGenes(Genome& genome);
    void ReadHalfLivesGenes(Genome& genome);
    void ReadInitialConcentrationGenes(Genome& genome);
    void ReadOrganGenes(Genome& genome);
    // The genes are places in the genome.
    void ReadOrganRound(Genome& genome, const std::vector<size_t>& genes, int32_t& next);
    Organ& AddOrgan();

    std::array<float, ChemicalCount> concentrations{};
    std::array<float, ChemicalCount> decayRates{};
    std::vector<Neuroemitter> neuroemitters;
    std::vector<std::unique_ptr<Organ>> organs;  // the first is the body itself
    bool isFair = false;
    std::vector<SuppressionRecord> suppressions;
};
