#pragma once

#include <cstdint>
#include <vector>

class Biochemistry;

// Something in a creature's chemistry that makes energy without food. Where the world wants a fair metabolism, it does
// not run.
struct SuppressionRecord {
    enum Kind : int32_t { OfReaction = 0, OfEmitter = 1, OfNeuroemitterOutput = 2 };
    enum Reason : int32_t { FuelFree = 1, Renewable = 2 };
    struct Part {
        int32_t chemical;
        float amount;
    };

    Kind kind = OfReaction;
    Reason reason = Renewable;
    int32_t organ = -1;  // of a reaction or an emitter
    int32_t index = -1;
    int32_t output = -1;       // of a neuroemitter
    std::vector<Part> inputs;  // of a reaction, as are the outputs
    std::vector<Part> outputs;
    int32_t sourceOrgan = -1;  // the locus of an emitter
    int32_t sourceTissue = -1;
    int32_t sourceLocus = -1;
    int32_t chemical = 0;  // that an emitter or a neuroemitter releases
    float amount = 0;
};

// Finds and marks them all. Looks at what could happen, not at how fast; runs when genes have been read, never in a
// tick.
std::vector<SuppressionRecord> SuppressUnfairChemistry(Biochemistry& chemistry);
// Lets everything run again.
void ClearSuppressions(Biochemistry& chemistry);
