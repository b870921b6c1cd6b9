/*
 * Draws small pictures with the GPU engine and compares them, letter for letter, with what arrives
 * in the window or in a render target. A test describes a view as a function; RenderView calls it,
 * and the draw calls inside make up the picture. Besides plain drawing the tests cover nested and
 * floating views, a lost device, screenshots, transitions and batching. What an engine takes in at
 * its start, such as the gallery's images, has to be prepared before Restart.
 */
#include "display/gpu/GPUDisplayEngine.h"

#include <cstdlib>

#include "display/engine/DisplayHooks.h"
#include "display/engine/EngineSelection.h"
#include "display/images/PngCodec.h"
#include "display/images/TintManager.h"
#include "tests/display/GPUTest.h"

namespace {

using testing::HasSubstr;

// SetDisplayEngine owns the engine and `engine` merely points at it, so the pointer is stale once
// a test starts another engine without Restart. The window is 8 by 4 pixels, small enough to write
// whole pictures as rows of letters.
class GPUDisplayEngineTest : public GPUTest {
  protected:
    void SetUp() override {
        GPUTest::SetUp();
        // A skip in the base class leaves only its own SetUp, and without a device there is no
        // engine to start.
        if (!IsSkipped()) Restart();
    }
    void Restart(const std::string& transitionGallery = "") {
        engine = &Start<GPUDisplayEngine>(transitionGallery);
        ResizeWindow({8, 4});
    }
    // Stretches a single pixel to 100 by 100, which covers the whole window at the zooms used
    // here.
    void Flood(char colour) {
        engine->DrawSpriteWithOptions({0, 0}, *MakeImage({std::string(1, colour)}),
                                      {.sized = true, .targetWidth = 100, .targetHeight = 100});
    }

    const std::unique_ptr<Bitmap> image = MakeImage({"rg"});
    GPUDisplayEngine* engine = nullptr;
};

TEST_F(GPUDisplayEngineTest, CanBeChosen) {
    EXPECT_THAT(startLines, HasSubstr("SDL3 GPU device: driver='vulkan', device='"));
    const UserSetting choice("Renderer", "gpu");
    const UserSetting silent("WarnSoftwareRendering", "0");
    testing::internal::CaptureStdout();
    EXPECT_TRUE(StartDisplayEngine("", false));
    EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("Renderer backend: GPU ["));

    EXPECT_TRUE(GPUDevice::IsSoftwareName("Microsoft Basic Render Driver"));
    EXPECT_TRUE(GPUDevice::IsSoftwareName("llvmpipe (LLVM 15.0.6, 256 bits)"));
    EXPECT_FALSE(GPUDevice::IsSoftwareName("Radeon RX 6800"));
    EXPECT_FALSE(GPUDevice::IsSoftwareName(""));
}

// A remote camera draws its view in the middle of the main view.
TEST_F(GPUDisplayEngineTest, DrawsViewsWithinViews) {
    const std::unique_ptr<RenderTarget> target = engine->CreateRenderTarget(4, 2);
    TestView remote([&] {
        EXPECT_EQ(engine->GetSurfaceWidth(), 4);
        engine->DrawSpriteWithOptions({1, 0}, *image, {});
    });
    TestView main([&] {
        Flood('w');
        engine->RenderView(remote, true, target.get());
        EXPECT_TRUE(engine->DrawRenderTarget({2, 1, 6, 3}, *target, {0, 0, 4, 2}, false));
        // The rectangles give left, top, right and bottom: one red source column, from 1 to 2, is
        // stretched over two pixels and gives the "rr" in the corner.
        EXPECT_TRUE(engine->DrawRenderTarget({0, 0, 2, 1}, *target, {1, 0, 2, 1}, true));
        // Left and right are both 2, so there is nothing to draw on, and the call says so.
        EXPECT_FALSE(engine->DrawRenderTarget({2, 1, 2, 3}, *target, {0, 0, 4, 2}, false));
        engine->DrawSpriteWithOptions({0, 3}, *image, {});
    });
    engine->RenderView(main, false, nullptr);
    ExpectWindow({"rrwwwwww", "wwkrgkww", "wwkkkkww", "rgwwwwww"});
    engine->SetZoom(2);
    engine->RenderView(main, false, nullptr);
    // At zoom 2 the window shows the upper left 4 by 2 pixels of the world, "rrww" and "wwkr",
    // each as a block of 2 by 2.
    ExpectWindow({"rrrrwwww", "rrrrwwww", "wwwwkkrr", "wwwwkkrr"});
    std::vector<uint16_t> pixels;
    Size size;
    EXPECT_TRUE(engine->ReadRenderTarget16(*target, pixels, size));
    EXPECT_EQ(size, (Size{4, 2}));
    EXPECT_EQ(pixels[0], darkestGrey565);
    // The sprite's red at x = 1 has the five upper bits set and no others, which is full red in
    // 565.
    EXPECT_EQ(pixels[1], 0xF800);
    EXPECT_EQ(engine->CreateRenderTarget(0, 10), nullptr);
}

// Every second row and column of the world falls between the window's pixels.
TEST_F(GPUDisplayEngineTest, DrawsWholeLinesWhenTheWorldIsSmall) {
    engine->SetZoom(0.5f);
    TestView view([&] {
        engine->DrawLine({3, 7}, {3, 0}, {.blue = 255});
        engine->DrawLine({12, 0}, {12, 7}, {.red = 255, .green = 255});
        engine->DrawLine({0, 1}, {15, 1}, {.red = 255});
        engine->DrawLine({15, 6}, {0, 6}, {.green = 255});
        engine->DrawLine({6, 2}, {9, 5}, {.red = 255, .dashLength = 1});
    });
    engine->RenderView(view, false, nullptr);
    // World positions are halved: column 3 lands in column 1, column 12 in 6, row 1 in 0 and row 6
    // in 3. The rows were drawn after the columns and cover them. The slanted line keeps the
    // pixels (3, 1) and (4, 2).
    ExpectWindow({"rrrrrrrr", "kbkrkkyk", "kbkkrkyk", "gggggggg"});
}

// The frame that is under way must not suffer.
TEST_F(GPUDisplayEngineTest, DrawsViewsThatFloatInFrontOfTheWorld) {
    const std::unique_ptr<RenderTarget> target = engine->CreateRenderTarget(4, 2);
    TestView remote([&] { engine->DrawSpriteWithOptions({1, 0}, *image, {}); });
    TestView main([&] { Flood('w'); });
    main.floating = [&] {
        // This changes the render target in the middle of the frame; the white that was drawn
        // before must still be there afterwards.
        engine->RenderView(remote, true, target.get());
        engine->DrawRenderTarget({0, 0, 4, 2}, *target, {0, 0, 4, 2}, false);
    };
    engine->RenderView(main, false, nullptr);
    ExpectWindow({"krgkwwww", "kkkkwwww", "wwwwwwww", "wwwwwwww"});
}

TEST_F(GPUDisplayEngineTest, LeavesOutlinesUntinted) {
    const auto draw = [&] {
        engine->SetColourEffects({{0, 128, 128, 128, 128}});
        // A radius of 2 around (2, 2) reaches from 0 to 4 both ways and so fills the 5 by 5
        // picture. Under the colour effect the outline would not stay pure red.
        engine->DrawSpriteWithOptions({2, 2}, *MakeImage({"k"}),
                                      {.outlined = true, .outlineRadius = 2, .outlineRed = 255});
        engine->SetColourEffects({});
    };
    EXPECT_EQ(DrawLetters({5, 5}, draw), (Rows{"rrrrr", "rrrrr", "rrkrr", "rrrrr", "rrrrr"}));
}

TEST_F(GPUDisplayEngineTest, ShowsChangesOfAnImage) {
    const auto drawImage = [&] {
        return DrawLetters({2, 1}, [&] { engine->DrawSpriteWithOptions({0, 0}, *image, {}); })[0];
    };
    EXPECT_EQ(drawImage(), "rg");
    image->GetPixels32()[0] = MakePixel(0, 0, 255);
    // Writing through the pointer goes unnoticed by the engine, which may hold a copy of the
    // pixels; this call announces the change.
    image->MarkChanged();
    EXPECT_EQ(drawImage(), "bg");
    // The new array holds one zero, which draws nothing, and the former second pixel must be gone
    // with the old size.
    image->SetPixels32(std::make_unique<uint32_t[]>(1), 1, 1);
    EXPECT_EQ(drawImage(), "kk") << "another size";
    // What is drawn first and then gone is still on the picture.
    EXPECT_EQ(DrawLetters({2, 1},
                          [&] {
                              // Each image dies at the end of its statement, before the view is
                              // finished. The second may even get the address of the first, so a
                              // texture found by address alone could give "bb".
                              engine->DrawSpriteWithOptions({0, 0}, *MakeImage({"b"}), {});
                              engine->DrawSpriteWithOptions({1, 0}, *MakeImage({"y"}), {});
                          }),
              Rows{"by"});
}

TEST_F(GPUDisplayEngineTest, ComesBackAfterALoss) {
    const std::unique_ptr<RenderTarget> target = engine->CreateRenderTarget(2, 1);
    TestView view([&] { engine->DrawSpriteWithOptions({0, 0}, *image, {}); });
    engine->RenderView(view, true, target.get());
    const int32_t generation = engine->GetDeviceGeneration();
    // From here until PollDeviceRecovery has made a new device, reading fails instead of giving
    // old pixels.
    engine->MarkDeviceLost();
    EXPECT_FALSE(engine->IsReadyToDraw());
    std::vector<uint32_t> pixels;
    Size size;
    EXPECT_FALSE(engine->ReadRenderTarget32(*target, pixels, size));
    testing::internal::CaptureStdout();
    engine->PollDeviceRecovery();
    EXPECT_THAT(testing::internal::GetCapturedStdout(),
                HasSubstr("SDL3 GPU device recreated after device loss: vulkan\n"));
    EXPECT_EQ(engine->GetDeviceGeneration(), generation + 1);
    EXPECT_TRUE(engine->ReadRenderTarget32(*target, pixels, size));
    EXPECT_EQ(ToLetters(pixels, size), Rows{".."}) << "a new target is empty";
    // The image was uploaded to the lost device and has to reach the new one by itself. At zoom 4
    // its two pixels fill the window, four columns each.
    for (const float zoom : {1.0f, 4.0f}) {
        engine->SetZoom(zoom);
        engine->RenderView(view, false, nullptr);
        ExpectWindow(zoom == 1 ? Rows{"rgkkkkkk", "kkkkkkkk", "kkkkkkkk", "kkkkkkkk"} : Rows(4, "rrrrgggg"));
    }
    // What was made outlives the engine.
    SetDisplayEngine(std::make_unique<GPUDisplayEngine>());
    // This engine was never started, and the image has been drawn by the one before. The call has
    // to return without touching that device; the target, too, is freed only after its engine.
    GetDisplayEngine().DrawSpriteWithOptions({0, 0}, *image, {});
}

// A world that is loaded meanwhile has cameras, too.
TEST_F(GPUDisplayEngineTest, MakesTargetsWhileItsDeviceIsAway) {
    // Takes the device away for real, so that the target below is made while there is none. It
    // gets its texture later, once the device is back.
    struct Unplugged : GPUDisplayEngine {
        void Unplug() {
            DestroyDevice();
            MarkDeviceLost();
        }
    };
    // Start replaces the engine made in SetUp, so `engine` must not be used from here on.
    Unplugged& unplugged = Start<Unplugged>();
    unplugged.Unplug();
    const std::unique_ptr<RenderTarget> target = unplugged.CreateRenderTarget(2, 1);
    ASSERT_TRUE(target);
    unplugged.PollDeviceRecovery();
    TestView view([&] { unplugged.DrawSpriteWithOptions({0, 0}, *image, {}); });
    unplugged.RenderView(view, true, target.get());
    std::vector<uint32_t> pixels;
    Size size;
    EXPECT_TRUE(unplugged.ReadRenderTarget32(*target, pixels, size));
    EXPECT_EQ(ToLetters(pixels, size), Rows{"rg"});
}

// The device itself would take them, and come to grief.
TEST_F(GPUDisplayEngineTest, RefusesPicturesThatAreTooLarge) {
    const std::unique_ptr<RenderTarget> target = engine->CreateRenderTarget(20000, 2);
    TestView view([&] { engine->DrawSpriteWithOptions({0, 0}, *image, {}); });
    // Creating the target and rendering into it must both be survived; the failure shows when the
    // pixels are read.
    engine->RenderView(view, true, target.get());
    std::vector<uint32_t> pixels;
    Size size;
    EXPECT_FALSE(engine->ReadRenderTarget32(*target, pixels, size));
}

TEST_F(GPUDisplayEngineTest, SavesOneScreenshot) {
    const TestFolder folder;
    TestView view([&] { Flood('g'); });
    view.floating = [&] { engine->DrawSpriteWithOptions({1, 0}, *image, {}); };
    // The request waits for the next RenderView, which writes the file; the floating sprite has to
    // be in it as well.
    engine->RequestScreenshot(folder / "shot.png");
    engine->RenderView(view, false, nullptr);
    const std::string png = folder.Read("shot.png");
    uint32_t width, height;
    const auto pixels = DecodePngFromMemory({reinterpret_cast<const uint8_t*>(png.data()), png.size()}, width, height);
    ASSERT_TRUE(pixels);
    const Rows picture = {"grgggggg", "gggggggg", "gggggggg", "gggggggg"};
    EXPECT_EQ(ToLetters({pixels.get(), pixels.get() + width * height}, {int32_t(width), int32_t(height)}), picture);
    ExpectWindow(picture);
}

TEST_F(GPUDisplayEngineTest, PlaysTransitionsAndShowsTheLoadingScreen) {
    const UserSetting time("ScreenTransitionTime", "60");
    // Restart hands the gallery's name to the engine, so the hook that supplies its images must be
    // in place by then.
    GetDisplayHooks().loadImages = [](const std::string&) {
        return std::vector<std::shared_ptr<Bitmap>>{MakeImage({"r"}), MakeImage({"b"})};
    };
    Restart("gallery");
    char colour = 'r';
    TestView view([&] { Flood(colour); });
    view.floating = [&] { engine->DrawSpriteWithOptions({0, 0}, *MakeImage({"w"}), {}); };
    for (const char last : {'g', 'b'}) {
        colour = 'r';
        engine->RenderView(view, false, nullptr);
        engine->BeginTransition();
        colour = 'g';
        engine->RenderView(view, true, nullptr);
        const uint64_t before = engine->GetPresentedFrameCount();
        // The shrink transition returns true and ends on the new green picture. The gallery zoom
        // returns false and ends on blue, the last image of the gallery. The floating white pixel
        // stays on top in both.
        EXPECT_EQ(last == 'g' ? engine->PlayShrinkTransition(4, 2) : engine->PlayGalleryZoomTransition(), last == 'g');
        EXPECT_GT(engine->GetPresentedFrameCount(), before);
        const std::string row(8, last);
        ExpectWindow({"w" + row.substr(1), row, row, row});
        engine->EndTransition();
    }
    // The hooks are global and would otherwise reach into later tests.
    GetDisplayHooks() = {};

    Restart();
    image->position = {1, 1};
    const auto bar = MakeImage({"bbbb"});
    bar->position = {1, 3};
    EXPECT_TRUE(engine->ShowLoadingImage(image.get()));
    engine->SetProgressBar(bar.get());
    engine->StartProgress(4);
    // Two of four steps show half of the bar: two of its four pixels, from x = 1 on.
    engine->AdvanceProgress(2);
    ExpectWindow({"kkkkkkkk", "krgkkkkk", "kkkkkkkk", "kbbkkkkk"});
    engine->EndProgress();
}

TEST_F(GPUDisplayEngineTest, DrawsThousandsOfSpritesAtOnce) {
    setenv("OZM_RENDER_STATS", "1", 1);
    Restart();
    unsetenv("OZM_RENDER_STATS");
    std::vector<std::unique_ptr<Bitmap>> images;
    // The images come in seven heights and four colours, so a single draw call has to serve
    // sprites of different images and sizes.
    for (int32_t i = 0; i < 100; ++i)
        images.push_back(MakeImage(Rows(size_t(i % 7 + 1), std::string(5, "rgby"[i % 4]))));
    TestView view([&] {
        for (int32_t i = 0; i < 5000; ++i)
            engine->DrawSpriteWithOptions({i % 8, i % 4}, *images[size_t(i % 100)],
                                          {.mirror = i % 3 == 0, .faded = i % 5 == 0, .transparency = i % 256});
    });
    testing::internal::CaptureStderr();
    // A report covers 60 frames, so this many are needed before the line is printed at all.
    for (int32_t i = 0; i < 60; ++i) engine->RenderView(view, false, nullptr);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("passes=1.0 batches=1.0 draws=1.0"));
}

}  // namespace
