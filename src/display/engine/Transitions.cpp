/*
 * Plays screen transitions by painting two captured pictures over each other, frame by frame.
 * Begin captures the outgoing picture and must run before the world changes. A Play method then
 * captures the incoming one through TakePictures, which also uses up the outgoing one, and hands a
 * drawing function to PlayPhase for one or two timed phases. Capturing, painting and presenting
 * are left to the TransitionSteps passed in, while End has it release the pictures.
 */
#include "display/engine/Transitions.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <bit>
#include <chrono>
#include <utility>
#include <vector>

#include "display/images/Bitmap.h"
#include "platform/Threads.h"

using Picture = TransitionSteps::Picture;

namespace {

// Keeps the promise that no empty area reaches the steps, as when the curtains meet or a wipe is
// at 0.
bool HasArea(const FloatRect& rect) {
    return rect.left < rect.right && rect.top < rect.bottom;
}

// Frame after frame, with a progress from 0 to 1; the last frame always has 1.
template <typename DrawFrame>
void PlayPhase(TransitionSteps& steps, const Transitions::Timing& timing, DrawFrame drawFrame) {
    // Progress follows the clock, not a count of frames, so slow drawing leaves out frames instead
    // of lengthening the phase.
    const uint64_t start = steps.GetTime();
    for (float progress = 0; progress < 1;) {
        const uint64_t now = steps.GetTime();
        // A duration of 0 goes straight to 1: one finished frame is drawn and nothing is divided
        // by 0.
        progress = now - start < timing.duration ? float(double(now - start) / double(timing.duration)) : 1;
        steps.BeginTransitionFrame();
        drawFrame(progress);
        steps.PresentTransitionFrame();
        // Counted from the start of the frame, so the time spent on drawing is part of the period.
        // The last frame is waited for too.
        steps.WaitUntil(now + std::max(timing.framePeriod, steps.GetFramePeriod()));
    }
    // Else a script could play them for ever, and nobody would be asked.
    platform::CountAsWork(std::chrono::nanoseconds(timing.duration));
}

// The numbers below the count, ordered by their reversed bits: any first part of them is spread over the whole width.
std::vector<int32_t> GetStripeOrder(int32_t count) {
    // Just enough bits for the largest number. A count of 5 takes 3 bits and reverses to 0, 4, 2,
    // 6, 1, 5, 3, 7, of which 0, 4, 2, 1, 3 remain. A count of 1 takes no bits and gives only 0.
    const int bits = std::bit_width(uint32_t(count - 1));
    std::vector<int32_t> order;
    for (int32_t i = 0; i < 1 << bits; ++i) {
        int32_t reversed = 0;
        for (int bit = 0; bit < bits; ++bit) reversed |= (i >> bit & 1) << (bits - 1 - bit);
        if (reversed < count) order.push_back(reversed);
    }
    return order;
}

}  // namespace

uint64_t TransitionSteps::GetTime() {
    return SDL_GetTicksNS();
}

void TransitionSteps::WaitUntil(uint64_t time) {
    const uint64_t now = SDL_GetTicksNS();
    // The times are unsigned: without the check, a moment already past would wrap round to an
    // enormous delay.
    if (now < time) SDL_DelayPrecise(time - now);
}

void Transitions::Begin(TransitionSteps& steps) {
    outgoing = steps.CapturePicture(Picture::Outgoing);
    // Too small a picture counts as none, and the next transition then declines to play.
    if (outgoing.width < 2 || outgoing.height < 2) outgoing = {};
}

void Transitions::End(TransitionSteps& steps) {
    outgoing = {};
    steps.ReleasePictures();
}

std::optional<Size> Transitions::TakePictures(TransitionSteps& steps) {
    // Emptied before anything can fail, so even a transition that declines uses up the picture and
    // another Begin is needed.
    const Size size = std::exchange(outgoing, {});
    // Without an outgoing picture the incoming one is not captured at all. Different sizes are
    // refused because the transitions lay both pictures out in one rectangle.
    if (size == Size{} || steps.CapturePicture(Picture::Incoming) != size) return std::nullopt;
    return size;
}

bool Transitions::PlayCurtain(TransitionSteps& steps, const Timing& timing, bool fromSides) {
    const auto size = TakePictures(steps);
    if (!size) return false;
    const FloatRect whole = GetWhole(*size);
    const float length = fromSides ? whole.right : whole.bottom;
    const float half = length / 2;
    const auto getBand = [&](float from, float to) {
        return fromSides ? FloatRect{from, 0, to, whole.bottom} : FloatRect{0, from, whole.right, to};
    };
    // Black but for the band between the curtains.
    const auto drawFrame = [&](Picture picture, float from, float to) {
        const FloatRect visible = getBand(from, to);
        if (HasArea(visible)) steps.DrawPicture(picture, visible, visible);
        // Both bands have the same width, so one check covers them. At 0 neither exists, and the
        // picture is whole.
        if (from > 0) steps.FillBlack(std::vector{getBand(0, from), getBand(to, length)});
    };
    // Each curtain travels half the length. With a length of 600 and a progress of 0.5, the band
    // from 150 to 450 is still visible; at 1 all is black, which is where the second phase begins.
    PlayPhase(steps, timing,
              [&](float progress) { drawFrame(Picture::Outgoing, half * progress, length - half * progress); });
    PlayPhase(steps, timing,
              [&](float progress) { drawFrame(Picture::Incoming, half - half * progress, half + half * progress); });
    return true;
}

bool Transitions::PlayWipe(TransitionSteps& steps, const Timing& timing) {
    const auto size = TakePictures(steps);
    if (!size) return false;
    const FloatRect whole = GetWhole(*size);
    PlayPhase(steps, timing, [&](float progress) {
        steps.DrawPicture(Picture::Outgoing, whole, whole);
        // Source and destination are the same rectangle, so the new picture is uncovered in place
        // and does not slide or stretch.
        const FloatRect wiped = {0, 0, whole.right * progress, whole.bottom};
        if (HasArea(wiped)) steps.DrawPicture(Picture::Incoming, wiped, wiped);
    });
    return true;
}

bool Transitions::PlayShrink(TransitionSteps& steps, const Timing& timing, Vector2 point) {
    const auto size = TakePictures(steps);
    if (!size) return false;
    const FloatRect whole = GetWhole(*size);
    const Vector2 target = {std::clamp(point.x, 0.0f, 1.0f) * whole.right,
                            std::clamp(point.y, 0.0f, 1.0f) * whole.bottom};
    PlayPhase(steps, timing, [&](float progress) {
        steps.DrawPicture(Picture::Incoming, whole, whole);
        const float width = (1 - progress) * whole.right;
        const float height = (1 - progress) * whole.bottom;
        // Under half a pixel nothing of the old picture is drawn, which also keeps the last frame,
        // with its size of 0, from passing an empty area.
        if (width <= 0.5f || height <= 0.5f) return;
        // The chosen point stays where it is while the rest closes in on it. With a target of 600
        // in a width of 800, halfway the picture runs from 300 to 700, and its own point lies at
        // 300 + 600 / 2 = 600.
        const Vector2 corner = target * progress;
        steps.DrawPicture(Picture::Outgoing, whole, {corner.x, corner.y, corner.x + width, corner.y + height});
    });
    return true;
}

bool Transitions::PlayStripes(TransitionSteps& steps, const Timing& timing) {
    constexpr int32_t stripeWidth = 4;
    const auto size = TakePictures(steps);
    // A wider picture has at least two stripes, so the count given to GetStripeOrder is never
    // below 1.
    if (!size || size->width <= stripeWidth) return false;
    const FloatRect whole = GetWhole(*size);
    std::vector<FloatRect> stripes;
    // The count is rounded up to cover a remainder: a width of 10 gives 3 stripes, the last
    // running from 8 to 12.
    for (const int32_t column : GetStripeOrder((size->width + stripeWidth - 1) / stripeWidth)) {
        const float left = float(column * stripeWidth);
        stripes.push_back({left, 0, left + stripeWidth, whole.bottom});
    }
    const auto drawFrame = [&](Picture picture, float covered) {
        steps.DrawPicture(picture, whole, whole);
        // The first part of the order is black, rounded down to whole stripes. As the share falls
        // again in the second phase, the stripes that came last go first.
        const std::span black(stripes.data(), size_t(covered * float(stripes.size())));
        if (!black.empty()) steps.FillBlack(black);
    };
    PlayPhase(steps, timing, [&](float progress) { drawFrame(Picture::Outgoing, progress); });
    PlayPhase(steps, timing, [&](float progress) { drawFrame(Picture::Incoming, 1 - progress); });
    return true;
}

bool Transitions::PlayZoom(TransitionSteps& steps, const Timing& timing, const std::function<Bitmap*()>& chooseImage) {
    const auto size = TakePictures(steps);
    // The choice is made only after both pictures are there, so a refused transition does not call
    // the function.
    Bitmap* const image = size ? chooseImage() : nullptr;
    if (!image || image->GetWidth() < 1 || image->GetHeight() < 1) return false;
    const FloatRect whole = GetWhole(*size);
    const float width = float(image->GetWidth());
    const float height = float(image->GetHeight());
    const float covering = std::max(whole.right / width, whole.bottom / height);
    // An image that already covers the picture at its own size has no room to grow.
    if (covering <= 1) return false;
    PlayPhase(steps, timing, [&](float progress) {
        steps.DrawPicture(Picture::Outgoing, whole, whole);
        // Starts at the image's own size and ends where the larger ratio is met. For 200 x 100
        // over 800 x 600 that is 6, so the last frame draws 1200 x 600 with its left at -200,
        // spilling over both sides.
        const float scale = 1 + (covering - 1) * progress;
        const float left = (whole.right - scale * width) / 2;
        const float top = (whole.bottom - scale * height) / 2;
        steps.DrawImage(*image, {left, top, left + scale * width, top + scale * height});
    });
    return true;
}
