/*
 * Checks Bitmap in its three forms: 16-bit pixels, 32-bit pixels and compressed runs behind a
 * MappedImage. The helpers copy vectors into buffers that the bitmap takes over, and read the
 * result back either raw or through ExportRgba. Many tests run the same picture through more than
 * one form, because transparency, export and tint should agree between them.
 */
#include "display/images/Bitmap.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <sstream>
#include <thread>

#include "display/images/PngCodec.h"
#include "display/images/TintManager.h"
#include "persistence/QuillarksArchive.h"
#include "persistence/Since.h"
#include "tests/display/ImagePixels.h"

using testing::ElementsAre;
using testing::ElementsAreArray;

namespace {

// The height follows from the number of pixels, which therefore has to be a multiple of the width.
// The size is set first, as SetPixels takes no size of its own.
void SetPixels(Bitmap& bitmap, int32_t width, const std::vector<uint16_t>& pixels) {
    auto copy = std::make_unique<uint16_t[]>(pixels.size());
    std::copy(pixels.begin(), pixels.end(), copy.get());
    bitmap.SetSize(width, int32_t(pixels.size()) / width);
    bitmap.SetPixels(std::move(copy));
}

void SetPixels32(Bitmap& bitmap, int32_t width, const std::vector<uint32_t>& pixels) {
    auto copy = std::make_unique<uint32_t[]>(pixels.size());
    std::copy(pixels.begin(), pixels.end(), copy.get());
    bitmap.SetPixels32(std::move(copy), width, int32_t(pixels.size()) / width);
}

std::vector<uint16_t> Pixels(const Bitmap& bitmap) {
    return {bitmap.GetPixels(), bitmap.GetPixels() + bitmap.GetPixelCount()};
}

std::vector<uint32_t> Export(Bitmap& bitmap, const ColourEffects& effects = {}) {
    std::vector<uint32_t> buffer(bitmap.GetPixelCount());
    EXPECT_TRUE(bitmap.ExportRgba(buffer.data(), effects));
    return buffer;
}

// Four wide and three high, with 0 as transparent. It has a wholly empty row, a gap inside a row
// and pixels at both edges, which exercises the runs of the compressed form.
const std::vector<uint16_t> blob = {0, 0x001F, 0x0020, 0,  //
                                    0, 0,      0,      0,  //
                                    1, 0,      0xF800, 0xFFFF};

}  // namespace

TEST(Bitmap, ConvertsBetweenPixelFormats) {
    Bitmap bitmap;
    SetPixels(bitmap, 5, {0, 0x0020, 0xFFFF, 0xF81F, 0x0841});
    bitmap.ConvertPixelFormat(PixelFormat::Rgb565, PixelFormat::Rgb555);
    // 0x0020 is the lowest of six green bits and would turn into 0, which means transparent. It
    // becomes 0x0421 instead, the darkest grey with 1 in each channel, and so returns as 0x0841
    // rather than as 0x0020.
    EXPECT_THAT(Pixels(bitmap), ElementsAre(0, 0x0421, 0x7FFF, 0x7C1F, 0x0421));
    bitmap.ConvertPixelFormat(PixelFormat::Rgb555, PixelFormat::Rgb565);
    EXPECT_THAT(Pixels(bitmap), ElementsAre(0, 0x0841, 0xFFFF, 0xF81F, 0x0841));
    bitmap.ConvertPixelFormat(PixelFormat::Rgb565, PixelFormat::Rgb565);
    EXPECT_EQ(bitmap.GetPixels()[1], 0x0841);
}

TEST(Bitmap, KnowsItsTransparentPixels) {
    Bitmap plain;
    SetPixels(plain, 4, blob);
    Bitmap deep;
    std::vector<uint32_t> pixels(blob.begin(), blob.end());
    // Transparent white and barely covered black: the alpha byte alone has to decide, not the
    // colour.
    for (uint32_t& pixel : pixels) pixel = pixel == 0 ? 0x00FFFFFF : 0x01000000;
    SetPixels32(deep, 4, pixels);
    MappedImage mapped(MakeCompressedImage(4, blob));
    for (Bitmap* bitmap : {&plain, &deep, static_cast<Bitmap*>(&mapped.bitmap)}) {
        for (int32_t y = 0; y < 3; ++y)
            for (int32_t x = 0; x < 4; ++x)
                EXPECT_EQ(bitmap->IsTransparentAt(x, y), blob[size_t(y * 4 + x)] == 0) << x << " " << y;
        // Points outside the picture count as transparent instead of being read.
        for (const Point outside : {Point{-1, 0}, Point{4, 0}, Point{1, -1}, Point{2, 3}})
            EXPECT_TRUE(bitmap->IsTransparentAt(outside.x, outside.y));
    }
}

TEST(Bitmap, ExportsWithAndWithoutTint) {
    const ColourEffects swapped = {{128, 128, 128, 128, 255}};  // red and blue change places
    // Red is in the lowest byte and alpha in the highest, so 0x001F, full blue, becomes
    // 0xFFFF0000. The lowest of the six green bits gives 4, and the lowest of the five blue bits
    // gives 8.
    const std::vector<uint32_t> expected = {0, 0xFFFF0000, 0xFF000400, 0, 0, 0, 0, 0, 0xFF080000, 0, 0xFF0000FF, ~0u};
    Bitmap plain;
    SetPixels(plain, 4, blob);
    MappedImage mapped(MakeCompressedImage(4, blob));
    for (Bitmap* bitmap : {&plain, static_cast<Bitmap*>(&mapped.bitmap)}) {
        EXPECT_THAT(Export(*bitmap), ElementsAreArray(expected));
        EXPECT_EQ(Export(*bitmap, swapped)[1], MakePixel(251, 0, 0));
        EXPECT_EQ(Export(*bitmap, swapped)[0], 0u);
    }
    Bitmap deep;
    SetPixels32(deep, 1, {0x00123456, 0x800000FF});
    // Without a tint, 32-bit pixels go out as they are, even the colour under alpha 0. With a tint
    // a transparent pixel becomes 0, and partial alpha is kept.
    EXPECT_THAT(Export(deep), ElementsAre(0x00123456, 0x800000FF));
    EXPECT_THAT(Export(deep, swapped), ElementsAre(0, MakePixel(0, 0, 251, 0x80)));
    Bitmap empty;
    // It has a size but no pixels, so there is nothing to export.
    empty.SetSize(1, 1);
    uint32_t pixel;
    EXPECT_FALSE(empty.ExportRgba(&pixel, {}));
}

TEST(Bitmap, SavesPictures) {
    const TestFolder folder;
    Bitmap bitmap;
    SetPixels(bitmap, 3, {0xF800, 0x07E0, 0x001F, 0, 0xFFFF, 0});
    ASSERT_TRUE(bitmap.SaveAsBmp(folder / "a.bmp"));
    const std::string file = folder.Read("a.bmp");
    std::string expected = "BM";
    // Rows are padded to multiples of four bytes: 3 pixels of 3 bytes make 9, padded to 12, and
    // two rows make 24. With the header of 54 bytes the file is 78 long.
    Append(expected, 78u, 0u, 54u, 40u, 3, 2, uint16_t(1), uint16_t(24), 0u, 24u, 2835, 2835, 0u, 0u);
    // The bottom row comes first, with blue before red in each pixel. The lengths are given
    // because the bytes contain zeros, at which a plain literal would end.
    expected += std::string("\0\0\0\xFF\xFF\xFF\0\0\0\0\0\0", 12) + std::string("\0\0\xFF\0\xFF\0\xFF\0\0\0\0\0", 12);
    EXPECT_EQ(file, expected);

    ASSERT_TRUE(bitmap.SaveAsPng(folder / "a.png"));
    EXPECT_EQ(folder.Read("a.png"), EncodePngToMemory(Export(bitmap).data(), 3, 2));
    EXPECT_FALSE(Bitmap().SaveAsBmp(folder / "b.bmp"));
    EXPECT_FALSE(Bitmap().SaveAsPng(folder / "b.png"));
}

TEST(Bitmap, TintsItsPixels) {
    TintManager tint;
    tint.BuildTintTable(128, 128, 128, 255, 128);
    Bitmap plain;
    SetPixels(plain, 4, blob);
    MappedImage mapped(MakeCompressedImage(4, blob));
    for (Bitmap* bitmap : {&plain, static_cast<Bitmap*>(&mapped.bitmap)}) {
        const int32_t before = bitmap->GetChangeCount();
        bitmap->ApplyTint(tint);
        EXPECT_GT(bitmap->GetChangeCount(), before);
        EXPECT_TRUE(bitmap->IsTransparentAt(0, 0));
        // Blue comes out as 255 here but as 251 in the 32-bit case below: a 16-bit pixel keeps
        // five bits, 251 >> 3 = 31, and 31 exports as 255.
        EXPECT_EQ(Export(*bitmap)[10], MakePixel(0, 0, 255));  // red became blue
    }
    Bitmap deep;
    SetPixels32(deep, 1, {0x000000FF, 0x800000FF});
    deep.ApplyTint(tint);
    // ApplyTint leaves the pixel with alpha 0 as it was, while a tinted export turns such a pixel
    // into 0.
    EXPECT_THAT(Export(deep), ElementsAre(0x000000FF, MakePixel(0, 0, 251, 0x80)));
}

TEST(Bitmap, KnowsWhereItsRowsLieInAFile) {
    const SpriteImage image = MakeCompressedImage(4, blob);
    MappedImage mapped(image);
    // The result is the offset just past this image's data, where the data of a following image
    // could begin.
    EXPECT_EQ(mapped.bitmap.SetDataOffset(1000), 1000 + image.data.size());
    EXPECT_THAT(mapped.bitmap.GetRowOffsets(), ElementsAre(1000 + image.rows[0], 1000 + image.rows[1]));
}

TEST(Bitmap, DecodesOnceForAllThreads) {
    const std::vector<uint32_t> pixels(300 * 300, 0xFF00FF00);
    const std::string png = EncodePngToMemory(pixels.data(), 300, 300);
    Bitmap bitmap;
    bitmap.SetSize(300, 300);
    bitmap.SetEncodedPixels({reinterpret_cast<const uint8_t*>(png.data()), png.size()});
    EXPECT_TRUE(bitmap.Is32Bit());
    uint32_t* ahead = nullptr;
    std::thread thread([&] { ahead = bitmap.GetPixels32(); });
    uint32_t* const here = bitmap.GetPixels32();
    // The thread writes ahead, so it may be read only after the join.
    thread.join();
    ASSERT_NE(here, nullptr);
    // Equal pointers show that both callers share one decoded buffer. A second decoding could have
    // replaced the first while it was in use.
    EXPECT_EQ(ahead, here);
    EXPECT_EQ(here[300 * 300 - 1], 0xFF00FF00);
}

TEST(Bitmap, ReadsItselfFromOldArchives) {
    const auto write = [](int32_t version, int32_t width) {
        std::stringstream stored;
        QuillarksArchive archive(stored, version);
        archive.WriteString("old.s16");
        // Width and height come first; 77 is the data offset, and 5 and 6 are the position.
        for (const int32_t number : {width, 2, 1, 77, 0, 0, 5, 6}) archive.Write(number);
        for (uint16_t pixel = 1; pixel <= 4; ++pixel) archive.Write(pixel);
        archive.Close();
        return stored.str();
    };
    std::istringstream sound(write(Since::Oldest, 2));
    QuillarksArchive archive(sound);
    Bitmap bitmap;
    ASSERT_TRUE(bitmap.Read(archive));
    EXPECT_EQ(bitmap.name, "old.s16");
    EXPECT_EQ(bitmap.dataOffset, 77u);
    EXPECT_EQ(bitmap.position, (Point{5, 6}));
    EXPECT_THAT(Pixels(bitmap), ElementsAre(1, 2, 3, 4));

    for (const int32_t width : {-1, 16385}) {
        std::istringstream damaged(write(Since::Oldest, width));
        QuillarksArchive other(damaged);
        EXPECT_THROW(bitmap.Read(other), QuillarksArchive::Exception);
    }
    std::istringstream old(write(Since::Oldest - 1, 2));
    QuillarksArchive tooOld(old);
    EXPECT_FALSE(bitmap.Read(tooOld));
    // A version that is too old is refused before anything is taken from the archive, so the name
    // is still the next thing to read.
    std::string untouched;
    tooOld.Read(untouched);
    EXPECT_EQ(untouched, "old.s16");
}
