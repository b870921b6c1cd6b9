#pragma once

#include <SDL3/SDL.h>

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "display/gpu/GPUDisplayEngine.h"
#include "tests/display/RendererTest.h"
#include "tests/engine/VirtualScreen.h"

// Runs the engine on SDL's GPU interface, which needs a screen. Where there is no device, not even one that draws with
// the processor, the tests are skipped.
class GPUTest : public testing::Test {
  protected:
    void SetUp() override;
    void TearDown() override;

    // A new engine, with the settings as they are now.
    template <typename Engine>
    Engine& Start(const std::string& transitionGallery = "") {
        SetDisplayEngine(std::make_unique<Engine>());
        testing::internal::CaptureStdout();
        EXPECT_TRUE(GetDisplayEngine().Start(transitionGallery, false));
        startLines = testing::internal::GetCapturedStdout();
        return static_cast<Engine&>(GetDisplayEngine());
    }
    void ResizeWindow(Size size);

    // What is drawn into a picture of its own, over black.
    std::vector<uint32_t> Draw(Size size, const std::function<void()>& draw);
    Rows DrawLetters(Size size, const std::function<void()>& draw) { return ToLetters(Draw(size, draw), size); }
    // What stands on the screen.
    std::vector<uint32_t> ReadWindow();
    // Frames arrive there a little later than they are presented.
    void ExpectWindow(const Rows& picture);

    const UserSetting unpaced{"VSync", "0"};
    const UserSetting forgetful{"RememberWindowGeometry", "0"};
    std::unique_ptr<VirtualScreen> screen;
    std::string startLines;
};
