/*
 * Renders whole frames and compares the window with pictures written as letters. A test describes
 * a world as a TestView, whose callback draws the sprites and whose floating callback draws what
 * lies in front, and hands it to RenderView. Zoom, window size, area and screen effects are set on
 * the engine beforehand, and the window is read back afterwards. Views within views, screenshots,
 * transitions and the loading screen are checked in the same way.
 */
#include <SDL3/SDL.h>

#include <algorithm>
#include <filesystem>
#include <set>

#include "display/engine/DisplayHooks.h"
#include "display/images/PngCodec.h"
#include "tests/display/RendererTest.h"

namespace {

using testing::Contains;
using testing::Each;
using testing::IsEmpty;

// Adds a way to fill the world with one colour, so that black in the window means that nothing was
// drawn there.
class RendererFrame : public RendererTest {
  protected:
    // Fills the surface.
    void Flood(char colour) {
        // One pixel stretched to 1000 by 1000, enough for the largest window used here, 1000 by
        // 600.
        const auto image = MakeImage({std::string(1, colour)});
        engine->DrawSpriteWithOptions({0, 0}, *image, {.sized = true, .targetWidth = 1000, .targetHeight = 1000});
    }
};

TEST_F(RendererFrame, ShowsTheWorldAtEveryZoom) {
    const auto image = MakeImage({"rg", "by"});
    TestView view([&] {
        Flood('w');
        engine->DrawSpriteWithOptions({1, 1}, *image, {});
    });
    // The area is in units of the world: at zoom 2, an area of 3 by 2 covers 6 by 4 pixels of the
    // window, and the rest is black. A world that wraps is cut off at its bottom but not at its
    // right side.
    const struct {
        float zoom;
        Size area;
        bool wraps;
        Rows picture;
    } cases[] = {
        {1, {10, 10}, false, {"wwwwwwww", "wrgwwwww", "wbywwwww", "wwwwwwww", "wwwwwwww", "wwwwwwww"}},
        {1, {4, 3}, false, {"wwwwkkkk", "wrgwkkkk", "wbywkkkk", "kkkkkkkk", "kkkkkkkk", "kkkkkkkk"}},
        {1, {4, 3}, true, {"wwwwwwww", "wrgwwwww", "wbywwwww", "kkkkkkkk", "kkkkkkkk", "kkkkkkkk"}},
        {2, {10, 10}, false, {"wwwwwwww", "wwwwwwww", "wwrrggww", "wwrrggww", "wwbbyyww", "wwbbyyww"}},
        {2, {3, 2}, false, {"wwwwwwkk", "wwwwwwkk", "wwrrggkk", "wwrrggkk", "kkkkkkkk", "kkkkkkkk"}},
    };
    ResizeWindow({8, 6});
    for (const auto& [zoom, area, wraps, picture] : cases) {
        engine->SetZoom(zoom);
        view.area = area;
        view.wraps = wraps;
        engine->RenderView(view, false, nullptr);
        EXPECT_EQ(ReadWindowLetters(), picture) << zoom;
    }
}

// Four pixels become one, and none of them is left out.
TEST_F(RendererFrame, ShrinksTheWorld) {
    // At half zoom each pixel of the window covers two white and two black ones, whose mean is
    // 127.5. Picking single pixels instead would give 0 or 255.
    const auto chequers = MakeImage({"wkwkwkwk", "kwkwkwkw", "wkwkwkwk", "kwkwkwkw"});
    TestView view([&] { engine->DrawSpriteWithOptions({0, 0}, *chequers, {}); });
    ResizeWindow({4, 2});
    engine->SetZoom(0.5f);
    engine->RenderView(view, false, nullptr);
    Size size;
    for (const uint32_t pixel : ReadWindow(size)) EXPECT_NEAR(int32_t(pixel & 255), 127, 2);
}

// Though there is less than a row of the window for each of the world's.
TEST_F(RendererFrame, ShowsEachLineOfASmallWorld) {
    ResizeWindow({8, 8});
    for (const float zoom : {0.25f, 0.3f, 0.45f, 0.5f, 0.8f}) {
        engine->SetZoom(zoom);
        for (int32_t place = 2; place < 8; ++place) {
            // The end point selects the kind of line: x of 0 means a horizontal one, y of 0 a
            // vertical one, and otherwise it is a diagonal from the corner. This works because
            // place is never 0.
            for (const Point end : {Point{0, place}, Point{place, 0}, Point{place, place + 1}}) {
                const Point start = end.x == 0 ? Point{9, place} : end.y == 0 ? Point{place, 9} : Point{0, 0};
                TestView view([&] { engine->DrawLine(start, end, {.red = 255}); });
                engine->RenderView(view, false, nullptr);
                Size size;
                const std::vector<uint32_t> pixels = ReadWindow(size);
                // A line grows fainter as it shrinks. By a plain average, a line one pixel wide
                // keeps 255 / 4, about 64, at a zoom of 0.25, which is still above this limit.
                const auto isSeen = [](uint32_t pixel) { return (pixel & 255) > 50; };
                // At least as many pixels as the shrunken length: for place 7 at zoom 0.5 that is
                // 3, while place 2 at 0.25 gives 0 and is raised to 1.
                EXPECT_GE(std::ranges::count_if(pixels, isSeen), std::max(int32_t(float(place) * zoom), 1))
                    << zoom << " " << place;
            }
        }
    }
}

TEST_F(RendererFrame, LetterboxesALockedResolution) {
    // Must come before Restart, so that the new engine starts with the setting.
    const UserSetting locked("LockResolution", "1");
    Restart();
    TestView view([&] { Flood('g'); });
    ResizeWindow({1000, 600});
    engine->RenderView(view, false, nullptr);
    // Of the 800 x 600 pixels alone.
    EXPECT_THAT(ReadWindowLetters(), Each(std::string(800, 'g')));
}

TEST_F(RendererFrame, PutsFloatingThingsInFront) {
    const auto image = MakeImage({"rg"});
    TestView view([&] { Flood('w'); });
    view.floating = [&] {
        // A scale of 2 and a size of 3 by 2 units. The image at {2, 1} lands on {4, 2} in the
        // window, and its green half would begin at 6, where the view ends, so only red is seen.
        engine->SetInterfaceView(2, 3, 2);
        engine->DrawSpriteWithOptions({2, 1}, *image, {});
        engine->SetInterfaceView(1, 100, 100);
        engine->DrawSpriteWithOptions({0, 0}, *image, {});
    };
    ResizeWindow({8, 5});
    const Rows picture = {"rgwwwwww", "wwwwwwww", "wwwwrrww", "wwwwrrww", "wwwwwwww"};
    // The same picture at both zooms, as the zoom of the world does not touch what floats.
    for (const float zoom : {1.0f, 2.0f}) {
        engine->SetZoom(zoom);
        engine->RenderView(view, false, nullptr);
        EXPECT_EQ(ReadWindowLetters(), picture);
    }
}

// A remote camera draws its view in the middle of the main view.
TEST_F(RendererFrame, DrawsViewsWithinViews) {
    const std::unique_ptr<RenderTarget> target = engine->CreateRenderTarget(4, 2);
    const auto image = MakeImage({"rg"});
    TestView remote([&] {
        // The surface is the target, not the window, while the inner view is drawn.
        EXPECT_EQ(engine->GetSurfaceWidth(), 4);
        engine->DrawSpriteWithOptions({1, 0}, *image, {});
    });
    TestView main([&] {
        Flood('w');
        // Rendered in the middle of the outer view. The image drawn last, in the bottom row, shows
        // that the outer view goes on where it was.
        engine->RenderView(remote, true, target.get());
        EXPECT_TRUE(engine->DrawRenderTarget({2, 1, 6, 3}, *target, {0, 0, 4, 2}, false));
        // Takes two pixels, red and green, from column 1 of the target and shows them in two world
        // pixels mirrored or not as the last argument tells.
        EXPECT_TRUE(engine->DrawRenderTarget({0, 0, 2, 1}, *target, {1, 0, 2, 1}, true));
        // A place without width draws nothing and is reported as false.
        EXPECT_FALSE(engine->DrawRenderTarget({2, 1, 2, 3}, *target, {0, 0, 4, 2}, false));
        engine->DrawSpriteWithOptions({0, 3}, *image, {});
    });
    ResizeWindow({8, 4});
    engine->RenderView(main, false, nullptr);
    EXPECT_EQ(ReadWindowLetters(), (Rows{"rrwwwwww", "wwkrgkww", "wwkkkkww", "rgwwwwww"}));
    engine->SetZoom(2);
    engine->RenderView(main, false, nullptr);
    // The window now holds 4 by 2 units of the world, and the target is enlarged with it: its
    // black and red columns are two pixels wide each.
    EXPECT_EQ(ReadWindowLetters(), (Rows{"rrrrwwww", "rrrrwwww", "wwwwkkrr", "wwwwkkrr"}));
    std::vector<uint16_t> pixels;
    Size size;
    EXPECT_TRUE(engine->ReadRenderTarget16(*target, pixels, size));
    EXPECT_EQ(size, (Size{4, 2}));
    // The black beside the red pixel comes back as darkestGrey565.
    EXPECT_EQ(pixels[0], darkestGrey565);
    EXPECT_EQ(pixels[1], 0xF800);
}

TEST_F(RendererFrame, SqueezesTheWorldIntoADisc) {
    ResizeWindow({40, 20});
    TestView view([&] { Flood('w'); });
    engine->SetScreenEffect(true);
    const auto countBlack = [&] {
        engine->RenderView(view, false, nullptr);
        int32_t black = 0;
        for (const std::string& row : ReadWindowLetters()) black += int32_t(std::count(row.begin(), row.end(), 'k'));
        return black;
    };
    // The effect starts from the whole picture, so the first frame has no black in it.
    EXPECT_EQ(countBlack(), 0);
    SDL_Delay(250);
    // This count is thrown away. The frame after the pause only moves the effect on, and the next
    // one is measured.
    countBlack();
    const int32_t quarter = countBlack();
    // Out of 800 pixels. The bounds are wide because the pause may last longer than asked for.
    EXPECT_GT(quarter, 80);
    EXPECT_LT(quarter, 250);
    engine->SetScreenEffect(false);
    // Switching the effect off shows the whole world at once, in the very next frame.
    EXPECT_EQ(countBlack(), 0) << "it was not complete";
}

TEST_F(RendererFrame, SavesOneScreenshot) {
    const TestFolder folder;
    TestView view([&] { Flood('g'); });
    view.floating = [&] { engine->DrawSpriteWithOptions({1, 0}, *MakeImage({"r"}), {}); };
    ResizeWindow({3, 2});
    engine->RequestScreenshot(folder / "shot.png");
    engine->RenderView(view, false, nullptr);
    const std::string png = folder.Read("shot.png");
    uint32_t width, height;
    const auto pixels = DecodePngFromMemory({reinterpret_cast<const uint8_t*>(png.data()), png.size()}, width, height);
    ASSERT_TRUE(pixels);
    // The red pixel is there, so a screenshot includes what floats in front.
    EXPECT_EQ(ToLetters({pixels.get(), pixels.get() + 6}, {3, 2}), (Rows{"grg", "ggg"}));
    // Without removing the first file, a second screenshot could not be noticed.
    std::filesystem::remove(folder / "shot.png");
    engine->RenderView(view, false, nullptr);
    EXPECT_FALSE(std::filesystem::exists(folder / "shot.png"));
}

// From a red world to a green one, with something in front of both.
TEST_F(RendererFrame, PlaysTransitions) {
    const UserSetting time("ScreenTransitionTime", "60");
    // The hook must be in place before Restart, which starts the engine with the name of a
    // gallery.
    GetDisplayHooks().loadImages = [](const std::string&) {
        std::vector<std::shared_ptr<Bitmap>> images;
        for (const char* const colour : {"r", "b"}) images.push_back(MakeImage({colour}));
        return images;
    };
    Restart("gallery");
    ResizeWindow({16, 8});

    const struct {
        const char* name;
        std::function<bool()> play;
        char last;
    } cases[] = {
        {"curtains from the sides", [this] { return engine->PlayHorizontalCurtainTransition(); }, 'g'},
        {"curtains from above and below", [this] { return engine->PlayVerticalCurtainTransition(); }, 'g'},
        {"wipe", [this] { return engine->PlayWipeTransition(); }, 'g'},
        {"shrink", [this] { return engine->PlayShrinkTransition(8, 4); }, 'g'},
        {"stripes", [this] { return engine->PlayStripeTransition(); }, 'g'},
        {"an image", [this] { return !engine->PlayGalleryZoomTransition(); }, 'b'},
    };
    char colour = 'r';
    std::vector<Rows> frames;
    TestView view([&] { Flood(colour); });
    view.floating = [&] { engine->DrawSpriteWithOptions({0, 0}, *MakeImage({"w"}), {}); };
    for (const float zoom : {1.0f, 2.0f}) {
        engine->SetZoom(zoom);
        for (const auto& [name, play, last] : cases) {
            // The order matters: the red frame is on the screen when the transition begins, and
            // the green one is then rendered as the picture to change to.
            colour = 'r';
            engine->RenderView(view, false, nullptr);
            engine->BeginTransition();
            colour = 'g';
            engine->RenderView(view, true, nullptr);
            // Counted after the green frame, so that only frames presented by the transition
            // itself make the number grow.
            const uint64_t before = engine->GetPresentedFrameCount();
            EXPECT_TRUE(play()) << name;
            EXPECT_GT(engine->GetPresentedFrameCount(), before) << name;
            const Rows rows = ReadWindowLetters();
            // The single white pixel stays in front and keeps its size at zoom 2 as well.
            EXPECT_EQ(rows[0], "w" + std::string(15, last)) << name;
            EXPECT_EQ(rows[7], std::string(16, last)) << name;
            EXPECT_FALSE(engine->PlayWipeTransition()) << "a picture serves one transition";
            engine->EndTransition();
        }
    }
    // The hooks are shared by the whole program and would otherwise reach later tests.
    GetDisplayHooks() = {};
}

TEST_F(RendererFrame, ShowsTheLoadingScreen) {
    ResizeWindow({10, 4});
    const auto image = MakeImage({"rg"});
    image->position = {1, 1};
    const auto bar = MakeImage({"bbbbbbbb"});
    bar->position = {1, 3};
    EXPECT_TRUE(engine->ShowLoadingImage(image.get()));
    EXPECT_EQ(ReadWindowLetters(), (Rows{"kkkkkkkkkk", "krgkkkkkkk", "kkkkkkkkkk", "kkkkkkkkkk"}));
    engine->SetProgressBar(bar.get());
    engine->StartProgress(4);
    engine->AdvanceProgress(1);
    // One step of four fills a quarter of the bar, 2 of its 8 pixels. Steps add up, so three more
    // complete it.
    EXPECT_EQ(ReadWindowLetters(), (Rows{"kkkkkkkkkk", "krgkkkkkkk", "kkkkkkkkkk", "kbbkkkkkkk"}));
    engine->AdvanceProgress(3);
    EXPECT_EQ(ReadWindowLetters()[3], "kbbbbbbbbk");
    engine->EndProgress();
}

}  // namespace
