#pragma once

#include "persistence/PersistentObject.h"

// A view of the world.
class Camera : public PersistentObject {
  public:
    const char* GetClassName() const override { return "Camera"; }
};
