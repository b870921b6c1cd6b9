#include <SDL3/SDL_mouse.h>

#include <algorithm>

#include "agents/parts/KeyboardFocus.h"
#include "app/App.h"
#include "app/input/InputQueue.h"
#include "app/input/KeyCodes.h"
#include "common/AuthorSettings.h"
#include "common/UserSettings.h"
#include "display/cameras/MainCamera.h"
#include "world/map/Map.h"
#include "world/World.h"

namespace {

enum ScrollFlag : int32_t { ByMiddleButton = 4, ByWheel = 8 };

// --- Keys for authors ---

// The next metaroom that there is, up or down, round and round.
void ShowNextMetaRoom(int32_t step) {
    const Map& map = theWorld->GetMap();
    const int32_t count = map.GetHighestMetaRoomId() + 1;
    const int32_t current = map.GetCurrentMetaRoomId();
    int32_t id = current;
    for (int32_t i = 0; i < count; ++i) {
        id += step;
        if (id < 0) id = count - 1;
        if (id >= count) id = 0;
        if (id == current || theWorld->SetMetaRoom(id, 0, -1, -1)) return;
    }
}

void HandleShiftedDebugKey(int32_t key) {
    switch (key) {
        case PageUpKey:
            ShowNextMetaRoom(-1);
            break;
        case PageDownKey:
            ShowNextMetaRoom(1);
            break;
        case EndKey:
            theAuthorSettings.mySkeletonUpdateDoubleSpeed = !theAuthorSettings.mySkeletonUpdateDoubleSpeed;
            break;
        case InsertKey:
            GetMainCamera().ShowDebugMap(!GetMainCamera().ShowsDebugMap());
            break;
        case DeleteKey:
            theAuthorSettings.myShowAttentionHighlight = !theAuthorSettings.myShowAttentionHighlight;
            break;
    }
}

// Each key but the last stands for one thing that creatures may do to an agent.
void HandleKeypad(int32_t key) {
    constexpr int32_t last = Keypad0 + 6;
    if (key >= Keypad0 && key <= last)
        theAuthorSettings.myPermissionHighlight = key == last ? 0 : 1u << (key - Keypad0);
}

// --- Letters ---

// With a letter, the user may mean to scroll the view.
bool IsTyped(const TranslatedCharTarget& target, int32_t character) {
    if (character >= 'a' && character <= 'z') character += 'A' - 'a';
    const bool isLetter = character >= 'A' && character <= 'Z';
    return !isLetter ||
           std::ranges::find(theUserSettings.myScrollKeys, character) == theUserSettings.myScrollKeys.end() ||
           !target.LetterScrollKeysScroll();
}

}  // namespace

// What the user types goes to the text that has the focus. The keys for authors work all the same.
void App::RouteKeyEvents() {
    // What is pasted comes in behind the other events.
    for (size_t i = 0; i < theInputQueue.GetEvents().size(); ++i) {
        const InputEvent event = theInputQueue.GetEvents()[i];
        // Each key may take the focus away.
        TranslatedCharTarget* const target = TranslatedCharTarget::GetFocus();
        if (event.kind == RawTranslatedChar && target && IsTyped(*target, event.code))
            target->OnTranslatedChar(event.code);
        if (event.kind != RawKeyDown) continue;
        const ModifiersOfEvent held(event.modifiers);
        if (target) target->OnKeyDown(event.key);
        if (IsDebugShiftHeld())
            HandleShiftedDebugKey(event.key);
        else if (DebugKeysEnabled())
            HandleKeypad(event.key);
    }
}

// While a script keeps the view to itself, the user can only let go of what he has dragged before.
void App::ScrollCameraFromEvents() {
    MainCamera& camera = GetMainCamera();
    const int32_t flags = camera.IsInputEnabled() ? theUserSettings.myScrollFlags : 0;
    int32_t distance = 0;
    for (const InputEvent& event : theInputQueue.GetEvents()) {
        const bool isMiddle = event.button == MiddleButton;
        if (event.kind == RawMouseDown && isMiddle && (flags & ByMiddleButton) != 0) {
            camera.StartDragging(theInputQueue.GetMousePosition());
            SDL_CaptureMouse(true);  // the drag may lead out of the window
        } else if (event.kind == RawMouseUp && isMiddle) {
            camera.StopDragging();
            SDL_CaptureMouse(false);
        } else if (event.kind == RawMouseWheel && (flags & ByWheel) != 0) {
            distance -= event.wheelY;
        }
    }
    if (distance != 0) camera.ScrollByUser({0, distance});
}
