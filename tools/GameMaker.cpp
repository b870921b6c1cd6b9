// Makes the folders of a game from sources that people can read and edit.
//
//     makegame SOURCE TARGET [MESSAGES]
//
// Only what is older than its source is made again. A game without the engine's own messages takes them from the
// catalogue file MESSAGES.

#include <cstdio>
#include <filesystem>

#include "platform/Process.h"
#include "script/language/LanguageAssembly.h"
#include "script/language/ZELKDescription.h"
#include "tools/makegame/MadeFolder.h"
#include "tools/makegame/Sources.h"

int main(int argc, char** argv) {
    if (argc != 3 && argc != 4) {
        std::fprintf(stderr, "makegame SOURCE TARGET [MESSAGES]\n");
        return 2;
    }
    const std::filesystem::path source = argv[1];
    try {
        RegisterLanguageTables(theZELKDescription, {});
        MadeFolder made(argv[2], platform::GetProgramPath());
        MakeSettings(source, made);
        MakeCatalogues(source / "catalogue", argc > 3 ? argv[3] : "", made);
        MakeScripts(source / "scripts", made);
        MakePictures(source / "sprites", "Images", made);
        MakeFonts(source / "sprites", made);
        MakePictures(source / "scenes", "Backgrounds", made);
        MakeBodies(source / "body", made);
        MakeShaders(source / "shaders", made);
        MakeSounds(source / "sounds", made);
        MakeMusic(source / "music", made);
        MakeGenomes(source / "genetics", made);
        MakePackages(source / "packages", made);
        made.Finish();
        if (made.GetWrittenCount() > 0) std::printf("%s: %zu files\n", argv[2], made.GetWrittenCount());
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
