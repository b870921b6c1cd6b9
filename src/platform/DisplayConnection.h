#pragma once

#include <functional>

struct SDL_Window;

namespace platform {

// From the first window on, the program outlives the end of its display: the libraries below SDL would end it at once,
// in the middle of whatever it does.
void OutliveDisplay(SDL_Window* window);

// True once the display has gone away, and for good: whatever is drawn is lost, and nobody sees a dialog.
bool IsDisplayLost();

// Around all that draws, waits for events or changes windows. When the display goes away meanwhile, the work ends there
// and then, without destructors: SDL and the drivers would crash if they went on. Does nothing once the display is
// lost.
void WhileDisplayLasts(const std::function<void()>& work);

}  // namespace platform
