#pragma once

#include <string>

// The rule of a lobe or tract as it stands in a gene: 16 instructions of three bytes. The source has them by name, with
// their operands, and ";" between them:
//
//     load in.0; mul 0.8; max neu.3; store neu.0
//
// Genomes.md tells what instructions and operands there are.
//
// Throws std::invalid_argument.
std::string MakeBrainRule(const std::string& source);
