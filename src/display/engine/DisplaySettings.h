#pragma once

#include <cstdint>
#include <string>

#include "common/Geometry.h"

class ConfigFile;

// What is drawn with at anything but its own size. The numbers are those of SDL's scale modes.
enum class ScaleMethod : uint8_t { Nearest = 0, Linear = 1, PixelArt = 2 };

// What the user's settings say about the display. Read once, when an engine starts; a key that is absent leaves its
// default.
struct DisplaySettings {
    // With the scale of the desktop; tells on standard output what is out of the ordinary. The two engines differ in a
    // few settings.
    void Read(const ConfigFile& config, float contentScale, bool forGpu);

    Size fullscreenResolution;  // of the full-screen mode to take; when there is none of this size, the desktop's
    bool lockResolution = false;
    float displayScale = 1;
    ScaleMethod scaleMethod = ScaleMethod::PixelArt;
    float interfaceScale = 1;
    Size interfaceMinimumSize = {800, 600};

    bool vsync = true;
    int32_t maxFPS = 0;            // 0: no limit
    int32_t transitionTime = 150;  // of one phase of a screen transition, in milliseconds

    bool smoothDithering = false;      // the dither pattern of 16-bit images is smoothed away
    bool defringe = false;             // so are the coloured fringes around transparent pixels
    uint64_t textureTimeout = 120000;  // textures unused for so many milliseconds are given up; 0: never
    int32_t zoomSurfaceMiB = 0;        // for the surface of the world; 0: as the video memory allows

    bool crt = false;
    float crtScanlines = 0.22f;
    float crtMask = 0.1f;
    float crtVignette = 0.16f;
    float crtGain = 0;

    // Only for the GPU engine.
    bool fullQualityZoom = true;
    bool fullscreenShaders = true;
    int32_t fullscreenShaderLimit = 10;
    int32_t atlasPages = 16;  // at most so many textures for small images
    // Only for the engine on SDL's renderer.
    bool gpuRendering = true;
};
