/*
 * Checks how display settings are read from the text of a configuration file: defaults, limits,
 * fallbacks and the messages printed on the way. ReadSettings takes the text through a real file
 * and a ConfigFile, then returns the settings together with what went to each output stream.
 */
#include "display/engine/DisplaySettings.h"

#include <gtest/gtest.h>

#include "common/ConfigFile.h"
#include "tests/Support.h"

namespace {

struct Reading {
    DisplaySettings settings;
    std::string output;
    std::string errors;
};

Reading ReadSettings(const std::string& text, float contentScale = 1, bool forGpu = true) {
    const TestFolder folder;
    ConfigFile config;
    // Loading comes before the capturing, so the texts hold only what DisplaySettings::Read
    // prints.
    EXPECT_TRUE(config.Load(folder.Write("user.cfg", text)));
    Reading reading;
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr();
    reading.settings.Read(config, contentScale, forGpu);
    reading.output = testing::internal::GetCapturedStdout();
    reading.errors = testing::internal::GetCapturedStderr();
    return reading;
}

TEST(DisplaySettings, HaveDefaults) {
    const auto [settings, output, errors] = ReadSettings("");
    EXPECT_EQ(settings.fullscreenResolution, Size{});
    EXPECT_EQ(settings.scaleMethod, ScaleMethod::PixelArt);
    EXPECT_EQ(settings.interfaceMinimumSize, (Size{800, 600}));
    EXPECT_TRUE(settings.vsync && settings.fullQualityZoom && settings.fullscreenShaders && settings.gpuRendering);
    EXPECT_FALSE(settings.smoothDithering || settings.defringe || settings.crt || settings.lockResolution);
    EXPECT_EQ(settings.textureTimeout, 120000u);
    EXPECT_EQ(settings.transitionTime, 150);
    EXPECT_NEAR(settings.crtGain, 0.20385f, 0.00001f);
    // Defaults are not worth a message, so both streams stay empty.
    EXPECT_EQ(output + errors, "");
}

TEST(DisplaySettings, ReadScales) {
    const struct {
        const char* text;
        float displayScale;
        float interfaceScale;
    } cases[] = {
        {"DisplayScale 1,25", 1.25f, 1}, {"DisplayScale 1.25", 1.25f, 1}, {"DisplayScale 0", 1, 1},
        {"DisplayScale -2", 1, 1},       {"DisplayScale inf", 1, 1},      {"InterfaceScale 100", 1, 8},
        {"InterfaceScale 0.1", 1, 0.5f}, {"InterfaceScale 1.005", 1, 1},
    };
    for (const auto& [text, displayScale, interfaceScale] : cases) {
        const DisplaySettings settings = ReadSettings(text).settings;
        EXPECT_EQ(settings.displayScale, displayScale) << text;
        EXPECT_EQ(settings.interfaceScale, interfaceScale) << text;
    }
}

TEST(DisplaySettings, ReadTheScaleMethod) {
    // The capital letter does no harm, though the message below lists the names in lower case.
    const Reading linear = ReadSettings("ScaleMethod Linear");
    EXPECT_EQ(linear.settings.scaleMethod, ScaleMethod::Linear);
    EXPECT_EQ(linear.output, "World scale filter: linear\n");
    EXPECT_EQ(linear.errors, "");

    const Reading unknown = ReadSettings("ScaleMethod bilinear");
    EXPECT_EQ(unknown.settings.scaleMethod, ScaleMethod::PixelArt);
    EXPECT_EQ(unknown.errors,
              "Unrecognised ScaleMethod \"bilinear\" - expected nearest, linear or pixelart; using pixelart\n");
}

TEST(DisplaySettings, ReadAResolution) {
    EXPECT_EQ(ReadSettings("FullscreenResolution 1024x768").settings.fullscreenResolution, (Size{1024, 768}));
    // Only a small x separates the numbers. What comes of a capital one is left open here.
    EXPECT_NE(ReadSettings("FullscreenResolution 1024X768").settings.fullscreenResolution, (Size{1024, 768}));
}

TEST(DisplaySettings, KeepNumbersInTheirRange) {
    // Neighbouring literals are joined, so AtlasMaxPages and 1000 end up on one line of the file.
    const DisplaySettings settings =
        ReadSettings(
            "TextureEvictionTimeout -5\nMaxFPS -5\nScreenTransitionTime 0\nFullscreenShaderLimit -1\nAtlasMaxPages "
            "1000\n"
            "InterfaceMinimumWidth 0\nInterfaceMinimumHeight 480\nCRTScanlines 2\nCRTMask -1\nCRTVignette nan")
            .settings;
    EXPECT_EQ(settings.textureTimeout, 0u);
    EXPECT_EQ(settings.maxFPS, 0);
    // Not everything goes to the nearest limit: a transition time of 0 and a minimum width of 0
    // bring back the defaults, 150 and 800. The valid height of 480 is kept beside the replaced
    // width.
    EXPECT_EQ(settings.transitionTime, 150);
    EXPECT_EQ(settings.fullscreenShaderLimit, 0);
    EXPECT_EQ(settings.atlasPages, 256);
    EXPECT_EQ(settings.interfaceMinimumSize, (Size{800, 480}));
    EXPECT_EQ(settings.crtScanlines, 1);
    EXPECT_EQ(settings.crtMask, 0);
    // Comparisons with NaN are false, so a plain check against both limits would let it through.
    // It has to become 0.
    EXPECT_EQ(settings.crtVignette, 0);
    // Without a CRTGain the gain depends on the other CRT values: 1 here, but about 0.20385 with
    // the defaults. A given one is used as it is.
    EXPECT_EQ(settings.crtGain, 1);
    EXPECT_EQ(ReadSettings("CRTGain 0.5").settings.crtGain, 0.5f);
}

TEST(DisplaySettings, TellWhatIsOutOfTheOrdinary) {
    const char* const text = "InterfaceScale 2\nFullQualityZoom 0\nGPURendering 0\nCRT 1\nCRTMask 0\nCRTScanlines 1";
    // The window scale is reported because the content scale is not 1. GPURendering 0 has no
    // effect in this reading.
    const Reading gpu = ReadSettings(text, 1.5f);
    EXPECT_EQ(gpu.output,
              "Window scale: user 1 x DPI 1.5\nUsing interface scale 2\nFull-quality zoom: off\n"
              "CRT emulation enabled (scanlines 1, mask 0, vignette 0.16, gain 1)\n");
    EXPECT_TRUE(gpu.settings.gpuRendering);
    // The same text read for the other case: GPURendering 0 now counts, while FullQualityZoom 0 is
    // passed over and not reported.
    const Reading renderer = ReadSettings(text, 1, false);
    EXPECT_EQ(renderer.output,
              "Using interface scale 2\nCRT emulation enabled (scanlines 1, mask 0, vignette 0.16, gain 1)\n");
    EXPECT_FALSE(renderer.settings.gpuRendering);
    EXPECT_TRUE(renderer.settings.fullQualityZoom);
}

}  // namespace
