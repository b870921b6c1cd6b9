/*
 * Gives off a property, such as a smell, into the room where the agent is. RequestEmission notes
 * what is wanted, and EmitProperty, called again and again, puts it into effect. A registered
 * emission stays with its room until revoked; any other is added afresh shortly before the map
 * updates that property.
 */
#include "agents/Agent.h"
#include "world/map/Map.h"
#include "world/World.h"

void Agent::EmitProperty() {
    if (emissionState == EmissionState::Idle) return;
    const bool hasChanged = emissionState == EmissionState::ChangeRequested;
    if (hasChanged) {
        RevokeEmission();
        appliedEmission = requestedEmission;
        emissionState = appliedEmission.property < 0 ? EmissionState::Idle : EmissionState::Emitting;
        if (emissionState == EmissionState::Idle) return;
    }

    Map& map = theWorld->GetMap();
    if (appliedEmission.isRegistered) {
        const int32_t roomId = GetRoom();
        const Room* const room = map.GetRoom(roomId);
        // The serial tells a room from a later one with the same id.
        const uint64_t serial = room ? room->serial : 0;
        if (roomId == appliedEmissionRoom && serial == appliedRoomSerial) return;
        RevokeEmission();
        appliedEmissionRoom = roomId;
        appliedRoomSerial = serial;
        if (room) map.EmitNavigableProperty(roomId, appliedEmission.property, appliedEmission.amount);
    } else if (!hasChanged) {
        // Only in the last ticks before the map updates the property.
        constexpr int32_t lastTicks = 12;
        // Adding the count keeps the number from going negative. Property 7 with index 2 next
        // gives 5 ticks, so it is emitted.
        const int32_t ticksLeft =
            (appliedEmission.property + Room::PropertyCount - map.GetNextPropertyIndex()) % Room::PropertyCount;
        if (ticksLeft <= lastTicks) EmitOnce();
    }
}

void Agent::EmitOnce() const {
    if (emissionState == EmissionState::Emitting && !appliedEmission.isRegistered)
        theWorld->GetMap().AddPendingEmission(GetRoom(), appliedEmission.property, appliedEmission.amount);
}

void Agent::RequestEmission(int32_t property, float amount) {
    if (requestedEmission.property == property && requestedEmission.amount == amount) return;
    requestedEmission = {property, amount, Map::IsNavigableProperty(property)};
    emissionState = EmissionState::ChangeRequested;
}

// Forgets the old emission without subtracting it, then registers at once.
void Agent::RenewEmission() {
    if (!requestedEmission.isRegistered) return;
    appliedEmission = {};
    appliedEmissionRoom = -1;
    emissionState = EmissionState::ChangeRequested;
    EmitProperty();
}

// Takes an emission back by emitting the negative amount in the room that had it.
void Agent::RevokeEmission() {
    Map* const map = appliedEmission.isRegistered && theWorld ? &theWorld->GetMap() : nullptr;
    const Room* const room = map ? map->GetRoom(appliedEmissionRoom) : nullptr;
    // One that was made in its place since has nothing of it.
    if (room && room->serial == appliedRoomSerial)
        map->EmitNavigableProperty(appliedEmissionRoom, appliedEmission.property, -appliedEmission.amount);
    appliedEmissionRoom = -1;
    appliedRoomSerial = 0;
}
