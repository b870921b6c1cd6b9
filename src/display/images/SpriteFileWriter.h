#pragma once

#include <cstdint>
#include <span>
#include <string>

// A view of somebody's 32-bit pixels.
struct RgbaImage {
    const uint32_t* pixels;
    int32_t width;
    int32_t height;
};

// A sprite file whose images are PNG data. False when an image cannot be encoded or the file not be written; an older
// file of that name is then untouched.
bool WriteS32File(const std::string& path, std::span<const RgbaImage> images);
