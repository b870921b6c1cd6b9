#pragma once

#include <cstdint>
#include <optional>

// Is the key held? Codes are those that scripts use (65 is A, 37 the left arrow); 16, 17 and 18 stand for Shift,
// Control and Alt on either side.
bool IsKeyDown(int32_t code);
bool IsShiftDown();
bool IsControlDown();
bool IsAltDown();

enum Modifier : uint8_t { ShiftModifier = 1, ControlModifier = 2, AltModifier = 4 };
uint8_t GetHeldModifiers();

// An event may have waited for a while, and a quick user has let go of everything by then: for as long as this lives,
// those modifiers are held that were held when the event came.
class ModifiersOfEvent {
  public:
    explicit ModifiersOfEvent(uint8_t modifiers);
    ~ModifiersOfEvent();
    ModifiersOfEvent(const ModifiersOfEvent&) = delete;
    ModifiersOfEvent& operator=(const ModifiersOfEvent&) = delete;

  private:
    std::optional<uint8_t> before;
};
