/*
 * Turns a floating agent's position into floatOffset and back. The offset counts from the position
 * of floatTarget or, without a living target, from the view. SetFloatingPlace stores it, and
 * UpdateFloatingPosition moves the agent to wherever GetFloatingPlace now puts it.
 */
#include "agents/Agent.h"
#include "display/cameras/MainCamera.h"

Vector2 Agent::GetFloatingPlace() const {
    if (const Agent* const target = floatTarget.Get()) return target->position + floatOffset;
    return GetMainCamera().ScreenToWorldF(floatOffset);
}

void Agent::SetFloatingPlace(Vector2 place) {
    if (const Agent* const target = floatTarget.Get()) {
        // Both may stand on different sides of the seam.
        const Vector2 centre = place + (GetCentre() - position);
        // Wrapping is judged by the centre, but the resulting shift is added to the corner, so the
        // offset is measured on the target's side of the seam.
        floatOffset = place + (target->WrapPointToAgent(centre) - centre) - target->position;
        return;
    }
    const MainCamera& camera = GetMainCamera();
    const Point view = camera.GetPosition();
    const int32_t layer = GetSeenLayer();
    const FloatRect window = camera.GetFrontArea(layer);
    const float windowWidth = (window.right - window.left) / GetScaleInView(layer);
    floatOffset = {place.x - float(view.x), place.y - float(view.y)};
    const bool isInWindow = floatOffset.x + width > 0 && floatOffset.x < windowWidth;
    // An agent partly in the window keeps its plain offset. One wholly outside gets the x wrapped
    // about the window's middle.
    if (!isInWindow) floatOffset.x = camera.WrapX(place, view.x + double(windowWidth) / 2) - float(view.x);
}

void Agent::UpdateFloatingPosition() {
    if (movementStatus == Floating) MoveTo(GetFloatingPlace());
}

void Agent::FollowView() {
    const Vector2 start = position;
    UpdateFloatingPosition();
    // Whoever floats with another agent has that one to follow. It may even carry it: they would never come to rest.
    if (position != start && !floatTarget.IsValid()) PlaceDependents(lastMovePass = StartMovePass());
}

void Agent::LeaveFloatRelation() {
    Agent* const target = floatTarget.Get();
    floatTarget.Clear();
    if (!target) return;
    // Without a living target the method has already returned, and floatsWithCamera keeps its
    // value.
    std::erase(target->floatDependents, selfHandle);
    floatsWithCamera = false;
    RefreshDrawingLayer();
}
