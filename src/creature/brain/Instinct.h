#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "persistence/PersistentObject.h"

class Brain;
class Genome;
struct InstinctReport;

// What a creature knows by birth: in this situation, that action is good or bad for this drive. The brain learns it
// while the creature dreams.
class Instinct : public PersistentObject {
  public:
    struct Input {
        int32_t neuron = 0;
        std::string lobe = UnusedLobe;
    };
    static constexpr char UnusedLobe[] = "****";

    // To be read.
    Instinct() = default;
    // That a drive grows by the strength when the creature acts like this on a thing.
    Instinct(Brain& brain, int32_t category, int32_t decision, int32_t drive, float strength);
    Instinct(Brain& brain, Genome& genome);

    const char* GetClassName() const override { return "Instinct"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    // All but what comes of it.
    void FillReport(InstinctReport& report) const;

    Brain* brain = nullptr;
    std::array<Input, 3> inputs;
    int32_t decision = -1;  // a neuron; -1 when no neuron stands for the action
    int32_t drive = 0;
    float amount = 0;

  private:
    int32_t reserved = 0;
};
