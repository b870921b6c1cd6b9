#pragma once

#include <cstdint>
#include <span>
#include <string>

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

// For whoever puts a file together piece by piece: the header of an image. That of a compressed one has a table of its
// rows.
void AppendHeader(std::string& file, uint32_t dataOffset, int32_t width, int32_t height);
void AppendHeader(std::string& file, const CompressedBitmap& image);
uint32_t GetHeaderSize(const CompressedBitmap& image);
