#include "app/ScreenSaverWatchdog.h"

#include <SDL3/SDL.h>

#include <utility>

#include "common/Geometry.h"
#include "platform/Process.h"

namespace {

Point restingPlace;
bool isWatching = false;
bool isFullScreenNew = false;

Point GetMousePosition() {
    float x, y;
    SDL_GetGlobalMouseState(&x, &y);
    return {int32_t(x), int32_t(y)};
}

bool SDLCALL Watch(void*, SDL_Event* event) {
    // The change to full screen moves the mouse with the window, and some window managers are late with it.
    if (event->type == SDL_EVENT_WINDOW_ENTER_FULLSCREEN) isFullScreenNew = true;
    if (event->type != SDL_EVENT_MOUSE_MOTION) return true;
    const Point position = GetMousePosition();
    // The program itself may put the mouse into the middle of a small screen.
    if (std::exchange(isFullScreenNew, false) || position == Point{400, 300})
        restingPlace = position;
    else if (position != restingPlace)
        platform::EndProcessNow(-1);
    return true;
}

}  // namespace

void StartScreenSaverWatchdog() {
    restingPlace = GetMousePosition();
    isWatching = SDL_AddEventWatch(Watch, nullptr);
}

void StopScreenSaverWatchdog() {
    SDL_RemoveEventWatch(Watch, nullptr);
    isWatching = false;
}

void FeedScreenSaverWatchdog() {
    if (isWatching) SDL_PumpEvents();
}
