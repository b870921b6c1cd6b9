/*
 * Prepares the view at the start of the program and prints the settings in force. SetUpView
 * settles full screen first, since the display engine is started with it, then prints the table,
 * starts the engine and only then sets up the main camera and draws it once. The print helpers all
 * end in PrintRow, which keeps the columns in line.
 */
#include <string>

#include "app/App.h"
#include "common/ConfigFile.h"
#include "common/Dialect.h"
#include "common/ErrorReport.h"
#include "common/Format.h"
#include "common/UserSettings.h"
#include "display/cameras/MainCamera.h"
#include "display/cameras/MapImage.h"
#include "display/engine/DisplayEngine.h"
#include "display/engine/EngineSelection.h"
#include "persistence/FilePath.h"

// The settings that change how the game behaves, beside what they were in earlier editions: for whoever wonders why a
// world runs differently.

namespace {

// The widths are minimums, not limits: a name of more than 30 characters, such as
// PreventCrossSpeciesAppearanceMutations, is printed whole and pushes its other columns to the
// right.
void PrintRow(const std::string& name, const std::string& current, const std::string& classic) {
    DebugPrint("  %-30s %-15s %-15s\n", name, current, classic);
}

// The value passed in is the default, which the configuration may overwrite before it is printed.
// PrintNumber works the same way.
void PrintSwitch(const std::string& name, bool isOn, const std::string& classic) {
    UserConfig().GetBool(name, isOn);
    PrintRow(name, isOn ? "1" : "0", classic);
}

void PrintNumber(const std::string& name, int32_t number, const std::string& classic) {
    UserConfig().GetInteger(name, number);
    PrintRow(name, std::to_string(number), classic);
}

// Zeros in a binding are empty places and are skipped: 107, 0, 187 prints as "107,187", and a
// binding of nothing but zeros as "(disabled)".
void PrintKeys(const std::string& name, const KeyBinding& keys) {
    std::string list;
    for (const uint8_t key : keys)
        if (key != 0) list += (list.empty() ? "" : ",") + std::to_string(key);
    PrintRow(name, list.empty() ? "(disabled)" : list, "N/A");
}

std::string DescribeDialect(Dialect dialect) {
    switch (dialect) {
        case Dialect::Standard:
            return "Standard (Ambervale / Tidewharf)";
        case Dialect::Mossbrook:
            return "Mossbrook (Mossbrook, Fernhollow, Pebbleton)";
        case Dialect::Brinelings:
            return "Direct Display (Brinelings)";
        default:
            // A value outside the known ones is still printed with its number, so that the table
            // shows what was set.
            return "Unknown (Dialect " + std::to_string(int32_t(dialect)) + ")";
    }
}

void PrintSettings() {
    DebugPrint("\n          Lantern Edition %s Configuration\n", App::GetEditionVersion());
    DebugPrint("          =================================\n");
    DebugPrint("\n  Active dialect: %s\n\n", DescribeDialect(theDialect));
    PrintRow("Setting", "Current", "Classic");
    PrintRow("-------", "-------", "-------");
    // The defaults given here serve only this table and must agree with those in the code that
    // uses each setting. ReplaceUpdatedAssets, for example, has its default of 1 here and again in
    // MayReplace; changing just one would make the table wrong.
    PrintSwitch("WASDScrolling", false, "N/A");
    PrintSwitch("WindowedEdgeScrolling", false, "N/A");
    // Keys come from the user settings already in memory, not from a fresh look at the
    // configuration as the rows around them do.
    PrintKeys("ZoomKeyIn", theUserSettings.myZoomInKey);
    PrintKeys("ZoomKeyOut", theUserSettings.myZoomOutKey);
    PrintKeys("ZoomKeyReset", theUserSettings.myZoomResetKey);
    PrintKeys("SpeedKeyFaster", theUserSettings.mySpeedFasterKey);
    PrintKeys("SpeedKeySlower", theUserSettings.mySpeedSlowerKey);
    PrintKeys("SpeedKeyReset", theUserSettings.mySpeedResetKey);
    PrintSwitch("ScreenTransitions", true, "1");
    PrintNumber("ClassicCAEmission", 0, "1");
    PrintNumber("CompatibleSaves", 0, "1");
    PrintNumber("CompatibleExports", 0, "1");
    PrintNumber("UseOffsetChemicalMutations", 1, "0");
    PrintNumber("PreventCrossSpeciesAppearanceMutations", 0, "0");
    PrintNumber("PreventGorf", 1, "0");
    PrintNumber("PreventVariantMutations", 1, "0");
    PrintNumber("ItOverrideScripts", 1, "0");
    PrintNumber("ReplaceUpdatedAssets", 1, "0");
    PrintNumber("InitialVolume", 100, "N/A");
    PrintNumber("MusicMoodTracking", 7, "3");
    float offScreenSounds = 1;
    UserConfig().GetFloat("OffScreenSounds", offScreenSounds);
    PrintRow("OffScreenSounds", FormatText("%g", offScreenSounds), "0");
    PrintNumber("ZoomSounds", 2, "N/A");
    PrintNumber("ResumeSounds", 1, "0");
    const std::string resolution = UserConfig().GetString("FullscreenResolution");
    PrintRow("FullscreenResolution", resolution.empty() ? "(native)" : resolution, "N/A");
    int32_t split = 0;
    UserConfig().GetInteger("SplitDirectory", split);
    // Any number but 0 is shown as 1, so a 2 in the configuration does not appear as such.
    PrintRow("SplitDirectory", split != 0 ? "1" : "(auto)", "1");
    DebugPrint("\n  To change: Edit the file: %s\n", UserConfig().GetFileName());
    DebugPrint("  Example:   ClassicCAEmission 1\n\n");

    PrintRow("Variable", "LX Default", "Classic");
    PrintRow("--------", "----------", "-------");
    // Fixed text, unlike the rows above: a value that a script has set for this variable does not
    // show here.
    PrintRow("engine_chattiness_chance", "0.14", "~0.71");
    DebugPrint("\n  To change: setv game \"variable_name\" value\n");
    DebugPrint("  Example:   setv game \"engine_chattiness_chance\" 0.71\n");
    DebugPrint("\n");
}

}  // namespace

bool App::SetUpView() {
    int32_t fullScreen = 1;
    UserConfig().GetInteger("FullScreen", fullScreen);
    MainCamera& camera = GetMainCamera();
    // A screen saver or a preview takes full screen even when the configuration says 0.
    camera.fullscreen = fullScreen != 0 || myIsScreenSaver || myIsPreview;
    PrintSettings();
    // Without a display engine there is nothing for the camera to draw on, so this is the one
    // failure that makes the method return false. The settings have been printed by then.
    if (!StartDisplayEngine(FilePath("trans.s16", ImagesDirectory).GetFullPath(), camera.fullscreen)) return false;

    std::string background = "GreatOutdoors";
    UserConfig().GetString("Default Background", background);
    camera.Create(-1, -1, background);
    camera.UpdateViewRect();
    camera.SetDisabled(false);
    camera.SetFrozen(false);
    // A map image that is already there is kept. Failing to make one is reported, but does not
    // stop the start.
    if (!camera.GetMapImage() && !camera.MakeMapImage())
        ShowCatalogueError("display_engine", 13, "MainCamera::MakeMapImage");
    camera.Render(true, false);
    return true;
}
