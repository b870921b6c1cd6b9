#include "agents/Agent.h"
#include "common/Numbers.h"
#include "display/cameras/MainCamera.h"
#include "display/cameras/MapImage.h"
#include "display/engine/DisplayEngine.h"
#include "script/commands/Handlers.h"
#include "world/map/Map.h"
#include "world/map/MapRecords.h"
#include "world/World.h"

// What the user sees of the world. Most of these act on the camera that SCAM has chosen, which is part of an agent, and
// else on the main one.
namespace {

Camera& GetCurrentCamera(ZELKMachine& machine) {
    Camera* const chosen = machine.GetCamera();
    return chosen ? *chosen : GetMainCamera();
}

// --- Moving ---

// The pan as scripts give it: 0 to jump, 2 to scroll to what is in view already, anything else to scroll.
void MoveInMetaRoom(Camera& camera, Point point, int32_t pan, bool centre) {
    if (centre)
        camera.CentreOn(point, pan == 0   ? Camera::Pan::Jump
                               : pan == 2 ? Camera::Pan::SmoothWhenVisible
                                          : Camera::Pan::Smooth);
    else if (pan != 0)
        camera.PanTo(point);
    else
        camera.JumpTo(point);
}

// The point becomes the top left corner of the view, or its middle.
void MoveCamera(ZELKMachine& machine, Point point, int32_t pan, bool centre) {
    World& world = GetWorld();
    const Map& map = world.GetMap();
    int32_t id = -1;
    if (!map.FindMetaRoomAtPoint(float(point.x), float(point.y), id)) ThrowRunError(RunError::NoMetaRoom);
    Camera* const chosen = machine.GetCamera();
    if (!chosen) {
        if (id == map.GetCurrentMetaRoomId())
            MoveInMetaRoom(GetMainCamera(), point, pan, centre);
        else if (!world.SetMetaRoom(id, 0, point.x, point.y, centre))
            ThrowRunError(RunError::NoMetaRoom);
        return;
    }
    const MetaRoom& metaRoom = *map.GetMetaRoom(id);
    if (metaRoom.background.empty()) return;
    if (id == chosen->GetMetaRoomId())
        MoveInMetaRoom(*chosen, point, pan, centre);
    else
        chosen->ChangeMetaRoom(metaRoom.background, Camera::GetArea(metaRoom), point, 0, centre);
}

Point FetchPoint(ZELKMachine& machine) {
    const int32_t x = machine.FetchInteger();
    return {x, machine.FetchInteger()};
}

void Command_CMRA(ZELKMachine& machine) {
    const Point corner = FetchPoint(machine);
    MoveCamera(machine, corner, machine.FetchInteger(), false);
}
void Command_CMRP(ZELKMachine& machine) {
    const Point centre = FetchPoint(machine);
    MoveCamera(machine, centre, machine.FetchInteger(), true);
}
void Command_CMRT(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const int32_t pan = machine.FetchInteger();
    const Vector2 centre = target->GetCentreInWorld();
    Point place = {RoundToInteger(centre.x), RoundToInteger(centre.y)};
    // Half a pixel before the end of its metaroom that would be beyond it.
    int32_t id = -1;
    if (!GetWorld().GetMap().FindMetaRoomAtPoint(float(place.x), float(place.y), id) || id != target->GetMetaRoom())
        place = {TruncateToInteger(centre.x), TruncateToInteger(centre.y)};
    MoveCamera(machine, place, pan, true);
}

void Command_TRCK(ZELKMachine& machine) {
    const AgentHandle agent = machine.FetchAgent();
    const Point percentages = FetchPoint(machine);
    const auto style = Camera::TrackingStyle(machine.FetchInteger());
    const int32_t transition = machine.FetchInteger();
    Camera& camera = GetCurrentCamera(machine);
    if (agent.IsValid())
        camera.StartTracking(agent, {percentages.x, percentages.y}, style, transition);
    else
        camera.StopTracking();
}
AgentHandle AgentRV_TRCK(ZELKMachine& machine) {
    return GetCurrentCamera(machine).GetTrackedAgent();
}

// Whether the user may move the main view, and whether it follows its agent.
void Command_SCRL(ZELKMachine& machine) {
    GetMainCamera().SetInputEnabled(machine.FetchInteger() != 0);
}

// --- Zoom ---

// Only for cameras of agents: the main one has WZOM.
void Command_ZOOM(ZELKMachine& machine) {
    const int32_t pixels = machine.FetchInteger();
    const Point centre = FetchPoint(machine);
    if (Camera* const chosen = machine.GetCamera()) chosen->Zoom(pixels, centre);
}

void Command_WZOM(ZELKMachine& machine) {
    const float zoom = machine.FetchFloat();
    GetMainCamera().SetWorldZoom(zoom, FetchPoint(machine));
}
float FloatRV_WZOM(ZELKMachine&) {
    return GetDisplayEngine().GetZoom();
}

// --- Drawing ---

// Without the cabins of vehicles, which only the debug key shows.
void Command_DMAP(ZELKMachine& machine) {
    const bool isOn = machine.FetchInteger() != 0;
    if (MapImage* const doors = GetMainCamera().GetMapImage()) doors->enabled = isOn;
    if (!isOn) GetMainCamera().Refresh();
}

void Command_FRSH(ZELKMachine&) {
    GetMainCamera().Refresh();
}

// --- What is in view ---

// The main view may be smaller than the window that it has: then the window counts.
Rect GetView(ZELKMachine& machine) {
    const Camera* const chosen = machine.GetCamera();
    if (chosen) return chosen->GetViewRect();
    const Rect& view = GetMainCamera().GetViewRect();
    const Size window = GetMainCamera().GetWindowSize();
    return {view.left, view.top, view.left + window.width, view.top + window.height};
}

int32_t IntegerRV_WNDL(ZELKMachine& machine) {
    return GetView(machine).left;
}
int32_t IntegerRV_WNDT(ZELKMachine& machine) {
    return GetView(machine).top;
}
int32_t IntegerRV_WNDR(ZELKMachine& machine) {
    return GetView(machine).right;
}
int32_t IntegerRV_WNDB(ZELKMachine& machine) {
    return GetView(machine).bottom;
}
int32_t IntegerRV_WNDW(ZELKMachine& machine) {
    const Rect view = GetView(machine);
    return view.right - view.left;
}
int32_t IntegerRV_WNDH(ZELKMachine& machine) {
    const Rect view = GetView(machine);
    return view.bottom - view.top;
}

// The point that CMRP would have to be given.
int32_t IntegerRV_CMRX(ZELKMachine& machine) {
    return GetCurrentCamera(machine).GetCentre().x;
}
int32_t IntegerRV_CMRY(ZELKMachine& machine) {
    return GetCurrentCamera(machine).GetCentre().y;
}

const RegisterHandlers registration = {
    {"CMRA", Command_CMRA},   {"CMRP", Command_CMRP},   {"CMRT", Command_CMRT},   {"TRCK", Command_TRCK},
    {"TRCK", AgentRV_TRCK},   {"SCRL", Command_SCRL},   {"ZOOM", Command_ZOOM},   {"WZOM", Command_WZOM},
    {"WZOM", FloatRV_WZOM},   {"DMAP", Command_DMAP},   {"FRSH", Command_FRSH},   {"WNDL", IntegerRV_WNDL},
    {"WNDT", IntegerRV_WNDT}, {"WNDR", IntegerRV_WNDR}, {"WNDB", IntegerRV_WNDB}, {"WNDW", IntegerRV_WNDW},
    {"WNDH", IntegerRV_WNDH}, {"CMRX", IntegerRV_CMRX}, {"CMRY", IntegerRV_CMRY},
};

}  // namespace
