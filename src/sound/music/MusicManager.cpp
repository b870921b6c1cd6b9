#include "sound/music/MusicManager.h"

// No music file has tracks yet: the program goes on without layered music.

class MusicTrack {};

MusicManager::MusicManager() = default;
MusicManager::~MusicManager() = default;

bool MusicManager::Write(QuillarksArchive&) const {
    return true;
}
bool MusicManager::Read(QuillarksArchive&) {
    return true;
}

bool MusicManager::LoadScrambled() {
    return false;
}

void MusicManager::Update() {}

void MusicManager::Reset() {}

const std::string& MusicManager::GetCurrentTrackName() const {
    static const std::string none;
    return none;
}
