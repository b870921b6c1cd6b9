#pragma once

#include <cstdint>
#include <string>
#include <vector>

class Genome;

// The genomes that an agent holds, by their monikers. Slot 0 of a creature is its own; others are those of children and
// eggs. An empty text is an empty slot. The world is told which genetics files are in use.
class GenomeSlots {
  public:
    int32_t GetCount() const { return int32_t(monikers.size()); }
    // Empty when there is no such slot.
    const std::string& Get(int32_t index) const;
    const std::vector<std::string>& GetAll() const { return monikers; }

    void Clear(int32_t index);
    // False for an index that no agent can have; new slots are made up to any other.
    bool Set(int32_t index, const std::string& moniker);
    // Takes a genome out of another slot.
    bool Move(int32_t index, GenomeSlots& source, int32_t sourceIndex);
    // The genes of any genetics file, under a new moniker. The history names the file.
    bool Load(int32_t index, const std::string& path, const std::string& fileName);
    // A copy under a new moniker; false when the genome has no file.
    bool Clone(int32_t index, const std::string& moniker);
    void CloneAll();
    // The same from genes that may have no file here; they bring the moniker of the original.
    void AddClone(int32_t index, Genome genome);
    // The child of two parents; false when one of them has no genome. Chances and degrees of mutation run from 0 to 1.
    bool Cross(int32_t index, const GenomeSlots& mother, int32_t motherIndex, const GenomeSlots& father,
               int32_t fatherIndex, float motherChance, float motherDegree, float fatherChance, float fatherDegree,
               bool isNatural);
    // A copy of a child that was just conceived, with the parents of that one: this agent's own genome and the
    // father's. False when one of the three is missing.
    bool AddTwin(int32_t index, int32_t firstIndex, const GenomeSlots& father);

    // As they were stored: the world knows their files already.
    void Restore(std::vector<std::string> stored) { monikers = std::move(stored); }

  private:
    // Scripts choose the index: a slip must not take all memory.
    static bool IsPossible(int32_t index) { return index >= 0 && index < 65536; }

    std::vector<std::string> monikers;
};

// The first event in the history of a new genome, and what it means for its parents or its source. Event types are
// those of LifeEvent; the texts are its monikers.
void RecordGenomeOrigin(const Genome& genome, const std::string& first, const std::string& second, int32_t eventType);
