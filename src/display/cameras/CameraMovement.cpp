// How cameras move: jumps, smooth pans, and following an agent.

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>

#include "agents/kinds/PointerAgent.h"
#include "agents/manager/AgentManager.h"
#include "common/GameClock.h"
#include "common/Numbers.h"
#include "creature/Creature.h"
#include "display/cameras/Camera.h"
#include "display/cameras/CameraSprite.h"
#include "world/map/Map.h"
#include "world/World.h"

// ScrollBy, JumpTo and, through ScrollBy, the pans end up here, so the clamp holds for them too.
// The clamped place is what is compared: pushing against the edge of a metaroom asks for no new
// drawing.
void Camera::MoveTo(Point newPosition) {
    const Point clamped = ClampPosition(newPosition);
    if (clamped != position) needsRedraw = true;
    position = clamped;
    UpdateViewRect();
}

// The distance may be as large as an int32_t can hold when a tracked agent is far away, so the sum
// wraps instead of overflowing. MoveTo clamps the result.
void Camera::ScrollBy(Point distance) {
    MoveTo({WrappingAdd(position.x, distance.x), WrappingAdd(position.y, distance.y)});
}

// --- Panning ---

float Camera::GetTickInterval() {
    // At least 1, because pans and scrolling divide by it.
    return float(std::max(theClock.myBaseTickInterval, 1));
}

// The view stays where the pan has brought it. The spare value outlives the pan, and is saved and
// read with the camera.
void Camera::EndPan() {
    const Point spare = panning.spare;
    panning = {};
    panning.spare = spare;
}

// Sets the way only; StepPan goes it, frame by frame. The target is clamped first, so that the pan
// does not aim at a place the view cannot reach. A pan that is still going on is dropped with its
// speed, and the new one starts from rest.
void Camera::PanTo(Point target) {
    target = ClampPosition(target);
    Point distance = {target.x - position.x, target.y - position.y};
    if (const WrapBand band = FindWrapBand(); band.Wraps())
        distance.x = RoundToInteger(band.FindNearest(target.x, position.x) - position.x);
    EndPan();
    // Cut to a multiple of 4 towards zero: 103 becomes 100, -7 becomes -4, and 3 becomes no pan at
    // all. A pan can therefore end up to three pixels short of its target.
    panning.remaining = {distance.x / 4 * 4, distance.y / 4 * 4};
}

// The old pan must end, or StepPan would go the rest of its way from the new place.
void Camera::JumpTo(Point newPosition) {
    EndPan();
    MoveTo(newPosition);
}

// StepPan takes a whole step off remaining when the step begins, but moves the view over the
// length of a tick. This adds what the view has not yet moved of it. With 40 remaining and a
// velocity of 8, a quarter into the step, 2 pixels are done and 46 are left.
Point Camera::GetPanLeft() const {
    const Panning& pan = panning;
    if (pan.stepTime <= 0) return pan.remaining;
    const float stepLeft = 1 - pan.stepTime / GetTickInterval();
    return {pan.remaining.x + RoundToInteger(float(pan.velocity.x) * stepLeft + pan.fractions.x),
            pan.remaining.y + RoundToInteger(float(pan.velocity.y) * stepLeft + pan.fractions.y)};
}

// Works on one axis and gives the signed pixels of the next step. A way of 200 from rest goes in
// steps of 8, 16, 24, 32, 40, 32, 24 and 24: it speeds up while less is travelled than is left,
// and then slows down.
int32_t Camera::ChoosePanStep(int32_t remaining, int32_t velocity, int32_t travelled) {
    constexpr int32_t acceleration = 8;
    constexpr int32_t slowest = 4;
    const int32_t distance = std::abs(remaining);
    const int32_t speed = std::abs(velocity);
    // The last step takes whatever is left, so a pan does not go beyond its target. An axis with
    // nothing left gets 0 here.
    if (distance <= acceleration || distance <= speed) return remaining;
    // Faster for the first half of the way, then slower.
    const int32_t step =
        std::abs(travelled) < distance ? speed + acceleration : std::max(speed - acceleration, slowest);
    return remaining < 0 ? -step : step;
}

// Cuts the time of the frame into parts of ticks, so that the way does not depend on the frame
// rate. True means that a pan had the view in this frame, and MainCamera::Move then neither drags
// nor scrolls.
bool Camera::StepPan(float milliseconds) {
    // Limits the work after a long pause. Time beyond the sixteenth part is dropped and not kept
    // for the next frame.
    constexpr int32_t mostSteps = 16;
    Panning& pan = panning;
    if (pan.remaining == Point{} && pan.velocity == Point{}) {
        pan.stepTime = 0;
        pan.fractions = {};
        return false;
    }
    const float tick = GetTickInterval();
    for (int32_t i = 0; i < mostSteps && milliseconds > 0; ++i) {
        // No step is under way. The next one is chosen and booked in full here, before the view
        // moves by it; GetPanLeft relies on that.
        if (pan.stepTime <= 0) {
            if (pan.remaining == Point{}) {
                pan.velocity = pan.travelled = {};
                break;
            }
            pan.velocity = {ChoosePanStep(pan.remaining.x, pan.velocity.x, pan.travelled.x),
                            ChoosePanStep(pan.remaining.y, pan.velocity.y, pan.travelled.y)};
            pan.travelled = {pan.travelled.x + pan.velocity.x, pan.travelled.y + pan.velocity.y};
            pan.remaining = {pan.remaining.x - pan.velocity.x, pan.remaining.y - pan.velocity.y};
        }
        // With a tick of 50, 30 of it gone and a frame of 45, the first part is 20 long and ends
        // the step. The other 25 go into the next step.
        const bool endsStep = milliseconds >= tick - pan.stepTime;
        const float slice = endsStep ? tick - pan.stepTime : milliseconds;
        pan.fractions = pan.fractions + Vector2{float(pan.velocity.x), float(pan.velocity.y)} * (slice / tick);
        // A whole step is a whole number of pixels: what the fractions lack of it is lost precision.
        const auto takeWhole = [endsStep](float& fraction) {
            const float whole = endsStep ? std::round(fraction) : std::trunc(fraction);
            fraction = endsStep ? 0 : fraction - whole;
            return int32_t(whole);
        };
        const Point move = {takeWhole(pan.fractions.x), takeWhole(pan.fractions.y)};
        if (move != Point{}) ScrollBy(move);
        pan.stepTime = endsStep ? 0 : pan.stepTime + slice;
        milliseconds -= slice;
    }
    return true;
}

void Camera::CentreOn(Point point, Pan pan) {
    // Settles on one of the other two ways. WrapX comes first, so that in a wrapping metaroom the
    // point is compared in the coordinates of the view.
    if (pan == Pan::SmoothWhenVisible) {
        const int32_t x = RoundToInteger(WrapX({float(point.x), float(point.y)}));
        const bool isVisible =
            x >= viewRect.left && x <= viewRect.right && point.y >= viewRect.top && point.y <= viewRect.bottom;
        pan = isVisible ? Pan::Smooth : Pan::Jump;
    }
    // The target is a corner, half a view away from the point: for a view of 800 by 600, the point
    // (1000, 500) gives (600, 200).
    const Point corner = {WrappingSubtract(point.x, (viewRect.right - viewRect.left) / 2),
                          WrappingSubtract(point.y, (viewRect.bottom - viewRect.top) / 2)};
    pan == Pan::Smooth ? PanTo(corner) : JumpTo(corner);
}

// --- Tracking ---

namespace {

struct Range {
    int32_t first;
    int32_t last;
};

// The middle part of a view, in percent of its length.
Range FindTrackingRange(int32_t first, int32_t last, int32_t percentage) {
    // Half of what the percentage leaves over goes to either side: 0 to 800 at 50 percent gives
    // 200 to 600. At 0 percent it gives 400 to 401, as the range keeps at least one pixel of
    // length. Above 100 percent the margin is negative, and the range is larger than the view.
    const int64_t length = int64_t(last) - first;
    const auto margin = int32_t(std::clamp<int64_t>((length - length * percentage / 100) / 2, -length, length));
    return {first + margin, std::max(last - margin, first + margin + 1)};
}

// Agents may be anywhere.
int32_t GetDistance(int32_t place, const Range& range) {
    // The way from the place to the nearest end of the range, and 0 inside it. For 200 to 600, a
    // place at 650 gives -50, and callers scroll by the negated value. The limit is symmetrical
    // because the lowest int32_t could not be negated.
    constexpr int64_t farthest = std::numeric_limits<int32_t>::max();
    const int64_t nearest = std::clamp(place, range.first, range.last);
    return int32_t(std::clamp(nearest - place, -farthest, farthest));
}

// Creatures are stored with it.
void MarkTracked(const AgentHandle& agent, bool isTracked) {
    if (agent.IsCreature()) agent.AsCreature().tracked = isTracked;
}

}  // namespace

// Gives the distance for both axes and whether both are 0. Without a metaroom or an agent it
// returns false and leaves the distance alone, so callers pass a fresh Point and then scroll by
// nothing.
bool Camera::IsTargetInRect(Point& distance) const {
    const MetaRoom* const metaRoom = FindMetaRoom(GetMetaRoomId());
    const Agent* const agent = trackedAgent.Get();
    if (!metaRoom || !agent) return false;
    const Vector2 centre = agent->GetCentreInWorld();
    Range across = FindTrackingRange(viewRect.left, viewRect.right, tracking.percentages.width);
    Range down = FindTrackingRange(viewRect.top, viewRect.bottom, tracking.percentages.height);
    // The view cannot go beyond the metaroom: there the agent may come up to the edge.
    const Rect area = GetArea(*metaRoom);
    if (viewRect.top <= area.top) down.first = viewRect.top;
    if (viewRect.bottom >= area.bottom) down.last = viewRect.bottom;
    // A wrapping metaroom has no end to the left or right, so there the margins stay.
    if (!metaRoom->wraps) {
        if (viewRect.left <= area.left) across.first = viewRect.left;
        if (viewRect.right >= area.right) across.last = viewRect.right;
    }
    distance = {GetDistance(RoundToInteger(WrapX(centre)), across), GetDistance(TruncateToInteger(centre.y), down)};
    return distance == Point{};
}

void Camera::StartTracking(const AgentHandle& agent, Size percentages, TrackingStyle style, int32_t transition) {
    // A copy, because the argument may be trackedAgent itself, which StopTracking clears.
    const AgentHandle target = agent;
    StopTracking();
    const Vector2 centre = target.AsAgent().GetCentreInWorld();
    trackedAgent = target;
    MarkTracked(trackedAgent, true);
    tracking = {.percentages = percentages,
                .style = style,
                .lastPosition = position,
                .lastMetaRoomId = FindMetaRoomAt(centre),
                .transition = transition};
}

void Camera::StopTracking() {
    // The mark has to go before the handle is cleared, as the creature is reached through it.
    MarkTracked(trackedAgent, false);
    trackedAgent.Clear();
}

// Notes where agent and view stand, for FollowTrackedAgent to compare with later. When the agent
// has left its range, Hard brings the view after it and Brittle gives up tracking.
void Camera::CheckTracking() {
    if (!trackedAgent.IsValid()) return;
    Point distance;
    tracking.targetInside = IsTargetInRect(distance);
    if (!tracking.targetInside) {
        if (tracking.style == Hard && inputEnabled) ScrollBy({-distance.x, -distance.y});
        if (tracking.style == Brittle) StopTracking();
    }
    // After the scrolling above, so that the camera's own move does not look like one of the user.
    tracking.lastPosition = position;
    // Brittle may have cleared the handle just now. An agent outside the metarooms has a negative
    // id, and the last metaroom it was in is kept.
    if (const Agent* const agent = trackedAgent.Get())
        if (const int32_t id = FindMetaRoomAt(agent->GetCentreInWorld()); id >= 0) tracking.lastMetaRoomId = id;
}

// True means that the view was moved or the metaroom changed. A pan under way goes first: the
// agent is not followed until its way is done.
bool Camera::FollowTrackedAgent() {
    if (!inputEnabled || !trackedAgent.IsValid() || GetPanLeft() != Point{}) return false;
    // The user has moved the view away.
    if (tracking.style == Flexible && (!tracking.targetInside || position != tracking.lastPosition)) return false;
    Point distance;
    if (IsTargetInRect(distance)) return false;
    const Vector2 centre = trackedAgent.AsAgent().GetCentreInWorld();
    const int32_t id = FindMetaRoomAt(centre);
    if (id < 0) return false;
    if (id == theWorld->GetMap().GetCurrentMetaRoomId()) {
        ScrollBy({-distance.x, -distance.y});
        return true;
    }
    // Except for Hard, the view changes the metaroom only after an agent that has entered another
    // one. An agent that stays where it was last noted does not call back a view that shows a
    // different metaroom.
    if (tracking.style != Hard && id == tracking.lastMetaRoomId) return false;
    if (const AgentHandle& pointer = GetAgentManager().GetPointer(); pointer.IsPointerAgent())
        pointer.AsPointerAgent<PointerAgent>().LetGo();
    theWorld->SetMetaRoom(id, tracking.transition, TruncateToInteger(centre.x), TruncateToInteger(centre.y), true);
    return true;
}
