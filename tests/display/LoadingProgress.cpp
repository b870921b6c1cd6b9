/*
 * Checks how LoadingProgress turns steps into a bar length and decides whether a redraw is due.
 * Advance adds steps at a given time and returns true when the bar should be drawn; RecordDrawing
 * reports how long a drawing took, which sets the wait before the next. The clock is passed in, so
 * the tests reach the limits exactly.
 */
#include "display/engine/LoadingProgress.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "display/images/Bitmap.h"

namespace {

constexpr uint64_t RefreshPeriod = 16667;

class LoadingProgressTest : public testing::Test {
  protected:
    LoadingProgressTest() { bar.SetSize(300, 20); }

    // The bar must be set before Start, which fails without one. A failed ASSERT leaves only this
    // helper, not the test that called it.
    void Start(int32_t total) {
        ASSERT_TRUE(progress.SetBar(&bar));
        ASSERT_TRUE(progress.Start(total, RefreshPeriod));
    }

    Bitmap bar;
    LoadingProgress progress;
};

TEST_F(LoadingProgressTest, NeedsABar) {
    EXPECT_FALSE(progress.Start(10, RefreshPeriod));
    EXPECT_FALSE(progress.SetBar(nullptr));
    EXPECT_FALSE(progress.IsActive());
    Start(10);
    EXPECT_FALSE(progress.SetBar(nullptr));
    EXPECT_EQ(progress.GetBar(), &bar);
}

TEST_F(LoadingProgressTest, GrowsTheBarToItsEnd) {
    Start(10);
    EXPECT_EQ(progress.GetBarLength(), 0);
    progress.Advance(5, 1);
    EXPECT_EQ(progress.GetBarLength(), 150);
    // 5 + 7 steps are more than the total of 10, and the length stops at the full 300.
    progress.Advance(7, 2);
    EXPECT_EQ(progress.GetBarLength(), 300);
    progress.End();
    EXPECT_FALSE(progress.IsActive());
    EXPECT_FALSE(progress.Advance(1, 3));
}

TEST_F(LoadingProgressTest, DrawsOnlyWhatCanBeSeenAndNotTooOften) {
    // 30000 steps over 300 pixels make 100 steps a pixel: after 51 the bar is still empty, after
    // 101 it has one pixel.
    Start(30000);
    uint64_t now = 1'000'000;
    EXPECT_TRUE(progress.Advance(1, now)) << "the empty bar";
    progress.RecordDrawing(1000);
    EXPECT_FALSE(progress.Advance(50, now += 100'000)) << "no pixel more";
    EXPECT_TRUE(progress.Advance(50, now)) << "one pixel";
    EXPECT_FALSE(progress.Advance(100, now += 33'332));
    EXPECT_TRUE(progress.Advance(100, now += 1));
    EXPECT_TRUE(progress.Advance(30000, now += 1)) << "the end must be seen";
}

TEST_F(LoadingProgressTest, DrawsSeldomWhereDrawingIsSlow) {
    Start(100);
    uint64_t now = 1'000'000;
    EXPECT_TRUE(progress.Advance(1, now));
    progress.RecordDrawing(20'000);
    EXPECT_FALSE(progress.Advance(1, now + 12 * 20'000 - 1));
    EXPECT_TRUE(progress.Advance(1, now += 12 * 20'000));
    // A quick one counts for a quarter.
    progress.RecordDrawing(4'000);
    // The new cost is (3 * 20'000 + 4'000) / 4 = 16'000, and the wait is twelve times that.
    EXPECT_FALSE(progress.Advance(1, now + 12 * 16'000 - 1));
    EXPECT_TRUE(progress.Advance(1, now + 12 * 16'000));
}

TEST_F(LoadingProgressTest, KeepsCopiesOfImagesOfEveryKind) {
    auto pixels = std::make_unique<uint16_t[]>(2);
    pixels[0] = 0xF800;
    Bitmap image;
    EXPECT_FALSE(progress.AddImage(image)) << "it has no size";
    image.SetSize(2, 1);
    EXPECT_FALSE(progress.AddImage(image)) << "it has no pixels";
    image.SetPixels(std::move(pixels));
    image.position = {30, 40};
    EXPECT_TRUE(progress.AddImage(image));
    // Changing the source after AddImage shows that the copy has pixels of its own.
    image.GetPixels()[0] = 0x001F;

    ASSERT_EQ(progress.GetImages().size(), 1u);
    Bitmap& copy = *progress.GetImages()[0];
    EXPECT_EQ(copy.position, (Point{30, 40}));
    EXPECT_EQ(copy.GetWidth(), 2);
    EXPECT_EQ(copy.GetPixels32()[0], 0xFF0000FFu);
    EXPECT_EQ(copy.GetPixels32()[1], 0u);
}

}  // namespace
