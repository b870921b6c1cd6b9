#include <algorithm>
#include <cmath>
#include <limits>

#include "common/Catalogue.h"
#include "common/Numbers.h"
#include "world/map/Map.h"

// Heat, light, smells and whatever else a game keeps in its rooms. Ordinary properties change in steps, one property in
// all rooms at a time; navigable ones are sums of emissions and change with those only.

static bool IsProperty(int32_t index) {
    return uint32_t(index) < Room::PropertyCount;
}

bool Map::IsNavigableProperty(int32_t index) {
    // The set belongs to the game and stays for the life of the process. Without the first tag there is no game.
    static const auto isNavigable = [] {
        std::array<bool, Room::PropertyCount> flags{};
        const auto addAll = [&](const char* tag) {
            for (int32_t i = 0; i < theCatalogue.GetCount(tag); ++i) {
                const int32_t property = ReadInteger(theCatalogue.GetText(tag, i));
                if (IsProperty(property)) flags[property] = true;
            }
        };
        addAll("Navigable CA Indices");
        if (theCatalogue.HasTag("Super-Navigable CA Indices")) addAll("Super-Navigable CA Indices");
        return flags;
    }();
    return IsProperty(index) && isNavigable[index];
}

// A navigable value is a sum without limit; seen from outside it lies between 0 and 1.
static float SquashNavigable(float value) {
    return value < 0 ? 0 : 1 - 1 / (value + 1);
}

// The hottest loops of the map: several properties on every other tick, each over all rooms and doors. Everything that
// stays the same between two steps is laid out in arrays beforehand, in the order in which it is summed up.
void Map::StepRoomProperties() {
    const int32_t property = nextPropertyIndex;
    nextPropertyIndex = (property + 1) % Room::PropertyCount;
    if (!propertiesInUse[property] || IsNavigableProperty(property)) return;
    if (!isStepLaidOut) LayOutPropertyStep();

    for (size_t i = 0; i < stepRooms.size(); ++i) {
        RoomProperty& entry = stepRecords[i]->properties[property];
        const PropertyRates& rate = rates[size_t(stepRecords[i]->type) * Room::PropertyCount + property];
        const float emitted = 1 - 1 / (std::max(0.0f, entry.pendingEmission) + 1);
        const float change = entry.value > emitted ? rate.loss : rate.gain;
        const float level = emitted * change + entry.value * (1 - change);
        // What is no number would spread to all rooms, and stay there for ever. Rates may lead to it, and a diffusion
        // below 0 has no root.
        stepRooms[i].level = std::isfinite(level) ? level : 0;
        stepRooms[i].value = 0;
        stepRooms[i].rootOfDiffusion = rate.rootOfDiffusion > 0 ? rate.rootOfDiffusion : 0;
        entry.earlierValue = entry.previousValue;
        entry.previousValue = entry.value;
        entry.pendingEmission = 0;
    }
    for (const StepExchange& exchange : stepExchanges) {
        StepRoom& first = stepRooms[exchange.first];
        StepRoom& second = stepRooms[exchange.second];
        const float mixing = first.rootOfDiffusion * second.rootOfDiffusion;
        const float mixed = (first.level + second.level) * 0.5f * mixing;
        first.value += (mixed + first.level * (1 - mixing)) * exchange.firstRate;
        second.value += (mixed + second.level * (1 - mixing)) * exchange.secondRate;
    }
    for (size_t i = 0; i < stepRooms.size(); ++i)
        stepRecords[i]->properties[property].value = stepRooms[i].value + stepRooms[i].keptShare * stepRooms[i].level;
}

void Map::LayOutPropertyStep() {
    std::vector<int32_t> places(rooms.size());
    stepRecords.clear();
    stepRooms.clear();
    stepExchanges.clear();
    for (const int32_t id : roomIds) {
        places[id] = int32_t(stepRecords.size());
        stepRecords.push_back(GetRoom(id));
        stepRooms.push_back({0, 0, 0, 1 - GetRoom(id)->transferTotal});
    }
    const auto add = [&](const auto& connection) {
        if (connection.firstRate == 0 && connection.secondRate == 0) return;
        stepExchanges.push_back({places[connection.firstRoomId], places[connection.secondRoomId], connection.firstRate,
                                 connection.secondRate});
    };
    for (const auto& link : links) add(*link);
    for (const auto& door : doors) {
        // Of the two doors of a seam only one counts, and none when the seam leads back into the same room.
        const bool counts = !door->IsSeam() || (door->seamOffset <= 0 && door->firstRoomId != door->secondRoomId);
        if (door->IsShared() && counts) add(*door);
    }
    isStepLaidOut = true;
}

const PropertyRates* Map::GetPropertyRates(int32_t roomType, int32_t index) const {
    if (uint32_t(roomType) >= Room::TypeCount || !IsProperty(index)) return nullptr;
    return &rates[size_t(roomType) * Room::PropertyCount + size_t(index)];
}

bool Map::SetPropertyRates(int32_t roomType, int32_t index, float gain, float loss, float diffusion) {
    if (!GetPropertyRates(roomType, index)) return false;
    rates[size_t(roomType) * Room::PropertyCount + size_t(index)] = {gain, loss, diffusion, std::sqrt(diffusion)};
    if (gain != 0 || loss != 0 || diffusion != 0) propertiesInUse[index] = true;
    return true;
}

bool Map::GetRoomProperty(int32_t roomId, int32_t index, float& value) const {
    const Room* const room = GetRoom(roomId);
    if (!room || !IsProperty(index)) return false;
    value = room->properties[index].value;
    if (IsNavigableProperty(index)) value = SquashNavigable(value);
    return true;
}

bool Map::SetRoomProperty(int32_t roomId, int32_t index, float value) {
    Room* const room = GetRoom(roomId);
    if (!room || !IsProperty(index)) return false;
    room->properties[index].value = value;
    if (IsNavigableProperty(index)) room->properties[index].pendingEmission = 0;
    propertiesInUse[index] = true;
    return true;
}

bool Map::AdjustRoomProperty(int32_t roomId, int32_t index, float change) {
    const Room* const room = GetRoom(roomId);
    if (!room || !IsProperty(index) || IsNavigableProperty(index)) return false;
    // Unlike a clamp, these take what is no number for 0.
    return SetRoomProperty(roomId, index, std::fmin(std::fmax(room->properties[index].value + change, 0.0f), 1.0f));
}

bool Map::AddPendingEmission(int32_t roomId, int32_t index, float amount) {
    Room* const room = GetRoom(roomId);
    if (!room || !IsProperty(index) || IsNavigableProperty(index)) return false;
    room->properties[index].pendingEmission += amount;
    propertiesInUse[index] = true;
    return true;
}

bool Map::ReadPropertyWithoutOwnEmission(int32_t roomId, int32_t index, float ownAmount, float& value) const {
    const Room* const room = GetRoom(roomId);
    if (!room || !IsNavigableProperty(index)) return false;
    value = SquashNavigable(room->properties[index].value - 10 * ownAmount);
    return true;
}

void Map::ClearNavigableProperties() {
    for (int32_t property = 0; property < Room::PropertyCount; ++property) {
        if (!IsNavigableProperty(property)) continue;
        for (const int32_t id : roomIds) GetRoom(id)->properties[property] = {};
    }
}

// Equal neighbours never replace the one that was found first.
template <typename IsBetter>
bool Map::FindBestNeighbour(int32_t roomId, int32_t index, int32_t directions, int32_t& foundId,
                            IsBetter isBetter) const {
    const Room* const room = GetRoom(roomId);
    if (!room) return false;
    foundId = roomId;
    float best = 0;
    if (!GetRoomProperty(roomId, index, best)) return true;
    const auto consider = [&](int32_t id) {
        float value = 0;
        if (!GetRoomProperty(id, index, value) || !isBetter(value, best)) return;
        best = value;
        foundId = id;
    };
    if (directions == 0) {
        for (const int32_t id : room->mainNeighbours) consider(id);
        return true;
    }
    for (const int32_t id : room->neighbours) consider(id);
    if (directions == 2)
        for (const Link* const link : room->links) consider(link->GetOtherRoomId(roomId));
    return true;
}

bool Map::FindHighestNeighbour(int32_t roomId, int32_t index, int32_t directions, int32_t& foundId) const {
    return FindBestNeighbour(roomId, index, directions, foundId, std::greater<float>());
}

bool Map::FindLowestNeighbour(int32_t roomId, int32_t index, int32_t directions, int32_t& foundId) const {
    return FindBestNeighbour(roomId, index, directions, foundId, std::less<float>());
}
