/*
 * Builds a child's genes by appending copies of its parents' genes to its own data. Cross lets
 * CrossGenes choose gene after gene; CopyGene copies one and decides which bytes may change, and
 * CopyByte draws the change. Only then come the end mark and the parents' monikers, which
 * overwrite copied bytes at fixed places. The parents' cursors carry the state: the helpers expect
 * the source's cursor on a gene's mark, and CopyGene leaves it behind that gene.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "common/ConfigFile.h"
#include "common/ErrorReport.h"
#include "common/Numbers.h"
#include "common/Random.h"
#include "creature/genome/Genome.h"

// How a child comes by its genes: runs of whole genes of one parent, then of the other, which change over where both
// have the same gene. All draws come from the shared random state in a fixed order.

namespace {

bool ReadSwitch(const char* key, bool standard) {
    int32_t value = standard;
    UserConfig().GetInteger(key, value);
    return value != 0;
}

bool IsOneOf(size_t place, std::initializer_list<size_t> places) {
    return std::ranges::find(places, place) != places.end();
}

// Bytes that hold the number of a chemical: a small change leads to a neighbour, and so to a chemical of the same kind.
bool IsChemical(int32_t type, int32_t subtype, size_t place) {
    if (type == CreatureGene) return subtype == StimulusGene && IsOneOf(place, {5, 7, 9, 11});
    if (type != ChemistryGene) return false;
    switch (subtype) {
        case ReceptorGene:
        case EmitterGene:
            return place == 3;
        case ReactionGene:
            return IsOneOf(place, {1, 3, 5, 7});
        case InitialConcentrationGene:
            return place == 0;
        case NeuroemitterGene:
            return IsOneOf(place, {7, 9, 11, 13});
        default:
            return false;
    }
}

}  // namespace

// What governs the copying with one parent's chance and degree. The switches are read from the
// configuration each time one is made, so each call of Cross takes them afresh.
struct Genome::CopyRules {
    float chance;
    float degree;
    bool keepsVariants = ReadSwitch("PreventVariantMutations", true);
    bool keepsLobeNames = ReadSwitch("PreventGorf", true);
    bool keepsSpecies = ReadSwitch("PreventCrossSpeciesAppearanceMutations", false);
    bool movesChemicals = ReadSwitch("UseOffsetChemicalMutations", true);

    // Names that other genes refer to, and what must not be mixed.
    bool IsProtected(int32_t type, int32_t subtype, size_t place) const {
        if (type == BrainGene && subtype == LobeGene) return keepsLobeNames && (place < 4 || place == 16);
        if (type == BrainGene && subtype == TractGene)
            return keepsLobeNames && ((place >= 2 && place < 6) || (place >= 12 && place < 16));
        return type == CreatureGene && subtype == AppearanceGene && keepsSpecies && place == 2;
    }
};

// The chance of a change is 1 in N + 1: between 1 in 4801 and certainty.
static bool DrawMutation(uint8_t mutability, float chance) {
    const uint32_t draw = NextRandom() >> 17;
    // With a chance from 0 to 1 the code is 0 to 255, so the factor 256 - chanceCode below is at
    // least 1.
    const int64_t chanceCode = TruncateToInteger(double(chance) * 255 + 0.5);
    const int64_t weight = (256 - mutability) * 4800 >> 8;
    // Mutability 128 and chance 0.5 give chanceCode 128, weight 2400 and rarity 1200. Then 1201 *
    // draw must not pass 32767: draws 0 to 27 of 32768 change the byte.
    const auto rarity = uint32_t((256 - chanceCode) * weight / 256);
    return (rarity + 1) * draw <= 32767;
}

// 1 to 255; the lower the degree, the rarer are great changes.
static int32_t DrawMutationSize(float degree) {
    const double fraction = ((NextRandom() >> 16) & ~1u) / 65535.0;
    // Degree 1 makes the exponent 1 and all sizes about equally likely; degree 0 makes it 128. A
    // fraction of 0.5 gives 128 with the first, and with the second 0, which is raised to 1.
    const double size = std::pow(fraction, (1.0 - degree) * 127 + 1);
    return std::max(TruncateToInteger(size * 255 + 0.5), 1);
}

void Genome::CopyByte(Genome& source, const CopyRules& rules, uint8_t mutability, bool isChemical) {
    const uint8_t old = source.ReadByte();
    uint8_t copy = old;
    if (DrawMutation(mutability, rules.chance)) {
        const int32_t size = DrawMutationSize(rules.degree);
        if (isChemical && rules.movesChemicals && size <= 7) {
            // The draw adds 0 to 4, so a chemical moves by 1 to 11. From 100, size 3 and a further
            // 3 lead to 106 or 94. Larger sizes take the other branch and may lead anywhere.
            const int32_t offset = size + int32_t((NextRandom() >> 17) * 5 >> 15);
            const bool isUpwards = int32_t(NextRandom()) >= 0;
            copy = uint8_t(std::clamp(isUpwards ? old + offset : old - offset, 0, 255));
        } else {
            copy = uint8_t(old ^ size);
        }
        // A chemical at 0 or 255 can be clamped back to its old number, which is no mutation. The
        // exclusive or always changes the byte, as the size is never 0.
        if (copy != old) ++pointMutations;
    }
    data.push_back(copy);
}

uint8_t Genome::GetHeaderByte(GeneHeader place) const {
    return cursor + place < data.size() ? data[cursor + place] : 0;
}

uint32_t Genome::GetGeneKey() const {
    // The generation is left out, so a doubled gene keeps the key of its original. Type 1, subtype
    // 2 and id 5 give 0x010205.
    return uint32_t(GetHeaderByte(GeneTypePlace)) << 16 | uint32_t(GetHeaderByte(GeneSubtypePlace)) << 8 |
           GetHeaderByte(GeneIdPlace);
}

size_t Genome::GetGeneLength() const {
    // The look for the next mark begins behind the gene's own. The length is thus at least 10
    // unless the data end sooner, and a walk by lengths always moves on.
    size_t end = cursor + GeneMutabilityPlace;
    while (end < data.size() && !IsMarkAt(end, geneMark) && !IsMarkAt(end, genomeEndMark)) ++end;
    return std::min(end, data.size()) - cursor;
}

std::unordered_map<uint32_t, size_t> Genome::FindKeys() {
    std::unordered_map<uint32_t, size_t> places;
    // Of genes with the same key the first place is kept. The walk uses the genome's own cursor
    // and leaves it rewound, where the crossing begins.
    for (Rewind(); SkipToGene(); cursor += GetGeneLength()) places.try_emplace(GetGeneKey(), cursor);
    Rewind();
    return places;
}

void Genome::CopyGene(Genome& source, const CopyRules& rules) {
    const size_t length = source.GetGeneLength();
    if (length >= maxGeneLength)
        throw GenomeException(
            BuildErrorMessage("genome_too_long_gene", 0, "Genome::CopyGene", int32_t(length), int32_t(maxGeneLength)),
            594);
    // The header is read before any byte is copied, since its places count from the cursor, which
    // moves with each read.
    const int32_t type = source.GetHeaderByte(GeneTypePlace);
    const int32_t subtype = source.GetHeaderByte(GeneSubtypePlace);
    const uint8_t mutability = source.GetHeaderByte(GeneMutabilityPlace);
    const bool isMutable = source.GetHeaderByte(GeneFlagsPlace) & MutableGene;
    for (size_t place = 0; place < length; ++place) {
        const bool isData = place >= GeneHeaderLength;
        // Of the header, only the switch-on age, the mutability and, if the rules let it, the
        // variant can change.
        const bool isProtected = isData ? rules.IsProtected(type, subtype, place - GeneHeaderLength)
                                        : place < GeneSwitchOnAgePlace || place == GeneFlagsPlace ||
                                              (place == GeneVariantPlace && rules.keepsVariants);
        if (isMutable && !isProtected)
            CopyByte(source, rules, mutability, isData && IsChemical(type, subtype, place - GeneHeaderLength));
        else
            data.push_back(source.ReadByte());
    }
}

void Genome::CrossGenes(Genome& mother, Genome& father, const CopyRules& motherRules, const CopyRules& fatherRules) {
    // A crossover can put a parent back to an earlier gene, so the end of its genes alone would
    // not bound the child. One gene of less than 1024 bytes may still follow below the limit; the
    // rest of the reserve has room for the marks.
    const size_t limit = std::min(mother.data.size() + father.data.size(), maxGenomeLength - 2 * maxGeneLength);
    const auto motherPlaces = mother.FindKeys(), fatherPlaces = father.FindKeys();
    const bool isMotherFirst = int32_t(NextRandom()) < 0;
    Genome* source = isMotherFirst ? &mother : &father;
    Genome* partner = isMotherFirst ? &father : &mother;
    // They stay with the parent that came first, whose genes ever follow.
    const CopyRules& runRules = isMotherFirst ? motherRules : fatherRules;
    const CopyRules& doubleRules = isMotherFirst ? fatherRules : motherRules;

    // This also moves the source to its next gene, so it must run before each key is read or gene
    // copied. It follows the swaps, as it holds the pointer by reference.
    const auto isOver = [&] { return data.size() >= limit || !source->SkipToGene(); };
    for (;;) {
        uint32_t last = 0;
        for (int32_t left = RandomInteger(10, 100); left > 0; --left) {
            if (isOver()) return;
            last = source->GetGeneKey();
            CopyGene(*source, runRules);
        }
        if (isOver()) return;
        const uint32_t next = source->GetGeneKey();
        // Doubles that stand side by side are not parted: the same parent goes on with a new run.
        if (next == last) continue;
        const auto& places = partner == &mother ? motherPlaces : fatherPlaces;
        const auto place = places.find(next);
        if (place == places.end()) continue;
        partner->cursor = place->second;

        ++crossoverPoints;
        if (NextRandom() <= 53084159) {
            if (int32_t(NextRandom()) >= 0) {
                // The child gets the gene from both.
                if (source->GetHeaderByte(GeneFlagsPlace) & DuplicableGene) {
                    // The count is raised before the copy, so the child's first copy carries it.
                    // After the swap the partner's gene of the same key follows.
                    ++source->data[source->cursor + GeneGenerationPlace];
                    CopyGene(*source, doubleRules);
                }
            } else if (partner->GetHeaderByte(GeneFlagsPlace) & DeletableGene) {
                // The partner passes over its gene, and after the swap the source's is not copied
                // either: here the child gets neither.
                partner->cursor += partner->GetGeneLength();
                if (!partner->SkipToGene()) return;
            }
        }
        std::swap(source, partner);
    }
}

void Genome::StampParent(size_t position, const std::string& parent) {
    for (size_t place = 0; place < parentMonikerLength; ++place)
        data[position + place] = place < parent.size() ? uint8_t(parent[place]) : 0;
}

void Genome::Cross(Genome& mother, Genome& father, float motherChance, float motherDegree, float fatherChance,
                   float fatherDegree) {
    data.clear();
    CrossGenes(mother, father, {motherChance, motherDegree}, {fatherChance, fatherDegree});
    data.insert(data.end(), genomeEndMark.begin(), genomeEndMark.end());
    // StampParent tests no bounds. The father's moniker ends at 45 + 32, so 77 bytes must be
    // there.
    if (data.size() < fatherMonikerPlace + parentMonikerLength)
        throw GenomeException(BuildErrorMessage("genome_error", 1, "Genome::Cross", mother.moniker, father.moniker),
                              594);
    StampParent(motherMonikerPlace, mother.moniker);
    StampParent(fatherMonikerPlace, father.moniker);
    Rewind();
}
