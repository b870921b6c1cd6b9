#pragma once

// What a display engine makes for others, who only keep it and hand it back. Each engine derives its own.

// A picture to draw into, for cameras whose view is shown elsewhere or kept as a photograph.
class RenderTarget {
  public:
    virtual ~RenderTarget() = default;
};

// The texture of an image, or one of its tinted textures.
class BitmapTexture {
  public:
    virtual ~BitmapTexture() = default;
};
