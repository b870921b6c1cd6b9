#pragma once

#include "creature/faculties/Faculty.h"

// Whether a creature can have children, and how much their genes change.
class ReproductiveFaculty : public Faculty {
  public:
    const char* GetClassName() const override { return "ReproductiveFaculty"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;
    void Update() override;
    float* GetLocusAddress(int32_t kind, int32_t organ, int32_t tissue, int32_t locus) override;

    bool IsFertile() const { return isFertile; }
    // Until the chemistry restores it.
    void LoseFertility() { isFertile = false; }
    float GetReceptiveness() const { return receptive; }
    float GetChanceOfMutation() const { return chanceOfMutation; }
    float GetDegreeOfMutation() const { return degreeOfMutation; }

  private:
    bool isFertile = false;  // does not flicker while ovulation is between two levels

    float fertile = 0;  // the loci, all from 0 to 1
    float pregnant = 0;
    float ovulate = 0;
    float receptive = 0;
    float chanceOfMutation = 0.5f;
    float degreeOfMutation = 0.5f;
};
