/*
 * Checks whether a map can tell that a box or a two-footed stance fits at a place, and whether it
 * finds a free place near a given one. Every test starts from the fixture's empty metaroom, adds
 * its rooms, and then asks with the permeability that closed doors are judged by.
 */
#include <gtest/gtest.h>

#include "tests/world/MapTest.h"
#include "world/map/SweepContact.h"

namespace {

// Boxes here are 11 wide and high.
class MapClearance : public MapTest {
  protected:
    MapClearance() {
        map.SetSize(4000, 2000);
        metaRoom = AddMetaRoom(0, 0, 1000, 1000);
    }
    bool IsClear(Vector2 topLeft, int32_t permeability = 60) {
        return map.IsShapeClear(ShapeOutline::OfBox(topLeft, 11, 11), permeability, metaRoom);
    }

    int32_t metaRoom;
};

TEST_F(MapClearance, BodiesFitWhereNoClosedDoorCrossesThem) {
    const int32_t left = AddBox(metaRoom, 100, 100, 200, 200);
    const int32_t right = AddBox(metaRoom, 200, 100, 300, 200);
    ASSERT_TRUE(map.SetDoorPermeability(left, right, 50));
    EXPECT_TRUE(IsClear({150, 150}));
    // A box of 11 reaches 10 beyond its top left corner, so from 189.5 it ends at 199.5, just
    // above the floor at 200.
    EXPECT_TRUE(IsClear({150, 189.5f}));
    EXPECT_FALSE(IsClear({150, 190}));  // it touches the floor
    EXPECT_FALSE(IsClear({50, 150}));
    EXPECT_TRUE(IsClear({195, 150}, 50));
    // The box spans 195 to 205 and so the door at 200, which lets through what asks for at most
    // its own 50.
    EXPECT_FALSE(IsClear({195, 150}, 51));

    const auto isClear = [&](const StanceFrame& stance) {
        return map.IsShapeClear(ShapeOutline::OfStance(stance), 60, metaRoom);
    };
    EXPECT_FALSE(isClear({{150, 200}, {170, 200}, 150}));
    EXPECT_TRUE(isClear({{150, 195}, {170, 195}, 150}));
    EXPECT_FALSE(isClear({{150, 195}, {170, 195}, 90}));
}

TEST_F(MapClearance, BodiesAcrossTheSeamMeetTheDoorsOfBothEdges) {
    AddBox(metaRoom, 0, 0, 6, 500);
    AddBox(metaRoom, 10, 0, 500, 500);
    AddBox(metaRoom, 500, 0, 1000, 500);
    ASSERT_TRUE(map.SetMetaRoomWrap(metaRoom, true));
    EXPECT_TRUE(IsClear({994, 100}));
    // 997 + 10 is 1007, which folds to 7, past the wall at 6. From 994 the box ends at 4 and fits.
    EXPECT_FALSE(IsClear({997, 100}));
    EXPECT_TRUE(IsClear({-6, 100}));
    EXPECT_FALSE(IsClear({-3, 100}));
}

TEST_F(MapClearance, TheSearchTakesTheFirstFreePlaceInItsOrder) {
    AddBox(metaRoom, 100, 100, 300, 200);
    AddBox(metaRoom, 100, 210, 300, 400);
    struct Case {
        Vector2 start, found;
    };
    // Places lie multiples of 5 from the start. From 196 a rise of 5 would end at 201, through the
    // floor; a rise of 10 ends at 196.
    for (const auto& [start, found] : {Case{{150, 150}, {150, 145}},    // free already, and moved all the same
                                       Case{{150, 196}, {150, 186}},    // the second try
                                       Case{{320, 150}, {285, 145}},    // beside the room
                                       Case{{150, 98}, {150, 103}},     // nothing above it
                                       Case{{305, 60}, {285, 105}}}) {  // nor beside it
        Vector2 place;
        ASSERT_TRUE(map.FindClearPlaceForBox(start, 11, 11, 60, metaRoom, place)) << start.x << " " << start.y;
        EXPECT_EQ(place, found);
    }
    Vector2 place = {1, 2};
    EXPECT_FALSE(map.FindClearPlaceForBox({3000, 150}, 11, 11, 60, metaRoom, place));
    // A failed search leaves the caller's place as it was.
    EXPECT_EQ(place, Vector2(1, 2));

    const StanceFrame stance = {{150, 203}, {170, 205}, 160};
    ASSERT_TRUE(map.FindClearPlaceForStance(stance, true, 60, metaRoom, place));
    // Both feet rise by 10, as 5 would leave the second one on the floor at 200. The flag picks
    // the foot whose place is returned.
    EXPECT_EQ(place, Vector2(170, 195));
    ASSERT_TRUE(map.FindClearPlaceForStance(stance, false, 60, metaRoom, place));
    EXPECT_EQ(place, Vector2(150, 193));
}

}  // namespace
