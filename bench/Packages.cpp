/*
 * Times how PrayManager scans a folder of package files, first with a new manager in each round,
 * then with one that has already scanned the same files. Both benchmarks take their managers from
 * one function, and the folder behind them is written on first use and removed when the process
 * ends.
 */
#include <benchmark/benchmark.h>
#include <stdlib.h>

#include <filesystem>

#include "common/pray/PrayManager.h"

namespace fs = std::filesystem;

namespace {

// As a player may have them: 500 packages of 10 chunks.
class PackageFolder {
  public:
    PackageFolder() {
        char name[] = "/tmp/lantern-bench-XXXXXX";
        // mkdtemp fills in the X characters in place, so name has to be a writable array.
        path = mkdtemp(name);
        PrayManager writer;
        for (int file = 0; file < 500; ++file) {
            const std::string number = std::to_string(file);
            for (int chunk = 0; chunk < 10; ++chunk)
                writer.AddChunkToFile(number + "." + std::to_string(chunk), chunk == 0 ? "AGNT" : "FILE",
                                      path + "/package" + number + ".agents", std::string(1000, 'x'));
        }
    }
    ~PackageFolder() { fs::remove_all(path); }
    std::string path;
};

PrayManager MakeManager() {
    static const PackageFolder folder;
    PrayManager packages;
    packages.resourceDirectories = {folder.path};
    packages.SetFileExtensions({"agents"});
    return packages;
}

void FirstPackageScan(benchmark::State& state) {
    // Writes the folder before the clock starts; otherwise the first round would pay for 5,000
    // chunks.
    MakeManager();
    for (auto _ : state) MakeManager().Refresh();
}
BENCHMARK(FirstPackageScan)->Unit(benchmark::kMillisecond);

void RefreshOfUnchangedPackages(benchmark::State& state) {
    PrayManager packages = MakeManager();
    packages.Refresh();
    for (auto _ : state) packages.Refresh();
}
BENCHMARK(RefreshOfUnchangedPackages)->Unit(benchmark::kMillisecond);

}  // namespace
