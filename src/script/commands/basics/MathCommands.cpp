#include <algorithm>
#include <cmath>
#include <limits>

#include "common/Numbers.h"
#include "common/Random.h"
#include "script/commands/Handlers.h"

// Mathematics, random numbers, and numbers as texts. Floats are single; angles are in degrees.
namespace {

// --- Angles ---

// Not the exact value: scripts compare what came out with stored numbers.
constexpr double turn = 6.283185307;

template <double (*calculate)(double)>
float FloatRV_OfAngle(ZELKMachine& machine) {
    return float(calculate(double(machine.FetchFloat()) * turn / 360.0));
}
template <double (*calculate)(double)>
float FloatRV_Angle(ZELKMachine& machine) {
    return float(calculate(machine.FetchFloat()) * 360.0 / turn);
}

// --- Roots and distances ---

float FloatRV_SQRT(ZELKMachine& machine) {
    const float value = machine.FetchFloat();
    if (value < 0) ThrowRunError(RunError::NegativeRoot);
    return std::sqrt(value);
}

float FloatRV_DSQP(ZELKMachine& machine) {
    const float x1 = machine.FetchFloat();
    const float y1 = machine.FetchFloat();
    const float x = x1 - machine.FetchFloat();
    const float y = y1 - machine.FetchFloat();
    return x * x + y * y;
}
float FloatRV_DIST(ZELKMachine& machine) {
    return std::sqrt(FloatRV_DSQP(machine));
}

// --- Random numbers ---

int32_t IntegerRV_RAND(ZELKMachine& machine) {
    const int32_t a = machine.FetchInteger();
    return RandomInteger(a, machine.FetchInteger());
}
float FloatRV_RNDF(ZELKMachine& machine) {
    const float a = machine.FetchFloat();
    return RandomFloat(a, machine.FetchFloat());
}

// --- Conversions ---

int32_t IntegerRV_FTOI(ZELKMachine& machine) {
    return machine.FetchInteger();
}
float FloatRV_ITOF(ZELKMachine& machine) {
    return machine.FetchFloat();
}

void StringRV_VTOS(ZELKMachine& machine, std::string& result) {
    result = WriteNumber(machine.FetchNumber());
}

// Both take the number at the beginning of the text, and 0 when there is none.
int32_t IntegerRV_STOI(ZELKMachine& machine) {
    return ReadInteger(machine.FetchString());
}
float FloatRV_STOF(ZELKMachine& machine) {
    std::string text = machine.FetchString();
    // Words that stand for floats are no numbers here.
    text.resize(std::min(text.find_first_not_of(" \t\n\v\f\r0123456789+-.eE"), text.size()));
    constexpr float largest = std::numeric_limits<float>::max();
    return std::clamp(ReadFloat(text), -largest, largest);
}

const RegisterHandlers registration = {
    {"SIN_", FloatRV_OfAngle<std::sin>},
    {"COS_", FloatRV_OfAngle<std::cos>},
    {"TAN_", FloatRV_OfAngle<std::tan>},
    {"ASIN", FloatRV_Angle<std::asin>},
    {"ACOS", FloatRV_Angle<std::acos>},
    {"ATAN", FloatRV_Angle<std::atan>},
    {"SQRT", FloatRV_SQRT},
    {"DIST", FloatRV_DIST},
    {"DSQP", FloatRV_DSQP},
    {"RAND", IntegerRV_RAND},
    {"RNDF", FloatRV_RNDF},
    {"FTOI", IntegerRV_FTOI},
    {"ITOF", FloatRV_ITOF},
    {"VTOS", StringRV_VTOS},
    {"STOI", IntegerRV_STOI},
    {"STOF", FloatRV_STOF},
};

}  // namespace
