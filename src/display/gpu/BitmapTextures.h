#pragma once

#include <cstdint>
#include <memory>

#include "common/Geometry.h"
#include "display/engine/PixelConversion.h"
#include "display/gpu/TextureAtlas.h"
#include "display/gpu/TextureView.h"

class Bitmap;
class FrameStatistics;
class GPUBitmapTexture;
struct DisplaySettings;

// The images as textures of the graphics device: made on first use, kept with the image, and filled anew only after it
// has changed. Small ones lie together on the pages of an atlas.
class BitmapTextures {
  public:
    BitmapTextures(TextureStore& store, const DisplaySettings& settings, FrameStatistics& statistics)
        : store(store), settings(settings), statistics(statistics) {}

    // For a new device.
    void Reset(int32_t maxTextureSize);
    TextureView Get(Bitmap& image);

    // In milliseconds; from the beginning of the frame to its end it stays the same.
    void SetTime(uint64_t now) { time = now; }
    // Gives up textures that have long not been drawn.
    void EvictIdle();
    // All drawings so far have been submitted.
    void Settle() { atlas.Settle(); }

  private:
    // Whether there is a texture, which may still have to be filled.
    bool MakeRoom(GPUBitmapTexture& entry, Size size);
    bool TakePlace(GPUBitmapTexture& entry, Size size);
    bool Fill(GPUBitmapTexture& entry, Bitmap& image);

    TextureStore& store;
    const DisplaySettings& settings;
    FrameStatistics& statistics;
    TextureAtlas atlas;
    PixelConversion conversion;
    uint64_t time = 0;
    uint64_t lastEviction = 0;
    bool hasWarned = false;
};
