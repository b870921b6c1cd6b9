#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "persistence/PersistentObject.h"

class Genome;

// Writes a locus by how much there is of a chemical.
class Receptor : public PersistentObject {
  public:
    enum Flag : int32_t { Inverted = 1, Digital = 2 };

    Receptor() = default;
    // The reaction is the one whose gene stands before this one; -1 for none.
    Receptor(Genome& genome, int32_t reaction);

    const char* GetClassName() const override { return "Receptor"; }
    bool Write(QuillarksArchive& archive) const override;
    bool Read(QuillarksArchive& archive) override;

    bool HasLocusOf(const Receptor& other) const {
        return organ == other.organ && tissue == other.tissue && locus == other.locus;
    }

    int32_t organ = 0;
    int32_t tissue = 0;
    int32_t locus = 0;
    int32_t chemical = 0;  // 0 for none
    float threshold = 0;
    float nominal = 0;  // written when nothing excites it
    float gain = 0;
    int32_t flags = 0;
    float* target = nullptr;       // null only after reading a damaged archive
    bool isClockReceptor = false;  // writes the clock rate of its own organ
};

// All receptors of one organ with the same locus: together they write one value.
using ReceptorGroup = std::vector<std::unique_ptr<Receptor>>;

// Releases a chemical when a locus is high enough.
struct Emitter {
    enum Flag : int32_t { ClearsLocus = 1, Digital = 2, Inverted = 4 };

    int32_t organ = 0;
    int32_t tissue = 0;
    int32_t locus = 0;
    int32_t chemical = 0;  // 0 for none
    float threshold = 0;
    float rate = 1;  // of its updates; it looks at the locus each time the phase exceeds 1
    float phase = 0;
    float gain = 0;
    int32_t flags = 0;
    float* source = nullptr;
    bool isSuppressed = false;  // see MetabolicFairness.h
};
