/*
 * Holds the variables of a music script and runs its assignments, at the start and then at each
 * due update.
 */
#include "sound/music/MusicUpdatable.h"

#include <algorithm>

#include "common/Characters.h"

bool IsSameMusicName(std::string_view a, std::string_view b) {
    return std::ranges::equal(a, b, {}, ToLower, ToLower);
}

float* MusicUpdatable::FindVariable(std::string_view variableName, bool) {
    for (Variable& variable : variables)
        if (IsSameMusicName(variable.name, variableName)) return &variable.value;
    return nullptr;
}

void MusicUpdatable::DeclareVariable(std::string_view variableName, float value) {
    // The qualified call passes over overrides, so only names already in this list count as
    // declared.
    if (!MusicUpdatable::FindVariable(variableName, false))
        variables.push_back({std::string(variableName), value, value});
}

void MusicUpdatable::RunStartAssignments(double time) {
    for (Variable& variable : variables) variable.value = variable.initialValue;
    RunAssignments(startAssignments);
    nextUpdate = time;
}

// Once an update, however late it is.
void MusicUpdatable::RunUpdateAssignments(double time) {
    if (updatePeriod > 0) {
        // With nextUpdate at 10.5, a call at 10.46 already runs. Adding the period to nextUpdate,
        // not to time, keeps lateness from piling up.
        if (time + musicUpdateSpan < nextUpdate) return;
        nextUpdate += updatePeriod;
    }
    RunAssignments(updateAssignments);
}
