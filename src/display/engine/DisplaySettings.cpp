/*
 * Fills the settings from the user's configuration, bringing numbers into their range and
 * reporting some choices on the console. Small readers each apply one rule for values that are out
 * of range, and Read picks one for each key. The order matters where one value follows from
 * others: the CRT gain is derived from scanlines and mask once both are bounded, and only then may
 * the user's own gain replace it.
 */
#include "display/engine/DisplaySettings.h"

#include <algorithm>
#include <cmath>
#include <iostream>

#include "common/ConfigFile.h"
#include "common/FileNames.h"
#include "common/Numbers.h"
#include "display/engine/ScreenLayout.h"

namespace {

void ReadFlag(const ConfigFile& config, const char* key, bool& flag) {
    // Starts from the current flag, which therefore survives if GetInteger writes nothing. Any
    // number but 0 switches it on, negative ones too.
    int32_t number = flag ? 1 : 0;
    config.GetInteger(key, number);
    flag = number != 0;
}

void ReadPositive(const ConfigFile& config, const char* key, int32_t& value) {
    // Starts at 0, so a missing, zero or negative number leaves the value as it was.
    int32_t number = 0;
    config.GetInteger(key, number);
    if (number > 0) value = number;
}

// Negative numbers count as 0.
void ReadCount(const ConfigFile& config, const char* key, int32_t& value) {
    config.GetInteger(key, value);
    value = std::max(value, 0);
}

void ReadScale(const ConfigFile& config, const char* key, float& scale) {
    float number = 0;
    config.GetFloat(key, number);
    // NaN fails the first test and infinity the second; both leave the scale alone.
    if (number > 0 && std::isfinite(number)) scale = number;
}

void ReadFraction(const ConfigFile& config, const char* key, float& fraction) {
    config.GetFloat(key, fraction);
    // The comparison also sends NaN to 0. 1.5 becomes 1, and -0.2 becomes 0.
    fraction = fraction > 0 ? std::min(fraction, 1.0f) : 0;
}

// "1024x768"
Size ReadResolution(const std::string& text) {
    // Only a small x separates the numbers; without one the size is empty. In the example it is
    // found at index 4, and the second number is read from index 5.
    const size_t separator = text.find('x');
    if (separator == std::string::npos) return {};
    return {ReadInteger(text), ReadInteger(std::string_view(text).substr(separator + 1))};
}

ScaleMethod ReadScaleMethod(std::string name) {
    ToLowerInPlace(name);
    ScaleMethod method = ScaleMethod::PixelArt;
    if (name == "nearest") {
        method = ScaleMethod::Nearest;
    } else if (name == "linear") {
        method = ScaleMethod::Linear;
    } else if (name != "pixelart") {
        std::cerr << "Unrecognised ScaleMethod \"" << name
                  << "\" - expected nearest, linear or pixelart; using pixelart" << std::endl;
    }
    std::cout << "World scale filter: " << name << std::endl;
    return method;
}

// Makes up for the light that the pattern takes away.
float DeriveGain(float scanlines, float mask) {
    // Scanlines of 0.5 and a mask of 0.3 leave 0.75 * 0.8 = 0.6 of the light, so the gain is 1 /
    // 0.6 - 1, about 0.67. With both at 1 it reaches 5.
    const float light = (1 - 0.5f * scanlines) * (1 - 2 * mask / 3);
    return light > 0.01f ? 1 / light - 1 : 0;
}

}  // namespace

void DisplaySettings::Read(const ConfigFile& config, float contentScale, bool forGpu) {
    fullscreenResolution = ReadResolution(config.GetString("FullscreenResolution"));
    ReadScale(config, "DisplayScale", displayScale);
    const std::string method = config.GetString("ScaleMethod");
    // Without the key the default method stays, and nothing is printed.
    if (!method.empty()) scaleMethod = ReadScaleMethod(method);
    if (displayScale != 1 || contentScale != 1) {
        std::cout << "Window scale: user " << displayScale << " x DPI " << contentScale << std::endl;
    }
    ReadScale(config, "InterfaceScale", interfaceScale);
    // Bounded after reading, so the default passes through the same limits as the user's number.
    interfaceScale = ScreenLayout::BoundInterfaceScale(interfaceScale);
    if (interfaceScale != 1) std::cout << "Using interface scale " << interfaceScale << std::endl;

    ReadPositive(config, "InterfaceMinimumWidth", interfaceMinimumSize.width);
    ReadPositive(config, "InterfaceMinimumHeight", interfaceMinimumSize.height);
    ReadFlag(config, "VSync", vsync);
    ReadCount(config, "MaxFPS", maxFPS);
    // 0 does not turn transitions off: it is not positive, so the default time stays.
    ReadPositive(config, "ScreenTransitionTime", transitionTime);
    ReadFlag(config, "LockResolution", lockResolution);
    ReadCount(config, "MaxZoomSurfaceMiB", zoomSurfaceMiB);

    bool dithering = true;
    ReadFlag(config, "Dithering", dithering);
    // The key has the opposite sense of the member. Without it dithering counts as on, and
    // smoothDithering becomes false.
    smoothDithering = !dithering;
    ReadFlag(config, "Defringe", defringe);
    int32_t timeout = 120;
    ReadCount(config, "TextureEvictionTimeout", timeout);
    // Seconds become milliseconds, 120 giving 120000. The cast comes first, so that large numbers
    // do not overflow 32 bits.
    textureTimeout = uint64_t(timeout) * 1000;

    if (forGpu) {
        ReadFlag(config, "FullQualityZoom", fullQualityZoom);
        if (!fullQualityZoom) std::cout << "Full-quality zoom: off" << std::endl;
        ReadFlag(config, "FullscreenShaders", fullscreenShaders);
        ReadCount(config, "FullscreenShaderLimit", fullscreenShaderLimit);
        ReadCount(config, "AtlasMaxPages", atlasPages);
        // At least one page remains, even if the user asks for 0.
        atlasPages = std::clamp(atlasPages, 1, 256);
    } else {
        config.GetBool("GPURendering", gpuRendering);
    }

    int32_t emulation = 0;
    config.GetInteger("CRT", emulation);
    // Only positive numbers switch it on, unlike ReadFlag, which takes -1 as on too.
    crt = emulation > 0;
    ReadFraction(config, "CRTScanlines", crtScanlines);
    ReadFraction(config, "CRTMask", crtMask);
    ReadFraction(config, "CRTVignette", crtVignette);
    crtGain = DeriveGain(crtScanlines, crtMask);
    // The check for the key is needed because ReadFraction bounds whatever it is given: without it
    // a derived gain of 5 would be cut to 1.
    if (config.HasKey("CRTGain")) ReadFraction(config, "CRTGain", crtGain);
    if (crt) {
        std::cout << "CRT emulation enabled (scanlines " << crtScanlines << ", mask " << crtMask << ", vignette "
                  << crtVignette << ", gain " << crtGain << ")" << std::endl;
    }
}
