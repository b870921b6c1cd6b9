/*
 * Derives the sizes and scales of the screen from the window, and converts points between window
 * and logical coordinates. Fit sets the logical size, scale and offset first, then bounds the zoom
 * by them and computes the surface last. SetZoom repeats just those last two steps. The interface
 * scale affects only the interface size, which is worked out when asked for.
 */
#include "display/engine/ScreenLayout.h"

#include <algorithm>
#include <cmath>

#include "common/Numbers.h"

namespace {

Size AtLeastOne(double width, double height) {
    return {std::max(1, TruncateToInteger(width)), std::max(1, TruncateToInteger(height))};
}

// Zoom and interface scale are changed in steps, whose product would miss the 1 by a hair.
float SnapToOne(float value) {
    // Without this, a zoom of 0.9999 would make a surface 1281 wide out of a logical 1280, because
    // UpdateSurface rounds up.
    return std::abs(value - 1) < 0.01f ? 1 : value;
}

}  // namespace

int32_t CountPixels(float length) {
    constexpr float hair = 0.01f;
    return TruncateToInteger(length + hair);
}

void ScreenLayout::Fit(const Window& newWindow) {
    window = newWindow;
    // Never 0, because LogicalToWindow divides by these.
    window.pixels = AtLeastOne(window.pixels.width, window.pixels.height);
    const Size pixels = window.pixels;
    if (window.fixedSize) {
        logicalSize = AtLeastOne(window.fixedSize->width, window.fixedSize->height);
        // The tighter direction decides, so the whole logical screen fits. For 800 x 600 in 1920 x
        // 1080 the ratios are 2.4 and 1.8; 1.8 wins and leaves 240 pixels free at the left and
        // right.
        const float fit = std::min(float(pixels.width) / logicalSize.width, float(pixels.height) / logicalSize.height);
        scale = {fit, fit};
        offset = {(pixels.width - fit * logicalSize.width) / 2, (pixels.height - fit * logicalSize.height) / 2};
    } else {
        logicalSize = AtLeastOne(CountPixels(float(window.size.width) / window.scale),
                                 CountPixels(float(window.size.height) / window.scale));
        // Taken from the whole logical size, not from the window's scale, so that the picture
        // fills the window: 1000 pixels at 1.2 give 833 logical ones, stretched by 1000 / 833. The
        // two axes may differ slightly.
        scale = {float(pixels.width) / logicalSize.width, float(pixels.height) / logicalSize.height};
        offset = {};
    }
    // The lower bound depends on the logical size, so the zoom is bounded again before the surface
    // is computed from it.
    zoom = BoundZoom(zoom);
    UpdateSurface();
}

void ScreenLayout::SetLimits(int32_t newMaxTextureSize, uint64_t newSurfaceCap) {
    // The limits take hold when the zoom is next bounded, in Fit or SetZoom; until then zoom and
    // surface stay as they are.
    maxTextureSize = newMaxTextureSize;
    surfaceCap = newSurfaceCap;
}

Size ScreenLayout::GetInterfaceSize() const {
    return {int32_t(logicalSize.width / interfaceScale), int32_t(logicalSize.height / interfaceScale)};
}

bool ScreenLayout::IsPixelExact() const {
    return std::abs(scale.x - 1) <= 0.0001f && std::abs(scale.y - 1) <= 0.0001f;
}

Vector2 ScreenLayout::WindowToLogical(Vector2 point) const {
    if (window.size.width <= 0 || window.size.height <= 0) return point;
    // First from window units to window pixels, then the offset and the scale are undone, the
    // reverse of LogicalToWindow.
    return {(point.x * window.pixels.width / window.size.width - offset.x) / scale.x,
            (point.y * window.pixels.height / window.size.height - offset.y) / scale.y};
}

Vector2 ScreenLayout::LogicalToWindow(Vector2 point) const {
    if (window.size.width <= 0 || window.size.height <= 0) return point;
    return {(point.x * scale.x + offset.x) * window.size.width / window.pixels.width,
            (point.y * scale.y + offset.y) * window.size.height / window.pixels.height};
}

float ScreenLayout::SetZoom(float wanted) {
    const float bounded = BoundZoom(wanted);
    if (bounded != zoom) {
        zoom = bounded;
        UpdateSurface();
    }
    return zoom;
}

float ScreenLayout::SetInterfaceScale(float wanted) {
    if (std::isfinite(wanted)) interfaceScale = BoundInterfaceScale(wanted);
    return interfaceScale;
}

float ScreenLayout::BoundInterfaceScale(float wanted) {
    return SnapToOne(std::clamp(wanted, 0.5f, 8.0f));
}

float ScreenLayout::BoundZoom(float wanted) const {
    if (!std::isfinite(wanted)) return zoom;
    const double width = logicalSize.width;
    const double height = logicalSize.height;
    double least = 0.25;
    if (maxTextureSize > 0) least = std::max(least, std::max(width, height) / maxTextureSize);
    // A surface takes width * height / zoom² pixels of 4 bytes, solved here for the zoom. A
    // logical 3840 x 2160 under a cap of 268435456 bytes gives about 0.35.
    if (surfaceCap > 0) least = std::max(least, std::sqrt(width * height * 4 / double(surfaceCap)));
    // The lower bound stops at 1, so a zoom of 1 can be had whatever the limits say, and the clamp
    // never gets a lower bound above its upper one.
    return SnapToOne(std::clamp(wanted, float(std::min(least, 1.0)), 8.0f));
}

void ScreenLayout::UpdateSurface() {
    // Rounded up, so that a partly visible column or row still has its pixels.
    surfaceSize = AtLeastOne(std::ceil(logicalSize.width / zoom), std::ceil(logicalSize.height / zoom));
}
