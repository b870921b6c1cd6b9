#include "display/cameras/MainCamera.h"

#include <algorithm>

#include "display/engine/DisplayEngine.h"

class MapImage {};

MainCamera& GetMainCamera() {
    static MainCamera camera;
    return camera;
}

MainCamera::MainCamera() = default;
MainCamera::~MainCamera() = default;

bool MainCamera::Write(QuillarksArchive& archive) const {
    return Camera::Write(archive);
}
bool MainCamera::Read(QuillarksArchive& archive) {
    return Camera::Read(archive);
}

bool MainCamera::Update(float, bool, bool force) {
    if (disabled || (!force && !needsRedraw)) return false;
    Render(needsRedraw, drawWithoutPresenting);
    return true;
}

void MainCamera::ChangeMetaRoomWithTransition(const std::string& newBackground, const Rect& metaRoom, Point newPosition,
                                              int32_t transition, bool centre) {
    ChangeMetaRoom(newBackground, metaRoom, newPosition, transition, centre);
}

void MainCamera::SetWorldZoom(float zoom, Point) {
    if (disabled) return;
    GetDisplayEngine().SetZoom(zoom);
    UpdateViewRect();
}

void MainCamera::ZoomBy(float factor, Point anchor) {
    if (factor > 0 && factor != 1) SetWorldZoom(factor * GetDisplayEngine().GetZoom(), anchor);
}

Point MainCamera::ScreenToWorld(Point point) const {
    return {point.x + viewRect.left, point.y + viewRect.top};
}

Vector2 MainCamera::ScreenToWorldF(Vector2 point) const {
    return {point.x + float(viewRect.left), point.y + float(viewRect.top)};
}

void MainCamera::AddFloatingAgent(const AgentHandle& agent) {
    floatingAgents.push_back(agent);
}

void MainCamera::RemoveFloatingAgent(const AgentHandle& agent) {
    const auto place = std::find(floatingAgents.begin(), floatingAgents.end(), agent);
    if (place != floatingAgents.end()) floatingAgents.erase(place);
}

std::unique_ptr<Line> MainCamera::CreateLine(Point, Point, const LineStyle&, int32_t) {
    return nullptr;
}
