#pragma once

#include "common/Geometry.h"

// What a display engine makes for others, who only own it. Each engine derives its own, whose destructors also work
// after that engine has ended.

// A picture to draw into, for cameras whose view is shown elsewhere or kept as a photograph.
class RenderTarget {
  public:
    explicit RenderTarget(Size size) : size(size) {}
    virtual ~RenderTarget() = default;
    Size GetSize() const { return size; }

  private:
    Size size;
};

// The texture of an image, or of one of its tinted versions.
class BitmapTexture {
  public:
    virtual ~BitmapTexture() = default;
};
