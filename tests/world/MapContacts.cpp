/*
 * Checks how moving bodies meet walls, in two settings. The first tests sweep a box or a stance
 * inside a bare rectangle, without a map, and look at the side that is hit and the motion left
 * until then. The others use a map and ask how a motion turns at a point where doors end, which
 * depends on the doors closed to a permeability of 60, on the direction of the motion and on
 * whether the metaroom wraps.
 */
#include <gtest/gtest.h>

#include "tests/world/MapTest.h"
#include "world/map/SweepContact.h"

namespace {

constexpr FloatRect cabin = {100, 100, 200, 150};

TEST(MapContacts, BoxesMeetTheWallsOfACabinTheyMoveTo) {
    struct Case {
        Vector2 motion;
        RoomSide side;
        Vector2 sideDirection, move;
    };
    // A box 11 wide and high.
    for (const auto& [motion, side, sideDirection, move] :
         {Case{{-60, 0}, LeftSide, {0, 50}, {-39.9f, 0}}, Case{{60, 0}, RightSide, {0, 50}, {49.9f, 0}},
          Case{{0, -60}, CeilingSide, {100, 0}, {0, -19.9f}}, Case{{0, 60}, FloorSide, {100, 0}, {0, 19.9f}},
          // Both sides lie ahead, and the floor is nearer.
          Case{{-60, 60}, FloorSide, {100, 0}, {-19.9f, 19.9f}}}) {
        RectContact contact;
        ASSERT_TRUE(SweepBoxInsideRect({140, 120}, 11, 11, motion, cabin, contact));
        EXPECT_EQ(contact.side, side);
        EXPECT_EQ(contact.sideDirection, sideDirection);
        // The box spans 140 to 150 and 120 to 130, and stops 0.1 short of a side: 40 to the left
        // wall become 39.9, and 20 to the floor become 19.9. In the last case the floor cuts both
        // parts of the motion alike, so the body stays on its line.
        EXPECT_NEAR(contact.displacement.x, move.x, 0.001f);
        EXPECT_NEAR(contact.displacement.y, move.y, 0.001f);
    }
    RectContact contact;
    EXPECT_FALSE(SweepBoxInsideRect({140, 120}, 11, 11, {0, 0}, cabin, contact));
    // This motion ends at 160 and 140, still inside, so there is no contact.
    EXPECT_FALSE(SweepBoxInsideRect({140, 120}, 11, 11, {10, 10}, cabin, contact));
}

TEST(MapContacts, StancesLandOnTheFloorOfACabin) {
    RectContact contact;
    ASSERT_TRUE(SweepStanceInsideRect({{130, 140}, {150, 140}, 110}, {0, 30}, cabin, contact));
    EXPECT_TRUE(contact.footOnFloor);
    EXPECT_EQ(contact.foot, 1);
    // The feet would go from 140 to 170, but are held 0.1 above the floor at 150.
    EXPECT_NEAR(contact.position.y, 149.9f, 0.001f);
    ASSERT_TRUE(SweepStanceInsideRect({{130, 140}, {150, 140}, 110}, {-60, 0}, cabin, contact));
    EXPECT_EQ(contact.side, LeftSide);
    EXPECT_FALSE(contact.footOnFloor);
}

// A vehicle travels for long, and its passenger with it; both round their positions.
TEST(MapContacts, PassengersDoNotSinkThroughTheFloorOfACabin) {
    RectContact contact;
    // The lower edge lies at 149.95, inside the gap of 0.1, or at 150.4, already through the
    // floor. Both must count as a contact after no travel, and be set back to 149.9; otherwise the
    // body would fall on out of the cabin.
    for (const float y : {139.95f, 140.4f}) {
        ASSERT_TRUE(SweepBoxInsideRect({140, y}, 11, 11, {0, 1}, cabin, contact)) << y;
        EXPECT_EQ(contact.side, FloorSide);
        EXPECT_LT(contact.squaredDistance, 0.0001f);
        EXPECT_NEAR(contact.position.y, 149.9f, 0.001f);
    }
}

class CornerBounces : public MapTest {
  protected:
    CornerBounces() {
        map.SetSize(4000, 2000);
        metaRoom = AddMetaRoom(1000, 0, 1000, 500);
    }
    // A null axis leaves the choice of what to bounce off to the doors that end at the corner.
    CornerBounce Bounce(Vector2 corner, Vector2 motion, const Vector2* axis = nullptr) {
        CornerBounce bounce;
        map.BounceAtCorner(corner, motion, axis, 60, metaRoom, bounce);
        return bounce;
    }

    int32_t metaRoom;
};

TEST_F(CornerBounces, TakeAllDoorsThatEndThere) {
    const int32_t left = AddBox(metaRoom, 1100, 100, 1300, 200);
    const int32_t right = AddBox(metaRoom, 1300, 100, 1500, 200);

    // On a straight floor, as on the floor itself.
    CornerBounce bounce = Bounce({1300, 200}, {3, 4});
    // Two pieces of floor end here. The door between the rooms does too, but it is open and takes
    // no part.
    EXPECT_FALSE(bounce.isSingle);
    EXPECT_EQ(bounce.motion, Vector2(3, -4));
    EXPECT_EQ(bounce.door.end, Vector2(1500, 200));  // the piece ahead
    EXPECT_EQ(Bounce({1300, 200}, {-3, 4}).door.end, Vector2(1300, 200));

    // In the corner of a room, back to where it came from; the floor counts as hit.
    bounce = Bounce({1500, 200}, {5, 5});
    EXPECT_FALSE(bounce.isSingle);
    EXPECT_NEAR(bounce.motion.x, -5, 0.001f);
    EXPECT_NEAR(bounce.motion.y, -5, 0.001f);
    EXPECT_EQ(bounce.door.orientation, Door::Horizontal);

    // The end of a closed door between two open ones.
    ASSERT_TRUE(map.SetDoorPermeability(left, right, 0));
    const int32_t below = AddBox(metaRoom, 1100, 200, 1500, 400);
    ASSERT_TRUE(map.SetDoorPermeability(left, below, 100));
    ASSERT_TRUE(map.SetDoorPermeability(right, below, 100));
    bounce = Bounce({1300, 200}, {3, -4});
    // Only the door between left and right is closed to 60. Its lower end is hit from below, so
    // the motion turns back vertically, though a vertical wall would otherwise reverse x.
    EXPECT_TRUE(bounce.isSingle);
    EXPECT_EQ(bounce.door.orientation, Door::Vertical);
    EXPECT_EQ(bounce.motion, Vector2(3, 4));
    const Vector2 edge = {5, 5};
    // A given axis replaces the doors: mirrored on the diagonal, (3, -4) swaps its parts.
    EXPECT_EQ(Bounce({1300, 200}, {3, -4}, &edge).motion, Vector2(-4, 3));
}

TEST_F(CornerBounces, TurnBackWhereNoDoorEnds) {
    AddBox(metaRoom, 1100, 100, 1300, 200);
    for (const Vector2 place : {Vector2{1050, 50}, {1200, 150}}) {
        const CornerBounce bounce = Bounce(place, {3, 4});
        EXPECT_TRUE(bounce.isSingle);
        EXPECT_EQ(bounce.motion, Vector2(-3, -4));
        EXPECT_EQ(bounce.door.orientation, Door::Vertical);
    }
}

TEST_F(CornerBounces, SeeBothSidesOfASeam) {
    AddBox(metaRoom, 1000, 100, 1300, 500);
    AddBox(metaRoom, 1300, 100, 2000, 500);
    AddBox(AddMetaRoom(2000, 0, 1000, 500), 2000, 100, 2300, 500);  // whose wall does not count
    // Taken before the metaroom wraps, as the measure for the points on the seam.
    const Vector2 onFloor = Bounce({1300, 500}, {3, 4}).motion;
    ASSERT_TRUE(map.SetMetaRoomWrap(metaRoom, true));
    EXPECT_EQ(onFloor, Vector2(3, -4));
    // 1000 and 2000 are the same place once the metaroom wraps. The floor runs on across it, so
    // the bounce must be that of a straight floor and not of a corner.
    for (const float x : {1000.0f, 1300.0f, 2000.0f}) {
        const CornerBounce bounce = Bounce({x, 500}, {3, 4});
        EXPECT_EQ(bounce.motion, onFloor) << x;
        EXPECT_FALSE(bounce.isSingle) << x;
    }
}

}  // namespace
