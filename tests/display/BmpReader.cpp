/*
 * Builds small BMP files byte by byte, loads them through LoadBmpAsRgb565 and compares the RGB565
 * pixels with values worked out by hand. A Bmp describes a picture, MakeFile turns it into bytes,
 * and Load writes these to a temporary folder and gives the pixels as a vector. A refused picture
 * comes back as an empty vector, so the tests for good and for bad files share the same path.
 */
#include "display/images/BmpReader.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "common/File.h"
#include "tests/display/SpriteBytes.h"
#include "tests/Support.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct Bmp {
    int32_t width;
    int32_t height;
    uint16_t bits;
    uint32_t compression;
    std::string data;
    std::string table = {};  // of colours, or the masks of the channels
    uint32_t coloursUsed = 0;
};

// The twelve zero bytes after "BM" include the offset of the pixels, so the reader has to find
// them behind the header and the table by itself. The size of the image is zero as well.
std::string MakeFile(const Bmp& bmp) {
    std::string file = "BM";
    Append(file, 0u, 0u, 0u, 40u, bmp.width, bmp.height, uint16_t(1), bmp.bits, bmp.compression, 0u, 0u, 0u,
           bmp.coloursUsed, 0u);
    return file + bmp.table + bmp.data;
}

std::vector<uint16_t> Load(const std::string& file) {
    const TestFolder folder;
    // Load expects both to be still -5 when no pixels come back: a refusal must leave the caller's
    // sizes alone.
    int32_t width = -5, height = -5;
    const auto pixels = LoadBmpAsRgb565(folder.Write("x.bmp", file), width, height);
    if (pixels) return {pixels.get(), pixels.get() + size_t(width) * size_t(height)};
    EXPECT_EQ(width, -5);
    EXPECT_EQ(height, -5);
    return {};
}

std::string Masks(uint32_t red, uint32_t green, uint32_t blue) {
    std::string masks;
    Append(masks, red, green, blue);
    return masks;
}

// Black, red, green, blue.
const std::string fourColours("\0\0\0\0\0\0\xFF\0\0\xFF\0\0\xFF\0\0\0", 16);
constexpr uint16_t red = 0xF800, green = 0x07E0, blue = 0x001F;

}  // namespace

TEST(BmpReader, ReadsPlainPixelsOfEachDepth) {
    // The bottom row comes first.
    EXPECT_THAT(Load(MakeFile({2, 2, 24, 0, std::string("\xFF\0\0\0\xFF\0\0\0\0\0\xFF\xFF\xFF\xFF\0\0", 16)})),
                ElementsAre(red, 0xFFFF, blue, green));
    // A negative height means that the top row comes first, so the same bytes give the two rows
    // the other way round.
    EXPECT_THAT(Load(MakeFile({2, -2, 24, 0, std::string("\xFF\0\0\0\xFF\0\0\0\0\0\xFF\xFF\xFF\xFF\0\0", 16)})),
                ElementsAre(blue, green, red, 0xFFFF));
    // The highest bit is the leftmost pixel: 0x55 is 01010101, and 0x40 adds 0 and 1. With
    // coloursUsed at 0, the table has the full two entries for one bit.
    EXPECT_THAT(Load(MakeFile({10, 1, 1, 0, std::string("\x55\x40\0\0", 4), fourColours.substr(0, 8)})),
                ElementsAre(0, red, 0, red, 0, red, 0, red, 0, red));
    EXPECT_THAT(Load(MakeFile({3, 1, 4, 0, std::string("\x12\x30\0\0", 4), fourColours, 4})),
                ElementsAre(red, green, blue));
    // An index beyond the table is black.
    EXPECT_THAT(Load(MakeFile({4, 1, 8, 0, "\1\2\3\4", fourColours, 4})), ElementsAre(red, green, blue, 0));
    // Without masks, 16 bits are five for each channel. In 0x4000 red is 16 of 31, which widens to
    // 132 of 255 and becomes 16 again in RGB565.
    EXPECT_THAT(Load(MakeFile({2, 1, 16, 0, Words({0x7FFF, 0x4000})})), ElementsAre(0xFFFF, 132 >> 3 << 11));
    EXPECT_THAT(Load(MakeFile({1, 1, 32, 0, std::string("\0\0\xFF\0", 4)})), ElementsAre(red));
    EXPECT_THAT(Load(MakeFile({1, 1, 32, 3, std::string("\xFF\0\0\0", 4), Masks(0xFF, 0xFF00, 0xFF0000)})),
                ElementsAre(red));
    // Four bits of a channel are stretched to its full range, so 0xF gives the brightest red or
    // green. A mask of zero leaves its channel black, though the low bits of 0x0FFF are set.
    EXPECT_THAT(Load(MakeFile({2, 1, 16, 3, Words({0xF000, 0x0FFF}), Masks(0xF000, 0x0F00, 0)})),
                ElementsAre(red, green));
    // The old header of 12 bytes has sizes of 16 bits and no field for the compression.
    std::string small = "BM";
    Append(small, 0u, 0u, 0u, 12u, uint16_t(1), uint16_t(2), uint16_t(1), uint16_t(24));
    EXPECT_THAT(Load(small + std::string("\xFF\0\0\0\0\0\xFF\0", 8)), ElementsAre(red, blue));
}

TEST(BmpReader, ReadsRuns) {
    const struct {
        uint16_t bits;
        std::string data;
        std::vector<uint16_t> expected;  // 4 x 2
    } cases[] = {
        // A run, the end of the row, pixels as they are, the end.
        {8, std::string("\3\1\0\0\0\3\1\2\3\0\0\1", 12), {red, green, blue, 0, red, red, red, 0}},
        {4, std::string("\3\x12\0\0\0\4\x12\x31\0\1", 10), {red, green, blue, red, red, green, red, 0}},
        // What crosses the right edge is dropped until the row ends.
        {8, std::string("\6\1\2\2\0\0\1\3", 8), {blue, 0, 0, 0, red, red, red, red}},
        // A move to the right and onwards, and no end.
        {8, std::string("\1\1\0\2\1\1\1\2", 8), {0, 0, green, 0, red, 0, 0, 0}},
        // Cut off within pixels, and a move beyond the picture.
        {8, std::string("\1\1\0\5\1\2", 6), {0, 0, 0, 0, red, 0, 0, 0}},
        {8, std::string("\0\2\xFF\xFF\1\1", 6), {0, 0, 0, 0, 0, 0, 0, 0}},
    };
    // Runs of 8 bits are compression 1, those of 4 bits compression 2.
    for (const auto& [bits, data, expected] : cases)
        EXPECT_EQ(Load(MakeFile({4, 2, bits, bits == 8 ? 1u : 2u, data, fourColours, 4})), expected)
            << testing::PrintToString(data);
}

TEST(BmpReader, RefusesWhatItCannotRead) {
    LoadEngineCatalogue();
    const TestFolder folder;
    int32_t side;
    EXPECT_THROW(LoadBmpAsRgb565(folder.Write("empty.bmp", ""), side, side), File::FileException);
    EXPECT_THROW(LoadBmpAsRgb565(folder / "missing.bmp", side, side), File::FileException);
    EXPECT_THAT(Load("BM"), IsEmpty());

    // Long enough for the tiny pictures below, so that their headers are the reason for the
    // refusal. INT32_MIN has no positive counterpart, and 0x40000000 colours of four bytes would
    // come to 0 in 32 bits.
    const std::string data(64, '\0');
    for (const Bmp& bmp : {Bmp{0, 1, 24, 0, data}, Bmp{16385, 1, 24, 0, data}, Bmp{1, 16385, 24, 0, data},
                           Bmp{1, INT32_MIN, 24, 0, data}, Bmp{1, 1, 24, 3, data}, Bmp{1, 1, 4, 1, data},
                           Bmp{1, 1, 24, 4, data}, Bmp{1, 1, 2, 0, data}, Bmp{1, 1, 8, 0, data, "", 0x40000000}})
        EXPECT_THAT(Load(MakeFile(bmp)), IsEmpty()) << bmp.width << " " << bmp.height << " " << bmp.bits;
    // A file that ends early gives the rows that are there.
    EXPECT_THAT(Load(MakeFile({1, 2, 32, 0, std::string("\0\0\xFF\0\0", 5)})), ElementsAre(0, red));
}
