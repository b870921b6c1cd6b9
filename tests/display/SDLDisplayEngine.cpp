/*
 * Runs the SDL engine through its life: being chosen by a setting, losing its renderer, being
 * replaced while its images live on, and loading with a progress bar. Results are read back as
 * letters from the window or a render target, and messages are captured and compared. The engine
 * under test is the global one, so replacing it leaves the fixture's pointer without an object.
 */
#include "display/renderer/SDLDisplayEngine.h"

#include <SDL3/SDL.h>

#include "display/engine/DrawOptions.h"
#include "display/engine/EngineSelection.h"
#include "tests/display/RendererTest.h"

namespace {

using testing::HasSubstr;

class SDLDisplayEngineTest : public RendererTest {};

TEST_F(SDLDisplayEngineTest, CanBeChosen) {
    const UserSetting choice("Renderer", "sdl");
    testing::internal::CaptureStdout();
    EXPECT_TRUE(StartDisplayEngine("", false));
    EXPECT_THAT(testing::internal::GetCapturedStdout(),
                HasSubstr("Renderer backend: SDL_Render [software [SOFTWARE]], VRAM unknown"));
    EXPECT_TRUE(GetDisplayEngine().IsSoftwareDevice());
}

// Whether the renderer itself is new or has only lost its textures.
TEST_F(SDLDisplayEngineTest, ComesBackAfterALoss) {
    const auto image = MakeImage({"rg"});
    const std::unique_ptr<RenderTarget> target = engine->CreateRenderTarget(2, 1);
    TestView view([&] { engine->DrawSpriteWithOptions({0, 0}, *image, {}); });
    engine->RenderView(view, true, target.get());
    // One pixel wider than the image, so the third letter shows the black behind it.
    ResizeWindow({3, 1});
    const auto readTarget = [&] {
        std::vector<uint32_t> pixels;
        Size size;
        EXPECT_TRUE(engine->ReadRenderTarget32(*target, pixels, size));
        return ToLetters(pixels, size)[0];
    };
    EXPECT_EQ(readTarget(), "rg");

    const auto lose = [&](int32_t way) {
        // Way 0 is a reset that keeps the target's contents, way 1 one that loses them, and way 2
        // marks the device as lost and lets polling create a new renderer.
        if (way < 2) return engine->HandleRenderReset(way == 1);
        engine->MarkDeviceLost();
        EXPECT_FALSE(engine->IsReadyToDraw());
        testing::internal::CaptureStdout();
        engine->PollDeviceRecovery();
        EXPECT_EQ(testing::internal::GetCapturedStdout(), "SDL3 renderer recreated after device loss: software\n");
    };
    for (int32_t way = 0; way < 3; ++way) {
        const int32_t generation = engine->GetDeviceGeneration();
        lose(way);
        // Each way raises the generation by exactly one, even the mild one.
        EXPECT_EQ(engine->GetDeviceGeneration(), generation + 1);
        EXPECT_EQ(readTarget(), way == 0 ? "rg" : "..") << "a new target is empty";
        for (const float zoom : {1.0f, 3.0f}) {
            engine->SetZoom(zoom);
            engine->RenderView(view, false, nullptr);
            // At zoom 3 the three window pixels cover a single pixel of the image, the red one.
            EXPECT_EQ(ReadWindowLetters(), Rows{zoom == 1 ? "rgk" : "rrr"});
        }
        // The zoom is still 3 here, yet the target shows both pixels: the window's zoom does not
        // reach it.
        engine->RenderView(view, true, target.get());
        EXPECT_EQ(readTarget(), "rg");
    }
}

TEST_F(SDLDisplayEngineTest, OutlivedByWhatItMade) {
    const auto image = MakeImage({"rg"});
    const std::unique_ptr<RenderTarget> target = engine->CreateRenderTarget(2, 1);
    EXPECT_EQ(DrawLetters({2, 1}, [&] { engine->DrawSpriteWithOptions({0, 0}, *image, {}); }), Rows{"rg"});
    // The image and the target now outlive their engine. Drawing the image again must not use its
    // old texture, and both are destroyed while the second engine is in place.
    SetDisplayEngine(nullptr);
    SetDisplayEngine(std::make_unique<SDLDisplayEngine>());
    GetDisplayEngine().DrawSpriteWithOptions({0, 0}, *image, {});
}

TEST_F(SDLDisplayEngineTest, WarnsOnceThatItHasNoShaders) {
    testing::internal::CaptureStderr();
    engine->SetViewShader("", nullptr);
    engine->SetFullscreenShaders({});
    engine->SetShader("glow", nullptr, {});
    engine->SetFullscreenShaders({{"mist", {}}});
    // Empty names and lists give no warning. The first real name does, and 'mist' after it stays
    // silent.
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "User shaders are not supported by the SDL_Render fallback renderer; 'glow' and any others will draw "
              "unshaded\n");
    EXPECT_FALSE(engine->BeginShadedGroup({}, {8, 8}, "glow", nullptr, {}, {}));
}

TEST_F(SDLDisplayEngineTest, DoesNotWaitForTheDisplayWhileLoading) {
    const UserSetting paced("VSync", "1");
    // The fixture turned VSync off, and the changed setting needs a new engine to take effect.
    Restart();
    EXPECT_TRUE(engine->IsVSyncActive());
    const auto bar = MakeImage({"bbbb"});
    engine->SetProgressBar(bar.get());
    engine->StartProgress(4);
    EXPECT_FALSE(engine->IsVSyncActive());
    engine->EndProgress();
    EXPECT_TRUE(engine->IsVSyncActive());
}

}  // namespace
