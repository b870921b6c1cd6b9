/*
 * Builds small picture files byte by byte and checks that readers and writers agree with them.
 * Damaged files go through GetFault, which turns an exception into its text, so one comparison
 * covers success and failure. Tests in memory hand the bytes to SpriteFileReader; others write
 * them to a test folder, map the file and seek past its start before attaching or copying images.
 * Writer tests compare whole files with hand-made bytes, then ask for something unwritable and
 * check that the old file is unchanged.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "common/File.h"
#include "common/MemoryMappedFile.h"
#include "display/images/Bitmap.h"
#include "display/images/CompressedBitmap.h"
#include "display/images/PngCodec.h"
#include "display/images/SpriteFileReader.h"
#include "display/images/SpriteFileWriter.h"
#include "tests/display/ImagePixels.h"

using testing::ElementsAre;
using testing::ElementsAreArray;

namespace {

// Five wide and four high: a row with gaps at both ends, a full one, an empty one and one that
// alternates. In runs the rows take 12, 14, 4 and 18 bytes, and the image terminator 2 more.
const std::vector<uint16_t> gaps = {0, 0, 1, 2, 0,  //
                                    3, 4, 5, 6, 7,  //
                                    0, 0, 0, 0, 0,  //
                                    8, 0, 9, 0, 10};

// Only a view: the string must outlive the reader and stay unchanged while it is read.
std::span<const uint8_t> BytesOf(const std::string& text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

std::vector<uint16_t> PixelsOf(const Bitmap& bitmap) {
    return {bitmap.GetPixels(), bitmap.GetPixels() + bitmap.GetPixelCount()};
}

// The height follows from the count, so the pixels must fill whole rows: four pixels of width 2
// make a 2 by 2 picture.
std::string Encode(const std::vector<uint32_t>& pixels, int32_t width) {
    return EncodePngToMemory(pixels.data(), width, int32_t(pixels.size()) / width);
}

// What the action throws, or "no fault".
template <typename Exception, typename Action>
std::string GetFault(Action action) {
    try {
        action();
    } catch (const Exception& fault) {
        return fault.what();
    }
    return "no fault";
}

std::string ReadFaultyPlain(const std::string& file) {
    std::vector<Bitmap> bitmaps(1);
    // The reader is made inside the action, so faults from its constructor are caught as well.
    return GetFault<File::FileException>([&] { SpriteFileReader(BytesOf(file)).ReadPlainImages(0, bitmaps); });
}

std::string ReadFaultyCompressed(const std::string& file) {
    std::vector<Bitmap> bitmaps(1);
    return GetFault<File::FileException>([&] { SpriteFileReader(BytesOf(file)).ReadCompressedImages(0, bitmaps); });
}

// Mapped, copied and checked.
std::string CopyFaultyCompressed(const std::string& file) {
    // Declared before the mapping, and so destroyed after it.
    const TestFolder folder;
    MemoryMappedFile mapped;
    mapped.Open(folder.Write("x.c16", file));
    // Four bytes of flags and two of image count come before the first header.
    mapped.Seek(6);
    std::vector<CompressedBitmap> bitmaps(1);
    return GetFault<MemoryMappedFile::MemoryMappedFileException>([&] { CopyCompressedImages(mapped, bitmaps); });
}

}  // namespace

TEST(SpriteFiles, ReadsPlainImagesInMemory) {
    const std::string file = MakeSpriteFile(1, {MakePlainImage(2, {1, 2, 3, 4}), {0, 5, ""}, MakePlainImage(5, gaps)});
    SpriteFileReader reader(BytesOf(file));
    EXPECT_EQ(reader.GetFlags(), 1u);
    EXPECT_EQ(reader.GetImageCount(), 3u);
    std::vector<Bitmap> bitmaps(3);
    // Reading starts at image 1, so bitmaps[0] gets the empty image and bitmaps[1] the third of
    // the file.
    reader.ReadPlainImages(1, bitmaps);
    EXPECT_EQ(bitmaps[0].GetWidth(), 0);
    EXPECT_THAT(PixelsOf(bitmaps[1]), ElementsAreArray(gaps));
    EXPECT_EQ(bitmaps[1].GetHeight(), 4);
    EXPECT_EQ(bitmaps[2].GetPixels(), nullptr);  // beyond the last image
}

TEST(SpriteFiles, ExpandsCompressedImagesInMemory) {
    // The last image is written out by hand: 7 is 3 * 2 + 1, a run of three coloured pixels, then
    // one zero ends the row and another the image.
    const std::string file = MakeSpriteFile(
        3, {MakeCompressedImage(3, {0, 0, 0x1234}), MakeCompressedImage(5, gaps), {3, 1, Words({7, 1, 2, 3, 0, 0})}});
    std::vector<Bitmap> bitmaps(3);
    SpriteFileReader(BytesOf(file)).ReadCompressedImages(0, bitmaps);
    EXPECT_THAT(PixelsOf(bitmaps[0]), ElementsAre(0, 0, 0x1234));
    EXPECT_THAT(PixelsOf(bitmaps[1]), ElementsAreArray(gaps));
    EXPECT_THAT(PixelsOf(bitmaps[2]), ElementsAre(1, 2, 3));
}

TEST(SpriteFiles, LeavesPixelsInAMappedFile) {
    const TestFolder folder;
    MemoryMappedFile plain;
    plain.Open(folder.Write("a.s16", MakeSpriteFile(1, {MakePlainImage(2, {1, 2, 3, 4}), MakePlainImage(5, gaps)})));
    plain.Seek(6);
    std::vector<Bitmap> bitmaps(2);
    AttachPlainImages(plain, bitmaps);
    EXPECT_THAT(PixelsOf(bitmaps[0]), ElementsAre(1, 2, 3, 4));
    EXPECT_THAT(PixelsOf(bitmaps[1]), ElementsAreArray(gaps));
    // Equal addresses show that nothing was copied: the pixels start right after two headers of
    // eight bytes, at byte 22.
    EXPECT_EQ(reinterpret_cast<uint8_t*>(bitmaps[0].GetPixels()), plain.GetData() + 6 + 2 * 8);

    MemoryMappedFile compressed;
    compressed.Open(
        folder.Write("a.c16", MakeSpriteFile(3, {MakeCompressedImage(2, {1, 0}), MakeCompressedImage(5, gaps)})));
    compressed.Seek(6);
    std::vector<CompressedBitmap> runs(2);
    AttachCompressedImages(compressed, runs);
    EXPECT_THAT(ShowPixels(runs[0]), ElementsAre(1, 0));
    EXPECT_THAT(ShowPixels(runs[1]), ElementsAreArray(gaps));

    compressed.Seek(6);
    std::vector<CompressedBitmap> copies(2);
    CopyCompressedImages(compressed, copies);
    // Closed before the copies are looked at, so they must hold their own data.
    compressed.Close();
    EXPECT_THAT(ShowPixels(copies[1]), ElementsAreArray(gaps));
}

TEST(SpriteFiles, RefusesDamagedPlainImages) {
    const std::string sound = MakeSpriteFile(1, {MakePlainImage(2, {1, 2, 3, 4})});
    EXPECT_EQ(ReadFaultyPlain(sound), "no fault");
    // The whole file has 22 bytes: 6 at the start, 8 of header and 8 of pixels. Lengths from 6 to
    // 21 thus cut it within the header or the pixels, and both give the same fault.
    for (size_t length = 6; length < sound.size(); ++length)
        EXPECT_EQ(ReadFaultyPlain(sound.substr(0, length)), "Truncated S16 pixels") << length;
    EXPECT_EQ(ReadFaultyPlain(MakeSpriteFile(1, {{0x8000, 2, "..."}})), "Invalid S16 dimensions");
    // The largest sides below the refused 0x8000 would need 2147352578 bytes, which still fits in
    // 31 bits, so it is the missing data that is reported.
    EXPECT_EQ(ReadFaultyPlain(MakeSpriteFile(1, {{0x7FFF, 0x7FFF, "..."}})), "Truncated S16 pixels");

    const TestFolder folder;
    MemoryMappedFile mapped;
    mapped.Open(folder.Write("x.s16", sound.substr(0, sound.size() - 1)));
    mapped.Seek(6);
    std::vector<Bitmap> bitmaps(1);
    EXPECT_EQ(GetFault<MemoryMappedFile::MemoryMappedFileException>([&] { AttachPlainImages(mapped, bitmaps); }),
              "Truncated S16 pixels");
}

TEST(SpriteFiles, RefusesDamagedRuns) {
    // A run word is twice the length, plus one if coloured. In a row of three, 9 asks for four
    // pixels, and 4, 4 for two gaps of two. A row that ends early is accepted, as {0, 0} shows.
    const struct {
        std::vector<uint16_t> words;
        const char* fault;
    } cases[] = {
        {{7, 1, 2, 3, 0, 0}, "no fault"},
        {{0, 0}, "no fault"},
        {{9, 1, 2, 3, 4, 0, 0}, "C16 run exceeds row width"},
        {{4, 4, 0, 0}, "C16 run exceeds row width"},
        {std::vector<uint16_t>(30, 1), "C16 run exceeds row width"},  // runs of nothing, without end
        {{7, 1, 2}, "Truncated C16 pixels"},
        {{7, 1, 2, 3}, "Truncated C16 data"},
        {{7, 1, 2, 3, 0}, "Truncated C16 data"},
        {{7, 1, 2, 3, 0, 5}, "Missing C16 image terminator"},
    };
    for (const auto& [words, fault] : cases) {
        const std::string file = MakeSpriteFile(3, {{3, 1, Words(words)}});
        EXPECT_EQ(ReadFaultyCompressed(file), fault) << testing::PrintToString(words);
        EXPECT_EQ(CopyFaultyCompressed(file), fault) << testing::PrintToString(words);
    }
    EXPECT_EQ(ReadFaultyCompressed(MakeSpriteFile(3, {{0x8000, 1, Words({0, 0})}})), "Invalid C16 dimensions");
    // The height alone says that the data cannot suffice: nothing is allocated for it.
    EXPECT_EQ(ReadFaultyCompressed(MakeSpriteFile(3, {{0x7FFF, 0x7FFF, Words({0, 0})}})), "Truncated C16 data");
}

TEST(SpriteFiles, RefusesDamagedRowTables) {
    const SpriteImage image = MakeCompressedImage(5, gaps);
    const std::string sound = MakeSpriteFile(3, {image});
    EXPECT_EQ(CopyFaultyCompressed(sound), "no fault");
    // The header ends at byte 14, so 13 bytes cut it short. Three row offsets of four bytes follow
    // up to byte 26, so 25 bytes cut the table.
    EXPECT_EQ(CopyFaultyCompressed(sound.substr(0, 13)), "Truncated C16 header");
    EXPECT_EQ(CopyFaultyCompressed(sound.substr(0, 25)), "Invalid C16 scanline table");
    for (const uint16_t width : {0, 16385})
        EXPECT_EQ(CopyFaultyCompressed(MakeSpriteFile(3, {{width, 1, Words({0, 0})}})), "Invalid C16 scanline table");
    // The data spans bytes 26 to 75. So 27 lies inside it but is odd, 76 is just past the end, and
    // the last is far beyond.
    for (const uint32_t offset : {uint32_t(27), uint32_t(sound.size()), 0x80000000u}) {
        std::string damaged = sound;
        std::memcpy(&damaged[14], &offset, sizeof offset);  // of row 1
        EXPECT_EQ(CopyFaultyCompressed(damaged), "Invalid C16 scanline offset") << offset;
    }
}

TEST(SpriteFiles, WritesAndReadsPngImages) {
    const TestFolder folder;
    const std::vector<uint32_t> first = {0xFF0000FF, 0x80123456, 0x00ABCDEF, 0xFFFFFFFF};
    const std::vector<uint32_t> second = {1, 2, 3};
    const RgbaImage images[] = {{first.data(), 2, 2}, {second.data(), 1, 3}};
    ASSERT_TRUE(WriteS32File(folder / "a.s32", images));

    const std::string file = folder.Read("a.s32");
    SpriteFileReader reader(BytesOf(file));
    EXPECT_EQ(reader.GetFlags(), 4u);
    ASSERT_EQ(reader.GetImageCount(), 2u);
    std::vector<Bitmap> bitmaps(2);
    ASSERT_TRUE(reader.ReadPngImages(0, bitmaps));
    EXPECT_EQ(bitmaps[0].dataOffset, 6u + 2 * 8);
    EXPECT_THAT(std::vector(bitmaps[0].GetPixels32(), bitmaps[0].GetPixels32() + 4), ElementsAreArray(first));
    EXPECT_EQ(bitmaps[1].GetHeight(), 3);
    // Behind the last pixel stand some 20 bytes that may be missing.
    for (size_t length = 0; length < file.size() - 24; ++length)
        EXPECT_FALSE(SpriteFileReader(BytesOf(file).first(length)).ReadPngImages(0, bitmaps)) << length;

    // An image that cannot be encoded leaves the old file alone.
    const RgbaImage faulty[] = {images[0], {nullptr, 2, 2}};
    EXPECT_FALSE(WriteS32File(folder / "a.s32", faulty));
    EXPECT_FALSE(WriteS32File(folder / "a.s32", {}));
    EXPECT_EQ(folder.Read("a.s32"), file);
}

TEST(SpriteFiles, WritesFilesOf16BitImages) {
    const TestFolder folder;
    const std::vector<uint16_t> small = {1, 0};
    const PlainImage images[] = {{gaps.data(), 5, 4}, {small.data(), 2, 1}};
    const SpriteImage plain[] = {MakePlainImage(5, gaps), MakePlainImage(2, small)};
    ASSERT_TRUE(WriteS16File(folder / "a.s16", images));
    EXPECT_EQ(folder.Read("a.s16"), MakeSpriteFile(1, {plain[0], plain[1]}));
    // One tile across and two down. Rgb555 shows in the file as flags 0, where the S16 file above
    // has 1.
    ASSERT_TRUE(WriteBlkFile(folder / "a.blk", {1, 2}, images, PixelFormat::Rgb555));
    EXPECT_EQ(folder.Read("a.blk"), MakeBackgroundFile(0, 1, 2, {plain[0], plain[1]}));

    std::vector<CompressedBitmap> compressed(2);
    for (size_t i = 0; i < 2; ++i) compressed[i].Compress(images[i].pixels, images[i].width, images[i].height);
    ASSERT_TRUE(WriteC16File(folder / "a.c16", compressed));
    EXPECT_EQ(folder.Read("a.c16"), MakeSpriteFile(3, {MakeCompressedImage(5, gaps), MakeCompressedImage(2, small)}));

    // What no reader would take is not written, and the old file stays.
    const PlainImage faulty[] = {images[0], {nullptr, 1, 1}};
    EXPECT_FALSE(WriteS16File(folder / "a.s16", faulty));
    EXPECT_FALSE(WriteS16File(folder / "a.s16", {}));
    std::vector<CompressedBitmap> empty(1);
    EXPECT_FALSE(WriteC16File(folder / "a.s16", empty));
    EXPECT_EQ(folder.Read("a.s16"), MakeSpriteFile(1, {plain[0], plain[1]}));
}

TEST(SpriteFiles, DecodesBackgroundTilesWhenUsed) {
    const std::string tile = Encode(std::vector<uint32_t>(4, 0xFF102030), 2);
    const TestFolder folder;
    MemoryMappedFile mapped;
    // The second header claims a width of 3 for a picture of width 2, and the third tile is no
    // picture at all.
    mapped.Open(folder.Write("a.blk", MakeBackgroundFile(4, 1, 3, {{2, 2, tile}, {3, 2, tile}, {2, 2, "no PNG"}})));
    // The start is four bytes longer than in a sprite file, as the tile counts across and down
    // precede the number of tiles.
    mapped.Seek(10);
    std::vector<Bitmap> tiles(3);
    // Succeeds in spite of two bad tiles: their contents matter only once GetPixels32 asks for
    // them.
    ASSERT_TRUE(AttachPngImages(mapped, tiles));
    ASSERT_NE(tiles[0].GetPixels32(), nullptr);
    EXPECT_EQ(tiles[0].GetPixels32()[3], 0xFF102030u);
    EXPECT_EQ(tiles[1].GetPixels32(), nullptr);  // the picture has another size than the header says
    EXPECT_EQ(tiles[2].GetPixels32(), nullptr);

    std::string damaged = folder.Read("a.blk");
    // Headers of eight bytes follow from byte 10 on, so these are the lowest bytes of the first
    // two starts.
    std::swap(damaged[10], damaged[18]);  // the first tile begins behind the second
    MemoryMappedFile other;
    other.Open(folder.Write("b.blk", damaged));
    other.Seek(10);
    EXPECT_FALSE(AttachPngImages(other, tiles));
}
