/*
 * Sends boxes and stances on random walks through random maps and checks that they never end up in
 * a wall. BuildMap lays out one map, then Walk drops a body into it and repeats sweep, move and
 * slide or bounce for hundreds of ticks. Walk is a template that needs MoveBy, GetOutline and
 * Sweep from its body. The rolls share one generator, so an added or removed roll changes whatever
 * comes after it.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "tests/world/MapTest.h"
#include "world/map/SweepContact.h"

namespace {

constexpr float clearance = 0.15f;  // what a body keeps from walls, and a little more

// Bodies fall, bounce and slide for a long time through maps of many kinds.
class MapWalks : public MapTest {
  protected:
    // KindCount must stay last, since the test takes its map number modulo it to choose a kind.
    enum Kind : int32_t { Hills, Ledges, OutOfLine, NarrowRooms, Stairs, KindCount };

    // Both ends can come up: Roll(0, 3) gives 0 to 3. Low must not exceed high, or the modulus may
    // become zero.
    int32_t Roll(int32_t low, int32_t high) { return low + int32_t(random() % uint32_t(high - low + 1)); }
    float RollPart(float low, float high) { return low + (high - low) * float(Roll(0, 65535)) / 65535; }

    void BuildMap(Kind kind, bool wraps, int32_t origin);
    bool IsInside(Vector2 point) const {
        RoomsAtPoint found;
        return map.FindRoomsAtPointInMetaRoom(metaRoom, point, found);
    }
    // Moves a body under gravity for some ticks. Fails the test where it leaves its way, its room, or meets a wall.
    template <typename Body>
    void Walk(Body body);

    // A fixed seed, so that a failing walk can be run again.
    std::mt19937 random{5};
    int32_t metaRoom = 0;
    int64_t contacts = 0;
};

// Makes a row of columns, each a stack of rooms whose floors and ceilings are lines between the
// heights at its two edges. The kinds differ only in how those heights or widths are disturbed.
// Columns at a seam are spared by Ledges and OutOfLine, so that the joined edges still match.
void MapWalks::BuildMap(Kind kind, bool wraps, int32_t origin) {
    map.Reset();
    map.SetSize(origin + 5000, 2000);
    map.SetGridCellSize(float(Roll(50, 300)));
    const int32_t columns = Roll(5, 10), rows = Roll(1, 3);
    std::vector<int32_t> edges = {origin};
    while (int32_t(edges.size()) <= columns)
        edges.push_back(edges.back() + (kind == NarrowRooms ? Roll(15, 40) : Roll(40, 400)));
    metaRoom = AddMetaRoom(origin, 0, edges.back() - origin, 2000);
    // The heights of all levels at each edge.
    std::vector<std::vector<int32_t>> levels(edges.size());
    // One height more than there are rows, each at least 60 below the one before.
    for (auto& heights : levels)
        for (int32_t y = Roll(100, 180); int32_t(heights.size()) <= rows; y += Roll(60, 250)) heights.push_back(y);
    if (wraps) levels.back() = levels.front();
    for (int32_t column = 0; column < columns; ++column) {
        const bool isAtSeam = wraps && (column == 0 || column + 1 == columns);
        std::vector<int32_t> left = levels[column], right = levels[column + 1];
        for (int32_t level = 0; level <= rows; ++level) {
            // Both sides move on their own, so neighbouring columns disagree at their common edge
            // by up to 40. Levels at least 60 apart still keep 20 between them.
            if (kind == Ledges && !isAtSeam) left[level] += Roll(-20, 20), right[level] += Roll(-20, 20);
            // Flat floors, so that the whole difference in height becomes a step at the edge.
            if (kind == Stairs) right[level] = left[level];
        }
        for (int32_t row = 0; row < rows; ++row) {
            // Rolled anew for each corner, so a floor and the ceiling beneath it may lie a pixel
            // apart.
            const auto stray = [&] { return kind == OutOfLine && !isAtSeam ? Roll(0, 1) : 0; };
            AddRoom(metaRoom, edges[column], edges[column + 1], left[row] + stray(), right[row] + stray(),
                    left[row + 1] + stray(), right[row + 1] + stray());
        }
    }
    if (wraps) {
        ASSERT_TRUE(map.SetMetaRoomWrap(metaRoom, true));
    }
    // Gives 0, 40, 80 or 19, the last from 120 % 101, so some doors are shut and others open only
    // to some bodies.
    for (const auto& door : map.GetDoors())
        if (door->IsShared()) map.SetDoorPermeability(door->firstRoomId, door->secondRoomId, Roll(0, 3) * 40 % 101);
}

struct Box {
    Vector2 topLeft;
    Vector2 size;

    void MoveBy(Vector2 way) { topLeft = topLeft + way; }
    // A positive inset shrinks the box and a negative one grows it: a width of 10 becomes 12 at
    // -1.
    ShapeOutline GetOutline(float inset) const {
        return ShapeOutline::OfBox(topLeft + Vector2{inset, inset}, size.x - 2 * inset, size.y - 2 * inset);
    }
    bool Sweep(Map& map, Vector2 motion, int32_t permeability, int32_t metaRoom, SweepContact& contact) const {
        return map.SweepBox(topLeft, size.x, size.y, motion, permeability, metaRoom, contact);
    }
};

struct Stance {
    StanceFrame frame;

    // The head is a height and not a point, so only the vertical part of the way moves it.
    void MoveBy(Vector2 way) { frame = {frame.footA + way, frame.footB + way, frame.headHeight + way.y}; }
    ShapeOutline GetOutline(float inset) const {
        // Y grows downwards: the feet rise, the head sinks and the feet draw together, which
        // shrinks the stance on all sides.
        return ShapeOutline::OfStance(
            {frame.footA + Vector2{inset, -inset}, frame.footB - Vector2{inset, inset}, frame.headHeight + inset});
    }
    bool Sweep(Map& map, Vector2 motion, int32_t permeability, int32_t metaRoom, SweepContact& contact) const {
        return map.SweepStance(frame, motion, permeability, metaRoom, contact);
    }
};

template <typename Body>
void MapWalks::Walk(Body body) {
    const int32_t permeability = Roll(1, 100);
    const MetaRoom& home = *map.GetMetaRoom(metaRoom);
    const auto isFree = [&](float inset) { return map.IsShapeClear(body.GetOutline(inset), permeability, metaRoom); };
    const Body atOrigin = body;
    // Looks for a free place with a pixel to spare all round. Each try begins at the origin again,
    // or the random moves would add up. If 200 tries fail, the walk is skipped without a failure.
    for (int32_t i = 0; i < 200 && !isFree(-1); ++i) {
        body = atOrigin;
        body.MoveBy({RollPart(home.bounds.left, home.bounds.right), RollPart(100, 900)});
    }
    if (!isFree(-1)) return;

    const float gravity = RollPart(0.01f, 2), bounce = Roll(0, 1) ? RollPart(0, 1) : 0;
    Vector2 velocity;
    for (int32_t tick = 0; tick < 600; ++tick) {
        if (tick % 100 == 0) velocity = {RollPart(-30, 30), RollPart(-30, 10)};
        velocity.y += gravity;
        Vector2 motion = velocity;
        // At most four contacts in a tick; motion left after that is dropped.
        for (int32_t i = 0; i < 4; ++i) {
            SweepContact contact;
            if (!body.Sweep(map, motion, permeability, metaRoom, contact)) {
                const ShapeOutline outline = body.GetOutline(0);
                for (int32_t edge = 0; edge < outline.edgeCount; ++edge) {
                    const Vector2 start = outline.starts[edge];
                    // When the sweep reports nothing, no corner of the body may cross a barrier on
                    // its way. This must be checked before the body moves.
                    ASSERT_EQ(map.FirstBarrierAlongSegment(start, start + motion, permeability), -1);
                }
                body.MoveBy(motion);
                break;
            }
            ++contacts;
            ASSERT_LE(std::sqrt(Dot(contact.displacement, contact.displacement)),
                      std::sqrt(Dot(motion, motion)) + clearance);
            body.MoveBy(contact.displacement);
            Vector2 along;
            if (contact.isCorner) {
                CornerBounce turn;
                map.BounceAtCorner(contact.corner, motion, contact.isInterior ? &contact.edge : nullptr, permeability,
                                   metaRoom, turn);
                // Where the turned motion mirrors the old one, half their sum is the part that
                // slides on: (3, 4) and (3, -4) give (3, 0).
                along = (turn.motion + motion) * 0.5f;
            } else {
                const Vector2 door = contact.door->direction;
                // The direction need not have length one, hence the division: motion (3, 4) along
                // a door (10, 0) gives (3, 0).
                along = door * (Dot(motion, door) / Dot(door, door));
            }
            // Bounce 0 slides and 1 reflects fully. With along (3, 0), motion (3, 4) and bounce
            // 0.5 the result is (3, -2).
            velocity = along + (along - motion) * bounce;
            motion = velocity;
        }
        const float x = body.GetOutline(0).starts[1].x;
        // One corner decides the shift for the whole body, which thus keeps its shape while it
        // straddles the seam.
        if (home.wraps) body.MoveBy({home.FoldX(x) - x, 0});
        ASSERT_TRUE(isFree(clearance) || isFree(0)) << "tick " << tick;
    }
}

TEST_F(MapWalks, NobodyLeavesTheRooms) {
    for (int32_t i = 0; i < KindCount * 6; ++i) {
        const bool wraps = i / KindCount % 2 != 0;
        // Map 17, for example, has kind 2, wraps because 17 / 5 = 3 is odd, and begins at x 30000.
        // Large origins leave floats less precision.
        const int32_t left = i / KindCount / 2 * 30000;
        BuildMap(Kind(i % KindCount), wraps, left);
        for (int32_t walk = 0; walk < 10; ++walk) {
            SCOPED_TRACE("map " + std::to_string(i) + ", walk " + std::to_string(walk));
            Walk(Box{{}, {float(Roll(2, 60)), float(Roll(2, 60))}});
            Walk(Stance{{{}, {float(Roll(5, 40)), float(Roll(-8, 8))}, float(-Roll(20, 60))}});
            // An ASSERT inside Walk leaves only Walk, so the failure has to be asked for here.
            if (HasFailure()) return;
        }
    }
    // Guards against walks that pass because they were skipped or hardly met a wall.
    EXPECT_GT(contacts, 50000);
}

}  // namespace
