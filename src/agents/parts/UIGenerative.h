#pragma once

#include "agents/parts/UIPart.h"

// Draws nothing and takes no messages. Only archives bring such parts.
class UIGenerative : public UIPart {
  public:
    UIGenerative() : UIPart(AnyPart | Generative) {}

    const char* GetClassName() const override { return "UIGenerative"; }
};
