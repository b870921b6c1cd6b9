#include <algorithm>

#include "agents/Agent.h"

void Agent::AdvanceRotation() {
    motion.Advance();
    velocity = motion.GetWorldVelocity();
    ShowFacing();
}

void Agent::ShowFacing() {
    ShowPose(motion.GetRotationIndex() * motion.spritesPerRotation, 0);
}

void Agent::UpdatePresence() {
    motion.presenceRadius = std::min(width, height) / 2;
    motion.presenceCentre = {position.x + width / 2, position.y + height - motion.presenceRadius};
    motion.SetWorldVelocity(velocity);
}

void Agent::CollideWithPresences() {}
