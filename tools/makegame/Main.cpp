// Makes the folders of a game from sources that people can read and edit.
//
//     makegame SOURCE TARGET
//
// Only what is older than its source is made again.

#include <cstdio>
#include <filesystem>

#include "script/language/LanguageAssembly.h"
#include "script/language/ZELKDescription.h"
#include "tools/makegame/Sources.h"

int main(int argc, char** argv) {
    if (argc != 3) {
        std::fprintf(stderr, "makegame SOURCE TARGET\n");
        return 2;
    }
    try {
        RegisterLanguageTables(theZELKDescription, {});
        RegisterNetworkWords(theZELKDescription);
        const size_t writtenCount = MakeGame(argv[1], argv[2]);
        if (writtenCount > 0) std::printf("%s: %zu files\n", argv[2], writtenCount);
        for (const auto& file : FindIdleFiles(argv[1])) PrintHint(file, 0, "nothing is made of it");
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        // What could not be written does not always tell why.
        std::error_code unknown;
        if (std::filesystem::space(argv[2], unknown).available < 10'000'000)
            std::fprintf(stderr, "The disk is full: %s has less than 10 MB left\n", argv[2]);
        return 1;
    }
}
