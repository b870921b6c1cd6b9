// How the user moves the main view: at the edges of the screen, with keys, and by dragging the world.

#include <SDL3/SDL.h>

#include <algorithm>
#include <cmath>
#include <span>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "agents/parts/KeyboardFocus.h"
#include "app/input/InputQueue.h"
#include "app/input/KeyState.h"
#include "common/Numbers.h"
#include "common/UserSettings.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/DisplayEngine.h"
#include "display/entity/EntityImage.h"
#include "world/GameVariables.h"
#include "world/World.h"

namespace {

// Bits of myScrollFlags: 3 allows both ways and 0 neither.
enum ScrollFlag : int32_t { AtEdges = 1, ByKeys = 2 };

// Letters may be meant for a text field. They count only while nothing has the focus or what has
// it lets them through; other keys count regardless of the focus.
bool IsScrollKeyDown(uint8_t key) {
    const bool isLetter = key >= 'A' && key <= 'Z';
    const TranslatedCharTarget* const focus = TranslatedCharTarget::GetFocus();
    return IsKeyDown(key) && (!isLetter || !focus || focus->LetterScrollKeysScroll());
}

// -1, 0 or 1.
int32_t FindEdge(int32_t place, int32_t first, int32_t last) {
    // The first edge is asked first, so where the two borders of a very small view overlap, the
    // answer is -1.
    return place <= first ? -1 : place >= last ? 1 : 0;
}

// The borders are pixels of the screen: zoomed out, the mouse reaches only some of those of the world.
Point FindEdgeDirection(const Rect& view, Point pointer, float zoom) {
    // A border of 5 becomes 3 pixels of the world at zoom 2, and 10 at zoom 0.5. Rounding up keeps
    // a border above 0 from vanishing when zoomed in.
    const auto getBorder = [zoom](const char* name) {
        return TruncateToInteger(std::ceil(float(theZureVariables.GetInteger(name)) / zoom));
    };
    return {FindEdge(pointer.x, WrappingAdd(view.left, getBorder("engine_nudge_border_l")),
                     WrappingSubtract(view.right, getBorder("engine_nudge_border_r"))),
            FindEdge(pointer.y, WrappingAdd(view.top, getBorder("engine_nudge_border_t")),
                     WrappingSubtract(view.bottom, getBorder("engine_nudge_border_b")))};
}

// Gives the speed and goes one step on in the table: up while there is a direction, and then down again.
int32_t ChooseSpeed(int32_t& step, bool isDriven, bool hasTicked) {
    // The step counts from 1, and 0 is standing still. There is one table for speeding up and one
    // for slowing down, and the same step is used in both.
    const std::span<const uint8_t> speeds =
        isDriven ? theUserSettings.myScrollUpSpeeds : theUserSettings.myScrollDownSpeeds;
    // The first step is taken at once, so that a key acts without waiting for a tick. After that
    // it is one step a tick, and the clamp below holds it at the end of the table.
    if (isDriven) step = step == 0 ? 1 : step + (hasTicked ? 1 : 0);
    // The tables may differ in length, and the step may come from an archive. The clamp keeps the
    // index inside, and with an empty table gives a speed of 0.
    step = std::clamp(step, 0, int32_t(speeds.size()));
    if (step == 0) return 0;
    const int32_t speed = speeds[size_t(step) - 1];
    // Goes down after the speed has been taken, so the lowest speed is still used before the view
    // stands still.
    if (!isDriven && hasTicked) --step;
    return speed;
}

// On a second screen it stays where it left this one, at the edge.
bool IsMouseOver(SDL_Window* window) {
    return !window || (SDL_GetWindowFlags(window) & SDL_WINDOW_MOUSE_FOCUS) != 0;
}

}  // namespace

void MainCamera::StartDragging(Point mouse) {
    dragging = true;
    dragAnchor = mouse;
}

// The view goes against the mouse, so that the world stays under it: from 100 to 110, it scrolls
// by -10.
void MainCamera::ApplyDrag() {
    const Point mouse = theInputQueue.GetMousePosition();
    if (mouse == dragAnchor) return;
    const Point distance = {dragAnchor.x - mouse.x, dragAnchor.y - mouse.y};
    // Moved on even while input is disabled, or the view would jump by the whole way once it is
    // enabled again.
    dragAnchor = mouse;
    if (inputEnabled) ScrollBy(distance);
}

bool MainCamera::UpdateScrolling(float milliseconds) {
    const Agent* const pointer = GetAgentManager().GetPointer().Get();
    const EntityImage* const image = pointer ? pointer->GetMainImage() : nullptr;
    if (!inputEnabled || !image || !theWorld) return false;

    DisplayEngine& engine = GetDisplayEngine();
    Point direction;
    // In a plain window the mouse can go out over the edge, so there the edges scroll only by
    // setting or while the window holds the mouse.
    const bool areEdgesWalls =
        engine.IsFullscreen() || theUserSettings.myWindowedEdgeScrolling || SDL_GetWindowMouseGrab(engine.GetWindow());
    if (areEdgesWalls && IsMouseOver(engine.GetWindow()) && (theUserSettings.myScrollFlags & AtEdges) != 0) {
        const Vector2 place = {float(image->position.x), float(image->position.y)};
        direction = FindEdgeDirection(viewRect, {RoundToInteger(WrapX(place)), image->position.y}, engine.GetZoom());
    }
    if ((theUserSettings.myScrollFlags & ByKeys) != 0 && !IsControlDown() && !IsAltDown()) {
        const auto& [left, right, up, down] = theUserSettings.myScrollKeys;
        // Keys go before the edges. With both keys of an axis down, left and up win.
        if (IsScrollKeyDown(left) || IsScrollKeyDown(right)) direction.x = IsScrollKeyDown(left) ? -1 : 1;
        if (IsScrollKeyDown(up) || IsScrollKeyDown(down)) direction.y = IsScrollKeyDown(up) ? -1 : 1;
    }
    return Scroll(direction, IsShiftDown(), milliseconds);
}

// Returns true while there is a speed, even if the frame moved less than a whole pixel, and also
// while the view is running out after the key was let go.
bool MainCamera::Scroll(Point direction, bool isFast, float milliseconds) {
    const float tick = GetTickInterval();
    scrolling.stepTime += milliseconds;
    const bool hasTicked = scrolling.stepTime >= tick;
    if (hasTicked) scrolling.stepTime -= tick;
    // One call goes at most one step on in the table. With a tick of 50 and a frame of 120, 70
    // would be left over, and it is dropped.
    if (scrolling.stepTime >= tick) scrolling.stepTime = 0;

    // The last direction is kept when there is none now, because slowing down still needs it.
    if (direction.x != 0) scrolling.direction.x = direction.x;
    if (direction.y != 0) scrolling.direction.y = direction.y;
    scrolling.speed = {ChooseSpeed(scrolling.stepIndex.x, direction.x != 0, hasTicked),
                       ChooseSpeed(scrolling.stepIndex.y, direction.y != 0, hasTicked)};
    if (isFast) scrolling.speed = {scrolling.speed.x * 2, scrolling.speed.y * 2};
    const Vector2 velocity = {float(scrolling.speed.x * scrolling.direction.x),
                              float(scrolling.speed.y * scrolling.direction.y)};
    if (velocity == Vector2{}) {
        scrolling.stepTime = 0;
        scrolling.fractions = {};
        return false;
    }
    // The speed is in pixels a tick. At 6, with a tick of 50 and a frame of 20, the way is 2.4:
    // the view moves by 2, and 0.4 waits for the next frame.
    const Vector2 distance = scrolling.fractions + velocity * (milliseconds / tick);
    const Point whole = {int32_t(distance.x), int32_t(distance.y)};
    scrolling.fractions = distance - Vector2{float(whole.x), float(whole.y)};
    if (whole != Point{}) ScrollBy(whole);
    return true;
}
