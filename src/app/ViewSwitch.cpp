/*
 * Switches between window and full screen and keeps the main camera's flag equal to the engine's
 * state. Agents are told of the new size by an event, or through a request left for later.
 */
#include "agents/manager/AgentManager.h"
#include "agents/ScriptEvents.h"
#include "app/App.h"
#include "common/TickRequests.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/DisplayEngine.h"

void App::ToggleFullScreenView() {
    const bool succeeded = GetDisplayEngine().ToggleFullscreen();
    // Asked of the engine rather than assumed, so the flag is also right when the switch failed.
    GetMainCamera().fullscreen = GetDisplayEngine().IsFullscreen();
    if (succeeded)
        GetAgentManager().BroadcastEvent(ScriptEvent::WindowResized);
    else
        theTickRequests.myDisplaySettingsErrorNextTick = true;
}

void App::TakeUpFullScreenView() {
    if (!GetDisplayEngine().TakeUpFullscreen()) return;
    GetMainCamera().fullscreen = GetDisplayEngine().IsFullscreen();
    theTickRequests.myViewResized = true;
}

void App::CycleFullScreenView() {
    GetDisplayEngine().CycleFullscreenMode();
    GetMainCamera().fullscreen = GetDisplayEngine().IsFullscreen();
    // The view rectangle has to fit the new mode before the camera draws with it.
    GetMainCamera().UpdateViewRect();
    GetMainCamera().Render(true, false);
    GetAgentManager().BroadcastEvent(ScriptEvent::WindowResized);
}
