/*
 * Paints shapes with smooth edges by testing sixteen points in each pixel. The Add methods mark
 * covered points in a mask, one bit for each; Paint or PaintGradient then lays colour through the
 * mask over the picture and empties it. Shapes added before one Paint therefore merge, and their
 * overlaps do not become denser. firstRow and lastRow bound the marked rows, so painting leaves
 * out the rest. Colours are held multiplied by their alpha until GetPixels divides it out again.
 */
#include "tools/makegame/Canvas.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "display/images/PixelFormats.h"

namespace {

constexpr int samples = 4;  // in each direction

}  // namespace

Canvas::Canvas(int width, int height)
    : width(width), height(height), pixels(size_t(width) * height), mask(size_t(width) * height), firstRow(height) {}

void Canvas::AddSpan(int subRow, double left, double right) {
    // Division rounds towards zero, so sub-row -1 would land in row 0; this is why the next line
    // tests subRow itself.
    const int row = subRow / samples;
    if (subRow < 0 || row >= height) return;
    // The points whose middle lies in the span.
    const int first = std::max(0, int(std::ceil(std::clamp(left, -1.0, width + 1.0) * samples - 0.5)));
    // A span from 1 to 2.5 covers points 4 to 9, with end at 10. As end is exclusive, spans that
    // touch share no point. Clamping comes before the conversion, since a double outside the range
    // of int must not be converted.
    const int end = std::min(width * samples, int(std::ceil(std::clamp(right, -1.0, width + 1.0) * samples - 0.5)));
    if (first >= end) return;
    firstRow = std::min(firstRow, row);
    lastRow = std::max(lastRow, row);
    uint16_t* const line = mask.data() + size_t(row) * width;
    const int shift = subRow % samples * samples;
    for (int x = first; x < end;) {
        // A pixel with all four points inside is marked at once: of points 4 to 9, pixel 1 gets 4
        // to 7 together and pixel 2 gets 8 and 9 singly.
        if (x % samples == 0 && x + samples <= end) {
            line[x / samples] |= uint16_t(15 << shift);
            x += samples;
        } else {
            line[x / samples] |= uint16_t(1 << (shift + x % samples));
            ++x;
        }
    }
}

void Canvas::AddPolygon(std::span<const Vertex> outline) {
    if (outline.size() < 3) return;
    const auto [top, bottom] = std::ranges::minmax_element(outline, {}, [](const Vertex& vertex) { return vertex.y; });
    const int first = std::max(0, int(std::floor(top->y * samples)));
    const int last = std::min(height * samples - 1, int(std::ceil(bottom->y * samples)));
    std::vector<double> crossings;
    for (int subRow = first; subRow <= last; ++subRow) {
        const double y = (subRow + 0.5) / samples;
        crossings.clear();
        for (size_t i = 0; i < outline.size(); ++i) {
            const Vertex& a = outline[i];
            const Vertex& b = outline[(i + 1) % outline.size()];
            // With <= on both ends, a corner that lies exactly on the line is not counted wrongly,
            // and level edges are left out, so b.y - a.y is not 0 here. The number of crossings
            // stays even, as the pairs below need.
            if ((a.y <= y) != (b.y <= y)) crossings.push_back(a.x + (y - a.y) / (b.y - a.y) * (b.x - a.x));
        }
        std::ranges::sort(crossings);
        // Fills from the first crossing to the second, from the third to the fourth and so on, so
        // an outline that crosses itself can leave holes.
        for (size_t i = 0; i + 1 < crossings.size(); i += 2) AddSpan(subRow, crossings[i], crossings[i + 1]);
    }
}

void Canvas::AddEllipse(Vertex centre, double radiusX, double radiusY) {
    const int first = std::max(0, int(std::floor((centre.y - radiusY) * samples)));
    const int last = std::min(height * samples - 1, int(std::ceil((centre.y + radiusY) * samples)));
    for (int subRow = first; subRow <= last; ++subRow) {
        const double distance = ((subRow + 0.5) / samples - centre.y) / radiusY;
        if (distance * distance >= 1) continue;
        const double half = radiusX * std::sqrt(1 - distance * distance);
        AddSpan(subRow, centre.x - half, centre.x + half);
    }
}

// Discs at the points round off the ends and fill the corners between the bands; a single point
// becomes a dot.
void Canvas::AddStroke(std::span<const Vertex> points, double thickness) {
    const double half = thickness / 2;
    for (const Vertex& point : points) AddEllipse(point, half, half);
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        const Vertex& a = points[i];
        const Vertex& b = points[i + 1];
        const double length = std::sqrt((b.x - a.x) * (b.x - a.x) + (b.y - a.y) * (b.y - a.y));
        // Equal neighbours need no band, and their length would be a division by zero below.
        if (length == 0) continue;
        const Vertex side = {-(b.y - a.y) / length * half, (b.x - a.x) / length * half};
        const Vertex outline[] = {{a.x + side.x, a.y + side.y},
                                  {b.x + side.x, b.y + side.y},
                                  {b.x - side.x, b.y - side.y},
                                  {a.x - side.x, a.y - side.y}};
        AddPolygon(outline);
    }
}

template <typename ColourOfRow>
void Canvas::Composite(ColourOfRow colourOfRow) {
    for (int y = firstRow; y <= lastRow; ++y) {
        const Colour colour = colourOfRow(y);
        for (int x = 0; x < width; ++x) {
            uint16_t& covered = mask[size_t(y) * width + x];
            if (covered == 0) continue;
            // Eight of the sixteen points at alpha 255 give 0.5.
            const float opacity = float(std::popcount(covered)) / 16 * float(colour.alpha) / 255;
            covered = 0;
            Pixel& pixel = pixels[size_t(y) * width + x];
            pixel.red = float(colour.red) * opacity + pixel.red * (1 - opacity);
            pixel.green = float(colour.green) * opacity + pixel.green * (1 - opacity);
            pixel.blue = float(colour.blue) * opacity + pixel.blue * (1 - opacity);
            pixel.alpha = opacity + pixel.alpha * (1 - opacity);
        }
    }
    // An empty range again, so a Paint without new shapes changes nothing.
    firstRow = height;
    lastRow = -1;
}

void Canvas::Paint(const Colour& colour) {
    Composite([&](int) { return colour; });
}

void Canvas::PaintGradient(const Colour& top, const Colour& bottom) {
    const int first = firstRow;
    // The gradient runs over the marked rows, not the whole canvas: between rows 10 and 20, row 15
    // is halfway. The minimum of 1 keeps a shape of one row from dividing by zero.
    const int rows = std::max(1, lastRow - firstRow);
    Composite([&](int y) {
        const auto mix = [&](int a, int b) { return a + (b - a) * (y - first) / rows; };
        return Colour{mix(top.red, bottom.red), mix(top.green, bottom.green), mix(top.blue, bottom.blue),
                      mix(top.alpha, bottom.alpha)};
    });
}

bool Canvas::IsPainted(int x, int y) const {
    // The bounds are tested before the lookup, so points outside count as unpainted. Shapes that
    // are added but not yet painted do not count either.
    return x >= 0 && y >= 0 && x < width && y < height && pixels[size_t(y) * width + x].alpha > 0.5f;
}

std::vector<uint32_t> Canvas::GetPixels() const {
    std::vector<uint32_t> result;
    result.reserve(pixels.size());
    for (const Pixel& pixel : pixels) {
        if (pixel.alpha <= 0) {
            result.push_back(0);
            continue;
        }
        // Red 200 at opacity 0.5 on an empty pixel is held as 100 and comes back as 100 / 0.5 =
        // 200. The limit keeps rounding from going past 255.
        const auto part = [&](float value) { return uint32_t(std::min(255.0f, value / pixel.alpha + 0.5f)); };
        result.push_back(
            MakePixel(part(pixel.red), part(pixel.green), part(pixel.blue), uint32_t(pixel.alpha * 255 + 0.5f)));
    }
    return result;
}
