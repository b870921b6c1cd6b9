/*
 * Checks two filters that work on the edges of 32-bit pictures in place. The dither filter turns
 * checkerboards of opaque and transparent pixels into half transparent areas, and the defringe
 * filter gives a dark rim the colour of the pixels inside it. Each test paints a small picture,
 * runs a filter over it and compares single pixels, often right at a limit where the filter starts
 * or stops to act.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "display/images/DefringeFilter.h"
#include "display/images/DitherFilter.h"
#include "display/images/PixelFormats.h"

namespace {

struct TestPicture {
    TestPicture(int32_t width, int32_t height, uint32_t colour = 0)
        : width(width), height(height), pixels(size_t(width) * size_t(height), colour) {}
    // There is no range check: x and y have to lie within the picture.
    uint32_t& At(int32_t x, int32_t y) { return pixels[size_t(y) * size_t(width) + size_t(x)]; }
    // Right and bottom are exclusive, so (0, 0, 8, 16) fills 8 x 16 pixels.
    void Fill(int32_t left, int32_t top, int32_t right, int32_t bottom, uint32_t colour) {
        for (int32_t y = top; y < bottom; ++y)
            for (int32_t x = left; x < right; ++x) At(x, y) = colour;
    }
    // Every other pixel transparent.
    void Dither(int32_t left, int32_t top, int32_t right, int32_t bottom) {
        for (int32_t y = top; y < bottom; ++y)
            for (int32_t x = left; x < right; ++x)
                if ((x + y) % 2) At(x, y) = 0;
    }
    // With -1 the filter judges the picture itself, while 1 tells it to convert. A new filter for
    // each call keeps nothing from the call before.
    bool Filter(int32_t mode = -1) {
        DitherFilter filter;
        return filter.Apply(pixels, width, height, mode);
    }
    void Defringe() {
        DefringeFilter filter;
        filter.Apply(pixels, width, height);
    }

    int32_t width;
    int32_t height;
    std::vector<uint32_t> pixels;
};

constexpr uint32_t white = MakePixel(255, 255, 255);

}  // namespace

TEST(DitherFilter, ConvertsCheckerboards) {
    TestPicture picture(16, 16);
    picture.Fill(0, 0, 8, 16, MakePixel(64, 128, 32));
    picture.Dither(0, 0, 8, 16);
    // The sum of x and y is even here, so this is one of the opaque pixels of the checkerboard.
    picture.At(4, 4) = white;
    ASSERT_TRUE(picture.Filter());
    EXPECT_EQ(picture.At(2, 2), MakePixel(89, 185, 41, 128));
    EXPECT_EQ(picture.At(3, 2), MakePixel(89, 185, 41, 128));  // was transparent
    EXPECT_EQ(picture.At(4, 4), MakePixel(255, 255, 255, 128));
    // Three neighbours of (64, 128, 32) and a white one: (111, 159, 87) before the table.
    EXPECT_EQ(picture.At(5, 4) >> 24, 128u);
    // Both were transparent and touch the white pixel and three coloured ones, so they get the
    // same mean.
    EXPECT_EQ(picture.At(5, 4), picture.At(4, 5));
    EXPECT_EQ(picture.At(0, 0), MakePixel(64, 128, 32));  // two neighbours are too few
    // Around this pixel all is transparent, so there is nothing to take a colour from.
    EXPECT_EQ(picture.At(12, 5), 0u);
}

TEST(DitherFilter, LeavesThinDetailsAlone) {
    // Just over a fourth of each of two tiles counts, on either side of a word of 64 pixels; one such tile does not.
    TestPicture picture(640, 640, white);
    EXPECT_FALSE(picture.Filter());
    picture.Dither(32, 32, 64, 64);
    EXPECT_FALSE(picture.Filter());
    const std::vector<uint32_t> before = picture.pixels;
    picture.Dither(64, 608, 96, 640);
    EXPECT_TRUE(picture.Filter());
    EXPECT_NE(picture.pixels, before);

    TestPicture dot(70, 5);
    // Column 63 is the last of the first 64 and its right neighbour begins the next word, so a
    // slip between words would show at (64, 2).
    dot.At(63, 2) = white;
    EXPECT_FALSE(dot.Filter());
    EXPECT_TRUE(dot.Filter(1));  // decided before
    EXPECT_EQ(dot.At(63, 2), MakePixel(255, 255, 255, 128));
    EXPECT_EQ(dot.At(64, 2), 0u);

    // With two columns no pixel has neighbours on both its left and right, and the filter declines
    // even when told to convert.
    TestPicture narrow(2, 100, white);
    narrow.Dither(0, 0, 2, 100);
    EXPECT_FALSE(narrow.Filter(1));
}

TEST(DefringeFilter, LightensADarkRim) {
    const uint32_t colour = MakePixel(200, 100, 50);
    TestPicture picture(20, 20);
    // The rim is one pixel wide and half as bright as the inside. It takes the inside colour, and
    // its darkness becomes an alpha of 128.
    picture.Fill(5, 5, 15, 15, MakePixel(100, 50, 25));
    picture.Fill(6, 6, 14, 14, colour);
    picture.Fill(9, 9, 11, 11, 0);  // a hole
    picture.Defringe();
    EXPECT_EQ(picture.At(5, 8), MakePixel(200, 100, 50, 128));
    EXPECT_EQ(picture.At(5, 5), MakePixel(200, 100, 50, 128));
    EXPECT_EQ(picture.At(6, 8), colour);
    // The transparent pixel next to the rim gets the colour as well but stays invisible. The one
    // after it is left at 0.
    EXPECT_EQ(picture.At(4, 8), MakePixel(200, 100, 50, 0));
    EXPECT_EQ(picture.At(3, 8), 0u);
    // The hole has no way to the outside, so neither it nor the pixels around it change.
    EXPECT_EQ(picture.At(9, 9), 0u);
    EXPECT_EQ(picture.At(8, 9), colour);
    // A second run has to find nothing left to do.
    const std::vector<uint32_t> once = picture.pixels;
    picture.Defringe();
    EXPECT_EQ(picture.pixels, once);
}

TEST(DefringeFilter, LeavesOtherRimsAlone) {
    // The pairs stand on either side of a limit. A red of 129 against 200 is dark enough for a
    // change and 140 is not, a rim of 5 is too dark, and the inside has to reach 64. Each channel
    // counts: green at 65 against 99 prevents the change though red is only half.
    const struct {
        uint32_t rim;
        uint32_t inside;
        bool changes;
    } cases[] = {
        {MakePixel(129, 0, 0), MakePixel(200, 0, 0), true},   {MakePixel(140, 0, 0), MakePixel(200, 0, 0), false},
        {MakePixel(5, 0, 0), MakePixel(200, 0, 0), false},    {MakePixel(6, 0, 0), MakePixel(200, 0, 0), true},
        {MakePixel(20, 0, 0), MakePixel(63, 0, 0), false},    {MakePixel(20, 0, 0), MakePixel(64, 0, 0), true},
        {MakePixel(100, 64, 0), MakePixel(200, 99, 0), true}, {MakePixel(100, 65, 0), MakePixel(200, 99, 0), false},
    };
    for (const auto& [rim, inside, changes] : cases) {
        TestPicture picture(12, 12);
        picture.Fill(2, 2, 10, 10, rim);
        picture.Fill(3, 3, 9, 9, inside);
        picture.Defringe();
        EXPECT_EQ(picture.At(2, 5) != rim, changes) << std::hex << rim << " " << inside;
    }
    // Without a transparent border nothing is outside.
    TestPicture full(5, 5, white);
    full.At(2, 2) = 0;
    const std::vector<uint32_t> before = full.pixels;
    full.Defringe();
    EXPECT_EQ(full.pixels, before);
}
