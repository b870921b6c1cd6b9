// Galleries of a large game, and bodies of creatures.

#include <benchmark/benchmark.h>

#include <time.h>

#include <cmath>
#include <filesystem>
#include <fstream>

#include "display/galleries/CreatureGallery.h"
#include "display/galleries/SharedGallery.h"
#include "display/images/CompressedBitmap.h"
#include "display/images/PngCodec.h"
#include "tests/display/SpriteBytes.h"

namespace {

constexpr int fileCount = 3000;

class Folder {
  public:
    // Each Folder uses the same path, so two must not live at once: the end of one would remove
    // the files of the other.
    Folder() : path(std::filesystem::temp_directory_path() / "lantern-bench-galleries") {
        std::filesystem::create_directories(path);
    }
    ~Folder() { std::filesystem::remove_all(path); }
    std::string Write(const std::string& name, const std::string& bytes) const {
        // The stream is a temporary and closes at the end of the statement, so the file is
        // complete when its path is returned.
        std::ofstream(path / name, std::ios::binary) << bytes;
        return path / name;
    }
    const std::filesystem::path path;
};

// A shaded ball on a transparent ground.
std::vector<uint16_t> MakeBall(int32_t side) {
    std::vector<uint16_t> ball;
    for (int32_t y = 0; y < side; ++y)
        for (int32_t x = 0; x < side; ++x) {
            // Distance from the centre as a share of the radius. Side has to be at least 2, since
            // half of it is the divisor.
            const double distance = std::hypot(x - side / 2, y - side / 2) / (side / 2);
            // With side 40, the centre pixel (20, 20) gets 0xF000 and the corner (0, 0), at
            // distance 1.41, gets 0. Inside the ball the value never falls below 0x8000, so no
            // pixel there turns transparent. The last term adds a grain of 0 to 7.
            ball.push_back(distance > 1 ? 0 : uint16_t(0x8000 + 0x7000 * (1 - distance) + ((x * 7 + y * 13) & 7)));
        }
    return ball;
}

// All sprites of a game at once; the last number says whether the files have to be converted first.
void AcquireAll(benchmark::State& state) {
    const Folder folder;
    const std::string file = MakeSpriteFile(state.range(0) ? 0 : 1, std::vector(10, MakePlainImage(40, MakeBall(40))));
    std::vector<std::string> names;
    for (int i = 0; i < fileCount; ++i) names.push_back((folder.path / (std::to_string(i) + ".s16")).string());
    for (auto _ : state) {
        state.PauseTiming();
        // Written anew before each pass, so that no pass finds files which an earlier one has
        // changed.
        for (int i = 0; i < fileCount; ++i) folder.Write(std::to_string(i) + ".s16", file);
        state.ResumeTiming();
        // Declared inside the timed part, so letting go of the galleries is timed too. They are
        // gone before the files are written again.
        std::vector<GalleryShare> galleries;
        for (const std::string& name : names) galleries.push_back(AcquireGallery(name));
    }
    state.SetItemsProcessed(state.iterations() * fileCount);
}
BENCHMARK(AcquireAll)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

// One that is loaded already, as for each new agent.
void AcquireAgain(benchmark::State& state) {
    const Folder folder;
    // These only fill the folder: a lookup that went through its contents would show in the time.
    for (int i = 0; i < fileCount; ++i) folder.Write(std::to_string(i) + ".txt", "");
    const std::string name = folder.Write("ball.s16", MakeSpriteFile(1, {MakePlainImage(40, MakeBall(40))}));
    // Holding this share keeps the gallery in use during the loop, so each further call asks for
    // one that is loaded.
    const GalleryShare gallery = AcquireGallery(name);
    for (auto _ : state) benchmark::DoNotOptimize(AcquireGallery(name));
}
BENCHMARK(AcquireAgain);

// In milliseconds, whatever else the machine does.
double GetProcessorTime() {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) * 1e-6;
}

// "worst" is the longest step: what a birth may hold up the game for.
void BuildBody(benchmark::State& state) {
    const bool isWide = state.range(0) != 0;
    const auto side = int32_t(state.range(1));
    const Folder folder;
    const std::vector<uint16_t> ball = MakeBall(side);
    std::vector<uint32_t> wideBall(ball.size());
    ExpandPixels565(ball.data(), ball.size(), wideBall.data());
    const SpriteImage image =
        isWide ? SpriteImage{uint16_t(side), uint16_t(side), EncodePngToMemory(wideBall.data(), side, side)}
               : MakeCompressedImage(uint16_t(side), ball);
    // The head file has 576 images and a limb file 16, so part 0 brings far more work than any
    // other part.
    const std::string head = folder.Write("head", MakeSpriteFile(isWide ? 4 : 3, std::vector(576, image)));
    const std::string limb = folder.Write("limb", MakeSpriteFile(isWide ? 4 : 3, std::vector(16, image)));
    double worst = 0, steps = 0;
    for (auto _ : state) {
        state.PauseTiming();
        CreatureGallery creature(folder.path.string() + "/", 1, "a");
        for (size_t part = 0; part < CreatureGallery::PartCount; ++part) {
            Gallery& gallery = creature.GetPart(part);
            const std::string& file = part == 0 ? head : limb;
            // The loader has to suit the file: mapped PNG images were written as kind 4,
            // compressed ones as kind 3.
            isWide ? gallery.LoadPng32Mapped(file) : gallery.InitBitmaps(file);
        }
        state.ResumeTiming();
        CreatureGallery::FirstImages firstImages;
        // Starts again in each pass, while worst does not: the counters show the steps of the last
        // pass but the longest step of them all.
        steps = 0;
        while (!creature.HasEnded()) {
            const double start = GetProcessorTime();
            // Each call does a part of the work, and firstImages carries over from one call to the
            // next until the creature says it has ended.
            creature.AddCompressedCreature("a.c16", 1, firstImages);
            worst = std::max(worst, GetProcessorTime() - start);
            ++steps;
        }
    }
    state.counters["worst"] = worst;
    state.counters["steps"] = steps;
}
BENCHMARK(BuildBody)->Args({0, 50})->Args({1, 50})->Args({1, 150})->Unit(benchmark::kMillisecond);

}  // namespace
