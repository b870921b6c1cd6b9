/*
 * Names genomes and finds their files. GenerateMoniker puts together generation, friendly name and
 * unique id, and tries again for as long as GenomeFilePath leads to an existing file. Nothing is
 * reserved by this: the name counts as taken only once a file bears it.
 */
#include "creature/genome/Moniker.h"

#include <algorithm>

#include "common/Catalogue.h"
#include "common/FileNames.h"
#include "common/Format.h"
#include "common/Numbers.h"
#include "common/Random.h"
#include "creature/genome/UniqueId.h"
#include "persistence/FilePath.h"
#include "platform/Files.h"
#include "world/World.h"

bool IsMoniker(std::string_view name) {
    constexpr size_t fewestDigits = 3;
    // The position of the first character that is no digit is also the number of leading digits.
    // "004-hazy" passes, "12-a" has too few digits, and a name of digits alone gives npos.
    const size_t length = name.find_first_not_of("0123456789");
    return length != std::string_view::npos && length >= fewestDigits && name[length] == '-';
}

std::string MonikerFileName(const std::string& moniker) {
    return moniker + ".gen";
}

FilePath GetGenomeFile(const std::string& moniker) {
    return FilePath(MonikerFileName(moniker), GeneticsDirectory);
}

std::string GenomeFilePath(const std::string& moniker) {
    if (!IsPlainName(moniker)) return {};
    const FilePath file = GetGenomeFile(moniker);
    const std::string ofWorld = World::FindOwnCopy(file);
    // A copy that the world has of its own goes before the one in the genetics directory.
    return ofWorld.empty() ? file.GetFullPath() : ofWorld;
}

// A name from the catalogue, cut or repeated to four letters.
static std::string ChooseFriendlyName(int32_t genus) {
    const std::string common = "Moniker Friendly Names";
    std::string tag = common + " " + std::to_string(genus + 1);
    if (!theCatalogue.HasTag(tag)) tag = common;
    const std::string name = theCatalogue.Get(tag, RandomInteger(0, theCatalogue.GetCount(tag) - 1));
    // "ab" becomes "abab" and "abcde" becomes "abcd"; the x's fill up when the catalogue gives an
    // empty name.
    return (name + name + name + name + "xxxx").substr(0, 4);
}

std::string GenerateMoniker(const std::string& first, const std::string& second, int32_t genus) {
    // A copy is of the same generation.
    const bool isCopy = !first.empty() && second.empty();
    // Parents of generations 3 and 7 have a child of generation 8.
    const int32_t generation =
        isCopy ? ReadInteger(first) : WrappingAdd(std::max(ReadInteger(first), ReadInteger(second)), 1);
    for (;;) {
        const std::string friendlyName = ChooseFriendlyName(genus);
        const std::string moniker = FormatText("%03d-%s-%s", generation, friendlyName, MakeUniqueId(first, second));
        if (!platform::GetFileInfo(GenomeFilePath(moniker))) return moniker;
    }
}
