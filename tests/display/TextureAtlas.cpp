/*
 * Checks how an atlas of two square pages hands out places, takes them back and gives up old
 * pages. Take also stamps the page with the time of use, which decides whether a page may be given
 * up.
 */
#include "display/gpu/TextureAtlas.h"

#include <gtest/gtest.h>

namespace {

constexpr int32_t Side = 100;

class TextureAtlasTest : public testing::Test {
  protected:
    TextureAtlasTest() { atlas.Reset(Side, 2); }
    TextureAtlas::Place Take(Size size, uint64_t now = 1) {
        const auto place = atlas.TakePlace(size, now);
        EXPECT_TRUE(place);
        if (!place) return {};
        place->page->lastUse = now;
        return *place;
    }
    TextureAtlas atlas;
};

TEST_F(TextureAtlasTest, FillsPagesRowByRow) {
    const auto first = Take({40, 30});
    EXPECT_EQ(first.corner, (Point{0, 0}));
    EXPECT_EQ(Take({60, 20}).corner, (Point{40, 0}));
    // The first row is now full and 30 high, so this opens a row at 30. As it is 50 high, the next
    // row begins at 80.
    EXPECT_EQ(Take({1, 50}).corner, (Point{0, 30}));
    EXPECT_EQ(Take({99, 10}).corner, (Point{1, 30}));
    EXPECT_EQ(Take({100, 20}).corner, (Point{0, 80}));
    const auto next = Take({2, 2});
    EXPECT_NE(next.page, first.page);
    EXPECT_FALSE(atlas.TakePlace({101, 1}, 5));
}

TEST_F(TextureAtlasTest, GivesAPlaceAgainOnceItIsNoLongerShown) {
    const auto first = Take({10, 10});
    const auto second = Take({20, 10});
    second.page->GiveBack({10, 0, 30, 10});
    EXPECT_EQ(Take({20, 10}).corner, (Point{30, 0})) << "a drawing may still show it";
    atlas.Settle();
    // The gap of width 20 is passed over for width 19 and kept for the next piece of exactly its
    // size.
    EXPECT_EQ(Take({19, 10}).corner, (Point{50, 0}));
    EXPECT_EQ(Take({20, 10}).corner, second.corner);

    first.page->GiveBack({0, 0, 10, 10});
    for (const int32_t left : {10, 30, 50}) first.page->GiveBack({left, 0, left + (left == 50 ? 19 : 20), 10});
    atlas.Settle();
    EXPECT_EQ(Take({100, 100}).corner, (Point{0, 0})) << "an empty page is as good as new";
}

TEST_F(TextureAtlasTest, GivesUpTheOldestPageWhenAllAreFull) {
    const auto old = Take({Side, Side}, 1);
    const auto newer = Take({Side, Side}, 2);
    const auto third = Take({Side, Side}, 3);
    EXPECT_NE(third.page, old.page);
    EXPECT_NE(third.page, newer.page);
    // Both pages now have time 3, so neither gives way until the time is 4.
    newer.page->lastUse = 3;
    EXPECT_FALSE(atlas.TakePlace({10, 10}, 3)) << "this frame shows both";
    EXPECT_TRUE(atlas.TakePlace({10, 10}, 4));
}

}  // namespace
