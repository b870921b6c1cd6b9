/*
 * Fills a receptor from its gene and saves and restores it. The fields must be read in the order
 * in which they stand in the gene or archive. The target stays null after the gene is read, until
 * the organ resolves its loci.
 */
#include "creature/chemistry/Receptors.h"

#include "creature/chemistry/Loci.h"
#include "creature/genome/Genome.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"

namespace {

const RegisterPersistent<Receptor> registration("Receptor");

}  // namespace

Receptor::Receptor(Genome& genome, int32_t reaction) {
    organ = genome.ReadByte() & 3;
    tissue = genome.ReadByte();
    // The tissue byte of the gene is read but replaced by the reaction's index, which is -1 when
    // no reaction stands before the receptor.
    if (organ == Locus::ReactionOrgan) tissue = reaction;
    locus = genome.ReadByte();
    chemical = genome.ReadByte();
    threshold = genome.ReadFloat();
    nominal = genome.ReadFloat();
    gain = genome.ReadFloat();
    flags = genome.ReadByte();
}

bool Receptor::Write(QuillarksArchive& archive) const {
    for (const int32_t value : {organ, tissue, locus, chemical}) archive.Write(value);
    for (const float value : {threshold, nominal, gain}) archive.Write(value);
    archive.Write(flags);
    archive.WriteFloatRef(target);
    archive.Write(isClockReceptor);
    return true;
}

bool Receptor::Read(QuillarksArchive& archive) {
    if (archive.GetVersion() < Since::Oldest) return false;
    for (int32_t* const value : {&organ, &tissue, &locus, &chemical}) archive.Read(*value);
    // Checked as unsigned, so negative numbers fail too.
    archive.CheckRange(uint32_t(chemical) < 256);
    for (float* const value : {&threshold, &nominal, &gain}) archive.Read(*value);
    archive.Read(flags);
    archive.ReadFloatRef(target);
    archive.Read(isClockReceptor);
    return true;
}
