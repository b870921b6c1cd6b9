/*
 * Checks which display engine is started, given the user's wish and the devices that exist.
 * StartDisplayEngine() receives two makers, first for the GPU engine and then for SDL_Render, and
 * here both return fakes whose device works, works in software or is missing. The tests read the
 * outcome from the captured output and from whether the current engine has a window.
 */
#include "display/engine/EngineSelection.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <SDL3/SDL.h>

#include "display/engine/DisplayEngine.h"
#include "tests/Support.h"

namespace {

using testing::HasSubstr;

enum class Device { Hardware, Software, Missing };

// Only the name and the device are faked. Whatever else starting involves runs in DisplayEngine
// itself, so a successful start opens a real window.
class FakeEngine : public DisplayEngine {
  public:
    FakeEngine(const char* name, Device device) : name(name), device(device) {}
    const char* GetBackendName() const override { return name; }
    bool IsSoftwareDevice() const override { return device == Device::Software; }

  protected:
    // A software device can be created like any other. It is IsSoftwareDevice() that lets the
    // selection prefer something else.
    bool CreateDevice() override { return device != Device::Missing; }

  private:
    const char* name;
    Device device;
};

class EngineSelectionTest : public testing::Test {
  protected:
    void SetUp() override { ASSERT_TRUE(SDL_InitSubSystem(SDL_INIT_VIDEO)) << SDL_GetError(); }
    void TearDown() override {
        // The engine goes first, as its window needs the video subsystem that is shut down next.
        SetDisplayEngine(nullptr);
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
    }
};

TEST_F(EngineSelectionTest, TakesTheBestThatWorks) {
    // It stops inside the bracket, so the reason given there is not compared.
    constexpr const char* FellBack = "Renderer backend: SDL_Render, VRAM unknown, zoom surface cap 256 MiB (fell back";
    // A GPU device in software gives way to a hardware renderer, but is kept if the renderer is no
    // better or missing. Asking for the GPU keeps it in any case. An engine that was asked for and
    // is missing is not replaced: "gpu" and "sdl" fail here though the other one would work.
    const struct {
        const char* wish;
        Device gpu;
        Device renderer;
        const char* report;  // null: none works
    } cases[] = {
        {"", Device::Hardware, Device::Hardware, "backend: GPU, VRAM unknown, zoom surface cap 256 MiB\n"},
        {"", Device::Missing, Device::Software, FellBack},
        {"", Device::Software, Device::Hardware, "SDL_Render, VRAM unknown, zoom surface cap 256 MiB (GPU device was"},
        {"", Device::Software, Device::Software, "GPU, VRAM unknown, zoom surface cap 256 MiB (software)"},
        {"", Device::Software, Device::Missing, "GPU, VRAM unknown, zoom surface cap 256 MiB (software)"},
        {"", Device::Missing, Device::Missing, nullptr},
        {"GPU", Device::Software, Device::Hardware, "backend: GPU, VRAM unknown, zoom surface cap 256 MiB\n"},
        {"gpu", Device::Missing, Device::Hardware, nullptr},
        {"software", Device::Hardware, Device::Hardware, "SDL_Render, VRAM unknown, zoom surface cap 256 MiB\n"},
        {"sdl", Device::Hardware, Device::Missing, nullptr},
    };
    for (const auto& [wish, gpu, renderer, report] : cases) {
        // The wish reaches StartDisplayEngine() through this setting, so it has to exist before
        // the call.
        const UserSetting setting("Renderer", wish);
        const DisplayEngineMakers makers = {
            [gpu = gpu] { return std::make_unique<FakeEngine>("GPU", gpu); },
            [renderer = renderer] { return std::make_unique<FakeEngine>("SDL_Render", renderer); }};
        testing::internal::CaptureStdout();
        testing::internal::CaptureStderr();
        const bool started = StartDisplayEngine("", false, makers);
        const std::string output = testing::internal::GetCapturedStdout();
        const std::string errors = testing::internal::GetCapturedStderr();
        EXPECT_EQ(started, report != nullptr) << wish;
        // GetDisplayEngine() can be called after a failed start too, and the engine it returns
        // then has no window.
        EXPECT_EQ(GetDisplayEngine().GetWindow() != nullptr, started) << wish;
        EXPECT_THAT(output, HasSubstr(report ? report : ""));
        EXPECT_EQ(errors.find("No compatible graphics device was found.") != std::string::npos, !started) << errors;
    }
}

TEST_F(EngineSelectionTest, ManagesWithOneKindOfEngine) {
    testing::internal::CaptureStderr();
    // A null maker counts as an engine that is not available and must not be called.
    EXPECT_TRUE(StartDisplayEngine(
        "", false, {nullptr, [] { return std::make_unique<FakeEngine>("SDL_Render", Device::Hardware); }}));
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                HasSubstr("GPU renderer unavailable; falling back to SDL_Render"));
}

}  // namespace
