#pragma once

#include <string>

// The rule of a lobe or tract as it stands in a gene: 16 instructions of three bytes. The source has them by name, with
// their operands, and ";" between them:
//
//     load in.0; mul 0.8; max neu.3; store neu.0
//
// Operands: acc, rand, states of neurons and dendrites (in.0, den.0, neu.0, spare.0), chemicals (chem.210; chemin.210
// and chemout.210 count on from there by the neuron's number), numbers, and whole numbers up to 248 as #210.
//
// Throws std::invalid_argument.
std::string MakeBrainRule(const std::string& source);
