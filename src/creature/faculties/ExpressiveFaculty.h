#pragma once

#include <array>
#include <cstdint>

#include "creature/faculties/Faculty.h"

// The face that a creature makes, by its drives, and the blinking of its eyes.
class ExpressiveFaculty : public Faculty {
  public:
    static constexpr int32_t ExpressionCount = 6;
    static constexpr int32_t DriveCount = 20;

    const char* GetClassName() const override { return "ExpressiveFaculty"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;
    void Update() override;
    void ReadFromGenome(Genome& genome) override;

  private:
    struct Expression {
        float weight = 0;
        std::array<float, DriveCount> driveWeights{};  // below 0 for the lack of a drive
    };

    void UpdateEyes();
    int32_t ChooseExpression() const;

    std::array<Expression, ExpressionCount> expressions;
};
