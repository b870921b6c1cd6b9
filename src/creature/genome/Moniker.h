#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// A moniker is the name of one genome, never given twice: "004-hazy-k3s9a-...". It begins with the generation.

class FilePath;

// Whether it looks like one. Genetics files with other names are those of the game itself.
bool IsMoniker(std::string_view name);
std::string MonikerFileName(const std::string& moniker);
// Where the genetics file is, or where a new one belongs. Empty for no moniker, and for one that would lead out of the
// directory: monikers come from archives and other machines.
std::string GenomeFilePath(const std::string& moniker);
// The same file, for the world's lists of files.
FilePath GetGenomeFile(const std::string& moniker);

// A new moniker for the child of two genomes, for a copy of the first (without a second) or for a genome without
// parents. The genus, counted from 0, chooses among names.
std::string GenerateMoniker(const std::string& first, const std::string& second, int32_t genus);
