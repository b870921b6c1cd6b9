#pragma once

#include <deque>
#include <string>
#include <string_view>

#include "sound/music/MusicExpression.h"

// Music is updated about every 50 ms: what falls due before the next update is served at once.
constexpr double musicUpdateSpan = 0.05;

// Letter case does not matter in names that a music script gives.
bool IsSameMusicName(std::string_view a, std::string_view b);

// Whatever a music script describes by a name, variables, and assignments that run when it starts and while it plays.
class MusicUpdatable {
  public:
    MusicUpdatable() = default;
    virtual ~MusicUpdatable() = default;
    MusicUpdatable(const MusicUpdatable&) = delete;
    MusicUpdatable& operator=(const MusicUpdatable&) = delete;

    // Those of the script, and for each class those that it has by itself: of these, scripts can read some that they
    // cannot set. Null when there is none. The variable stays where it is.
    virtual float* FindVariable(std::string_view variableName, bool isToBeSet);
    // Does nothing when there is one of the name.
    void DeclareVariable(std::string_view variableName, float value);

    std::string name;
    MusicAssignments startAssignments;
    MusicAssignments updateAssignments;
    float updatePeriod = 0;  // in seconds; 0 for every update

  protected:
    // Variables begin anew too.
    void RunStartAssignments(double time);
    void RunUpdateAssignments(double time);

    double nextUpdate = 0;

  private:
    struct Variable {
        std::string name;
        float value;
        float initialValue;
    };
    std::deque<Variable> variables;
};
