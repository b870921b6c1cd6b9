// The same scenes, drawn by both engines, look the same.

#include <algorithm>
#include <cstdlib>
#include <map>
#include <string>

#include "display/engine/Lines.h"
#include "display/images/TintManager.h"
#include "tests/display/GPUTest.h"

namespace {

// The size of the window for the scenes without a tube, and of the render target.
constexpr Size Screen = {320, 240};

struct Picture {
    std::vector<uint32_t> pixels;
    Size size;
};
using Pictures = std::map<std::string, Picture>;

// A disc with a pattern, over nothing.
std::unique_ptr<Bitmap> MakeDisc(int32_t side) {
    // The array starts as zeros, so the pixels that the loop skips outside the disc stay empty.
    auto pixels = std::make_unique<uint32_t[]>(size_t(side * side));
    for (int32_t y = 0; y < side; ++y) {
        for (int32_t x = 0; x < side; ++x) {
            // Coordinates are doubled to stay with whole numbers: the middle is at side / 2, and
            // the sum is four times the squared distance. With a side of 48, pixel (0, 24) gives
            // 2304, just within 48 * 48, and (0, 0) gives 4608 and is left out.
            const int32_t fromMiddle = (2 * x - side) * (2 * x - side) + (2 * y - side) * (2 * y - side);
            if (fromMiddle > side * side) continue;
            const bool isDark = (x / 8 + y / 8) % 2 == 0;
            // One channel grows to the right and another downwards, so a disc that is mirrored,
            // flipped or turned differently does not look the same.
            pixels[size_t(y * side + x)] =
                MakePixel(uint32_t(x * 255 / side), uint32_t(y * 255 / side), isDark ? 40 : 200);
        }
    }
    auto image = std::make_unique<Bitmap>();
    image->SetPixels32(std::move(pixels), side, side);
    return image;
}

// How many of a thousand pixels differ clearly.
int32_t Compare(const Picture& a, const Picture& b) {
    // Pictures of different sizes count as different in every pixel.
    if (a.size != b.size || a.pixels.size() != b.pixels.size()) return 1000;
    constexpr int32_t Tolerance = 6;
    int64_t different = 0;
    for (size_t i = 0; i < a.pixels.size(); ++i) {
        int32_t distance = 0;
        // Takes the largest difference among the three lower bytes; the top byte is not compared.
        for (int32_t shift = 0; shift < 24; shift += 8)
            distance =
                std::max(distance, std::abs(int32_t(a.pixels[i] >> shift & 255) - int32_t(b.pixels[i] >> shift & 255)));
        different += distance > Tolerance;
    }
    return int32_t(different * 1000 / int64_t(a.pixels.size()));
}

// DrawAll takes the same scenes from one engine and returns them by name. The pictures of the
// first engine become the expected ones, against which Show and the test then measure the second.
class BothEngines : public GPUTest {
  protected:
    const UserSetting software{"GPURendering", "0"};
    const std::unique_ptr<Bitmap> ground = MakeImage({"w"});
    const std::unique_ptr<Bitmap> disc = MakeDisc(48);
    const std::unique_ptr<Bitmap> large = MakeDisc(600);

    // Places count along rows of four, 75 pixels apart: place 5 is at (85, 85). The disc is 48
    // wide, which leaves 27 pixels for outlines and shadows.
    void DrawSprite(int32_t place, const DrawOptions& options) {
        GetDisplayEngine().DrawSpriteWithOptions({10 + place % 4 * 75, 10 + place / 4 * 75}, *disc, options);
    }
    // The single pixel is stretched over more than the largest view, so no scene shows what was
    // there before. MarkChanged has to follow, as the pixel is written directly into the image.
    void FillGround(uint8_t level) {
        std::fill_n(ground->GetPixels32(), 1, MakePixel(level, level, uint8_t(level / 2)));
        ground->MarkChanged();
        GetDisplayEngine().DrawSpriteWithOptions({0, 0}, *ground,
                                                 {.sized = true, .targetWidth = 2000, .targetHeight = 2000});
    }

    void DrawSprites() {
        DisplayEngine& engine = GetDisplayEngine();
        FillGround(90);
        DrawSprite(0, {});
        DrawSprite(1, {.mirror = true, .flip = true, .faded = true, .transparency = 100});
        DrawSprite(2, {.scaled = true, .scale = 1.5f});
        DrawSprite(
            3, {.rotation = 30, .shadowed = true, .shadowTransparency = 128, .shadowOffsetX = -6, .shadowOffsetY = -6});
        DrawSprite(4, {.outlined = true, .outlineRadius = 1, .outlineRed = 255});
        DrawSprite(5, {.outlined = true, .outlineRadius = 9, .outlineGreen = 255});
        engine.SetColourEffects({{150, 100, 128, 90, 200}});
        DrawSprite(6, {});
        // Effects belong to the engine and not to the sprite. Unless they are reset, they would
        // also change what is drawn next.
        engine.SetColourEffects({});
        engine.SetBrightenAmount(0.4f);
        DrawSprite(7, {});
        engine.SetBrightenAmount(0);
        engine.DrawLine({3, 3}, {300, 200}, {.red = 255});
        engine.DrawLine({300, 10}, {20, 220}, {.green = 255, .dashLength = 7, .gapLength = 3});
        // Reaches over the right and bottom edges, also at zoom 0.5, so both engines have to cut
        // it off.
        engine.DrawSpriteWithOptions({250, 170}, *large, {});
    }

    // The window; once it looks as expected, since frames arrive there a little later than they are presented.
    Picture Show(const std::string& name, SceneView& view) {
        for (int32_t i = 0; i < 3; ++i) {
            SDL_PumpEvents();
            GetDisplayEngine().RenderView(view, false, nullptr);
        }
        Picture picture;
        SDL_GetWindowSizeInPixels(GetDisplayEngine().GetWindow(), &picture.size.width, &picture.size.height);
        // Waits up to five seconds. The first engine has nothing to compare with yet and takes the
        // first picture; if the second one never comes close enough, its last picture is returned
        // and the test reports it.
        for (int32_t tries = 0; tries < 100; ++tries) {
            SDL_Delay(50);
            picture.pixels = ReadWindow();
            if (!expected.contains(name) || Compare(picture, expected.at(name)) <= MostDifferent) break;
        }
        return picture;
    }

    template <typename Engine>
    Pictures DrawAll() {
        Pictures pictures;
        TestView view([this] { DrawSprites(); });
        view.area = {280, 10000};
        view.floating = [&] {
            GetDisplayEngine().SetInterfaceView(2, 150, 100);
            GetDisplayEngine().DrawSpriteWithOptions({100, 70}, *disc, {});
        };
        const auto show = [&](const std::string& name) { pictures[name] = Show(name, view); };

        Engine& engine = Start<Engine>();
        ResizeWindow(Screen);
        pictures["a render target"] = {Draw(Screen, [this] { DrawSprites(); }), Screen};
        for (const float zoom : {1.0f, 2.0f, 0.5f}) {
            engine.SetZoom(zoom);
            show("zoom " + std::to_string(zoom));
        }
        // The zoom is still 0.5 from the loop, and the scenes below are meant to be shown without
        // it.
        engine.SetZoom(1);
        engine.cameraTint = {.enabled = true, .striped = true};
        show("a tinted screen");
        engine.cameraTint.enabled = false;
        engine.SetScreenEffect(true);
        // Lets 1.25 seconds go by with the effect on before the picture is taken.
        for (int32_t i = 0; i < 5; ++i) {
            engine.RenderView(view, false, nullptr);
            SDL_Delay(250);
        }
        show("a disc");

        // Both settings are made before the engine is started again. The scenes ask
        // GetDisplayEngine each time they draw, so they can be used with the new one.
        const UserSetting locked("LockResolution", "1");
        const UserSetting tube("CRT", "1");
        Start<Engine>();
        // The border has to be a multiple of three: the tube's grille begins at the window's edge, or at the border's.
        ResizeWindow({502, 300});
        show("a tube with borders");
        return pictures;
    }

    // Where images are scaled or turned, their edges differ.
    static constexpr int32_t MostDifferent = 40;
    // Empty while the first engine draws, which tells Show not to wait for a likeness.
    Pictures expected;
};

TEST_F(BothEngines, DrawTheSame) {
    expected = DrawAll<SDLDisplayEngine>();
    const Pictures found = DrawAll<GPUDisplayEngine>();
    // Has to hold before the loop, which looks up each name in the expected pictures.
    ASSERT_EQ(found.size(), expected.size());
    for (const auto& [name, picture] : found) EXPECT_LE(Compare(picture, expected.at(name)), MostDifferent) << name;
}

}  // namespace
