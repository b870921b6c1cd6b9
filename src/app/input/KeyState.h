#pragma once

#include <cstdint>

// Is the key held now? Codes are those that scripts use (65 is A, 37 the left arrow); 16, 17 and 18 stand for Shift,
// Control and Alt on either side.
bool IsKeyDown(int32_t code);
bool IsShiftDown();
bool IsControlDown();
bool IsAltDown();
