/*
 * Draws lines of changing values onto the surface of a part. AddLine makes a ring of valueCount
 * places for each line, AddValue fills it and DrawLineOfValues reads it from the oldest value to
 * the newest. All rings have the same size, which Read checks, because the other methods index
 * them without looking again. The surface is redrawn as a whole, once the last line has got its
 * value.
 */
#include "agents/parts/UIGraph.h"

#include <algorithm>
#include <cmath>

#include "display/engine/BitmapDrawing.h"
#include "display/engine/Lines.h"
#include "display/entity/ClonedEntityImage.h"
#include "display/images/Bitmap.h"
#include "display/scene/Sprite.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"

namespace {

const RegisterPersistent<UIGraph> registration("UIGraph");

constexpr int32_t kind = CompoundPart::AnyPart | CompoundPart::TakesMessages | CompoundPart::GraphPart;

// No surface is as wide: more values would only fill the memory.
constexpr int32_t mostValues = 1'000'000;

// Far outside any surface, and still a place that lines can be drawn to.
constexpr float farthest = 1 << 20;

int32_t FindHeight(const GraphLine& line, float value, int32_t surfaceHeight) {
    const auto height = float(surfaceHeight);
    const float range = line.maxY - line.minY;
    // For a range from 0 to 10 and a height of 100, the value 10 gives 0, 5 gives 50 and 0 gives
    // 100, one below the last row. A range of zero would divide by zero, so such a line lies flat
    // on the last row.
    const float y = range != 0 ? height - (value - line.minY) * height / range : height - 1;
    // NaN would pass through clamp, and turning it into an integer is undefined. Infinite values
    // end at the limits.
    return std::isnan(y) ? surfaceHeight : int32_t(std::clamp(y, -farthest, farthest));
}

}  // namespace

// Read takes the fields in the same order.
void GraphLine::Write(QuillarksArchive& archive) const {
    archive.Write(red);
    archive.Write(green);
    archive.Write(blue);
    archive.Write(minY);
    archive.Write(maxY);
    archive.Write(nextIndex);
    archive.Write(wrapped);
    archive.Write(values);
}

void GraphLine::Read(QuillarksArchive& archive) {
    archive.Read(red);
    archive.Read(green);
    archive.Read(blue);
    archive.Read(minY);
    archive.Read(maxY);
    archive.Read(nextIndex);
    archive.Read(wrapped);
    archive.Read(values);
}

UIGraph::UIGraph() : UIPart(kind) {}

UIGraph::UIGraph(const FilePath& gallery, int32_t firstImage, Vector2 offset, int32_t relativePlane, int32_t valueCount)
    : UIPart(kind, gallery, firstImage, offset, relativePlane), valueCount(std::clamp(valueCount, 0, mostValues)) {}

bool UIGraph::Write(QuillarksArchive& archive) const {
    UIPart::Write(archive);
    archive.Write(lines);
    archive.Write(valueCount);
    return true;
}

bool UIGraph::Read(QuillarksArchive& archive) {
    if (!UIPart::Read(archive)) return false;
    archive.Read(lines);
    archive.Read(valueCount);
    // The limit of at least 1 lets nextIndex be 0 in a graph without places.
    const bool isSound = valueCount >= 0 && std::ranges::all_of(lines, [this](const GraphLine& line) {
                             return line.values.size() == size_t(valueCount) && line.nextIndex >= 0 &&
                                    line.nextIndex < std::max(valueCount, 1);
                         });
    if (!isSound) throw QuillarksArchive::Exception("Damaged graph");
    if (IsSurfaceNew(archive)) Redraw();
    return true;
}

void UIGraph::AddLine(uint8_t red, uint8_t green, uint8_t blue, float minY, float maxY) {
    // The ring has its full size from the start, filled with zeros; nextIndex and wrapped tell
    // which of them are real values.
    lines.push_back({red, green, blue, minY, maxY, std::vector<float>(size_t(valueCount))});
}

void UIGraph::AddValue(int32_t number, float value) {
    // Without places there is nothing to index, so this has to come before the ring is touched.
    if (valueCount == 0 || number < 0 || size_t(number) >= lines.size()) return;
    GraphLine& line = lines[size_t(number)];
    line.values[size_t(line.nextIndex)] = value;
    if (++line.nextIndex == valueCount) {
        line.nextIndex = 0;
        line.wrapped = true;
    }
    if (&line == &lines.back()) Redraw();
}

void UIGraph::Redraw() {
    Bitmap* const surface = GetSurface();
    if (!surface) return;
    GetSurfaceImage()->sprite->ClearWritableBitmaps();
    for (const GraphLine& line : lines) DrawLineOfValues(*surface, line);
}

void UIGraph::DrawLineOfValues(Bitmap& surface, const GraphLine& line) const {
    // Until the ring was full once, the values start at 0. After that the oldest is the one to be
    // overwritten next: with 4 places and nextIndex 1, the order is 1, 2, 3, 0.
    const int32_t count = line.wrapped ? valueCount : line.nextIndex;
    const int32_t oldest = line.wrapped ? line.nextIndex : 0;
    const LineStyle style = {line.red, line.green, line.blue};
    Point last;
    for (int32_t i = 0; i < count; ++i) {
        const float value = line.values[size_t((int64_t(oldest) + i) % valueCount)];
        // Pushes a line that is not yet full to the right: 2 values of 4 take steps 2 and 3, which
        // is 50 and 75 on a surface 100 wide.
        const int64_t step = int64_t(valueCount) - count + i;
        const Point point = {int32_t(surface.GetWidth() * step / valueCount),
                             FindHeight(line, value, surface.GetHeight())};
        // The first value only gives a starting point, so a single value draws nothing.
        if (i > 0) DrawLineOntoBitmap(surface, last, point, style);
        last = point;
    }
}
