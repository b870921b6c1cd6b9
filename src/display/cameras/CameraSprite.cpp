/*
 * Shows the view of a camera as a picture: the world is rendered into a target of the size of the
 * view, and the target is then drawn at the sprite's place. Draw does both, and makes the target
 * anew through SetScale when the view has changed its size. Until SetScale has made a target,
 * nothing is drawn.
 */
#include "display/cameras/CameraSprite.h"

#include "common/Numbers.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/DisplayEngine.h"

CameraSprite::CameraSprite(Camera& owner) : owner(owner) {
    bound = {0, 0, 4, 4};
}

void CameraSprite::DrawFloating() {
    handler.DrawFloating(GetArea(), GetMainCamera().GetWindowSize());
}

Size CameraSprite::GetArea() const {
    return GetBackground().GetVisibleSize(GetDisplayEngine().GetSurfaceSize());
}

Size CameraSprite::GetViewSize() const {
    return {handler.view.right - handler.view.left, handler.view.bottom - handler.view.top};
}

bool CameraSprite::SetScale(Vector2 newScale) {
    scale = newScale;
    // The old target goes before the new one is asked for, so that both do not take up room
    // together.
    target.reset();
    const Size size = GetViewSize();
    target = GetDisplayEngine().CreateRenderTarget(size.width, size.height);
    return target != nullptr;
}

void CameraSprite::Draw() {
    DisplayEngine& engine = GetDisplayEngine();
    if (!target || scale.x == 0 || scale.y == 0) return;
    // Before the size is read, since it is the owner that sets up the view.
    owner.PrepareView();
    const Size size = GetViewSize();
    // The view is never larger than the display.
    if (target->GetSize() != size) {
        const Size before = target->GetSize();
        const Vector2 picture = {scale.x * float(before.width), scale.y * float(before.height)};
        // The picture keeps its size: 400 wide at a scale of 0.5 is 200, so a view of 800 gets
        // 0.25.
        if (!SetScale({picture.x / float(size.width), picture.y / float(size.height)})) return;
    }
    engine.RenderView(*this, true, target.get());

    Rect place = {position.x, position.y, position.x + bound.right - bound.left, position.y + bound.bottom - bound.top};
    Rect source = {0, 0, size.width, size.height};
    // Only the part of the picture that is on the screen.
    if (floating == 0) {
        const Rect whole = place;
        const Rect surface = engine.GetSurfaceRect();
        const auto toView = [](int32_t length, float factor) { return TruncateToInteger(float(length) / factor); };
        if (place.top < surface.top) {
            place.top = surface.top;
            source.top = size.height - toView(whole.bottom - surface.top, scale.y);
        }
        if (place.left < surface.left) {
            place.left = surface.left;
            // For a picture from -50 to 150 at a scale of 0.5, 150 pixels are visible, which are
            // 300 of the view's 400; the source begins at 100.
            source.left = size.width - toView(whole.right - surface.left, scale.x);
        }
        if (surface.right < place.right) {
            place.right = surface.right;
            source.right = toView(surface.right - whole.left, scale.x);
        }
        if (surface.bottom < place.bottom) {
            place.bottom = surface.bottom;
            source.bottom = toView(surface.bottom - whole.top, scale.y);
        }
    }
    engine.DrawRenderTarget(place, *target, source, false);
}
