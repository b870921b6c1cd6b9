#include "app/settings/Settings.h"

#include <filesystem>
#include <sstream>

#include "app/App.h"
#include "app/settings/DefaultMachineConfig.h"
#include "common/ConfigFile.h"
#include "common/ConfigLine.h"
#include "common/Dialect.h"
#include "common/Registry.h"
#include "platform/Files.h"

// The settings lie in two files in the game's main directory: machine.cfg says what this installation is and where its
// data lies, user.cfg what the user prefers. The registry knows the games that are installed on this machine: it leads
// to the main directory, and to the data of games that this one extends.

namespace {

constexpr const char* machineFile = "machine.cfg";
constexpr const char* userFile = "user.cfg";

// Both are written, so that tools of either maker find the game.
constexpr const char* makers[] = {"Keldmark Development", "Orrowline Technology"};

// Of the game's own directories. Those of a game that it extends are the ones that hold data.
constexpr const char* dataDirectories[] = {
    "Sounds Directory",         "Images Directory",       "Genetics Directory",
    "Body Data Directory",      "Overlay Data Directory", "Backgrounds Directory",
    "Catalogue Directory",      "Bootstrap Directory",    "Exported Vivizadav Directory",
    "Resource Files Directory",
};
constexpr const char* ownDirectories[] = {
    "Main Directory", "Worlds Directory", "Journal Directory", "Creature Database Directory", "Users Directory",
};

// A missing number is written into the registry as the one in use.
void ImportRegistryInteger(const char* name, int32_t inUse, Registry& registry, ConfigFile& config) {
    if (registry.GetInteger(name, inUse)) config.Set(name, std::to_string(inUse));
}

// False when nobody knows the game.
bool EnterMainDirectory(const std::string& game) {
    Registry registry;
    registry.SetProductKey(game);
    std::string directory;
    if (!registry.GetString("Main Directory", directory, true)) return false;
    std::error_code ignored;
    std::filesystem::current_path(platform::ResolvePath(directory), ignored);
    return true;
}

// What an older installation of the game knows, for the first start of this one.
void ImportSettings(const std::string& game) {
    Registry registry;
    registry.SetProductKey(game);
    MachineConfig().Set("Game Name", game);
    ImportRegistryInteger("Display Type", 0, registry, MachineConfig());
    for (const char* const name : ownDirectories) ImportRegistryString(name, registry, MachineConfig());
    for (const char* const name : dataDirectories) ImportRegistryString(name, registry, MachineConfig());
    ImportRegistryString("Default Background", registry, UserConfig());
    ImportRegistryInteger("FlightRecorderMask", 33, registry, UserConfig());
    int32_t fullScreen = 1;
    if (registry.GetInteger("FullScreen", fullScreen)) UserConfig().Set("FullScreen", fullScreen != 0 ? "1" : "0");
    for (const char* const name : {"Language", "LanguageCLibrary"}) ImportRegistryString(name, registry, UserConfig());
    for (const char* const name : {"WindowBottom", "WindowLeft", "WindowRight", "WindowTop"})
        ImportRegistryInteger(name, 0, registry, UserConfig());
    MachineConfig().Save();
    UserConfig().Save();
}

void ImportAuxiliaryGames() {
    for (int32_t number = 1;; ++number) {
        const std::string game = MachineConfig().GetString("Win32 Auxiliary Game Name " + std::to_string(number));
        if (game.empty()) return;
        Registry registry;
        registry.SetProductKey(game);
        const std::string prefix = "Auxiliary " + std::to_string(number) + " ";
        for (const char* const name : dataDirectories) ImportRegistryStringWithPrefix(name, registry, prefix);
    }
}

Dialect ReadDialect(const std::string& game) {
    if (MachineConfig().HasKey("Dialect")) {
        int32_t number = 0;
        MachineConfig().GetInteger("Dialect", number);
        return Dialect(number);
    }
    if (game == "Brinelings") return Dialect::Brinelings;
    if (game == "Mossbrook" || game == "Quillarks Fernhollow" || game == "Quillarks Pebbleton")
        return Dialect::Mossbrook;
    return Dialect::Standard;
}

void ExportSettings(const std::string& game) {
    for (const char* const maker : makers) {
        Registry registry;
        registry.SetProductKey("Quillarks Engine", maker);
        registry.SetString("Default Game", game);
        registry.SetProductKey(game, maker);
        for (const char* const name : ownDirectories) ExportDirectoryToRegistry(name, registry);
        for (const char* const name : dataDirectories) ExportDirectoryToRegistry(name, registry);
    }
}

}  // namespace

bool App::LoadConfiguration() {
    const bool isKnown = !myGameName.empty() && EnterMainDirectory(myGameName);
    if (!platform::GetFileInfo(machineFile)) GenerateDefaultMachineConfiguration(machineFile);
    if (!MachineConfig().Load(machineFile) || !UserConfig().Load(userFile)) return false;

    // A mistyped name must not leave a machine.cfg behind: from then on this would be the folder of a game.
    const bool isFirstStart = platform::GetFileInfo(machineFile) ? !platform::GetFileInfo(userFile) : isKnown;
    if (isFirstStart && !myGameName.empty()) ImportSettings(myGameName);
    ImportAuxiliaryGames();
    myGameName = MachineConfig().GetString("Game Name");
    theDialect = ReadDialect(myGameName);
    if (theDialect == Dialect::Brinelings && !UserConfig().HasKey("LockResolution")) {
        UserConfig().Set("LockResolution", "1");
        UserConfig().Save();
    }
    // Outside of a game's folder there is nothing to tell: others go on finding the game that was played last.
    if (!myGameName.empty()) ExportSettings(myGameName);
    return true;
}

std::string FindMalformedSetting() {
    for (const std::string file : {machineFile, userFile}) {
        std::istringstream text(platform::ReadWholeFile(file).value_or(""));
        std::string line, key, value;
        for (int number = 1; std::getline(text, line); ++number)
            if (!ReadConfigLine(line, key, value)) return file + ", line " + std::to_string(number) + ": " + line;
    }
    return {};
}
