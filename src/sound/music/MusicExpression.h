#pragma once

#include <optional>
#include <string_view>
#include <vector>

// What a music script can compute: one number, or one operation on two. Variables are read anew each time, so they must
// stay where they are.
struct MusicExpression {
    enum class Operation {
        None,  // the first term as it is
        Add,
        Subtract,
        Multiply,
        Divide,
        Mod,
        Div,
        Random,
        SineWave,
        CosineWave,
        Less,
        LessEquals,
        Greater,
        GreaterEquals,
        Equals,
    };
    // Nothing for a word that names none.
    static std::optional<Operation> FindOperation(std::string_view name);

    // A variable, or a number that stands in the script.
    struct Term {
        const float* variable = nullptr;
        float number = 0;
        float Get() const { return variable ? *variable : number; }
    };

    float Evaluate() const;

    Operation operation = Operation::None;
    Term first;
    Term second;
};

struct MusicAssignment {
    float* target;
    MusicExpression expression;
};
using MusicAssignments = std::vector<MusicAssignment>;

// In their order: each sees what the ones before it have set.
void RunAssignments(const MusicAssignments& assignments);
