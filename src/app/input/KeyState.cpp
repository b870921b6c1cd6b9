#include "app/input/KeyState.h"

#include <SDL3/SDL.h>

#include "app/input/KeyCodes.h"

namespace {

bool IsHeld(SDL_Scancode key) {
    int count = 0;
    const bool* const keys = SDL_GetKeyboardState(&count);
    return key != SDL_SCANCODE_UNKNOWN && uint32_t(key) < uint32_t(count) && keys[key];
}

}  // namespace

bool IsShiftDown() {
    return IsHeld(SDL_SCANCODE_LSHIFT) || IsHeld(SDL_SCANCODE_RSHIFT);
}

bool IsControlDown() {
    return IsHeld(SDL_SCANCODE_LCTRL) || IsHeld(SDL_SCANCODE_RCTRL);
}

bool IsAltDown() {
    return IsHeld(SDL_SCANCODE_LALT) || IsHeld(SDL_SCANCODE_RALT);
}

bool IsKeyDown(int32_t code) {
    switch (code) {
        case ShiftKey:
            return IsShiftDown();
        case ControlKey:
            return IsControlDown();
        case AltKey:
            return IsAltDown();
        default:
            return IsHeld(SDL_GetScancodeFromKey(FindKeycode(code), nullptr));
    }
}
