// How fast pictures are decoded, in megapixels a second ("items"), beside a plain copy of the same pixels.

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <cmath>
#include <filesystem>
#include <fstream>

#include "common/MemoryMappedFile.h"
#include "display/images/Bitmap.h"
#include "display/images/BmpReader.h"
#include "display/images/CompressedBitmap.h"
#include "display/images/DefringeFilter.h"
#include "display/images/DitherFilter.h"
#include "display/images/PngCodec.h"
#include "display/images/SpriteFileReader.h"
#include "display/images/TintManager.h"
#include "tests/display/SpriteBytes.h"

namespace {

// Freed memory stays with the process: else most of the time goes into new pages from the system.
[[maybe_unused]] const bool keepsMemory = mallopt(M_MMAP_THRESHOLD, 1 << 30) && mallopt(M_TRIM_THRESHOLD, 1 << 30);

// With 64 images of 128 by 128, one round handles 1,048,576 pixels, about a megapixel.
constexpr int32_t side = 128;
constexpr int32_t count = 64;
constexpr size_t pixelCount = size_t(side) * side * count;

// A shaded ball on a transparent ground, like a sprite.
const std::vector<uint16_t>& Ball() {
    // Built once, on the first call, and kept until the process ends, so the returned reference
    // stays valid and later calls cost next to nothing.
    static const std::vector<uint16_t> pixels = [] {
        std::vector<uint16_t> ball;
        for (int32_t y = 0; y < side; ++y) {
            for (int32_t x = 0; x < side; ++x) {
                // The radius is 64 - 4 = 60 pixels: at x = 124 and y = 64 the distance is 60 / 60
                // = 1, the rim. Four pixels of ground remain beyond it.
                const double distance = std::hypot(x - side / 2, y - side / 2) / (side / 2 - 4);
                const auto light = uint32_t(255 * (1.01 - distance * distance) + ((x * 7 + y * 13) & 7));
                // Value 0 marks the transparent ground, so a pixel of the ball is raised to at
                // least 1.
                ball.push_back(distance > 1 ? 0 : std::max<uint16_t>(Pack565(light & 255, light / 2 & 255, 90), 1));
            }
        }
        return ball;
    }();
    return pixels;
}

std::vector<uint32_t> Ball32() {
    std::vector<uint32_t> pixels(Ball().size());
    ExpandPixels565(Ball().data(), pixels.size(), pixels.data());
    return pixels;
}

// The span points into the text and copies nothing: the string must outlive it.
std::span<const uint8_t> Bytes(const std::string& text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// Runs the action once a round and reports pixels as the items of that round, so pixels must be
// the work of a single action. With 1,048,576 pixels, 100 rounds count as 104,857,600 items.
// Whatever a benchmark prepares before this call is not timed.
template <typename Action>
void Measure(benchmark::State& state, size_t pixels, Action action) {
    for (auto _ : state) action();
    state.SetItemsProcessed(int64_t(state.iterations()) * int64_t(pixels));
}

void CopyOfTheSamePixels(benchmark::State& state) {
    Measure(state, pixelCount, [] {
        for (int32_t i = 0; i < count; ++i) {
            // The memory is left unset, as zeroing it first would add a second write to the copy
            // that the decoders are compared with.
            auto copy = std::make_unique_for_overwrite<uint16_t[]>(Ball().size());
            std::copy(Ball().begin(), Ball().end(), copy.get());
            // Keeps the compiler from dropping a copy that nobody reads.
            benchmark::DoNotOptimize(copy.get());
        }
    });
}

void CopyOfTheSamePixels32(benchmark::State& state) {
    const std::vector<uint32_t> ball = Ball32();
    Measure(state, pixelCount, [&] {
        for (int32_t i = 0; i < count; ++i) {
            auto copy = std::make_unique_for_overwrite<uint32_t[]>(ball.size());
            std::copy(ball.begin(), ball.end(), copy.get());
            benchmark::DoNotOptimize(copy.get());
        }
    });
}

void ReadS16(benchmark::State& state) {
    const std::string file = MakeSpriteFile(1, std::vector(count, MakePlainImage(side, Ball())));
    Measure(state, pixelCount, [&] {
        // New bitmaps in each round, so their allocation and release belong to the measured time.
        std::vector<Bitmap> bitmaps(count);
        SpriteFileReader(Bytes(file)).ReadPlainImages(0, bitmaps);
    });
}

void ReadS16AndConvert(benchmark::State& state) {
    const std::string file = MakeSpriteFile(0u, std::vector(count, MakePlainImage(side, Ball())));
    Measure(state, pixelCount, [&] {
        std::vector<Bitmap> bitmaps(count);
        SpriteFileReader(Bytes(file)).ReadPlainImages(0, bitmaps);
        // The file was made with 0 instead of 1 as its first argument, and its images are
        // converted after reading. The difference from ReadS16 is the price of this second pass.
        for (Bitmap& bitmap : bitmaps) bitmap.ConvertPixelFormat(PixelFormat::Rgb555, PixelFormat::Rgb565);
    });
}

void ReadC16(benchmark::State& state) {
    const std::string file = MakeSpriteFile(3, std::vector(count, MakeCompressedImage(side, Ball())));
    Measure(state, pixelCount, [&] {
        std::vector<Bitmap> bitmaps(count);
        SpriteFileReader(Bytes(file)).ReadCompressedImages(0, bitmaps);
    });
}

void ReadS32(benchmark::State& state) {
    // The ball is encoded once, and all 64 images of the file hold the same PNG bytes.
    const std::string png = EncodePngToMemory(Ball32().data(), side, side);
    const std::string file = MakeSpriteFile(4, std::vector(count, SpriteImage{side, side, png}));
    Measure(state, pixelCount, [&] {
        std::vector<Bitmap> bitmaps(count);
        SpriteFileReader(Bytes(file)).ReadPngImages(0, bitmaps);
    });
}

// A file that the mapped readers can open, gone at the end.
class BenchFile {
  public:
    // The name is fixed, so two of these must not exist at the same time. The stream is a
    // temporary: it is flushed and closed at the end of its statement, before a reader opens the
    // path.
    explicit BenchFile(const std::string& bytes)
        : path((std::filesystem::temp_directory_path() / "lantern-bench-picture").string()) {
        std::ofstream(path, std::ios::binary) << bytes;
    }
    ~BenchFile() { std::filesystem::remove(path); }
    const std::string path;
};

void AttachBlk(benchmark::State& state) {
    const BenchFile file(MakeBackgroundFile(1, 8, 8, std::vector(count, MakePlainImage(side, Ball()))));
    Measure(state, pixelCount, [&] {
        MemoryMappedFile mapped;
        mapped.Open(file.path);
        mapped.Seek(10);
        // Declared after mapped and therefore destroyed before it, while the mapping still exists.
        std::vector<Bitmap> bitmaps(count);
        AttachPlainImages(mapped, bitmaps);
    });
}

void CopyMappedC16(benchmark::State& state) {
    const BenchFile file(MakeSpriteFile(3, std::vector(count, MakeCompressedImage(side, Ball()))));
    Measure(state, pixelCount, [&] {
        // Opening and mapping the file are part of each round, as in AttachBlk.
        MemoryMappedFile mapped;
        mapped.Open(file.path);
        mapped.Seek(6);
        std::vector<CompressedBitmap> bitmaps(count);
        CopyCompressedImages(mapped, bitmaps);
    });
}

void ReadBmp(benchmark::State& state) {
    const auto bits = uint16_t(state.range(0));
    constexpr int32_t bmpSide = 1024;
    std::string bytes = "BM";
    // The argument types set the field widths. With "BM" this makes a file header of 2 + 12 = 14
    // bytes and an info header of 40, whose first field is its own size.
    Append(bytes, 0u, 0u, 0u, 40u, bmpSide, bmpSide, uint16_t(1), bits, 0u, 0u, 0u, 0u, 0u, 0u);
    // The second condition does not change during the loop: there are 256 palette entries of four
    // bytes for 8 bits, and none for the other depths.
    for (uint32_t i = 0; i < 256 && bits == 8; ++i) Append(bytes, i * 0x010203);
    // BMP rows are padded to a multiple of four bytes. At 24 bits a row has 1024 * 3 = 3072 bytes,
    // so no padding is needed at any of the depths used here.
    bytes.append(size_t(bmpSide) * bmpSide * bits / 8, 'x');
    const BenchFile file(bytes);
    Measure(state, size_t(bmpSide) * bmpSide, [&] {
        int32_t width, height;
        benchmark::DoNotOptimize(LoadBmpAsRgb565(file.path, width, height));
    });
}

void EncodePng(benchmark::State& state) {
    const std::vector<uint32_t> ball = Ball32();
    Measure(state, ball.size(), [&] { benchmark::DoNotOptimize(EncodePngToMemory(ball.data(), side, side)); });
}

void MakeTable(benchmark::State& state) {
    const TintParameters tint(200, 128, 60, 160, 100);
    // One item is an entry of the table: a 16-bit pixel can have 65536 values.
    Measure(state, 65536, [&] { benchmark::DoNotOptimize(MakeTintTable(tint, PixelFormat::Rgb565)); });
}

void TintPixels32(benchmark::State& state) {
    std::vector<uint32_t> ball = Ball32();
    const TintParameters tint(129, 128, 128, 128, 128);
    // Works in place without restoring the ball, so each round tints the result of the one before.
    Measure(state, ball.size(), [&] { tint.TintPixels(ball.data(), ball.size()); });
}

void ExportC16(benchmark::State& state) {
    const BenchFile file(MakeSpriteFile(3, {MakeCompressedImage(side, Ball())}));
    MemoryMappedFile mapped;
    mapped.Open(file.path);
    mapped.Seek(6);
    CompressedBitmap bitmap;
    // The header is read once, before the clock starts, and gives the pixel count that sizes the
    // buffer. The rounds time the export alone.
    bitmap.ReadHeader(mapped);
    std::vector<uint32_t> buffer(bitmap.GetPixelCount());
    Measure(state, buffer.size(), [&] { bitmap.ExportRgba(buffer.data(), {}); });
}

void DecideOnDither(benchmark::State& state) {
    std::vector<uint32_t> ball = Ball32();
    DitherFilter filter;
    Measure(state, ball.size(), [&] { filter.Apply(ball, side, side, -1); });
}

void Defringe(benchmark::State& state) {
    const std::vector<uint32_t> ball = Ball32();
    std::vector<uint32_t> pixels;
    DefringeFilter filter;
    Measure(state, ball.size(), [&] {
        // Brings back the untouched ball, so that the filter does not run on its own output. This
        // copy is timed too, but after the first round it reuses the memory that pixels already
        // has.
        pixels = ball;
        filter.Apply(pixels, side, side);
    });
}

// Registration order is the order of the results: the 16-bit copy stands above the 16-bit readers,
// the 32-bit copy above the 32-bit work.
BENCHMARK(CopyOfTheSamePixels);
BENCHMARK(ReadS16);
BENCHMARK(ReadS16AndConvert);
BENCHMARK(ReadC16);
BENCHMARK(AttachBlk);
BENCHMARK(CopyMappedC16);
// Each argument is a bit depth and arrives as state.range(0).
BENCHMARK(ReadBmp)->Arg(8)->Arg(16)->Arg(24)->Arg(32);
BENCHMARK(CopyOfTheSamePixels32);
BENCHMARK(ReadS32);
BENCHMARK(EncodePng);
BENCHMARK(ExportC16);
BENCHMARK(MakeTable);
BENCHMARK(TintPixels32);
BENCHMARK(DecideOnDither);
BENCHMARK(Defringe);

}  // namespace
