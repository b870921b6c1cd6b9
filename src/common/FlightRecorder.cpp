#include "common/FlightRecorder.h"

#include <atomic>
#include <cstdio>
#include <mutex>

#include "common/ErrorReport.h"
#include "platform/Files.h"

namespace {

constexpr char fileName[] = "quillarks_engine_logfile.txt";
constexpr size_t longestLine = 4094;

// The network module logs from threads of its own. A line may itself make another one: the description of the system in
// the header comes from parts of the engine that may have something to report.
std::recursive_mutex guard;
std::FILE* file = nullptr;
std::string directory;

// Whoever wants to see how the engine starts puts a file of this name beside the game.
std::atomic<int32_t> mask = platform::GetFileInfo("logtastic")
                                ? FlightRecorder::Error | FlightRecorder::Shutdown | FlightRecorder::Startup
                                : FlightRecorder::Error;

}  // namespace

int32_t FlightRecorder::GetMask() {
    return mask;
}

void FlightRecorder::SetMask(int32_t newMask) {
    mask = newMask;
}

void FlightRecorder::SetDirectory(const std::string& newDirectory) {
    const std::lock_guard lock(guard);
    directory = newDirectory;
}

void FlightRecorder::Write(std::string_view format, std::span<const FormatArgument> arguments) {
    const std::lock_guard lock(guard);
    if (!file) {
        file = std::fopen(platform::ResolvePath(directory + fileName).c_str(), "ae");
        if (!file) {
            std::fprintf(stderr, "Failed to make flight recorder file %s", fileName);
            return;
        }
        Log(Always, "----------------------------------------------------");
        Log(Always, "%s", "LOG STARTED " + GetSystemDescription());
        Log(Always, "");
    }
    std::string line;
    if (!FormatInto(line, format, arguments)) line = "Log message formatting failed";
    if (line.size() > longestLine) line.resize(longestLine);
    line += '\n';
    std::fwrite(line.data(), 1, line.size(), file);
    platform::FlushToDisk(file);
}

void FlightRecorder::Close() {
    const std::lock_guard lock(guard);
    if (!file) return;
    Log(Always, "");
    Log(Always, "%s", "LOG ENDED " + GetSystemDescription());
    std::fclose(file);
    file = nullptr;
}
