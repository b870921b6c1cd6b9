/*
 * Sets up and clears the map, and keeps the grid of square cells that lists the rooms near each
 * place. A new map size or cell size is checked first; then the whole grid is built anew from the
 * rooms. Clearing and rebuilding both end with a new topology stamp, and remembered routes are
 * forgotten with it.
 */
#include "world/map/Map.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>

#include "common/Numbers.h"

const bool Map::IsDoorIndexUsed = [] {
    const char* const setting = std::getenv("OZM_DOOR_INDEX");
    return !setting || *setting != '0';
}();

Map::Map() : rates(size_t(Room::TypeCount) * Room::PropertyCount) {
    Reset();
}

Map::~Map() {
    Clear();
}

void Map::Clear() {
    ReportEmissionComparison();
    doors.clear();
    rooms.clear();
    roomIds.clear();
    metaRooms.clear();
    metaRoomIds.clear();
    links.clear();
    grid.clear();
    gridColumns = 0;
    gridRows = 0;
    seams.clear();
    doorIndex = {};
    TopologyChanged();
}

void Map::Reset() {
    Clear();
    firstRoomId = 0;
    firstMetaRoomId = 0;
    currentMetaRoomId = -1;
    wrappingMetaRoomCount = 0;
    metaRoomsOverlap = false;
    lastFoundMetaRoomId = -1;
    seamPermeabilities.clear();
    propertiesInUse = {};
    nextPropertyIndex = 0;
    farRight = -1;
    farBottom = -1;
    width = 100;
    height = 100;
    gridCellSize = 100;
    // With 100 by 100 and cells of 100, this leaves a grid of one empty cell.
    BuildRoomGrid();
}

// Whoever remembers something about rooms compares the stamp, also across a reset: it never starts again.
void Map::TopologyChanged() {
    // Zero is skipped when the counter wraps round, because a fresh DoorIndex has builtFor 0 and
    // must not pass for one built for the present topology.
    if (++topologyStamp == 0) topologyStamp = 1;
    isStepLaidOut = false;
    ForgetRoutes();
}

// Counts a partly covered cell as a whole one: extent 250 with cells of 100 gives 3.49, less a
// half 2.99, rounded to 3. Anything below one cell gives 0.
int32_t Map::CountGridLines(float extent, float cellSize) {
    const float cells = (cellSize - 1 + extent) / cellSize;
    return cells >= 1 ? RoundToInteger(cells - 0.5f) : 0;
}

int64_t Map::CountGridCells(float mapWidth, float mapHeight, float cellSize) {
    // Widened before multiplying, so that two large counts do not overflow 32 bits.
    return int64_t(CountGridLines(mapWidth, cellSize)) * CountGridLines(mapHeight, cellSize);
}

bool Map::IsSizeValid(float mapWidth, float mapHeight, float cellSize) {
    if (!std::isfinite(mapWidth) || !std::isfinite(mapHeight) || !std::isfinite(cellSize) || cellSize <= 0)
        return false;
    const int64_t cells = CountGridCells(mapWidth, mapHeight, cellSize);
    return cells >= 0 && cells <= std::numeric_limits<int32_t>::max();
}

bool Map::SetSize(int32_t newWidth, int32_t newHeight) {
    const auto wide = float(newWidth);
    const auto high = float(newHeight);
    if (newWidth <= 1 || newHeight <= 1 || wide <= farRight || high <= farBottom) return false;
    if (!IsSizeValid(wide, high, gridCellSize)) return false;
    width = wide;
    height = high;
    BuildRoomGrid();
    return true;
}

bool Map::SetGridCellSize(float size) {
    if (!IsSizeValid(width, height, size)) return false;
    gridCellSize = size;
    BuildRoomGrid();
    return true;
}

// Doubles the cell size until the grid fits: 200000 by 100000 with cells of 100 needs 2000000
// cells, with cells of 200 only 500000. The larger size stays in gridCellSize for later rebuilds.
void Map::BuildRoomGrid() {
    while (CountGridCells(width, height, gridCellSize) > MaxGridCells) gridCellSize *= 2;
    gridColumns = CountGridLines(width, gridCellSize);
    gridRows = CountGridLines(height, gridCellSize);
    grid.assign(size_t(gridColumns) * size_t(gridRows), {});
    for (const auto& room : rooms)
        if (room) AddRoomToGrid(*room);
    TopologyChanged();
}

// Pieces of a room's ceiling and floor may lie a little outside its bounds, where neighbours stand out of line.
bool Map::FindGridCells(const Room& room, GridArea& cells) const {
    constexpr float margin = 2;
    const FloatRect& bounds = room.bounds;
    return FindGridCells({bounds.left, bounds.top - margin, bounds.right, bounds.bottom + margin}, cells);
}

void Map::AddRoomToGrid(const Room& room) {
    GridArea cells;
    if (!FindGridCells(room, cells)) return;
    for (int32_t column = cells.firstColumn; column <= cells.lastColumn; ++column) {
        for (int32_t row = cells.firstRow; row <= cells.lastRow; ++row) {
            std::vector<int32_t>& cell = GetGridCell(column, row);
            // Adding a room again leaves a single entry in each cell.
            if (std::ranges::find(cell, room.id) == cell.end()) cell.push_back(room.id);
        }
    }
}

// Call this while the room still has the bounds it was added with; after a change other cells
// would be searched, and the id could stay behind.
void Map::RemoveRoomFromGrid(const Room& room) {
    GridArea cells;
    if (!FindGridCells(room, cells)) return;
    for (int32_t column = cells.firstColumn; column <= cells.lastColumn; ++column)
        for (int32_t row = cells.firstRow; row <= cells.lastRow; ++row) std::erase(GetGridCell(column, row), room.id);
}
