#pragma once

#include <cstddef>
#include <string_view>

// How genes stand in a genetics file: the file's mark, then the genes, then the end mark. No gene tells its length: it
// reaches up to the next mark.

constexpr std::string_view genomeFileMark = "dna3";
constexpr std::string_view geneMark = "gene";
constexpr std::string_view genomeEndMark = "gend";
constexpr size_t maxGeneLength = 1024;  // a gene is shorter, with its header
// A hundred times what a creature needs. What stands behind it in a file is not read.
constexpr size_t maxGenomeLength = 1 << 20;

// Each gene begins with these bytes, and its data follow.
enum GeneHeader : size_t {
    GeneTypePlace = 4,
    GeneSubtypePlace,
    GeneIdPlace,
    GeneGenerationPlace,
    GeneSwitchOnAgePlace,
    GeneFlagsPlace,
    GeneMutabilityPlace,
    GeneVariantPlace,
    GeneHeaderLength
};

enum GeneFlag {
    MutableGene = 1,
    DuplicableGene = 2,
    DeletableGene = 4,
    MaleOnlyGene = 8,
    FemaleOnlyGene = 16,
    DormantGene = 32
};

// The kinds of genes. Each has subtypes of its own.
enum GeneType { BrainGene, ChemistryGene, CreatureGene, OrganGene };
enum BrainGeneSubtype { LobeGene, TractGene = 2, BrainGeneSubtypeCount };
enum ChemistryGeneSubtype {
    ReceptorGene,
    EmitterGene,
    ReactionGene,
    HalfLivesGene,
    InitialConcentrationGene,
    NeuroemitterGene,
    ChemistryGeneSubtypeCount
};
enum CreatureGeneSubtype {
    StimulusGene,
    GenusGene,
    AppearanceGene,
    PoseGene,
    GaitGene,
    InstinctGene,
    PigmentGene,
    TintRotationGene,
    ExpressionGene,
    CreatureGeneSubtypeCount
};
enum OrganGeneSubtype { WholeOrganGene, OrganGeneSubtypeCount };

// The first gene is that of the genus. Its data stand at fixed places behind the file's mark.
constexpr size_t genusPlace = 12;
constexpr size_t motherMonikerPlace = 13;
constexpr size_t fatherMonikerPlace = 45;
constexpr size_t parentMonikerLength = 32;
