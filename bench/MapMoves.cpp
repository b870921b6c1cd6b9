/*
 * Times box sweeps, a line of sight and a search for a free place in one shared map. GetHills
 * builds it on first use, with floors that rise and fall from column to column, and closes the
 * doors between rooms that lie on top of each other. The queries leave the map as it is, so the
 * benchmarks can run in any order.
 */
#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>
#include <vector>

#include "common/Catalogue.h"
#include "world/map/Map.h"
#include "world/map/SweepContact.h"

// Moves, lines and searches in a map of 200 rooms with sloping floors.

static Map& GetHills() {
    static Map map;
    if (!map.GetRoomIds().empty()) return map;
    if (!theCatalogue.HasTag("Navigable CA Indices")) {
        const std::string folder = std::filesystem::temp_directory_path() / "lantern-bench-moves";
        std::filesystem::create_directory(folder);
        std::ofstream(folder + "/map.catalogue") << "ARRAY \"Navigable CA Indices\" 1\n\"6\"\n";
        theCatalogue.AddDir(folder, "en");
        std::filesystem::remove_all(folder);
    }
    constexpr int32_t columns = 50, rows = 4, width = 200, height = 300;
    int32_t id = 0;
    map.SetSize(columns * width + 100, rows * height + 200);
    map.SetGridCellSize(200);
    map.AddMetaRoom(0, 0, columns * width, rows * height + 100, "sky", id);
    // Height of a corner. Column 1 gives 37, column 2 gives 74 and column 3 gives 111 % 90 = 21. A
    // room takes its right side from the next column and its floor from the next row, so
    // neighbours share their corners and no gaps open.
    const auto level = [](int32_t column, int32_t row) { return row * height + column * 37 % 90; };
    for (int32_t column = 0; column < columns; ++column)
        for (int32_t row = 0; row < rows; ++row)
            map.AddRoom(0, column * width, (column + 1) * width, level(column, row), level(column + 1, row),
                        level(column, row + 1), level(column + 1, row + 1), id);
    // Doors between upper and lower rooms get 0 while the queries below ask with 50, so floors
    // hold. Doors between columns stay as they are.
    for (const auto& door : map.GetDoors())
        if (door->IsShared() && door->orientation == Door::Horizontal)
            map.SetDoorPermeability(door->firstRoomId, door->secondRoomId, 0);
    return map;
}

static void MoveInTheOpen(benchmark::State& state) {
    Map& map = GetHills();
    SweepContact contact;
    for (auto _ : state) benchmark::DoNotOptimize(map.SweepBox({90, 150}, 20, 20, {5, 5}, 50, 0, contact));
}
BENCHMARK(MoveInTheOpen);

// Down to the floor.
static void Land(benchmark::State& state) {
    Map& map = GetHills();
    SweepContact contact;
    // Taken from its upper left corner, the box ends at 310, just above a floor that lies at about
    // 317 to 320 there. A fall of 40 has to meet it.
    for (auto _ : state) benchmark::DoNotOptimize(map.SweepBox({90, 290}, 20, 20, {5, 40}, 50, 0, contact));
}
BENCHMARK(Land);

static void LookAlongALine(benchmark::State& state) {
    Map& map = GetHills();
    // From column 0 to column 4 within the top row, so the line passes four doors between columns.
    for (auto _ : state) benchmark::DoNotOptimize(map.DistanceToFirstBarrier({90, 150}, {900, 240}, 50));
}
BENCHMARK(LookAlongALine);

// Too high for any room: all 40,200 places are tried.
static void SearchInVain(benchmark::State& state) {
    Map& map = GetHills();
    Vector2 place;
    // Rooms are 300 high at every point and the box is 500, so place is never filled in and is not
    // read.
    for (auto _ : state) benchmark::DoNotOptimize(map.FindClearPlaceForBox({2000, 600}, 20, 500, 50, 0, place));
}
BENCHMARK(SearchInVain)->Unit(benchmark::kMillisecond);
