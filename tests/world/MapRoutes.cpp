/*
 * Checks the search for routes through neighbouring rooms, where a route is the list of rooms from
 * start to end. The helper asks each question in three ways and expects matching answers. Since
 * the map remembers answers, tests ask again after doors, types or rooms have changed, which must
 * make old answers invalid.
 */
#include "tests/world/MapTest.h"

class MapRoutes : public MapTest {
  protected:
    // Two rows of four rooms, numbered row by row.
    MapRoutes() {
        AddMetaRoom(0, 0, 400, 200);
        for (int32_t i = 0; i < 8; ++i) AddBox(0, i % 4 * 100, i / 4 * 100, i % 4 * 100 + 100, i / 4 * 100 + 100);
    }
    std::vector<int32_t> FindRoute(int32_t from, int32_t to, int32_t permeability = 1) {
        std::vector<int32_t> route;
        const RouteQuery query{from, to, permeability, avoided};
        map.FindRoute(query, 0, route);
        EXPECT_EQ(map.FindRouteLength(query, 0), route.empty() ? -1 : int32_t(route.size()));
        // The index is 1 if the route has a second room and 0 if it ends where it starts.
        EXPECT_EQ(map.FindNextRoomOnRoute(query, 0), route.empty() ? -1 : route[route.size() > 1]);
        return route;
    }

    std::set<int32_t> avoided;
};

using Route = std::vector<int32_t>;

TEST_F(MapRoutes, TakeTheFewestRooms) {
    EXPECT_EQ(FindRoute(0, 3), (Route{0, 1, 2, 3}));
    EXPECT_EQ(FindRoute(1, 3), (Route{1, 2, 3}));  // from what is remembered
    EXPECT_EQ(FindRoute(2, 2), (Route{2}));
    // A room that does not exist has no route even to itself, unlike room 2 above.
    for (const auto& [from, to] : {std::pair(0, 8), {-1, 0}, {8, 8}, {0, -1}}) EXPECT_EQ(FindRoute(from, to), Route());
}

TEST_F(MapRoutes, GoRoundClosedDoorsAndAvoidedRooms) {
    EXPECT_EQ(FindRoute(0, 2), (Route{0, 1, 2}));
    ASSERT_TRUE(map.SetDoorPermeability(0, 1, 40));
    EXPECT_EQ(FindRoute(0, 2, 40), (Route{0, 1, 2}));
    // The door needs 41 but has 40, so the way leads through the lower row and back up.
    EXPECT_EQ(FindRoute(0, 2, 41), (Route{0, 4, 5, 1, 2}));
    ASSERT_TRUE(map.SetRoomType(5, 8));
    avoided = {8, 9};
    EXPECT_EQ(FindRoute(0, 2, 41), Route());
    // An avoided room cannot be the goal either.
    EXPECT_EQ(FindRoute(0, 5), Route());
    EXPECT_EQ(FindRoute(5, 4), (Route{5, 4}));  // whoever is there may leave
    ASSERT_TRUE(map.SetRoomType(5, 1));
    EXPECT_EQ(FindRoute(0, 2, 41), (Route{0, 4, 5, 1, 2}));
    ASSERT_TRUE(map.DeleteRoom(5));
    EXPECT_EQ(FindRoute(0, 2, 41), Route());
}

// Answers are remembered up to a limit, and apart for each set of types that is avoided.
TEST_F(MapRoutes, StayRightWhenMoreIsAskedThanRemembered) {
    ASSERT_TRUE(map.SetRoomType(1, 5));
    for (int32_t i = 0; i < 900; ++i) {
        avoided = {i % 300 + 1};
        // Type 5 is avoided in three of the 900 rounds, and the way round room 1 is 0, 4, 5, 6, 2.
        EXPECT_EQ(FindRoute(0, 2).size(), avoided.contains(5) ? 5u : 3u) << i;
    }
    avoided.clear();
    for (int32_t permeability = 0; permeability > -60000; --permeability)
        map.FindNextRoomOnRoute({0, 3, permeability, avoided}, uint32_t(-permeability));
    // The oldest and the newest of the 60000 questions must both still be answered rightly.
    EXPECT_EQ(FindRoute(0, 3, 0), (Route{0, 1, 2, 3}));
    EXPECT_EQ(FindRoute(0, 3, -59999), (Route{0, 1, 2, 3}));
}

TEST_F(MapRoutes, MayBeAskedForDuringASearch) {
    Route reached;
    const int32_t nearest = map.FindNearestRoom({0, -1, 1, avoided}, [&](int32_t id) {
        reached.push_back(id);
        // This starts a search inside the running one, which must not lose its place.
        EXPECT_EQ(FindRoute(id, 3).back(), 3);
        return id == 7;
    });
    EXPECT_EQ(nearest, 7);
    // Room 7 is farthest from room 0, so all others are reached before it; the order among equally
    // near ones is left open.
    std::ranges::sort(reached);
    EXPECT_EQ(reached, (Route{0, 1, 2, 3, 4, 5, 6, 7}));
}
