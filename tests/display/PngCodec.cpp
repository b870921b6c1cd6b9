/*
 * Checks the PNG encoder and decoder against each other and against pictures made directly with
 * libpng. Pixels are 32-bit values with red in the lowest byte and alpha in the highest. Failure
 * shows as an empty string from the encoder, a null result from the decoder and false from the
 * file writer.
 */
#include "display/images/PngCodec.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <png.h>

#include <vector>

#include "tests/Support.h"

using testing::ElementsAre;

namespace {

// The span only points into the text, which must outlive it. A temporary string lasts until the
// end of the full expression, long enough for a decoder call around it.
std::span<const uint8_t> Bytes(const std::string& text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// A PNG of another kind than the engine writes.
std::string EncodeAs(uint32_t format, const void* pixels, uint32_t width, uint32_t height) {
    png_image image = {};
    image.version = PNG_IMAGE_VERSION;
    image.width = width;
    image.height = height;
    image.format = format;
    png_alloc_size_t size = 0;
    // Without a buffer libpng only reports the size needed; the second call writes.
    png_image_write_to_memory(&image, nullptr, &size, 0, pixels, 0, nullptr);
    std::string png(size, '\0');
    png_image_write_to_memory(&image, png.data(), &size, 0, pixels, 0, nullptr);
    return png;
}

}  // namespace

TEST(PngCodec, GivesBackWhatItEncoded) {
    std::vector<uint32_t> pixels(37 * 11);
    // The factor scatters the bits, so the pixels differ in alpha too and colours under partial
    // alpha must survive.
    for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = uint32_t(i * 2654435761u);
    const std::string png = EncodePngToMemory(pixels.data(), 37, 11);
    EXPECT_EQ(ReadPngSize(Bytes(png)), (Size{37, 11}));
    uint32_t width = 0, height = 0;
    const auto decoded = DecodePngFromMemory(Bytes(png), width, height);
    ASSERT_TRUE(decoded);
    EXPECT_EQ(width, 37u);
    EXPECT_EQ(height, 11u);
    EXPECT_EQ(std::vector(decoded.get(), decoded.get() + pixels.size()), pixels);
    // Behind the last pixel stand some 20 bytes that may be missing.
    for (size_t length = 0; length < png.size() - 24; ++length)
        EXPECT_FALSE(DecodePngFromMemory(Bytes(png).first(length), width, height)) << length;
}

TEST(PngCodec, DecodesOtherKinds) {
    uint32_t width, height;
    const uint8_t grey[] = {0, 128};
    const auto fromGrey = DecodePngFromMemory(Bytes(EncodeAs(PNG_FORMAT_GRAY, grey, 2, 1)), width, height);
    ASSERT_TRUE(fromGrey);
    EXPECT_THAT(std::vector(fromGrey.get(), fromGrey.get() + 2), ElementsAre(0xFF000000, 0xFF808080));
    // The channels are linear 16-bit values, but 0 and 65535 remain the ends of the range in 8
    // bits, so the result is exact.
    const uint16_t deep[] = {65535, 0, 65535, 65535};
    const auto fromDeep = DecodePngFromMemory(Bytes(EncodeAs(PNG_FORMAT_LINEAR_RGB_ALPHA, deep, 1, 1)), width, height);
    ASSERT_TRUE(fromDeep);
    EXPECT_EQ(fromDeep[0], 0xFFFF00FFu);
}

TEST(PngCodec, RefusesPicturesBeyondItsLimits) {
    // One pixel more than the longest side allowed, 16384, so the buffer covers even the sizes
    // that are refused.
    const std::vector<uint32_t> row(16385);
    EXPECT_EQ(EncodePngToMemory(row.data(), 0, 10), "");
    EXPECT_EQ(EncodePngToMemory(row.data(), 16385, 1), "");
    EXPECT_EQ(EncodePngToMemory(row.data(), 1, 16385), "");
    EXPECT_EQ(EncodePngToMemory(nullptr, 1, 1), "");
    EXPECT_NE(EncodePngToMemory(row.data(), 16384, 1), "");

    uint32_t width = 0, height = 0;
    EXPECT_FALSE(DecodePngFromMemory(Bytes(EncodeAs(PNG_FORMAT_RGBA, row.data(), 16385, 1)), width, height));
    // The size is filled in although the picture is refused, so only the returned pointer tells
    // success.
    EXPECT_EQ(width, 16385u);
    EXPECT_EQ(height, 1u);
    EXPECT_FALSE(DecodePngFromMemory({}, width, height));
}

TEST(PngCodec, WritesAFileOrNothing) {
    const TestFolder folder;
    const uint32_t pixel = 0xFF010203;
    EXPECT_TRUE(WritePngFile(folder / "a.png", &pixel, 1, 1));
    EXPECT_EQ(folder.Read("a.png"), EncodePngToMemory(&pixel, 1, 1));
    // A missing folder is not created.
    EXPECT_FALSE(WritePngFile(folder / "no folder/a.png", &pixel, 1, 1));
}
