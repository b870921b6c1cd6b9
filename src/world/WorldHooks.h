#pragma once

#include <cstdint>
#include <functional>

// What the world needs of the program above it.
struct WorldHooks {
    // The bar on the screen while a world is read or written.
    std::function<void()> startReadingProgress = [] {};
    std::function<void()> startWritingProgress = [] {};
    std::function<void(uint32_t steps)> advanceProgress = [](uint32_t) {};
    // Never throws.
    std::function<void()> endProgress = [] {};
    // All texts anew, with those that came with the world, and all that is made from them.
    std::function<void()> refreshTexts = [] {};
};

WorldHooks& GetWorldHooks();
