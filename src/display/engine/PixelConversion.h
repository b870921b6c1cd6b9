#pragma once

#include <cstdint>
#include <vector>

#include "display/images/DefringeFilter.h"
#include "display/images/DitherFilter.h"

class Bitmap;
struct DisplaySettings;
struct TintParameters;

// Makes the 32-bit pixels of textures out of images of every kind. An engine keeps one: its buffers are used again, so
// that an image that changes on every frame allocates nothing.
class PixelConversion {
  public:
    // The filters of the settings are for 16-bit images; none of them, and no tint, touches an image that does not ask
    // for it. Gives width x height pixels that are good until the next call or the next change of the image; null when
    // the image has none.
    const uint32_t* Convert(Bitmap& image, const DisplaySettings& settings, const TintParameters* tint = nullptr);

  private:
    void ApplyFilters(Bitmap& image, const DisplaySettings& settings);

    std::vector<uint32_t> pixels;
    DitherFilter dither;
    DefringeFilter defringe;
};
