#pragma once

#include <cstdint>

#include "common/Geometry.h"

class ConfigFile;

// The filter for whatever is not drawn pixel by pixel. The numbers are those of the SDL scale modes.
enum class ScaleMethod : uint8_t { Nearest = 0, Linear = 1, PixelArt = 2 };

// What the user's settings say about the display. Read once, when an engine starts; a key that is absent leaves its
// default.
struct DisplaySettings {
    // The GPU engine knows some settings more than the one on SDL's renderer, and the other way round.
    enum class Engine { Gpu, Renderer };

    // Tells on standard output what is out of the ordinary. The content scale is that of the primary display.
    void Read(const ConfigFile& config, Engine engine, float contentScale);

    Size fullscreenResolution;  // of the full-screen mode to take; 0 x 0: the desktop's own
    float displayScale = 1;
    ScaleMethod scaleMethod = ScaleMethod::PixelArt;
    float interfaceScale = 1;
    Size interfaceMinimumSize = {800, 600};
    bool vsync = true;
    bool smoothDithering = false;  // the dither pattern of 16-bit images goes when they are widened
    bool defringe = false;         // so do the coloured fringes around transparent pixels
    bool lockResolution = false;

    uint64_t textureEvictionMs = 120000;  // textures unused for so long are given up; 0: never
    int32_t transitionMs = 150;           // for each phase of a screen transition
    int32_t maxFPS = 0;                   // 0: no limit

    bool crt = false;
    float crtScanlines = 0.22f;
    float crtMask = 0.1f;
    float crtVignette = 0.16f;
    float crtGain = 0;

    // The GPU engine's.
    bool fullQualityZoom = true;
    bool fullscreenShaders = true;
    int32_t fullscreenShaderLimit = 10;
    // The renderer engine's.
    bool gpuRendering = true;
};
