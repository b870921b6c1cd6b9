#include "display/cameras/Camera.h"

#include <algorithm>

#include "display/engine/DisplayEngine.h"
#include "world/map/Map.h"
#include "world/World.h"

// A view without a picture: it has its place and its size in the world, and draws nothing.

class CameraSprite {};

Camera::Camera() = default;
Camera::~Camera() = default;

bool Camera::Write(QuillarksArchive&) const {
    return true;
}

bool Camera::Read(QuillarksArchive&) {
    return true;
}

void Camera::Create(int32_t width, int32_t height, const std::string&) {
    maximumSize = {width, height};
    UpdateViewRect();
}

// --- View ---

Size Camera::GetViewSize() {
    const DisplayEngine& display = GetDisplayEngine();
    const auto limit = [](int32_t size, int32_t maximum) { return maximum < 0 ? size : std::min(size, maximum); };
    return {limit(display.GetLogicalWidth(), maximumSize.width), limit(display.GetLogicalHeight(), maximumSize.height)};
}

void Camera::UpdateViewRect() {
    viewSize = GetViewSize();
    viewRect = {position.x, position.y, position.x + viewSize.width, position.y + viewSize.height};
}

float Camera::WrapX(Vector2 point) const {
    if (!theWorld) return point.x;
    const float centre = float(viewRect.left + viewRect.right) / 2;
    const Map& map = theWorld->GetMap();
    const MetaRoom* const metaRoom = map.GetMetaRoom(GetMetaRoomId());
    return metaRoom && metaRoom->wraps ? centre + map.WrappedDeltaX(metaRoom->id, centre, point.x) : point.x;
}

bool Camera::IsOnScreen(const Rect& rectangle) const {
    return rectangle.left < viewRect.right && rectangle.right > viewRect.left && rectangle.top < viewRect.bottom &&
           rectangle.bottom > viewRect.top;
}

int32_t Camera::GetMetaRoomId() const {
    return theWorld ? theWorld->GetMap().GetCurrentMetaRoomId() : -1;
}

void Camera::ChangeMetaRoom(const std::string&, const Rect& metaRoom, Point newPosition, int32_t, bool centre) {
    if (newPosition == Point()) newPosition = {metaRoom.left, metaRoom.top};
    if (centre)
        CentreOn(newPosition, Pan::Jump);
    else
        MoveTo(newPosition);
}

void Camera::Render(bool, bool) {}

bool Camera::Refresh() {
    return false;
}

void Camera::RemoveEntityImage(EntityImage*, bool) {}

// --- Movement ---

void Camera::MoveTo(Point newPosition) {
    position = newPosition;
    UpdateViewRect();
}

void Camera::CentreOn(Point point, Pan) {
    MoveTo({point.x - viewSize.width / 2, point.y - viewSize.height / 2});
}

void Camera::StartTracking(const AgentHandle&, Size, TrackingStyle, int32_t) {}

bool Camera::FollowTrackedAgent() {
    return false;
}

void Camera::CheckTracking() {}
