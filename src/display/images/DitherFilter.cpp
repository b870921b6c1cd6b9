/*
 * Turns opacity into one bit per pixel, so that shifts and exclusive ors compare 64 pixels with
 * their neighbours at once. Apply builds these masks first, because both the decision in
 * IsDithered and the conversion find their pixels through FindCheckerPixels. The conversion writes
 * to the pixels but not to the masks, so what it finds does not depend on what it has already
 * changed.
 */
#include "display/images/DitherFilter.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

#include "display/images/PixelFormats.h"

namespace {

// Half of a 64-bit mask word: IsDithered counts on a word covering two tiles.
constexpr int32_t tileSide = 32;

// By a channel of a colour: the value that gives half of its light when it is shown at half transparency (sRGB).
std::array<uint8_t, 256> MakeHalfCoverageTable() {
    std::array<uint8_t, 256> table;
    for (size_t i = 0; i < table.size(); ++i) {
        const double value = double(i) / 255;
        const double light = value <= 0.04045 ? value / 12.92 : std::pow((value + 0.055) / 1.055, 2.4);
        const double half = 0.5 * light;
        const double shown = half <= 0.0031308 ? 12.92 * half : 1.055 * std::pow(half, 1 / 2.4) - 0.055;
        // Half transparency over black halves a value, so it must be twice what is to be seen. For
        // 128 the light is 0.216, half of it is shown as 0.362, and the result is 185. For 255 the
        // sum would be 375, so it is cut to 255.
        table[i] = uint8_t(std::min(0.5 + 255 * 2 * shown, 255.0));
    }
    return table;
}

uint32_t MakeHalfTransparent(uint32_t red, uint32_t green, uint32_t blue) {
    static const std::array<uint8_t, 256> table = MakeHalfCoverageTable();
    return MakePixel(table[red], table[green], table[blue], 128);
}

}  // namespace

bool DitherFilter::Apply(std::vector<uint32_t>& pixels, int32_t newWidth, int32_t newHeight, int32_t mode) {
    if (newWidth < 3 || newHeight < 3 || pixels.size() < size_t(newWidth) * size_t(newHeight)) return false;
    width = newWidth;
    height = newHeight;
    BuildRowMasks(pixels);
    if (mode != 1 && !IsDithered()) return false;

    // Neighbours are read from here: a transparent pixel that was converted before would otherwise
    // count as an opaque one.
    copy.assign(pixels.begin(), pixels.end());
    const auto convert = [&](int32_t x, int32_t y) {
        const size_t at = size_t(y) * size_t(width) + size_t(x);
        const uint32_t pixel = copy[at];
        if (!IsTransparent(pixel)) {
            pixels[at] = MakeHalfTransparent(pixel & 255, pixel >> 8 & 255, pixel >> 16 & 255);
            return;
        }
        uint32_t red = 0, green = 0, blue = 0, count = 0;
        const auto add = [&](bool isInside, size_t neighbour) {
            if (!isInside || IsTransparent(copy[neighbour])) return;
            red += copy[neighbour] & 255;
            green += copy[neighbour] >> 8 & 255;
            blue += copy[neighbour] >> 16 & 255;
            ++count;
        };
        // At the edges such an index lies outside the row or the image, but add tests isInside
        // before using it.
        add(x > 0, at - 1);
        add(x + 1 < width, at + 1);
        add(y > 0, at - size_t(width));
        add(y + 1 < height, at + size_t(width));
        // The count is at least 3, since a transparent pixel is found only when three neighbours
        // are opaque.
        pixels[at] = MakeHalfTransparent(red / count, green / count, blue / count);
    };
    // Each round takes the lowest set bit and clears it: bit 5 of word 1 is the pixel at x = 69.
    for (int32_t y = 0; y < height; ++y)
        for (size_t word = 0; word < wordsInRow; ++word)
            for (uint64_t left = FindCheckerPixels(y, word); left != 0; left &= left - 1)
                convert(int32_t(word * 64) + std::countr_zero(left), y);
    return true;
}

void DitherFilter::BuildRowMasks(const std::vector<uint32_t>& pixels) {
    wordsInRow = (size_t(width) + 63) / 64;
    rowMasks.assign(wordsInRow * size_t(height), 0);
    const uint32_t* pixel = pixels.data();
    for (int32_t y = 0; y < height; ++y) {
        uint64_t* const row = &rowMasks[size_t(y) * wordsInRow];
        // The leftmost pixel is the lowest bit, so a shift to the left puts each pixel in the
        // place of its right neighbour.
        for (size_t x = 0; x < size_t(width); ++x) row[x / 64] |= uint64_t(!IsTransparent(*pixel++)) << x % 64;
    }
}

// The pixels of a word whose opacity differs from that of at least three of their neighbours to the left, to the right,
// above and below. What lies outside the image does not count.
uint64_t DitherFilter::FindCheckerPixels(int32_t row, size_t word) const {
    const uint64_t* const masks = &rowMasks[size_t(row) * wordsInRow + word];
    const uint64_t own = masks[0];
    const bool isFirst = word == 0;
    const bool isLast = word + 1 == wordsInRow;
    // With a width of 70 the last word holds 6 pixels and the mask is 63. A multiple of 64 needs
    // the other case, as the subtraction would give an empty mask.
    const uint64_t inside = isLast && width % 64 ? (uint64_t(1) << width % 64) - 1 : ~uint64_t(0);
    const uint64_t hasLeft = isFirst ? ~uint64_t(1) : ~uint64_t(0);
    const uint64_t hasRight = isLast ? inside >> 1 : ~uint64_t(0);

    const uint64_t left = (own ^ (own << 1 | (isFirst ? 0 : masks[-1] >> 63))) & hasLeft;
    const uint64_t right = (own ^ (own >> 1 | (isLast ? 0 : masks[1] << 63))) & hasRight;
    const uint64_t above = row > 0 ? own ^ *(masks - wordsInRow) : 0;
    const uint64_t below = row + 1 < height ? own ^ masks[wordsInRow] : 0;
    return ((left & right & (above | below)) | (above & below & (left | right))) & inside;
}

bool DitherFilter::IsDithered() {
    const int32_t tilesAcross = (width + tileSide - 1) / tileSide;
    const int32_t tilesDown = (height + tileSide - 1) / tileSide;
    tileCounts.assign(size_t(tilesAcross) * size_t(tilesDown), 0);
    int64_t total = 0;
    for (int32_t y = 0; y < height; ++y) {
        int32_t* const tiles = &tileCounts[size_t(y / tileSide) * size_t(tilesAcross)];
        for (size_t word = 0; word < wordsInRow; ++word) {
            const uint64_t found = FindCheckerPixels(y, word);
            if (found == 0) continue;
            total += std::popcount(found);
            tiles[word * 2] += std::popcount(uint32_t(found));
            // A width of 70 has three tiles, and the upper half of word 1 would belong to a
            // fourth. Nothing is found there, so the test keeps that index from being used.
            if (found >> 32) tiles[word * 2 + 1] += std::popcount(found >> 32);
        }
    }
    // A twentieth of the image, or a quarter of two tiles that are not mere slivers.
    if (total * 20 >= int64_t(width) * height) return true;
    int32_t denseTiles = 0;
    for (int32_t tile = 0; tile < tilesAcross * tilesDown; ++tile) {
        const int32_t tileWidth = std::min(tileSide, width - tile % tilesAcross * tileSide);
        const int32_t tileHeight = std::min(tileSide, height - tile / tilesAcross * tileSide);
        const int32_t area = tileWidth * tileHeight;
        // At a width of 70 the last tiles are 6 wide, and 6 * 32 = 192 pixels are too few to
        // judge.
        if (area >= 256 && tileCounts[size_t(tile)] * 4 >= area) ++denseTiles;
    }
    return denseTiles >= 2;
}
