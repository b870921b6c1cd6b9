#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>

#include "common/Geometry.h"

class Bitmap;

// What a screen transition needs of an engine: two pictures of the world, and frames in which they are painted over
// each other. All places are pixels of those pictures; no area is ever empty. Times are nanoseconds.
class TransitionSteps {
  public:
    enum class Picture { Outgoing, Incoming };

    virtual ~TransitionSteps() = default;

    // Keeps a copy of the world as the last frame showed it. Gives its size, or 0 x 0.
    virtual Size CapturePicture(Picture slot) = 0;
    virtual void ReleasePictures() = 0;

    virtual void BeginTransitionFrame() = 0;
    // The source part of the picture, scaled into the destination.
    virtual void DrawPicture(Picture slot, const FloatRect& source, const FloatRect& destination) = 0;
    virtual void DrawImage(Bitmap& image, const FloatRect& destination) = 0;
    virtual void FillBlack(std::span<const FloatRect> areas) = 0;
    virtual void PresentTransitionFrame() = 0;

    // The least time from the last frame to the next one, by what became of it: 0 where the display itself made the
    // program wait.
    virtual uint64_t GetFramePeriod() { return 0; }
    virtual uint64_t GetTime();
    virtual void WaitUntil(uint64_t time);
};

// The transitions, in which one picture of the world gives way to the next. Each takes its time and no longer, also
// where nothing of it reaches the screen.
class Transitions {
  public:
    struct Timing {
        uint64_t duration = 0;     // of one phase; some transitions have two
        uint64_t framePeriod = 0;  // the least time from one frame to the next
    };

    // Keeps the outgoing picture, which serves one transition.
    void Begin(TransitionSteps& steps);
    void End(TransitionSteps& steps);

    // All tell whether they played.

    // Two curtains close over the old picture and open on the new one: from the sides, or from top and bottom.
    bool PlayCurtain(TransitionSteps& steps, const Timing& timing, bool fromSides);
    // The new picture comes in from the left.
    bool PlayWipe(TransitionSteps& steps, const Timing& timing);
    // The old picture shrinks towards a point, given as fractions of the picture's size.
    bool PlayShrink(TransitionSteps& steps, const Timing& timing, Vector2 point);
    // Black stripes cover the old picture, then uncover the new one.
    bool PlayStripes(TransitionSteps& steps, const Timing& timing);
    // An image, chosen once it is certain that the transition can play, grows over the old picture until it covers it.
    bool PlayZoom(TransitionSteps& steps, const Timing& timing, const std::function<Bitmap*()>& chooseImage);

  private:
    std::optional<Size> TakePictures(TransitionSteps& steps);

    Size outgoing;  // 0 x 0: none
};
