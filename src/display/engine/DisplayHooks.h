#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

class Bitmap;

// What the display engine needs of the program above it.
struct DisplayHooks {
    std::function<std::string()> buildWindowTitle = [] { return std::string(); };
    // In milliseconds. Shaders move with the world, and stand still when it does.
    std::function<uint64_t()> getWorldTime = [] { return uint64_t(0); };
    // The main camera has to take the new size of the screen.
    std::function<void()> viewResized = [] {};
    // It has to draw everything anew.
    std::function<void()> redrawView = [] {};
    // All images of a gallery file. May throw.
    std::function<std::vector<std::shared_ptr<Bitmap>>(const std::string& path)> loadImages = [](const std::string&) {
        return std::vector<std::shared_ptr<Bitmap>>();
    };
};

DisplayHooks& GetDisplayHooks();
