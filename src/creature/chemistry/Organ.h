#pragma once

#include <cstdint>
#include <deque>
#include <vector>

#include "creature/chemistry/Receptors.h"
#include "creature/faculties/Faculty.h"
#include "persistence/PersistentObject.h"

class Biochemistry;
class Genome;

// Turns up to two chemicals into two others. Chemical 0 stands for none.
struct Reaction {
    struct Part {
        float amount = 1;
        int32_t chemical = 0;
    };
    Part reactants[2];
    float rate = 0;  // a locus
    Part products[2];
    bool isSuppressed = false;  // see MetabolicFairness.h
    // How much of what is there reacts in one tick, and the rate for which that was worked out.
    float share = 0;
    float rateOfShare = -1;
};

// A working part of the body: it has a clock, costs energy, can be hurt and heals, and has reactions, receptors and
// emitters of its own.
class Organ : public PersistentObject, public ChemicallyActive {
  public:
    static constexpr int32_t MostReceptors = 128;
    static constexpr int32_t MostReactions = 127;
    static constexpr int32_t MostEmitters = 128;
    static constexpr int32_t DataCount = 10;

    // To be read.
    Organ() = default;
    Organ(Biochemistry& owner, int32_t index) : owner(&owner), index(index) {}

    const char* GetClassName() const override { return "Organ"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    // The gene of the organ itself, then what stands behind it up to the next organ. The cursor stays at its place.
    void ReadOrganGene(Genome& genome);
    void ReadGenes(Genome& genome);
    // After genes were read, and after the whole creature was read.
    void ResolveLoci();
    float* GetLocusAddress(int32_t kind, int32_t organ, int32_t tissue, int32_t locus) override;

    // False when it is dead: nothing of it runs any more.
    bool Update();
    bool IsAlive() const { return longTermLifeForce > 0.5f; }
    void Injure(float amount);

    // For scripts: the values from the clock rate on, in the order of the fields.
    float GetData(int32_t number) const;

    Biochemistry* owner = nullptr;
    int32_t index = 0;  // among the creature's organs

    // These four are loci.
    float clockRate = 0.5f;
    float lifeForceProportion = 0.5f;
    float repairRate = 0;
    float injuryToApply = 0;
    float clockPhase = 0;  // the organ works when it reaches 1
    float initialLifeForce = 500000;
    float shortTermLifeForce = 500000;
    float longTermLifeForce = 500000;
    float longTermRateDamage = 10.0f / 255;
    float energyCost = 0;
    float damageWithoutEnergy = 3906.25f;
    bool hasEnergy = true;

    std::vector<ReceptorGroup> receptorGroups;
    std::vector<Emitter> emitters;
    std::deque<Reaction> reactions;  // receptors hold the addresses of their rates
    int32_t receptorCount = 0;       // over all groups

  private:
    int32_t newReaction = -1;  // the last one whose gene was read in this stage of life

    void ReadReceptor(Genome& genome);
    void ReadReaction(Genome& genome);
    void ReadEmitter(Genome& genome);
    void ComputeEnergyCost();
    float* FindOwnLocus(int32_t kind, int32_t locus);

    void Work();
    bool ConsumeEnergy();
    void RunEmitters();
    void RunReactions();
    bool Repair();
    void Age();
    // With clockOnly, only those that set the organ's clock, which work while it stands still. False when none did.
    bool UpdateReceptors(bool clockOnly);
};
