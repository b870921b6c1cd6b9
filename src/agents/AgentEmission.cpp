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
        const int32_t room = GetRoom();
        if (room == appliedEmissionRoom) return;
        RevokeEmission();
        appliedEmissionRoom = room;
        if (room >= 0) map.EmitNavigableProperty(room, appliedEmission.property, appliedEmission.amount);
    } else if (!hasChanged) {
        // Only in the last ticks before the map updates the property.
        constexpr int32_t lastTicks = 12;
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

void Agent::RenewEmission() {
    if (!requestedEmission.isRegistered) return;
    appliedEmission = {};
    appliedEmissionRoom = -1;
    emissionState = EmissionState::ChangeRequested;
    EmitProperty();
}

void Agent::RevokeEmission() {
    if (appliedEmission.isRegistered && appliedEmissionRoom >= 0 && theWorld)
        theWorld->GetMap().EmitNavigableProperty(appliedEmissionRoom, appliedEmission.property,
                                                 -appliedEmission.amount);
    appliedEmissionRoom = -1;
}
