/*
 * Converts points and areas between an agent's own coordinates, the view and the world, and finds
 * the metaroom and room an agent is in. The drawing layer decides the route: layer 0 lies in the
 * world, while other layers go through the camera in MapToView before MapToWorld folds them into a
 * wrapping metaroom. MapFrom and GetWayTo build on these to relate two agents, and the room
 * lookups start from the centre in the world. The results depend on the global world and the main
 * camera, so those of agents outside layer 0 can change when the camera moves.
 */
#include <cmath>

#include "agents/Agent.h"
#include "common/Numbers.h"
#include "display/cameras/MainCamera.h"
#include "display/entity/EntityImage.h"
#include "display/scene/Sprite.h"
#include "display/scene/ViewPasses.h"
#include "world/map/Map.h"
#include "world/World.h"

// Where an agent is, in the world and for the user's eyes. Whoever draws, touches, hears, seats or looks for agents
// asks here: Agent.h has the questions.

static bool HasSeams() {
    // Without a world this is false too, so callers that return early on it skip the folding in
    // that case.
    return theWorld && theWorld->GetMap().GetWrappingMetaRoomCount() > 0;
}

// --- What takes it along ---

const Agent& Agent::FindBearer() const {
    // The limit ends the walk if carriers ever form a loop. After 32 steps the agent reached by
    // then is the answer.
    constexpr int32_t longestChain = 32;
    const Agent* agent = this;
    for (int32_t step = 0; step < longestChain; ++step) {
        const Agent* next = nullptr;
        if (agent->movementStatus == InVehicle || agent->movementStatus == Carried) next = agent->carrier.Get();
        // An empty handle ends the chain, so an agent that floats without a target is its own
        // bearer.
        if (agent->movementStatus == Floating) next = agent->floatTarget.Get();
        if (!next) break;
        agent = next;
    }
    return *agent;
}

// --- In front of the world ---

int32_t Agent::GetSeenLayer() const {
    // On the interface layer a negative plane puts an agent behind the world, and all conversions
    // then treat it as layer 0.
    const bool isBehindWorld = drawingLayer == DrawableObjectHandler::InterfaceLayer && GetPlane(0) < 0;
    return isBehindWorld ? 0 : drawingLayer;
}

// The shift is a whole number of periods, from the bearer's position to the copy of it that the
// view shows. With a period of 1000, a view that starts at 900 and a bearer 200 into the screen,
// it is seen at 1100. If its position is 100, the shift is 1000.
float Agent::GetSeamShift() const {
    const MainCamera& camera = GetMainCamera();
    const WrapBand band = camera.FindWrapBand();
    if (!band.Wraps()) return 0;
    // The view's corner lies in the metaroom, and what floats was folded into it as well.
    const Agent& bearer = FindBearer();
    const double seen = double(camera.GetViewRect().left) + bearer.GetPlaceOnScreen().x;
    const double widths = std::round((seen - bearer.position.x) / band.period);
    // A period that gives no finite quotient means no shift, instead of spoiling every coordinate
    // it is added to.
    return std::isfinite(widths) ? float(widths * band.period) : 0;
}

// In the world, the copy near the middle of the view is taken. The shift comes from the agent's
// centre and not from the point, so that all its points move together and nothing is torn at the
// seam. With the middle at 990, the centre at 20 and a wrapped distance of 30 between them, each
// point moves by 990 + 30 - 20 = 1000.
Vector2 Agent::MapToView(OwnPoint own, int32_t layer) const {
    Vector2 point(own);
    const MainCamera& camera = GetMainCamera();
    if (layer == 0) {
        const int32_t metaRoom = camera.GetMetaRoomId();
        if (!camera.FindWrapBand().Wraps() || GetMetaRoom() != metaRoom) return point;
        const Rect& view = camera.GetViewRect();
        const float middle = float(view.left + view.right) / 2;
        const float centre = GetCentre().x;
        point.x += middle + theWorld->GetMap().WrappedDeltaX(metaRoom, middle, centre) - centre;
        return point;
    }
    // The shift is in the agent's own units, so it has to come before the interface conversion.
    // MapFromView takes it off after its conversion for the same reason.
    point.x += GetSeamShift();
    if (layer == DrawableObjectHandler::InterfaceLayer) return camera.InterfaceToView(point);
    if (layer != DrawableObjectHandler::PointerLayer) return point;
    // At the hand, which is where the mouse is.
    const Vector2 hand = FindBearer().position + Vector2{GetSeamShift(), 0};
    // Distances from the hand are scaled while the hand itself stays put: with an interface pixel
    // of 2, a point 5 to its right lands 10 to its right.
    return hand + (point - hand) * MainCamera::GetInterfacePixel();
}

// Undoes MapToView for the layer the agent is seen in. In layer 0 the view may show several copies
// of a place, so x is folded first and then moved to the copy nearest to the agent.
OwnPoint Agent::MapFromView(Vector2 point) const {
    const int32_t layer = GetSeenLayer();
    if (layer == 0) return WrapPointToAgent({GetMainCamera().FoldX(point.x), point.y});
    const Vector2 shift = {GetSeamShift(), 0};
    if (layer == DrawableObjectHandler::InterfaceLayer) return GetMainCamera().ViewToInterface(point) - shift;
    if (layer != DrawableObjectHandler::PointerLayer) return point - shift;
    const Vector2 hand = FindBearer().position;
    // The hand is used without the seam shift here, because the shift has already been taken off
    // the point.
    return hand + (point - shift - hand) * (1 / MainCamera::GetInterfacePixel());
}

// Only the corner is mapped and the size is scaled from there, so an area 10 wide at a scale of 2
// becomes 20 wide.
FloatRect Agent::MapToView(const FloatRect& area, int32_t layer) const {
    const Vector2 corner = MapToView(Vector2{area.left, area.top}, layer);
    const float scale = GetScaleInView(layer);
    return {corner.x, corner.y, corner.x + (area.right - area.left) * scale,
            corner.y + (area.bottom - area.top) * scale};
}

float Agent::GetScaleInView(int32_t layer) {
    const bool hasInterfaceScale = layer != 0 && layer < DrawableObjectHandler::FirstWorldScaleLayer;
    return hasInterfaceScale ? MainCamera::GetInterfacePixel() : 1;
}

// The image must have a sprite. One in the world is left to the camera's own test, while a
// floating one is mapped by its sprite's layer, not by the layer the agent is seen in.
bool Agent::IsImageOnScreen(const EntityImage& image) const {
    const Rect area = image.GetArea();
    if (image.sprite->IsInWorld()) return GetMainCamera().IsInView(*image.sprite, area);
    const int32_t layer = image.sprite->floating;
    const FloatRect seen =
        MapToView(FloatRect{float(area.left), float(area.top), float(area.right), float(area.bottom)}, layer);
    return Meet(seen, GetMainCamera().GetFrontArea(layer));
}

void Agent::BringIntoView() const {
    const Vector2 centre = GetCentreInWorld();
    const Point place = {RoundToInteger(centre.x), RoundToInteger(centre.y)};
    const int32_t metaRoom = GetMetaRoom();
    // An agent outside every metaroom has a negative id. There is nothing to switch to then, so
    // the camera just jumps to the place.
    if (metaRoom < 0 || metaRoom == GetMainCamera().GetMetaRoomId())
        GetMainCamera().CentreOn(place, Camera::Pan::Jump);
    else
        theWorld->SetMetaRoom(metaRoom, 0, place.x, place.y, true);
}

// --- In the world ---

int32_t Agent::FindMetaRoomAround() const {
    const Map& map = theWorld->GetMap();
    // The hand is where the mouse is.
    const OwnPoint place = kindFlags & PointerAgentKind ? position : GetCentre();
    int32_t id = -1;
    if (map.FindMetaRoomAtPoint(place.x, place.y, id)) return id;
    // One that stands across the seam of a wrapping metaroom may have its centre outside.
    const float right = position.x + width, bottom = position.y + height;
    // Here the whole box counts instead of the centre. In a wrapping metaroom from 0 to 1000, an
    // agent at -60 that is 100 wide has its centre at -10, but its right edge at 40 reaches
    // inside. Boxes that merely touch an edge do not match, and the first match wins.
    for (const int32_t candidate : map.GetMetaRoomIds()) {
        const MetaRoom& metaRoom = *map.GetMetaRoom(candidate);
        const FloatRect& bounds = metaRoom.bounds;
        if (metaRoom.wraps && right > bounds.left && position.x < bounds.left + metaRoom.width && bottom > bounds.top &&
            position.y < bounds.top + metaRoom.height)
            return candidate;
    }
    return -1;
}

// The order of the questions matters: a floating bearer takes the metaroom on screen, then a
// bearer in a wrapping metaroom shares its own, and only then does the agent's own place count. If
// the camera shows no existing metaroom, the later steps decide.
int32_t Agent::GetMetaRoom() const {
    const Map& map = theWorld->GetMap();
    const Agent& bearer = FindBearer();
    // What floats on the screen belongs to what is shown there, wherever its place would lie on the map.
    if (bearer.movementStatus == Floating) {
        const int32_t shown = GetMainCamera().GetMetaRoomId();
        if (map.GetMetaRoom(shown)) return shown;
    }
    // Whoever is taken along hangs over the seam, perhaps into the metaroom next door.
    if (&bearer != this && HasSeams()) {
        const int32_t shared = bearer.FindMetaRoomAround();
        if (const MetaRoom* const metaRoom = map.GetMetaRoom(shared); metaRoom && metaRoom->wraps) return shared;
    }
    return FindMetaRoomAround();
}

// Each point is folded by itself, so two points of one agent can end up at opposite ends of a
// metaroom. Use the overload for areas to keep a box whole.
Vector2 Agent::MapToWorld(OwnPoint own) const {
    const int32_t layer = GetSeenLayer();
    Vector2 point(own);
    if (layer != 0) point = MapToView(own, layer);
    if (!HasSeams()) return point;
    const MetaRoom* const metaRoom = theWorld->GetMap().GetMetaRoom(GetMetaRoom());
    if (metaRoom && metaRoom->wraps) point.x = metaRoom->FoldX(point.x);
    return point;
}

Vector2 Agent::GetCentreInWorld() const {
    // A free agent in layer 0 needs no folding, as its centre already lies in its metaroom.
    const bool isFree = movementStatus == Autonomous && drawingLayer == 0;
    return isFree ? Vector2(GetCentre()) : MapToWorld(GetCentre());
}

// The middle is folded and the box rebuilt around it, so it may reach over the seam but keeps its
// size. In a metaroom from 0 to 1000, a box from 990 to 1030 has its middle at 1010, which folds
// to 10, and becomes -10 to 30.
FloatRect Agent::MapToWorld(const FloatRect& area) const {
    const Vector2 middle = {(area.left + area.right) / 2, (area.top + area.bottom) / 2};
    const Vector2 there = MapToWorld(middle);
    const float scale = GetScaleInView(GetSeenLayer());
    // An area that neither moves nor scales is returned as it came, so its edges suffer no
    // rounding from the halving.
    if (there == middle && scale == 1) return area;
    const Vector2 toEdge = Vector2{(area.right - area.left) / 2, (area.bottom - area.top) / 2} * scale;
    return {there.x - toEdge.x, there.y - toEdge.y, there.x + toEdge.x, there.y + toEdge.y};
}

FloatRect Agent::GetAreaInWorld() const {
    return MapToWorld(FloatRect{position.x, position.y, position.x + width, position.y + height});
}

Vector2 Agent::FindNearestCopy(Vector2 point) const {
    const MetaRoom* const metaRoom = theWorld->GetMap().GetMetaRoom(GetMetaRoom());
    if (!metaRoom || !metaRoom->wraps) return point;
    // Rounding gives the number of widths to the nearest copy. With a width of 1000, the centre at
    // 20 and the point at 990, 0.97 rounds to 1 and the point becomes -10.
    const float widths = std::round((point.x - GetCentre().x) / metaRoom->width);
    return {std::isfinite(widths) ? point.x - widths * metaRoom->width : point.x, point.y};
}

OwnPoint Agent::WrapPointToAgent(Vector2 point) const {
    if (!HasSeams()) return point;
    int32_t id = -1;
    // For an agent in layer 0, a point in another metaroom must stay as it is: the width of this
    // metaroom means nothing there.
    const bool isHere = theWorld->GetMap().FindMetaRoomAtPoint(point.x, point.y, id) && id == GetMetaRoom();
    // What floats may be seen above or below the metaroom, too.
    return isHere || GetSeenLayer() != 0 ? FindNearestCopy(point) : point;
}

// An agent in layer 0 gets the point by way of the world, any other by way of the view, since its
// own coordinates match what the user sees and not a place on the map.
OwnPoint Agent::MapFrom(const Agent& other, OwnPoint point) const {
    if (GetSeenLayer() == 0) {
        const Vector2 inWorld = other.MapToWorld(point);
        return HasSeams() && other.GetMetaRoom() == GetMetaRoom() ? FindNearestCopy(inWorld) : inWorld;
    }
    Vector2 seen = other.MapToView(point, other.GetSeenLayer());
    // The world may be seen several times: what is nearest to the agent counts.
    if (other.GetSeenLayer() == 0 && other.GetMetaRoom() == GetMainCamera().GetMetaRoomId())
        seen.x = float(GetMainCamera().FindWrapBand().FindNearest(seen.x, MapToView(GetCentre(), GetSeenLayer()).x));
    return MapFromView(seen);
}

Vector2 Agent::GetWayTo(const Agent& other, OwnPoint from, OwnPoint to) const {
    // The hand is where it points, however large the user sees it.
    const auto isHand = [](const Agent& agent) { return (agent.kindFlags & PointerAgentKind) != 0; };
    const auto hasWorldScale = [&](const Agent& agent) {
        return isHand(agent) || GetScaleInView(agent.GetSeenLayer()) == 1;
    };
    // If either agent has the interface's scale, a plain difference would mix two units. The
    // target is therefore converted to this agent's coordinates first.
    if (!hasWorldScale(*this) || !hasWorldScale(other)) return MapFrom(other, to) - from;
    if (!HasSeams()) return to - from;
    // What takes an agent's own x to its x in the world: a centre of 1010 that folds to 10 gives
    // -1000. The hand is measured at its position, which is its point in the metaroom.
    const auto getShift = [&](const Agent& agent) {
        return isHand(agent) ? agent.MapToWorld(agent.position).x - agent.position.x
                             : agent.GetCentreInWorld().x - agent.GetCentre().x;
    };
    // Only agents in the same metaroom pass its id. Otherwise it is -1, the id for none. Only x
    // wraps, so y stays a plain difference.
    const int32_t id = GetMetaRoom();
    const float across = theWorld->GetMap().WrappedDeltaX(id == other.GetMetaRoom() ? id : -1, from.x + getShift(*this),
                                                          to.x + getShift(other));
    return {across, to.y - from.y};
}

Vector2 Agent::GetPlaceForScripts(OwnPoint point) const {
    Vector2 place(point);
    const Agent& bearer = FindBearer();
    // A free agent has its centre in the metaroom. The hand has only the point there that is the mouse.
    const bool isFree = &bearer == this && !(kindFlags & PointerAgentKind);
    if (!HasSeams() || isFree || bearer.movementStatus == Floating) return place;
    const MetaRoom* const metaRoom = theWorld->GetMap().GetMetaRoom(GetMetaRoom());
    const float centre = GetCentre().x;
    // The point moves by as much as the centre does, so the agent's points keep their distances.
    // If the centre folds from 1010 to 10, a point at 990 becomes -10 and may lie outside the
    // metaroom.
    if (metaRoom && metaRoom->wraps) place.x += metaRoom->FoldX(centre) - centre;
    return place;
}

static int32_t FindRoomInMap(Vector2 point) {
    const Map& map = theWorld->GetMap();
    RoomsAtPoint found;
    // The right and bottom edges of the map are already outside. Such a point, like one in no
    // room, gives -1.
    const bool isInside = point.x >= 0 && point.x < map.GetWidth() && point.y >= 0 && point.y < map.GetHeight();
    return isInside && map.FindRoomsAtPoint(point, found) ? found.chosenId : -1;
}

int32_t Agent::FindRoomBehind(OwnPoint point) const {
    return FindRoomInMap(MapToWorld(point));
}

int32_t Agent::FindRoomAround() const {
    const Vector2 centre = GetCentreInWorld();
    const uint32_t stamp = theWorld->GetMap().GetTopologyStamp();
    // The cached room holds only for the same centre and the same topology stamp, so a move or a
    // changed map leads to a new search.
    if (roomCache.stamp != stamp || roomCache.centre != centre) {
        const int32_t room = FindRoomInMap(centre);
        // A miss is stored with stamp 0, so the next call searches again as long as the map's
        // stamp is not 0.
        roomCache = {room >= 0 ? stamp : 0, room, centre};
    }
    return roomCache.room;
}

int32_t Agent::GetRoom() const {
    // The cabin's room goes first. A negative one means the vehicle names none, and the place in
    // the world decides.
    const int32_t cabinRoom = movementStatus == InVehicle ? carrier.AsVehicle<Agent>().GetCabinRoom() : -1;
    return cabinRoom >= 0 ? cabinRoom : FindRoomAround();
}
