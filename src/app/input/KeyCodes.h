#pragma once

#include <cstdint>

// The numbers by which scripts, settings and input events know keys. Letters and digits have the code of their
// character, letters that of the capital one.
enum KeyCode : int32_t {
    BackspaceKey = 8,
    TabKey = 9,
    EnterKey = 13,
    ShiftKey = 16,  // this and the next two stand for either side, and only for IsKeyDown
    ControlKey = 17,
    AltKey = 18,
    PauseKey = 19,
    EscapeKey = 27,
    SpaceKey = 32,
    PageUpKey = 33,
    PageDownKey = 34,
    EndKey = 35,
    HomeKey = 36,
    LeftKey = 37,
    UpKey = 38,
    RightKey = 39,
    DownKey = 40,
    InsertKey = 45,
    DeleteKey = 46,
    Keypad0 = 96,  // and so on to 9
};

// From and to the key codes of SDL, which are characters as far as the keys have one. 0 when scripts do not know the
// key.
int32_t TranslateKeycode(uint32_t keycode);
uint32_t FindKeycode(int32_t code);
// Which key it is, for all that the program itself does by keys: the same number, but 0 where that belongs to another
// key. For scripts, the key of the full stop has the number of Delete.
int32_t IdentifyKey(uint32_t keycode);
