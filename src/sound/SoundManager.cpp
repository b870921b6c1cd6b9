#include "sound/SoundManager.h"

// Nobody makes a sound manager: the engine is silent, and there is nothing to update or to stop.

class SampleCache {};
class SoundChannel {};

SoundManager::~SoundManager() = default;

void SoundManager::Update() {}

void SoundManager::StopAll() {}

void SoundManager::Mute() {}

void SoundManager::Unmute() {}
