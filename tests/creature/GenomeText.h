/*
 * Builds genome files in memory: a mark for the file, the gene of the genus, the given genes and
 * an end mark.
 */
#pragma once

#include <string>

#include "creature/genome/GeneFormat.h"

// Genetics files for tests, gene by gene.

struct TestGene {
    int type;
    int subtype;
    int id = 0;
    std::string data = "";
    int flags = 0;
    int stage = 0;
    int variant = 0;
    int mutability = 0;
};

inline std::string MakeGene(const TestGene& gene) {
    std::string bytes(geneMark);
    // The order in the file is not that of the fields: stage goes before flags, and mutability
    // before variant. Values are cut to one byte.
    for (const int value : {gene.type, gene.subtype, gene.id, 0, gene.stage, gene.flags, gene.mutability, gene.variant})
        bytes += char(value);
    return bytes + gene.data;
}

// Begins with the gene of the genus.
template <typename Genes>
std::string MakeGenomeFile(const Genes& genes, int genus = 0) {
    std::string bytes(genomeFileMark);
    bytes += MakeGene({CreatureGene, GenusGene, 0, std::string(1, char(genus)) + std::string(64, '\0')});
    for (const TestGene& gene : genes) bytes += MakeGene(gene);
    return bytes.append(genomeEndMark);
}
