/*
 * Checks that the doors, neighbours, links and ids of a map stay right while rooms and metarooms
 * are added, changed and deleted. Most tests build a small layout, change it and look at the rooms
 * and doors that result; one makes hundreds of random changes and has the sides of all rooms
 * checked after each of them. Saving and loading serves as a further check, since a map with
 * leftovers would not load or would give other data. Ids are handed out from 0 in a fresh map, so
 * the tests name rooms and metarooms by number.
 */
#include <algorithm>
#include <random>

#include "persistence/QuillarksArchive.h"
#include "tests/world/MapTest.h"

static std::vector<const Door*> FindShared(const Room& room) {
    std::vector<const Door*> found;
    // Shared doors keep the order they have in the room, which the tests rely on when they pick
    // one by index.
    std::ranges::copy_if(room.doors, std::back_inserter(found), [](const Door* door) { return door->IsShared(); });
    return found;
}

// Each side is closed from end to end by its doors and walls, so that nothing falls through.
static void ExpectClosedSides(const Map& map) {
    for (const int32_t id : map.GetRoomIds()) {
        const Room& room = *map.GetRoom(id);
        // Indexed by RoomSide below, so the order here must be left, right, ceiling, floor.
        const std::pair<Vector2, Vector2> sides[] = {{room.ceilingLeft, room.floorLeft},
                                                     {room.ceilingRight, room.floorRight},
                                                     {room.ceilingLeft, room.ceilingRight},
                                                     {room.floorLeft, room.floorRight}};
        for (const RoomSide side : {LeftSide, RightSide, CeilingSide, FloorSide}) {
            const bool isVertical = side == LeftSide || side == RightSide;
            const auto along = [&](Vector2 point) { return isVertical ? point.y : point.x; };
            std::vector<const Door*> doors(room.sideDoors[side].begin(), room.sideDoors[side].end());
            // Sorted by where they start, the doors can be followed from one end of the side to
            // the other.
            std::ranges::sort(doors, {}, [&](const Door* door) { return along(door->start); });
            float closedTo = along(sides[side].first);
            for (const Door* const door : doors) {
                // The comparison is exact: a gap and an overlap of any size both fail. A side
                // without doors fails after the loop, as nothing has moved closedTo to its end.
                EXPECT_EQ(along(door->start), closedTo) << "room " << id << " side " << side;
                closedTo = along(door->end);
            }
            EXPECT_EQ(closedTo, along(sides[side].second)) << "room " << id << " side " << side;
        }
    }
}

class MapEditing : public MapTest {};

TEST_F(MapEditing, NewWorldHasFourRoomsThatMeetAtSlopes) {
    AddDefaultMap();
    EXPECT_EQ(map.GetRoom(0)->neighbours, (std::vector{1, 2}));
    EXPECT_EQ(map.GetRoom(3)->neighbours, (std::vector{2, 1}));
    EXPECT_EQ(map.GetRoom(3)->sideNeighbours[CeilingSide], std::vector{1});
    EXPECT_EQ(map.GetRoom(0)->mainNeighbours[RightSide], 1);
    ASSERT_EQ(FindShared(*map.GetRoom(1)).size(), 2u);
    // A door between two rooms counts as shared even when it is closed.
    EXPECT_EQ(FindShared(*map.GetRoom(1))[1]->permeability, 0);
    // The floor of room 0 goes on in room 1.
    EXPECT_EQ(map.GetRoom(0)->floorDoors[RightSide], FindShared(*map.GetRoom(0))[0]);
    ExpectClosedSides(map);
}

// A room of 100 to 200 in both directions, and another one beside, above or below it.
TEST_F(MapEditing, RoomsShareTheStretchWhereTheirSidesLieOnOneAnother) {
    struct Case {
        const char* name;
        int32_t left, right, leftCeiling, rightCeiling, leftFloor, rightFloor;
        FloatRect shared;  // empty: none
    };
    const Case cases[] = {
        {"same length", 200, 300, 100, 100, 200, 200, {200, 100, 200, 200}},
        {"inside", 200, 300, 120, 120, 150, 150, {200, 120, 200, 150}},
        {"longer", 0, 100, 0, 0, 300, 300, {100, 100, 100, 200}},
        {"beyond one end", 200, 300, 150, 150, 250, 250, {200, 150, 200, 200}},
        {"below, narrower", 120, 180, 200, 200, 300, 300, {120, 200, 180, 200}},
        {"above, shifted", 50, 150, 0, 0, 100, 100, {100, 100, 150, 100}},
        {"a pixel lower", 120, 180, 201, 201, 300, 300, {120, 201, 180, 201}},
        {"two pixels lower", 120, 180, 202, 202, 300, 300, {}},
        {"a pixel to the side", 201, 300, 100, 100, 200, 200, {}},
        {"a pixel into the other", 199, 300, 100, 100, 200, 200, {}},
        {"corner", 200, 300, 200, 200, 300, 300, {}},
        {"a pixel from the corner", 200, 300, 201, 201, 300, 300, {}},
    };
    // Two rooms share a door if the lines of their sides match. A floor and a ceiling may be 1
    // apart, but walls must have the same x. Touching in a single point is not enough.
    for (const Case& entry : cases) {
        SCOPED_TRACE(entry.name);
        map.Reset();
        AddMetaRoom(0, 0, 400, 400);
        // This reference is used after the next room has been added, so a room must keep its
        // address while others come.
        const Room& old = *map.GetRoom(AddBox(0, 100, 100, 200, 200));
        const Room& room = *map.GetRoom(AddRoom(0, entry.left, entry.right, entry.leftCeiling, entry.rightCeiling,
                                                entry.leftFloor, entry.rightFloor));
        const auto shared = FindShared(room);
        // The pointers are compared: both rooms hold the very same door, not two equal ones.
        EXPECT_EQ(shared, FindShared(old));
        ASSERT_EQ(shared.size(), entry.shared == FloatRect() ? 0u : 1u);
        if (!shared.empty()) {
            // With a ceiling at 201 over a floor at 200 the door lies at 201, on the side of the
            // room added last.
            EXPECT_EQ(shared[0]->bounds, entry.shared);
            EXPECT_EQ(shared[0]->permeability, 100);
            EXPECT_TRUE(shared[0]->Joins(old.id, room.id));
        }
        EXPECT_EQ(room.neighbours.size(), shared.size());
    }
}

TEST_F(MapEditing, CuttingAWallKeepsItsFirstPieceTheSameDoor) {
    AddMetaRoom(0, 0, 400, 400);
    const Room& above = *map.GetRoom(AddBox(0, 0, 0, 300, 100));
    const Door* const floor = above.sideDoors[FloorSide][0];
    AddBox(0, 100, 100, 200, 200);
    // The floor from 0 to 300 is cut at 100 and 200, where the room below begins and ends.
    const std::vector<Door*>& pieces = above.sideDoors[FloorSide];
    ASSERT_EQ(pieces.size(), 3u);
    EXPECT_EQ(pieces[0], floor);
    EXPECT_EQ(pieces[0]->bounds, (FloatRect{0, 100, 100, 100}));
    EXPECT_TRUE(pieces[1]->IsShared());
    EXPECT_EQ(pieces[2]->bounds, (FloatRect{200, 100, 300, 100}));

    // The opening becomes a wall again, and one with those beside it; the ceiling over it stays.
    ASSERT_TRUE(map.DeleteRoom(1));
    ASSERT_EQ(above.sideDoors[FloorSide].size(), 1u);
    EXPECT_EQ(above.sideDoors[FloorSide][0]->bounds, (FloatRect{0, 100, 300, 100}));
    EXPECT_EQ(above.sideDoors[FloorSide][0]->permeability, 0);
    EXPECT_EQ(above.sideDoors[CeilingSide].size(), 1u);
    EXPECT_TRUE(above.neighbours.empty());
    // One door for each side of the room that is left; the pieces and those of the deleted room
    // are gone.
    EXPECT_EQ(map.GetDoors().size(), 4u);
}

// Rooms come and go at random in two metarooms, of which the second one wraps. After each change the map must be
// closed, and so consistent that it can be saved and loaded.
TEST_F(MapEditing, AnyOrderOfChangesLeavesASoundMap) {
    ASSERT_TRUE(map.SetSize(2000, 1000));
    constexpr int32_t cell = 100;
    AddMetaRoom(0, 0, 550, 500);
    AddMetaRoom(1000, 0, 500, 500);
    ASSERT_TRUE(map.SetMetaRoomWrap(1, true));
    // The fixed seed gives the same changes in every run, so that the number of a failing change
    // can be used to find it again.
    std::mt19937 random(7);
    std::map<std::tuple<int32_t, int32_t, int32_t>, int32_t> placed;
    for (int32_t change = 0; change < 300; ++change) {
        const int32_t metaRoomId = int32_t(random() % 2);
        const int32_t column = int32_t(random() % 5);
        const int32_t row = int32_t(random() % 5);
        // Like bricks in the first one.
        const int32_t shift = metaRoomId == 0 ? row % 2 * cell / 2 : 0;
        const int32_t left = metaRoomId * 1000 + column * cell + shift;
        const auto place = std::tuple(metaRoomId, column, row);
        // A place that is taken is emptied and a free one is filled, so rooms never overlap.
        if (const auto known = placed.find(place); known != placed.end()) {
            ASSERT_TRUE(map.DeleteRoom(known->second));
            placed.erase(known);
        } else {
            // In the second one floors and ceilings meet although they slope.
            const auto height = [&](int32_t line, int32_t x) {
                return line * cell + (metaRoomId == 0 ? 0 : (x % 5 * 37 + line * 11) % 40);
            };
            placed[place] = AddRoom(metaRoomId, left, left + cell, height(row, column), height(row, column + 1),
                                    height(row + 1, column), height(row + 1, column + 1));
        }
        ExpectClosedSides(map);
        // The checks above only record failures. Stopping here names the first change that broke
        // something.
        if (HasFailure()) FAIL() << "after change " << change;
    }
    Map loaded;
    EXPECT_TRUE(Load(loaded, Save(map, QuillarksArchive::CurrentVersion)));
    // Taking the rooms away one by one must leave no door behind, whatever the order in which they
    // came.
    while (!placed.empty()) {
        ASSERT_TRUE(map.DeleteRoom(placed.begin()->second));
        placed.erase(placed.begin());
    }
    EXPECT_TRUE(map.GetDoors().empty());
    EXPECT_EQ(map.GetHighestRoomId(), -1);
}

TEST_F(MapEditing, GivesOutTheLowestFreeIds) {
    AddMetaRoom(0, 0, 1000, 100);
    for (int32_t i = 0; i < 6; ++i) EXPECT_EQ(AddBox(0, i * 100, 0, i * 100 + 100, 100), i);
    ASSERT_TRUE(map.DeleteRoom(2));
    ASSERT_TRUE(map.DeleteRoom(5));
    EXPECT_EQ(map.GetHighestRoomId(), 4);
    EXPECT_FALSE(map.DeleteRoom(5));
    EXPECT_EQ(AddBox(0, 200, 0, 300, 100), 2);
    EXPECT_EQ(AddBox(0, 500, 0, 600, 100), 5);
    // Rooms are listed in the order in which they were added, so 2 comes after 4 although its
    // number is lower.
    EXPECT_EQ(map.GetRoomIds(), (std::vector{0, 1, 3, 4, 2, 5}));

    EXPECT_FALSE(map.SetFirstIds(0, 50000));
    EXPECT_FALSE(map.SetFirstIds(-1, 0));
    // The first number is for metarooms and the second for rooms. A start of 50000 was refused
    // above, so 49999 is the highest one for rooms.
    ASSERT_TRUE(map.SetFirstIds(10, 49999));
    EXPECT_EQ(AddMetaRoom(0, 200, 10, 10), 10);
    EXPECT_EQ(AddMetaRoom(0, 300, 10, 10), 11);
    ASSERT_TRUE(map.DeleteMetaRoom(10));
    // 10 is free again and is taken before 12.
    EXPECT_EQ(AddMetaRoom(0, 200, 10, 10), 10);
    EXPECT_EQ(AddBox(10, 0, 200, 10, 210), 49999);
    int32_t id = 0;
    EXPECT_FALSE(map.AddRoom(10, 0, 10, 200, 200, 210, 210, id));
    EXPECT_FALSE(map.DeleteMetaRoom(10));  // holds a room
    // The refused room has left no trace that a saved map would carry.
    Map loaded;
    EXPECT_TRUE(Load(loaded, Save(map, QuillarksArchive::CurrentVersion)));
}

TEST_F(MapEditing, ALinkGoesWithItsRooms) {
    AddMetaRoom(0, 0, 1000, 100);
    for (int32_t i = 0; i < 3; ++i) AddBox(0, i * 200, 0, i * 200 + 100, 100);
    const std::string unlinked = Save(map, QuillarksArchive::CurrentVersion);
    // The rooms stand 100 apart and share no door, so that links alone change the perimeter and
    // the transfer.
    const float perimeter = map.GetRoom(0)->perimeter;
    EXPECT_FALSE(map.SetLinkStrength(0, 0, 50));
    EXPECT_FALSE(map.SetLinkStrength(0, 1, 101));
    EXPECT_FALSE(map.SetLinkStrength(0, 3, 50));
    ASSERT_TRUE(map.SetLinkStrength(0, 1, 50));
    ASSERT_TRUE(map.SetLinkStrength(2, 0, 100));
    // Each link adds 100 to the perimeter, whatever its strength: 400 becomes 600.
    EXPECT_EQ(map.GetRoom(0)->perimeter, perimeter + 200);
    // Half as permeable lets a quarter through.
    EXPECT_FLOAT_EQ(map.GetRoom(0)->transferTotal, (100 + 25) / (perimeter + 200));
    ASSERT_TRUE(map.SetLinkStrength(0, 1, 0));
    // A strength of 0 removes the link together with its 100 of perimeter, which leaves 100 of
    // 500.
    EXPECT_FLOAT_EQ(map.GetRoom(0)->transferTotal, 100 / (perimeter + 100));

    ASSERT_TRUE(map.DeleteRoom(2));
    EXPECT_EQ(map.GetRoom(0)->perimeter, perimeter);
    // The new room takes the free id 2 again, and must not inherit the link of the old one. As
    // that was the last room, the order of the rooms is restored as well.
    AddBox(0, 400, 0, 500, 100);
    EXPECT_EQ(map.FindLink(0, 2), nullptr);
    EXPECT_TRUE(Save(map, QuillarksArchive::CurrentVersion) == unlinked) << "nothing is left of them";
}

TEST_F(MapEditing, RefusesSizesThatLeaveMetaRoomsOutside) {
    AddMetaRoom(0, 0, 500, 300);
    EXPECT_FALSE(map.SetSize(499, 1000));
    EXPECT_FALSE(map.SetSize(1000, 299));
    EXPECT_FALSE(map.SetSize(2000000000, 2000000000));
    // The limit is checked against the metarooms, not the size before: the map may grow and then
    // shrink until they just fit.
    EXPECT_TRUE(map.SetSize(4000000, 4000000));  // with larger cells: the memory stays small
    EXPECT_TRUE(map.SetSize(500, 300));
    EXPECT_FALSE(map.SetGridCellSize(0));
    EXPECT_TRUE(map.SetGridCellSize(200));
    EXPECT_EQ(map.GetWidth(), 500);
}

TEST_F(MapEditing, SetsDoorsBetweenNeighboursOnly) {
    AddMetaRoom(0, 0, 1000, 100);
    for (int32_t i = 0; i < 3; ++i) AddBox(0, i * 100, 0, i * 100 + 100, 100);
    for (const int32_t refused : {-1, 101}) EXPECT_FALSE(map.SetDoorPermeability(0, 1, refused));
    // Rooms 0 and 2 have room 1 between them, so there is no door to set.
    EXPECT_FALSE(map.SetDoorPermeability(0, 2, 50));
    EXPECT_FALSE(map.SetDoorPermeability(7, 0, 50));
    // The order of the two rooms does not matter.
    ASSERT_TRUE(map.SetDoorPermeability(1, 0, 50));
    // Rooms of perimeter 400: a quarter of the door's length passes.
    EXPECT_FLOAT_EQ(map.GetRoom(0)->transferTotal, 0.0625f);
    // Room 1 also has the open door to room 2, of which all passes: 100 / 400.
    EXPECT_FLOAT_EQ(map.GetRoom(1)->transferTotal, 0.0625f + 0.25f);
}
