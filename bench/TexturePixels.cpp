// How fast images become the pixels of textures, and are drawn into each other, in pixels a second.

#include <benchmark/benchmark.h>

#include <memory>
#include <vector>

#include "display/engine/BitmapDrawing.h"
#include "display/engine/DisplaySettings.h"
#include "display/engine/PixelConversion.h"
#include "display/images/CompressedBitmap.h"
#include "display/images/TintManager.h"

namespace {

constexpr int32_t Side = 512;
constexpr int32_t PixelCount = Side * Side;
constexpr int32_t BarWidth = 48;
// A gap and a bar together span 64 pixels, and 512 divides evenly by 64. Each row therefore holds
// eight whole bars, and they stand in the same columns all the way down the image.
constexpr int32_t GapWidth = 16;

// Bars of many colours on a transparent ground.
std::vector<uint16_t> MakePixels() {
    std::vector<uint16_t> pixels(PixelCount);
    // Indices 0 to 15 are gap, 16 to 63 are bar, and 64 begins the next gap. The lowest bit is set
    // in the pixels of bars because zero is the value of the ground.
    for (int32_t i = 0; i < PixelCount; ++i)
        pixels[size_t(i)] = i % (GapWidth + BarWidth) < GapWidth ? 0 : uint16_t(i * 40503 | 1);
    return pixels;
}

std::unique_ptr<Bitmap> MakeNarrowImage() {
    const std::vector<uint16_t> pixels = MakePixels();
    auto own = std::make_unique<uint16_t[]>(pixels.size());
    std::copy(pixels.begin(), pixels.end(), own.get());
    auto image = std::make_unique<Bitmap>();
    image->SetSize(Side, Side);
    image->SetPixels(std::move(own));
    return image;
}

// Starts from the same pixels as MakeNarrowImage and widens them, so the two images differ in
// format and not in content.
std::unique_ptr<Bitmap> MakeWideImage() {
    const std::vector<uint16_t> pixels = MakePixels();
    auto own = std::make_unique<uint32_t[]>(pixels.size());
    ExpandPixels565(pixels.data(), pixels.size(), own.get());
    auto image = std::make_unique<Bitmap>();
    image->SetPixels32(std::move(own), Side, Side);
    return image;
}

void Convert(benchmark::State& state, Bitmap& image, const DisplaySettings& settings = {},
             const ColourEffects& effects = {}) {
    // Made before the loop, so its construction is not timed and one object serves all iterations.
    PixelConversion conversion;
    for (auto _ : state) benchmark::DoNotOptimize(conversion.Convert(image, settings, effects));
    // Each iteration counts as 512 * 512 = 262,144 items, which turns the reported rate into
    // pixels a second.
    state.SetItemsProcessed(state.iterations() * PixelCount);
}

void ConvertNarrow(benchmark::State& state) {
    Convert(state, *MakeNarrowImage());
}
BENCHMARK(ConvertNarrow);

void ConvertRuns(benchmark::State& state) {
    CompressedBitmap image;
    image.Compress(MakePixels().data(), Side, Side);
    Convert(state, image);
}
BENCHMARK(ConvertRuns);

void ConvertNarrowWithFilters(benchmark::State& state) {
    // The image is the same as in ConvertNarrow, so the difference between the two results is the
    // cost of these filters.
    DisplaySettings settings;
    settings.smoothDithering = true;
    settings.defringe = true;
    Convert(state, *MakeNarrowImage(), settings);
}
BENCHMARK(ConvertNarrowWithFilters);

void ConvertWideWithTint(benchmark::State& state) {
    Convert(state, *MakeWideImage(), {}, {{200, 128, 60, 160, 100}});
}
BENCHMARK(ConvertWideWithTint);

// Owns both images until the timing is over. The destination is not restored between iterations,
// so from the second one on the source is drawn onto the result of the one before.
void DrawOnto(benchmark::State& state, std::unique_ptr<Bitmap> destination, std::unique_ptr<Bitmap> source,
              uint16_t colour = 0) {
    for (auto _ : state) DrawBitmapOntoBitmap(*destination, {0, 0}, *source, 0, colour);
    state.SetItemsProcessed(state.iterations() * PixelCount);
}

void DrawNarrowOntoNarrow(benchmark::State& state) {
    DrawOnto(state, MakeNarrowImage(), MakeNarrowImage());
}
BENCHMARK(DrawNarrowOntoNarrow);

void DrawNarrowOntoNarrowInOneColour(benchmark::State& state) {
    DrawOnto(state, MakeNarrowImage(), MakeNarrowImage(), 0xF800);
}
BENCHMARK(DrawNarrowOntoNarrowInOneColour);

void DrawWideOntoNarrow(benchmark::State& state) {
    DrawOnto(state, MakeNarrowImage(), MakeWideImage());
}
BENCHMARK(DrawWideOntoNarrow);

void DrawNarrowOntoWide(benchmark::State& state) {
    DrawOnto(state, MakeWideImage(), MakeNarrowImage());
}
BENCHMARK(DrawNarrowOntoWide);

}  // namespace
