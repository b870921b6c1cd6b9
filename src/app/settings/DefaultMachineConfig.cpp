/*
 * Recognises the game in the current directory by a marker under Bootstrap and writes settings
 * that fit the folders found there. The matching table entry decides the rest: its family chooses
 * between older and newer folder names, and its name adds what Tidewharf needs from a game beside
 * it. Paths are relative, so the process must already stand in the game's folder. The values
 * gather in one ConfigFile, which is saved once at the end.
 */
#include "app/settings/DefaultMachineConfig.h"

#include <iostream>
#include <optional>

#include "common/ConfigFile.h"
#include "platform/Files.h"

namespace {

// Decides which of two folder names is tried first. Other goes with Mossbrook for exported files
// and resources, but with Ambervale for worlds.
enum class Family { Ambervale, Mossbrook, Other };

// A game is known by something in its bootstrap folder.
struct KnownGame {
    const char* marker;
    bool isFolder;
    const char* name;
    Family family;
};
// The first match wins, so the order counts: a folder with both "010 Tidewharf" and "001 World" is
// taken for Tidewharf.
constexpr KnownGame knownGames[] = {
    {"Bootstrap/010 Tidewharf", true, "Tidewharf", Family::Ambervale},
    {"Bootstrap/001 World", true, "Ambervale", Family::Ambervale},
    {"Bootstrap/brinemap.2er", false, "Brinelings", Family::Other},
    {"Bootstrap/001 Main", true, "Mossbrook", Family::Mossbrook},
};

bool IsFolder(const std::string& path) {
    const auto info = platform::GetFileInfo(path);
    return info && info->isDirectory;
}

const KnownGame* DetectGame() {
    if (!IsFolder("Bootstrap")) return nullptr;
    for (const KnownGame& game : knownGames)
        if (game.isFolder ? IsFolder(game.marker) : platform::GetFileInfo(game.marker).has_value()) return &game;
    return nullptr;
}

// The result "." means that neither folder exists, and the main directory then stands in.
// PickWorldsDirectory relies on this value to notice the case.
std::string PickDirectory(const std::string& preferred, const std::string& fallback = "") {
    if (IsFolder(preferred)) return preferred;
    return !fallback.empty() && IsFolder(fallback) ? fallback : ".";
}

// Every folder in it counts as a world, and worlds can be deleted: it must never be the game's own folder.
std::string PickWorldsDirectory(const std::string& preferred, const std::string& fallback) {
    const std::string found = PickDirectory(preferred, fallback);
    if (found != ".") return found;
    // With neither folder there, Mossbrook gets a new "Worlds" and the other games a new "My
    // Worlds".
    platform::MakeDirectory(preferred);
    return preferred;
}

// Tidewharf uses what an installation of Ambervale beside it holds.
void AddSiblingGame(ConfigFile& config) {
    // The first of these folders that exists is used, and the rest are not tried.
    for (const char* const name : {"AV", "Ambervale", "Quillarks3", "Quillarks_3", "Quillarks-3"}) {
        const std::string base = "../" + std::string(name) + "/";
        if (!IsFolder(base)) continue;
        // App::LoadConfiguration goes through these names from 1 upwards until one is missing. The
        // number must agree with the one in the keys below.
        config.Set("Win32 Auxiliary Game Name 1", "Ambervale");
        const std::pair<const char*, const char*> directories[] = {
            {"Main", ""},
            {"Backgrounds", "Backgrounds/"},
            {"Body Data", "Body Data/"},
            {"Bootstrap", "Bootstrap/"},
            {"Catalogue", "Catalogue/"},
            {"Creature Database", "Creature Galleries/"},
            {"Exported Vivizadav", "My Vivizadav/"},
            {"Genetics", "Genetics/"},
            {"Images", "Images/"},
            {"Journal", "Journal/"},
            {"Overlay Data", "Overlay Data/"},
            {"Resource Files", "My Agents/"},
            {"Sounds", "Sounds/"},
            {"Users", "Users/"},
            {"Worlds", "My Worlds/"},
        };
        // With "../AV/" as base, "Resource Files" gives the key "Auxiliary 1 Resource Files
        // Directory" and the value "../AV/My Agents/".
        for (const auto& [kind, folder] : directories)
            config.Set("Auxiliary 1 " + std::string(kind) + " Directory", base + folder);
        return;
    }
}

}  // namespace

void GenerateDefaultMachineConfiguration(const std::string& fileName) {
    const KnownGame* const game = DetectGame();
    // No file may appear here: App::LoadConfiguration looks afterwards whether machine.cfg exists,
    // to tell a game's folder from any other.
    if (!game) return;

    ConfigFile config;
    config.Load(fileName);
    config.Set("Game Name", game->name);
    config.Set("Main Directory", ".");
    config.Set("Bootstrap Directory", "Bootstrap");
    for (const char* const kind :
         {"Images", "Sounds", "Genetics", "Catalogue", "Backgrounds", "Journal", "Body Data", "Overlay Data"})
        config.Set(std::string(kind) + " Directory", PickDirectory(kind));

    // Later games call the folders for what the user makes "My ...".
    const bool isAmbervale = game->family == Family::Ambervale;
    // Both names are tried in either case; the family only settles which one wins when both
    // folders exist.
    const auto pick = [](bool isNew, const char* newName, const char* oldName) {
        return isNew ? PickDirectory(newName, oldName) : PickDirectory(oldName, newName);
    };
    config.Set("Exported Vivizadav Directory", pick(isAmbervale, "My Vivizadav", "Exported Vivizadav"));
    config.Set("Resource Files Directory", pick(isAmbervale, "My Agents", "Resource Files"));
    config.Set("Worlds Directory", game->family == Family::Mossbrook ? PickWorldsDirectory("Worlds", "My Worlds")
                                                                     : PickWorldsDirectory("My Worlds", "Worlds"));
    config.Set("Creature Database Directory", isAmbervale ? PickDirectory("Creature Galleries") : ".");
    if (isAmbervale) config.Set("Display Type", "2");
    // The name is a plain character pointer. Without the std::string, addresses would be compared
    // instead of letters.
    if (game->name == std::string("Tidewharf")) {
        config.Set("Users Directory", PickDirectory("Users"));
        AddSiblingGame(config);
    }

    const std::string name = game->name;
    std::cout << (config.Save() ? "machine.cfg not found - generated a default for " + name + "."
                                : "machine.cfg not found and could not be written (detected " + name + ").")
              << std::endl;
    // One attempt is enough.
    config.DropChanges();
}
