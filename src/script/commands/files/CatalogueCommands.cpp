/*
 * Gives scripts the texts of the catalogue, by tag or by the kind of an agent. READ, REAN and REAQ
 * pass a tag straight on. WILD and WILC build or search for a tag that ends in family, genus and
 * species, and then read a text by its index.
 */
#include <array>
#include <optional>
#include <sstream>

#include "app/App.h"
#include "common/Catalogue.h"
#include "persistence/Classifier.h"
#include "script/commands/Handlers.h"

// The texts of the game. What is wrong with a tag or an offset is said by the catalogue's own errors.
namespace {

void StringRV_READ(ZELKMachine& machine, std::string& text) {
    const std::string tag = machine.FetchString();
    text = theCatalogue.GetText(tag, machine.FetchInteger());
}

int32_t IntegerRV_REAN(ZELKMachine& machine) {
    return theCatalogue.GetCount(machine.FetchString());
}

int32_t IntegerRV_REAQ(ZELKMachine& machine) {
    return theCatalogue.HasTag(machine.FetchString());
}

void Command_REAF(ZELKMachine&) {
    GetApp().RefreshCatalogue();
}

// --- Texts for kinds of agents ---

using Kind = std::array<int32_t, 3>;  // family, genus, species

Kind FetchKind(ZELKMachine& machine) {
    Kind kind;
    for (int32_t& number : kind) number = machine.FetchInteger();
    return kind;
}

void StringRV_WILD(ZELKMachine& machine, std::string& text) {
    const Kind kind = FetchKind(machine);
    const std::string name = machine.FetchString();
    const int32_t index = machine.FetchInteger();
    std::string tag = FindClassifierTag(name, kind[0], kind[1], kind[2]);
    // Without a tag for the kind, the general one of that name is read.
    if (tag.empty()) tag = name + " 0 0 0";
    text = theCatalogue.GetText(tag, index);
}

// Three numbers and nothing else.
std::optional<Kind> ReadKind(std::string_view text) {
    std::istringstream input{std::string(text)};
    Kind kind;
    for (int32_t& number : kind)
        if (!(input >> number)) return {};
    // Blanks at the end are allowed, but "1 2 3 4" is refused because the 4 is left over.
    return (input >> std::ws).eof() ? std::optional(kind) : std::nullopt;
}

bool Fits(const Kind& kind, const Kind& wanted) {
    // Only a 0 in wanted is a wildcard: 4 0 2 accepts 4 1 2, but 4 1 2 doesn't accept 4 0 2.
    for (size_t i = 0; i < wanted.size(); ++i)
        if (wanted[i] != 0 && wanted[i] != kind[i]) return false;
    return true;
}

// 0 stands for any number; of several tags, that of the lowest kind counts.
void StringRV_WILC(ZELKMachine& machine, std::string& text) {
    const Kind wanted = FetchKind(machine);
    // The blank ends the name, so that "Toy" doesn't take in "Toys 1 2 3".
    const std::string prefix = machine.FetchString() + " ";
    const int32_t index = machine.FetchInteger();
    std::optional<Kind> lowest;
    std::string_view lowestTag;
    for (const std::string_view tag : theCatalogue.FindTags(prefix)) {
        const std::optional<Kind> kind = ReadKind(tag.substr(prefix.size()));
        // Arrays compare from the first number on, so 1 9 9 is lower than 2 0 0. Of equal kinds
        // the first tag found stays.
        if (!kind || !Fits(*kind, wanted) || (lowest && *lowest <= *kind)) continue;
        lowest = kind;
        lowestTag = tag;
    }
    // No match gives an empty text and no error.
    text = lowest ? theCatalogue.GetText(lowestTag, index) : std::string();
}

const RegisterHandlers registration = {
    {"READ", StringRV_READ}, {"REAN", IntegerRV_REAN}, {"REAQ", IntegerRV_REAQ},
    {"REAF", Command_REAF},  {"WILD", StringRV_WILD},  {"WILC", StringRV_WILC},
};

}  // namespace
