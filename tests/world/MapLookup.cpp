/*
 * Checks which room or metaroom a map finds at a point, above all on edges, on slopes and beside a
 * metaroom that wraps. The two helpers of the fixture turn a failed search into a negative number,
 * so that each expectation is a single comparison. The last test also checks distances, which take
 * the shorter way across the seam.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "tests/world/MapTest.h"

namespace {

class MapLookup : public MapTest {
  protected:
    int32_t FindRoom(float x, float y) const {
        RoomsAtPoint found;
        return map.FindRoomsAtPoint({x, y}, found) ? found.chosenId : -1;
    }
    int32_t FindMetaRoom(float x, float y) const {
        // The result tells a failed search, -3, from one that succeeds without setting an id, -2.
        int32_t id = -2;
        return map.FindMetaRoomAtPoint(x, y, id) ? id : -3;
    }
};

TEST_F(MapLookup, FindsTheRoomBetweenItsCeilingAndItsFloor) {
    map.SetSize(2000, 1000);
    const int32_t metaRoom = AddMetaRoom(100, 100, 1000, 500);
    // At x = 200, halfway, the ceiling lies at 150 and the floor at 350. Both edges belong to the
    // room, with a tolerance that covers 0.00005 but not 0.1.
    const int32_t sloped = AddRoom(metaRoom, 100, 300, 200, 100, 300, 400);
    EXPECT_EQ(FindRoom(200, 150), sloped);
    EXPECT_EQ(FindRoom(200, 150 - 0.00005f), sloped);
    EXPECT_EQ(FindRoom(200, 149.9f), -1);
    EXPECT_EQ(FindRoom(200, 350), sloped);
    EXPECT_EQ(FindRoom(200, 350.1f), -1);
    EXPECT_EQ(FindRoom(99, 250), -1);
    EXPECT_EQ(FindRoom(301, 250), -1);
    EXPECT_EQ(FindRoom(std::nanf(""), 250), -1);
}

TEST_F(MapLookup, GivesPointsOnABorderToOneRoom) {
    map.SetSize(2000, 1000);
    const int32_t metaRoom = AddMetaRoom(0, 0, 1000, 500);
    const int32_t upper = AddBox(metaRoom, 0, 0, 200, 100);
    const int32_t lower = AddBox(metaRoom, 0, 100, 200, 200);
    RoomsAtPoint found;
    ASSERT_TRUE(map.FindRoomsAtPoint({100, 100}, found));
    // Both rooms are reported, but only one is chosen, so that a body on the border has a definite
    // room.
    EXPECT_EQ(found.count, 2);
    EXPECT_EQ(found.chosenId, upper);
    EXPECT_EQ(FindRoom(100, 150), lower);
}

// The lower room stands a pixel too low, so that the upper one reaches down to it, into another cell of the grid.
TEST_F(MapLookup, FindsRoomsBetweenNeighboursOutOfLine) {
    map.SetSize(2000, 1000);
    const int32_t metaRoom = AddMetaRoom(0, 0, 1000, 500);
    const int32_t upper = AddBox(metaRoom, 0, 0, 200, 300);
    AddBox(metaRoom, 0, 301, 200, 400);
    // The point is below the floor at 300 and above the next ceiling at 301. Without a neighbour
    // there, as under the sloped room, it would belong to none.
    EXPECT_EQ(FindRoom(100, 300.6f), upper);
}

TEST_F(MapLookup, FindsMetaRoomsInsideTheMapOnly) {
    map.SetSize(2000, 1000);
    const int32_t left = AddMetaRoom(0, 0, 1000, 500);
    const int32_t right = AddMetaRoom(1000, 0, 900, 500);
    EXPECT_EQ(FindMetaRoom(999.9f, 0), left);
    // A metaroom owns its left edge but not its right one, so neighbours do not both claim x =
    // 1000. The bottom edge is outside too.
    EXPECT_EQ(FindMetaRoom(1000, 0), right);
    EXPECT_EQ(FindMetaRoom(1000, 500), -3);
    EXPECT_EQ(FindMetaRoom(2000, 0), -3);
    EXPECT_EQ(FindMetaRoom(-1, 0), -3);
    EXPECT_EQ(FindMetaRoom(std::nanf(""), 0), -3);
}

TEST_F(MapLookup, FoldsWhatLiesBesideAWrappingMetaRoom) {
    map.SetSize(5000, 1000);
    const int32_t metaRoom = AddMetaRoom(0, 0, 1000, 500);
    const int32_t left = AddBox(metaRoom, 0, 0, 600, 500);
    const int32_t right = AddBox(metaRoom, 600, 0, 1000, 500);
    ASSERT_TRUE(map.SetMetaRoomWrap(metaRoom, true));

    RoomsAtPoint found;
    // With a width of 1000, 2500 folds to 500 and -250 to 750.
    for (const auto& [x, room] : {std::pair(2500.0f, left), {-250.0f, right}, {750.0f, right}}) {
        ASSERT_TRUE(map.FindRoomsAtPointInMetaRoom(metaRoom, {x, 100}, found)) << x;
        EXPECT_EQ(found.chosenId, room) << x;
    }
    // Only x is folded; y = 500 is outside the metaroom, even though the room reaches down to it.
    EXPECT_FALSE(map.FindRoomsAtPointInMetaRoom(metaRoom, {100, 500}, found));
    EXPECT_FALSE(map.FindRoomsAtPointInMetaRoom(metaRoom + 1, {100, 100}, found));

    // Across the seam it is 50 + 50 to the right, against 900 to the left.
    EXPECT_EQ(map.WrappedDeltaX(metaRoom, 950, 50), 100);
    EXPECT_EQ(map.WrappedDeltaX(metaRoom, 50, 950), -100);
    EXPECT_EQ(map.WrappedDeltaX(-1, 50, 950), 900);
    EXPECT_EQ(map.WrappedDeltaXBetweenPoints({950, 10}, {50, 10}, 950, 50), 100);
    // The second point lies below the metaroom, so the plain difference counts.
    EXPECT_EQ(map.WrappedDeltaXBetweenPoints({950, 10}, {50, 800}, 950, 50), -900);
}

}  // namespace
