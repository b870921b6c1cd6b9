#pragma once

#include <array>
#include <cstdint>
#include <vector>

// Up to three keys for one action; 0 is none.
using KeyBinding = std::array<uint8_t, 3>;

// What the user has chosen, as user.cfg and the scripts of the game say. Settings that one place alone asks for stand
// in UserConfig.
struct UserSettings {
    int32_t myScrollFlags = 15;  // 1 at the edges of the screen, 2 by keys, 4 by the middle button, 8 by the wheel
    bool myWindowedEdgeScrolling = false;
    bool myScreenTransitions = false;
    int32_t myMaxFPS = 0;  // frames a second; 0 for as many as the display shows
    std::vector<uint8_t> myScrollUpSpeeds = {1, 2, 4, 8, 16, 32, 64};  // in pixels, tick after tick
    std::vector<uint8_t> myScrollDownSpeeds = {0, 1, 2, 4, 8, 16, 32};
    std::array<uint8_t, 4> myScrollKeys = {37, 39, 38, 40};  // left, right, up, down
    KeyBinding myZoomInKey = {187, 43, 107};
    KeyBinding myZoomOutKey = {189, 109, 0};
    KeyBinding myZoomResetKey = {48, 8, 0};
    KeyBinding mySpeedFasterKey = {33, 0, 0};
    KeyBinding mySpeedSlowerKey = {34, 0, 0};
    KeyBinding mySpeedResetKey = {36, 0, 0};
    bool myItOverrideScripts = true;
    float myOffScreenSounds = 1;  // how far beyond the view agents are heard, in views
    int32_t myZoomSounds = 2;
    bool myResumeSounds = true;
};

inline UserSettings theUserSettings;
