#pragma once

#include <cstdint>

// Where the loci of a creature are: see ChemicallyActive. A locus is named by an organ, a tissue in it, and a number.
// The kind is that of ChemicallyActive; whatever is no receptor counts as an emitter.
namespace Locus {

enum Organ : int32_t {
    BrainOrgan = 0,     // the tissue is a lobe; each neuron has four loci there
    CreatureOrgan = 1,  // the tissues below
    OwnOrgan = 2,       // the organ of the receptor or emitter itself
    ReactionOrgan = 3,  // the tissue is a reaction of that organ, and the locus its rate
};

enum Tissue : int32_t {
    Somatic = 0,
    Circulatory = 1,
    Reproductive = 2,
    Immune = 3,
    Sensorimotor = 4,
    Drives = 5,
};

}  // namespace Locus
