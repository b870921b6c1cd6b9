#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "common/Geometry.h"

class ConfigFile;
struct SDL_Window;

// Where the window was and how large, kept in the user's settings from one run to the next. Only a plain window counts:
// neither a full-screen one nor one that is maximised or minimised. All places are those of SDL's desktop, and those of
// the window are its client area.

struct SavedWindowGeometry {
    int32_t x = 0;
    int32_t y = 0;
    int32_t width = 0;
    int32_t height = 0;
    // The display that held it, with its usable area: the desktop without task bars.
    std::string displayName;
    int32_t displayX = 0;
    int32_t displayY = 0;
    int32_t displayWidth = 0;
    int32_t displayHeight = 0;
};

struct DisplayCandidate {
    uint32_t displayId = 0;
    Rect usable;
    std::string name;
};

// Where the window is to open.
struct WindowPlacement {
    uint32_t displayId = 0;
    Rect usable;
    int32_t x = 0;
    int32_t y = 0;
    int32_t width = 0;
    int32_t height = 0;
    bool centre = false;  // in the usable area, rather than at x and y
};

// The setting. When it is off, what was kept before is forgotten.
bool ShouldRememberWindowGeometry(ConfigFile& config);
// False when there is nothing usable.
bool LoadSavedWindowGeometry(const ConfigFile& config, SavedWindowGeometry& geometry);
void SaveWindowGeometry(ConfigFile& config, SDL_Window* window);

// On the display where the window was, if that is still there, and inside its usable area. False without any display.
bool PlaceSavedWindowGeometry(const SavedWindowGeometry& geometry, WindowPlacement& placement);
bool PlaceSavedWindowGeometry(const SavedWindowGeometry& geometry, std::span<const DisplayCandidate> displays,
                              uint32_t primaryDisplay, WindowPlacement& placement);
// Sizes and moves the window so that its borders lie inside the usable area as well.
void ApplyWindowPlacement(SDL_Window* window, const WindowPlacement& placement);
