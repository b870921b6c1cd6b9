/*
 * Times path lookup and directory listing in a folder of 5,000 pictures, with names spelled
 * exactly, in other letter case, or not there at all. GetImages builds the folder on first use and
 * shares it among the benchmarks; it is removed when the program ends.
 */
#include "platform/Files.h"

#include <benchmark/benchmark.h>
#include <stdlib.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <thread>

namespace fs = std::filesystem;

namespace {

// An images directory of a large game.
class ImagesDirectory {
  public:
    ImagesDirectory() {
        char name[] = "/tmp/lantern-bench-XXXXXX";
        // mkdtemp writes the final name into the array itself, which is why name is not a pointer
        // to a literal.
        path = mkdtemp(name);
        fs::create_directories(path + "/Game/Images");
        // Each stream is a temporary that creates an empty file and closes it at once.
        for (int i = 0; i < 5000; ++i) std::ofstream(path + "/Game/Images/Picture" + std::to_string(i) + ".C16");
        fs::create_directories(path + "/Game/My Worlds/Pond/Images");
        std::ofstream(path + "/Game/My Worlds/Pond/Images/Picture.C16");
        platform::SetForeignDirectories({path + "/Game/My Worlds/"});
        // A listing is kept only when the directory has been left alone for a moment.
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    ~ImagesDirectory() { fs::remove_all(path); }
    std::string path;
};

const std::string& GetImages() {
    static const ImagesDirectory images;
    return images.path;
}

void Resolve(benchmark::State& state, const char* name) {
    // Joined before the loop, so that only the lookup is timed.
    const std::string path = GetImages() + name;
    for (auto _ : state) benchmark::DoNotOptimize(platform::ResolvePath(path));
}
BENCHMARK_CAPTURE(Resolve, exact, "/Game/Images/Picture2500.C16");
BENCHMARK_CAPTURE(Resolve, letterCase, "/Game/Images/picture2500.c16");
BENCHMARK_CAPTURE(Resolve, letterCaseOfAll, "/game/images/picture2500.c16");
BENCHMARK_CAPTURE(Resolve, missing, "/Game/Images/picture2500.s32");
BENCHMARK_CAPTURE(Resolve, exactInWorld, "/Game/My Worlds/Pond/Images/Picture.C16");
BENCHMARK_CAPTURE(Resolve, missingInWorld, "/Game/My Worlds/Pond/Images/picture.s32");
BENCHMARK_CAPTURE(Resolve, missingFolderInWorld, "/Game/My Worlds/Pond/Sounds/frog.wav");

void List(benchmark::State& state, const char* pattern) {
    const std::string directory = GetImages() + "/game/images";
    for (auto _ : state) benchmark::DoNotOptimize(platform::ListDirectory(directory, pattern));
}
// Apart from letter case this fits Picture250 and Picture2500 to Picture2509: 11 files of 5,000.
BENCHMARK_CAPTURE(List, few, "picture250*.c16");
BENCHMARK_CAPTURE(List, all, "*");

}  // namespace
