#include "app/input/KeyCodes.h"

#include <SDL3/SDL_keycode.h>

namespace {

// Keys that follow one another in both numberings.
struct KeyRow {
    uint32_t first;
    int32_t firstCode;
    uint32_t count = 1;
};

// The other keys have the same number in both. Some numbers belong to a character too, which has a key of its own on
// some keyboards: 33 is Page Up and "!". See IdentifyKey.
constexpr KeyRow rows[] = {
    {SDLK_A, 65, 26},         {SDLK_KP_0, 96},        {SDLK_KP_1, 97, 9},    {SDLK_KP_MULTIPLY, 106},
    {SDLK_KP_PLUS, 107},      {SDLK_KP_MINUS, 109},   {SDLK_KP_PERIOD, 110}, {SDLK_KP_DIVIDE, 111},
    {SDLK_F1, 112, 12},       {SDLK_F13, 124, 3},     {SDLK_CLEAR, 12},      {SDLK_PAUSE, 19},
    {SDLK_PAGEUP, 33},        {SDLK_PAGEDOWN, 34},    {SDLK_END, 35},        {SDLK_HOME, 36},
    {SDLK_LEFT, 37},          {SDLK_UP, 38},          {SDLK_RIGHT, 39},      {SDLK_DOWN, 40},
    {SDLK_PRINTSCREEN, 42},   {SDLK_INSERT, 45},      {SDLK_DELETE, 46},     {SDLK_HELP, 47},
    {SDLK_NUMLOCKCLEAR, 144}, {SDLK_SCROLLLOCK, 145}, {SDLK_LSHIFT, 160},    {SDLK_RSHIFT, 161},
    {SDLK_LCTRL, 162},        {SDLK_RCTRL, 163},      {SDLK_LALT, 164},      {SDLK_RALT, 165},
    {SDLK_EQUALS, 187},       {SDLK_MINUS, 189},
};

}  // namespace

int32_t TranslateKeycode(uint32_t keycode) {
    for (const KeyRow& row : rows)
        if (keycode - row.first < row.count) return row.firstCode + int32_t(keycode - row.first);
    switch (keycode) {
        // These stand in for another key.
        case SDLK_KP_ENTER:
            return EnterKey;
        case SDLK_KP_EQUALS:
            return '=';
        case SDLK_MENU:
            return AltKey;
        case SDLK_CAPSLOCK:
        case SDLK_POWER:
        case SDLK_SYSREQ:
        case SDLK_LGUI:
        case SDLK_RGUI:
        case SDLK_MODE:
            return 0;
        default:
            return int32_t(keycode);
    }
}

uint32_t FindKeycode(int32_t code) {
    for (const KeyRow& row : rows)
        if (uint32_t(code) - uint32_t(row.firstCode) < row.count)
            return row.first + uint32_t(code) - uint32_t(row.firstCode);
    return uint32_t(code);
}

int32_t IdentifyKey(uint32_t keycode) {
    const int32_t code = TranslateKeycode(keycode);
    const bool isCharacter = (keycode & SDLK_SCANCODE_MASK) == 0;
    return isCharacter && FindKeycode(code) != keycode ? 0 : code;
}
