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

// The layers in front of the world.
enum Layer : int32_t {
    InterfaceLayer = 1,  // at the interface's scale
    PointerLayer = 2,    // the same, at the pointer
    FirstWorldScaleLayer = 3,
};

// A negative plane puts things of the interface back into the world, behind what lies there.
bool IsBehindWorld(const DrawableObject& object) {
    return object.floating == InterfaceLayer && object.plane < 0 && !object.IsCameraPicture();
}

// The bound, moved by so much.
bool Touches(const Rect& bound, int64_t moveX, int64_t moveY, const Rect& area) {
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
    SortCandidates();
    for (const DrawIndex::Entry& candidate : candidates) {
        if (wrap.Wraps()) {
            DrawCopies(*candidate.object);
        } else {
            DrawInWorld(*candidate.object, 0);
        }
    }
}

// An object at the seam reaches beyond the band: hence one copy more on both sides.
void DrawableObjectHandler::FindWrapped() {
    const auto copies = FindWrapCopies(wrap.left, wrap.GetRight(), view.left, view.right, wrap.period);
    if (!copies) return;
    for (int64_t copy = copies->first - 1; copy <= copies->last + 1; ++copy) {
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

void DrawableObjectHandler::DrawCopies(DrawableObject& object) {
    const Rect& place = object.bound;
    // The bounds of sprites are a pixel wider than their images: whatever stands at the wall of the metaroom next door
    // does not reach in here.
    const bool isInBand = place.left < wrap.GetRight() && (place.left >= wrap.left || place.right - 1 > wrap.left);
    if (!isInBand) {
        if (LiesInMetaRoom(place)) return;
        // Limbs and parts of an agent that stands at the seam lie beyond it, and go round with the rest.
        constexpr int64_t reach = 256;
        if (place.right + reach < wrap.left || place.left - reach > wrap.GetRight()) {
            DrawInWorld(object, 0);
            return;
        }
    }
    const Rect bound = object.GetBound();
    const auto copies = FindWrapCopies(bound.left, bound.right, view.left, view.right, wrap.period);
    if (!copies) return;
    for (int64_t copy = copies->first; copy <= copies->last; ++copy) DrawInWorld(object, copy * wrap.period);
}

bool DrawableObjectHandler::BelongsToWorld(const DrawableObject& object) const {
    if (isRemote) return !object.IsLine() && !object.IsCameraPicture();
    return object.floating == 0 || IsBehindWorld(object);
}

void DrawableObjectHandler::DrawInWorld(DrawableObject& object, int64_t shift) {
    if (!BelongsToWorld(object)) return;
    DisplayEngine& engine = GetDisplayEngine();
    engine.CountVisibleObject();
    if (hidesCameraShy && object.cameraShy) return;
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
    float scale = interfaceScale;
    engine.SetInterfaceView(scale, interfaceArea.width, interfaceArea.height);

    for (const DrawIndex::Entry& candidate : candidates) {
        DrawableObject& object = *candidate.object;
        if (IsBehindWorld(object)) continue;
        const bool hasWorldScale = object.floating >= FirstWorldScaleLayer;
        const Point corner = GetPlaceInFront(object.bound);
        const Point offset = object.floating == PointerLayer ? pointerOffset : Point{};
        const Point place = {WrappingAdd(corner.x, offset.x), WrappingAdd(corner.y, offset.y)};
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
        engine.SetBrightenAmount(0);
        engine.EnableWorldOrigin(false);
    }
}

// In a wrapping metaroom the copy nearest to the middle of the view counts.
Point DrawableObjectHandler::GetPlaceInFront(const Rect& bound) const {
    const double centre = (double(view.left) + view.right) / 2;
    const double middle = (double(bound.left) + bound.right) / 2;
    const int32_t shift = RoundToInteger(wrap.FindNearest(middle, centre) - middle);
    return {int32_t(int64_t(bound.left) + shift - view.left), int32_t(int64_t(bound.top) - view.top)};
}

// The pointer's place is that of the world under the mouse, which is not where the interface's scale would put it.
Point DrawableObjectHandler::GetPointerOffset() const {
    const DisplayEngine& engine = GetDisplayEngine();
    const Agent* const pointer = GetAgentManager().GetPointer().Get();
    if (!pointer || engine.GetZoom() == engine.GetInterfaceScale()) return {};
    const float factor = engine.GetZoom() / engine.GetInterfaceScale();
    const Vector2 place = pointer->GetPosition();
    const double x = wrap.FindNearest(place.x, (double(view.left) + view.right) / 2) - view.left;
    const double y = double(place.y) - view.top;
    return {RoundToInteger(x * factor - x), RoundToInteger(y * factor - y)};
}
