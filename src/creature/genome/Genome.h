#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "common/Exceptions.h"
#include "creature/genome/GeneFormat.h"
#include "persistence/PersistentObject.h"

class GenomeSlots;

// The genes of one creature, as they stand in its genetics file. Readers walk over them with a cursor: a search puts it
// on the data of the next gene that is expressed for the genome's sex, variant and age, and the reads take the data
// from there. A damaged genome ends early: past its end a search finds nothing and a read gives 0.
//
// Archives never hold the genes. Slots hold monikers, and monikers name the files.
class Genome : public PersistentObject {
  public:
    // Raised at 166 for a file that cannot be opened, at 182 for one that holds no genes, at 272 when writing failed,
    // at 594 for a gene that is too long to copy.
    class GenomeException : public NumberedException<uint16_t> {
      public:
        using NumberedException::NumberedException;
    };

    enum Sex { NoSex, Male, Female };

    Genome() = default;
    Genome(const std::string& path, int32_t sex, uint8_t age, int32_t variant, std::string moniker);
    // From the content of a genetics file.
    static Genome Parse(std::string_view bytes, std::string moniker);
    // Without genes when there is no such slot, or nothing in it.
    Genome(const GenomeSlots& slots, int32_t index, int32_t sex, uint8_t age, int32_t variant);

    const char* GetClassName() const override { return "Genome"; }

    void Write(const std::string& path) const;
    using PersistentObject::Write;

    // --- Search ---

    // Every reader begins with it, and again before it looks for another kind of gene.
    void Rewind();
    // Moves to the data of the next expressed gene of that kind (GeneFormat.h lists them). With anyAge, genes of all
    // life stages count. A search can stop at the next gene of a kind (-1 as stopSubtype: of any subtype), or at any
    // gene of the type stopTypeAny: it then gives false and stands where it began.
    bool FindGene(int32_t type, int32_t subtype, int32_t subtypeCount, bool anyAge = false, int32_t stopType = -1,
                  int32_t stopSubtype = -1, int32_t stopTypeAny = -1);
    // The last search came to the end of the genes.
    bool IsAtEnd() const { return atEnd; }

    // Of the gene that the last search found, before any of it is read: how often it was doubled.
    uint8_t GetGeneration() const {
        const size_t place = cursor - GeneHeaderLength + GeneGenerationPlace;
        return place < data.size() ? data[place] : 0;
    }

    // --- Reading at the cursor ---

    uint8_t ReadByte() { return cursor < data.size() ? data[cursor++] : 0; }
    // Below the count.
    uint8_t ReadCodon(int32_t count) { return uint8_t(ReadByte() % count); }
    // 0 to 1.
    float ReadFloat() { return float(ReadByte()) / 255.0f; }
    // -1 to 1.
    float ReadSignedFloat() { return float(ReadByte() % 249) / 124.0f - 1.0f; }
    // The high byte comes first.
    uint16_t ReadWord();
    // Four characters in their order in the file, the first in the lowest byte.
    uint32_t ReadToken();

    // --- Positions, for a reader that reads a stretch of genes more than once ---

    size_t GetCursor() const { return cursor; }
    void SetCursor(size_t position) { cursor = position; }

    // --- The creature that the genes make ---

    const std::string& GetMoniker() const { return moniker; }
    void SetMoniker(std::string name) { moniker = std::move(name); }
    int32_t GetSex() const { return sex; }
    void SetSex(int32_t newSex) { sex = newSex; }
    void SetVariant(int32_t newVariant) { variant = newVariant; }
    // The life stage whose genes are found. A reader may look at earlier ones, and puts it back.
    uint8_t GetAge() const { return age; }
    void SetAge(uint8_t lifeStage) { age = lifeStage; }

    // Counted from 0: an agent's genus is one more.
    uint8_t GetGenus() const { return genusPlace < data.size() ? data[genusPlace] : 0; }
    // The genes and the end marker.
    std::span<const uint8_t> GetData() const { return data; }
    // The genome is that of a copy: it names no parents.
    void ForgetParents();

    // --- Descent ---

    // Makes this new genome the child of two others: runs of genes of one and of the other, with mutations. Chances and
    // degrees run from 0 to 1. The parents' cursors move, and a gene that was doubled counts one generation more in its
    // parent: never write that parent back.
    void Cross(Genome& mother, Genome& father, float motherChance, float motherDegree, float fatherChance,
               float fatherDegree);
    int32_t GetPointMutations() const { return pointMutations; }
    int32_t GetCrossoverPoints() const { return crossoverPoints; }

  private:
    struct CopyRules;

    void Load(const std::string& path);
    // The source is for error texts.
    void Take(std::string_view bytes, const std::string& source);
    bool IsMarkAt(size_t position, std::string_view mark) const;
    // Moves on to the next gene; false at the end of the genes.
    bool SkipToGene();

    // Of the gene at the cursor.
    uint8_t GetHeaderByte(GeneHeader place) const;
    uint32_t GetGeneKey() const;
    size_t GetGeneLength() const;
    // The first gene of each key.
    std::unordered_map<uint32_t, size_t> FindKeys();

    // These append what the source's cursor stands on, perhaps changed.
    void CopyByte(Genome& source, const CopyRules& rules, uint8_t mutability, bool isChemical);
    void CopyGene(Genome& source, const CopyRules& rules);
    void CrossGenes(Genome& mother, Genome& father, const CopyRules& motherRules, const CopyRules& fatherRules);
    void StampParent(size_t position, const std::string& parent);

    std::vector<uint8_t> data;
    size_t cursor = 0;
    std::string moniker;
    int32_t sex = Male;
    int32_t variant = 0;
    uint8_t age = 0;
    bool atEnd = false;
    int32_t pointMutations = 0;
    int32_t crossoverPoints = 0;
};

// Reports genes out of which nothing can be built: the text of that number, with the argument in it.
std::string GenomeMessage(int32_t index, const std::string& text);
