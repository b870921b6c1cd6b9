/*
 * Checks copying one bitmap onto another, drawing one over another, and drawing and clipping
 * lines. MakeNarrow and MakeWide build 16-bit and 32-bit pictures, and GetAllPixels brings both
 * back as 32-bit numbers so that one comparison serves for either. In 16-bit pictures 0 means
 * transparent, which is why several tests watch what becomes of black.
 */
#include "display/engine/BitmapDrawing.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <string>
#include <vector>

#include "display/engine/Lines.h"
#include "tests/display/ImagePixels.h"

namespace {

// Missing pixels are filled up with 0, so leaving them out gives a blank picture.
std::unique_ptr<Bitmap> MakeNarrow(Size size, std::vector<uint16_t> pixels = {}) {
    auto bitmap = std::make_unique<Bitmap>();
    bitmap->SetSize(size.width, size.height);
    pixels.resize(bitmap->GetPixelCount());
    auto own = std::make_unique<uint16_t[]>(pixels.size());
    std::copy(pixels.begin(), pixels.end(), own.get());
    bitmap->SetPixels(std::move(own));
    return bitmap;
}

std::unique_ptr<Bitmap> MakeWide(Size size, std::vector<uint32_t> pixels = {}) {
    auto bitmap = std::make_unique<Bitmap>();
    pixels.resize(size_t(size.width) * size_t(size.height));
    auto own = std::make_unique<uint32_t[]>(pixels.size());
    std::copy(pixels.begin(), pixels.end(), own.get());
    bitmap->SetPixels32(std::move(own), size.width, size.height);
    return bitmap;
}

std::vector<uint32_t> GetAllPixels(Bitmap& bitmap) {
    const size_t count = bitmap.GetPixelCount();
    if (bitmap.Is32Bit()) return {bitmap.GetPixels32(), bitmap.GetPixels32() + count};
    return {bitmap.GetPixels(), bitmap.GetPixels() + count};
}

using WidePixels = std::vector<uint32_t>;

TEST(BitmapDrawing, CopiesBetweenImagesOfEveryKind) {
    const std::vector<uint16_t> narrow = {0xF800, 0x0000, 0xFFFF};
    // Black just covered enough, white just not, red.
    const std::vector<uint32_t> wide = {0x80000000, 0x7FFFFFFF, 0xFF0000FF};
    // With clear and set both 0 the picture is copied. If either is given, the result is a
    // stencil: transparent pixels become clear and the others set, even where that one is 0, as in
    // the sixth case. Going to 16 bits, alpha 0x80 counts as covered and 0x7F does not, and
    // covered black becomes 0x0821 so that it stays visible.
    const struct {
        bool fromWide;
        bool toWide;
        uint16_t clear;
        uint16_t set;
        WidePixels copied;
    } cases[] = {
        {false, false, 0, 0, {0xF800, 0x0000, 0xFFFF}},
        {false, true, 0, 0, {0xFF0000FF, 0, 0xFFFFFFFF}},
        {true, false, 0, 0, {0x0821, 0, 0xF800}},
        {true, true, 0, 0, {0x80000000, 0x7FFFFFFF, 0xFF0000FF}},
        {false, false, 0, 0xFFFF, {0xFFFF, 0, 0xFFFF}},
        {false, true, 0x001F, 0, {0, 0xFFFF0000, 0}},
        {true, false, 0x001F, 0xF800, {0xF800, 0x001F, 0xF800}},
        {true, true, 0x001F, 0xF800, {0xFF0000FF, 0xFFFF0000, 0xFF0000FF}},
    };
    for (const auto& [fromWide, toWide, clear, set, copied] : cases) {
        const auto source = fromWide ? MakeWide({3, 1}, wide) : MakeNarrow({3, 1}, narrow);
        const auto destination = toWide ? MakeWide({4, 2}) : MakeNarrow({4, 2});
        const int32_t changes = destination->GetChangeCount();
        DrawBitmapOntoBitmap(*destination, {1, 1}, *source, clear, set);
        // At {1, 1} the three pixels just fill the rest of the second row, indices 5 to 7.
        EXPECT_EQ(GetAllPixels(*destination), (WidePixels{0, 0, 0, 0, 0, copied[0], copied[1], copied[2]}));
        EXPECT_EQ(destination->GetChangeCount(), changes + 1);
    }
}

TEST(BitmapDrawing, DrawsOverWhatCoversLess) {
    const std::vector<uint16_t> narrow = {0, 0xF800, 0};
    const std::vector<uint32_t> wide = {0x40000000, 0xFF0000FF, 0x10FFFFFF};
    const std::vector<uint16_t> belowNarrow = {1, 2, 0};
    const std::vector<uint32_t> belowWide = {0x80000001, 0x80000002, 0};
    // Nothing is blended; the pixel with more cover wins whole. In the wide picture 0x40 loses to
    // 0x80, 0xFF beats it, and 0x10 beats 0. A narrow picture knows covered or not, so 0x40 and
    // 0x10 leave it as it is.
    for (const bool fromWide : {false, true}) {
        const auto source = fromWide ? MakeWide({3, 1}, wide) : MakeNarrow({3, 1}, narrow);
        const auto narrowPicture = MakeNarrow({3, 1}, belowNarrow);
        DrawBitmapOverBitmap(*narrowPicture, {0, 0}, *source);
        EXPECT_EQ(GetAllPixels(*narrowPicture), (WidePixels{1, 0xF800, 0}));
        const auto widePicture = MakeWide({3, 1}, belowWide);
        DrawBitmapOverBitmap(*widePicture, {0, 0}, *source);
        EXPECT_EQ(GetAllPixels(*widePicture), (WidePixels{0x80000001, 0xFF0000FF, fromWide ? wide[2] : 0}));
    }
}

TEST(BitmapDrawing, CopiesRunsAsTheImageTheyStandFor) {
    MappedImage source(MakeCompressedImage(3, {0, 0xF800, 0xFFFF}));
    // Starts filled with 1, so that the 0 in the result shows that the transparent run was written
    // too and not skipped.
    const auto destination = MakeNarrow({3, 1}, {1, 1, 1});
    DrawBitmapOntoBitmap(*destination, {0, 0}, source.bitmap);
    EXPECT_EQ(GetAllPixels(*destination), (WidePixels{0, 0xF800, 0xFFFF}));
}

TEST(BitmapDrawing, CopiesNothingThatDoesNotFit) {
    const auto source = MakeNarrow({3, 2}, {1, 2, 3, 4, 5, 6});
    const auto destination = MakeNarrow({4, 3});
    const int32_t changes = destination->GetChangeCount();
    // A copy that would stick out is dropped whole, not clipped: 2 + 3 is more than the width of
    // 4, and 2 + 2 more than the height of 3. At INT32_MAX the sum itself would overflow an
    // int32_t.
    for (const Point position : {Point{-1, 0}, Point{0, -1}, Point{2, 0}, Point{0, 2}, Point{INT32_MAX, INT32_MAX}}) {
        DrawBitmapOntoBitmap(*destination, position, *source);
    }
    DrawBitmapOntoBitmap(*MakeNarrow({2, 9}), {0, 0}, *source);
    EXPECT_EQ(GetAllPixels(*destination), WidePixels(12));
    EXPECT_EQ(destination->GetChangeCount(), changes);
    DrawBitmapOntoBitmap(*destination, {1, 1}, *source);
    // Index 11 is the last pixel of the destination, so at {1, 1} the source fits exactly.
    EXPECT_EQ(destination->GetPixels()[11], 6);
}

// The image as a text: # where the line went.
std::string DrawLineAsText(Size size, Point from, Point to) {
    const auto bitmap = MakeNarrow(size);
    DrawLineOntoBitmap(*bitmap, from, to, {.red = 255});
    std::string text;
    for (size_t i = 0; i < bitmap->GetPixelCount(); ++i) {
        if (i > 0 && i % size_t(size.width) == 0) text += '/';
        text += bitmap->GetPixels()[i] == 0xF800 ? '#' : '.';
    }
    return text;
}

// Where a line passes halfway between two rows, it stays nearer to its start. From {0, 0} to {4,
// 2} the pixel at x = 1 is in row 0; drawn the other way it is in row 1. Cutting off the outside
// must not shift the pixels that remain.
TEST(BitmapDrawing, DrawsLinesWithBothEndsAndOnlyInside) {
    const struct {
        Point from;
        Point to;
        const char* drawn;
    } cases[] = {
        {{0, 0}, {0, 0}, "#..../...../....."},  {{0, 0}, {4, 2}, "##.../..##./....#"},
        {{4, 2}, {0, 0}, "#..../.##../...##"},  {{3, 0}, {4, 1}, "...#./....#/....."},
        {{1, 0}, {1, 2}, ".#.../.#.../.#..."},  {{-5, 1}, {90, 1}, "...../#####/....."},
        {{2, -4}, {2, 9}, "..#../..#../..#.."}, {{-3, 1}, {2, -4}, "...../...../....."},
        {{5, 0}, {5, 2}, "...../...../....."},  {{INT32_MIN, INT32_MIN}, {INT32_MAX, INT32_MAX}, "#..../.#.../..#.."},
    };
    for (const auto& [from, to, drawn] : cases) {
        EXPECT_EQ(DrawLineAsText({5, 3}, from, to), drawn) << from.x << "," << from.y << " " << to.x << "," << to.y;
    }
}

TEST(LineStyle, RepeatsItsDashes) {
    const struct {
        LineStyle style;
        const char* pattern;
    } cases[] = {
        {{.dashLength = 2, .gapLength = 1}, "##.##.##"},
        {{.dashLength = 3, .gapLength = 2, .phase = 4}, ".###..##"},
        {{.dashLength = 1, .gapLength = 2, .phase = -1}, ".#..#..#"},
        {{.dashLength = 0, .gapLength = 1}, "........"},
    };
    for (const auto& [style, pattern] : cases) {
        std::string drawn;
        for (int32_t i = 0; i < 8; ++i) drawn += style.IsInDash(i) ? '#' : '.';
        EXPECT_EQ(drawn, pattern);
    }
    EXPECT_FALSE(LineStyle().IsDashed());
}

TEST(BitmapDrawing, GivesBlackLinesTheirColour) {
    const auto narrow = MakeNarrow({1, 1});
    const auto wide = MakeWide({1, 1});
    for (Bitmap* const bitmap : {narrow.get(), wide.get()}) DrawLineOntoBitmap(*bitmap, {0, 0}, {0, 0}, {});
    // Both values are the same light colour with red 0xC0 and full green and blue: 24 of 31 in the
    // five red bits, and 0xC0 in the lowest byte of the wide pixel.
    EXPECT_EQ(narrow->GetPixels()[0], 0xC7FF);
    EXPECT_EQ(wide->GetPixels32()[0], 0xFFFFFFC0);
}

TEST(BitmapDrawing, KeepsNearlyBlackLinesVisible) {
    const auto bitmap = MakeNarrow({1, 1});
    DrawLineOntoBitmap(*bitmap, {0, 0}, {0, 0}, {.red = 1});
    // Red 1 is lost when cut to five bits, and the 0 that is left would be transparent, so the
    // darkest grey takes its place.
    EXPECT_EQ(bitmap->GetPixels()[0], 0x0821);
}

TEST(BitmapDrawing, LeavesAnImageUnchangedThatTheLineMisses) {
    const auto bitmap = MakeNarrow({5, 3});
    Bitmap empty;
    const int32_t changes = bitmap->GetChangeCount();
    DrawLineOntoBitmap(*bitmap, {10, 10}, {20, 10}, {.red = 9});
    DrawLineOntoBitmap(empty, {-1, 0}, {1, 0}, {.red = 9});
    // The change count must stay the same when no pixel is touched.
    EXPECT_EQ(bitmap->GetChangeCount(), changes);
    EXPECT_EQ(empty.GetChangeCount(), 0);
}

TEST(BitmapDrawing, ClipsTheLongestLine) {
    constexpr std::numeric_limits<int32_t> all;
    Point from = {all.min(), all.min()};
    Point to = {all.max(), all.max()};
    // The line spans 2^32 - 1 in each direction, more than an int32_t can hold. The ends are moved
    // in place, and the right and bottom edges are exclusive, hence 399.
    EXPECT_TRUE(ClipLine({300, 300, 400, 400}, from, to));
    EXPECT_EQ(from, (Point{300, 300}));
    EXPECT_EQ(to, (Point{399, 399}));
}

}  // namespace
