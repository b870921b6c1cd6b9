/*
 * Checks how far a line gets before a wall or a closed door stops it, with -1 for a line that
 * nothing stops. The first tests compare distances worked out by hand in small maps, one of them
 * with a seam. The last one compares thousands of random lines with a plain search through the
 * doors.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "tests/world/MapTest.h"

namespace {

class MapBarrier : public MapTest {
  protected:
    MapBarrier() { map.SetSize(8000, 4000); }
};

TEST_F(MapBarrier, StopsLinesAtWallsAndClosedDoors) {
    const int32_t metaRoom = AddMetaRoom(0, 0, 1000, 500);
    const int32_t left = AddBox(metaRoom, 100, 100, 300, 300);
    const int32_t right = AddBox(metaRoom, 300, 100, 500, 300);
    ASSERT_TRUE(map.SetDoorPermeability(left, right, 50));
    struct Case {
        Vector2 start, end;
        int32_t permeability;
        float distance;
    };
    // A door stops lines that ask for more than its permeability, so 50 stops 51 but not 50. The
    // slanted line goes 120 across and 160 down, 200 in all. It meets the wall at y = 300 after
    // 120 of the 160, which makes 150.
    for (const Case& any : {Case{{200, 200}, {400, 200}, 51, 100},     // the closed door
                            Case{{200, 200}, {400, 200}, 50, -1},      // the same one, open
                            Case{{200, 200}, {900, 200}, 0, 300},      // a wall stops whoever comes
                            Case{{200, 200}, {200, 300}, 0, 100},      // it ends on the wall
                            Case{{200, 300}, {200, 200}, 0, -1},       // it starts there
                            Case{{200, 299.995f}, {200, 300}, 0, -1},  // too short to tell
                            Case{{50, 200}, {200, 200}, 0, 50},        // from outside
                            Case{{260, 180}, {380, 340}, 0, 150},      // aslant
                            Case{{200, 200}, {200, std::nanf("")}, 0, -1}}) {
        EXPECT_NEAR(map.DistanceToFirstBarrier(any.start, any.end, any.permeability), any.distance, 0.001f)
            << any.end.x << " " << any.end.y;
    }
}

// From a stranger. The index could also be built for ever.
TEST_F(MapBarrier, FindsWallsWhoseBoundsAreTurnedRound) {
    const int32_t metaRoom = AddMetaRoom(0, 0, 1000, 500);
    AddBox(metaRoom, 100, 0, 300, 100);
    AddBox(metaRoom, 100, 100, 300, 300);
    for (const auto& door : map.GetDoors())
        if (door->start == Vector2{300, 100}) std::swap(door->bounds.top, door->bounds.bottom);
    // The line is 316.228 long and meets the wall at x = 300 half way, at y = 200. That wall
    // starts at (300, 100), so its bounds are among those swapped.
    EXPECT_NEAR(map.DistanceToFirstBarrier({250, 50}, {350, 350}, 100), 158.114f, 0.001f);
}

TEST_F(MapBarrier, FollowsLinesAcrossTheSeam) {
    const int32_t metaRoom = AddMetaRoom(1000, 0, 1000, 500);
    const int32_t left = AddBox(metaRoom, 1000, 0, 1005, 500);
    const int32_t middle = AddBox(metaRoom, 1005, 0, 1500, 500);
    AddBox(metaRoom, 1500, 0, 2000, 500);
    // Their walls stand right at the seam, on both sides.
    AddBox(AddMetaRoom(0, 0, 1000, 500), 500, 0, 1000, 500);
    AddBox(AddMetaRoom(2000, 0, 1000, 500), 2000, 0, 2500, 500);
    ASSERT_TRUE(map.SetMetaRoomWrap(metaRoom, true));
    // Across the seam the way is only 20 long: 10 up to x = 2000 and 10 on from x = 1000.
    EXPECT_EQ(map.DistanceToFirstBarrier({1990, 50}, {1010, 50}, 100), -1);
    ASSERT_TRUE(map.SetDoorPermeability(left, middle, 0));
    EXPECT_EQ(map.DistanceToFirstBarrier({1990, 50}, {1010, 50}, 1), 15);
    EXPECT_EQ(map.DistanceToFirstBarrier({1010, 50}, {1990, 50}, 1), 5);
    // 20 across and 15 down make a length of 25. The door at x = 1005 comes after 15 of the 20, so
    // at 18.75.
    EXPECT_NEAR(map.DistanceToFirstBarrier({1990, 50}, {1010, 65}, 1), 18.75f, 0.001f);
}

// What the index of doors leaves out can never be in the way.
TEST_F(MapBarrier, FindsTheSameWithAndWithoutTheIndex) {
    const int32_t metaRoom = AddMetaRoom(0, 0, 8000, 4000);
    for (int32_t column = 0; column < 30; ++column) {
        const int32_t x = column * 170;
        const auto floor = [](int32_t at) { return 600 + at % 7 * 40; };
        AddRoom(metaRoom, x, x + 170, 100, 100, floor(column), floor(column + 1));
        AddRoom(metaRoom, x, x + 170, floor(column), floor(column + 1), 1024, 1024);
    }
    AddBox(metaRoom, 0, 1100, 7900, 3900);
    const auto search = [&](Vector2 start, Vector2 end) {
        const double wayX = end.x - start.x, wayY = end.y - start.y, length = std::hypot(wayX, wayY);
        // Stands for no hit, as the line itself ends at 1.
        double nearest = 2;
        for (const auto& door : map.GetDoors()) {
            if (door->IsShared()) continue;
            const double x = door->start.x - start.x, y = door->start.y - start.y;
            const double cross = wayX * door->direction.y - wayY * door->direction.x;
            // Fractions along the door and along the line at which the two cross. If they are
            // parallel, cross is 0, and the infinity or NaN that follows fails the comparisons
            // below.
            const double place = (x * wayY - y * wayX) / cross,
                         way = (x * door->direction.y - y * door->direction.x) / cross;
            // A hit within 1/64 of the start does not count, so a line may begin on a wall.
            if (place >= -1e-6 && place <= 1 + 1e-6 && way * length > 1 / 64.0) nearest = std::min(nearest, way);
        }
        return nearest > 1 ? -1 : float(nearest * length);
    };
    // The fixed seed gives the same lines in each run, so a failure can be repeated.
    std::mt19937 random(3);
    int32_t hits = 0;
    for (int32_t i = 0; i < 20000; ++i) {
        const auto roll = [&](uint32_t limit) { return float(random() % limit); };
        // Many lines along the borders of cells.
        const Vector2 start = {roll(30) * 256, roll(4000)};
        const Vector2 end = i % 3 == 0 ? Vector2{start.x, roll(4000)} : Vector2{roll(7999), roll(15) * 256};
        const float distance = map.FirstBarrierAlongSegment(start, end, 100);
        hits += distance >= 0;
        ASSERT_NEAR(distance, search(start, end), 0.001f) << start.x << " " << start.y << " " << end.x << " " << end.y;
    }
    // Two searches that find nothing would agree as well, so enough lines must really hit a wall.
    EXPECT_GT(hits, 5000);
}

}  // namespace
