/*
 * Tells how an agent lies to rectangles, points, other agents and walls, and moves it to a clear
 * place. The tests for overlap, touch and sight allow for metarooms that wrap round. Those among
 * walls work on the core box, whose corner is the position plus that of coreRectangle, and for an
 * agent in a vehicle the cabin stands in for the walls of the map. Both ways to a safe place end
 * in MoveCoreToSafePlace, which leaves the agent where it is when the map finds none.
 */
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

bool Agent::OverlapsRect(const FloatRect& rectangle) const {
    const FloatRect body = GetAreaInWorld();
    // Edges that just touch count as overlap. Written as a negation, the test also turns away NaN,
    // for which each comparison is false.
    if (!(rectangle.top <= body.bottom && body.top <= rectangle.bottom)) return false;
    const Vector2 centre = {(rectangle.left + rectangle.right) / 2, (rectangle.top + rectangle.bottom) / 2};
    const Map* const map = theWorld ? &theWorld->GetMap() : nullptr;
    int32_t id = -1;
    const bool areTogether = map && map->GetWrappingMetaRoomCount() > 0 &&
                             map->FindMetaRoomAtPoint(centre.x, centre.y, id) && id == GetMetaRoom();
    if (const MetaRoom* const metaRoom = areTogether ? map->GetMetaRoom(id) : nullptr; metaRoom && metaRoom->wraps) {
        // Is there a whole number of widths that brings the agent to the rectangle?
        const double period = metaRoom->width;
        const auto [low, high] = std::minmax({rectangle.left, rectangle.right});
        const auto [left, right] = std::minmax({body.left, body.right});
        // With a width of 1000, a body from 980 to 1020 and a rectangle from 10 to 30, first is
        // ceil(-1.01) = -1 and last is floor(-0.95) = -1: moved one width to the left, the body
        // meets it. For a rectangle from 30 to 50, first is 0 and last is -1, so no shift fits.
        const double first = std::ceil((double(low) - right) / period);
        const double last = std::floor((double(high) - left) / period);
        // A width of zero makes the quotients infinite or NaN, which counts as no overlap.
        return std::isfinite(first) && std::isfinite(last) && first <= last;
    }
    return rectangle.left <= body.right && body.left <= rectangle.right;
}

// Throws through AsAgent when the other is null or has left the world, whereas CanSee answers
// false.
bool Agent::Touches(const AgentHandle& other) const {
    const Agent& agent = other.AsAgent();
    if (&agent == this) return false;
    const Vector2 here = GetCentreInWorld(), there = agent.GetCentreInWorld();
    const float distance = theWorld->GetMap().WrappedDeltaXBetweenPoints(here, there, here.x, there.x);
    const float scale = GetScaleInView(GetSeenLayer()), otherScale = GetScaleInView(agent.GetSeenLayer());
    // Boxes touch while their centres are no further apart than half the sum of their sizes:
    // widths of 40 and 60 at scale 1 reach up to 50, inclusive.
    return std::abs(distance) <= (width * scale + agent.width * otherScale) / 2 &&
           std::abs(there.y - here.y) <= (height * scale + agent.height * otherScale) / 2;
}

bool Agent::HitTest(OwnPoint point, bool precise) const {
    precise = precise || preciseHit;
    if (precise && !image) return false;
    const Point pixel = {RoundToInteger(point.x), RoundToInteger(point.y)};
    FloatRect body = {position.x, position.y, position.x + width, position.y + height};
    if (image) {
        const Look& look = image->GetLook();
        // A turned image no longer fills an upright box, so its pixels alone decide.
        if (precise && look.pivoted && look.GetAngle() != 0) return !image->IsPixelTransparent(pixel);
        if (look.ChangesExtent()) {
            const Rect drawn = image->sprite->GetBound();
            body = {float(drawn.left), float(drawn.top), float(drawn.right - 1), float(drawn.bottom - 1)};
        }
    }
    return Meet(body, {point.x, point.y, point.x, point.y}) && !(precise && image->IsPixelTransparent(pixel));
}

// An input wins over an output where both are in reach. isInput is left unwritten when the agent
// has no ports at all, and is false when it has some but none is near.
Port* Agent::FindPortAt(OwnPoint point, bool& isInput) const {
    if (ports.inputPorts.empty() && ports.outputPorts.empty()) return nullptr;
    const Vector2 place = point - position;
    const auto find = [place](const auto& list) -> Port* {
        // The reach is a square about the port, edges included: one at x = 30 answers from 20 to
        // 40. The first in the list is taken, not the nearest.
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
    const Vector2 here = GetCentreInWorld();
    const Vector2 there = agent->GetCentreInWorld();
    const Vector2 way = {map.WrappedDeltaXBetweenPoints(here, there, here.x, there.x), there.y - here.y};
    // The range is tested before the search for barriers. The negation makes a NaN distance count
    // as out of range.
    if (!(std::sqrt(Dot(way, way)) <= range)) return false;
    // Passengers say that they are in the room of their cabin, wherever the vehicle is.
    return FindRoomAround() >= 0 && map.DistanceToFirstBarrier(here, there, permeability) < 0;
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

// An agent that does not suffer collisions fits everywhere unless force is set. Floating and
// carried agents pass even then.
bool Agent::TestPosition(Vector2 place, bool force) const {
    if (!force && !TestAttributes(SufferCollisions)) return true;
    if (movementStatus == Floating || movementStatus == Carried) return true;
    const Vector2 core = place + Vector2{coreRectangle.left, coreRectangle.top};
    const ShapeOutline outline = ShapeOutline::OfBox(core, coreWidth, coreHeight);
    if (movementStatus != InVehicle)
        return theWorld->GetMap().IsShapeClear(outline, permeability, GetMetaRoomOfCore(core));
    const FloatRect cabin = carrier.AsVehicle<Agent>().GetCabin();
    // A point exactly on the cabin's edge counts as outside.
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
    // The cast turns a negative direction into a huge number, so one comparison rejects values at
    // both ends.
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
    // The sweep is as long as range, so an obstacle further away gives the largest float, as does
    // any movement status other than InVehicle and Autonomous.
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
    // This has to follow the move, since it is the new position that may lie beyond the seam.
    ShiftIntoWrapRange(metaRoom);
    return true;
}
