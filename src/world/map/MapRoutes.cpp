/*
 * Finds the shortest ways from room to room, for callers who want the next room, the number of
 * rooms or the whole way. These three questions first look into routes, under a key of source,
 * destination, permeability and avoided types. On a miss, SearchAndRemember runs the breadth-first
 * SearchRooms and stores the result, failures included. FindNearestRoom uses the same search but
 * bypasses the cache. Entries stay until they are trimmed, replaced or dropped by ForgetRoutes, so
 * a remembered answer reflects the rooms and doors as they were when it was searched.
 */
#include <algorithm>

#include "world/map/Map.h"

// Ways through the rooms, and the answers that were given lately. A way is remembered for each room along it, so that
// whoever follows it and asks again in the next room is answered at once.

static constexpr size_t maxRoutes = 100000;
// Must stay below maxRoutes, since TrimRouteCache takes out this many entries without checking
// again.
static constexpr size_t routesTrimmed = 10000;
static constexpr size_t maxAvoidSets = 256;

size_t Map::RouteKeyHash::operator()(const RouteKey& key) const {
    // Source and permeability sit in the upper halves, so they change only the upper 32 bits of
    // the products; the final shift brings those bits down.
    const uint64_t rooms = uint64_t(uint32_t(key.sourceId)) << 32 | uint32_t(key.destinationId);
    const uint64_t terms = uint64_t(uint32_t(key.minimumPermeability)) << 32 | uint32_t(key.avoidSet);
    // Two odd constants spread neighbouring ids over the whole table.
    return size_t((rooms * 0x9e3779b97f4a7c15ull) ^ (terms * 0xc2b2ae3d27d4eb4full)) >> 16;
}

// Both go together: the keys in routes hold numbers given out by avoidSets, and a number used
// again for another set would fetch wrong answers.
void Map::ForgetRoutes() {
    routes.clear();
    avoidSets.clear();
}

// Breadth first, so that the way has the fewest rooms. Of equal ones that wins which the neighbour lists give first.
// The wanted room that was reached first, -1 for none. The source must exist.
template <typename IsWanted>
int32_t Map::SearchRooms(RouteSearch& search, const RouteQuery& query, IsWanted isWanted) const {
    if (isWanted(query.sourceId)) return query.sourceId;
    if (search.stamps.size() < rooms.size()) {
        search.stamps.resize(rooms.size());
        search.previousRoomIds.resize(rooms.size());
    }
    // A room counts as seen when its stamp equals this one, so the arrays need no clearing between
    // searches.
    ++search.stamp;
    search.queue.assign(1, query.sourceId);
    search.stamps[query.sourceId] = search.stamp;
    // Goes by index because the queue grows inside the loop, which may move its elements.
    for (size_t next = 0; next < search.queue.size(); ++next) {
        const int32_t id = search.queue[next];
        for (const int32_t neighbourId : GetRoom(id)->neighbours) {
            const Room* const neighbour = GetRoom(neighbourId);
            // The wanted room must pass these tests too; only the source is exempt.
            if (!neighbour || search.stamps[neighbourId] == search.stamp ||
                query.avoidedTypes.contains(neighbour->type))
                continue;
            const Door* const door = FindDoor(id, neighbourId);
            // The neighbour is not stamped here, so it can still be reached through another room.
            if (!door || door->permeability < query.minimumPermeability) continue;
            search.stamps[neighbourId] = search.stamp;
            search.previousRoomIds[neighbourId] = id;
            if (isWanted(neighbourId)) return neighbourId;
            search.queue.push_back(neighbourId);
        }
    }
    return -1;
}

int32_t Map::FindNearestRoom(const RouteQuery& query, const std::function<bool(int32_t)>& isWanted) {
    Pool<RouteSearch>::Loan search(routeSearches);
    return GetRoom(query.sourceId) ? SearchRooms(*search, query, isWanted) : -1;
}

bool Map::SearchRoute(RouteSearch& search, const RouteQuery& query) const {
    search.route.clear();
    if (SearchRooms(search, query, [&](int32_t id) { return id == query.destinationId; }) < 0) return false;
    // Walks back from the end: with 9 reached from 5 and 5 from 3, it gathers 9, 5, 3, which is
    // then reversed.
    for (int32_t id = query.destinationId; id != query.sourceId; id = search.previousRoomIds[id])
        search.route.push_back(id);
    search.route.push_back(query.sourceId);
    std::ranges::reverse(search.route);
    return true;
}

Map::RouteKey Map::MakeRouteKey(const RouteQuery& query) {
    auto avoidSet = avoidSets.find(query.avoidedTypes);
    if (avoidSet == avoidSets.end()) {
        // This may empty routes as well, so callers make the key before they look anything up
        // there.
        if (avoidSets.size() >= maxAvoidSets) ForgetRoutes();
        avoidSet = avoidSets.emplace(query.avoidedTypes, int32_t(avoidSets.size())).first;
    }
    return {query.sourceId, query.destinationId, query.minimumPermeability, avoidSet->second};
}

Map::RouteEntry Map::SearchAndRemember(RouteSearch& search, const RouteQuery& query, RouteKey key, uint32_t worldTick) {
    RouteEntry answer{-1, -1, worldTick};
    if (SearchRoute(search, query)) {
        const std::vector<int32_t>& route = search.route;
        // Needs two different rooms, else there is no route[1]. The way 3, 5, 9 stores next 5 with
        // 3 rooms left for room 3, and next 9 with 2 left for room 5.
        answer = {route[1], int32_t(route.size()), worldTick};
        for (size_t i = 1; i < route.size(); ++i) {
            key.sourceId = route[i - 1];
            routes[key] = {route[i], int32_t(route.size() - i + 1), worldTick};
        }
    } else {
        routes[key] = answer;
    }
    TrimRouteCache();
    return answer;
}

// For two different rooms that exist.
Map::RouteEntry Map::FindRouteEntry(const RouteQuery& query, uint32_t worldTick) {
    const RouteKey key = MakeRouteKey(query);
    const auto known = routes.find(key);
    // A hit does not renew the tick, so trimming goes by when a way was searched, not by when it
    // was last used.
    if (known != routes.end()) return known->second;
    Pool<RouteSearch>::Loan search(routeSearches);
    return SearchAndRemember(*search, query, key, worldTick);
}

int32_t Map::FindNextRoomOnRoute(const RouteQuery& query, uint32_t worldTick) {
    if (!GetRoom(query.sourceId) || !GetRoom(query.destinationId)) return -1;
    if (query.sourceId == query.destinationId) return query.sourceId;
    return FindRouteEntry(query, worldTick).nextRoomId;
}

int32_t Map::FindRouteLength(const RouteQuery& query, uint32_t worldTick) {
    if (!GetRoom(query.sourceId) || !GetRoom(query.destinationId)) return -1;
    // Both ends are counted, hence 1 here; -1 means that there is no way.
    if (query.sourceId == query.destinationId) return 1;
    return FindRouteEntry(query, worldTick).roomsLeft;
}

void Map::FindRoute(const RouteQuery& query, uint32_t worldTick, std::vector<int32_t>& route) {
    route.clear();
    if (!GetRoom(query.sourceId) || !GetRoom(query.destinationId)) return;
    route.push_back(query.sourceId);
    if (query.sourceId == query.destinationId) return;

    RouteKey key = MakeRouteKey(query);
    auto known = routes.find(key);
    if (known != routes.end() && known->second.nextRoomId < 0) return route.clear();
    // Some entries along the way may have been trimmed, or belong to another way that was found later.
    for (int32_t left = known != routes.end() ? known->second.roomsLeft : 0;
         known != routes.end() && known->second.nextRoomId >= 0 && known->second.roomsLeft == left; --left) {
        // The count must fall by one with each step, so entries from different searches can never
        // lead in a circle.
        key.sourceId = known->second.nextRoomId;
        route.push_back(key.sourceId);
        if (key.sourceId == query.destinationId) return;
        known = routes.find(key);
    }
    // The walk has changed the key, so it is set back to the source. The new search replaces the
    // part gathered so far; if it fails, the route ends up empty.
    key.sourceId = query.sourceId;
    Pool<RouteSearch>::Loan search(routeSearches);
    SearchAndRemember(*search, query, key, worldTick);
    route = search->route;
}

void Map::TrimRouteCache() {
    if (routes.size() <= maxRoutes) return;
    std::vector<std::pair<uint32_t, RouteKey>> ages;
    ages.reserve(routes.size());
    for (const auto& [key, entry] : routes) ages.emplace_back(entry.worldTick, key);
    // Only parts the oldest entries from the rest, which is cheaper than a full sort.
    std::ranges::nth_element(ages, ages.begin() + routesTrimmed, {}, [](const auto& age) { return age.first; });
    for (size_t i = 0; i < routesTrimmed; ++i) routes.erase(ages[i].second);
}
