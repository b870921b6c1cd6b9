#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "display/cameras/MainCamera.h"
#include "display/cameras/ZoomedView.h"
#include "world/map/Map.h"
#include "world/World.h"

Vector2 Agent::GetFloatingPlace() const {
    if (const Agent* const target = floatTarget.Get()) return target->position + floatOffset;
    return GetMainCamera().ScreenToWorldF(floatOffset);
}

void Agent::SetFloatingPlace(Vector2 place) {
    if (const Agent* const target = floatTarget.Get()) {
        floatOffset = place - target->position;
    } else {
        const Point view = GetMainCamera().GetPosition();
        floatOffset = {GetMainCamera().WrapX(place) - float(view.x), place.y - float(view.y)};
    }
}

void Agent::UpdateFloatingPosition() {
    if (movementStatus == Floating) MoveTo(GetFloatingPlace());
}

void Agent::LeaveFloatRelation() {
    Agent* const target = floatTarget.Get();
    floatTarget.Clear();
    if (!target) return;
    std::erase(target->floatDependents, selfHandle);
    floatsWithCamera = false;
    RefreshDrawingLayer();
}

Vector2 Agent::MapToWorld(Vector2 point) const {
    const bool isOnScreen = drawingLayer == 1;
    if (isOnScreen) point = MapFromZoomedView(point);
    if (const Agent* const hand = drawingLayer == 2 ? GetAgentManager().GetPointer().Get() : nullptr)
        point = hand->position + (point - hand->position) * GetFactorFromZoomedView();
    const Map& map = theWorld->GetMap();
    if (map.GetWrappingMetaRoomCount() == 0) return point;
    const MetaRoom* const metaRoom = map.GetMetaRoom(isOnScreen ? GetMainCamera().GetMetaRoomId() : GetMetaRoom());
    if (metaRoom && metaRoom->wraps) point.x = metaRoom->FoldX(point.x);
    return point;
}
