/*
 * Keeps what a script describes and finds it by name, where the first match wins and null means no
 * match.
 */
#include "sound/music/MusicScore.h"

#include "sound/music/MusicEffect.h"
#include "sound/music/MusicTrack.h"

namespace {

template <typename Item>
Item* FindByName(const std::vector<std::unique_ptr<Item>>& items, std::string_view name) {
    for (const auto& item : items)
        if (IsSameMusicName(item->name, name)) return item.get();
    return nullptr;
}

}  // namespace

MusicScore::MusicScore() = default;
MusicScore::~MusicScore() = default;

float* MusicScore::FindVariable(std::string_view variableName, bool isToBeSet) {
    // A script can read these two but not set them: with isToBeSet the search goes straight to the
    // base class.
    if (!isToBeSet && variableName == "Mood") return &mood;
    if (!isToBeSet && variableName == "Threat") return &threat;
    return MusicUpdatable::FindVariable(variableName, isToBeSet);
}

MusicTrack* MusicScore::FindTrack(std::string_view trackName) const {
    return FindByName(tracks, trackName);
}

const MusicEffect* MusicScore::FindEffect(std::string_view effectName) const {
    return FindByName(effects, effectName);
}

// Numbers count from 0: the names "a", "b", "a" give 0, 1, 0.
int32_t MusicScore::GetWaveNumber(std::string_view waveName) {
    for (size_t i = 0; i < waves.size(); ++i)
        if (IsSameMusicName(waves[i], waveName)) return int32_t(i);
    waves.emplace_back(waveName);
    return int32_t(waves.size() - 1);
}

// Destroys the tracks, so pointers to them must be gone by now. The mood and the threat stay.
void MusicScore::Clear() {
    tracks.clear();
    effects.clear();
    waves.clear();
}
