#pragma once

#include "common/Geometry.h"

// What a camera hands to the display engine to be drawn. The engine chooses the target and the scale and calls these;
// they draw through the engine.
class SceneView {
  public:
    SceneView() = default;
    SceneView(const SceneView&) = delete;
    SceneView& operator=(const SceneView&) = delete;
    // The engine forgets the view.
    virtual ~SceneView();

    virtual void DrawBackground() = 0;
    // The objects of the world.
    virtual void DrawWorld() = 0;
    // What floats in front of the world, drawn last and through DisplayEngine::SetInterfaceView. Only for the view that
    // fills the window.
    virtual void DrawFloating() = 0;

    // The point of the world at the view's top left corner.
    virtual Point GetWorldOrigin() const = 0;
    // What lies right of the area or below it is black.
    virtual Size GetArea() const = 0;
    // The world repeats itself to the right: no black there.
    virtual bool WrapsHorizontally() const = 0;
};
