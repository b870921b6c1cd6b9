/*
 * Pins down the arithmetic of tints with worked pixels, both for 32 bit pixels that are changed in
 * place and for 16 bit pixels that go through a table. The amounts stand in the order red, green,
 * blue, rotation, swap, with 128 as the neutral middle. The table from MakeTintTable serves as the
 * reference for TintManager, whose way with short runs has to agree with it for each 16 bit value.
 * The last test sends the amounts through an archive and back, in the present form and in an older
 * one.
 */
#include "display/images/TintManager.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <sstream>
#include <vector>

#include "persistence/QuillarksArchive.h"

TEST(TintManager, TintsEachChannel) {
    const struct {
        TintParameters tint;
        uint32_t pixel;
        uint32_t expected;
    } cases[] = {
        // Neutral amounts are still a formula: white darkens.
        {{128, 128, 128, 128, 128}, MakePixel(255, 255, 255), MakePixel(251, 253, 251)},
        {{128, 128, 128, 255, 128}, MakePixel(100, 150, 200, 7), MakePixel(146, 198, 98, 7)},
        {{128, 128, 128, 128, 255}, MakePixel(100, 150, 200), MakePixel(196, 148, 98)},
        {{300, 128, -300, 128, 128}, MakePixel(0, 0, 255), MakePixel(168, 0, 0)},
        {{200, 0, 0, 0, 0}, MakePixel(10, 20, 30, 0), MakePixel(10, 20, 30, 0)},  // transparent
    };
    for (const auto& [tint, pixel, expected] : cases) {
        // Long rows go through other code than single pixels.
        std::vector<uint32_t> row(71, pixel);
        // 71 is prime, so a loop that takes pixels in blocks has some left over at the end, and
        // the comparison covers these as well.
        tint.TintPixels(row.data(), row.size());
        EXPECT_EQ(row, std::vector(row.size(), expected)) << std::hex << pixel;
    }
}

TEST(TintManager, MakesTables) {
    constexpr auto r565 = PixelFormat::Rgb565;
    constexpr auto r555 = PixelFormat::Rgb555;
    const struct {
        TintParameters tint;
        PixelFormat format;
        uint16_t pixel;
        uint16_t expected;
    } cases[] = {
        {{128, 128, 128, 128, 128}, r565, 0xFFFF, 0xFFFF},
        {{129, 128, 128, 128, 128}, r565, 0xFFFF, 0xFFFF},
        {{128, 128, 128, 255, 128}, r565, 0xF800, 0x001F},
        {{128, 128, 128, 255, 128}, r565, 0x07E0, 0xF800},
        {{128, 128, 128, 128, 255}, r565, 0xF800, 0x001F},
        {{0, 128, 128, 128, 128}, r565, 0x0800, 0x0001},
        {{0, 128, 128, 128, 128}, r565, 0, 0},
        {{255, 255, 255, 128, 128}, r565, 0, 0},
        {{128, 128, 128, 0, 128}, r565, 0x001F, 0xF81F},  // the complement wraps
        {{200, 128, 60, 160, 100}, r565, 0x8410, 0xA38E},
        {{129, 128, 128, 128, 128}, r555, 0x7FFF, 0x7FFF},
        {{0, 0, 0, 128, 128}, r555, 0x7FFF, 0x3DEF},
        {{0, 0, 0, 128, 128}, r555, 0x8000, 0x8000},
    };
    for (const auto& [tint, format, pixel, expected] : cases) {
        const std::vector<uint16_t> table = MakeTintTable(tint, format);
        // One entry for each 16 bit value, also for 555, where the top bit belongs to no colour
        // and 0x8000 keeps it. The assertion ends the test before a short table could be read
        // beyond its end.
        ASSERT_EQ(table.size(), 65536u);
        EXPECT_EQ(table[pixel], expected) << std::hex << pixel << " with red " << tint.rawRed;
    }
}

// Only many are worth a table.
TEST(TintManager, TintsFewPixelsAsMany) {
    TintManager tint;
    tint.BuildTintTable(200, 100, 128, 90, 130);
    const std::vector<uint16_t> table = MakeTintTable(tint.GetParameters(), PixelFormat::Rgb565);
    for (uint32_t first = 0; first < table.size(); first += 1000) {
        // 65536 is no multiple of 1000: the last run starts at 65000 and has 536 pixels.
        std::vector<uint16_t> pixels(std::min<size_t>(1000, table.size() - first));
        std::iota(pixels.begin(), pixels.end(), uint16_t(first));
        tint.TintPixels(pixels);
        EXPECT_TRUE(std::equal(pixels.begin(), pixels.end(), table.begin() + first)) << first;
    }
}

TEST(TintManager, KeepsItsAmountsInAnArchive) {
    std::stringstream stored;
    {
        QuillarksArchive archive(stored, QuillarksArchive::CompatibleVersion);
        TintManager tint;
        tint.BuildTintTable(300, 20, 30, 40, 50);
        EXPECT_TRUE(tint.Write(archive));
        // As older versions wrote it: with a table that is no longer used.
        archive.Write(uint32_t(2));
        archive.Write(std::vector<uint8_t>(10000, 0xEE));
        // Typed as uint8_t so that Write is called with bytes; with auto the amounts would be
        // ints.
        for (const uint8_t amount : {1, 2, 3, 4, 5}) archive.Write(amount);
        archive.Close();
    }
    QuillarksArchive archive(stored);
    TintManager tint;
    ASSERT_TRUE(tint.Read(archive));
    // Only the low byte comes back: 300 is 0x12C, which leaves 0x2C or 44.
    EXPECT_EQ(tint.GetParameters().rawRed, 300 & 255);
    EXPECT_EQ(tint.GetParameters().rawSwap, 50);
    // Gives the right amounts only if the first Read stopped exactly at the end of its own record
    // and this one steps over the 10000 bytes of the table.
    ASSERT_TRUE(tint.Read(archive));
    EXPECT_EQ(tint.GetParameters().rawRed, 1);
    EXPECT_EQ(tint.GetParameters().rawSwap, 5);
    EXPECT_FALSE(tint.GetParameters().neutral);
}
