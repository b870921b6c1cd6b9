/*
 * Tells which keys are held. Modifiers come from the innermost living ModifiersOfEvent if there is
 * one, otherwise from the keyboard state that SDL keeps; other keys are looked up in that state
 * regardless. A script's code reaches it by way of a keycode and then a scancode.
 */
#include "app/input/KeyState.h"

#include <SDL3/SDL.h>

#include <utility>

#include "app/input/KeyCodes.h"

namespace {

bool IsHeld(SDL_Scancode key) {
    int count = 0;
    const bool* const keys = SDL_GetKeyboardState(&count);
    return key != SDL_SCANCODE_UNKNOWN && uint32_t(key) < uint32_t(count) && keys[key];
}

std::optional<uint8_t> modifiersOfEvent;

}  // namespace

// The value that held before is kept and put back at the end, so these may be nested if the last
// made goes first.
ModifiersOfEvent::ModifiersOfEvent(uint8_t modifiers) : before(std::exchange(modifiersOfEvent, modifiers)) {}

ModifiersOfEvent::~ModifiersOfEvent() {
    modifiersOfEvent = before;
}

uint8_t GetHeldModifiers() {
    // A stored 0 counts as well: it means that none was held.
    if (modifiersOfEvent) return *modifiersOfEvent;
    const auto take = [](SDL_Scancode left, SDL_Scancode right, Modifier modifier) {
        return IsHeld(left) || IsHeld(right) ? modifier : 0;
    };
    // Left Shift with right Alt gives 1 | 4 = 5.
    return uint8_t(take(SDL_SCANCODE_LSHIFT, SDL_SCANCODE_RSHIFT, ShiftModifier) |
                   take(SDL_SCANCODE_LCTRL, SDL_SCANCODE_RCTRL, ControlModifier) |
                   take(SDL_SCANCODE_LALT, SDL_SCANCODE_RALT, AltModifier));
}

bool IsShiftDown() {
    return (GetHeldModifiers() & ShiftModifier) != 0;
}

bool IsControlDown() {
    return (GetHeldModifiers() & ControlModifier) != 0;
}

bool IsAltDown() {
    return (GetHeldModifiers() & AltModifier) != 0;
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
