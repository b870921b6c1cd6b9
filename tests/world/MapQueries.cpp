/*
 * Checks the queries that gather rooms for a body or a view and those that then work on such a
 * list. Rooms come with an offset, by which one beyond the seam of a wrapping metaroom has to be
 * shifted to lie beside the others. Wall and floor queries take the gathered list instead of
 * searching the map themselves, so their tests can build it by hand. Results are written to a
 * variable of the caller, which the tests reuse to show that old contents are replaced.
 */
#include <gmock/gmock.h>

#include <limits>

#include "tests/world/MapTest.h"

using testing::ElementsAre;

namespace {

class MapQueries : public MapTest {
  protected:
    MapQueries() {
        map.SetSize(4000, 2000);
        metaRoom = AddMetaRoom(0, 0, 1000, 500);
    }

    int32_t metaRoom;
};

// Their ids, and their offsets if there are any.
std::vector<int32_t> GetIds(const std::vector<RoomWithOffset>& rooms) {
    std::vector<int32_t> ids;
    for (const auto& [room, offset] : rooms) {
        ids.push_back(room->id);
        // The offset follows its id in the same list, so {0, 1000, 1} means room 0 shifted by 1000
        // and room 1 in place.
        if (offset != 0) ids.push_back(int32_t(offset));
    }
    return ids;
}

TEST_F(MapQueries, GatherTheNextRoomsOnBothSides) {
    for (int32_t x = 0; x < 700; x += 100) AddBox(metaRoom, x, 100, x + 100, 200);
    std::vector<RoomWithOffset> gathered;
    map.GatherRoomsAroundPoint({250, 150}, gathered);
    // First the room at the point, then up to two on its left, each farther than the last, then
    // those on its right.
    EXPECT_THAT(GetIds(gathered), ElementsAre(2, 1, 0, 3, 4));
    map.GatherRoomsAroundPoint({50, 150}, gathered);
    EXPECT_THAT(GetIds(gathered), ElementsAre(0, 1, 2));
    map.GatherRoomsAroundPoint({300, 150}, gathered);
    // On a border both rooms come first, followed by one more on each side.
    EXPECT_THAT(GetIds(gathered), ElementsAre(2, 3, 1, 4));
    map.GatherRoomsAroundPoint({300, 250}, gathered);
    EXPECT_TRUE(gathered.empty());
}

TEST_F(MapQueries, SeeRoomsAcrossTheSeamShifted) {
    AddBox(metaRoom, 0, 0, 400, 500);
    AddBox(metaRoom, 400, 0, 1000, 500);
    std::vector<RoomWithOffset> gathered;
    map.GatherWrappedRooms(metaRoom, {990, 10, 1010, 20}, gathered);
    EXPECT_TRUE(gathered.empty());
    ASSERT_TRUE(map.SetMetaRoomWrap(metaRoom, true));
    map.GatherWrappedRooms(metaRoom, {990, 10, 1010, 20}, gathered);
    // The view reaches from 990 over the seam at 1000 to 1010, where room 0 appears again. The
    // order is left open.
    EXPECT_THAT(GetIds(gathered), testing::UnorderedElementsAre(0, 1000, 1));
    map.GatherWrappedRooms(metaRoom, {0, 10, 5'000'000, 20}, gathered);
    // A view 5000 times as wide as the metaroom gives nothing, instead of thousands of copies.
    EXPECT_TRUE(gathered.empty());
}

TEST_F(MapQueries, TellWhereAViewSeesThingsOfAWrappingMetaRoom) {
    constexpr float infinite = std::numeric_limits<float>::infinity();
    std::vector<float> offsets;
    EXPECT_TRUE(map.WrapRepeatOffsets(metaRoom, 950, 1050, 0, 800, offsets));
    // True with no offsets means that the thing is not in view; false is kept for questions that
    // have no answer.
    EXPECT_TRUE(offsets.empty());
    EXPECT_TRUE(map.WrapRepeatOffsets(metaRoom, 750, 850, 0, 800, offsets));
    EXPECT_THAT(offsets, ElementsAre(0));
    AddBox(metaRoom, 0, 0, 1000, 500);
    ASSERT_TRUE(map.SetMetaRoomWrap(metaRoom, true));
    EXPECT_TRUE(map.WrapRepeatOffsets(metaRoom, 950, 1050, 0, 800, offsets));
    // Shifted by -1000 the thing spans -50 to 50, and so enters the view from 0 to 800.
    EXPECT_THAT(offsets, ElementsAre(-1000));
    EXPECT_TRUE(map.WrapRepeatOffsets(metaRoom, 950, 1050, 900, 1100, offsets));
    EXPECT_THAT(offsets, ElementsAre(0));
    EXPECT_TRUE(map.WrapRepeatOffsets(metaRoom, 10, 20, 0, 2015, offsets));
    // The last copy spans 2010 to 2020, and is listed although the view ends at 2015.
    EXPECT_THAT(offsets, ElementsAre(0, 1000, 2000));
    EXPECT_FALSE(map.WrapRepeatOffsets(metaRoom, 10, 20, 0, infinite, offsets));
    EXPECT_FALSE(map.WrapRepeatOffsets(metaRoom + 1, 10, 20, 0, 100, offsets));
}

TEST_F(MapQueries, PushWalkersOutOfWalls) {
    const int32_t left = AddBox(metaRoom, 100, 100, 200, 200);
    const int32_t right = AddBox(metaRoom, 200, 100, 300, 200);
    ASSERT_TRUE(map.SetDoorPermeability(left, right, 50));
    const std::vector<RoomWithOffset> rooms = {{map.GetRoom(left)}, {map.GetRoom(right)}};
    float shift = 0;
    const auto find = [&](float from, float to, int32_t permeability, bool towardsRight) {
        return map.FindWallPushOut(rooms, permeability, {from, 120, to, 180}, towardsRight, shift);
    };
    ASSERT_TRUE(find(170, 220, 51, false));
    // Going left, the left edge is moved from 170 to 200.1, just right of the door; going right,
    // the right edge is moved from 220 to 199.9.
    EXPECT_FLOAT_EQ(shift, 30.1f);
    ASSERT_TRUE(find(170, 220, 51, true));
    EXPECT_FLOAT_EQ(shift, -20.1f);
    EXPECT_FALSE(find(170, 220, 50, false));
    // Of two walls the one that is met first, walking that way.
    ASSERT_TRUE(find(90, 220, 51, false));
    // The left edge goes from 90 to 100.1. The wall at 200 is still spanned after that, as one
    // answer deals with one wall.
    EXPECT_FLOAT_EQ(shift, 10.1f);
}

TEST_F(MapQueries, PutFeetOnTheFloor) {
    const int32_t slope = AddRoom(metaRoom, 0, 100, 0, 0, 100, 150);
    const int32_t flat = AddRoom(metaRoom, 100, 200, 0, 0, 150, 150);
    const std::vector<RoomWithOffset> rooms = {{map.GetRoom(slope)}, {map.GetRoom(flat)}};
    const Door* const slopeFloor = map.GetRoom(slope)->sideDoors[FloorSide][0];
    const Door* const flatFloor = map.GetRoom(flat)->sideDoors[FloorSide][0];
    struct Case {
        Vector2 first, second;
        bool prefersLater;
        Vector2 point;
        const Door* floor;
        bool isSecond;
    };
    // A foot is put 0.1 above the floor, and only if that lies at most 50 below it. The slope
    // falls from 100 to 150, so at x = 50 it is at 125. In the third case the first foot is 65
    // above it and the second 45, so the second counts, moved by 10 from 60 to 50. In the last
    // case 195 becomes 205, past the end of the floor at 200.
    for (const Case& any : {
             Case{{50, 120}, {60, 100}, false, {50, 124.9f}, slopeFloor, false},  // the foot that is nearer to it
             Case{{50, 100}, {60, 120}, false, {60, 129.9f}, slopeFloor, true},
             Case{{50, 60}, {60, 85}, false, {50, 124.9f}, slopeFloor, true},  // after a step towards the other foot
             Case{{50, 60}, {60, 60}, false, {50, 60}, nullptr, false},        // too deep below both
             Case{{100, 140}, {100, 140}, false, {100, 149.9f}, slopeFloor, false},
             Case{{100, 140}, {100, 140}, true, {100, 149.9f}, flatFloor, false},
             Case{{195, 140}, {203, 140}, false, {205, 140}, nullptr, false},  // over the end
         }) {
        FloorUnderFeet found;
        map.FindFloorUnderFeet(any.first, any.second, rooms, 50, any.prefersLater, found);
        SCOPED_TRACE(testing::PrintToString(std::pair(any.first.x, any.first.y)));
        EXPECT_FLOAT_EQ(found.point.x, any.point.x);
        EXPECT_FLOAT_EQ(found.point.y, any.point.y);
        EXPECT_EQ(found.floor, any.floor);
        EXPECT_EQ(found.isSecondFoot, any.isSecond);
        // Without a floor the flag is set, and the point is still filled in.
        EXPECT_EQ(found.hasNoFloor, any.floor == nullptr);
    }
}

// The floor that counts is the one on which the foot stands, not a lower one that begins farther left.
TEST_F(MapQueries, TakeTheHighestFloor) {
    const int32_t lower = AddBox(metaRoom, 0, 0, 300, 150);
    const int32_t upper = AddRoom(metaRoom, 100, 200, 0, 0, 120, 130);
    const std::vector<RoomWithOffset> rooms = {{map.GetRoom(lower)}, {map.GetRoom(upper)}};
    FloorUnderFeet found;
    // At x = 150 the sloping floor lies at 125 and the lower one at 150. Both are within 50 of the
    // foot, and the lower room comes first in the list, so neither reach nor order may decide.
    map.FindFloorUnderFeet({150, 120}, {150, 120}, rooms, 50, false, found);
    EXPECT_EQ(found.floor, map.GetRoom(upper)->sideDoors[FloorSide][0]);
    EXPECT_FLOAT_EQ(found.point.y, 124.9f);
}

}  // namespace
