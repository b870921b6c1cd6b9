#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "common/Geometry.h"

class DrawableObject;

// All objects that cameras draw, by place and in drawing order: lower planes first, and within a plane in the order in
// which they were added. A view finds what it shows without a look at the rest.
//
// The world is covered by grids, each with cells twice as large as those of the one before. An object lies in a single
// cell, the one with its top left corner, of the first grid whose cells are as large as the object. So it is filed anew
// only when it comes into another cell, and a view that looks one cell further to the left and upwards misses nothing.
//
// Main thread only.
class DrawIndex {
  public:
    struct Entry {
        DrawableObject* object;
        int32_t plane;
        uint64_t number;  // counts up with each object that is added
        bool operator<(const Entry& other) const {
            return plane != other.plane ? plane < other.plane : number < other.number;
        }
        bool operator==(const Entry& other) const { return number == other.number; }
    };

    static DrawIndex& Get();

    // Both do nothing, and answer false, for an object that is already in, or already out.
    bool Add(DrawableObject& object);
    bool Remove(DrawableObject& object);
    void MarkChanged(const DrawableObject& object);
    // Files what has changed. Before a view is drawn.
    void Update();

    // Adds all objects that touch the area, and some near it, in no order.
    void Find(const Rect& area, std::vector<Entry>& found) const;
    // Those in front of the world, in drawing order.
    const std::vector<Entry>& GetFloating() const { return floating; }

  private:
    struct Cell {
        int32_t grid;
        std::vector<int32_t> records;
    };
    struct Record {
        Entry entry;
        uint64_t cellKey = 0;
        Cell* cell = nullptr;
        size_t placeInCell = 0;
        bool isFloating = false;
        bool hasChanged = false;
    };

    // Cells are 2 to the power of the grid's number wide.
    static constexpr int32_t FirstGrid = 8;
    static constexpr int32_t GridCount = 33;
    static uint64_t MakeKey(int32_t grid, int64_t column, int64_t row);

    DrawIndex();
    void File(int32_t recordIndex);
    void TakeOut(Record& record);
    void SetFloating(Record& record, bool isFloating);
    void AddCell(const Cell& cell, std::vector<Entry>& found) const;
    void DropEmptyCells();

    const bool isEnabled;
    std::vector<Record> records;
    std::vector<int32_t> freeRecords;
    std::vector<int32_t> changedRecords;
    std::vector<Entry> floating;
    std::unordered_map<uint64_t, Cell> cells;
    size_t emptyCells = 0;
    std::array<int32_t, GridCount> objectsInGrid{};
    uint64_t lastNumber = 0;
};
