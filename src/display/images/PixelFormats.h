#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

// The two layouts of 16-bit pixels, numbered as files and the display engine number them. The value 0 is transparent in
// both. A 32-bit pixel is the four bytes red, green, blue and alpha, so red is the lowest byte of the number.
enum class PixelFormat : int32_t { Rgb555 = 1, Rgb565 = 2 };

// No picture is wider or higher.
constexpr int32_t maxPictureSide = 16384;

// Stands for black wherever black would become the transparent value 0.
constexpr uint16_t darkestGrey565 = 0x0821;
constexpr uint16_t darkestGrey555 = 0x0421;
constexpr uint32_t opaqueAlpha = 0xFF000000;

// Alpha 0.
constexpr bool IsTransparent(uint32_t pixel) {
    return pixel < 0x01000000;
}

constexpr uint32_t MakePixel(uint32_t red, uint32_t green, uint32_t blue, uint32_t alpha = 255) {
    return red | green << 8 | blue << 16 | alpha << 24;
}

constexpr uint16_t Pack565(uint32_t red, uint32_t green, uint32_t blue) {
    return uint16_t(red >> 3 << 11 | green >> 2 << 5 | blue >> 3);
}
constexpr uint16_t Pack565(uint32_t pixel) {
    return Pack565(pixel & 255, pixel >> 8 & 255, pixel >> 16 & 255);
}
constexpr uint16_t Pack555(uint32_t pixel) {
    return uint16_t((pixel & 0xF8) << 7 | (pixel >> 8 & 0xF8) << 2 | (pixel >> 16 & 0xF8) >> 3);
}

// Between the 16-bit formats. The top bit of a 555 pixel means nothing.
constexpr uint16_t Convert555To565(uint32_t pixel) {
    return uint16_t((pixel & 0x7FE0) << 1 | (pixel >> 4 & 0x0020) | (pixel & 0x001F));
}
constexpr uint16_t Convert565To555(uint32_t pixel) {
    const uint32_t converted = (pixel >> 1 & 0x7FE0) | (pixel & 0x001F);
    return uint16_t(converted == 0 && pixel != 0 ? darkestGrey555 : converted);
}

inline void ConvertPixels(std::span<uint16_t> pixels, PixelFormat from, PixelFormat to) {
    if (from == PixelFormat::Rgb555 && to == PixelFormat::Rgb565)
        for (uint16_t& pixel : pixels) pixel = Convert555To565(pixel);
    if (from == PixelFormat::Rgb565 && to == PixelFormat::Rgb555)
        for (uint16_t& pixel : pixels) pixel = Convert565To555(pixel);
}

// The colour of a 16-bit pixel as an opaque 32-bit pixel, also of the value 0.
constexpr uint32_t ExpandOpaque555(uint32_t pixel) {
    const uint32_t red = pixel >> 10 & 31;
    const uint32_t green = pixel >> 5 & 31;
    const uint32_t blue = pixel & 31;
    return MakePixel(red << 3 | red >> 2, green << 3 | green >> 2, blue << 3 | blue >> 2);
}
constexpr uint32_t ExpandOpaque565(uint32_t pixel) {
    const uint32_t red = pixel >> 11;
    const uint32_t green = pixel >> 5 & 63;
    const uint32_t blue = pixel & 31;
    return MakePixel(red << 3 | red >> 2, green << 2 | green >> 4, blue << 3 | blue >> 2);
}

// The same, but 0 stays 0: transparent.
constexpr uint32_t Expand565(uint32_t pixel) {
    return pixel == 0 ? 0 : ExpandOpaque565(pixel);
}

// Whole runs, rows or images at once.
inline void ExpandPixels565(const uint16_t* from, size_t count, uint32_t* to) {
    for (size_t i = 0; i < count; ++i) to[i] = Expand565(from[i]);
}
inline void ExpandOpaquePixels565(const uint16_t* from, size_t count, uint32_t* to) {
    for (size_t i = 0; i < count; ++i) to[i] = ExpandOpaque565(from[i]);
}

// The 16-bit form of a 32-bit pixel: transparent below half coverage; black stays visible.
constexpr uint16_t Reduce565(uint32_t pixel) {
    if (pixel >> 24 < 128) return 0;
    const uint16_t reduced = Pack565(pixel);
    return reduced == 0 ? darkestGrey565 : reduced;
}
