#pragma once

#include <cstdint>

#include "common/Geometry.h"

class QuillarksArchive;

// An angle in radians, clockwise from north, with the unit vector that points there (y grows downwards). Set keeps the
// angle from 0 up to a whole turn.
struct Heading {
    void Set(float radians);
    bool operator==(const Heading&) const = default;

    float angle = 0;
    Vector2 direction = {-4.371139e-8f, -1};
};

// How an agent turns, and moves along and across its facing; and the circle that counts as its presence for others.
struct MotionRecord {
    // The next turn and the velocities along the facing, after damping.
    void Advance();
    // The velocity in the world that belongs to those along and across the facing, and back.
    Vector2 GetWorldVelocity() const;
    void SetWorldVelocity(Vector2 velocity);
    // The number of the rotation, from north on, whose sprites show the facing best.
    int32_t GetRotationIndex() const;

    void Write(QuillarksArchive& archive) const;
    void Read(QuillarksArchive& archive);
    bool operator==(const MotionRecord&) const = default;

    Heading angularVelocity;     // in a tick; above half a turn it turns the other way
    float sidewaysVelocity = 0;  // to the left
    float forwardVelocity = 0;
    Heading facing;
    Vector2 presenceCentre;
    float presenceRadius = 0;
    Heading viewArc = {0.7853982f, {0.70710677f, -0.70710677f}};
    int32_t rotationCount = 12;
    int32_t spritesPerRotation = 8;
    float angularDamping = 0;  // from 0 to 1, what is lost in a tick
    float sidewaysDamping = 0;
    float forwardDamping = 0;
};
