#include "sound/SoundManager.h"

// Nobody makes a sound manager: the engine is silent, and there is nothing to update or to stop.

class SampleCache {};
class SoundChannel {};

SoundManager::~SoundManager() = default;

void SoundManager::Update() {}

void SoundManager::StopAll() {}

void SoundManager::Mute() {}

void SoundManager::Unmute() {}

SoundSample* SoundManager::FindOrLoadSample(const std::string&) {
    return nullptr;
}

void SoundManager::PlaySound(const std::string&, int32_t, int32_t, int32_t) {}

SoundHandle SoundManager::StartChannel(SoundSample&, int32_t, int32_t, bool, bool, uint32_t) {
    return NoSound;
}

void SoundManager::SetChannelVolumeAndPan(SoundHandle, int32_t, int32_t) {}

void SoundManager::StopChannel(SoundHandle) {}

void SoundManager::FadeOut(SoundHandle) {}

bool SoundManager::IsChannelPlaying(SoundHandle) const {
    return false;
}
