#include "sound/music/MusicEffect.h"

#include "common/Random.h"

float MusicRange::Draw() const {
    return range == 0 ? base : RandomFloat(base, base + range);
}

// In this order: a seeded run draws the same numbers again.
MusicEffectStage::Values MusicEffectStage::Draw(float beatLength) const {
    const float drawnVolume = volume.Draw();
    const float drawnPan = pan.Draw();
    const float drawnDelay = delay.Draw();
    return {drawnVolume, drawnPan, delayInBeats ? drawnDelay * beatLength : drawnDelay};
}
