/*
 * Takes the program from its settings to the running Startup world. Init goes through the steps in
 * a fixed order and gives up with false when the instance lock, the modules, the view or the world
 * cannot be had. LoadModules registers the modules from which BuildLanguage completes the script
 * language. ReadUserSettings and SetUpPrayDirectories fill shared objects that later parts of the
 * program read, so both come before the world is loaded.
 */
#include <SDL3/SDL.h>
#include <strings.h>

#include <cmath>
#include <random>

#include "app/App.h"
#include "app/ScreenSaverWatchdog.h"
#include "app/SystemDescription.h"
#include "common/ConfigFile.h"
#include "common/Dialect.h"
#include "common/ErrorReport.h"
#include "common/FlightRecorder.h"
#include "common/pray/PrayManager.h"
#include "common/Random.h"
#include "common/UserSettings.h"
#include "display/galleries/SharedGallery.h"
#include "network/ModuleInterface.h"
#include "network/ModuleRegistry.h"
#include "network/WarpDirectories.h"
#include "persistence/FilePath.h"
#include "platform/Dialogs.h"
#include "platform/Files.h"
#include "platform/LateWrites.h"
#include "platform/Process.h"
#include "script/language/DispatchTables.h"
#include "script/language/LanguageAssembly.h"
#include "script/language/SyntaxFile.h"
#include "script/language/ZELKDescription.h"
#include "world/GameVariables.h"
#include "world/World.h"

namespace {

void Log(const char* step) {
    // The step is passed as an argument, so a percent sign in it is not taken for a format.
    FlightRecorder::Log(FlightRecorder::Startup, "%s", step);
    FeedScreenSaverWatchdog();
}

// A key that the user has chosen replaces all others for the action.
void ReadKeyBinding(const std::string& name, KeyBinding& binding) {
    // Starts outside the accepted range, so the binding stays as it is unless the settings give 0
    // to 255. Without the check 256 would be cut to a byte and become key 0.
    int32_t key = -1;
    UserConfig().GetInteger(name, key);
    if (key >= 0 && key <= 255) binding = {uint8_t(key), 0, 0};
}

}  // namespace

bool App::Init() {
    Log("In App init");
    // Must come before the clean-up below: the files deleted there could belong to another engine
    // that is still running.
    if (!ClaimSingleInstance()) return false;
    // What an engine that has crashed has left behind.
    SetCreatureGalleryDirectory(DirectoryManager::GetMainDirectory(CreatureDatabaseDirectory));
    DeleteCreatureGalleryFiles();
    for (int32_t kind = 0; kind < DirectoryKindCount; ++kind)
        platform::DeleteUnfinishedFiles(DirectoryManager::GetMainDirectory(kind, true));
    Log("Loading modules");
    // Before BuildLanguage, which lists the registered modules and calls each of them.
    if (!LoadModules()) return false;
    Log("Loading syntax tables");
    BuildLanguage();
    Log("Flight recorder self reference ;-)");
    ReadUserSettings();
    Log("Setting up PRAY system");
    GetPrayManager().language = GetLanguage();
    SetUpPrayDirectories();
    Log("Seeding random number generators");
    // Seeded before the first world is loaded, and differently in each run.
    SeedRandom(std::random_device{}());
    Log("Calling generic init functions");
    Log("Setting up view");
    if (!SetUpView()) return false;
    if (myIsScreenSaver) StartScreenSaverWatchdog();
    CreateProgressBar();

    Log("Loading Startup world");
    if (!DoLoadWorld("Startup")) return false;
    theWorld->ApplyWorldSettings();
    Log("Setting up sound");
    SetUpSound();
    // Apart from ApplyWorldSettings, because the sound managers are made only in SetUpSound.
    theWorld->ApplySoundSettings();
    Log("Reinitialising catalogue files");
    // The result is let go: when this fails the old texts stay, and the program can go on with
    // them.
    RefreshCatalogue();
    return true;
}

bool App::ClaimSingleInstance() {
    // The values are the indices of the buttons below: Retry is 0, Cancel is 1.
    enum Answer { Retry, Cancel };
    while (!platform::TakeInstanceLock(myGameName, DirectoryManager::GetMainDirectory(WorldsDirectory, true))) {
        // A screen saver does not ask; it ends the process on the spot.
        if (myIsScreenSaver) platform::EndProcessNow(-1);
        platform::Question question;
        question.title = myGameName;
        question.text = myGameName + " " + theCatalogue.GetText("app_error", 0);
        question.buttons = {"Retry", "Cancel"};
        question.enterButton = Retry;
        question.escapeButton = Cancel;
        question.unattendedButton = Cancel;
        if (AskInWindow(question) == Cancel) return false;
    }
    return true;
}

// There is one network module, and it is part of the program. Files of others are never loaded, but who has put one
// there expects that they are.
bool App::LoadModules() {
    std::vector<std::string> files;
    ListFilesInDirectory("./", files, "engine-*.dll");
    for (const std::string& file : files) {
        // The name of the built-in module is passed over in upper or lower case. The first other
        // file that fits the pattern ends the start.
        if (strcasecmp(file.c_str(), "engine-rezazuzaz.dll") == 0) continue;
        ShowCatalogueError("module_error", 0, "App::Init", file);
        return false;
    }
    RegisterModules();
    return true;
}

void App::BuildLanguage() {
    // The engine's own tables come first, then each module gets the description in its Init. Only
    // then is it written out and turned into dispatch tables, so that both are made from what the
    // modules have left in it.
    RegisterLanguageTables(theZELKDescription, {theDialect, GetVersionString(), ListModules()});
    for (ModuleInterface* const module : theModules) module->Init(theZELKDescription);
    Log("Making syntax file for ZELK tool");
    WriteSyntaxFiles(theZELKDescription);
    FillDispatchTables(theZELKDescription);
}

void App::SetUpPrayDirectories() {
    // A reference to the manager's own list. It is emptied before it is filled, so calling this
    // again does not double the entries.
    std::vector<std::string>& directories = GetPrayManager().resourceDirectories;
    const auto addAll = [&directories](DirectoryKind kind) {
        for (int32_t i = 0; i < DirectoryManager::GetDirectoryCount(kind); ++i)
            directories.push_back(DirectoryManager::GetDirectory(kind, i, false));
    };
    directories.clear();
    addAll(ResourceFilesDirectory);
    const std::string ofUser = DirectoryManager::GetUserDirectory(ResourceFilesDirectory);
    if (!ofUser.empty()) directories.push_back(ofUser);
    // Empty when the user has no such directory, which also replaces an earlier one.
    GetPrayManager().preferredDirectory = ofUser;
    addAll(ExportedQuillarksDirectory);
    if (const std::string exports = DirectoryManager::GetUserDirectory(ExportedQuillarksDirectory); !exports.empty())
        directories.push_back(exports);
    // Only with a network is there a directory for strangers, and it goes last in the list.
    GetPrayManager().strangersDirectory = theNetwork ? GetWarpInDirectory() : "";
    if (theNetwork) directories.push_back(GetPrayManager().strangersDirectory);
}

void App::ReadUserSettings() {
    UserSettings& user = theUserSettings;
    const ConfigFile& settings = UserConfig();
    int32_t mask = FlightRecorder::Error | FlightRecorder::Trouble;
    settings.GetInteger("FlightRecorderMask", mask);
    // A file of this name in the working folder adds the two kinds to whatever mask the settings
    // gave.
    if (platform::GetFileInfo("logtastic")) mask |= FlightRecorder::Shutdown | FlightRecorder::Startup;
    FlightRecorder::SetMask(mask);

    bool usesLetters = false;
    settings.GetBool("WASDScrolling", usesLetters);
    // In the order of the directions below: left, right, up, down. The single keys are read
    // afterwards, so ScrollKeyUp replaces W even when the letters are switched on.
    if (usesLetters) user.myScrollKeys = {'A', 'D', 'W', 'S'};
    constexpr const char* directions[] = {"ScrollKeyLeft", "ScrollKeyRight", "ScrollKeyUp", "ScrollKeyDown"};
    for (size_t i = 0; i < user.myScrollKeys.size(); ++i) settings.GetByte(directions[i], user.myScrollKeys[i]);
    ReadKeyBinding("ZoomKeyIn", user.myZoomInKey);
    ReadKeyBinding("ZoomKeyOut", user.myZoomOutKey);
    ReadKeyBinding("ZoomKeyReset", user.myZoomResetKey);
    ReadKeyBinding("SpeedKeyFaster", user.mySpeedFasterKey);
    ReadKeyBinding("SpeedKeySlower", user.mySpeedSlowerKey);
    ReadKeyBinding("SpeedKeyReset", user.mySpeedResetKey);

    settings.GetBool("WindowedEdgeScrolling", user.myWindowedEdgeScrolling);
    user.myScreenTransitions = true;
    settings.GetBool("ScreenTransitions", user.myScreenTransitions);
    settings.GetInteger("MaxFPS", user.myMaxFPS);
    user.myMaxFPS = std::max(user.myMaxFPS, 0);
    settings.GetBool("ItOverrideScripts", user.myItOverrideScripts);
    settings.GetFloat("OffScreenSounds", user.myOffScreenSounds);
    // The check for finite numbers is needed because NaN is not less than 0 and would pass the
    // comparison. NaN, infinity and -1 all become 1.
    if (!std::isfinite(user.myOffScreenSounds) || user.myOffScreenSounds < 0) user.myOffScreenSounds = 1;
    settings.GetInteger("ZoomSounds", user.myZoomSounds);
    // Whatever lies outside 0 to 2 becomes 2, so -1 and 3 do the same.
    if (user.myZoomSounds < 0 || user.myZoomSounds > 2) user.myZoomSounds = 2;
    settings.GetBool("ResumeSounds", user.myResumeSounds);

    for (const char* const side : {"t", "b", "l", "r"})
        theZureVariables.Get("engine_nudge_border_" + std::string(side)).SetInteger(2);
    // Tells whether the letters were switched on as a set, 1 or 0; keys chosen one by one do not
    // show here.
    theZureVariables.Get("engine_wasd_scrolling").SetInteger(usesLetters);
    theZureVariables.Get("engine_lantern_edition").SetInteger(7);
}
