/*
 * Takes each input as a format and fills it from no arguments and from four lists, and aborts when
 * too much of the text is lost or a result exceeds 4095 characters.
 */
#include "common/Format.h"

#include <cstdlib>

#include "fuzz/Fuzzer.h"

namespace {

std::vector<std::string> MakeSeeds() {
    return {"%d of %5s: %-8.3f %#x%%", "%s %s %s %n", "%+.2e %c %p %lu", "%08lld%hhd%zu", "%*d %.*s", "%999.999f"};
}

void Run(const std::string& input) {
    const std::string text = "some words";
    // Each list puts other kinds in the same places, so a placeholder also meets values that do
    // not fit it, and the smallest integers.
    const FormatArgument lists[][4] = {
        {-5, text, 1e300, 255u},
        {text, text, text, text},
        {-1.5f, 'x', static_cast<const void*>(&text), ~0ull},
        {INT64_MIN, INT8_MIN, size_t(7), 0},
    };
    for (const auto& arguments : lists) {
        std::string result;
        // Without a placeholder that fits, all but the doubled marks comes through.
        if (!FormatInto(result, input, {}) && result.size() < input.size() / 2) std::abort();
        FormatInto(result, input, arguments);
        if (FormatTextList(input, arguments).size() > 4095) std::abort();
    }
}

const FuzzTarget target("format", MakeSeeds, Run);

}  // namespace
