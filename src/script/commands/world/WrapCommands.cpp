/*
 * Turns the wrapping of a metaroom on or off and measures distances across its seam. Command_WRAP
 * first checks the background or the agents, then has the map make the change, and refreshes the
 * cameras last. Its checks throw before the map is touched, so a refusal by them leaves the
 * metaroom as it was.
 */
#include "script/commands/world/WrapCommands.h"

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "common/Numbers.h"
#include "display/cameras/BackgroundLayer.h"
#include "display/cameras/MainCamera.h"
#include "display/cameras/RemoteCamera.h"
#include "script/commands/Handlers.h"
#include "world/map/Map.h"
#include "world/World.h"

// No background or an image that cannot be set gives false; a missing file is a run error.
bool CoversWidth(const std::string& background, const MetaRoom& metaRoom) {
    if (background.empty()) return false;
    const FilePath file = Camera::ResolveBackgroundFile(background);
    if (!file.Exists()) ThrowRunError(RunError::Message, "There is no background \"" + background + "\"");
    BackgroundLayer layer;
    if (!layer.SetImage(file)) return false;
    layer.UpdateSize();
    // The width is counted in whole tiles, which UpdateSize has to work out first. With tiles of
    // 128, a metaroom of 1000 needs 8 of them, as 7 reach only to 896.
    return layer.tileCount.width * BackgroundLayer::TileSize >= RoundToInteger(metaRoom.width);
}

namespace {

void CheckCanWrap(const MetaRoom& metaRoom) {
    constexpr int32_t tileWidth = 128;
    if (RoundToInteger(metaRoom.width) < tileWidth)
        throw ZELKMachineRunError("WRAP: metaroom is narrower than one background tile");
    // CoversWidth would also return false here; the separate test gives this case its own message.
    if (metaRoom.background.empty()) throw ZELKMachineRunError("WRAP: metaroom has no current background");
    if (!CoversWidth(metaRoom.background, metaRoom))
        throw ZELKMachineRunError("WRAP: background pixel width must exactly match metaroom width");
}

// Whoever stands across the seam would stand in a wall without it.
void CheckNobodyOnSeam(const Map& map, const MetaRoom& metaRoom) {
    const float left = metaRoom.bounds.left, right = left + metaRoom.width;
    GetAgentManager().ForEachAgent([&](const Agent& agent) {
        if (agent.GetMovementStatus() != Agent::Autonomous) return;
        int32_t id = -1;
        const OwnPoint centre = agent.GetCentre();
        // An agent belongs to the metaroom that holds its centre, even if its edges reach beyond.
        if (!map.FindMetaRoomAtPoint(centre.x, centre.y, id) || id != metaRoom.id) return;
        // Touching the right edge counts as crossing: from 0 to 1000, an agent 50 wide is refused
        // at 950 but not at 949.
        if (agent.GetPosition().x < left || agent.GetPosition().x + agent.GetWidth() >= right)
            throw ZELKMachineRunError("WRAP: cannot disable while an agent intersects the seam");
    });
}

// Their views may move about otherwise than before.
void RefreshCameras(int32_t metaRoomId) {
    MainCamera& mainCamera = GetMainCamera();
    const auto refresh = [metaRoomId](Camera& camera) {
        if (camera.GetMetaRoomId() != metaRoomId) return;
        // Moving to the same position lets the camera apply it anew under the changed wrapping,
        // before it is refreshed.
        camera.MoveTo(camera.GetPosition());
        camera.Refresh();
    };
    for (RemoteCamera* const camera : mainCamera.GetRemoteCameras()) refresh(*camera);
    refresh(mainCamera);
    // Done even when the main camera looks at another metaroom, where the lambda returns early.
    mainCamera.Refresh();
}

void Command_WRAP(ZELKMachine& machine) {
    const int32_t id = machine.FetchInteger();
    const bool wraps = machine.FetchInteger() != 0;
    Map& map = GetWorld().GetMap();
    const MetaRoom* const metaRoom = map.GetMetaRoom(id);
    if (!metaRoom) throw ZELKMachineRunError("WRAP: invalid metaroom id");
    if (wraps) {
        // Asking again for wrapping that is already on repeats the check; switching off what is
        // already off needs none.
        CheckCanWrap(*metaRoom);
    } else if (metaRoom->wraps) {
        CheckNobodyOnSeam(map, *metaRoom);
    }
    if (!map.SetMetaRoomWrap(id, wraps))
        throw ZELKMachineRunError("WRAP: boundary geometry cannot form an unambiguous periodic seam");
    RefreshCameras(id);
}

int32_t IntegerRV_WRAP(ZELKMachine& machine) {
    const MetaRoom* const metaRoom = GetWorld().GetMap().GetMetaRoom(machine.FetchInteger());
    // An unknown metaroom counts as one that does not wrap and gives 0.
    return metaRoom && metaRoom->wraps;
}

float FloatRV_WDEL(ZELKMachine& machine) {
    const int32_t id = machine.FetchInteger();
    const float from = machine.FetchFloat();
    const float to = machine.FetchFloat();
    return GetWorld().GetMap().WrappedDeltaX(id, from, to);
}

const RegisterHandlers registration = {{"WRAP", Command_WRAP}, {"WRAP", IntegerRV_WRAP}, {"WDEL", FloatRV_WDEL}};

}  // namespace
