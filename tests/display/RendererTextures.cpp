/*
 * Checks the cache that gives bitmaps their SDL textures: when it uploads pixels again, which
 * textures it gives up and what happens without a renderer. Paint changes pixels without telling
 * the cache; GetShown then fetches the texture, draws it and reads the result. The colour thus
 * tells a kept texture from a new one. The tests set the clock themselves, so idle times are
 * exact.
 */
#include "display/renderer/RendererTextures.h"

#include <gtest/gtest.h>
#include <SDL3/SDL.h>

#include <algorithm>
#include <set>

#include "display/engine/DisplaySettings.h"
#include "display/engine/FrameStatistics.h"
#include "display/images/Bitmap.h"
#include "display/images/TintManager.h"

namespace {

// ABGR8888 has alpha in the highest byte and red in the lowest, so 0xFF0000FF is opaque red.
constexpr uint32_t Red = 0xFF0000FF;
constexpr uint32_t Blue = 0xFFFF0000;

// Textures of a renderer that draws into a single pixel.
class RendererTexturesTest : public testing::Test {
  protected:
    RendererTexturesTest() { textures.SetRenderer(renderer); }
    ~RendererTexturesTest() override {
        // The textures belong to the renderer, so the cache lets go while it still exists. The
        // surface goes last because the software renderer draws into it.
        textures.SetRenderer(nullptr);
        SDL_DestroyRenderer(renderer);
        SDL_DestroySurface(surface);
    }

    static void Paint(Bitmap& image, uint32_t colour) {
        // Only the first call hands over a buffer. Later ones overwrite four pixels in place, so
        // the image must still be 2 by 2.
        if (!image.GetPixels32()) image.SetPixels32(std::make_unique<uint32_t[]>(4), 2, 2);
        std::fill_n(image.GetPixels32(), 4, colour);
    }
    // What its texture shows; 0 without one.
    uint32_t GetShown(Bitmap& image) {
        SDL_Texture* const texture = textures.GetTexture(image, nullptr);
        if (!texture) return 0;
        SDL_RenderTexture(renderer, texture, nullptr, nullptr);
        // SDL queues draw commands; without the flush the surface could still hold an earlier
        // pixel.
        SDL_FlushRenderer(renderer);
        return *static_cast<uint32_t*>(surface->pixels);
    }

    SDL_Surface* const surface = SDL_CreateSurface(1, 1, SDL_PIXELFORMAT_ABGR8888);
    SDL_Renderer* const renderer = SDL_CreateSoftwareRenderer(surface);
    DisplaySettings settings;
    FrameStatistics statistics;
    RendererTextures textures{settings, statistics};
};

TEST_F(RendererTexturesTest, LooksAtAnImageAgainOnlyAfterAChange) {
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

TEST_F(RendererTexturesTest, GivesUpTexturesThatAreNotUsed) {
    settings.textureTimeout = 5000;
    Bitmap used, unused;
    Paint(used, Red);
    Paint(unused, Red);
    textures.SetTime(1000);
    GetShown(unused);
    textures.SetTime(3000);
    GetShown(used);
    Paint(used, Blue);
    Paint(unused, Blue);
    // One texture has now been idle for 3500 ms, the other for 5500 ms, which alone exceeds the
    // 5000 allowed.
    textures.SetTime(6500);
    textures.EvictIdle();
    EXPECT_EQ(GetShown(used), Red);
    EXPECT_EQ(GetShown(unused), Blue) << "made anew";
}

TEST_F(RendererTexturesTest, KeepsEightTintsOfAnImage) {
    Bitmap image;
    Paint(image, Red);
    const auto getTinted = [&](int16_t green) {
        const TintParameters tint(128, green, 128, 128, 128);
        return textures.GetTexture(image, &tint);
    };
    std::vector<SDL_Texture*> tinted;
    for (int16_t i = 0; i < 8; ++i) {
        textures.SetTime(uint64_t(100 + i));
        tinted.push_back(getTinted(int16_t(130 + i)));
    }
    EXPECT_EQ(std::set(tinted.begin(), tinted.end()).size(), 8u);
    textures.SetTime(200);
    EXPECT_EQ(getTinted(130), tinted[0]);
    // Tint 130 was used again at 200, so 131 from time 101 is the oldest and 90 takes over its
    // texture. Asking for 131 then displaces 132, which had tinted[2].
    EXPECT_EQ(getTinted(90), tinted[1]) << "the one that was not used for the longest time";
    EXPECT_EQ(getTinted(131), tinted[2]);
    EXPECT_EQ(GetShown(image), Red) << "the plain texture is another one";
}

TEST_F(RendererTexturesTest, SurviveTheirRenderer) {
    Bitmap image;
    Paint(image, Red);
    {
        RendererTextures others(settings, statistics);
        others.SetRenderer(renderer);
        EXPECT_TRUE(others.GetTexture(image, nullptr));
        others.DropAll();
        Paint(image, Blue);
        EXPECT_TRUE(others.GetTexture(image, nullptr)) << "made anew";
    }
    EXPECT_EQ(GetShown(image), Blue);

    // A texture of a foreign type has to be replaced, not used as an SDL texture.
    struct OtherEnginesTexture : BitmapTexture {};
    image.engineData.texture = std::make_unique<OtherEnginesTexture>();
    EXPECT_EQ(GetShown(image), Blue);

    textures.SetRenderer(nullptr);
    EXPECT_EQ(textures.GetTexture(image, nullptr), nullptr);
}

TEST_F(RendererTexturesTest, HasNoneForImagesWithoutPixels) {
    Bitmap empty, damaged;
    const uint8_t noPng[] = {1, 2, 3};
    damaged.SetEncodedPixels(noPng);
    damaged.SetSize(2, 2);
    EXPECT_EQ(textures.GetTexture(empty, nullptr), nullptr);
    EXPECT_EQ(textures.GetTexture(damaged, nullptr), nullptr);
}

}  // namespace
