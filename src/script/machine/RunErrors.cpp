/*
 * Finds the text for an error's number, in the table here or in the catalogue. The throwing
 * templates fill their arguments into it, so the placeholders of a text and the arguments given
 * for its number have to agree.
 */
#include "script/machine/RunErrors.h"

#include <iterator>

#include "common/Catalogue.h"

namespace {

// From 120 on.
constexpr const char* builtInTexts[] = {
    "Value is not a list",
    "Index number outside list",
    "List is empty",
    "ELST loop variable cannot be the list being iterated",
    "Cannot send a list or blob over the network with NET: WRIT",
    "Cannot store a popped value inside the list it came from",
    "List has too many elements",
    "List is nested too deeply",
    "The list element or named variable being accessed was freed by ZELK run while evaluating another operand",
    "Animation range pose %d is out of range - poses must be between 0 and 254",
    "Animation range has too many frames - the maximum is %d",
    "List length cannot change during ELST iteration. Add or remove items by building a new list",
    "Shader '%s' not found in the Shaders directory",
    "Shader parameter list has too many elements. Maximum 64",
    "Shader '%s' failed to load. The pack is corrupt, incompatible, or unusable by this renderer",
    "Shader '%s' reads the scene (LXSHAD_SCENE). Fullscreen shaders already have the entire scene by default",
    "Value is not a blob",
    "Cannot store a creature in a blob",
    "Blob data is corrupt, empty, or from an incompatible engine version",
    "Malformed list text at character %d - %s",
    "List text cannot hold %s",
};
constexpr int32_t firstBuiltIn = int32_t(RunError::NotAList);
// 120 and 21 texts make 140 the last number. This notices a text too many or too few, but not two
// that have changed places.
static_assert(firstBuiltIn + std::size(builtInTexts) - 1 == size_t(RunError::NoListText));

}  // namespace

std::string GetRunErrorText(RunError error) {
    const int32_t number = int32_t(error);
    // The lower bound is checked first, as a negative difference would turn into a huge size_t.
    // ListTooLong, 126, takes the text at index 6.
    if (number >= firstBuiltIn && size_t(number - firstBuiltIn) < std::size(builtInTexts))
        return builtInTexts[number - firstBuiltIn];
    return theCatalogue.GetText("zelk", number);
}

// These numbers are apart from RunError: even 120 and above are looked up in the catalogue.
std::string GetNetworkErrorText(int32_t number) {
    return theCatalogue.GetText("net_zandor", number);
}
