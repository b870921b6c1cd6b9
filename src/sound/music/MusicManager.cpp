#include "sound/music/MusicManager.h"

// Nobody makes a music manager: there are no tracks.

class MusicTrack {};

MusicManager::~MusicManager() = default;

bool MusicManager::Write(QuillarksArchive&) const {
    return true;
}
bool MusicManager::Read(QuillarksArchive&) {
    return true;
}

void MusicManager::Update() {}

void MusicManager::Reset() {}

const std::string& MusicManager::GetCurrentTrackName() const {
    static const std::string none;
    return none;
}
