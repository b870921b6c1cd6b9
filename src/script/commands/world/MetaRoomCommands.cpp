/*
 * Script words shape the map, add and delete metarooms, and choose which metaroom and which
 * background is shown. Changes to size or metarooms go to the map first, and the main camera is
 * refreshed after them. META and BKGD have two paths: if the machine has a camera of its own, only
 * that camera changes, and otherwise the world or the map changes along with the main view. The
 * second path ends with CheckScriptTime when the view has changed.
 */
#include "common/FlightRecorder.h"
#include "common/Numbers.h"
#include "display/cameras/MainCamera.h"
#include "script/commands/Handlers.h"
#include "script/commands/world/WrapCommands.h"
#include "script/machine/ScriptTime.h"
#include "world/map/Map.h"
#include "world/World.h"

// The map as a whole, its metarooms, and what is shown behind them. Metaroom words for the camera follow SCAM.
namespace {

Map& GetMap() {
    return GetWorld().GetMap();
}

// The caller names the error, so that each word can report a missing metaroom in its own way. The
// reference is never to a null metaroom, because the error leaves the function first.
MetaRoom& GetMetaRoom(int32_t id, RunError missing) {
    MetaRoom* const metaRoom = GetMap().GetMetaRoom(id);
    if (!metaRoom) ThrowRunError(missing);
    return *metaRoom;
}

// --- The map ---

void Command_MAPD(ZELKMachine& machine) {
    const int32_t width = machine.FetchInteger();
    const int32_t height = machine.FetchInteger();
    GetMap().SetSize(width, height);
    GetMainCamera().Refresh();
}
void Command_MAPK(ZELKMachine&) {
    GetMap().Reset();
    GetMainCamera().Refresh();
}
int32_t IntegerRV_MAPW(ZELKMachine&) {
    return RoundToInteger(GetMap().GetWidth());
}
int32_t IntegerRV_MAPH(ZELKMachine&) {
    return RoundToInteger(GetMap().GetHeight());
}

void Command_BRMI(ZELKMachine& machine) {
    const int32_t firstMetaRoom = machine.FetchInteger();
    const int32_t firstRoom = machine.FetchInteger();
    GetMap().SetFirstIds(firstMetaRoom, firstRoom);
}

// Its file may still come. Until then the view shows what it showed before.
void NoteMissingBackground(const std::string& background) {
    // An empty name means no background, and is not worth a line in the log.
    if (!background.empty() && !Camera::ResolveBackgroundFile(background).Exists())
        FlightRecorder::Log(FlightRecorder::Error, "There is no background \"%s\"", background);
}

// --- Metarooms ---

int32_t IntegerRV_ADDM(ZELKMachine& machine) {
    const int32_t x = machine.FetchInteger();
    const int32_t y = machine.FetchInteger();
    const int32_t width = machine.FetchInteger();
    const int32_t height = machine.FetchInteger();
    const std::string background = machine.FetchString();
    int32_t id = -1;
    // A refused metaroom ends the command here, before anything is logged or refreshed.
    if (!GetMap().AddMetaRoom(x, y, width, height, background, id)) ThrowRunError(RunError::CannotAddMetaRoom);
    NoteMissingBackground(background);
    GetMainCamera().Refresh();
    return id;
}

void Command_DELM(ZELKMachine& machine) {
    if (!GetMap().DeleteMetaRoom(machine.FetchInteger())) ThrowRunError(RunError::CannotDeleteMetaRoom);
    GetMainCamera().Refresh();
}

int32_t IntegerRV_GMAP(ZELKMachine& machine) {
    const float x = machine.FetchFloat();
    const float y = machine.FetchFloat();
    int32_t id = -1;
    // A point in no metaroom is an ordinary answer here, not an error.
    return GetMap().FindMetaRoomAtPoint(x, y, id) ? id : -1;
}

void StringRV_EMID(ZELKMachine&, std::string& ids) {
    // Each id brings its own space, the first one too: 1 and 2 give " 1 2".
    for (const int32_t id : GetMap().GetMetaRoomIds()) ids += " " + std::to_string(id);
}

void StringRV_MLOC(ZELKMachine& machine, std::string& location) {
    Point position;
    Size size;
    if (!GetMap().GetMetaRoomLocation(machine.FetchInteger(), position, size)) ThrowRunError(RunError::NoMetaRoom);
    // Position and then size: a metaroom at 0, 100 that is 800 wide and 600 high gives "0 100 800
    // 600".
    location = FormatText("%d %d %d %d", position.x, position.y, size.width, size.height);
}

void Command_META(ZELKMachine& machine) {
    const int32_t id = machine.FetchInteger();
    Point position;
    position.x = machine.FetchInteger();
    position.y = machine.FetchInteger();
    // Read in both cases, though only the world uses it. A camera of the machine's own changes at
    // once.
    const int32_t transition = machine.FetchInteger();
    Camera* const camera = machine.GetCamera();
    if (!camera) {
        if (!GetWorld().SetMetaRoom(id, transition, position.x, position.y)) ThrowRunError(RunError::NoMetaRoom);
        return CheckScriptTime();
    }
    const MetaRoom& metaRoom = GetMetaRoom(id, RunError::NoMetaRoom);
    // With no background there is nothing for this camera to show, so it stays where it is.
    if (metaRoom.background.empty()) return;
    // One negative coordinate is enough to ask for the metaroom's own camera position: 50, -1 does
    // not keep the 50. A position that is given in full first ends a pan under way.
    if (position.x < 0 || position.y < 0)
        position = {RoundToInteger(metaRoom.cameraPosition.x), RoundToInteger(metaRoom.cameraPosition.y)};
    else
        camera->EndPan();
    camera->ChangeMetaRoom(metaRoom.background, Camera::GetArea(metaRoom), position, 0, false);
}

int32_t IntegerRV_META(ZELKMachine& machine) {
    const Camera* const camera = machine.GetCamera();
    // Without a camera the answer is the map's current metaroom. With one, it is the metaroom
    // under the centre of its view, and a centre outside the map is a run error.
    if (!camera) return GetMap().GetCurrentMetaRoomId();
    const Point point = camera->GetCentre();
    const Vector2 centre = {float(point.x), float(point.y)};
    const Map& map = GetMap();
    if (!(centre.x >= 0 && centre.x < map.GetWidth() && centre.y >= 0 && centre.y < map.GetHeight()))
        ThrowRunError(RunError::NoMetaRoom);
    int32_t id = -1;
    map.FindMetaRoomAtPoint(centre.x, centre.y, id);
    return id;
}

// --- Backgrounds ---

void Command_ADDB(ZELKMachine& machine) {
    const int32_t id = machine.FetchInteger();
    const std::string background = machine.FetchString();
    if (!GetMap().AddMetaRoomBackground(id, background)) ThrowRunError(RunError::CannotAddBackground);
    NoteMissingBackground(background);
}

void Command_BKGD(ZELKMachine& machine) {
    const int32_t id = machine.FetchInteger();
    const std::string background = machine.FetchString();
    const int32_t transition = machine.FetchInteger();
    const MetaRoom* const metaRoom = GetMap().GetMetaRoom(id);
    const bool isKnown = metaRoom && metaRoom->backgrounds.contains(background);
    // A wrapping metaroom is stricter: its background must be one that was added to it, and must
    // pass CoversWidth. Both tests come before the two paths part, so that neither shows a picture
    // that fails them.
    if (metaRoom && metaRoom->wraps && !isKnown) ThrowRunError(RunError::NoBackground);
    if (metaRoom && metaRoom->wraps && !CoversWidth(background, *metaRoom))
        throw ZELKMachineRunError("BKGD: background width does not match the wrapping metaroom");

    if (Camera* const camera = machine.GetCamera()) {
        // The area is that of the metaroom the camera shows now, which need not be the one named
        // by the id. The named one serves only when the camera shows none. An unknown background
        // is ignored on this path.
        const MetaRoom* const shown = GetMap().GetMetaRoom(camera->GetMetaRoomId());
        if (isKnown)
            camera->ChangeMetaRoom(background, Camera::GetArea(shown ? *shown : *metaRoom), camera->GetPosition(), 0,
                                   false);
        return;
    }
    if (!GetMap().SetMetaRoomBackground(id, background)) ThrowRunError(RunError::NoBackground);
    // The map keeps the choice for a metaroom that is not current, and the view is left alone.
    if (id != GetMap().GetCurrentMetaRoomId()) return;
    MainCamera& camera = GetMainCamera();
    World::PrepareTransition(transition);
    camera.ChangeMetaRoomWithTransition(background, Camera::GetArea(*metaRoom), camera.GetPosition(), transition,
                                        false);
    CheckScriptTime();
}

void StringRV_BKGD(ZELKMachine& machine, std::string& background) {
    const int32_t id = machine.FetchInteger();
    // The id has been read already, as the script must go on behind it, but a camera answers for
    // itself. Its file name loses the extension: "hills.blk" gives "hills", and a name without a
    // dot stays whole.
    if (const Camera* const camera = machine.GetCamera()) {
        const std::string& file = camera->GetBackground().GetName();
        background = file.substr(0, file.rfind('.'));
    } else {
        background = GetMetaRoom(id, RunError::NoMetaRoomForBackground).background;
    }
}

void StringRV_BKDS(ZELKMachine& machine, std::string& backgrounds) {
    // The comma goes before each name but the first: two names give "a,b", and no backgrounds add
    // nothing.
    for (const std::string& each : GetMetaRoom(machine.FetchInteger(), RunError::NoMetaRoomOfBackgrounds).backgrounds)
        backgrounds += (backgrounds.empty() ? "" : ",") + each;
}

const RegisterHandlers registration = {
    {"MAPD", Command_MAPD},  {"MAPK", Command_MAPK},   {"MAPW", IntegerRV_MAPW}, {"MAPH", IntegerRV_MAPH},
    {"BRMI", Command_BRMI},  {"ADDM", IntegerRV_ADDM}, {"DELM", Command_DELM},   {"GMAP", IntegerRV_GMAP},
    {"EMID", StringRV_EMID}, {"MLOC", StringRV_MLOC},  {"META", Command_META},   {"META", IntegerRV_META},
    {"ADDB", Command_ADDB},  {"BKGD", Command_BKGD},   {"BKGD", StringRV_BKGD},  {"BKDS", StringRV_BKDS},
};

}  // namespace
