#pragma once

#include <cstdint>

// How the world's author wants the engine to behave: by game variables of the world, by commands, and by the keys for
// authors.
struct AuthorSettings {
    int32_t myPlaneForLines = 9998;
    int32_t myCreaturePickupStatus = 0;
    bool myPlayAllSoundsAtMaximumLevel = false;
    bool mySkeletonUpdateDoubleSpeed = false;
    bool myUseMidiMusicSystem = false;
    float myPortLineWarnDistance = 600;
    float myPortLineSnapDistance = 800;
    bool myShowAttentionHighlight = false;
    uint32_t myPermissionHighlight = 0;  // marks the agents to which creatures may do this
    bool myDisplayRendering = true;      // WOLF
    bool myAutokill = false;             // agents whose scripts fail are killed without asking
};

inline AuthorSettings theAuthorSettings;
