#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "creature/histories/CreatureHistories.h"

// An exported creature is a package of its own: the creature, the genomes that it holds, what is remembered of each of
// them, and the photographs of its life. The main chunk holds tags for scripts. It has the type that the exporting
// script chose, and names the creature.
//
// The names of the chunks tell the type, too: so exports of one creature under several types keep apart.
class CreatureChunks {
  public:
    // Of four characters. These have no suffix.
    static constexpr std::string_view UsualType = "EXPC", StarterType = "SFAM";
    static std::string GetSuffix(std::string_view type);

    CreatureChunks(std::string mainName, std::string_view type) : main(std::move(mainName)), suffix(GetSuffix(type)) {}

    const std::string& GetMain() const { return main; }
    std::string GetCreature() const { return main + ".creature"; }
    std::string GetHistories() const { return main + ".glist.creature"; }
    std::string GetGenome(const std::string& moniker) const { return moniker + suffix + ".genetics"; }
    std::string GetPhoto(const std::string& photo) const { return photo + suffix + ".photo"; }

  private:
    std::string main;
    std::string suffix;
};

// Packages come from strangers, and some kilobytes may unpack to gigabytes: none brings more than this. An export keeps
// to it as well, so that whoever has left can come back. No sound creature comes near.
class CreatureLoad {
  public:
    static constexpr uint64_t MostBytesOfArchive = 16'000'000;  // before compression
    static constexpr uint64_t MostBytes = 128'000'000;          // all chunks together
    static constexpr size_t MostGenomes = 250;
    static constexpr size_t MostLifeEvents = 50'000;  // in memory, one is five times as long as in its archive

    explicit CreatureLoad(int64_t largestChunk) : largestChunk(largestChunk) {}
    // These throw.
    void AddChunk(std::string_view data);
    void AddGenome();

  private:
    int64_t largestChunk;
    uint64_t byteCount = 0;
    size_t genomeCount = 0;
};

// The content of the chunk of histories: one for each genome, the creature's own first.
std::string WriteHistories(const std::vector<CreatureHistory>& histories);
// Throws for damaged bytes, and for names out of which no file can be made.
std::vector<CreatureHistory> ReadHistories(const std::string& bytes);
