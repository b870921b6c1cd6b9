/*
 * Runs the main view of the world. In each frame Update lets Move pan, drag or scroll, and then
 * renders if the view, the zoom or the device has changed or a redraw was asked for. The zoom is
 * held by the display engine; position and viewRect are held here, and the conversions between
 * screen, interface and world are worked out from viewRect. So the view has to be moved through
 * MoveTo, which keeps the two together. The camera also keeps lists of floating agents and remote
 * cameras, which it does not own.
 */
#include "display/cameras/MainCamera.h"

#include <algorithm>
#include <cmath>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "agents/ScriptEvents.h"
#include "app/input/InputQueue.h"
#include "common/Numbers.h"
#include "display/cameras/CameraSprite.h"
#include "display/cameras/MapImage.h"
#include "display/cameras/RemoteCamera.h"
#include "display/engine/DisplayEngine.h"
#include "persistence/PersistentObjectFactory.h"
#include "world/map/Map.h"
#include "world/World.h"

namespace {

const RegisterPersistent<MainCamera> registration("MainCamera");

}  // namespace

// Never destroyed: agents and images that go at the very end of the program still leave it.
MainCamera& GetMainCamera() {
    static MainCamera& camera = *std::make_unique<MainCamera>().release();
    return camera;
}

MainCamera::MainCamera() = default;
MainCamera::~MainCamera() = default;

// --- Frames ---

bool MainCamera::Update(float milliseconds, bool mayMove, bool force) {
    // The result tells whether this frame was to be drawn. It is true as well when the engine was
    // not ready.
    if (disabled) return false;
    DisplayEngine& engine = GetDisplayEngine();
    if (mayMove) {
        const Rect before = viewRect;
        const float zoomBefore = engine.GetZoom();
        // The view stands still while a new background is awaited.
        if (!backgroundPending) Move(milliseconds);
        if (viewRect != before || engine.GetZoom() != zoomBefore) force = true;
    }
    // Another generation of the device than at the last drawing asks for a full redraw.
    if (engine.GetDeviceGeneration() != deviceGeneration) needsRedraw = true;
    if (!force && !needsRedraw && !engine.IsScreenEffectActive()) return false;
    if (engine.IsReadyToDraw()) {
        Render(needsRedraw, drawWithoutPresenting);
        needsRedraw = false;
    } else {
        // Remembers the frame that could not be drawn. This is needed because the generation is
        // noted below even then, and would not ask for the redraw again.
        needsRedraw = true;
    }
    deviceGeneration = engine.GetDeviceGeneration();
    return true;
}

// A pan goes before a drag, and a drag before scrolling. FollowView is called before
// UpdateScrolling, which reads the position of the pointer's image.
void MainCamera::Move(float milliseconds) {
    if (!StepPan(milliseconds)) {
        if (dragging) {
            ApplyDrag();
            scrolled = true;
        } else if (Agent* const pointer = GetAgentManager().GetPointer().Get()) {
            pointer->FollowView();
            if (UpdateScrolling(milliseconds)) scrolled = true;
        }
    }
    Point distance;
    // Comes after the other moves, pans included, so that Hard tracking has the last word in the
    // frame.
    if (inputEnabled && tracking.style == Hard && trackedAgent.IsValid() && !IsTargetInRect(distance))
        ScrollBy({-distance.x, -distance.y});
}

void MainCamera::ChangeMetaRoomWithTransition(const std::string& newBackground, const Rect& metaRoom, Point newPosition,
                                              int32_t transition, bool centre) {
    if (!ShowMetaRoom(newBackground, metaRoom, newPosition, centre)) {
        GetDisplayEngine().EndTransition();
        return;
    }
    CheckWindowSize();
    PlayTransition(transition);
}

// --- The window ---

Size MainCamera::GetWindowSize() const {
    const DisplayEngine& engine = GetDisplayEngine();
    // Pixels of the world times the zoom are pixels of the screen, and divided by the interface
    // scale they are those of the interface. A view 400 wide at zoom 2 and scale 1 gives 800. The
    // result does not go below the interface's minimum, or below its actual size where that is
    // smaller.
    const float scale = engine.GetZoom() / engine.GetInterfaceScale();
    const auto scaled = [scale](int32_t length) { return TruncateToInteger(float(length) * scale + 0.5f); };
    return {std::max(scaled(viewRect.right - viewRect.left),
                     std::min(engine.GetInterfaceMinimumWidth(), engine.GetInterfaceWidth())),
            std::max(scaled(viewRect.bottom - viewRect.top),
                     std::min(engine.GetInterfaceMinimumHeight(), engine.GetInterfaceHeight()))};
}

void MainCamera::CheckWindowSize() {
    const Size size = GetWindowSize();
    // The first size is noted without an event, as nothing has been resized yet.
    if (lastWindowSize.width < 1 || lastWindowSize.height < 1) lastWindowSize = size;
    if (size == lastWindowSize) return;
    // Noted before the broadcast, so that a script that leads back here does not send the event
    // again.
    lastWindowSize = size;
    GetAgentManager().BroadcastEvent(ScriptEvent::WindowResized);
}

void MainCamera::SetWorldZoom(float zoom, Point anchor) {
    if (disabled) return;
    // A negative coordinate stands for the middle of the view, on either axis by itself.
    if (anchor.x < 0) anchor.x = (viewRect.right - viewRect.left) / 2;
    if (anchor.y < 0) anchor.y = (viewRect.bottom - viewRect.top) / 2;
    DisplayEngine& engine = GetDisplayEngine();
    const float before = engine.GetZoom();
    // SetZoom gives back the zoom that now holds, and the rest goes by that instead of the one
    // asked for. If it is unchanged, nothing moves.
    const float after = engine.SetZoom(zoom);
    if (after == before) return;

    const float ratio = before / after;
    theInputQueue.ScaleMousePositions(ratio);
    // The point of the world under the anchor stays there. From zoom 1 to 2 the ratio is 0.5; with
    // the corner at 100 and the anchor at 400, the new corner is 100 + 400 - 200 = 300, and the
    // point 500 is 200 from it, where the anchor now lies.
    const auto keepInPlace = [ratio](int32_t corner, int32_t place) {
        return TruncateToInteger(double(corner) + place - TruncateToInteger(ratio * float(place) + 0.5f));
    };
    const Point wanted = {keepInPlace(viewRect.left, anchor.x), keepInPlace(viewRect.top, anchor.y)};
    // Taken before MoveTo, which may stop short of the wanted place at the edge of the metaroom.
    const Point start = position;
    MoveTo(wanted);
    needsRedraw = true;
    // Round a wrapping metaroom, the view has gone as far as it was to go.
    const int32_t end = FindWrapBand().Wraps() ? wanted.x : position.x;
    const Vector2 way = {float(end) - float(start.x), float(position.y) - float(start.y)};
    // The corner has moved, so the offsets are corrected by its way: if it went from 100 to 300,
    // an offset of 250 becomes 50. Agents that float with another agent as their target are left
    // alone.
    for (const AgentHandle& floating : floatingAgents) {
        Agent* const agent = floating.Get();
        if (agent && !agent->floatTarget.IsValid() && agent->floatsWithCamera)
            agent->floatOffset = agent->floatOffset - way;
    }
    CheckWindowSize();
}

// Zero, negative factors and NaN fail the first test and change nothing.
void MainCamera::ZoomBy(float factor, Point anchor) {
    if (factor > 0 && factor != 1) SetWorldZoom(factor * GetDisplayEngine().GetZoom(), anchor);
}

// The length of an interface pixel in pixels of the view: 0.5 at zoom 2 and scale 1. A zoom of 0
// gives 1 instead of a division by zero.
float MainCamera::GetInterfacePixel() {
    const float zoom = GetDisplayEngine().GetZoom(), interfaceScale = GetDisplayEngine().GetInterfaceScale();
    return zoom == interfaceScale || zoom == 0 ? 1 : interfaceScale / zoom;
}

// Scales the distance from the corner of the view. With the corner at 100, zoom 2 and scale 1, 300
// becomes 200, and ViewToInterface turns 200 into 300 again.
Vector2 MainCamera::InterfaceToView(Vector2 point) const {
    const float factor = GetInterfacePixel();
    const Vector2 corner = {float(viewRect.left), float(viewRect.top)};
    return factor == 1 ? point : corner + (point - corner) * factor;
}

Vector2 MainCamera::ViewToInterface(Vector2 point) const {
    const float zoom = GetDisplayEngine().GetZoom(), interfaceScale = GetDisplayEngine().GetInterfaceScale();
    const Vector2 corner = {float(viewRect.left), float(viewRect.top)};
    return zoom == interfaceScale ? point : corner + (point - corner) * (zoom / interfaceScale);
}

// Layers from FirstWorldScaleLayer on are measured in pixels of the world. The others are measured
// in those of the interface, and their size is converted back, so that the result is in world
// coordinates for both.
FloatRect MainCamera::GetFrontArea(int32_t layer) const {
    const bool hasWorldScale = layer >= DrawableObjectHandler::FirstWorldScaleLayer;
    const Size size = hasWorldScale ? sprite->GetArea() : GetWindowSize();
    const float pixel = hasWorldScale ? 1 : GetInterfacePixel();
    const Vector2 corner = {float(viewRect.left), float(viewRect.top)};
    return {corner.x, corner.y, corner.x + float(size.width) * pixel, corner.y + float(size.height) * pixel};
}

// Folded, so that a point seen beyond the seam of a wrapping metaroom gets its place inside it.
// WorldToScreen goes the other way and uses WrapX to find the copy that belongs to the view.
Point MainCamera::ScreenToWorld(Point point) const {
    return {FindWrapBand().Fold(WrappingAdd(point.x, viewRect.left)), WrappingAdd(point.y, viewRect.top)};
}

Vector2 MainCamera::ScreenToWorldF(Vector2 point) const {
    return {FoldX(point.x + float(viewRect.left)), point.y + float(viewRect.top)};
}

Point MainCamera::WorldToScreen(Vector2 point) const {
    return {RoundToInteger(double(WrapX(point)) - viewRect.left), RoundToInteger(double(point.y) - viewRect.top)};
}

// --- What belongs to the view ---

void MainCamera::AddFloatingAgent(const AgentHandle& agent) {
    if (agent.IsValid()) floatingAgents.push_back(agent);
}

// Takes out the first entry that matches, and does nothing if there is none.
void MainCamera::RemoveFloatingAgent(const AgentHandle& agent) {
    const auto place = std::find(floatingAgents.begin(), floatingAgents.end(), agent);
    if (place != floatingAgents.end()) floatingAgents.erase(place);
}

void MainCamera::RefreshFloatingAgents() {
    // An index stays usable if the list grows during a call, where an iterator might not.
    for (size_t i = 0; i < floatingAgents.size(); ++i)
        if (Agent* const agent = floatingAgents[i].Get()) agent->RefreshDrawingLayer();
}

std::unique_ptr<Line> MainCamera::CreateLine(Point from, Point to, const LineStyle& style, int32_t linePlane,
                                             LineWay way) {
    // Gives null when no part of the line is in view or it has no length. In a wrapping metaroom
    // the line is left whole and its copies are tested against the view; elsewhere ClipLine cuts
    // both ends to the view.
    const MetaRoom* const metaRoom = FindMetaRoom(GetMetaRoomId());
    const auto contains = [&](Point point) {
        const FloatRect& bounds = metaRoom->bounds;
        return float(point.x) >= bounds.left && float(point.x) <= bounds.left + metaRoom->width &&
               float(point.y) >= bounds.top && float(point.y) <= bounds.top + metaRoom->height;
    };
    if (metaRoom && metaRoom->wraps && contains(from) && contains(to)) {
        // The end may then lie beyond the seam: in a metaroom 1000 wide, a line from 900 to 100
        // goes to 1100 instead of back across the room.
        if (way == LineWay::Shorter)
            to.x = from.x + RoundToInteger(theWorld->GetMap().WrappedDeltaX(metaRoom->id, float(from.x), float(to.x)));
        const auto copies = FindWrapCopies(std::min(from.x, to.x), std::max(from.x, to.x), viewRect.left,
                                           viewRect.right, RoundToInteger(metaRoom->width));
        const bool isInView = copies && copies->first <= copies->last && std::min(from.y, to.y) <= viewRect.bottom &&
                              std::max(from.y, to.y) >= viewRect.top;
        if (!isInView) return nullptr;
    } else if (!ClipLine(viewRect, from, to)) {
        return nullptr;
    }
    if (from == to) return nullptr;
    auto line = std::make_unique<Line>(from, to, style, linePlane);
    // The caller owns the line; what is added here is a plain pointer to it.
    AddDrawable(line.get());
    return line;
}

void MainCamera::AddRemoteCamera(RemoteCamera& camera) {
    // A camera stands in the list once, however often it is added, so one removal is enough.
    if (std::ranges::find(remoteCameras, &camera) == remoteCameras.end()) remoteCameras.push_back(&camera);
}

void MainCamera::RemoveRemoteCamera(RemoteCamera& camera) {
    std::erase(remoteCameras, &camera);
}

bool MainCamera::MakeMapImage() {
    mapImage = std::make_unique<MapImage>();
    return true;
}

void MainCamera::ShowDebugMap(bool on) {
    showsDebugMap = on;
    if (mapImage) mapImage->enabled = on;
    // Drawn in full at once, so that the map does not stay on the screen until the next change.
    if (!on) Render(true, drawWithoutPresenting);
}
