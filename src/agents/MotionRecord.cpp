/*
 * Keeps an agent's facing, its turning and its velocities along and across the facing, and
 * converts those to and from world axes. Advance makes one tick's step: it turns by the present
 * angular velocity first and damps afterwards, so damping shows only in the next tick. Angles pass
 * through Heading::Set, which keeps angle and unit vector in step.
 */
#include "agents/MotionRecord.h"

#include <cmath>
#include <numbers>

#include "common/Numbers.h"
#include "persistence/QuillarksArchive.h"

namespace {

constexpr float halfTurn = std::numbers::pi_v<float>;
constexpr float wholeTurn = 2 * halfTurn;

float LimitToOneTurn(float radians) {
    constexpr float manyTurns = 1000 * wholeTurn;
    if (!std::isfinite(radians)) return 0;
    // Huge angles are cut down first. The loops below would take very long, or never end once a
    // whole turn is too small to change the float.
    if (std::abs(radians) > manyTurns) radians = std::fmod(radians, wholeTurn);
    while (radians >= wholeTurn) radians -= wholeTurn;
    while (radians < 0) radians += wholeTurn;
    // The sum with a very small angle is a whole turn again.
    return radians < wholeTurn ? radians : 0;
}

}  // namespace

void Heading::Set(float radians) {
    angle = LimitToOneTurn(radians);
    // Turns clockwise from north into counterclockwise from east. The minus before the sine is
    // there because y grows downwards: 0 radians gives about (0, -1).
    const float fromEast = halfTurn / 2 - (std::isfinite(radians) ? radians : 0);
    direction = {std::cos(fromEast), -std::sin(fromEast)};
}

void MotionRecord::Advance() {
    facing.Set(LimitToOneTurn(facing.angle + angularVelocity.angle));
    // Above half a turn, the angle stands for a turn the other way and must be damped as a
    // negative one. At a damping of 0.5, 350 degrees is -10, becomes -5 and is kept as 355.
    const float turn = angularVelocity.angle <= halfTurn ? angularVelocity.angle : angularVelocity.angle - wholeTurn;
    angularVelocity.Set(LimitToOneTurn(turn * (1 - angularDamping)));
    sidewaysVelocity *= 1 - sidewaysDamping;
    forwardVelocity *= 1 - forwardDamping;
}

// Facing north, a forward velocity of 3 and a sideways one of 1 give (-1, -3): up and to the left.
Vector2 MotionRecord::GetWorldVelocity() const {
    const float sine = std::sin(facing.angle);
    const float cosine = std::cos(facing.angle);
    return {forwardVelocity * sine - sidewaysVelocity * cosine, -forwardVelocity * cosine - sidewaysVelocity * sine};
}

void MotionRecord::SetWorldVelocity(Vector2 velocity) {
    const float sine = std::sin(facing.angle);
    const float cosine = std::cos(facing.angle);
    forwardVelocity = velocity.x * sine - velocity.y * cosine;
    sidewaysVelocity = -velocity.x * cosine - velocity.y * sine;
}

int32_t MotionRecord::GetRotationIndex() const {
    // Adding a half rounds to the nearest rotation. Of 12 rotations, 350 degrees gives 11.67,
    // rounds to 12 and wraps to 0, which is north.
    const int32_t index = TruncateToInteger(std::floor(facing.angle / wholeTurn * float(rotationCount) + 0.5f));
    return index == rotationCount ? 0 : index;
}

void MotionRecord::Write(QuillarksArchive& archive) const {
    archive.Write(angularVelocity);
    archive.Write(sidewaysVelocity);
    archive.Write(forwardVelocity);
    archive.Write(facing);
    archive.Write(presenceCentre);
    archive.Write(presenceRadius);
    archive.Write(viewArc);
    archive.Write(rotationCount);
    archive.Write(spritesPerRotation);
    archive.Write(angularDamping);
    archive.Write(sidewaysDamping);
    archive.Write(forwardDamping);
}

// The order must stay that of Write, since the values are read one after another.
void MotionRecord::Read(QuillarksArchive& archive) {
    archive.Read(angularVelocity);
    archive.Read(sidewaysVelocity);
    archive.Read(forwardVelocity);
    archive.Read(facing);
    archive.Read(presenceCentre);
    archive.Read(presenceRadius);
    archive.Read(viewArc);
    archive.Read(rotationCount);
    archive.Read(spritesPerRotation);
    archive.Read(angularDamping);
    archive.Read(sidewaysDamping);
    archive.Read(forwardDamping);
}
