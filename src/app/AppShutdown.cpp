#include "app/App.h"
#include "common/ConfigFile.h"
#include "common/FlightRecorder.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/DisplayEngine.h"
#include "display/entity/EntityImage.h"
#include "display/galleries/SharedGallery.h"
#include "network/ModuleInterface.h"
#include "platform/DisplayConnection.h"
#include "platform/Threads.h"
#include "script/machine/ZELKMachine.h"
#include "sound/music/MusicManager.h"
#include "sound/SoundManager.h"
#include "world/GameVariables.h"
#include "world/World.h"

// What is released late must bear that the display engine and the sound are gone.
void App::ShutDown() {
    FlightRecorder::Log(FlightRecorder::Shutdown, "App Shutting down...");
    const bool hasView = GetDisplayEngine().GetWindow() != nullptr;
    GetMainCamera().SetDisabled(true);
    if (hasView && !myIsScreenSaver && !myIsPreview)
        UserConfig().Set("FullScreen", GetMainCamera().fullscreen ? "1" : "0");
    // What draws may wait for ever for a display that is gone: it is left to the end of the process.
    const bool canRelease = !platform::IsDisplayLost();
    if (canRelease) GetDisplayEngine().Shutdown();
    UserConfig().Save();
    if (theWorld) theWorld->SendGuestsBack();
    if (canRelease) {
        theMusicManager.reset();
        theMusicSoundManager.reset();
        theSoundManager.reset();
        myProgressIndicator.reset();
        // Agents that hold one another go one inside the other.
        platform::RunOnLargeStack([this] {
            theWorld.reset();
            // These outlive worlds, but the agents that they may hold must not outlive the program.
            theZureVariables = GameVariables("ZURE");
            ZELKMachine::tackAgent.Clear();
        });
        DestroyAllGalleries();
    }
    DeleteCreatureGalleryFiles();
    for (ModuleInterface* const module : theModules) module->Shutdown();
    FlightRecorder::Log(FlightRecorder::Shutdown, "TheApp has shutdown...\n");
}
