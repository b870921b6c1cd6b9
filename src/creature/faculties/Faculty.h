#pragma once

#include <cstdint>

#include "persistence/PersistentObject.h"

class AgentFacultyInterface;
class CreatureFacultyInterface;
class CreatureMonitor;
class Genome;

// Whoever holds loci: single floats that genes bind to the chemistry. Receptors write them, emitters read them.
class ChemicallyActive {
  public:
    enum LocusKind : int32_t { ReceptorLocus = 0, EmitterLocus = 1 };

    // Null when the locus is not one of these. The address stays good as long as its owner lives.
    virtual float* GetLocusAddress(int32_t /*kind*/, int32_t /*organ*/, int32_t /*tissue*/, int32_t /*locus*/) {
        return nullptr;
    }

  protected:
    ~ChemicallyActive() = default;
};

// One of the nine things that make a creature more than an agent. The creature owns it, attaches it once, updates it on
// every fourth tick, and gives it the genes of each stage of its life.
class Faculty : public PersistentObject, public ChemicallyActive {
  public:
    // The places among a creature's faculties; scripts know them by these numbers.
    enum Id : int32_t {
        SensoryId = 0,
        BrainId = 1,
        MotorId = 2,
        LinguisticId = 3,
        BiochemistryId = 4,
        ReproductiveId = 5,
        ExpressiveId = 6,
        MusicId = 7,
        LifeId = 8,
        Count = 9,
    };

    const char* GetClassName() const override { return "Faculty"; }
    // Those of derived classes begin with these, and stop when reading fails.
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    // After it was made, and after it was read.
    virtual void AttachToCreature(AgentFacultyInterface& itsAgent, CreatureFacultyInterface& itsCreature) {
        agent = &itsAgent;
        creature = &itsCreature;
    }
    // Of a new creature only, right after it was attached.
    virtual void Init() {}
    virtual void Update() {}
    // The genes that switch on at the genome's stage of life. What earlier stages have grown stays.
    virtual void ReadFromGenome(Genome& /*genome*/) {}
    // The creature is about to leave the world.
    virtual void ClearAgentReferences() {}

    CreatureMonitor* monitor = nullptr;  // null unless somebody observes the creature
    bool active = true;                  // scripts may switch its updates off

  protected:
    CreatureFacultyInterface* creature = nullptr;
    AgentFacultyInterface* agent = nullptr;
};
