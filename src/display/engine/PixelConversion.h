#pragma once

#include <cstdint>
#include <vector>

#include "display/images/ColourEffects.h"
#include "display/images/DefringeFilter.h"
#include "display/images/DitherFilter.h"

class Bitmap;
struct DisplaySettings;

// Makes the 32-bit pixels of textures out of images of every kind. An engine keeps one: its buffers are used again, so
// that an image that changes on every frame allocates nothing.
class PixelConversion {
  public:
    // Gives width x height pixels, good until the next call or the next change of the image; null when it has none. The
    // filters that the settings ask for are made for images of 16 bits.
    const uint32_t* Convert(Bitmap& image, const DisplaySettings& settings, const ColourEffects& effects = {});

  private:
    void ApplyFilters(Bitmap& image, const DisplaySettings& settings);

    std::vector<uint32_t> pixels;
    DitherFilter dither;
    DefringeFilter defringe;
};
