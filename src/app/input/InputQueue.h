#pragma once

#include <array>
#include <cmath>
#include <cstdint>
#include <functional>
#include <utility>
#include <vector>

#include "app/input/KeyState.h"
#include "common/Geometry.h"
#include "common/Numbers.h"

// The kinds of input, as agents ask for them with IMSK.
enum InputKind : uint32_t {
    RawKeyDown = 1,
    RawKeyUp = 2,
    RawMouseMove = 4,
    RawMouseDown = 8,
    RawMouseUp = 16,
    RawMouseWheel = 32,
    RawTranslatedChar = 64,
};

enum MouseButton : int32_t { LeftButton = 1, RightButton = 2, MiddleButton = 4 };

struct InputEvent {
    InputKind kind;
    int32_t code = 0;  // of the key or the character, as scripts are told
    int32_t key = 0;   // as IdentifyKey tells it: what the program itself goes by
    Point position{};  // of the mouse, in pixels of the view
    MouseButton button = LeftButton;
    int32_t wheelY = 0;  // 120 for a notch
    int32_t wheelX = 0;
    uint8_t modifiers = 0;  // that were held with a key
};

// What the user has done since the last tick. Everybody sees the same events until the tick is over.
class InputQueue {
  public:
    // Keys have the numbers that scripts know: see app/input/KeyCodes.h.
    void PostKeyDown(int32_t code, int32_t key) {
        Post({.kind = RawKeyDown, .code = code, .key = key, .modifiers = GetHeldModifiers()});
    }
    // For those whose number is theirs alone.
    void PostKeyDown(int32_t code) { PostKeyDown(code, code); }
    void PostKeyUp(int32_t code) { Post({.kind = RawKeyUp, .code = code}); }
    void PostTranslatedChar(int32_t character) {
        Post({.kind = RawTranslatedChar, .code = character});
        lastCharacter = character;
    }
    void PostMouseMove(Point position) {
        Post({.kind = RawMouseMove, .position = position});
        mousePlace = ToPlace(position);
    }
    void PostMouseButton(InputKind kind, Point position, MouseButton button) {
        Post({.kind = kind, .position = position, .button = button});
        mousePlace = ToPlace(position);
    }
    void PostMouseWheel(Point position, int32_t vertical, int32_t horizontal) {
        Post({.kind = RawMouseWheel, .position = position, .wheelY = vertical, .wheelX = horizontal});
    }

    const std::vector<InputEvent>& GetEvents() const { return events; }
    // All kinds among them, one bit each.
    uint32_t GetKinds() const { return kinds; }
    // 0 until there was one.
    int32_t GetLastCharacter() const { return lastCharacter; }
    // After a tick.
    void Clear() {
        historyPlace = (historyPlace + 1) % history.size();
        history[historyPlace] = mousePlace;
        events.clear();
        kinds = 0;
    }

    Point GetMousePosition() const { return ToPixel(mousePlace); }
    // In pixels a tick, over the last three.
    Vector2 GetMouseVelocity() const {
        const Vector2 oldest = ToPlace(ToPixel(history[(historyPlace + 1) % history.size()]));
        const Vector2 newest = ToPlace(GetMousePosition());
        return {(newest.x - oldest.x) / 3, (newest.y - oldest.y) / 3};
    }
    // To a fraction of a pixel of the view.
    Vector2 GetMousePlace() const { return mousePlace; }
    // Moves the mouse itself, when the window has it.
    void SetMousePosition(Point position) {
        if (warpMouse) warpMouse(position);
        mousePlace = ToPlace(position);
    }
    // To a fraction of a pixel of the view, which may cover many of the window's. Beside the events.
    void RefineMousePosition(Vector2 place) { mousePlace = place; }
    // The view has another zoom: the mouse is where it was, but that is another pixel of the view.
    void ScaleMousePositions(float factor) {
        mousePlace = mousePlace * factor;
        for (Vector2& place : history) place = place * factor;
    }
    // Of the view, in which a place lies.
    static Point ToPixel(Vector2 place) {
        // What was scaled back and forth may miss its pixel by a hair.
        constexpr float hair = 0.002f;
        return {TruncateToInteger(place.x + std::copysign(hair, place.x)),
                TruncateToInteger(place.y + std::copysign(hair, place.y))};
    }
    // The program above knows the window.
    void SetMouseWarp(std::function<void(Point)> warp) { warpMouse = std::move(warp); }

  private:
    static Vector2 ToPlace(Point pixel) { return {float(pixel.x), float(pixel.y)}; }
    void Post(const InputEvent& event) {
        events.push_back(event);
        kinds |= event.kind;
    }

    std::vector<InputEvent> events;
    uint32_t kinds = 0;
    int32_t lastCharacter = 0;
    Vector2 mousePlace;
    std::array<Vector2, 3> history{};  // a ring, one entry a tick
    size_t historyPlace = 0;
    std::function<void(Point)> warpMouse;
};

inline InputQueue theInputQueue;
