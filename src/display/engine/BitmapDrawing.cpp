/*
 * Copies, recolours and overlays bitmaps, and draws lines, on pixels of 16 or 32 bits. The two
 * bitmap functions supply only a rule for one pixel; MixBitmaps checks the place and settles the
 * source's format, and MixPixels settles the destination's and runs over the rows. The rule learns
 * the destination's format from the type of its second argument. Lines are clipped first and then
 * written straight into the pixels.
 */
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

// With 16 bits there is no alpha: 0 is clear and everything else covers fully.
bool CoversLess(uint16_t pixel, uint16_t other) {
    return pixel == 0 && other != 0;
}
// The top byte is the alpha, so 0x80FFFFFF covers less than 0xFF000000, whatever the colours.
bool CoversLess(uint32_t pixel, uint32_t other) {
    return pixel >> 24 < other >> 24;
}

// Each pixel of the destination becomes what the function makes of that of the source and of itself.
template <typename To, typename From, typename Mix>
void MixPixels(Bitmap& destination, To* to, Point position, const Bitmap& source, const From* from, const Mix& mix) {
    // Without pixels on either side nothing is written, and the destination is not marked as
    // changed.
    if (!to || !from) return;
    const size_t width = size_t(source.GetWidth());
    const size_t stride = size_t(destination.GetWidth());
    // Position (3, 2) in a bitmap 10 wide starts at pixel 23. There is no check of bounds here:
    // Fits must have passed before.
    to += size_t(position.y) * stride + size_t(position.x);
    // The destination is both second input and output, so the rule sees the old pixel before it is
    // replaced.
    for (int32_t row = 0; row < source.GetHeight(); ++row, from += width, to += stride)
        std::transform(from, from + width, to, to, mix);
    destination.MarkChanged();
}

template <typename From, typename Mix>
void MixPixels(Bitmap& destination, Point position, const Bitmap& source, const From* from, const Mix& mix) {
    if (destination.Is32Bit()) {
        MixPixels(destination, destination.GetPixels32(), position, source, from, mix);
    } else {
        MixPixels(destination, destination.GetPixels(), position, source, from, mix);
    }
}

// A source that sticks out by even one pixel is refused as a whole, not clipped. The sums are in
// 64 bits, as a position near the limit of int32_t would overflow.
bool Fits(const Bitmap& source, Point position, const Bitmap& destination) {
    return position.x >= 0 && position.y >= 0 && int64_t(position.x) + source.GetWidth() <= destination.GetWidth() &&
           int64_t(position.y) + source.GetHeight() <= destination.GetHeight();
}

template <typename Mix>
void MixBitmaps(Bitmap& destination, Point position, Bitmap& source, const Mix& mix) {
    if (!Fits(source, position, destination)) return;
    if (source.Is32Bit()) {
        MixPixels(destination, position, source, source.GetPixels32(), mix);
    } else if (dynamic_cast<CompressedBitmap*>(&source)) {
        // Compressed data cannot be walked pixel by pixel, so it is first expanded to 32 bits, in
        // rows as wide as the source.
        std::vector<uint32_t> expanded(source.GetPixelCount());
        source.ExportRgba(expanded.data(), {});
        MixPixels(destination, position, source, expanded.data(), mix);
    } else {
        MixPixels(destination, position, source, source.GetPixels(), mix);
    }
}

template <typename Pixel>
void DrawLine(Pixel* pixels, int32_t width, Point from, Point to, Pixel colour) {
    // Writes without checking bounds, and so relies on the ends having been clipped to the bitmap.
    WalkLine(from, to, [&](Point at) { pixels[size_t(at.y) * size_t(width) + size_t(at.x)] = colour; });
}

}  // namespace

void DrawBitmapOntoBitmap(Bitmap& destination, Point position, Bitmap& source, uint16_t clearColour,
                          uint16_t setColour) {
    // Two zeros ask for a plain copy. Any other pair makes a picture of two colours: with 0 and
    // 0xFFFF, each pixel that is not 0 becomes 0xFFFF. The test is made in 16 bits, so a 32-bit
    // pixel that reduces to 0 counts as clear.
    if (clearColour == 0 && setColour == 0) {
        MixBitmaps(destination, position, source, []<typename To>(auto pixel, To) { return ConvertPixel<To>(pixel); });
    } else {
        MixBitmaps(destination, position, source, [=]<typename To>(auto pixel, To) {
            return ConvertPixel<To>(ConvertPixel<uint16_t>(pixel) != 0 ? setColour : clearColour);
        });
    }
}

void DrawBitmapOverBitmap(Bitmap& destination, Point position, Bitmap& source) {
    MixBitmaps(destination, position, source, []<typename To>(auto pixel, To below) {
        // Converted first, so that both are compared in the destination's format. One of the two
        // is taken whole, without blending, and on a tie the source wins.
        const To above = ConvertPixel<To>(pixel);
        return CoversLess(above, below) ? below : above;
    });
}

void DrawLineOntoBitmap(Bitmap& bitmap, Point from, Point to, const LineStyle& style) {
    const int32_t width = bitmap.GetWidth();
    // Moves the ends to where the line enters and leaves the bitmap; a line wholly outside changes
    // nothing.
    if (!ClipLine({0, 0, width, bitmap.GetHeight()}, from, to)) return;
    if (uint32_t* const wide = bitmap.GetPixels32()) {
        DrawLine(wide, width, from, to, style.GetPixel());
    } else if (uint16_t* const narrow = bitmap.GetPixels()) {
        DrawLine(narrow, width, from, to, Reduce565(style.GetPixel()));
    } else {
        return;
    }
    bitmap.MarkChanged();
}
