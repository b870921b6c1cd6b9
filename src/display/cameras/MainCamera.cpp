#include "display/cameras/MainCamera.h"

#include <algorithm>
#include <cmath>

#include "common/Numbers.h"
#include "world/map/Map.h"
#include "world/World.h"

class MapImage {};

MainCamera::MainCamera() = default;
MainCamera::~MainCamera() = default;

MainCamera& GetMainCamera() {
    static MainCamera camera;
    return camera;
}

bool MainCamera::Write(QuillarksArchive& archive) const {
    return Camera::Write(archive);
}

bool MainCamera::Read(QuillarksArchive& archive) {
    return Camera::Read(archive);
}

bool MainCamera::Update(float, bool, bool) {
    return false;
}

void MainCamera::ChangeMetaRoomWithTransition(const std::string& newBackground, const Rect& metaRoom, Point newPosition,
                                              int32_t transition, bool centre) {
    ChangeMetaRoom(newBackground, metaRoom, newPosition, transition, centre);
}

void MainCamera::SetWorldZoom(float, Point) {}

void MainCamera::ZoomBy(float, Point) {}

Vector2 MainCamera::ScreenToWorldF(Vector2 point) const {
    point = point + Vector2{float(viewRect.left), float(viewRect.top)};
    const MetaRoom* const metaRoom = theWorld ? theWorld->GetMap().GetMetaRoom(GetMetaRoomId()) : nullptr;
    if (!metaRoom || !metaRoom->wraps || !std::isfinite(point.x)) return point;
    float offset = std::fmod(point.x - metaRoom->bounds.left, metaRoom->width);
    if (offset < 0) offset += metaRoom->width;
    return {metaRoom->bounds.left + (offset < metaRoom->width ? offset : 0), point.y};
}

Point MainCamera::ScreenToWorld(Point point) const {
    const Vector2 place = ScreenToWorldF({float(point.x), float(point.y)});
    return {RoundToInteger(place.x), RoundToInteger(place.y)};
}

void MainCamera::AddFloatingAgent(const AgentHandle& agent) {
    if (agent.IsValid()) floatingAgents.push_back(agent);
}

void MainCamera::RemoveFloatingAgent(const AgentHandle& agent) {
    const auto found = std::ranges::find(floatingAgents, agent);
    if (found != floatingAgents.end()) floatingAgents.erase(found);
}
