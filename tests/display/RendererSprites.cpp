/*
 * Draws single sprites and lines and compares the result pixel by pixel. Most tests pass a
 * callback to DrawLetters, which renders it on a surface of the given size, and compare the
 * letters with a picture. Where colours fall between the letters, the raw pixels from Draw are
 * examined with a small tolerance. Lines are instead compared with those that DrawLineOntoBitmap
 * puts into an image.
 */
#include <algorithm>
#include <random>

#include "display/engine/BitmapDrawing.h"
#include "display/engine/Lines.h"
#include "display/images/TintManager.h"
#include "tests/display/ImagePixels.h"
#include "tests/display/RendererTest.h"

namespace {

using testing::Each;

class RendererSprites : public RendererTest {};

TEST_F(RendererSprites, PlacesTurnsAndScales) {
    // The gap in the lower row is transparent and shows the black surface, which makes it appear
    // as k. No two corners are alike, so each turn and reflection gives a different picture.
    const auto image = MakeImage({"rgw", "b.y"});
    const struct {
        const char* name;
        Point position;
        DrawOptions options;
        Rows picture;
    } cases[] = {
        {"plain", {1, 1}, {}, {"kkkkkk", "krgwkk", "kbkykk", "kkkkkk"}},
        {"mirrored", {1, 1}, {.mirror = true}, {"kkkkkk", "kwgrkk", "kykbkk", "kkkkkk"}},
        {"flipped", {1, 1}, {.flip = true}, {"kkkkkk", "kbkykk", "krgwkk", "kkkkkk"}},
        {"both", {1, 1}, {.mirror = true, .flip = true}, {"kkkkkk", "kykbkk", "kwgrkk", "kkkkkk"}},
        {"scaled", {0, 0}, {.scaled = true, .scale = 2}, {"rrggww", "rrggww", "bbkkyy", "bbkkyy"}},
        {"sized",
         {1, 0},
         {.sized = true, .targetWidth = 3, .targetHeight = 4},
         {"krgwkk", "krgwkk", "kbkykk", "kbkykk"}},
        {"a quarter", {1, 0}, {.rotation = 90}, {"kbrkkk", "kkgkkk", "kywkkk", "kkkkkk"}},
        {"a half", {1, 1}, {.rotation = 180}, {"kkkkkk", "kykbkk", "kwgrkk", "kkkkkk"}},
        {"three quarters", {1, 0}, {.rotation = 270}, {"kwykkk", "kgkkkk", "krbkkk", "kkkkkk"}},
        {"a whole turn", {1, 1}, {.rotation = 360}, {"kkkkkk", "krgwkk", "kbkykk", "kkkkkk"}},
        {"mirrored, then turned", {1, 0}, {.mirror = true, .rotation = 90}, {"kywkkk", "kkgkkk", "kbrkkk", "kkkkkk"}},
        {"cut at the top left", {-1, -1}, {}, {"kykkkk", "kkkkkk", "kkkkkk", "kkkkkk"}},
        {"cut at the bottom right", {4, 3}, {}, {"kkkkkk", "kkkkkk", "kkkkkk", "kkkkrg"}},
    };
    // Turns are clockwise, and the position is the top left corner of the turned box: at 90
    // degrees the top row "rgw" runs down the right column. Mirroring comes first; in the other
    // order the mirrored quarter would begin with "rb" instead of "yw".
    for (const auto& [name, position, options, picture] : cases) {
        const Rows drawn = DrawLetters({6, 4}, [&, &position = position, &options = options] {
            engine->DrawSpriteWithOptions(position, *image, options);
        });
        EXPECT_EQ(drawn, picture) << name;
    }
}

TEST_F(RendererSprites, TurnsAboutTheMiddleOfItsBox) {
    Rows rows(20, std::string(40, 'w'));
    const auto image = MakeImage(rows);
    // The box measures (40 + 20) * 0.707, about 42, so its middle is at {10 + 21, 20 + 21} = {31,
    // 41}.
    const std::vector<uint32_t> pixels = Draw({80, 80}, [&] {
        engine->DrawSpriteWithOptions({10, 20}, *image, {.rotation = 45});
    });
    // A box of 42 by 42: the corners of the image touch its sides, and its own corners are empty.
    const auto isWhite = [&](int32_t x, int32_t y) { return pixels[size_t(y * 80 + x)] == MakePixel(255, 255, 255); };
    EXPECT_TRUE(isWhite(31, 41)) << "the middle";
    // The long axis runs from the upper left to the lower right and reaches 20 * 0.707, about 14,
    // pixels each way. These two points are 13 away from the middle.
    EXPECT_TRUE(isWhite(18, 28)) << "the upper left end";
    EXPECT_TRUE(isWhite(44, 54)) << "the lower right end";
    // The point is 11 right and 17 above the middle, which is about 20 pixels from the long axis,
    // while the image reaches only 10 to either side of it.
    EXPECT_FALSE(isWhite(42, 24));
    EXPECT_FALSE(isWhite(20, 58));
    int32_t outside = 0;
    for (int32_t i = 0; i < 80 * 80; ++i) {
        const int32_t x = i % 80;
        const int32_t y = i / 80;
        outside += isWhite(x, y) && (x < 10 || x > 52 || y < 20 || y > 62);
    }
    EXPECT_EQ(outside, 0);
}

TEST_F(RendererSprites, DrawsImagesOfEveryKind) {
    MappedImage compressed({4, 1, Words({4, 5, 0xF800, 0, 0, 0})});
    Bitmap narrow;
    narrow.SetSize(2, 1);
    // The array begins as zeroes, so the second pixel is 0, which is transparent in an image of
    // this kind.
    auto pixels = std::make_unique<uint16_t[]>(2);
    pixels[0] = 0x001F;
    narrow.SetPixels(std::move(pixels));
    const auto background = MakeImage({"wwwwww", "wwwwww", "wwwwww"});
    const Rows drawn = DrawLetters({6, 3}, [&] {
        engine->DrawBitmap({0, 0}, *background);
        engine->DrawSpriteWithOptions({0, 0}, compressed.bitmap, {});
        engine->DrawSpriteWithOptions({4, 2}, narrow, {.mirror = true});
    });
    // The compressed image leaves two pixels untouched and then draws red and black. The mirrored
    // one has its blue pixel on the right, and its empty one lets the white through.
    EXPECT_EQ(drawn, (Rows{"wwrkww", "wwwwww", "wwwwwb"})) << "black inside a run is black";
}

TEST_F(RendererSprites, Fades) {
    const auto image = MakeImage({"w"});
    // On black, the level is 255 less the transparency: 64 leaves 191. Values below 0 count as 0,
    // and 256 leaves nothing.
    const std::pair<int32_t, int32_t> levels[] = {{-20, 255}, {0, 255}, {64, 191}, {128, 127}, {256, 0}};
    for (const auto& [transparency, level] : levels) {
        const DrawOptions options = {.faded = true, .transparency = transparency};
        const auto draw = [&] { engine->DrawSpriteWithOptions({0, 0}, *image, options); };
        EXPECT_NEAR(int32_t(Draw({1, 1}, draw)[0] & 255), level, 1) << transparency;
    }
    EXPECT_EQ(DrawLetters({1, 1},
                          [&] {
                              // Drawn without options after the faded ones, and white again: the
                              // fading does not stay with the image or the engine.
                              engine->DrawSpriteWithOptions({0, 0}, *image, {});
                          }),
              Rows{"w"})
        << "only for that drawing";
}

TEST_F(RendererSprites, CastsAShadow) {
    const auto ground = MakeImage({"wwww", "wwww", "wwww"});
    const auto image = MakeImage({"r"});
    EXPECT_EQ(DrawLetters({4, 3},
                          [&] {
                              engine->DrawBitmap({0, 0}, *ground);
                              // The offset is subtracted: the sprite is at {1, 0}, so the shadow
                              // falls on {1 + 2, 0 + 1} = {3, 1}.
                              engine->DrawSpriteWithOptions(
                                  {1, 0}, *image, {.shadowed = true, .shadowOffsetX = -2, .shadowOffsetY = -1});
                          }),
              (Rows{"wrww", "wwwk", "wwww"}));
}

TEST_F(RendererSprites, DrawsOutlines) {
    const auto dots = MakeImage({"r..", "..r"});
    // Even a radius of 0 gives a ring of one pixel, diagonals included, so each dot lies in a
    // square of 3 by 3. The squares overlap, but the outline never covers a dot.
    const DrawOptions thin = {.outlined = true, .outlineRadius = 0, .outlineGreen = 255};
    EXPECT_EQ(DrawLetters({7, 5},
                          [&] {
                              engine->DrawSpriteWithOptions({2, 1}, *dots, thin);
                          }),
              (Rows{"kgggkkk", "kgrgggk", "kgggrgk", "kkkgggk", "kkkkkkk"}));

    // Turned, cut at the top, and around a sprite that is itself invisible.
    const DrawOptions thick = {
        .rotation = 90, .faded = true, .transparency = 256, .outlined = true, .outlineRadius = 2, .outlineBlue = 255};
    // The quarter turn moves the dots to {4, 1} and {3, 3}. A radius of 2 makes squares of 5 by 5
    // around them; the first would begin at row -1 and is cut off. The dots themselves are blue,
    // as the faded sprite does not cover them.
    EXPECT_EQ(DrawLetters({8, 7},
                          [&] {
                              engine->DrawSpriteWithOptions({3, 1}, *dots, thick);
                          }),
              (Rows{"kkbbbbbk", "kbbbbbbk", "kbbbbbbk", "kbbbbbbk", "kbbbbbkk", "kbbbbbkk", "kkkkkkkk"}));
}

TEST_F(RendererSprites, TintsAndBrightens) {
    const auto image = MakeImage({"rb."});
    const ColourEffects swapped = {{128, 128, 128, 128, 255}};
    const auto drawTinted = [&] {
        // Effects stay in force until the next call replaces them. The three rows show the swap of
        // red and blue, the neutral values, and a reset to the defaults straight after a swap.
        engine->SetColourEffects(swapped);
        engine->DrawSpriteWithOptions({0, 0}, *image, {});
        engine->SetColourEffects({{128, 128, 128, 128, 128}});
        engine->DrawSpriteWithOptions({0, 1}, *image, {});
        engine->SetColourEffects(swapped);
        engine->SetColourEffects({});
        engine->DrawSpriteWithOptions({0, 2}, *image, {});
    };
    const std::vector<uint32_t> pixels = Draw({3, 3}, drawTinted);
    EXPECT_EQ(pixels[0], MakePixel(0, 0, 251));
    EXPECT_EQ(pixels[1], MakePixel(251, 0, 0));
    // The swapped colours reach 251 rather than 255, so they match no letter.
    EXPECT_EQ(ToLetters(pixels, {3, 3}), (Rows{"??k", "rbk", "rbk"}));

    const auto grey = MakeImage({"w"});
    grey->GetPixels32()[0] = MakePixel(100, 40, 0);
    engine->SetBrightenAmount(0.5f);
    const uint32_t bright = Draw({1, 1}, [&] { engine->DrawSpriteWithOptions({0, 0}, *grey, {}); })[0];
    // The amount stays with the engine, so it is set back before anything else is drawn.
    engine->SetBrightenAmount(0);
    EXPECT_NEAR(int32_t(bright & 255), 150, 1);
    // The second lowest byte is green: 40 * 1.5 = 60.
    EXPECT_NEAR(int32_t(bright >> 8 & 255), 60, 1);
}

// The same pixels as in an image.
TEST_F(RendererSprites, DrawsLines) {
    constexpr int32_t Side = 24;
    // A fixed seed, so that a failure can be repeated.
    std::mt19937 random(7);
    // Up to 8 pixels beyond the sides, so that many lines are cut and some may miss the surface.
    std::uniform_int_distribution<int32_t> place(-8, Side + 8);
    for (int32_t i = 0; i < 200; ++i) {
        const Point from = {place(random), place(random)};
        // Every fifth line is vertical, which chance alone would seldom produce.
        const Point to = i % 5 == 0 ? Point{from.x, place(random)} : Point{place(random), place(random)};
        const auto expected = std::make_unique<Bitmap>();
        expected->SetPixels32(std::make_unique<uint32_t[]>(Side * Side), Side, Side);
        DrawLineOntoBitmap(*expected, from, to, {.red = 255});
        Rows rows = ToLetters({expected->GetPixels32(), expected->GetPixels32() + Side * Side}, {Side, Side});
        // The bitmap starts out transparent, but the surface starts out black.
        for (std::string& row : rows) std::replace(row.begin(), row.end(), '.', 'k');
        EXPECT_EQ(DrawLetters({Side, Side}, [&] { engine->DrawLine(from, to, {.red = 255}); }), rows);
    }
}

TEST_F(RendererSprites, DrawsDashes) {
    const auto ground = MakeImage({"wwwwwwww"});
    const LineStyle style = {.red = 255, .dashLength = 3, .gapLength = 2, .phase = 4};
    EXPECT_EQ(DrawLetters({8, 1},
                          [&] {
                              engine->DrawBitmap({0, 0}, *ground);
                              // A period is 3 + 2 = 5 pixels, and the phase starts it at 4, the
                              // last pixel of a gap. Red therefore covers 1 to 3 and begins again
                              // at 6. The gaps are painted black over the white ground, and pixel
                              // 7 lies beyond the end.
                              engine->DrawLine({0, 0}, {6, 0}, style);
                          }),
              Rows{"krrrkkrw"});
    // A style left at its defaults gives an unbroken line in this colour.
    EXPECT_THAT(Draw({2, 1}, [&] { engine->DrawLine({0, 0}, {1, 0}, {}); }), Each(MakePixel(192, 255, 255)));
}

}  // namespace
