/*
 * Turns an image into 32-bit pixels by the cheapest of three ways. A 32-bit image without effects
 * lends its own pixels, one with effects is exported with them into the shared buffer, and any
 * other is exported plain, filtered and only then given its effects.
 */
#include "display/engine/PixelConversion.h"

#include "display/engine/DisplaySettings.h"
#include "display/images/Bitmap.h"
#include "display/images/ColourEffects.h"

const uint32_t* PixelConversion::Convert(Bitmap& image, const DisplaySettings& settings, const ColourEffects& effects) {
    if (image.GetWidth() <= 0 || image.GetHeight() <= 0) return nullptr;
    if (image.Is32Bit() && effects.ChangeNothing()) return image.GetPixels32();

    pixels.assign(image.GetPixelCount(), 0);
    if (image.Is32Bit()) return image.ExportRgba(pixels.data(), effects) ? pixels.data() : nullptr;
    if (!image.ExportRgba(pixels.data(), {})) return nullptr;
    // The filters come before the effects, so they work on the image's own colours and the result
    // kept in the image does not depend on the effects.
    ApplyFilters(image, settings);
    effects.Apply(pixels.data(), pixels.size());
    return pixels.data();
}

void PixelConversion::ApplyFilters(Bitmap& image, const DisplaySettings& settings) {
    // What is drawn into at run time, texts above all, is not dithered, and changes too often for this.
    if (image.drawnInto) return;
    int32_t& isDithered = image.engineData.ditherResult;
    if (settings.smoothDithering && isDithered != 0) {
        // Once 0 is stored, later calls skip this filter for the image as long as the value stays.
        isDithered = dither.Apply(pixels, image.GetWidth(), image.GetHeight(), isDithered) ? 1 : 0;
    }
    if (settings.defringe) defringe.Apply(pixels, image.GetWidth(), image.GetHeight());
}
