#include "display/cameras/ZoomedView.h"

#include "display/cameras/MainCamera.h"
#include "display/engine/DisplayEngine.h"
#include "world/map/Map.h"
#include "world/World.h"

// Away from the top left corner of the view by the factor.
static Vector2 ScaleInView(Vector2 point, float factor) {
    const MainCamera& camera = GetMainCamera();
    const Rect& view = camera.GetViewRect();
    const float centre = float(view.left + view.right) / 2;
    if (theWorld) point.x = centre + theWorld->GetMap().WrappedDeltaX(camera.GetMetaRoomId(), centre, point.x);
    const Vector2 corner = {float(view.left), float(view.top)};
    return corner + (point - corner) * factor;
}

Vector2 MapToZoomedView(Vector2 point) {
    const float zoom = GetDisplayEngine().GetZoom(), interfaceScale = GetDisplayEngine().GetInterfaceScale();
    return zoom == interfaceScale ? point : ScaleInView(point, zoom / interfaceScale);
}

Vector2 MapFromZoomedView(Vector2 point) {
    const float zoom = GetDisplayEngine().GetZoom(), interfaceScale = GetDisplayEngine().GetInterfaceScale();
    return zoom == interfaceScale || zoom == 0 ? point : ScaleInView(point, interfaceScale / zoom);
}
