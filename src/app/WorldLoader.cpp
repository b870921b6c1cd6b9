#include <utility>

#include "app/App.h"
#include "common/ErrorReport.h"
#include "common/FileNames.h"
#include "common/FlightRecorder.h"
#include "common/TickRequests.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "platform/Threads.h"
#include "sound/MidiPlayer.h"
#include "sound/music/MusicManager.h"
#include "sound/SoundManager.h"
#include "world/World.h"
#include "world/WorldHooks.h"

namespace {

constexpr const char* source = "App::DoLoadWorld";

void StopAllSound() {
    if (theMusicManager) theMusicManager->Reset();
    if (theMusicSoundManager) theMusicSoundManager->StopAll();
    if (!theSoundManager) return;
    theSoundManager->StopAll();
    theMidiPlayer.StopMidi();
    theMidiPlayer.ForgetTrack();
}

// In place of the present world, which is gone in any case. What goes wrong is added to the problems.
bool TryToLoad(const std::string& name, bool useBackup, bool treatVersion59As60, std::string& problems) {
    theWorld.reset();
    theWorld = std::make_unique<World>();
    try {
        // Those of the last world would go into this one with its hand, or keep it from being made.
        GetWorldHooks().refreshTexts();
        theWorld->ResetToNewWorld();
        return theWorld->Load(name, useBackup, treatVersion59As60);
    } catch (const std::exception& error) {
        FlightRecorder::Log(FlightRecorder::Error, "%s", error.what());
        // Mostly all attempts fail for the same reason.
        if (problems.find(error.what()) == std::string::npos) problems += std::string("\n\n") + error.what();
        return false;
    }
}

bool LoadWithSecondChances(const std::string& name, std::string& problems) {
    const auto log = [&](const char* text) { FlightRecorder::Log(FlightRecorder::Error, text, name); };
    if (TryToLoad(name, false, false, problems)) return true;
    if (theWorld->archiveVersion == Since::Seams) {
        log("World '%s' is marked version 59 and failed to read, trying it as version 60...");
        if (TryToLoad(name, false, true, problems)) return true;
    }
    log("World load failed for '%s', trying backup...");
    if (TryToLoad(name, true, false, problems)) return true;
    if (theWorld->archiveVersion == Since::Seams) {
        log("Backup world '%s' is marked version 59 and failed to read, trying it as version 60...");
        if (TryToLoad(name, true, true, problems)) return true;
    }
    log("FATAL: Backup world load also failed for '%s'");
    return false;
}

}  // namespace

bool App::DoLoadWorld(const std::string& name) {
    // Scripts choose it, and it becomes part of paths.
    if (!IsPlainName(name)) {
        ShowErrorMessage("\"" + name + "\" cannot be the name of a world.", source);
        return theWorld != nullptr;
    }
    StopAllSound();
    if (theWorld) theWorld->SendGuestsBack();
    // The old world may go as deep as the new one.
    bool isLoaded = false;
    std::string problems;
    platform::RunOnLargeStack([&] { isLoaded = LoadWithSecondChances(name, problems); });
    if (isLoaded) return true;
    myFatalLoadFailure = true;
    ShowErrorMessage("Failed to load world '" + name + "' - both main and backup loads failed." + problems, source);
    theTickRequests.myTerminationSignalled = true;
    return false;
}
