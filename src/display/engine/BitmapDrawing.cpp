#include "display/engine/BitmapDrawing.h"

#include <algorithm>
#include <type_traits>
#include <vector>

#include "display/engine/Lines.h"
#include "display/images/CompressedBitmap.h"

namespace {

template <typename To, typename From>
To ConvertPixel(From pixel) {
    if constexpr (std::is_same_v<To, From>) {
        return pixel;
    } else if constexpr (std::is_same_v<To, uint32_t>) {
        return Expand565(pixel);
    } else {
        return Reduce565(pixel);
    }
}

struct TwoColours {
    uint16_t clear;
    uint16_t set;
};

template <typename To, typename From>
void CopyPixels(Bitmap& destination, To* to, Point position, const Bitmap& source, const From* from,
                const TwoColours& colours) {
    if (!to || !from) return;
    const size_t width = size_t(source.GetWidth());
    const size_t stride = size_t(destination.GetWidth());
    to += size_t(position.y) * stride + size_t(position.x);
    const bool recolour = colours.clear != 0 || colours.set != 0;
    const To clear = ConvertPixel<To>(colours.clear);
    const To set = ConvertPixel<To>(colours.set);
    for (int32_t row = 0; row < source.GetHeight(); ++row, from += width, to += stride) {
        if (recolour) {
            std::transform(from, from + width, to,
                           [&](From pixel) { return ConvertPixel<uint16_t>(pixel) != 0 ? set : clear; });
        } else {
            std::transform(from, from + width, to, ConvertPixel<To, From>);
        }
    }
    destination.MarkChanged();
}

template <typename From>
void CopyPixels(Bitmap& destination, Point position, const Bitmap& source, const From* from,
                const TwoColours& colours) {
    if (destination.Is32Bit()) {
        CopyPixels(destination, destination.GetPixels32(), position, source, from, colours);
    } else {
        CopyPixels(destination, destination.GetPixels(), position, source, from, colours);
    }
}

bool Fits(const Bitmap& source, Point position, const Bitmap& destination) {
    return position.x >= 0 && position.y >= 0 && int64_t(position.x) + source.GetWidth() <= destination.GetWidth() &&
           int64_t(position.y) + source.GetHeight() <= destination.GetHeight();
}

template <typename Pixel>
void DrawLine(Pixel* pixels, int32_t width, Point from, Point to, Pixel colour) {
    WalkLine(from, to, [&](Point at) { pixels[size_t(at.y) * size_t(width) + size_t(at.x)] = colour; });
}

}  // namespace

void DrawBitmapOntoBitmap(Bitmap& destination, Point position, Bitmap& source, uint16_t clearColour,
                          uint16_t setColour) {
    if (!Fits(source, position, destination)) return;
    const TwoColours colours = {clearColour, setColour};
    if (source.Is32Bit()) {
        CopyPixels(destination, position, source, source.GetPixels32(), colours);
    } else if (dynamic_cast<CompressedBitmap*>(&source)) {
        std::vector<uint32_t> expanded(source.GetPixelCount());
        source.ExportRgba(expanded.data(), {});
        CopyPixels(destination, position, source, expanded.data(), colours);
    } else {
        CopyPixels(destination, position, source, source.GetPixels(), colours);
    }
}

void DrawLineOntoBitmap(Bitmap& bitmap, Point from, Point to, const LineStyle& style) {
    const int32_t width = bitmap.GetWidth();
    if (!ClipLine({0, 0, width, bitmap.GetHeight()}, from, to)) return;
    if (uint32_t* const wide = bitmap.GetPixels32()) {
        DrawLine(wide, width, from, to, style.GetPixel());
    } else if (uint16_t* const narrow = bitmap.GetPixels()) {
        DrawLine(narrow, width, from, to, Pack565(style.GetPixel()));
    } else {
        return;
    }
    bitmap.MarkChanged();
}
