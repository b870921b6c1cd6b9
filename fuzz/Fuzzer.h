#pragma once

#include <cstddef>
#include <string>
#include <vector>

// Feeds damaged input to one reader. A reader may refuse whatever it gets, by its own errors only; a crash, an endless
// loop or a huge allocation ends the run and leaves the input in "fuzz-NAME-input".
//
//     build/sanitize/lantern_fuzz NAME [SECONDS [SEED]]
//     build/sanitize/lantern_fuzz NAME FILE
//
// Each run has a new folder as its current one, with the engine's texts in "games/meadow/catalogue". What an input
// needs around it is made by makeSeeds, which runs first each time.
struct FuzzTarget {
    const char* name;
    std::vector<std::string> (*makeSeeds)();  // some sound inputs, small ones
    void (*run)(const std::string& input);    // catches the errors that the reader may raise
    size_t mostMemory;                        // that a run may take, in megabytes

    // At namespace scope: const FuzzTarget target("archive", MakeSeeds, Run);
    FuzzTarget(const char* name, std::vector<std::string> (*makeSeeds)(), void (*run)(const std::string& input),
               size_t mostMemory = 8000);
};
