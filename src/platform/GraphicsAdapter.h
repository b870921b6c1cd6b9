#pragma once

#include <cstdint>
#include <string>

namespace platform {

// In bytes; all zero when nothing is known.
struct AdapterMemoryInfo {
    uint64_t dedicatedVideoMemory = 0;
    uint64_t budget = 0;
    uint64_t currentUsage = 0;
    bool valid = false;  // found through the renderer's own device
    bool unifiedMemory = false;
};

// The display engines size their texture caches from this. Driver and device are the names that SDL gives; the system
// lists its graphics cards in the directory.
AdapterMemoryInfo DescribeGraphicsAdapter(const std::string& driver, const std::string& device,
                                          const std::string& cardDirectory = "/sys/class/drm");

}  // namespace platform
