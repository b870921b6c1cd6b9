/*
 * Switches the world's view from one metaroom to another and changes the selected creature,
 * telling agents of both through queued broadcasts. A switch stores the old view position,
 * prepares the transition, and only then makes the new metaroom current and moves the camera. Both
 * broadcasts carry the new value and the previous one.
 */
#include "agents/manager/AgentManager.h"
#include "agents/ScriptEvents.h"
#include "common/Numbers.h"
#include "common/UserSettings.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/DisplayEngine.h"
#include "world/map/Map.h"
#include "world/World.h"

void World::PrepareTransition(int32_t transition) {
    MainCamera& camera = GetMainCamera();
    if (transition < 1 || transition > 6 || !theUserSettings.myScreenTransitions || camera.DrawsWithoutPresenting())
        return;
    camera.Render(true, false);
    GetDisplayEngine().BeginTransition();
}

bool World::SetMetaRoom(int32_t metaRoomId, int32_t transition, int32_t viewX, int32_t viewY, bool isCentred) {
    MainCamera& camera = GetMainCamera();
    const int32_t previousId = map->GetCurrentMetaRoomId();
    // The position is kept in the metaroom being left, so that a later switch back with a negative
    // viewX or viewY finds it again.
    if (MetaRoom* const previous = map->GetMetaRoom(previousId)) {
        const Point view = camera.GetPosition();
        previous->cameraPosition = {float(view.x), float(view.y)};
    }
    PrepareTransition(transition);

    const MetaRoom* const metaRoom = map->GetMetaRoom(metaRoomId);
    if (!metaRoom) return false;
    map->SetCurrentMetaRoomId(metaRoomId);
    if (!metaRoom->background.empty()) {
        Point view = {viewX, viewY};
        // One negative coordinate discards both: (-1, 300) uses the stored position.
        if (viewX < 0 || viewY < 0)
            view = {RoundToInteger(metaRoom->cameraPosition.x), RoundToInteger(metaRoom->cameraPosition.y)};
        else
            camera.EndPan();
        camera.ChangeMetaRoomWithTransition(metaRoom->background, Camera::GetArea(*metaRoom), view, transition,
                                            isCentred);
    }
    UpdateMusic(true);
    // Choosing the current metaroom again still renews the music, but sends no broadcast.
    if (metaRoomId != previousId)
        GetAgentManager().QueueBroadcast(ScriptEvent::MetaRoomChanged, ZELKVar(AgentHandle()), ZELKVar(metaRoomId),
                                         ZELKVar(previousId));
    return true;
}

void World::SetSelectedCreature(const AgentHandle& creature) {
    // Taken before the assignment, which would otherwise lose the old creature.
    const ZELKVar previous(selectedCreature);
    selectedCreature = creature;
    GetAgentManager().QueueBroadcast(ScriptEvent::SelectedCreatureChanged, ZELKVar(AgentHandle()),
                                     ZELKVar(selectedCreature), previous);
}
