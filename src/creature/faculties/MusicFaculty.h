#pragma once

#include "creature/faculties/Faculty.h"

// How a creature makes the music sound.
class MusicFaculty : public Faculty {
  public:
    const char* GetClassName() const override { return "MusicFaculty"; }

    // Only the creatures of one genus make music, unless the world says otherwise.
    bool CountsAsTovi() const;
    // About 0 to 1; 0 when it is dead.
    float GetMood() const;
};
