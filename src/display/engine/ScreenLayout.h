#pragma once

#include <cstdint>
#include <optional>

#include "common/Geometry.h"

// Whole pixels of a scaled length. A scale like 1.2 is no exact float: where a hair is missing, the pixel counts.
int32_t CountPixels(float length);

// The sizes from which everything on the screen takes its coordinates:
//
// - window pixels: what the window really has;
// - logical pixels: what the game is laid out for, stretched or letterboxed into the window;
// - the surface: the part of the world that the logical screen shows at the current zoom;
// - the interface: the logical screen divided by the interface scale.
class ScreenLayout {
  public:
    struct Window {
        Size size;                      // in the window system's units
        Size pixels;                    // differs from the size on displays of high density
        float scale = 1;                // window units for one logical pixel
        std::optional<Size> fixedSize;  // a logical size that does not follow the window: letterboxed
    };

    // Takes new sizes. Zoom and interface scale stay, as far as the new limits allow.
    void Fit(const Window& newWindow);
    // A larger surface than the device can hold, or than the cap in bytes allows, bounds the zoom from below.
    void SetLimits(int32_t newMaxTextureSize, uint64_t newSurfaceCap);
    uint64_t GetSurfaceCap() const { return surfaceCap; }

    Size GetWindowPixels() const { return window.pixels; }
    Size GetLogicalSize() const { return logicalSize; }
    Size GetSurfaceSize() const { return surfaceSize; }
    Size GetInterfaceSize() const;
    bool IsLetterboxed() const { return window.fixedSize.has_value(); }

    // From logical to window pixels: times the scale, plus the offset.
    Vector2 GetScale() const { return scale; }
    Vector2 GetOffset() const { return offset; }
    bool IsPixelExact() const;
    Vector2 WindowToLogical(Vector2 point) const;
    Vector2 LogicalToWindow(Vector2 point) const;

    // Both setters give the value in effect. What is no number changes nothing.
    float GetZoom() const { return zoom; }
    float SetZoom(float wanted);
    float GetInterfaceScale() const { return interfaceScale; }
    float SetInterfaceScale(float wanted);
    // From 0.5 to 8; near 1 it is 1.
    static float BoundInterfaceScale(float wanted);

  private:
    float BoundZoom(float wanted) const;
    void UpdateSurface();

    Window window;
    Size logicalSize;
    Size surfaceSize;
    Vector2 scale = {1, 1};
    Vector2 offset;
    float zoom = 1;
    float interfaceScale = 1;
    int32_t maxTextureSize = 0;  // 0: unknown
    uint64_t surfaceCap = 256 << 20;
};
