#include <SDL3/SDL.h>

#include <algorithm>
#include <iostream>
#include <iterator>
#include <utility>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "agents/manager/AgentProfiler.h"
#include "agents/ScriptEvents.h"
#include "app/App.h"
#include "app/ScreenSaverWatchdog.h"
#include "common/ErrorReport.h"
#include "common/FlightRecorder.h"
#include "common/GameClock.h"
#include "common/TickRequests.h"
#include "display/cameras/MainCamera.h"
#include "display/cameras/MapImage.h"
#include "display/cameras/RemoteCamera.h"
#include "display/engine/DisplayEngine.h"
#include "display/galleries/SafeImageConvert.h"
#include "network/ModuleInterface.h"
#include "sound/SoundManager.h"
#include "world/map/Map.h"
#include "world/World.h"

// All at once: there may be thousands.
static void ReportUnconvertedImages() {
    const std::vector<std::string> images = TakeUnconvertedImages();
    if (images.empty()) return;
    std::string report =
        "The following image files could not be converted to the current pixel format.\n"
        "They may not display correctly.\n\n";
    for (const std::string& image : images) report += image + "\n";
    ShowErrorMessage(report, "DisplayEngine::SafeImageConvert");
}

// Scripts rely on this order: a world is saved before the program ends or another world is loaded, and what agents tell
// one another arrives in the same tick.
void App::RunTick() {
    if (myFatalLoadFailure) return;
    const auto now = uint32_t(SDL_GetTicks());
    theClock.myLastTickInterval = int32_t(now - theClock.myTickStartTime);
    theClock.myTickStartTime = now;

    ReportUnconvertedImages();
    ServeViewRequests();
    ServeSaveRequest();
    ServeQuitRequest();
    if (!ServeLoadRequest()) return;

    RouteKeyEvents();
    if (++theClock.myTickCount == 10 && myIsScreenSaver) StopScreenSaverWatchdog();
    UpdateModules();
    GetAgentManager().DeliverQueuedBroadcasts();
    UpdateAgents();
    GetAgentManager().FlushRemovals();
    theWorld->DeliverMessages();
    if (theClock.myTickCount % 20 == 19) theWorld->UpdateMusic(false);
    AdvanceWorldClock();
    if (theSoundManager) theSoundManager->Update(theWorld->paused);
    if (theNetwork) theNetwork->UploadHistory(theWorld->GetHistories());
    UpdateMainCamera();

    theClock.myTickDurationPosition = (theClock.myTickDurationPosition + 1) % int32_t(theClock.myTickDurations.size());
    theClock.myTickDurations[size_t(theClock.myTickDurationPosition)] =
        int32_t(uint32_t(SDL_GetTicks()) - theClock.myTickStartTime);
}

// Each request is forgotten before it is served: what raises it again meanwhile is served by the next tick.

void App::ServeViewRequests() {
    MainCamera& camera = GetMainCamera();
    if (std::exchange(theTickRequests.myDisplaySettingsErrorNextTick, false))
        std::cerr << "myDisplaySettingsErrorNextTick" << std::endl;
    if (std::exchange(theTickRequests.myWindowGeometryChanged, false) && !camera.IsDisabled())
        GetDisplayEngine().SaveWindowPlacement();
    if (std::exchange(theTickRequests.myViewResized, false)) {
        camera.UpdateViewRect();
        camera.Render(true, false);
        GetAgentManager().BroadcastEvent(ScriptEvent::WindowResized);
    }
}

void App::ServeSaveRequest() {
    if (!std::exchange(theTickRequests.mySaveRequested, false) || theWorld->Save()) return;
    FlightRecorder::Log(FlightRecorder::Error, "World save failed for '%s'", theWorld->name);
    // Nothing may be lost: the world stays as it is.
    theTickRequests.myQuitRequested = false;
    theTickRequests.myPendingWorldName.clear();
}

void App::ServeQuitRequest() {
    if (!std::exchange(theTickRequests.myQuitRequested, false)) return;
    FlightRecorder::Log(FlightRecorder::Shutdown, "Signalling termination...\n");
    theTickRequests.myTerminationSignalled = true;
}

// False when there is no world to go on with.
bool App::ServeLoadRequest() {
    return theTickRequests.myPendingWorldName.empty() ||
           DoLoadWorld(std::exchange(theTickRequests.myPendingWorldName, {}));
}

void App::UpdateModules() {
    for (ModuleInterface* const module : theModules) module->Update(theClock.myTickCount);
}

// An agent that cannot be updated is paused, or the same would come in every tick; all others go on.
static void UpdateAgent(Agent& agent) {
    try {
        agent.Update();
    } catch (const std::exception& error) {
        agent.running = false;
        ShowExceptionError(error, "App::UpdateAgents");
    }
}

static void UpdateFrozenAgent(Agent& agent) {
    try {
        agent.UpdateFrozen();
    } catch (const std::exception&) {
        // It may be frozen because of that: the user knows.
    }
}

void App::UpdateAgents() {
    GetAgentManager().ForEachAgent([](Agent& agent) {
        if (!agent.running && !agent.halted) return UpdateFrozenAgent(agent);
        const uint64_t start = theAgentProfiler.Start();
        if (!agent.halted) UpdateAgent(agent);
        if (theAgentProfiler.Stop(agent, start)) ++agent.profileCount;
        if (agent.halted && !agent.garbage) GetAgentManager().KillAgent(agent.GetSelfHandle());
    });
    if (!theAgentProfiler.isOn) return;
    ++theAgentProfiler.tickCount;
    theAgentProfiler.paceSum += theClock.GetPace();
}

void App::AdvanceWorldClock() {
    if (!theWorld->paused) {
        // Properties spread from room to room in many small steps, every other tick.
        constexpr int32_t stepsOfProperties = 13;
        if (theWorld->worldTick++ % 2 == 1)
            for (int32_t i = 0; i < stepsOfProperties; ++i) theWorld->GetMap().StepRoomProperties();
        theClock.myWorldTime += uint64_t(theClock.myBaseTickInterval);
    }
    // This number stands for no tick.
    if (theWorld->worldTick == 0xFFFFFFFF) theWorld->RestartClock();
}

void App::UpdateMainCamera() {
    MainCamera& camera = GetMainCamera();
    if (camera.IsDisabled()) return;
    ScrollCameraFromEvents();
    if (MapImage* const map = camera.GetMapImage()) map->Update();
    camera.RefreshFloatingAgents();
    // Who has just scrolled the view away wants to look there.
    if (!camera.HasScrolled()) camera.FollowTrackedAgent();
    camera.ClearScrolled();
    camera.CheckTracking();
    for (Camera* const remote : camera.GetRemoteCameras()) remote->Tick();
}

void App::StepTickInterval(bool faster) {
    constexpr int32_t steps[] = {5, 10, 20, 25, 40, 50, 75, 100, 200};
    const auto next = faster ? std::lower_bound(std::begin(steps), std::end(steps), theClock.myWorldTickInterval)
                             : std::upper_bound(std::begin(steps), std::end(steps), theClock.myWorldTickInterval);
    if (next == (faster ? std::begin(steps) : std::end(steps))) return;
    theClock.myWorldTickInterval = faster ? *std::prev(next) : *next;
    GetDisplayEngine().UpdateWindowTitle();
}
