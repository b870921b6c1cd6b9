#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "display/engine/DrawOptions.h"
#include "display/engine/SceneView.h"
#include "display/images/Bitmap.h"
#include "display/renderer/SDLDisplayEngine.h"
#include "tests/Support.h"

// Pictures as rows of letters: r, g, b, y, w and k for red, green, blue, yellow, white and black, a dot for what is
// transparent, and ? for any other colour.
using Rows = std::vector<std::string>;

Rows ToLetters(const std::vector<uint32_t>& pixels, Size size);
// A 32-bit image.
std::unique_ptr<Bitmap> MakeImage(const Rows& rows);

// A view whose parts are functions. Its area is large enough for every test unless it is set.
class TestView : public SceneView {
  public:
    explicit TestView(std::function<void()> world = [] {}) : world(std::move(world)) {}
    void DrawBackground() override { background(); }
    void DrawWorld() override { world(); }
    void DrawFloating() override { floating(); }
    Point GetWorldOrigin() const override { return {}; }
    Size GetArea() const override { return area; }
    bool WrapsHorizontally() const override { return wraps; }

    std::function<void()> background = [] {};
    std::function<void()> world;
    std::function<void()> floating = [] {};
    Size area{10000, 10000};
    bool wraps = false;
};

// Runs the engine on SDL's software renderer, whose pictures are exact and can be read from the window at any time.
class RendererTest : public testing::Test {
  protected:
    RendererTest();
    ~RendererTest() override;

    // What is drawn into a picture of its own, over black.
    std::vector<uint32_t> Draw(Size size, const std::function<void()>& draw);
    Rows DrawLetters(Size size, const std::function<void()>& draw) { return ToLetters(Draw(size, draw), size); }

    // A new engine, with the settings as they are now.
    void Restart(const std::string& transitionGallery = "");
    void ResizeWindow(Size size);
    std::vector<uint32_t> ReadWindow(Size& size);
    Rows ReadWindowLetters();

    const UserSetting software{"GPURendering", "0"};
    const UserSetting unpaced{"VSync", "0"};
    const UserSetting forgetful{"RememberWindowGeometry", "0"};
    SDLDisplayEngine* engine = nullptr;  // the one that GetDisplayEngine gives
};
