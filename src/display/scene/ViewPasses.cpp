/*
 * Draws one view in two passes over an index of objects that all handlers share. DrawWorld gathers
 * candidates near the view, sorts them and draws each one at every copy that FindCopies allows; in
 * a wrapping metaroom the search itself is repeated one period apart. DrawFloating draws what lies
 * in front, changing the engine's scale between interface and world as an object's layer asks.
 * Both passes set the screen position right before Draw, as the same object may be drawn at
 * several places.
 */
#include "display/scene/ViewPasses.h"

#include <algorithm>
#include <cmath>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "common/Numbers.h"
#include "display/engine/DisplayEngine.h"
#include "display/scene/DrawableObject.h"
#include "world/map/Map.h"
#include "world/World.h"

namespace {

// The bound, moved by so much.
bool Touches(const Rect& bound, int64_t moveX, int64_t moveY, const Rect& area) {
    // Edges that meet count as touching. The moves are 64 bits wide, so that sums near the ends of
    // the world do not overflow 32 bits.
    return bound.left + moveX <= area.right && bound.right + moveX >= area.left && bound.top + moveY <= area.bottom &&
           bound.bottom + moveY >= area.top;
}

bool LiesInMetaRoom(const Rect& bound) {
    int32_t id = -1;
    return theWorld && theWorld->GetMap().FindMetaRoomAtPoint((float(bound.left) + float(bound.right)) / 2,
                                                              (float(bound.top) + float(bound.bottom)) / 2, id);
}

}  // namespace

void DrawableObjectHandler::Add(DrawableObject& object) {
    if (!frozen) DrawIndex::Get().Add(object);
}

bool DrawableObjectHandler::Remove(DrawableObject& object) {
    return !frozen && DrawIndex::Get().Remove(object);
}

void DrawableObjectHandler::DrawWorld() {
    DrawIndex::Get().Update();
    candidates.clear();
    if (wrap.Wraps()) {
        FindWrapped();
    } else {
        DrawIndex::Get().Find(view, candidates);
    }
    // The searches append to one list and may find an object again. It must stand there once,
    // since FindCopies already names all its copies.
    SortCandidates();
    for (const DrawIndex::Entry& candidate : candidates) {
        DrawableObject& object = *candidate.object;
        const WrapCopies copies = FindCopies(object, object.GetBound());
        for (int64_t copy = copies.first; copy <= copies.last; ++copy) DrawInWorld(object, copy * wrap.period);
    }
}

// An object at the seam reaches beyond the band: hence one copy more on both sides.
void DrawableObjectHandler::FindWrapped() {
    const auto copies = FindWrapCopies(wrap.left, wrap.GetRight(), view.left, view.right, wrap.period);
    if (!copies) return;
    for (int64_t copy = copies->first - 1; copy <= copies->last + 1; ++copy) {
        // The view is moved back instead of the objects forward. With a band from 0 to 1000 and a
        // view from 1900 to 2300, copies 1 and 2 show; the search covers 0 to 3, with left edges
        // at 1900, 900, -100 and -1100.
        const int64_t left = view.left - copy * wrap.period;
        const int64_t right = view.right - copy * wrap.period;
        if (left != int32_t(left) || right != int32_t(right)) continue;  // beyond the end of the world
        DrawIndex::Get().Find({int32_t(left), view.top, int32_t(right), view.bottom}, candidates);
    }
}

void DrawableObjectHandler::SortCandidates() {
    std::sort(candidates.begin(), candidates.end());
    candidates.erase(std::unique(candidates.begin(), candidates.end()), candidates.end());
}

WrapCopies DrawableObjectHandler::FindCopies(const DrawableObject& object, const Rect& area) const {
    // The loop in DrawWorld runs from first to last: {0, -1} draws nothing, {0, 0} the object at
    // its own place.
    constexpr WrapCopies none = {0, -1}, onlyItself = {0, 0};
    const Rect& place = object.bound;
    const auto isWithin = [&place](const WrapBand& band) {
        const int64_t middle = (int64_t(place.left) + place.right) / 2;
        return middle >= band.left && middle < band.GetRight();
    };
    // What hangs on an agent at a seam lies beyond it, where another metaroom may be: it belongs to that of the agent.
    const WrapBand home = object.agent && theWorld && theWorld->GetMap().GetWrappingMetaRoomCount() > 0
                              ? FindWrapBand(object.agent->GetMetaRoom())
                              : WrapBand();
    const bool isAtHome = home.Wraps() && home == wrap;
    // An object whose agent lives in another wrapping metaroom, and whose middle lies outside that
    // band, only hangs over its own seam and is left out here.
    if (home.Wraps() && !isAtHome && !isWithin(home)) return none;
    if (!wrap.Wraps()) return onlyItself;

    // The bounds of sprites are a pixel wider than their images: whatever stands at the wall of the metaroom next door
    // does not reach in here.
    const bool isInBand = place.left < wrap.GetRight() && (place.left >= wrap.left || place.right - 1 > wrap.left);
    if (!isAtHome && !isInBand) {
        if (LiesInMetaRoom(place)) return none;
        // Limbs and parts of an agent that stands at the seam lie beyond it, and go round with the rest.
        constexpr int64_t reach = 256;
        // With a band from 1000 to 2000, an object that starts at 2100 still goes round, as 2100 -
        // 256 is below 2000; one that starts at 2300 is shown at its own place only.
        if (place.right + reach < wrap.left || place.left - reach > wrap.GetRight()) return onlyItself;
    }
    return FindWrapCopies(area.left, area.right, view.left, view.right, wrap.period).value_or(none);
}

bool DrawableObjectHandler::BelongsToWorld(const DrawableObject& object) const {
    if (isRemote) return !object.IsLine() && !object.IsCameraPicture();
    return object.IsInWorld();
}

void DrawableObjectHandler::DrawInWorld(DrawableObject& object, int64_t shift) {
    if (!BelongsToWorld(object)) return;
    DisplayEngine& engine = GetDisplayEngine();
    engine.CountVisibleObject();
    if (hidesCameraShy && object.cameraShy) return;
    // FindCopies looks at the width only, and not even at that for an object shown just at its own
    // place, so each copy is tested against the whole view here. The visible count above includes
    // those that fail.
    if (!Touches(object.GetBound(), shift, 0, view)) return;
    engine.CountDrawnObject();
    object.SetScreenPosition(
        {int32_t(object.bound.left + shift - view.left), int32_t(int64_t(object.bound.top) - view.top)});
    object.Draw();
}

void DrawableObjectHandler::DrawFloating(Size worldArea, Size interfaceArea) {
    if (frozen) return;
    DrawIndex::Get().Update();
    candidates = DrawIndex::Get().GetFloating();

    DisplayEngine& engine = GetDisplayEngine();
    const float zoom = engine.GetZoom();
    const float interfaceScale = engine.GetInterfaceScale();
    const float gain = engine.IsCRTEnabled() ? std::max(engine.GetCRTGain(), 0.0f) : 0;
    const Rect surface = {0, 0, engine.GetSurfaceWidth(), engine.GetSurfaceHeight()};
    const Rect interface = {0, 0, engine.GetInterfaceWidth(), engine.GetInterfaceHeight()};
    const Point pointerOffset = GetPointerOffset();
    // Holds the scale the engine was last given, so that SetInterfaceView is called again only
    // when an object needs another.
    float scale = interfaceScale;
    engine.SetInterfaceView(scale, interfaceArea.width, interfaceArea.height);

    for (const DrawIndex::Entry& candidate : candidates) {
        DrawableObject& object = *candidate.object;
        if (object.IsInWorld()) continue;
        const bool hasWorldScale = object.floating >= FirstWorldScaleLayer;
        const Point corner = GetPlaceInFront(object);
        const Point offset = object.floating == PointerLayer ? pointerOffset : Point{};
        const Point place = {WrappingAdd(corner.x, offset.x), WrappingAdd(corner.y, offset.y)};
        // Touches wants a move, not a place: a bound at 500 that goes to 20 moves by -480, and a
        // sprite's outline and shadow in GetBound move along.
        if (!Touches(object.GetBound(), int64_t(place.x) - object.bound.left, int64_t(place.y) - object.bound.top,
                     hasWorldScale ? surface : interface)) {
            continue;
        }

        if (const float wanted = hasWorldScale ? zoom : interfaceScale; wanted != scale) {
            scale = wanted;
            const Size area = hasWorldScale ? worldArea : interfaceArea;
            engine.SetInterfaceView(scale, area.width, area.height);
        }
        object.SetScreenPosition(place);
        engine.EnableWorldOrigin(hasWorldScale);
        if (hasWorldScale) engine.SetBrightenAmount(gain);
        object.Draw();
        // Reset after each object, so that an interface object that follows is neither brightened
        // nor drawn with the world's origin.
        engine.SetBrightenAmount(0);
        engine.EnableWorldOrigin(false);
    }
}

Point DrawableObjectHandler::GetPlaceInFront(const DrawableObject& object) const {
    const int64_t shift = object.agent ? object.agent->GetSeamShift() : 0;
    return {int32_t(object.bound.left + shift - view.left), int32_t(int64_t(object.bound.top) - view.top)};
}

// The pointer's place is that of the world under the mouse, which is not where the interface's scale would put it.
Point DrawableObjectHandler::GetPointerOffset() const {
    const DisplayEngine& engine = GetDisplayEngine();
    const Agent* const pointer = GetAgentManager().GetPointer().Get();
    if (!pointer || engine.GetZoom() == engine.GetInterfaceScale()) return {};
    const float factor = engine.GetZoom() / engine.GetInterfaceScale();
    const double x = double(pointer->GetPosition().x) + pointer->GetSeamShift() - view.left;
    const double y = double(pointer->GetPosition().y) - view.top;
    // At zoom 2 and interface scale 1, a pointer 100 into the view gets an offset of 100: drawn at
    // 200 on the interface, it meets the world's place 100 at zoom 2.
    return {RoundToInteger(x * factor - x), RoundToInteger(y * factor - y)};
}
