#include "display/cameras/Camera.h"

#include "common/FileNames.h"
#include "display/engine/DisplayEngine.h"
#include "display/engine/SceneView.h"

// Cameras without backgrounds and without anything in front of them: they have a place and a size, and show black.

class CameraSprite {};

namespace {

class EmptyView : public SceneView {
  public:
    explicit EmptyView(Point origin) : origin(origin) {}

    void DrawBackground() override {}
    void DrawWorld() override {}
    void DrawFloating() override {}
    Point GetWorldOrigin() const override { return origin; }
    Size GetArea() const override { return {}; }
    bool WrapsHorizontally() const override { return false; }

  private:
    Point origin;
};

}  // namespace

Camera::Camera() = default;
Camera::~Camera() = default;

bool Camera::Write(QuillarksArchive&) const {
    return true;
}
bool Camera::Read(QuillarksArchive&) {
    return true;
}

void Camera::Create(int32_t width, int32_t height, const std::string&) {
    viewSize = {width, height};
    frozen = false;
    UpdateViewRect();
}

Size Camera::GetViewSize() {
    const DisplayEngine& display = GetDisplayEngine();
    const auto choose = [&](int32_t fixed, int32_t logical) {
        return fixed >= 0 ? fixed : int32_t(float(logical) / display.GetZoom());
    };
    return {choose(viewSize.width, display.GetLogicalWidth()), choose(viewSize.height, display.GetLogicalHeight())};
}

void Camera::UpdateViewRect() {
    const Size size = GetViewSize();
    viewRect = {position.x, position.y, position.x + size.width, position.y + size.height};
    needsRedraw = true;
}

bool Camera::IsOnScreen(const Rect& rectangle) const {
    return rectangle.left < viewRect.right && rectangle.right > viewRect.left && rectangle.top < viewRect.bottom &&
           rectangle.bottom > viewRect.top;
}

float Camera::WrapX(Vector2 point) const {
    return point.x;
}

int32_t Camera::GetMetaRoomId() const {
    return -1;
}

void Camera::ChangeMetaRoom(const std::string&, const Rect&, Point newPosition, int32_t, bool centre) {
    centre ? CentreOn(newPosition, Pan::Jump) : MoveTo(newPosition);
}

void Camera::Render(bool, bool withoutPresenting) {
    if (frozen) return;
    EmptyView view(position);
    GetDisplayEngine().RenderView(view, withoutPresenting, nullptr);
    needsRedraw = false;
}

bool Camera::Refresh() {
    needsRedraw = true;
    return false;
}

void Camera::AddDrawable(DrawableObject*) {}
void Camera::RemoveDrawable(DrawableObject*) {}
void Camera::AddEntityImage(EntityImage*) {}
void Camera::RemoveEntityImage(EntityImage*, bool) {}
void Camera::ReaddEntityImage(EntityImage*) {}

void Camera::MoveTo(Point newPosition) {
    position = newPosition;
    UpdateViewRect();
}

void Camera::CentreOn(Point point, Pan) {
    const Size size = GetViewSize();
    MoveTo({point.x - size.width / 2, point.y - size.height / 2});
}

void Camera::StartTracking(const AgentHandle& agent, Size, TrackingStyle, int32_t) {
    trackedAgent = agent;
}

bool Camera::FollowTrackedAgent() {
    return false;
}

void Camera::CheckTracking() {}

FilePath Camera::ResolveBackgroundFile(const std::string& name) {
    std::string lowerCase = name;
    ToLowerInPlace(lowerCase);
    for (const char* const extension : {".blk32", ".blk", ".bmp"}) {
        const FilePath file(lowerCase + extension, BackgroundsDirectory);
        if (file.Exists()) return file;
    }
    return FilePath(lowerCase + ".blk", BackgroundsDirectory);
}
