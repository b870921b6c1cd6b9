/*
 * Writes the input out as a genome file, reads it back gene by gene, and crosses it with a partner
 * genome in both directions. The partner is the second seed from MakeSeeds, the one with fifty
 * genes. Errors of the genome and of the catalogue end a run quietly.
 */
#include "creature/genome/Genome.h"

#include "common/Catalogue.h"
#include "fuzz/Fuzzer.h"
#include "platform/Files.h"
#include "tests/creature/GenomeText.h"

namespace {

const std::string path = "input.gen";

std::vector<std::string> MakeSeeds() {
    constexpr int all = MutableGene | DuplicableGene | DeletableGene;
    const std::vector<TestGene> few = {{BrainGene, LobeGene, 0, "lobe and its data", all},
                                       {OrganGene, WholeOrganGene, 0, "organ"},
                                       {ChemistryGene, ReceptorGene, 0, "receptor", all, 2},
                                       {CreatureGene, StimulusGene, 0, "a stimulus   ", all}};
    std::vector<TestGene> many;
    for (int id = 0; id < 50; ++id) many.push_back({CreatureGene, InstinctGene, id, "x", all, 0, 0, 255});
    return {MakeGenomeFile(few), MakeGenomeFile(many), "dna3"};
}

// Every kind of gene, and a child with another genome.
void Run(const std::string& input) {
    static const std::string partnerPath = path + "2";
    platform::WriteWholeFile(path, input, platform::Flush::Later);
    platform::WriteWholeFile(partnerPath, MakeSeeds()[1], platform::Flush::Later);
    try {
        Genome genome(path, Genome::Male, 0, 1, "a");
        // The inner loop has no step of its own, since FindGene moves on to the next match and
        // Rewind starts each type from the front. ReadByte is called 128 times however short the
        // gene is.
        for (int type = 0; type < 4; ++type)
            for (genome.Rewind(); genome.FindGene(type, 0, 9, type == 0, 1, 2);)
                for (int byte = 0; byte < 128; ++byte) genome.ReadByte();
        Genome partner(partnerPath, Genome::Female, 0, 1, "b");
        Genome child;
        // The damaged genome is first one parent and then the other, and the second cross goes
        // into a child that is already filled.
        child.Cross(genome, partner, 1, 1, 0, 0);
        child.Cross(partner, genome, 1, 1, 0, 0);
    } catch (const Genome::GenomeException&) {
    } catch (const Catalogue::Err&) {  // there are no texts for the messages
    }
    platform::DeleteFile(path);
}

const FuzzTarget genome("genome", MakeSeeds, Run, 100);

}  // namespace
