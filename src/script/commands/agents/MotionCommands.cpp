/*
 * Sets and reports how an agent turns and how it moves along and across its facing. Nearly
 * everything is kept in the agent's motion record. Angles come in as fractions of a turn, are held
 * as a Heading in radians, and are divided by wholeTurn again on the way out. Velocities and
 * dampings share one setter each, which is told by a pointer to the member which field to write.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "agents/Agent.h"
#include "script/commands/Handlers.h"

// Turning, and moving along the facing.
namespace {

// --- Angles are fractions of a whole turn for scripts, clockwise from north ---

constexpr float wholeTurn = 2 * std::numbers::pi_v<float>;

// Turns a fraction into radians, so 0.25 becomes half of pi. Besides the angle, the Heading has a
// direction, which VECX and VECY read.
Heading FetchHeading(ZELKMachine& machine) {
    Heading heading;
    heading.Set(machine.FetchFloat() * wholeTurn);
    return heading;
}

void Command_AVEL(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    // Kept as a Heading like the other angles, so the speed of turning is also a fraction of a
    // turn to scripts.
    target->motion.angularVelocity = FetchHeading(machine);
}
float FloatRV_AVEL(ZELKMachine& machine) {
    return GetTarget(machine)->motion.angularVelocity.angle / wholeTurn;
}
void Command_SPIN(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->motion.facing = FetchHeading(machine);
    // Has to follow the new facing, for the presence is brought up to date with it. AVEL and VARC
    // leave the facing alone and do without this.
    target->UpdatePresence();
}
float FloatRV_SPIN(ZELKMachine& machine) {
    return GetTarget(machine)->motion.facing.angle / wholeTurn;
}
void Command_VARC(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->motion.viewArc = FetchHeading(machine);
}
float FloatRV_VARC(ZELKMachine& machine) {
    return GetTarget(machine)->motion.viewArc.angle / wholeTurn;
}

float FloatRV_ANGL(ZELKMachine& machine) {
    const Vector2 centre = GetTarget(machine)->motion.presenceCentre;
    const Vector2 way = FetchVector(machine) - centre;
    // A point right on the centre lies in no direction, and 0 is given for it.
    if (way == Vector2()) return 0;
    // What is no number counts as straight up.
    const float angle = std::atan2(way.x, -way.y);
    // The arguments of atan2 above are swapped and y is negated, so that the angle starts at north
    // and grows clockwise while y grows downwards. A point 10 to the right gives atan2(10, 0), a
    // quarter turn, and the script reads 0.25. The Heading puts the angle into the same form as
    // those that other words report.
    Heading heading;
    heading.Set(angle);
    return heading.angle / wholeTurn;
}
// They need a target, though they do not look at it.
float FloatRV_VECX(ZELKMachine& machine) {
    GetTarget(machine);
    return FetchHeading(machine).direction.x;
}
float FloatRV_VECY(ZELKMachine& machine) {
    GetTarget(machine);
    return FetchHeading(machine).direction.y;
}

// --- Velocities along and across the facing, and what is lost of them ---

void SetMotion(ZELKMachine& machine, float MotionRecord::*field) {
    // Takes the number as it is, with no limits; dampings go through SetDamping instead.
    const auto target = GetTarget(machine);
    target->motion.*field = machine.FetchFloat();
}
void Command_FVEL(ZELKMachine& machine) {
    SetMotion(machine, &MotionRecord::forwardVelocity);
}
float FloatRV_FVEL(ZELKMachine& machine) {
    return GetTarget(machine)->motion.forwardVelocity;
}
void Command_SVEL(ZELKMachine& machine) {
    SetMotion(machine, &MotionRecord::sidewaysVelocity);
}
float FloatRV_SVEL(ZELKMachine& machine) {
    return GetTarget(machine)->motion.sidewaysVelocity;
}

void SetDamping(ZELKMachine& machine, float MotionRecord::*field) {
    const auto target = GetTarget(machine);
    const float damping = machine.FetchFloat();
    // Keeps damping within 0 to 1: 1.7 becomes 1 and -0.2 becomes 0. What is no number fails the
    // comparison and becomes 0 too.
    target->motion.*field = damping > 0 ? std::min(damping, 1.0f) : 0;
}
void Command_ADMP(ZELKMachine& machine) {
    SetDamping(machine, &MotionRecord::angularDamping);
}
float FloatRV_ADMP(ZELKMachine& machine) {
    return GetTarget(machine)->motion.angularDamping;
}
void Command_FDMP(ZELKMachine& machine) {
    SetDamping(machine, &MotionRecord::forwardDamping);
}
float FloatRV_FDMP(ZELKMachine& machine) {
    return GetTarget(machine)->motion.forwardDamping;
}
void Command_SDMP(ZELKMachine& machine) {
    SetDamping(machine, &MotionRecord::sidewaysDamping);
}
float FloatRV_SDMP(ZELKMachine& machine) {
    return GetTarget(machine)->motion.sidewaysDamping;
}

void Command_ROTN(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const int32_t spritesPerRotation = machine.FetchInteger();
    // The first operand waits in a variable until the second has been read, so an error in
    // fetching the second leaves both fields as they were.
    target->motion.rotationCount = machine.FetchInteger();
    target->motion.spritesPerRotation = spritesPerRotation;
}

const RegisterHandlers registration = {
    {"AVEL", Command_AVEL}, {"AVEL", FloatRV_AVEL}, {"SPIN", Command_SPIN}, {"SPIN", FloatRV_SPIN},
    {"VARC", Command_VARC}, {"VARC", FloatRV_VARC}, {"ANGL", FloatRV_ANGL}, {"VECX", FloatRV_VECX},
    {"VECY", FloatRV_VECY}, {"FVEL", Command_FVEL}, {"FVEL", FloatRV_FVEL}, {"SVEL", Command_SVEL},
    {"SVEL", FloatRV_SVEL}, {"ADMP", Command_ADMP}, {"ADMP", FloatRV_ADMP}, {"FDMP", Command_FDMP},
    {"FDMP", FloatRV_FDMP}, {"SDMP", Command_SDMP}, {"SDMP", FloatRV_SDMP}, {"ROTN", Command_ROTN},
};

}  // namespace
