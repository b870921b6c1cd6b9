#include "agents/Agent.h"

// Without a sound manager nothing is heard, and nothing is kept for later.

void Agent::PlaySoundToken(uint32_t, int32_t) {}

bool Agent::GetSoundPlacement(int32_t&, int32_t&) const {
    return false;
}

void Agent::PlayControlledSound(const std::string&, bool) {}

void Agent::StopControlledSound(bool) {
    soundHandle = -1;
    soundName.clear();
    soundLoops = false;
}

void Agent::UpdateControlledSound() {}
