/*
 * Times the building of maps, the spread of properties over rooms, and the search for routes.
 * BuildMap lays a regular grid of rooms, and GetBigMap keeps one such map that several benchmarks
 * share. One that changes the shared map has to put it back, or those after it measure something
 * else. The catalogue is filled before a map is built.
 */
#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>

#include "common/Catalogue.h"
#include "world/map/Map.h"

// The map of a big game: 15 metarooms, 2,000 rooms, 6,000 doors between rooms.

static constexpr int32_t metaRoomCount = 15;
// With 10 rows and 15 metarooms this makes 2,100 rooms.
static constexpr int32_t columns = 14;
static constexpr int32_t rows = 10;
static constexpr int32_t roomSize = 150;
static constexpr int32_t heat = 2;
// The same number that LoadCatalogue lists as navigable; the two have to change together.
static constexpr int32_t smell = 6;

// The map asks the game which properties are navigable.
static void LoadCatalogue() {
    // The catalogue is global, so one load serves all the maps here.
    if (theCatalogue.HasTag("Navigable CA Indices")) return;
    const std::string folder = std::filesystem::temp_directory_path() / "lantern-bench-map";
    std::filesystem::create_directory(folder);
    std::ofstream(folder + "/map.catalogue") << "ARRAY \"Navigable CA Indices\" 1\n\"6\"\n";
    theCatalogue.AddDir(folder, "en");
    // Can go at once, as AddDir has read the file by then.
    std::filesystem::remove_all(folder);
}

// Every second column stands half a room lower, so that most rooms have six neighbours.
static void BuildMap(Map& map, int32_t metaRooms, int32_t width, int32_t height) {
    map.Reset();
    // One column more than needed leaves a gap between metarooms, and one row more makes room for
    // the lowered columns. The big map gets 15 * 15 * 150 = 33,750 by 11 * 150 = 1,650.
    map.SetSize(metaRooms * (width + 1) * roomSize, (height + 1) * roomSize);
    map.SetGridCellSize(200);
    for (int32_t i = 0; i < metaRooms; ++i) {
        const int32_t x = i * (width + 1) * roomSize;
        int32_t metaRoomId = 0;
        int32_t id = 0;
        map.AddMetaRoom(x, 0, width * roomSize, (height + 1) * roomSize, "sky", metaRoomId);
        for (int32_t column = 0; column < width; ++column) {
            for (int32_t row = 0; row < height; ++row) {
                const int32_t left = x + column * roomSize;
                // Column 1, row 2 starts at 300 + 75 = 375 and ends at 525, so on each side it
                // touches row 2 (300 to 450) and row 3 (450 to 600). With the rooms above and
                // below it, that makes six neighbours.
                const int32_t top = row * roomSize + column % 2 * roomSize / 2;
                map.AddRoom(metaRoomId, left, left + roomSize, top, top, top + roomSize, top + roomSize, id);
            }
        }
    }
    map.SetPropertyRates(0, heat, 0.5f, 0.01f, 0.9f);
}

static Map& GetBigMap() {
    static Map map;
    // A map without rooms has not been built yet; later calls return it as it is.
    if (map.GetRoomIds().empty()) {
        LoadCatalogue();
        BuildMap(map, metaRoomCount, columns, rows);
    }
    return map;
}

static void StepRoomProperties(benchmark::State& state) {
    Map& map = GetBigMap();
    for (int32_t i = 0; i < Room::PropertyCount; ++i) map.SetRoomProperty(i, i, 1);  // all are in use
    for (auto _ : state) map.StepRoomProperties();
    state.counters["rooms"] = double(map.GetRoomIds().size());
    // Only doors shared by two rooms count, not the outer walls.
    state.counters["doors"] =
        double(std::ranges::count_if(map.GetDoors(), [](const auto& door) { return door->IsShared(); }));
}
BENCHMARK(StepRoomProperties);

// Along a level floor, which smells follow. This happens whenever a creature walks from one room into the next.
static void EmitSmell(benchmark::State& state) {
    // An odd number, so that index 30 has 30 rooms on either side.
    constexpr int32_t count = 61;
    LoadCatalogue();
    Map map;
    map.Reset();
    map.SetSize(count * roomSize, roomSize);
    int32_t id = 0;
    map.AddMetaRoom(0, 0, count * roomSize, roomSize, "sky", id);
    // The metaroom is given as 0 and not as id, because AddRoom overwrites id with the number of
    // each new room.
    for (int32_t left = 0; left < count * roomSize; left += roomSize)
        map.AddRoom(0, left, left + roomSize, 0, 0, roomSize, roomSize, id);
    map.SetPropertyRates(0, smell, 1, 0, 0.9f);
    const int32_t middle = map.GetRoomIds()[count / 2];
    for (auto _ : state) {
        map.EmitNavigableProperty(middle, smell, 0.5f);
        // Takes back what the line before has added, so the smell does not pile up from pass to
        // pass.
        map.EmitNavigableProperty(middle, smell, -0.5f);
    }
}
BENCHMARK(EmitSmell);

// Doubling the rooms should double the time: by more metarooms, and by larger ones.
static void BuildRooms(benchmark::State& state) {
    LoadCatalogue();
    Map map;
    // BuildMap starts with a reset, so one map serves all passes.
    for (auto _ : state) BuildMap(map, int32_t(state.range(0)), int32_t(state.range(1)), rows);
    state.counters["rooms"] = double(map.GetRoomIds().size());
}
// The pairs meet in their number of rooms: 15 metarooms of 14 columns and one of 210 both make
// 2,100, and 30 of 14 and one of 420 both make 4,200.
BENCHMARK(BuildRooms)
    ->Args({15, 14})
    ->Args({30, 14})
    ->Args({60, 14})
    ->Args({1, 210})
    ->Args({1, 420})
    ->Unit(benchmark::kMillisecond);

static void RebuildSeams(benchmark::State& state) {
    Map& map = GetBigMap();
    int32_t id = 0;
    map.AddMetaRoom(0, 0, columns * roomSize, 2000, "sky", id);
    map.SetMetaRoomWrap(id, true);
    for (auto _ : state) {
        int32_t roomId = 0;
        // Added and deleted in the same pass, so each pass finds the metaroom empty.
        map.AddRoom(id, 0, 100, 0, 0, 100, 100, roomId);
        map.DeleteRoom(roomId);
    }
    // The map is shared, so the extra metaroom must not stay behind.
    map.SetMetaRoomWrap(id, false);
    map.DeleteMetaRoom(id);
}
BENCHMARK(RebuildSeams)->Unit(benchmark::kMicrosecond);

static void FindNewRoute(benchmark::State& state) {
    Map& map = GetBigMap();
    const std::set<int32_t> avoided = {8};
    int32_t permeability = 0;  // another one each time, so that no answer is remembered
    // The route leads from room 0 to 14 * 10 - 1 = 139, the last room of the first metaroom.
    for (auto _ : state)
        benchmark::DoNotOptimize(map.FindRouteLength({0, columns * rows - 1, --permeability, avoided}, 0));
}
BENCHMARK(FindNewRoute)->Unit(benchmark::kMicrosecond);

static void FindRememberedRoute(benchmark::State& state) {
    Map& map = GetBigMap();
    const std::set<int32_t> avoided = {8};
    // The question stays the same, so from the second pass on its answer can be a remembered one.
    for (auto _ : state) benchmark::DoNotOptimize(map.FindNextRoomOnRoute({0, columns * rows - 1, 60, avoided}, 0));
}
BENCHMARK(FindRememberedRoute);
