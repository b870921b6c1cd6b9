#pragma once

#include <cstdint>
#include <optional>

#include "common/Geometry.h"

union SDL_Event;

// What happens to the window becomes input events, which the next tick sees; some keys are the program's own. Main
// thread.
void HandleEvent(const SDL_Event& event);

// The pixel of the window in which a place of the view lies. The system keeps the mouse on whole ones.
Vector2 ViewToWindow(Vector2 place);

// Where the mouse is in the view, after the window has moved or changed its size under it: no event tells that.
void LocateMouse();

// The new size of the window, once it has had it for a moment; while somebody drags its edge there is none. "now" as
// SDL_GetTicksNS tells it.
std::optional<Size> TakeSettledWindowSize(uint64_t now);

// Some systems hold the program up for as long as the user moves or resizes the window. Sound and music go on between
// these two calls all the same.
void StartLiveResizeWatch();
void StopLiveResizeWatch();
