#pragma once

#include <SDL3/SDL_gpu.h>

#include "common/Geometry.h"
#include "display/gpu/TextureStore.h"

// What a drawing shows: a texture, or a part of it. No texture: nothing can be drawn.
struct TextureView {
    TextureView() = default;
    explicit TextureView(const GPUTexture& whole)
        : texture(whole.Get()), size(whole.GetSize()), hasMipmaps(whole.HasMipmaps()) {}
    // The area is in the texture's pixels.
    TextureView(const GPUTexture& whole, const FloatRect& pixels) : TextureView(whole) {
        const auto width = float(size.width);
        const auto height = float(size.height);
        area = {pixels.left / width, pixels.top / height, pixels.right / width, pixels.bottom / height};
    }

    SDL_GPUTexture* texture = nullptr;
    Size size;  // of the whole texture
    bool hasMipmaps = false;
    FloatRect area = {0, 0, 1, 1};  // as fractions of the texture
};
