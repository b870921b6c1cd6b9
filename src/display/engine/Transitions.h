#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "common/Geometry.h"

class Bitmap;

// What a screen transition needs of an engine. All places are pixels of the picture of the world that the last frame
// left, and which the transition paints over.
class TransitionSteps {
  public:
    enum class Picture { Outgoing, Incoming };

    virtual ~TransitionSteps() = default;

    // Keeps a copy of the picture; gives its size, 0 x 0 when there is none.
    virtual Size CapturePicture(Picture slot) = 0;
    virtual void ReleasePictures() = 0;

    // A frame: it begins with the outgoing picture over everything.
    virtual void BeginTransitionFrame() = 0;
    virtual void DrawPicture(Picture slot, const FloatRect& source, const FloatRect& destination) = 0;
    virtual void DrawTransitionImage(Bitmap& image, const FloatRect& destination) = 0;
    virtual void FillBlack(std::span<const FloatRect> areas) = 0;
    virtual void PresentTransitionFrame() = 0;

    // Gives the time in nanoseconds, after waiting for it if it is still to come.
    virtual uint64_t WaitUntil(uint64_t time) = 0;
    // The least time from one frame to the next, in nanoseconds.
    virtual uint64_t GetTransitionFramePeriod() = 0;
};
