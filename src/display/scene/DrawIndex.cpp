/*
 * Files the objects to be drawn in grid cells by their bounds, so that a view has to look only at
 * cells near it. Add and MarkChanged merely queue a record; Update files the queued ones, so it
 * must run before Find for the answer to be current. Objects in front of the world are also kept
 * in a sorted list. Records refer to each other's places by index because their vector can move,
 * whereas cells are held by pointer.
 */
#include "display/scene/DrawIndex.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <memory>

#include "display/scene/DrawableObject.h"

DrawableObject::~DrawableObject() {
    // Leaves no dangling pointer in the index. Remove calls no virtual method of the object, whose
    // derived part is already gone here.
    if (indexRecord >= 0) DrawIndex::Get().Remove(*this);
}

void DrawableObject::MarkChanged() {
    if (indexRecord >= 0) DrawIndex::Get().MarkChanged(*this);
}

// Never destroyed: objects that go at the very end of the program still leave it.
DrawIndex& DrawIndex::Get() {
    static DrawIndex& index = *std::unique_ptr<DrawIndex>(new DrawIndex).release();
    return index;
}

// Without the index every view looks at every object, which shows whether a missing one is the index's fault.
DrawIndex::DrawIndex()
    : isEnabled([] {
          const char* const setting = std::getenv("OZM_DRAW_INDEX");
          // Only the first character counts: unset or empty leaves the index on, "0" turns it off.
          return !setting || setting[0] != '0';
      }()) {}

bool DrawIndex::Add(DrawableObject& object) {
    if (object.indexRecord >= 0) return false;
    if (freeRecords.empty()) {
        freeRecords.push_back(int32_t(records.size()));
        records.emplace_back();
    }
    object.indexRecord = freeRecords.back();
    freeRecords.pop_back();
    // The plane is copied, so the sort key stays fixed while the object is in, even if its own
    // plane changes.
    records[size_t(object.indexRecord)].entry = {&object, object.plane, ++lastNumber};
    // A reused record may still be queued from its former object. Then this adds nothing, and the
    // old place in the queue serves the new object.
    MarkChanged(object);
    return true;
}

bool DrawIndex::Remove(DrawableObject& object) {
    if (object.indexRecord < 0) return false;
    Record& record = records[size_t(object.indexRecord)];
    TakeOut(record);
    // Looks the entry up by plane and number, so both must still be as they were when it was
    // inserted.
    SetFloating(record, false);
    record.entry.object = nullptr;
    freeRecords.push_back(object.indexRecord);
    object.indexRecord = -1;
    return true;
}

void DrawIndex::MarkChanged(const DrawableObject& object) {
    Record& record = records[size_t(object.indexRecord)];
    if (record.hasChanged) return;
    record.hasChanged = true;
    changedRecords.push_back(object.indexRecord);
}

void DrawIndex::Update() {
    for (const int32_t index : changedRecords) {
        records[size_t(index)].hasChanged = false;
        // Null when the object was removed after it had been marked.
        if (records[size_t(index)].entry.object) File(index);
    }
    changedRecords.clear();
    // With 500 records, the empty cells go once there are more than 1524 of them.
    if (emptyCells > records.size() + 1024) DropEmptyCells();
}

// The grid takes the top 6 bits, column and row 29 each. The mask keeps the sign bits of a
// negative column or row out of its neighbours: column -1 becomes 2 to the power of 29, less 1.
uint64_t DrawIndex::MakeKey(int32_t grid, int64_t column, int64_t row) {
    constexpr uint64_t mask = (uint64_t(1) << 29) - 1;
    return uint64_t(grid) << 58 | (uint64_t(column) & mask) << 29 | (uint64_t(row) & mask);
}

void DrawIndex::File(int32_t recordIndex) {
    Record& record = records[size_t(recordIndex)];
    const Rect bound = record.entry.object->GetBound();
    const int64_t left = std::min(bound.left, bound.right);
    const int64_t top = std::min(bound.top, bound.bottom);
    const int64_t size = std::max(std::max(bound.left, bound.right) - left, std::max(bound.top, bound.bottom) - top);
    // Size 256 gives bit_width(255) = 8, hence cells of 256; size 257 gives 9, hence cells of 512.
    // An empty bound goes into the first grid.
    const int32_t grid = std::max(FirstGrid, int32_t(std::bit_width(uint64_t(std::max<int64_t>(size - 1, 0)))));
    // The shift rounds down for negative places too: -1 >> 8 is -1, where a division would give 0
    // and mix both sides of the origin.
    const uint64_t key = MakeKey(grid, left >> grid, top >> grid);
    if (!record.cell || record.cellKey != key) {
        TakeOut(record);
        const auto [found, isNew] = cells.try_emplace(key);
        Cell& cell = found->second;
        if (!isNew && cell.records.empty()) --emptyCells;
        cell.grid = grid;
        // Stays valid when the map grows, as unordered_map does not move its elements.
        record.cell = &cell;
        record.cellKey = key;
        record.placeInCell = cell.records.size();
        cell.records.push_back(recordIndex);
        ++objectsInGrid[size_t(grid)];
    }
    SetFloating(record, record.entry.object->floating != 0);
}

void DrawIndex::TakeOut(Record& record) {
    if (!record.cell) return;
    Cell& cell = *record.cell;
    const int32_t last = cell.records.back();
    // The last record fills the gap, so removal takes no search. If the record is itself the last,
    // these two writes change nothing.
    cell.records[record.placeInCell] = last;
    records[size_t(last)].placeInCell = record.placeInCell;
    cell.records.pop_back();
    if (cell.records.empty()) ++emptyCells;
    --objectsInGrid[size_t(cell.grid)];
    record.cell = nullptr;
}

void DrawIndex::SetFloating(Record& record, bool isFloating) {
    if (record.isFloating == isFloating) return;
    record.isFloating = isFloating;
    // Numbers are unique, so for an entry in the list this is its exact place.
    const auto place = std::lower_bound(floating.begin(), floating.end(), record.entry);
    if (isFloating) {
        floating.insert(place, record.entry);
    } else {
        floating.erase(place);
    }
}

void DrawIndex::Find(const Rect& area, std::vector<Entry>& found) const {
    for (int32_t grid = FirstGrid; grid < GridCount; ++grid) {
        if (objectsInGrid[size_t(grid)] == 0) continue;
        // One cell more: the corner of what is seen here may lie there.
        const int64_t left = (int64_t(std::min(area.left, area.right)) >> grid) - 1;
        const int64_t top = (int64_t(std::min(area.top, area.bottom)) >> grid) - 1;
        const int64_t right = int64_t(std::max(area.left, area.right)) >> grid;
        const int64_t bottom = int64_t(std::max(area.top, area.bottom)) >> grid;
        // An area of 1920 by 1080 from the origin spans 9 by 6 cells of 256, thus 54 lookups. When
        // fewer cells than that exist, walking them all is cheaper, though it also yields distant
        // objects of this grid.
        if (!isEnabled || (right - left + 1) * (bottom - top + 1) > int64_t(cells.size())) {
            for (const auto& [key, cell] : cells)
                if (cell.grid == grid) AddCell(cell, found);
            continue;
        }
        for (int64_t row = top; row <= bottom; ++row) {
            for (int64_t column = left; column <= right; ++column) {
                const auto cell = cells.find(MakeKey(grid, column, row));
                if (cell != cells.end()) AddCell(cell->second, found);
            }
        }
    }
}

void DrawIndex::AddCell(const Cell& cell, std::vector<Entry>& found) const {
    for (const int32_t index : cell.records) found.push_back(records[size_t(index)].entry);
}

// They stay for the objects that come back, until there are too many.
void DrawIndex::DropEmptyCells() {
    // No record points to an empty cell, so none is left with a dangling pointer.
    std::erase_if(cells, [](const auto& entry) { return entry.second.records.empty(); });
    emptyCells = 0;
}
