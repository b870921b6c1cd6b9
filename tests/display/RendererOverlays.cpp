/*
 * Checks what is laid over the finished world: the look of a picture tube, chosen by user
 * settings, and the tint of the camera. Settings are put in place first and followed by Restart,
 * while the tint is set directly on the running engine. A plain world is then rendered, mostly
 * white, so that each change in a pixel comes from the overlay.
 */
#include "display/engine/DrawOptions.h"
#include "tests/display/RendererTest.h"

namespace {

using testing::Each;

constexpr uint32_t White = 0xFFFFFFFF;

class RendererOverlays : public RendererTest {
  protected:
    // The window, with a white world in it.
    std::vector<uint32_t> Show(Size size, Size area = {10000, 10000}) {
        // The default area is larger than any window here, so the white image alone decides what
        // is covered: up to 500 by 500 pixels.
        ResizeWindow(size);
        const auto white = MakeImage({"w"});
        TestView view([&] {
            engine->DrawSpriteWithOptions({0, 0}, *white, {.sized = true, .targetWidth = 500, .targetHeight = 500});
        });
        view.area = area;
        engine->RenderView(view, false, nullptr);
        return ReadWindow(size);
    }
};

TEST_F(RendererOverlays, ShowATubeWithLinesGrilleAndDarkCorners) {
    const UserSetting on("CRT", "1");
    // No gain, so that the patterns are seen without the brightening that would make up for them.
    const UserSetting gain("CRTGain", "0");
    const struct {
        const char* lines;
        const char* mask;
        Rows picture;
    } cases[] = {
        {"0", "0", {"wwwwww", "wwwwww", "wwwwww", "wwwwww"}},
        {"0", "1", {"rgbrgb", "rgbrgb", "rgbrgb", "rgbrgb"}},
        {"1", "0", {"kkkkkk", "wwwwww", "kkkkkk", "wwwwww"}},
    };
    // The settings of a case live until the end of its turn, and each turn needs its own Restart
    // to apply them.
    for (const auto& [lines, mask, picture] : cases) {
        const UserSetting scanlines("CRTScanlines", lines);
        const UserSetting grille("CRTMask", mask);
        const UserSetting vignette("CRTVignette", "0");
        Restart();
        // A full mask leaves one colour to each column, repeating after three. Full scanlines
        // blacken every other row, beginning with the first.
        EXPECT_EQ(ToLetters(Show({6, 4}), {6, 4}), picture);
    }
    const UserSetting scanlines("CRTScanlines", "0");
    const UserSetting grille("CRTMask", "0");
    const UserSetting vignette("CRTVignette", "0.5");
    Restart();
    const std::vector<uint32_t> pixels = Show({40, 40});
    // The corner loses half its light: 255 * 0.5 is 127.5. The middle of the window keeps all of
    // it.
    EXPECT_NEAR(int32_t(pixels[0] & 255), 128, 1);
    EXPECT_EQ(pixels[20 * 40 + 20], White);
}

// Before the tube takes light away.
TEST_F(RendererOverlays, BrightenTheWorldOfATube) {
    const UserSetting on("CRT", "1");
    const UserSetting gain("CRTGain", "0.5");
    const UserSetting scanlines("CRTScanlines", "0");
    const UserSetting grille("CRTMask", "0");
    const UserSetting vignette("CRTVignette", "0");
    Restart();
    ResizeWindow({2, 2});
    const auto grey = MakeImage({"w"});
    // The image is made white and then given a colour for which there is no letter.
    grey->GetPixels32()[0] = MakePixel(100, 40, 0);
    TestView view([&] { engine->DrawSpriteWithOptions({0, 0}, *grey, {}); });
    view.floating = [&] { engine->DrawSpriteWithOptions({0, 1}, *grey, {}); };
    Size size;
    engine->RenderView(view, false, nullptr);
    const std::vector<uint32_t> pixels = ReadWindow(size);
    // 100 * 1.5 = 150.
    EXPECT_NEAR(int32_t(pixels[0] & 255), 150, 1);
    // The first pixel of the second row, drawn by the floating callback, keeps its colour: the
    // gain is for the world alone.
    EXPECT_EQ(pixels[2], MakePixel(100, 40, 0));
}

// They would need more light than there is.
TEST_F(RendererOverlays, BrightenTheWorldBehindStrongPatternsAsFarAsTheyCan) {
    const UserSetting on("CRT", "1");
    const UserSetting scanlines("CRTScanlines", "1");
    const UserSetting grille("CRTMask", "0.1");
    const auto show = [this] {
        Restart();
        ResizeWindow({6, 4});
        const auto grey = MakeImage({"w"});
        grey->GetPixels32()[0] = MakePixel(100, 100, 100);
        TestView view([&] {
            engine->DrawSpriteWithOptions({0, 0}, *grey, {.sized = true, .targetWidth = 10, .targetHeight = 10});
        });
        engine->RenderView(view, false, nullptr);
        Size size;
        return ReadWindow(size);
    };
    // CRTGain is not set by this test yet, so the engine works out its own. It must give the same
    // pixels as a gain of 1 set by hand.
    const std::vector<uint32_t> derived = show();
    const UserSetting greatest("CRTGain", "1");
    EXPECT_EQ(derived, show());
}

TEST_F(RendererOverlays, TintTheScreen) {
    engine->cameraTint = {.enabled = true, .striped = false, .red = 100, .green = 200, .blue = 50};
    // White times the tint gives the tint itself.
    EXPECT_THAT(Show({8, 8}), Each(MakePixel(100, 200, 50)));

    // With stripes that reach in from the edges of the world.
    constexpr int32_t Side = 400;
    // The world covers the left half of the window. What lies beyond it is black and must not be
    // counted.
    constexpr int32_t WorldWidth = 200;
    // A white tint changes nothing on white, so every pixel that differs belongs to a stripe.
    engine->cameraTint = {.enabled = true, .striped = true, .red = 255, .green = 255, .blue = 255};
    const std::vector<uint32_t> pixels = Show({Side, Side}, {WorldWidth, Side});
    int32_t left = 0, middle = 0, right = 0;
    for (int32_t i = 0; i < Side * Side; ++i) {
        const int32_t x = i % Side;
        if (x >= WorldWidth || pixels[size_t(i)] == White) continue;
        // Stripes may reach 36 pixels in from either side: columns 0 to 35 and 164 to 199. Between
        // them the world must stay white.
        ++(x < 36 ? left : x < WorldWidth - 36 ? middle : right);
    }
    EXPECT_GT(left, 100);
    EXPECT_GT(right, 100);
    EXPECT_EQ(middle, 0);
}

}  // namespace
