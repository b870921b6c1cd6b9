/*
 * Converts points and areas between the world and the layer of floating agents by scaling their
 * distance from the view's top left corner. The factor towards the layer is the zoom divided by
 * the interface's scale, and the way back turns the division round. When both are equal the factor
 * is exactly 1 and points pass through untouched.
 */
#include "display/cameras/ZoomedView.h"

#include "display/cameras/MainCamera.h"
#include "display/engine/DisplayEngine.h"
#include "world/map/Map.h"
#include "world/World.h"

// Away from the top left corner of the view by the factor.
static Vector2 ScaleInView(Vector2 point, float factor) {
    if (factor == 1) return point;
    const MainCamera& camera = GetMainCamera();
    const Rect& view = camera.GetViewRect();
    const float centre = float(view.left + view.right) / 2;
    // Measured from the view's middle, so that in a wrapping metaroom a point beyond the seam is
    // scaled from its place near the view.
    if (theWorld) point.x = centre + theWorld->GetMap().WrappedDeltaX(camera.GetMetaRoomId(), centre, point.x);
    const Vector2 corner = {float(view.left), float(view.top)};
    // With the corner at 100 and a factor of 2, a point at 150 goes to 200.
    return corner + (point - corner) * factor;
}

static FloatRect ScaleInView(const FloatRect& area, float factor) {
    // Only the centre goes through the wrapping; the edges follow from half the size, so they
    // cannot land on different sides of the seam.
    const Vector2 centre = ScaleInView(Vector2{(area.left + area.right) / 2, (area.top + area.bottom) / 2}, factor);
    const Vector2 toEdge = {(area.right - area.left) / 2 * factor, (area.bottom - area.top) / 2 * factor};
    return {centre.x - toEdge.x, centre.y - toEdge.y, centre.x + toEdge.x, centre.y + toEdge.y};
}

static float GetFactorToZoomedView() {
    const float zoom = GetDisplayEngine().GetZoom(), interfaceScale = GetDisplayEngine().GetInterfaceScale();
    return zoom == interfaceScale ? 1 : zoom / interfaceScale;
}

float GetFactorFromZoomedView() {
    const float zoom = GetDisplayEngine().GetZoom(), interfaceScale = GetDisplayEngine().GetInterfaceScale();
    // A zoom of 0 gives 1 instead of a division by zero. A zoom of 2 with an interface scale of 1
    // gives 0.5.
    return zoom == interfaceScale || zoom == 0 ? 1 : interfaceScale / zoom;
}

Vector2 MapToZoomedView(Vector2 point) {
    return ScaleInView(point, GetFactorToZoomedView());
}

Vector2 MapFromZoomedView(Vector2 point) {
    return ScaleInView(point, GetFactorFromZoomedView());
}

FloatRect MapToZoomedView(const FloatRect& area) {
    return ScaleInView(area, GetFactorToZoomedView());
}

FloatRect MapFromZoomedView(const FloatRect& area) {
    return ScaleInView(area, GetFactorFromZoomedView());
}
