#include "sound/music/MusicManager.h"

// Nobody makes a music manager: there are no tracks.

class MusicTrack {};

void MusicManager::Update() {}

void MusicManager::Reset() {}

const std::string& MusicManager::GetCurrentTrackName() const {
    static const std::string none;
    return none;
}
