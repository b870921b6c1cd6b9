/*
 * Evaluates the small expressions of music scripts. FindOperation maps a word to its operation,
 * Evaluate applies that to two terms read at the moment of the call, and RunAssignments writes
 * results through the target pointers, which must still be valid then. Operations that divide by
 * the second term give 0 when it is 0, so no infinity arises from that.
 */
#include "sound/music/MusicExpression.h"

#include <cmath>
#include <iterator>

#include "common/Random.h"

namespace {

// In the order of the operations, without the first.
constexpr std::string_view operationNames[] = {
    "Add",      "Subtract",   "Multiply", "Divide",     "Mod",     "Div",           "Random",
    "SineWave", "CosineWave", "Less",     "LessEquals", "Greater", "GreaterEquals", "Equals",
};

// The angle at which a wave is that repeats itself whenever the position has grown by its length.
double GetAngle(float position, float length) {
    // Twice pi is one full turn: position 1 of length 4 gives half of pi, where the sine is 1.
    return double(position / length * 2) * 3.14159265359;
}

}  // namespace

std::optional<MusicExpression::Operation> MusicExpression::FindOperation(std::string_view name) {
    // None has no name, hence the 1 added: "Add" at index 0 becomes operation 1.
    for (size_t i = 0; i < std::size(operationNames); ++i)
        if (operationNames[i] == name) return Operation(i + 1);
    return {};
}

float MusicExpression::Evaluate() const {
    const float a = first.Get();
    const float b = second.Get();
    switch (operation) {
        case Operation::None:
            return a;
        case Operation::Add:
            return a + b;
        case Operation::Subtract:
            return a - b;
        case Operation::Multiply:
            return a * b;
        case Operation::Divide:
            return b == 0 ? 0 : a / b;
        case Operation::Mod:
            // Rounding down gives the result the sign of b: -1 and 4 make 3, not -1.
            return b == 0 ? 0 : b * (a / b - std::floor(a / b));
        case Operation::Div:
            return b == 0 ? 0 : std::floor(a / b);
        case Operation::Random:
            return RandomFloat(a, b);
        case Operation::SineWave:
            return b == 0 ? 0 : float(std::sin(GetAngle(a, b)));
        case Operation::CosineWave:
            return b == 0 ? 0 : float(std::cos(GetAngle(a, b)));
        case Operation::Less:
            // Comparisons give 1 or 0, which further arithmetic or a range check can use.
            return a < b;
        case Operation::LessEquals:
            return a <= b;
        case Operation::Greater:
            return a > b;
        case Operation::GreaterEquals:
            return a >= b;
        case Operation::Equals:
            return a == b;
    }
    return 0;
}

void RunAssignments(const MusicAssignments& assignments) {
    for (const MusicAssignment& assignment : assignments) *assignment.target = assignment.expression.Evaluate();
}
