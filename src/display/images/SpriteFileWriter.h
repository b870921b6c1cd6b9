#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "common/Geometry.h"
#include "display/images/PixelFormats.h"

class CompressedBitmap;

// Views of somebody's pixels.
struct RgbaImage {
    const uint32_t* pixels;
    int32_t width;
    int32_t height;
};
struct PlainImage {
    const uint16_t* pixels;
    int32_t width;
    int32_t height;
};

// An image as it lies in a file.
struct StoredImage {
    std::string_view data;
    int32_t width;
    int32_t height;
};

// Whole sprite files, one function for each layout. False when there are no images, when any cannot be stored, or when
// the file cannot be written; an older file of that name is then untouched.

bool WriteS16File(const std::string& path, std::span<const PlainImage> images,
                  PixelFormat format = PixelFormat::Rgb565);
// The images take the offsets that they have in the file.
bool WriteC16File(const std::string& path, std::span<CompressedBitmap> images,
                  PixelFormat format = PixelFormat::Rgb565);
// Images of PNG data.
bool WriteS32File(const std::string& path, std::span<const RgbaImage> images);
// A background. The tiles stand column by column.
bool WriteBlkFile(const std::string& path, Size tileCounts, std::span<const PlainImage> tiles,
                  PixelFormat format = PixelFormat::Rgb565);

// The bytes of such a file; none when there are no images or too many. The data are PNG already.
std::string MakeS32File(std::span<const StoredImage> images);
// The header of a compressed image with its table of rows.
void AppendHeader(std::string& file, const CompressedBitmap& image);
uint32_t GetHeaderSize(const CompressedBitmap& image);
