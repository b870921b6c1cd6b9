/*
 * Tests what happens when SetMetaRoomWrap joins the left and right edges of a metaroom. The tests
 * lay out rooms, switch the wrap on or off, and read back the doors, neighbours and properties
 * that the map derives from them. Literal ids such as 0 and 2 rely on rooms and metarooms being
 * numbered from zero in the order of adding, so added rooms must keep their order.
 */
#include <algorithm>

#include "tests/world/MapTest.h"

class MapSeams : public MapTest {
  protected:
    std::vector<const Door*> FindDoorsAt(int32_t room, RoomSide side) {
        const auto& doors = map.GetRoom(room)->sideDoors[side];
        std::vector<const Door*> found(doors.begin(), doors.end());
        // Sorted from the top down, so that index 0 means the uppermost door whatever order the
        // room keeps them in.
        std::ranges::sort(found, {}, [](const Door* door) { return door->start.y; });
        return found;
    }
};

TEST_F(MapSeams, JoinTheStretchThatBothEdgesHave) {
    ASSERT_TRUE(map.SetSize(2000, 1000));
    AddMetaRoom(100, 0, 600, 500);
    // The metaroom runs from x 100 to 700. This room covers y 100 to 300 of its left edge and the
    // next one y 200 to 400 of its right edge, so only 200 to 300 can join; the rest stays wall.
    const int32_t left = AddBox(0, 100, 100, 200, 300);
    const int32_t right = AddBox(0, 600, 200, 700, 400);
    // Ends at 699, one pixel short of the edge, and so gets no door across the seam.
    const int32_t shortOfEdge = AddBox(0, 600, 400, 699, 500);
    ASSERT_TRUE(map.SetMetaRoomWrap(0, true));
    EXPECT_EQ(map.GetWrappingMetaRoomCount(), 1);

    const auto atLeft = FindDoorsAt(left, LeftSide);
    const auto atRight = FindDoorsAt(right, RightSide);
    ASSERT_EQ(atLeft.size(), 2u);
    ASSERT_EQ(atRight.size(), 2u);
    EXPECT_EQ(atLeft[0]->bounds, (FloatRect{100, 100, 100, 200}));
    EXPECT_EQ(atLeft[0]->kind, Door::Wall);
    EXPECT_EQ(atLeft[1]->bounds, (FloatRect{100, 200, 100, 300}));
    // The offset leads from this side to the other: 100 + 600 = 700. Seen from the right room it
    // is -600.
    EXPECT_EQ(atLeft[1]->seamOffset, 600);
    EXPECT_EQ(atRight[0]->bounds, (FloatRect{700, 200, 700, 300}));
    EXPECT_EQ(atRight[0]->seamOffset, -600);
    EXPECT_EQ(atRight[1]->kind, Door::Wall);
    EXPECT_EQ(atLeft[1]->seamId, atRight[0]->seamId);
    EXPECT_EQ(map.GetRoom(right)->mainNeighbours[RightSide], left);
    EXPECT_EQ(map.GetRoom(left)->sideNeighbours[LeftSide], std::vector{right});
    EXPECT_EQ(FindDoorsAt(shortOfEdge, RightSide)[0]->kind, Door::Wall);

    ASSERT_TRUE(map.SetMetaRoomWrap(0, false));
    EXPECT_EQ(map.GetWrappingMetaRoomCount(), 0);
    EXPECT_TRUE(map.GetRoom(right)->neighbours == std::vector{shortOfEdge});
    for (const Door* const door : FindDoorsAt(left, LeftSide)) EXPECT_EQ(door->kind, Door::Wall);
}

TEST_F(MapSeams, ADoorSetAcrossTheSeamOutlivesItsRebuilding) {
    AddMetaRoom(0, 0, 300, 300);
    // Rooms 0 and 2 do not touch except across the seam, so the permeability set below can only
    // belong to that door.
    for (int32_t i = 0; i < 3; ++i) AddBox(0, i * 100, 0, i * 100 + 100, 100);
    ASSERT_TRUE(map.SetMetaRoomWrap(0, true));
    ASSERT_TRUE(map.SetDoorPermeability(2, 0, 30));
    // Looks the door up afresh on each call, so no pointer is held across a change of the map.
    const auto getPermeability = [&] { return FindDoorsAt(0, LeftSide)[0]->permeability; };
    EXPECT_EQ(getPermeability(), 30);
    EXPECT_EQ(FindDoorsAt(2, RightSide)[0]->permeability, 30);
    AddBox(0, 100, 100, 200, 200);
    EXPECT_EQ(getPermeability(), 30);
    ASSERT_TRUE(map.SetMetaRoomWrap(0, false));
    // Without the wrap there is only wall here, yet the 30 is kept for the pair of rooms and
    // returns with the seam.
    EXPECT_EQ(getPermeability(), 0);
    ASSERT_TRUE(map.SetMetaRoomWrap(0, true));
    EXPECT_EQ(getPermeability(), 30);
}

TEST_F(MapSeams, ARoomMayMeetItself) {
    AddMetaRoom(0, 0, 300, 100);
    // As wide as its metaroom, so both edges are its own and it becomes its own neighbour. That
    // must not count as an exchange: the total stays 0 and the 0.5 survives three steps.
    const Room& room = *map.GetRoom(AddBox(0, 0, 0, 300, 100));
    ASSERT_TRUE(map.SetMetaRoomWrap(0, true));
    EXPECT_EQ(room.neighbours, std::vector{0});
    EXPECT_EQ(room.transferTotal, 0);
    ASSERT_TRUE(map.SetPropertyRates(0, 2, 0, 0, 1));
    ASSERT_TRUE(map.SetRoomProperty(0, 2, 0.5f));
    for (int32_t i = 0; i < 3; ++i) map.StepRoomProperties();
    EXPECT_EQ(room.properties[2].value, 0.5f);
    ASSERT_TRUE(map.DeleteRoom(0));
    EXPECT_TRUE(map.GetDoors().empty());
}

TEST_F(MapSeams, RefuseEdgesWithOverlappingRooms) {
    AddMetaRoom(0, 0, 127, 500);
    EXPECT_FALSE(map.SetMetaRoomWrap(0, true));  // too narrow
    AddMetaRoom(1000, 0, 300, 500);
    AddBox(1, 1000, 0, 1100, 200);
    AddBox(1, 1200, 0, 1300, 200);
    ASSERT_TRUE(map.SetMetaRoomWrap(1, true));
    const size_t doorCount = map.GetDoors().size();
    // Starts at neither -1 nor a likely id, to show that the refused call itself writes the -1.
    int32_t id = 7;
    EXPECT_FALSE(map.AddRoom(1, 1000, 1100, 100, 100, 300, 300, id));
    EXPECT_EQ(id, -1);
    EXPECT_EQ(map.GetRoomIds().size(), 2u);
    EXPECT_EQ(map.GetDoors().size(), doorCount);
    EXPECT_EQ(map.GetRoom(0)->neighbours, std::vector{1});

    ASSERT_TRUE(map.SetMetaRoomWrap(1, false));
    // The same box is accepted once the wrap is off, but it shares y 100 to 200 of the left edge
    // with room 0, so the wrap is now refused and the flag stays false.
    AddBox(1, 1000, 100, 1100, 300);
    EXPECT_FALSE(map.SetMetaRoomWrap(1, true));
    EXPECT_FALSE(map.GetMetaRoom(1)->wraps);
    EXPECT_FALSE(map.SetMetaRoomWrap(9, true));
}
