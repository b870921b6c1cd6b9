#include <algorithm>
#include <cmath>
#include <numbers>

#include "agents/Agent.h"
#include "creature/language/Voice.h"
#include "script/commands/Handlers.h"

// Turning and moving along the facing, the solid core of agents, and their voice.
namespace {

// --- Angles are fractions of a whole turn for scripts, clockwise from north ---

constexpr float WholeTurn = 2 * std::numbers::pi_v<float>;

Heading FetchHeading(ZELKMachine& machine) {
    Heading heading;
    heading.Set(machine.FetchFloat() * WholeTurn);
    return heading;
}

void Command_AVEL(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->motion.angularVelocity = FetchHeading(machine);
}
float FloatRV_AVEL(ZELKMachine& machine) {
    return GetTarget(machine)->motion.angularVelocity.angle / WholeTurn;
}
void Command_SPIN(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->motion.facing = FetchHeading(machine);
    target->UpdatePresence();
}
float FloatRV_SPIN(ZELKMachine& machine) {
    return GetTarget(machine)->motion.facing.angle / WholeTurn;
}
void Command_VARC(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->motion.viewArc = FetchHeading(machine);
}
float FloatRV_VARC(ZELKMachine& machine) {
    return GetTarget(machine)->motion.viewArc.angle / WholeTurn;
}

float FloatRV_ANGL(ZELKMachine& machine) {
    const Vector2 centre = GetTarget(machine)->motion.presenceCentre;
    const Vector2 way = FetchVector(machine) - centre;
    if (way == Vector2()) return 0;
    // What is no number counts as straight up.
    const float angle = std::atan2(way.x, -way.y);
    Heading heading;
    heading.Set(angle);
    return heading.angle / WholeTurn;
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
    target->motion.rotationCount = machine.FetchInteger();
    target->motion.spritesPerRotation = spritesPerRotation;
}

// --- The core ---

void Command_DCOR(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->showsCore = machine.FetchInteger() != 0;
}

// Top, bottom, left, right; either of two sides may come first.
FloatRect FetchCore(ZELKMachine& machine) {
    FloatRect core;
    core.top = machine.FetchFloat();
    core.bottom = machine.FetchFloat();
    core.left = machine.FetchFloat();
    core.right = machine.FetchFloat();
    return core;
}
void Command_CORE(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->SetCoreRectangle(FetchCore(machine));
}
void StringRV_CORE(ZELKMachine& machine, std::string& text) {
    const FloatRect core = GetTarget(machine)->coreRectangle;
    text = FormatText("%g %g %g %g", core.top, core.bottom, core.left, core.right);
}
int32_t IntegerRV_TCOR(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const FloatRect tested = FetchCore(machine);
    const FloatRect present = target->coreRectangle;
    target->SetCoreRectangle(tested);
    const bool fits = target->TestCurrentPosition(true);
    target->SetCoreRectangle(present);
    return fits;
}

// --- Voice ---

void Command_VOIS(ZELKMachine& machine) {
    const std::string name = machine.FetchString();
    Voice& voice = GetTarget(machine)->GetVoice();
    if (!voice.Load(name)) voice.Load("DefaultVoice");
}
void StringRV_VOIS(ZELKMachine& machine, std::string& text) {
    const auto target = GetTarget(machine);
    text = target->voice ? target->voice->GetName() : "";
}
void Command_VOIC(ZELKMachine& machine) {
    const int32_t genus = machine.FetchInteger() & 255;
    const int32_t sex = machine.FetchInteger() & 255;
    const int32_t lifeStage = machine.FetchInteger() & 255;
    GetTarget(machine)->GetVoice().SetCreatureVoice(genus, sex, lifeStage);
}
void Command_SEZZ(ZELKMachine& machine) {
    const std::string text = machine.FetchString();
    GetTarget(machine)->Speak(text);
}

// --- Another script of the owner ---

void Command_CALL(ZELKMachine& machine) {
    const auto owner = GetOwner(machine);
    const int32_t event = machine.FetchInteger();
    const ZELKVar first = machine.FetchValue();
    const ZELKVar second = machine.FetchValue();
    owner->CallScript(event, first, second);
}

const RegisterHandlers registration = {
    {"AVEL", Command_AVEL}, {"AVEL", FloatRV_AVEL},  {"SPIN", Command_SPIN},  {"SPIN", FloatRV_SPIN},
    {"VARC", Command_VARC}, {"VARC", FloatRV_VARC},  {"ANGL", FloatRV_ANGL},  {"VECX", FloatRV_VECX},
    {"VECY", FloatRV_VECY}, {"FVEL", Command_FVEL},  {"FVEL", FloatRV_FVEL},  {"SVEL", Command_SVEL},
    {"SVEL", FloatRV_SVEL}, {"ADMP", Command_ADMP},  {"ADMP", FloatRV_ADMP},  {"FDMP", Command_FDMP},
    {"FDMP", FloatRV_FDMP}, {"SDMP", Command_SDMP},  {"SDMP", FloatRV_SDMP},  {"ROTN", Command_ROTN},
    {"DCOR", Command_DCOR}, {"CORE", Command_CORE},  {"CORE", StringRV_CORE}, {"TCOR", IntegerRV_TCOR},
    {"VOIS", Command_VOIS}, {"VOIS", StringRV_VOIS}, {"VOIC", Command_VOIC},  {"SEZZ", Command_SEZZ},
    {"CALL", Command_CALL},
};

}  // namespace
