#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <vector>

#include "common/Geometry.h"

// How many pixels all textures together may have: with a few kilobytes of pictures, a stranger could fill the memory.
// Textures that stay for good do not count.
struct TextureRoom {
    static constexpr uint64_t ForGood = std::numeric_limits<uint64_t>::max();

    // Is there room for one more texture? Where it is too little, only those of the last frame stay. The time is that
    // until which a texture is kept, or when it was used; drop releases all up to one.
    template <typename Texture, typename Drop>
    bool Make(Size size, const std::vector<Texture*>& textures, uint64_t Texture::*time, Drop drop) const {
        const auto hasRoom = [&] {
            size_t count = Count(size);
            for (const Texture* const texture : textures)
                if (texture->*time != ForGood) count += Count(texture->GetSize());
            return count <= mostPixels;
        };
        if (hasRoom()) return true;
        uint64_t latest = 0;
        for (const Texture* const texture : textures)
            if (texture->*time != ForGood) latest = std::max(latest, texture->*time);
        if (latest > 0) drop(latest - 1);
        return hasRoom();
    }

    size_t mostPixels = size_t(1) << 28;

  private:
    static size_t Count(Size size) { return size_t(size.width) * size_t(size.height); }
};
