#include "agents/Agent.h"

void Agent::MoveFree() {
    if (resting || TestAttributes(SufferCollisions)) return;
    Vector2 motion = velocity;
    if (TestAttributes(SufferPhysics)) {
        motion.y += gravity / 2;
        velocity.y += gravity;
    }
    onFloor = false;
    if (motion != Vector2()) MoveCoreTo(corePosition + motion);
}

void Agent::MoveFloating() {
    floatOffset = floatOffset + velocity;
    UpdateFloatingPosition();
}

void Agent::MoveInCabin() {}
