/*
 * Reads each input as catalogue text, fetches the entries of four tags from last to first, and
 * merges the result into a second catalogue. A Catalogue::Err is an ordinary refusal; other
 * exceptions leave the run.
 */
#include "common/Catalogue.h"

#include "fuzz/Fuzzer.h"

namespace {

std::vector<std::string> MakeSeeds() {
    return {
        "# colours\nTAG \"colours\" \"red\" \"dark\\tgreen\\\\\\0\"\nARRAY \"sounds\" 2\n\"a\"\n\"b\"\n",
        "\"nobody's\" ARRAY OVERRIDE \"zelk\" 3 \"%d\" \"%s\" \"100%%\" TAG \"none\" * end",
    };
}

void Run(const std::string& input) {
    Catalogue catalogue;
    try {
        catalogue.ReadText(input, "input");
        // The tags of the two seeds, which many damaged copies still hold.
        for (const char* tag : {"colours", "sounds", "zelk", "none"}) {
            if (!catalogue.HasTag(tag)) continue;
            for (int32_t index = catalogue.GetCount(tag) - 1; index >= 0; --index) catalogue.Get(tag, index);
        }
        Catalogue other;
        other.Merge(catalogue);
        other.CheckTagsAgainst(catalogue);
    } catch (const Catalogue::Err&) {
    }
}

const FuzzTarget target("catalogue", MakeSeeds, Run);

}  // namespace
