#include <gtest/gtest.h>

#include <cmath>

#include "tests/world/MapTest.h"
#include "world/map/SweepContact.h"

namespace {

constexpr int32_t threshold = 60;

class MapSweep : public MapTest {
  protected:
    MapSweep() {
        map.SetSize(4000, 2000);
        metaRoom = AddMetaRoom(0, 0, 1000, 1000);
    }
    // Boxes here are 11 wide and high, so that their middles lie 5 beside their corner.
    bool SweepBox(Vector2 topLeft, Vector2 motion, int32_t permeability = threshold) {
        contact = {};
        return map.SweepBox(topLeft, 11, 11, motion, permeability, metaRoom, contact);
    }
    static float GetLength(Vector2 vector) { return std::sqrt(Dot(vector, vector)); }

    int32_t metaRoom;
    SweepContact contact;
};

TEST_F(MapSweep, StopsABoxBeforeEachWall) {
    const int32_t room = AddBox(metaRoom, 100, 100, 300, 200);
    struct Case {
        Vector2 topLeft, motion;
        RoomSide side;
        Vector2 move;
    };
    for (const auto& [topLeft, motion, side, move] :
         {Case{{150, 180}, {0, 20}, FloorSide, {0, 9.9f}}, Case{{150, 120}, {0, -50}, CeilingSide, {0, -19.9f}},
          Case{{120, 150}, {-40, 0}, LeftSide, {-19.9f, 0}}, Case{{280, 150}, {40, 0}, RightSide, {9.9f, 0}},
          // A tenth of a pixel square to the floor, not along the way.
          Case{{150, 180}, {30, 30}, FloorSide, {9.9f, 9.9f}}}) {
        ASSERT_TRUE(SweepBox(topLeft, motion)) << motion.x << " " << motion.y;
        EXPECT_EQ(contact.door, map.GetRoom(room)->sideDoors[side][0]);
        EXPECT_FALSE(contact.isCorner);
        EXPECT_NEAR(contact.displacement.x, move.x, 0.001f);
        EXPECT_NEAR(contact.displacement.y, move.y, 0.001f);
        EXPECT_NEAR(contact.squaredDistance, Dot(move, move), 0.05f);
    }
    // The end of the way lies before the floor, but too near to it.
    ASSERT_TRUE(SweepBox({150, 180}, {0, 9.95f}));
    EXPECT_LT(contact.displacement.y, 9.9f);
}

TEST_F(MapSweep, LeavesTheContactAloneFarFromWalls) {
    AddBox(metaRoom, 100, 100, 300, 200);
    contact.squaredDistance = 7;
    EXPECT_FALSE(map.SweepBox({150, 150}, 11, 11, {20, 20}, threshold, metaRoom, contact));
    EXPECT_EQ(contact.squaredDistance, 7);
    EXPECT_FALSE(SweepBox({150, 189}, {0, 0}));
}

TEST_F(MapSweep, LetsBodiesThroughDoorsThatAreOpenEnough) {
    const int32_t left = AddBox(metaRoom, 100, 100, 200, 200);
    const int32_t right = AddBox(metaRoom, 200, 100, 300, 200);
    ASSERT_TRUE(map.SetDoorPermeability(left, right, 50));
    EXPECT_TRUE(SweepBox({180, 150}, {30, 0}, 60));
    EXPECT_FALSE(SweepBox({180, 150}, {30, 0}, 50));
}

// Neighbours may stand a pixel out of line; the door between them then lies beside the floor of the upper one.
TEST_F(MapSweep, StopsAtAFloorThatLiesOutOfLine) {
    const int32_t upper = AddBox(metaRoom, 100, 100, 300, 200);
    const int32_t lower = AddBox(metaRoom, 100, 199, 300, 300);
    ASSERT_TRUE(map.SetDoorPermeability(upper, lower, 0));
    ASSERT_TRUE(SweepBox({150, 187.5f}, {0, 1.9f}));
    EXPECT_LE(contact.displacement.y, 1.4f);
}

// The left room's floor lies lower, so that the end of the right one's floor stands out.
TEST_F(MapSweep, MeetsTheEndsOfLedges) {
    AddBox(metaRoom, 100, 100, 200, 300);
    AddBox(metaRoom, 200, 100, 300, 200);
    ASSERT_TRUE(SweepBox({184, 192}, {20, 0}));
    EXPECT_TRUE(contact.isCorner);
    EXPECT_EQ(contact.corner, Vector2(200, 200));
    EXPECT_EQ(contact.door, nullptr);
    EXPECT_TRUE(contact.isInterior);
    EXPECT_EQ(contact.edge, Vector2(-5, 5));
    EXPECT_NEAR(contact.displacement.x, 9 - 0.1f * std::sqrt(2.0f), 0.001f);
    EXPECT_NEAR(contact.position.x, 200 - 0.1f * std::sqrt(2.0f), 0.001f);

    // A corner that a point of the box meets too counts for more than the wall.
    ASSERT_TRUE(SweepBox({184, 195}, {20, 0}));
    EXPECT_TRUE(contact.isCorner);
    EXPECT_FALSE(contact.isInterior);
    EXPECT_NEAR(contact.displacement.x, 6 - 0.1f * std::sqrt(2.0f), 0.001f);
}

// The lower right edge of the box points at the bottom of the valley, which lies two pixels below it.
TEST_F(MapSweep, DoesNotHangAboveACornerInLineWithItsEdge) {
    AddRoom(metaRoom, 224, 456, 500, 500, 574, 700);
    AddRoom(metaRoom, 456, 565, 500, 500, 704, 603);
    const Vector2 motion = {-1.69559f, 2.31255f};
    const bool isHit = map.SweepBox({444.4424f, 663.013f}, 27, 36, motion, threshold, metaRoom, contact);
    EXPECT_GT(GetLength(isHit ? contact.displacement : motion), 1.5f);
}

TEST_F(MapSweep, LandsStancesOnTheirFeet) {
    const int32_t room = AddBox(metaRoom, 100, 100, 300, 200);
    const auto sweep = [&](StanceFrame stance, Vector2 motion) {
        contact = {};
        return map.SweepStance(stance, motion, threshold, metaRoom, contact);
    };
    ASSERT_TRUE(sweep({{150, 190}, {170, 190}, 150}, {0, 20}));
    EXPECT_EQ(contact.door, map.GetRoom(room)->sideDoors[FloorSide][0]);
    EXPECT_TRUE(contact.footOnFloor);
    EXPECT_EQ(contact.foot, 1);
    EXPECT_NEAR(contact.position.y, 199.9f, 0.001f);
    // The lower foot lands first.
    ASSERT_TRUE(sweep({{150, 195}, {170, 190}, 150}, {3, 20}));
    EXPECT_EQ(contact.foot, 0);
    // The head meets the ceiling, and a foot the wall.
    ASSERT_TRUE(sweep({{150, 190}, {170, 190}, 150}, {0, -60}));
    EXPECT_FALSE(contact.footOnFloor);
    EXPECT_NEAR(contact.displacement.y, -49.9f, 0.001f);
    ASSERT_TRUE(sweep({{150, 190}, {170, 190}, 150}, {-60, 0}));
    EXPECT_FALSE(contact.footOnFloor);
    EXPECT_NEAR(contact.displacement.x, -49.9f, 0.001f);
}

// A floor is made of pieces, one for each room. Whoever slides along it must not notice, and less so at a seam.
TEST_F(MapSweep, SlidesOverTheJointsOfAFloor) {
    for (const int32_t rise : {0, 10, -20}) {
        map.Reset();
        map.SetSize(4000, 2000);
        metaRoom = AddMetaRoom(1000, 0, 1000, 1000);
        for (int32_t i = 0; i < 20; ++i)
            AddRoom(metaRoom, 1000 + i * 50, 1050 + i * 50, 100, 100, 500 - i * rise, 500 - (i + 1) * rise);
        if (rise == 0) {
            ASSERT_TRUE(map.SetMetaRoomWrap(metaRoom, true));
        }
        const Vector2 slide = Vector2{50, float(-rise)} * 0.13f;
        Vector2 place = {1005, 480 - 0.3f * float(rise)};
        for (int32_t tick = 0; tick < 140; ++tick) {
            // Its weight keeps it down.
            ASSERT_TRUE(SweepBox(place, slide + Vector2{0, 15})) << tick;
            ASSERT_FALSE(contact.isCorner) << tick;
            place = place + contact.displacement;
            ASSERT_FALSE(SweepBox(place, slide)) << tick;
            place = place + slide;
            if (place.x > 1990 && rise != 0) break;
            if (place.x > 2000) place.x -= 1000;
        }
    }
}

// The same rooms and the same moves, once in the middle of a metaroom and once across its seam.
TEST_F(MapSweep, MovesAcrossASeamAsAnywhere) {
    const int32_t plain = metaRoom;
    const int32_t wrapping = AddMetaRoom(1000, 0, 1000, 1000);
    AddRoom(plain, 300, 500, 100, 100, 200, 220);
    AddRoom(plain, 500, 700, 50, 50, 215, 180);
    AddRoom(wrapping, 1800, 2000, 100, 100, 200, 220);
    AddRoom(wrapping, 1000, 1200, 50, 50, 215, 180);
    ASSERT_TRUE(map.SetMetaRoomWrap(wrapping, true));
    int32_t hits = 0;
    for (float x = 470; x <= 510; ++x) {
        for (float y = 80; y <= 205; y += 2.5f) {
            for (const Vector2 motion : {Vector2{25, 3}, {-25, 3}, {4, 30}, {-4, -30}, {0, 12}, {12, 0}}) {
                metaRoom = plain;
                if (!map.IsShapeClear(ShapeOutline::OfBox({x, y}, 11, 11), threshold, plain)) continue;
                const bool isHit = SweepBox({x, y}, motion);
                const SweepContact expected = contact;
                metaRoom = wrapping;
                ASSERT_EQ(SweepBox({x + 1500, y}, motion), isHit) << x << " " << y;
                hits += isHit;
                if (!isHit) continue;
                EXPECT_EQ(contact.isCorner, expected.isCorner) << x << " " << y;
                EXPECT_LT(GetLength(contact.displacement - expected.displacement), 0.001f);
                // Of the box, not of the room beyond the seam.
                const Vector2 point = contact.position - contact.displacement;
                EXPECT_TRUE(point.x >= x + 1499.9f && point.x <= x + 1510.1f) << x << " " << y;
                if (contact.isCorner) {
                    EXPECT_EQ(contact.corner, expected.corner + Vector2(1500, 0));
                }
            }
        }
    }
    EXPECT_GT(hits, 1000);
}

}  // namespace
