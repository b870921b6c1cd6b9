#pragma once

#include <array>
#include <memory>

#include "common/Geometry.h"
#include "display/cameras/BackgroundLayer.h"
#include "display/engine/RenderTarget.h"
#include "display/engine/SceneView.h"
#include "display/scene/DrawableObject.h"
#include "display/scene/ViewPasses.h"

class Camera;

// What a camera draws: its background and what lies in front of it. That of a remote camera is an object of the main
// view as well, which shows the camera's view as a picture.
class CameraSprite : public DrawableObject, public SceneView {
  public:
    explicit CameraSprite(Camera& owner);

    // --- The view ---

    DrawableObjectHandler handler;
    BackgroundLayer& GetBackground() { return backgrounds[shown]; }
    const BackgroundLayer& GetBackground() const { return backgrounds[shown]; }
    // The one that is loaded while the first is still on show.
    BackgroundLayer& GetHiddenBackground() { return backgrounds[1 - shown]; }
    void SwapBackgrounds() { shown = 1 - shown; }

    void DrawBackground() override { GetBackground().Draw(); }
    void DrawWorld() override { handler.DrawWorld(); }
    void DrawFloating() override;
    Point GetWorldOrigin() const override { return {handler.view.left, handler.view.top}; }
    Size GetArea() const override;
    bool WrapsHorizontally() const override { return GetBackground().wraps; }

    // --- The picture ---

    // The size of the picture divided by that of the view. Makes the target anew; false when the display engine has no
    // room for it.
    bool SetScale(Vector2 newScale);
    Vector2 GetScale() const { return scale; }
    RenderTarget* GetTarget() const { return target.get(); }

    // The view as it is now, and then its picture.
    void Draw() override;
    bool IsCameraPicture() const override { return true; }

  private:
    Size GetViewSize() const;

    Camera& owner;
    std::array<BackgroundLayer, 2> backgrounds;
    size_t shown = 0;
    std::unique_ptr<RenderTarget> target;
    Vector2 scale;
};
