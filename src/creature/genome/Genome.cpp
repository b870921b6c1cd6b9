/*
 * Brings the genes of a genetics file into memory, writes them back and lets readers walk over
 * them. Two constructors go through Load to Take, and Parse enters at Take with bytes already
 * read. Take cuts off the file's mark, so positions in the data count from the first gene, and
 * Write puts the mark back. Searches and reads share one cursor: a successful FindGene leaves it
 * behind the gene's header, and the reads carry on from there.
 */
#include "creature/genome/Genome.h"

#include <cstring>

#include "common/ErrorReport.h"
#include "creature/genome/GenomeSlots.h"
#include "creature/genome/Moniker.h"
#include "persistence/PersistentObjectFactory.h"
#include "platform/Files.h"

namespace {

constexpr uint8_t lifeStageCount = 7;
constexpr uint8_t variantCount = 9;  // with 0, which stands for all

const RegisterPersistent<Genome> registration("Genome");

}  // namespace

Genome::Genome(const std::string& path, int32_t sex, uint8_t age, int32_t variant, std::string moniker)
    : moniker(std::move(moniker)), sex(sex), variant(variant), age(age) {
    Load(path);
}

Genome::Genome(const GenomeSlots& slots, int32_t index, int32_t sex, uint8_t age, int32_t variant)
    : moniker(slots.Get(index)), sex(sex), variant(variant), age(age) {
    if (!moniker.empty()) Load(GenomeFilePath(moniker));
}

void Genome::Load(const std::string& path) {
    const auto bytes = platform::ReadWholeFile(path);
    if (!bytes) throw GenomeException(BuildErrorMessage("genome_error", 0, "Genome::Genome", path), 166);
    Take(*bytes, path);
}

Genome Genome::Parse(std::string_view bytes, std::string moniker) {
    Genome genome;
    // The moniker first serves as the source in an error text, so it is moved only after Take.
    genome.Take(bytes, moniker);
    genome.sex = NoSex;
    genome.moniker = std::move(moniker);
    return genome;
}

void Genome::Take(std::string_view bytes, const std::string& source) {
    if (!bytes.starts_with(genomeFileMark))
        throw GenomeException(BuildErrorMessage("genome_old_dna", 0, "Genome::Genome", source), 182);
    bytes = bytes.substr(0, maxGenomeLength);
    data.assign(bytes.begin() + genomeFileMark.size(), bytes.end());
    // Without an end mark in what was kept, 1020 zeros and then the mark are added, 1024 bytes in
    // all. Reads that run on past a broken last gene find zeros.
    if (bytes.find(genomeEndMark, genomeFileMark.size()) == std::string::npos) {
        data.resize(data.size() + maxGeneLength - genomeEndMark.size());
        data.insert(data.end(), genomeEndMark.begin(), genomeEndMark.end());
    }
}

void Genome::Write(const std::string& path) const {
    std::string bytes(genomeFileMark);
    bytes.append(data.begin(), data.end());
    if (!platform::WriteWholeFile(path, bytes, platform::Flush::Later))
        throw GenomeException(BuildErrorMessage("genome_error", 2, "Genome::Write", path), 272);
}

void Genome::Rewind() {
    cursor = 0;
    atEnd = false;
}

bool Genome::IsMarkAt(size_t position, std::string_view mark) const {
    return position + mark.size() <= data.size() && std::memcmp(&data[position], mark.data(), mark.size()) == 0;
}

bool Genome::SkipToGene() {
    for (; cursor < data.size() && !IsMarkAt(cursor, genomeEndMark); ++cursor)
        if (IsMarkAt(cursor, geneMark)) return true;
    return false;
}

bool Genome::FindGene(int32_t type, int32_t subtype, int32_t subtypeCount, bool anyAge, int32_t stopType,
                      int32_t stopSubtype, int32_t stopTypeAny) {
    const size_t start = cursor;
    while (SkipToGene() && cursor + GeneHeaderLength <= data.size()) {
        const uint8_t* const header = &data[cursor];
        // The cursor passes the header before the tests: each continue then goes on to the next
        // gene, and a hit stands on the data.
        cursor += GeneHeaderLength;
        atEnd = false;

        const int32_t foundType = header[GeneTypePlace] % 4;
        // The count belongs to the kind looked for, but is applied to every gene met, a stop gene
        // too. With a count of 6, subtype 7 is taken as 1.
        const int32_t foundSubtype = header[GeneSubtypePlace] % subtypeCount;
        // 7 stands for no stage at all.
        uint8_t switchOnAge = header[GeneSwitchOnAgePlace];
        // 8 becomes 1 and 14 becomes 0, while 7 stays as it is.
        if (switchOnAge > lifeStageCount) switchOnAge %= lifeStageCount;
        const uint8_t flags = header[GeneFlagsPlace];
        const int32_t geneVariant = header[GeneVariantPlace] % variantCount;

        if (flags & DormantGene) continue;
        // There is one subtype of these, whatever number the gene has. Else the genes of each organ could go on to the
        // end.
        const bool isOrgan = foundType == OrganGene;
        if (!isOrgan && !anyAge && switchOnAge != age) continue;
        // A gene with both flags is expressed for Male and for Female, but not for NoSex.
        const bool isOfSex = ((flags & MaleOnlyGene) && sex == Male) || ((flags & FemaleOnlyGene) && sex == Female);
        if ((flags & (MaleOnlyGene | FemaleOnlyGene)) && !isOfSex) continue;
        if (geneVariant != 0 && geneVariant != variant) continue;

        // Only expressed genes get here, so a dormant one stops no search. The stop wins over a
        // match. Found types are 0 to 3, so -1 fits none.
        if (foundType == stopTypeAny || (foundType == stopType && (stopSubtype == -1 || foundSubtype == stopSubtype))) {
            cursor = start;
            return false;
        }
        if (foundType == type && foundSubtype == subtype) return true;
    }
    // The cursor is not put back here: further searches fail until it is.
    atEnd = true;
    return false;
}

uint16_t Genome::ReadWord() {
    // The high byte has a statement of its own, because C++ leaves open which operand of an
    // operator is evaluated first. 0x12, then 0x34 give 0x1234.
    const uint8_t high = ReadByte();
    return uint16_t(high << 8 | ReadByte());
}

uint32_t Genome::ReadToken() {
    uint32_t token = 0;
    for (int shift = 0; shift < 32; shift += 8) token |= uint32_t(ReadByte()) << shift;
    return token;
}

void Genome::ForgetParents() {
    for (const size_t place : {motherMonikerPlace, fatherMonikerPlace})
        if (place < data.size()) data[place] = 0;
}

std::string GenomeMessage(int32_t index, const std::string& text) {
    return BuildErrorMessage("genome_error", 3, "GenomeInitFailedException",
                             theCatalogue.GetText("genome_error", index), text);
}
