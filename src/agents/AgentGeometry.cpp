#include <algorithm>
#include <cmath>
#include <limits>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "world/map/Map.h"
#include "world/World.h"

int32_t Agent::GetMetaRoom() const {
    const Map& map = theWorld->GetMap();
    int32_t id = -1;
    if (map.FindMetaRoomAtPoint(GetCentre().x, GetCentre().y, id) && id >= 0) return id;
    // One that stands across the seam of a wrapping metaroom may have its centre outside.
    const float right = position.x + width, bottom = position.y + height;
    for (const int32_t candidate : map.GetMetaRoomIds()) {
        const MetaRoom& metaRoom = *map.GetMetaRoom(candidate);
        const FloatRect& bounds = metaRoom.bounds;
        if (metaRoom.wraps && right > bounds.left && position.x < bounds.left + metaRoom.width && bottom > bounds.top &&
            position.y < bounds.top + metaRoom.height)
            return candidate;
    }
    return -1;
}

int32_t Agent::GetRoom() const {
    const Map& map = theWorld->GetMap();
    const Vector2 centre = GetCentre();
    if (roomCache.stamp == map.GetTopologyStamp() && roomCache.centre == centre) return roomCache.room;
    RoomsAtPoint found;
    const bool isInside = centre.x >= 0 && centre.x < map.GetWidth() && centre.y >= 0 && centre.y < map.GetHeight();
    roomCache.stamp = 0;
    if (!isInside || !map.FindRoomsAtPoint(centre, found)) return -1;
    roomCache = {map.GetTopologyStamp(), found.chosenId, centre};
    return found.chosenId;
}

Vector2 Agent::WrapPointToAgent(Vector2 point) const {
    const int32_t metaRoom = GetMetaRoom();
    int32_t metaRoomOfPoint = -1;
    if (theWorld->GetMap().FindMetaRoomAtPoint(point.x, point.y, metaRoomOfPoint) && metaRoomOfPoint == metaRoom)
        point.x = GetCentre().x + theWorld->GetMap().WrappedDeltaX(metaRoom, GetCentre().x, point.x);
    return point;
}

bool Agent::OverlapsRect(const FloatRect& rectangle) const {
    return rectangle.left <= position.x + width && position.x <= rectangle.right &&
           rectangle.top <= position.y + height && position.y <= rectangle.bottom;
}

bool Agent::Touches(const AgentHandle& other) const {
    const Agent& agent = other.AsAgent();
    if (&agent == this) return false;
    const Vector2 here = GetCentre(), there = agent.GetCentre();
    const float distance = theWorld->GetMap().WrappedDeltaXBetweenPoints(here, there, here.x, there.x);
    return std::abs(distance) <= (width + agent.width) / 2 && std::abs(there.y - here.y) <= (height + agent.height) / 2;
}

bool Agent::HitTest(Vector2 point, bool precise) const {
    if ((precise || preciseHit) && !image) return false;
    point = WrapPointToAgent(point);
    return OverlapsRect({point.x, point.y, point.x, point.y});
}

Port* Agent::FindPortAt(Vector2 point, bool& isInput) const {
    if (ports.inputPorts.empty() && ports.outputPorts.empty()) return nullptr;
    const Vector2 place = WrapPointToAgent(point) - position;
    const auto find = [place](const auto& list) -> Port* {
        constexpr float reach = 10;
        for (const auto& port : list)
            if (port && std::abs(port->position.x - place.x) <= reach && std::abs(port->position.y - place.y) <= reach)
                return port.get();
        return nullptr;
    };
    Port* const input = find(ports.inputPorts);
    isInput = input != nullptr;
    return input ? input : find(ports.outputPorts);
}

AgentHandle Agent::FindAgentAtReferencePoint(uint32_t mask, uint32_t value) const {
    return GetAgentManager().FindUnderPoint(GetFootPoint(), selfHandle, mask, value, false);
}

bool Agent::CanSee(const AgentHandle& other) const {
    const Agent* const agent = other.Get();
    if (!agent || agent == this) return false;
    const Vector2 here = GetCentre(), there = agent->GetCentre();
    const Vector2 distance{theWorld->GetMap().WrappedDeltaXBetweenPoints(here, there, here.x, there.x),
                           there.y - here.y};
    return Dot(distance, distance) <= range * range;
}

// --- Among walls ---

bool Agent::TestPosition(Vector2, bool) const {
    return true;
}

bool Agent::IsInRoomSystem() const {
    return true;
}

float Agent::GetObstacleDistance(int32_t) const {
    return std::numeric_limits<float>::max();
}

bool Agent::MoveToSafePlace(Vector2 place) {
    MoveTo(place);
    return true;
}

bool Agent::MoveToSafePlaceNearby() {
    return true;
}
