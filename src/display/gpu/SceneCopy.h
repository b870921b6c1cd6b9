#pragma once

#include <SDL3/SDL_gpu.h>

#include <cstdint>

#include "common/Geometry.h"
#include "display/gpu/TextureStore.h"

// The scene as a texture, for shaders that look at what was drawn before them: a picture cannot be read while it is
// drawn into. Only what has changed since the last copy is copied again.
class SceneCopy {
  public:
    explicit SceneCopy(TextureStore& store) : store(store) {}

    // The copy is of no picture.
    void Forget() { source = nullptr; }
    // Before a drawing that reads the scene. All drawings of a background read the same one.
    bool IsCurrent(SDL_GPUTexture* target, bool forBackground) const;
    // Outside of all passes. False when there can be no copy.
    bool Update(SDL_GPUCommandBuffer* commands, SDL_GPUTexture* target, Size size, bool forBackground, uint64_t now);
    // This area of the target has been drawn into, in pixels.
    void MarkChanged(SDL_GPUTexture* target, const FloatRect& area);

    SDL_GPUTexture* GetTexture() const { return copy.Get(); }

  private:
    TextureStore& store;
    GPUTexture copy;
    SDL_GPUTexture* source = nullptr;
    bool isForBackground = false;
    Rect changed;  // since the copy was made
};
