/*
 * Turns SDL's events into entries of the input queue, and acts itself on the keys, wheel turns and
 * pinches that change speed, zoom or the full screen. HandleEvent works out the modifiers of an
 * event first and then passes it to a helper for its kind. Mouse places go from window to view on
 * the way, and ViewToWindow leads back. Some work is put off: requests are left as flags in
 * theTickRequests, and a new window size waits in pendingResize until TakeSettledWindowSize finds
 * that no newer one has come. The watch for live resizing stands apart from this path and looks
 * after sound and music.
 */
#include "app/input/EventHandler.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <string_view>
#include <utility>

#include "app/App.h"
#include "app/input/InputQueue.h"
#include "app/input/KeyCodes.h"
#include "app/input/KeyState.h"
#include "common/GameClock.h"
#include "common/Numbers.h"
#include "common/TickRequests.h"
#include "common/UserSettings.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/DisplayEngine.h"
#include "script/machine/ZELKMachine.h"
#include "sound/SoundManager.h"
#include "sound/SoundRecovery.h"
#include "world/World.h"

namespace {

// One step in is 1.25 and one step out is 1 / 1.25 = 0.8, so that a step each way cancels out.
constexpr float zoomStep = 1.25f;
constexpr uint64_t settlingTime = 200'000'000;  // in nanoseconds, as SDL's events tell theirs

struct PendingResize {
    Size size;
    uint64_t time;
};
// Holds the newest size alone: each further resize event overwrites both size and time, and so
// starts the wait again.
std::optional<PendingResize> pendingResize;

// Keeps the fraction: at zoom 2, the logical place 301 becomes 150.5 in the view.
Vector2 WindowToExactView(float x, float y) {
    // A script may have put the mouse where the window has no pixel of its own. There it is until it moves.
    const Vector2 known = theInputQueue.GetMousePlace();
    // Comparing floats exactly works here because ViewToWindow rounds down to whole numbers. An
    // event with a fraction in its place does not match, and is converted below.
    if (ViewToWindow(known) == Vector2{x, y}) return known;
    const DisplayEngine& display = GetDisplayEngine();
    const Vector2 point = display.WindowToLogical({x, y});
    return {point.x / display.GetZoom(), point.y / display.GetZoom()};
}

Point WindowToView(float x, float y) {
    return InputQueue::ToPixel(WindowToExactView(x, y));
}

// --- Keys ---

SDL_Keymod FindModifier(SDL_Keycode key) {
    constexpr std::pair<SDL_Keycode, SDL_Keymod> modifiers[] = {
        {SDLK_LSHIFT, SDL_KMOD_LSHIFT}, {SDLK_RSHIFT, SDL_KMOD_RSHIFT}, {SDLK_LCTRL, SDL_KMOD_LCTRL},
        {SDLK_RCTRL, SDL_KMOD_RCTRL},   {SDLK_LALT, SDL_KMOD_LALT},     {SDLK_RALT, SDL_KMOD_RALT},
        {SDLK_MODE, SDL_KMOD_MODE}};
    const auto found = std::ranges::find(modifiers, key, &std::pair<SDL_Keycode, SDL_Keymod>::first);
    return found == std::end(modifiers) ? SDL_KMOD_NONE : found->second;
}

// What is done without a key, as with the wheel, is done with the modifiers of the last key event before it.
uint8_t TakeModifiers(const SDL_Event& event) {
    // Outlives the call, so that a wheel or mouse event finds what the last key event left here.
    static uint8_t modifiers = 0;
    if (event.type != SDL_EVENT_KEY_DOWN && event.type != SDL_EVENT_KEY_UP) return modifiers;
    // What the event says of its own key may be from before, when that changed while another program had the keyboard.
    const SDL_Keymod own = FindModifier(event.key.key);
    // When the left Shift is let go, its bit is taken out even if the event still has it. The bit
    // of a right Shift that is still held stays, and Shift goes on counting.
    const SDL_Keymod held = event.key.down ? event.key.mod | own : event.key.mod & ~own;
    modifiers = uint8_t(((held & SDL_KMOD_SHIFT) != 0 ? ShiftModifier : 0) |
                        ((held & SDL_KMOD_CTRL) != 0 ? ControlModifier : 0) |
                        ((held & (SDL_KMOD_ALT | SDL_KMOD_MODE)) != 0 ? AltModifier : 0));
    return modifiers;
}

// The keys of the digits have signs of their own on some keyboards, such as the minus on a French one: they are both.
std::array<int32_t, 2> FindPlainKeys(const SDL_KeyboardEvent& event) {
    // With true, SDL gives the key as its key events name it, where digits may replace the signs
    // of a French keyboard. With false it gives what the layout itself has there.
    const auto find = [&](bool withDigits) {
        return IdentifyKey(SDL_GetKeyFromScancode(event.scancode, SDL_KMOD_NONE, withDigits));
    };
    return {find(true), find(false)};
}

void ScaleInterface(float factor) {
    GetDisplayEngine().ChangeInterfaceScale(GetDisplayEngine().GetInterfaceScale() * factor);
}

// The keys for speed and zoom. They count without Shift and the like: plus is the same key as "=".
bool HandleControlKey(const SDL_KeyboardEvent& event) {
    App& app = GetApp();
    const std::array<int32_t, 2> keys = FindPlainKeys(event);
    // Zero stands for no key: without the test, an unidentified key would match an empty place in
    // a binding.
    const auto isFor = [&](const KeyBinding& binding) {
        return std::ranges::any_of(
            keys, [&](int32_t key) { return key != 0 && std::ranges::find(binding, key) != binding.end(); });
    };
    if (isFor(theUserSettings.mySpeedFasterKey) || isFor(theUserSettings.mySpeedSlowerKey)) {
        // A held key changes the speed once, but still counts as handled. Zoom keys have no such
        // test and go on zooming while held.
        if (!event.repeat) app.StepTickInterval(isFor(theUserSettings.mySpeedFasterKey));
    } else if (isFor(theUserSettings.mySpeedResetKey)) {
        theClock.myWorldTickInterval = 50;
        GetDisplayEngine().UpdateWindowTitle();
    } else if (isFor(theUserSettings.myZoomInKey)) {
        // Shift decides what grows: the interface with it, the world's picture without it.
        IsShiftDown() ? ScaleInterface(zoomStep) : GetMainCamera().ZoomBy(zoomStep);
    } else if (isFor(theUserSettings.myZoomOutKey)) {
        IsShiftDown() ? ScaleInterface(1 / zoomStep) : GetMainCamera().ZoomBy(1 / zoomStep);
    } else if (isFor(theUserSettings.myZoomResetKey)) {
        if (IsShiftDown())
            GetDisplayEngine().ChangeInterfaceScale(1);
        else
            GetMainCamera().SetWorldZoom(1);
    } else {
        // HandleKeyDown then goes on with the key. After true it stops, and the key press does not
        // reach the queue.
        return false;
    }
    return true;
}

// The order of the tests matters: Control with Shift has to be asked for before Shift alone, or it
// would merely start the world.
void HandlePauseKey() {
    App& app = GetApp();
    if (IsAltDown() || (IsControlDown() && IsShiftDown()))
        theTickRequests.myTerminationSignalled = true;
    else if (app.IsDebugShiftHeld())
        theClock.myWorldRunning = !theClock.myWorldRunning;
    else if (IsShiftDown())
        // Players stop the world as well, in the window that reports an error: they must find out again in any game.
        theClock.myWorldRunning = true;
}

void ToggleMouseGrab() {
    SDL_Window* const window = GetDisplayEngine().GetWindow();
    if (window) SDL_SetWindowMouseGrab(window, !SDL_GetWindowMouseGrab(window));
}

// A world may keep the full screen to itself.
bool AllowsFullScreenKey() {
    constexpr char name[] = "engine_full_screen_toggle";
    // Without a world, or without the variable in it, the key is allowed. Only a value of 0
    // forbids it.
    return !theWorld || !theWorld->gameVariables.Find(name) || theWorld->gameVariables.GetInteger(name) != 0;
}

// False when it is none. Held down, it stays one and does nothing more, even if Alt is let go first.
bool HandleViewKey(int32_t key, bool isRepeat) {
    // Remembers the answer for the last key that was newly pressed. If Alt is released while Enter
    // is still held, the repeats would otherwise look like a plain Enter and reach scripts as
    // characters.
    static bool isForView = false;
    if (isRepeat) return isForView;
    const bool cycles = key == HomeKey && IsShiftDown();
    const bool toggles = key == EnterKey && IsAltDown() && AllowsFullScreenKey();
    isForView = cycles || toggles;
    if (cycles) GetApp().CycleFullScreenView();
    if (toggles) GetApp().ToggleFullScreenView();
    if (isForView) theTickRequests.myViewResized = true;
    return isForView;
}

// Keys for speed and zoom end here. Nearly all others are posted to the queue too, even when they
// have already done something, such as Pause or Space.
void HandleKeyDown(const SDL_KeyboardEvent& event) {
    const bool isControlDown = IsControlDown();
    if (isControlDown && HandleControlKey(event)) return;

    const int32_t key = IdentifyKey(event.key);
    // This pair commonly switches between windows, so scripts get neither the key nor its
    // character.
    if (key == TabKey && IsAltDown()) return;
    if (key == PauseKey) HandlePauseKey();
    if (key == SpaceKey && !theClock.myWorldRunning) theClock.mySingleStepRequested = true;
    if (key == 'G' && isControlDown && !IsShiftDown()) ToggleMouseGrab();
    const bool isForView = HandleViewKey(key, event.repeat);

    theInputQueue.PostKeyDown(TranslateKeycode(event.key), key);
    // SDL sends no text for these four, so their characters are posted here. Those of other keys
    // come through HandleText.
    const bool isCharacter = key == BackspaceKey || key == TabKey || key == EnterKey || key == EscapeKey;
    if (isCharacter && !isControlDown && !isForView) theInputQueue.PostTranslatedChar(key);
}

// Scripts know characters of one byte: what lies beyond them is left out.
void HandleText(std::string_view text) {
    const auto isContinuation = [](char byte) { return (uint8_t(byte) & 0xC0) == 0x80; };
    while (!text.empty()) {
        // The search starts behind the first byte, so at least one byte is taken each time and the
        // loop ends, even if the text begins with a continuation byte.
        const size_t end = size_t(std::find_if_not(text.begin() + 1, text.end(), isContinuation) - text.begin());
        const auto first = uint8_t(text[0]);
        int32_t character = 0;
        // An "é" is the bytes 195 and 169: 195 & 31 is 3, shifted to 192, and 169 & 63 is 41,
        // which makes 233. A euro sign begins with 226 and has three bytes, so character stays 0
        // and is dropped below.
        if (first < 128)
            character = first;
        else if (first < 224 && end == 2)
            character = (first & 31) << 6 | (text[1] & 63);
        if (character >= 32 && character <= 255 && character != 127) theInputQueue.PostTranslatedChar(character);
        text.remove_prefix(end);
    }
}

// --- Mouse ---

void HandleMotion(const SDL_MouseMotionEvent& event) {
    const Vector2 place = WindowToExactView(event.x, event.y);
    // The queue's entry has a whole pixel. The exact place is handed over after it, so that the
    // fraction is not lost.
    theInputQueue.PostMouseMove(InputQueue::ToPixel(place));
    theInputQueue.RefineMousePosition(place);
}

void HandleButton(const SDL_MouseButtonEvent& event) {
    constexpr std::pair<int, MouseButton> buttons[] = {
        {SDL_BUTTON_LEFT, LeftButton}, {SDL_BUTTON_RIGHT, RightButton}, {SDL_BUTTON_MIDDLE, MiddleButton}};
    for (const auto& [number, button] : buttons) {
        // A button that is not in the table posts nothing.
        if (event.button != number) continue;
        const Vector2 place = WindowToExactView(event.x, event.y);
        theInputQueue.PostMouseButton(event.down ? RawMouseDown : RawMouseUp, InputQueue::ToPixel(place), button);
        theInputQueue.RefineMousePosition(place);
    }
}

void HandleWheel(const SDL_MouseWheelEvent& event) {
    // With a flipped direction SDL reports the opposite signs, and this turns them back.
    const float direction = event.direction == SDL_MOUSEWHEEL_FLIPPED ? -1 : 1;
    const float x = event.x * direction;
    const float y = event.y * direction;
    // Without this, an empty event with Control and Shift would shrink the interface, as 0 is not
    // above 0.
    if (x == 0 && y == 0) return;
    const Point pointer = WindowToView(event.mouse_x, event.mouse_y);
    // Some systems report a wheel that is turned with Shift held as a horizontal one.
    const float amount = y != 0 ? y : x;
    // A full notch becomes 120, and half a notch on a fine wheel 60.
    if (!IsControlDown())
        theInputQueue.PostMouseWheel(pointer, TruncateToInteger(y * 120), TruncateToInteger(x * 120));
    else if (IsShiftDown())
        ScaleInterface(amount > 0 ? zoomStep : 1 / zoomStep);
    else
        GetMainCamera().ZoomBy(std::pow(zoomStep, amount), pointer);
}

#if SDL_VERSION_ATLEAST(3, 4, 0)
void HandlePinch(float scale) {
    // Written as a negation so that it turns away NaN as well as zero and negative factors.
    if (!(scale > 0) || scale == 1) return;
    float x, y;
    // The pinch is taken to be where the mouse is, since only its scale is passed in.
    SDL_GetMouseState(&x, &y);
    GetMainCamera().ZoomBy(scale, WindowToView(x, y));
}
#endif

// --- The window ---

// Closing the window is pressing Escape: the scripts of the game decide what becomes of it, if they can. Ticks may be
// days apart when a script says so.
void HandleClosing() {
    constexpr double longestWait = 10'000;
    const bool canScriptsHear =
        theClock.myWorldRunning && !ZELKMachine::tackPaused && theClock.GetTickPeriod() <= longestWait;
    // The window is then closed by a request, as Escape might find no script to answer it, or only
    // much later.
    if (!canScriptsHear) {
        theTickRequests.myWindowClosed = true;
        return;
    }
    // Posts what a real key press would, in the same order, so that scripts which listen for any
    // one of the three notice it.
    theInputQueue.PostKeyDown(EscapeKey);
    theInputQueue.PostTranslatedChar(EscapeKey);
    theInputQueue.PostKeyUp(EscapeKey);
}

// While the user drags the border, some systems hold up the main loop, but SDL still calls its
// watches. Sound and music are kept going from here.
bool SDLCALL WatchLiveResize(void*, SDL_Event* event) {
    static uint64_t lastTime = 0;
    const uint64_t now = SDL_GetTicks();
    const bool isHeldUp = event->type == SDL_EVENT_WINDOW_EXPOSED && event->window.data1 == 1;
    // Exposures can come in quick succession: at an interval of 50, those less than 50
    // milliseconds after the last update do nothing.
    if (!isHeldUp || now - lastTime < uint64_t(theClock.myBaseTickInterval)) return true;
    lastTime = now;
    if (theSoundManager && theWorld) theSoundManager->Update(theWorld->paused || !theClock.myWorldRunning);
    UpdateMidiMusic();
    return true;
}

}  // namespace

void HandleEvent(const SDL_Event& event) {
    // Needs its name: a nameless object would be gone before the switch begins.
    const ModifiersOfEvent held(TakeModifiers(event));
    switch (event.type) {
        case SDL_EVENT_KEY_DOWN:
            HandleKeyDown(event.key);
            break;
        case SDL_EVENT_KEY_UP:
            theInputQueue.PostKeyUp(TranslateKeycode(event.key.key));
            break;
        case SDL_EVENT_TEXT_INPUT:
            // With Control held a key is a command, and HandleKeyDown leaves out its characters
            // likewise.
            if (!IsControlDown()) HandleText(event.text.text);
            break;
        case SDL_EVENT_MOUSE_MOTION:
            HandleMotion(event.motion);
            break;
        case SDL_EVENT_MOUSE_BUTTON_DOWN:
        case SDL_EVENT_MOUSE_BUTTON_UP:
            HandleButton(event.button);
            break;
        case SDL_EVENT_MOUSE_WHEEL:
            HandleWheel(event.wheel);
            break;
#if SDL_VERSION_ATLEAST(3, 4, 0)
        case SDL_EVENT_PINCH_UPDATE:
            HandlePinch(event.pinch.scale);
            break;
#endif
        case SDL_EVENT_QUIT:
            HandleClosing();
            break;
        case SDL_EVENT_WINDOW_MOVED:
            theTickRequests.myWindowGeometryChanged = true;
            // The window has moved under a mouse that may be at rest, so its place in the view is
            // another one without any motion event.
            LocateMouse();
            break;
        case SDL_EVENT_WINDOW_ENTER_FULLSCREEN:
        case SDL_EVENT_WINDOW_LEAVE_FULLSCREEN:
            GetApp().TakeUpFullScreenView();
            LocateMouse();
            break;
        case SDL_EVENT_WINDOW_RESIZED:
            // Dragging brings many sizes in a row, so this one is merely noted.
            pendingResize = {{event.window.data1, event.window.data2}, event.window.timestamp};
            break;
        case SDL_EVENT_WINDOW_DISPLAY_CHANGED:
        case SDL_EVENT_WINDOW_DISPLAY_SCALE_CHANGED:
            GetDisplayEngine().HandleDisplayChanged();
            break;
        case SDL_EVENT_AUDIO_DEVICE_REMOVED:
            // Losing a microphone does not matter to the output.
            if (!event.adevice.recording) NoteLostSoundOutput();
            break;
        case SDL_EVENT_RENDER_TARGETS_RESET:
            // The flag tells the two resets apart: here the contents of render targets are lost,
            // while after a device reset the textures must be made anew.
            GetDisplayEngine().HandleRenderReset(false);
            break;
        case SDL_EVENT_RENDER_DEVICE_RESET:
            GetDisplayEngine().HandleRenderReset(true);
            break;
        case SDL_EVENT_RENDER_DEVICE_LOST:
            GetDisplayEngine().MarkDeviceLost();
            break;
        default:
            if (event.type >= SDL_EVENT_DISPLAY_FIRST && event.type <= SDL_EVENT_DISPLAY_LAST)
                GetDisplayEngine().HandleDisplayChanged();
    }
}

// Rounding down gives the window's pixel that holds the place. WindowToExactView relies on this to
// recognise a place that it already knows.
Vector2 ViewToWindow(Vector2 place) {
    const DisplayEngine& display = GetDisplayEngine();
    const Vector2 point = display.LogicalToWindow(place * display.GetZoom());
    return {std::floor(point.x), std::floor(point.y)};
}

void LocateMouse() {
    SDL_Window* const window = GetDisplayEngine().GetWindow();
    // When the mouse is over another window or none, the last known place is kept.
    if (!window || SDL_GetMouseFocus() != window) return;
    Vector2 mouse;
    Point corner;
    // The place within the window that SDL remembers comes from the last motion event, and may be
    // outdated after a move. The global one is current: 500 on the desktop with the corner at 120
    // gives 380.
    SDL_GetGlobalMouseState(&mouse.x, &mouse.y);
    SDL_GetWindowPosition(window, &corner.x, &corner.y);
    theInputQueue.RefineMousePosition(WindowToExactView(mouse.x - float(corner.x), mouse.y - float(corner.y)));
}

std::optional<Size> TakeSettledWindowSize(uint64_t now) {
    // The time must come from the clock of SDL's event timestamps and not lie before the event,
    // because the difference is unsigned. After resizes at 1.00 and 1.15 seconds, the second size
    // is ready from 1.35 on.
    if (!pendingResize || now - pendingResize->time < settlingTime) return std::nullopt;
    // Empties the store as it reads it, so each size is handed out once.
    return std::exchange(pendingResize, std::nullopt)->size;
}

void StartLiveResizeWatch() {
    SDL_AddEventWatch(WatchLiveResize, nullptr);
}

void StopLiveResizeWatch() {
    // SDL finds the watch by function and pointer together, so both must be the same as when it
    // was added.
    SDL_RemoveEventWatch(WatchLiveResize, nullptr);
}
