#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "creature/chemistry/Biochemistry.h"
#include "creature/chemistry/Loci.h"
#include "creature/chemistry/Organ.h"
#include "creature/CreatureMonitor.h"
#include "creature/genome/Genome.h"

void Biochemistry::ReadFromGenome(Genome& genome) {
    ReadNeuroemitterGenes(genome);
    ReadHalfLivesGenes(genome);
    ReadInitialConcentrationGenes(genome);
    ReadOrganGenes(genome);
    AnalyseFairness();
}

void Biochemistry::ReadNeuroemitterGenes(Genome& genome) {
    genome.Rewind();
    while (int32_t(neuroemitters.size()) < MostNeuroemitters &&
           genome.FindGene(ChemistryGene, NeuroemitterGene, ChemistryGeneSubtypeCount)) {
        Neuroemitter emitter;
        for (float*& input : emitter.inputs) {
            const int32_t lobe = genome.ReadByte();
            const int32_t neuron = genome.ReadByte();
            const bool isUsed = lobe != 0 && lobe != 255;
            input = isUsed ? FindLocus(EmitterLocus, Locus::BrainOrgan, lobe - 1, neuron * 4) : GetInvalidLocus();
        }
        emitter.rate = genome.ReadFloat();
        for (Neuroemitter::Output& output : emitter.outputs) {
            output.chemical = genome.ReadByte();
            output.amount = genome.ReadFloat();
        }
        const auto known = std::ranges::find(neuroemitters, emitter.inputs, &Neuroemitter::inputs);
        if (known == neuroemitters.end()) {
            neuroemitters.push_back(emitter);
        } else {
            known->rate = emitter.rate;
            known->outputs = emitter.outputs;
        }
    }
}

void Biochemistry::ReadHalfLivesGenes(Genome& genome) {
    genome.Rewind();
    while (genome.FindGene(ChemistryGene, HalfLivesGene, ChemistryGeneSubtypeCount))
        for (float& rate : decayRates) {
            const float power = genome.ReadFloat() * 32;
            rate = power == 0 ? 0 : std::exp2(-1 / std::pow(2.2f, power));
        }
}

void Biochemistry::ReadInitialConcentrationGenes(Genome& genome) {
    const ChemicalSourceScope scope(monitor, ChemicalSource::FromGenome);
    genome.Rewind();
    while (genome.FindGene(ChemistryGene, InitialConcentrationGene, ChemistryGeneSubtypeCount)) {
        const uint8_t chemical = genome.ReadByte();
        SetConcentration(chemical, genome.ReadFloat());
    }
}

Organ& Biochemistry::AddOrgan() {
    return *organs.emplace_back(std::make_unique<Organ>(*this, GetOrganCount()));
}

// The genes before the first organ are those of the body. Organs are made at birth only; later stages of life add genes
// to those that are there.
void Biochemistry::ReadOrganGenes(Genome& genome) {
    genome.Rewind();
    if (genome.GetAge() == 0 && GetOrganCount() < MostOrgans) AddOrgan();
    if (organs.empty()) return;
    organs.front()->ReadGenes(genome);
    organs.front()->ResolveLoci();

    // Copies of genes that were doubled come after all originals, in rounds by their generation. The first one without
    // a gene is the last. They are looked for only once: a genome may have all 256.
    std::array<std::vector<size_t>, 256> rounds;
    genome.Rewind();
    while (genome.FindGene(OrganGene, WholeOrganGene, OrganGeneSubtypeCount))
        rounds[genome.GetGeneration()].push_back(genome.GetCursor());
    int32_t next = 1;
    for (const std::vector<size_t>& genes : rounds) {
        if (genes.empty()) break;
        ReadOrganRound(genome, genes, next);
    }
}

void Biochemistry::ReadOrganRound(Genome& genome, const std::vector<size_t>& genes, int32_t& next) {
    genome.Rewind();
    for (const size_t gene : genes) {
        // One that was cut short has taken the beginning of this one for its own data.
        if (gene - GeneHeaderLength < genome.GetCursor()) continue;
        genome.SetCursor(gene);
        const bool isNew = genome.GetAge() == 0;
        if (isNew && GetOrganCount() >= MostOrgans) break;
        if (!isNew && next >= GetOrganCount()) continue;
        Organ& organ = isNew ? AddOrgan() : GetOrgan(next);
        if (isNew) organ.ReadOrganGene(genome);
        organ.ReadGenes(genome);
        organ.ResolveLoci();
        ++next;
    }
}
