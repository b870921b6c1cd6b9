#pragma once

#include <array>
#include <cstdint>

#include "creature/faculties/Faculty.h"

// How old a creature is, and whether it is awake, or alive at all.
class LifeFaculty : public Faculty {
  public:
    enum LifeState : int32_t { Zombie = 0, Awake = 1, Asleep = 2, Dreaming = 3, Unconscious = 4, Dead = 5 };
    enum Sex : int32_t { Male = 1, Female = 2 };
    // From baby to senile.
    static constexpr int32_t StageCount = 7;

    const char* GetClassName() const override { return "LifeFaculty"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;
    void Update() override;
    float* GetLocusAddress(int32_t kind, int32_t organ, int32_t tissue, int32_t locus) override;

    LifeState GetLifeState() const { return lifeState; }
    bool IsAwake() const { return lifeState == Awake; }
    bool IsDead() const { return lifeState == Dead; }
    // Not for dying.
    void SetLifeState(LifeState state);
    void SetAsleep(bool isAsleep);
    // Once only.
    void Die();
    // Into the next stage, as soon as the body is ready for it; from the last one into death.
    void ForceAgeing();

    int32_t GetStage() const { return stage; }
    int32_t GetAgeInTicks() const { return ageInTicks; }

    int32_t sex = 0;
    int32_t variant = 0;
    bool born = false;  // age counts from then on

  private:
    // Around something that makes the creature die by itself.
    enum Cause : int32_t { ByItself = 0, ByScript = 1, OfDeathReceptor = 3, OfOldAge = 4 };

    // Where a creature needs the chemical of life to live on.
    bool HasRunOutOfLife() const;
    void AgeUp();
    // Later when the body is not ready.
    void RequestAgeUp();
    void DieOf(Cause cause);
    // Stops what an awake creature was about to do.
    void AbandonDecision();
    void RecordLifeState(LifeState previous) const;

    float asleep = 0;  // the loci
    float dieTrigger = 0;
    std::array<float, StageCount> ageTriggers{};
    LifeState lifeState = Awake;
    int32_t stage = 0;
    int32_t ageInTicks = 0;
    int32_t pendingAgeUps = 0;  // until the body is ready
};
