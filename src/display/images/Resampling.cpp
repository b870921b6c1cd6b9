/*
 * Resamples by whole steps: an Axis for each direction works out the new length and which old row
 * or column each new one comes from, and Resample copies pixels by these two. The same template
 * serves 16-bit and 32-bit pixels. A bitmap is changed only after the factor and both new sides
 * have been found possible.
 */
#include "display/images/Resampling.h"

#include <cmath>
#include <cstdint>
#include <memory>

#include "display/images/Bitmap.h"

namespace {

constexpr int32_t longestSide = 65535;

// How the pixels of one row or column are taken.
struct Axis {
    Axis(int32_t length, float factor) {
        const auto target = int32_t(float(length) * factor);
        if (target < 1) return;
        if (factor < 1) {
            // A length of 100 with factor 0.3 aims at 30: the step is 3 and the size becomes 33.
            // Rounding the step down keeps it at 1 or more.
            step = int32_t(float(length) / float(target));
            size = length / step;
        } else {
            // A length of 10 with factor 2.5 aims at 25, so each pixel is repeated twice and the
            // size is 20.
            repeat = target / length;
            size = length * repeat;
        }
    }
    // One of the two numbers is always 1, so this either divides or multiplies.
    int32_t GetSource(int32_t place) const { return place / repeat * step; }

    // Stays 0 when not even one pixel would be left.
    int32_t size = 0;
    int32_t step = 1;
    int32_t repeat = 1;
};

template <typename Pixel>
std::unique_ptr<Pixel[]> Resample(const Pixel* pixels, int32_t width, const Axis& across, const Axis& down) {
    auto result = std::make_unique_for_overwrite<Pixel[]>(size_t(across.size) * size_t(down.size));
    Pixel* next = result.get();
    for (int32_t y = 0; y < down.size; ++y) {
        const Pixel* const row = pixels + size_t(down.GetSource(y)) * size_t(width);
        for (int32_t x = 0; x < across.size; ++x) *next++ = row[across.GetSource(x)];
    }
    return result;
}

}  // namespace

void ResampleBitmap(Bitmap& bitmap, float factor) {
    const int32_t width = bitmap.GetWidth(), height = bitmap.GetHeight();
    const bool isPossible = width >= 1 && height >= 1 && std::isfinite(factor) && factor > 0 &&
                            float(width) * factor <= float(longestSide) && float(height) * factor <= float(longestSide);
    if (!isPossible) return;
    const Axis across(width, factor), down(height, factor);
    if (across.size < 1 || down.size < 1) return;
    if (bitmap.Is32Bit()) {
        if (const uint32_t* const pixels = bitmap.GetPixels32())
            bitmap.SetPixels32(Resample(pixels, width, across, down), across.size, down.size);
    } else if (const uint16_t* const pixels = bitmap.GetPixels()) {
        // Has to come before SetSize, while the bitmap still has the old pixels and the size that
        // belongs to them.
        auto resampled = Resample(pixels, width, across, down);
        bitmap.SetSize(across.size, down.size);
        bitmap.SetPixels(std::move(resampled));
    }
}

void ResampleBitmaps(std::span<Bitmap> bitmaps, float factor) {
    constexpr double mostPixels = 1 << 26;
    double count = 0;
    for (const Bitmap& bitmap : bitmaps) count += double(bitmap.GetPixelCount()) * double(factor) * double(factor);
    // The factor counts twice, once for each direction: doubling takes four times the pixels.
    // Making images smaller is not limited.
    if (factor > 1 && count > mostPixels) return;
    for (Bitmap& bitmap : bitmaps) ResampleBitmap(bitmap, factor);
}

bool IsPossibleImageSize(Size size) {
    // Empty sizes pass. Two sides of 65535 are allowed singly, but not together.
    return size.width >= 0 && size.width <= longestSide && size.height >= 0 && size.height <= longestSide &&
           int64_t(size.width) * size.height <= int64_t(maxPictureSide) * maxPictureSide;
}
