/*
 * Checks when ImageTextures makes, shares, reuses and drops the textures of bitmaps. A test paints
 * a bitmap in one colour, asks for its texture and draws that into a surface of a single pixel,
 * whose value then tells which state of the bitmap the texture holds. Repainting without
 * MarkChanged is the main tool: the old colour proves that a texture was kept, the new one that it
 * was made again. Time passes only through SetTime, so the order of those calls and of the
 * requests between them decides what is dropped.
 */
#include "display/renderer/ImageTextures.h"

#include <gtest/gtest.h>
#include <SDL3/SDL.h>

#include <algorithm>
#include <set>

#include "display/engine/DisplaySettings.h"
#include "display/engine/FrameStatistics.h"
#include "display/images/Bitmap.h"
#include "display/images/TintManager.h"
#include "display/renderer/RendererTextures.h"

namespace {

// In ABGR8888 the lowest byte is red and the highest is alpha, so both colours are opaque and
// fully replace what an earlier draw left in the surface.
constexpr uint32_t Red = 0xFF0000FF;
constexpr uint32_t Blue = 0xFFFF0000;
constexpr int32_t LargeSide = 600;

// Textures of a renderer that draws into a single pixel.
class ImageTexturesTest : public testing::Test {
  protected:
    ImageTexturesTest() { textures.SetRenderer(renderer); }
    // The textures have to go before the renderer, since SDL destroys a renderer's textures along
    // with it, and the surface goes last because the software renderer draws into it.
    ~ImageTexturesTest() override {
        textures.SetRenderer(nullptr);
        SDL_DestroyRenderer(renderer);
        SDL_DestroySurface(surface);
    }

    // Allocates only on the first call; later ones fill the pixels that are there and ignore side,
    // so a large image stays large when repainted. It never calls MarkChanged itself.
    static void Paint(Bitmap& image, uint32_t colour, int32_t side = 2) {
        if (!image.GetPixels32()) image.SetPixels32(std::make_unique<uint32_t[]>(size_t(side * side)), side, side);
        std::fill_n(image.GetPixels32(), image.GetPixelCount(), colour);
    }
    SDL_Texture* GetTexture(Bitmap& image) { return images.Get(image, {}).texture; }
    // What its texture shows; 0 without one.
    uint32_t GetShown(Bitmap& image) {
        const auto [texture, area] = images.Get(image, {});
        if (!texture) return 0;
        SDL_RenderTexture(renderer, texture, &area, nullptr);
        // SDL collects draw commands, so without the flush the surface could still hold the pixel
        // of an earlier draw.
        SDL_FlushRenderer(renderer);
        return *static_cast<uint32_t*>(surface->pixels);
    }

    // Members are initialised in this order: the renderer needs the surface, and the last two need
    // the settings declared above them.
    SDL_Surface* const surface = SDL_CreateSurface(1, 1, SDL_PIXELFORMAT_ABGR8888);
    SDL_Renderer* const renderer = SDL_CreateSoftwareRenderer(surface);
    DisplaySettings settings;
    FrameStatistics statistics;
    RendererTextures textures{settings};
    ImageTextures images{textures, settings, statistics};
};

TEST_F(ImageTexturesTest, LooksAtAnImageAgainOnlyAfterAChange) {
    Bitmap image;
    Paint(image, Red);
    EXPECT_EQ(GetShown(image), Red);
    Paint(image, Blue);
    EXPECT_EQ(GetShown(image), Red) << "nobody has told";
    image.MarkChanged();
    EXPECT_EQ(GetShown(image), Blue);
    image.SetPixels32(std::make_unique<uint32_t[]>(1), 1, 1);
    image.GetPixels32()[0] = Red;
    EXPECT_EQ(GetShown(image), Red) << "another size";
}

TEST_F(ImageTexturesTest, PutsSmallImagesTogether) {
    Bitmap first, second, large;
    Paint(first, Red);
    Paint(second, Blue);
    Paint(large, Red, LargeSide);
    EXPECT_EQ(GetTexture(first), GetTexture(second));
    EXPECT_NE(GetTexture(first), GetTexture(large));
    EXPECT_EQ(GetShown(first), Red);
    EXPECT_EQ(GetShown(second), Blue);
    EXPECT_EQ(GetShown(large), Red);
    // One that changes would hold up the drawing of all.
    first.MarkChanged();
    EXPECT_NE(GetTexture(first), GetTexture(second));
}

// The early image is not asked for during the loop, while the used one is drawn again in each
// round from the 11th on and has to stay. Early is then repainted without MarkChanged, so Blue can
// only come from a new upload.
TEST_F(ImageTexturesTest, BeginsAgainWhenAllPagesAreFull) {
    constexpr int32_t QuarterOfPage = 510;
    Bitmap early, used;
    Paint(early, Red, QuarterOfPage);
    Paint(used, Blue);
    EXPECT_EQ(GetShown(early), Red);
    for (uint64_t i = 1; i <= 80; ++i) {
        images.SetTime(i);
        Bitmap passing;
        Paint(passing, Red, QuarterOfPage);
        ASSERT_EQ(GetShown(passing), Red);
        if (i > 10) {
            ASSERT_EQ(GetShown(used), Blue);
        }
    }
    Paint(early, Blue);
    EXPECT_EQ(GetShown(early), Blue) << "its page had to go";
}

TEST_F(ImageTexturesTest, KeepsWhatIsDrawnWhenThereIsTooMuch) {
    Bitmap first, second, third;
    Paint(first, Red, LargeSide);
    Paint(second, Blue, LargeSide);
    Paint(third, Red, LargeSide);
    // Room for two images of 600 x 600, or 720,000 pixels. What was drawn at the current time is
    // not dropped, so the third gets nothing at time 1. At time 2 the second is asked for before
    // the third, which leaves only the first to make way.
    textures.room.mostPixels = 2 * first.GetPixelCount();
    images.SetTime(1);
    EXPECT_EQ(GetShown(first), Red);
    EXPECT_EQ(GetShown(second), Blue);
    EXPECT_EQ(GetShown(third), 0u);
    images.SetTime(2);
    EXPECT_EQ(GetShown(second), Blue);
    EXPECT_EQ(GetShown(third), Red) << "the first one is gone";
    EXPECT_EQ(GetShown(first), 0u);
}

TEST_F(ImageTexturesTest, GivesUpTexturesThatAreNotUsed) {
    settings.textureTimeout = 5000;
    Bitmap used, unused;
    Paint(used, Red);
    Paint(unused, Red, LargeSide);
    images.SetTime(1000);
    GetShown(unused);
    images.SetTime(3000);
    GetShown(used);
    Paint(used, Blue);
    Paint(unused, Blue);
    // By now the unused texture has been idle for 5500, beyond the timeout of 5000, and the used
    // one for only 3500.
    images.SetTime(6500);
    images.EvictIdle();
    EXPECT_EQ(GetShown(used), Red);
    EXPECT_EQ(GetShown(unused), Blue) << "made anew";
}

TEST_F(ImageTexturesTest, KeepsEightTintsOfAnImage) {
    Bitmap image;
    Paint(image, Red, LargeSide);  // with a texture for each
    const auto getTinted = [&](int16_t green) { return images.Get(image, {{128, green, 128, 128, 128}}).texture; };
    std::vector<SDL_Texture*> tinted;
    for (int16_t i = 0; i < 8; ++i) {
        images.SetTime(uint64_t(100 + i));
        tinted.push_back(getTinted(int16_t(130 + i)));
    }
    EXPECT_EQ(std::set(tinted.begin(), tinted.end()).size(), 8u);
    // The eight tints were last used at times 100 to 107. Asking for 130 renews it, so 90 takes
    // over the texture of 131, the oldest at 101. When 131 comes back, it takes that of 132 in
    // turn.
    images.SetTime(200);
    EXPECT_EQ(getTinted(130), tinted[0]);
    EXPECT_EQ(getTinted(90), tinted[1]) << "the one that was not used for the longest time";
    EXPECT_EQ(getTinted(131), tinted[2]);
    EXPECT_EQ(GetShown(image), Red) << "the plain texture is another one";
}

TEST_F(ImageTexturesTest, LosesAllWithTheRenderer) {
    Bitmap small, large;
    Paint(small, Red);
    Paint(large, Red, LargeSide);
    GetShown(small);
    GetShown(large);
    textures.DropAll();
    Paint(small, Blue);
    Paint(large, Blue);
    EXPECT_EQ(GetShown(small), Blue) << "made anew";
    EXPECT_EQ(GetShown(large), Blue);

    struct OtherEnginesTexture : BitmapTexture {};
    // A texture object of another type in the same slot must not be taken for one of its own; it
    // is replaced.
    small.engineData.texture = std::make_unique<OtherEnginesTexture>();
    EXPECT_EQ(GetShown(small), Blue);

    textures.SetRenderer(nullptr);
    EXPECT_EQ(GetTexture(small), nullptr);
    EXPECT_EQ(GetTexture(large), nullptr);
}

TEST_F(ImageTexturesTest, HasNoneForImagesWithoutPixels) {
    Bitmap empty, damaged;
    const uint8_t noPng[] = {1, 2, 3};
    damaged.SetEncodedPixels(noPng);
    damaged.SetSize(2, 2);
    EXPECT_EQ(GetTexture(empty), nullptr);
    EXPECT_EQ(GetTexture(damaged), nullptr);
}

}  // namespace
