/*
 * Gives camera tests a display without a window and a world with two metarooms side by side in
 * their coordinates. The constructor writes the backgrounds, adds the metarooms and wakes the main
 * camera; tests then call Show to choose where it looks.
 */
#pragma once

#include "display/cameras/CameraSprite.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/DisplayEngine.h"
#include "tests/display/SpriteBytes.h"
#include "tests/world/WorldTest.h"
#include "world/map/Map.h"

// The main camera of a window of 400 x 300 pixels, before two metarooms of 1000 x 600: a plain one at (0, 2000) and
// one at (2000, 2000) that wraps.
class CameraTest : public WorldTest {
  protected:
    // Fixes the layout by hand, so that views have known sizes, and makes plain render targets.
    class SizedEngine : public DisplayEngine {
      public:
        SizedEngine() { layout.Fit({.size = {400, 300}, .pixels = {400, 300}, .fixedSize = {}}); }

      private:
        std::unique_ptr<RenderTarget> CreateRenderTarget(int32_t width, int32_t height) override {
            return std::make_unique<RenderTarget>(Size{width, height});
        }
    };

    CameraTest() {
        SetDisplayEngine(std::make_unique<SizedEngine>());
        for (const std::string name : {"plain", "round"})
            game.Write("Backgrounds/" + name + ".blk", MakeBackground(8, std::vector<uint16_t>(8 * 5)));
        Map& map = theWorld->GetMap();
        int32_t room = 0;
        EXPECT_TRUE(map.AddMetaRoom(0, 2000, 1000, 600, "Plain", plain));
        EXPECT_TRUE(map.AddMetaRoom(2000, 2000, 1000, 600, "Round", round));
        EXPECT_TRUE(map.AddRoom(round, 2000, 3000, 2000, 2000, 2600, 2600, room));
        EXPECT_TRUE(map.SetMetaRoomWrap(round, true));
        camera.SetDisabled(false);
        camera.SetFrozen(false);
    }
    // The main camera outlives the test. It lets go of the tracked agent and of its backgrounds
    // before the display engine goes.
    ~CameraTest() override {
        camera.StopTracking();
        camera.SetDisabled(true);
        camera.GetSprite().GetBackground() = {};
        camera.GetSprite().GetHiddenBackground() = {};
        SetDisplayEngine(nullptr);
    }
    void Show(int32_t metaRoom, Point position) {
        ASSERT_TRUE(theWorld->SetMetaRoom(metaRoom, 0, position.x, position.y));
    }

    // Set by AddMetaRoom, and -1 until then.
    int32_t plain = -1;
    int32_t round = -1;
    MainCamera& camera = GetMainCamera();
};
