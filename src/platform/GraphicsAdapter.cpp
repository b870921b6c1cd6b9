/*
 * Reads the size and use of video memory from small number files below a directory of graphics
 * cards. It answers with numbers only when exactly one card there reports a size. Devices that
 * draw on the processor are sorted out by name first, or they would be credited with the memory of
 * a card that they do not use.
 */
#include "platform/GraphicsAdapter.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <string_view>

namespace fs = std::filesystem;

namespace platform {

namespace {

// Devices that draw on the processor.
bool IsSoftware(const std::string& driver, std::string device) {
    std::transform(device.begin(), device.end(), device.begin(),
                   [](char letter) { return letter >= 'A' && letter <= 'Z' ? char(letter + 32) : letter; });
    const auto hasName = [&](std::string_view name) { return device.find(name) != std::string::npos; };
    return driver == "software" || hasName("llvmpipe") || hasName("lavapipe") || hasName("softpipe");
}

// Gives 0 for a file that is missing or does not begin with a number; a card whose total is 0 is
// then not counted.
uint64_t ReadNumber(const fs::path& path) {
    uint64_t number = 0;
    std::ifstream(path) >> number;
    return number;
}

}  // namespace

AdapterMemoryInfo DescribeGraphicsAdapter(const std::string& driver, const std::string& device,
                                          const std::string& cardDirectory) {
    AdapterMemoryInfo info;
    if (IsSoftware(driver, device)) return info;
    int cards = 0;
    std::error_code error;
    for (fs::directory_iterator entry(cardDirectory, error), end; !error && entry != end; entry.increment(error)) {
        // "card0", but not its outputs, such as "card0-DP-1".
        const std::string name = entry->path().filename();
        // From position 4 on only digits may follow: "card0-DP-1" falls out at its "-" in position
        // 5.
        if (!name.starts_with("card") || name.find_first_not_of("0123456789", 4) != std::string::npos) continue;
        const uint64_t total = ReadNumber(entry->path() / "device/mem_info_vram_total");
        if (total == 0) continue;
        ++cards;
        info.dedicatedVideoMemory = info.budget = total;
        info.currentUsage = ReadNumber(entry->path() / "device/mem_info_vram_used");
    }
    // With several cards nobody knows which one draws.
    return cards == 1 ? info : AdapterMemoryInfo{};
}

}  // namespace platform
