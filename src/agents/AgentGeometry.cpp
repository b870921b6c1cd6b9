#include <algorithm>
#include <cmath>
#include <limits>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "common/Numbers.h"
#include "display/entity/EntityImage.h"
#include "display/scene/Sprite.h"
#include "world/map/Map.h"
#include "world/map/SweepContact.h"
#include "world/World.h"

int32_t Agent::GetMetaRoom() const {
    const Map& map = theWorld->GetMap();
    int32_t id = -1;
    if (map.FindMetaRoomAtPoint(GetCentre().x, GetCentre().y, id)) return id;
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

static int32_t FindRoomInMap(Vector2 point) {
    const Map& map = theWorld->GetMap();
    RoomsAtPoint found;
    const bool isInside = point.x >= 0 && point.x < map.GetWidth() && point.y >= 0 && point.y < map.GetHeight();
    return isInside && map.FindRoomsAtPoint(point, found) ? found.chosenId : -1;
}

int32_t Agent::GetRoom() const {
    if (movementStatus == InVehicle) {
        const int32_t cabinRoom = carrier.AsVehicle<Agent>().GetCabinRoom();
        if (cabinRoom >= 0) return cabinRoom;
    }
    const Vector2 centre = GetCentre();
    const uint32_t stamp = theWorld->GetMap().GetTopologyStamp();
    if (roomCache.stamp != stamp || roomCache.centre != centre) {
        const int32_t room = FindRoomInMap(centre);
        roomCache = {room >= 0 ? stamp : 0, room, centre};
    }
    return roomCache.room;
}

// The metaroom that the agent shares with the point, if it wraps.
const MetaRoom* Agent::FindSharedWrap(Vector2 point) const {
    if (!theWorld || theWorld->GetMap().GetWrappingMetaRoomCount() == 0) return nullptr;
    const Map& map = theWorld->GetMap();
    int32_t id = -1;
    if (!map.FindMetaRoomAtPoint(point.x, point.y, id) || id != GetMetaRoom()) return nullptr;
    const MetaRoom* const metaRoom = map.GetMetaRoom(id);
    return metaRoom->wraps ? metaRoom : nullptr;
}

Vector2 Agent::WrapPointToAgent(Vector2 point) const {
    const float centre = GetCentre().x;
    if (const MetaRoom* const metaRoom = FindSharedWrap(point))
        point.x = centre + theWorld->GetMap().WrappedDeltaX(metaRoom->id, centre, point.x);
    return point;
}

bool Agent::OverlapsRect(const FloatRect& rectangle) const {
    if (!(rectangle.top <= position.y + height && position.y <= rectangle.bottom)) return false;
    const Vector2 centre = {(rectangle.left + rectangle.right) / 2, (rectangle.top + rectangle.bottom) / 2};
    if (const MetaRoom* const metaRoom = FindSharedWrap(centre)) {
        // Is there a whole number of widths that brings the agent to the rectangle?
        const double period = metaRoom->width;
        const auto [low, high] = std::minmax({rectangle.left, rectangle.right});
        const auto [left, right] = std::minmax({position.x, position.x + width});
        const double first = std::ceil((double(low) - right) / period);
        const double last = std::floor((double(high) - left) / period);
        return std::isfinite(first) && std::isfinite(last) && first <= last;
    }
    return rectangle.left <= position.x + width && position.x <= rectangle.right;
}

bool Agent::Touches(const AgentHandle& other) const {
    const Agent& agent = other.AsAgent();
    if (&agent == this) return false;
    const Vector2 here = GetCentre(), there = agent.GetCentre();
    const float distance = theWorld->GetMap().WrappedDeltaXBetweenPoints(here, there, here.x, there.x);
    return std::abs(distance) <= (width + agent.width) / 2 && std::abs(there.y - here.y) <= (height + agent.height) / 2;
}

bool Agent::HitTest(Vector2 point, bool precise) const {
    precise = precise || preciseHit;
    if (precise && !image) return false;
    point = WrapPointToAgent(point);
    const Point pixel = {RoundToInteger(point.x), RoundToInteger(point.y)};
    FloatRect body = {position.x, position.y, position.x + width, position.y + height};
    if (image) {
        const Look& look = image->GetLook();
        const bool isTurned = look.GetAngle() != 0;
        if (precise && look.pivoted && isTurned) return !image->IsPixelTransparent(pixel);
        if (isTurned || look.scaled || look.sized || look.outlined || look.shadowed) {
            const Rect drawn = image->sprite->GetBound();
            body = {float(drawn.left), float(drawn.top), float(drawn.right - 1), float(drawn.bottom - 1)};
        }
    }
    return Meet(body, {point.x, point.y, point.x, point.y}) && !(precise && image->IsPixelTransparent(pixel));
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

bool Agent::CanSee(const AgentHandle& other) const {
    const Agent* const agent = other.Get();
    if (!agent || agent == this || permeability > 100) return false;
    Map& map = theWorld->GetMap();
    const Vector2 here = GetCentre();
    const Vector2 there = agent->GetCentre();
    const Vector2 way = {map.WrappedDeltaXBetweenPoints(here, there, here.x, there.x), there.y - here.y};
    if (!(std::sqrt(Dot(way, way)) <= range)) return false;
    // Passengers say that they are in the room of their cabin, wherever the vehicle is.
    const bool isInRoom = (movementStatus == InVehicle ? FindRoomInMap(here) : GetRoom()) >= 0;
    return isInRoom && map.DistanceToFirstBarrier(here, there, permeability) < 0;
}

// --- Among walls ---

static Vector2 GetMiddle(Vector2 corner, float width, float height) {
    return {corner.x + width / 2, corner.y + height / 2};
}

// The metaroom around the place, or else the agent's own.
int32_t Agent::GetMetaRoomOfCore(Vector2 place) const {
    const Vector2 middle = GetMiddle(place, coreWidth, coreHeight);
    int32_t id = -1;
    return theWorld->GetMap().FindMetaRoomAtPoint(middle.x, middle.y, id) ? id : GetMetaRoom();
}

bool Agent::TestPosition(Vector2 place, bool force) const {
    if (!force && !TestAttributes(SufferCollisions)) return true;
    if (movementStatus == Floating || movementStatus == Carried) return true;
    const Vector2 core = place + Vector2{coreRectangle.left, coreRectangle.top};
    const ShapeOutline outline = ShapeOutline::OfBox(core, coreWidth, coreHeight);
    if (movementStatus != InVehicle)
        return theWorld->GetMap().IsShapeClear(outline, permeability, GetMetaRoomOfCore(core));
    const FloatRect cabin = carrier.AsVehicle<Agent>().GetCabin();
    return std::ranges::all_of(outline.starts, [&cabin](Vector2 point) {
        return point.x > cabin.left && point.x < cabin.right && point.y > cabin.top && point.y < cabin.bottom;
    });
}

bool Agent::IsInRoomSystem() const {
    return !TestAttributes(SufferCollisions) ||
           theWorld->GetMap().IsShapeClear(ShapeOutline::OfBox(corePosition, coreWidth, coreHeight), permeability,
                                           GetMetaRoom());
}

float Agent::GetObstacleDistance(int32_t direction) const {
    constexpr float none = std::numeric_limits<float>::max();
    if (!(coreWidth > 1 && coreHeight > 1 && range >= 1) || uint32_t(direction) > FloorSide) return none;
    const Vector2 ways[] = {{-range, 0}, {range, 0}, {0, -range}, {0, range}};
    const Vector2 way = ways[direction];
    if (movementStatus == InVehicle) {
        RectContact contact;
        const FloatRect cabin = carrier.AsVehicle<Agent>().GetCabin();
        const bool isHit = SweepBoxInsideRect(corePosition, coreWidth, coreHeight, way, cabin, contact);
        return isHit ? std::sqrt(contact.squaredDistance) : none;
    }
    SweepContact contact;
    const bool isHit =
        movementStatus == Autonomous &&
        theWorld->GetMap().SweepBox(corePosition, coreWidth, coreHeight, way, permeability, GetMetaRoom(), contact);
    return isHit ? std::sqrt(contact.squaredDistance) : none;
}

bool Agent::MoveToSafePlace(Vector2 place) {
    const Vector2 core = place + Vector2{coreRectangle.left, coreRectangle.top};
    return MoveCoreToSafePlace(core, GetMetaRoomOfCore(core));
}

bool Agent::MoveToSafePlaceNearby() {
    return MoveCoreToSafePlace(corePosition, GetMetaRoom());
}

bool Agent::MoveCoreToSafePlace(Vector2 place, int32_t metaRoom) {
    Vector2 free;
    if (!theWorld->GetMap().FindClearPlaceForBox(place, coreWidth, coreHeight, permeability, metaRoom, free))
        return false;
    MoveCoreTo(free);
    ShiftIntoWrapRange(metaRoom);
    return true;
}
