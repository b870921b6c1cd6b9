/*
 * Checks the conversion of bitmaps to 32-bit pixels, with tints and smoothing on request. Convert
 * returns the bitmap's own pixels when there is nothing to do and converted ones otherwise,
 * leaving the bitmap as it was. Callers must therefore not assume that the result is a copy.
 */
#include "display/engine/PixelConversion.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "display/engine/DisplaySettings.h"
#include "display/images/Bitmap.h"
#include "display/images/TintManager.h"

namespace {

constexpr uint32_t OpaqueRed = 0xFF0000FF;

// A checkerboard of red and transparent pixels: what 16-bit images use for half-transparent areas.
void MakeCheckerboard(Bitmap& image, int32_t side) {
    // A pixel is red where row and column add up to an odd number; side 2 gives 0, red, red, 0.
    // The value 0 stands for transparent.
    image.SetSize(side, side);
    auto pixels = std::make_unique<uint16_t[]>(image.GetPixelCount());
    for (int32_t i = 0; i < side * side; ++i) pixels[size_t(i)] = (i / side + i % side) % 2 ? 0xF800 : 0;
    image.SetPixels(std::move(pixels));
}

TEST(PixelConversion, WidensImagesOf16Bits) {
    Bitmap image;
    MakeCheckerboard(image, 2);
    PixelConversion conversion;
    const uint32_t* const pixels = conversion.Convert(image, {});
    ASSERT_TRUE(pixels);
    EXPECT_EQ(std::vector(pixels, pixels + 4), (std::vector<uint32_t>{0, OpaqueRed, OpaqueRed, 0}));
}

TEST(PixelConversion, TintsAndLeavesTheImageAlone) {
    Bitmap image;
    auto own = std::make_unique<uint32_t[]>(2);
    own[0] = OpaqueRed;
    image.SetPixels32(std::move(own), 2, 1);
    PixelConversion conversion;
    EXPECT_EQ(conversion.Convert(image, {}), image.GetPixels32()) << "nothing to convert";

    const ColourEffects neutral = {{128, 128, 128, 128, 128}};
    // A tint of 128 throughout changes nothing, so even here the image's own pointer comes back.
    EXPECT_EQ(conversion.Convert(image, {}, neutral), image.GetPixels32());

    const ColourEffects swapped = {{128, 128, 128, 128, 255}};
    const uint32_t* const pixels = conversion.Convert(image, {}, swapped);
    ASSERT_TRUE(pixels);
    EXPECT_EQ(pixels[0], 0xFFFB0000);  // blue, a little darker
    EXPECT_EQ(pixels[1], 0u);
    EXPECT_EQ(image.GetPixels32()[0], OpaqueRed);
}

TEST(PixelConversion, SmoothsDitheringWhereTheSettingsSaySo) {
    DisplaySettings settings;
    settings.smoothDithering = true;
    // Plain widening yields only alpha 0 or 255, so any value between them proves smoothing. The
    // conversion is new in each call, so what is remembered must lie outside it.
    const auto isSmoothed = [&](Bitmap& image) {
        PixelConversion conversion;
        const uint32_t* const pixels = conversion.Convert(image, settings);
        return std::any_of(pixels, pixels + image.GetPixelCount(),
                           [](uint32_t pixel) { return pixel >> 24 != 0 && pixel >> 24 != 255; });
    };
    Bitmap image, text;
    MakeCheckerboard(image, 32);
    MakeCheckerboard(text, 32);
    // Images that are drawn into are left out of the smoothing, even with the setting on.
    text.drawnInto = true;
    EXPECT_TRUE(isSmoothed(image));
    EXPECT_TRUE(isSmoothed(image)) << "again, from what is remembered";
    EXPECT_FALSE(isSmoothed(text));
    settings.smoothDithering = false;
    EXPECT_FALSE(isSmoothed(image));
}

TEST(PixelConversion, GivesNothingForAnImageWithoutPixels) {
    PixelConversion conversion;
    Bitmap image;
    EXPECT_EQ(conversion.Convert(image, {}), nullptr);
    // A size alone is not enough; without pixels the result is still null.
    image.SetSize(2, 2);
    EXPECT_EQ(conversion.Convert(image, {}), nullptr);
}

}  // namespace
