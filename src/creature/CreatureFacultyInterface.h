#pragma once

#include <cstdint>
#include <string>

#include "agents/AgentHandle.h"
#include "agents/OwnPoint.h"

class Biochemistry;
class Brain;
class LifeFaculty;
class LinguisticFaculty;
class MotorFaculty;
class MusicFaculty;
class ReproductiveFaculty;
class SensoryFaculty;

// What faculties, brain and chemistry ask of their creature, without all of Creature.
class CreatureFacultyInterface {
  public:
    // IT: the agent that the creature attends to. Null when there is none, or when it is gone.
    virtual void SetItAgent(const AgentHandle& agent) = 0;
    virtual AgentHandle GetItAgent() const = 0;
    // Set while what the creature does is not about IT.
    virtual void SetItIgnored(bool isIgnored) = 0;
    virtual bool IsItIgnored() const = 0;

    // -1 for a drive that does not exist.
    virtual float GetDriveLevel(uint32_t drive) const = 0;
    // Empty without a genome.
    virtual std::string GetMoniker() const = 0;
    // Its first 32 characters: what the genes of a child have room for.
    virtual std::string GetShortMoniker() const = 0;
    virtual const std::string& GetMotherMoniker() const = 0;
    virtual const std::string& GetFatherMoniker() const = 0;

    // Never null: loci that do not exist share one float. For the kind see ChemicallyActive::LocusKind; scripts may ask
    // for other kinds, too.
    virtual float* GetLocusAddress(int32_t kind, int32_t organ, int32_t tissue, int32_t locus) = 0;
    virtual float* GetInvalidLocusAddress() = 0;
    // False, with the reason reported, when the genome cannot be read.
    virtual bool ReadFromGenome() = 0;

    virtual Brain& GetBrain() const = 0;
    virtual Biochemistry& GetBiochemistry() const = 0;
    virtual LifeFaculty& GetLifeFaculty() const = 0;
    virtual LinguisticFaculty& GetLinguisticFaculty() const = 0;
    virtual SensoryFaculty& GetSensoryFaculty() const = 0;
    virtual MotorFaculty& GetMotorFaculty() const = 0;
    virtual ReproductiveFaculty& GetReproductiveFaculty() const = 0;
    virtual MusicFaculty& GetMusicFaculty() const = 0;

    // The body.
    virtual float GetDistanceTo(const AgentHandle& agent) const = 0;
    // Smells are sensed there.
    virtual OwnPoint GetSmellPoint() const = 0;
    virtual void StopAnimation() = 0;
    // The user takes it by the hand no longer.
    virtual void StopBeingLed() = 0;
    // False while the body is still busy with an earlier stage.
    virtual bool PrepareForLifeStage(int32_t stage) = 0;
    // 0 closed, 1 open.
    virtual void SetEyesOpen(int32_t state) = 0;
    virtual void SetExpression(int32_t expression) = 0;
    virtual int32_t GetExpression() const = 0;

  protected:
    ~CreatureFacultyInterface() = default;
};
