#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

// Painted, with 32 bits for each pixel.
struct Picture {
    std::vector<uint32_t> pixels;
    int width = 0;
    int height = 0;
};

// Writes a sprite file or background; the extension of its name says which kind. Backgrounds hold one picture.
bool WriteGallery(const std::string& path, std::span<const Picture> pictures);
