/*
 * Gives the GPU tests a virtual X11 screen of their own, starts SDL's video on it and reads
 * pictures back. SetUp skips the test where SDL finds no device for SPIR-V shaders. Draw goes
 * through a render target and can be read at once, while ReadWindow asks the screen itself for
 * what the window shows.
 */
#include "tests/display/GPUTest.h"

namespace {

bool hasLoadedDriver = false;

}  // namespace

// The sanitizer asks this before it looks for leaks: drivers of graphics adapters leave memory behind, which is no
// fault of the engine.
extern "C" int __lsan_is_turned_off() {
    return hasLoadedDriver;
}

void GPUTest::SetUp() {
    // SDL reads the environment only once, and this test has another screen than the others.
    SDL_GetEnvironment();
    SDL_SetHintWithPriority(SDL_HINT_VIDEO_DRIVER, "x11", SDL_HINT_OVERRIDE);
    screen = std::make_unique<VirtualScreen>();
    ASSERT_TRUE(SDL_InitSubSystem(SDL_INIT_VIDEO)) << SDL_GetError();
    hasLoadedDriver = true;
    if (!SDL_GPUSupportsShaderFormats(SDL_GPU_SHADERFORMAT_SPIRV, nullptr))
        GTEST_SKIP() << "This machine has no device for SDL's GPU interface (package mesa-vulkan-drivers)";
}

// The reverse order of SetUp: the engine gives up its window while SDL's video still runs, and the
// screen goes last because SDL is connected to it.
void GPUTest::TearDown() {
    SetDisplayEngine(nullptr);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    SDL_ResetHint(SDL_HINT_VIDEO_DRIVER);
    screen.reset();
}

void GPUTest::ResizeWindow(Size size) {
    SDL_Window* const window = GetDisplayEngine().GetWindow();
    SDL_SetWindowSize(window, size.width, size.height);
    // Waits until the window has its new size, before the engine is told of it.
    SDL_SyncWindow(window);
    GetDisplayEngine().ResizeWindow(size.width, size.height);
}

std::vector<uint32_t> GPUTest::Draw(Size size, const std::function<void()>& draw) {
    DisplayEngine& engine = GetDisplayEngine();
    const std::unique_ptr<RenderTarget> target = engine.CreateRenderTarget(size.width, size.height);
    TestView view(draw);
    engine.RenderView(view, true, target.get());
    std::vector<uint32_t> pixels;
    EXPECT_TRUE(engine.ReadRenderTarget32(*target, pixels, size));
    return pixels;
}

std::vector<uint32_t> GPUTest::ReadWindow() {
    SDL_Window* const window = GetDisplayEngine().GetWindow();
    const SDL_PropertiesID properties = SDL_GetWindowProperties(window);
    Size size;
    SDL_GetWindowSizeInPixels(window, &size.width, &size.height);
    const Sint64 number = SDL_GetNumberProperty(properties, SDL_PROP_WINDOW_X11_WINDOW_NUMBER, 0);
    return screen->ReadWindow({"", size, static_cast<unsigned long>(number)});
}

void GPUTest::ExpectWindow(const Rows& picture) {
    const Size size = {int32_t(picture[0].size()), int32_t(picture.size())};
    Rows found;
    // Looks again every 10 ms, for about 5 s at most, and stops as soon as the picture is right;
    // the last one found is what a failure prints.
    for (int32_t tries = 0; tries < 500 && found != picture; ++tries) {
        if (tries > 0) SDL_Delay(10);
        found = ToLetters(ReadWindow(), size);
    }
    EXPECT_EQ(found, picture);
}
