#pragma once

#include <string>
#include <vector>

// A number, or any out of a range.
struct MusicRange {
    float Draw() const;

    float base = 0;
    float range = 0;
};

// One of the repeats that an effect makes of a wave.
struct MusicEffectStage {
    struct Values {
        float volume;
        float pan;
        float delay;  // in seconds until the next stage
    };
    Values Draw(float beatLength) const;

    MusicRange volume{1};
    MusicRange pan;
    MusicRange delay{1};
    bool delayInBeats = true;
};

// Plays a wave several times, one stage after the other.
struct MusicEffect {
    std::string name;
    std::vector<MusicEffectStage> stages;
};
