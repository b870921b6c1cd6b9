#pragma once

#include <gtest/gtest.h>

#include <string>

#include "tests/Support.h"
#include "world/map/Map.h"

// An empty map, and the texts that tell the navigable properties: 6, 12 and 13; super-navigable is 40.
class MapTest : public testing::Test {
  protected:
    MapTest();

    // All fail the test when the map refuses.
    int32_t AddMetaRoom(int32_t x, int32_t y, int32_t width, int32_t height);
    int32_t AddRoom(int32_t metaRoomId, int32_t left, int32_t right, int32_t leftCeiling, int32_t rightCeiling,
                    int32_t leftFloor, int32_t rightFloor);
    int32_t AddBox(int32_t metaRoomId, int32_t left, int32_t top, int32_t right, int32_t bottom) {
        return AddRoom(metaRoomId, left, right, top, top, bottom, bottom);
    }
    // The map of a new world: two columns of two rooms with sloped floors; the right ones are parted by a closed door.
    void AddDefaultMap();

    static std::string Save(const Map& saved, int32_t version);
    static bool Load(Map& loaded, const std::string& archive);

    Map map;
};
