#include <algorithm>

#include "common/Numbers.h"
#include "world/map/Map.h"

// The column (or row) of the grid that holds the coordinate. Whatever lies beside the map belongs to the cell at its
// edge. Every look-up and every entry goes through this rule, so that they agree at the borders of cells.
static int32_t FindGridLine(float coordinate, float extent, float cellSize, int32_t count) {
    if (cellSize > coordinate) return 0;
    if (coordinate >= extent - 1) return count - 1;
    return std::min(RoundToInteger(coordinate / cellSize - 0.5f), count - 1);
}

bool Map::FindGridCells(const FloatRect& area, GridArea& cells) const {
    const auto isNumber = [](float coordinate) { return coordinate == coordinate; };
    if (grid.empty() || !isNumber(area.left) || !isNumber(area.top) || !isNumber(area.right) || !isNumber(area.bottom))
        return false;
    cells.firstColumn = FindGridLine(area.left, width, gridCellSize, gridColumns);
    cells.firstRow = FindGridLine(area.top, height, gridCellSize, gridRows);
    cells.lastColumn = FindGridLine(area.right, width, gridCellSize, gridColumns);
    cells.lastRow = FindGridLine(area.bottom, height, gridCellSize, gridRows);
    return cells.lastColumn >= cells.firstColumn && cells.lastRow >= cells.firstRow;
}
