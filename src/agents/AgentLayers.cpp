/*
 * Finds the layer on which an agent is drawn and passes layers and planes on to the agents that
 * hang on it. RefreshDrawingLayer stores the layer, updates the images and the spatial index, then
 * goes on to the floating dependents and the carried agent, which do the same. Planes travel down
 * the chain of carried agents through ApplyPlaneTo. Both ways share the static counters of
 * Refresh, which end the recursion in a circle.
 */
#include "agents/Agent.h"
#include "agents/manager/AgentSpatialIndex.h"
#include "app/input/InputQueue.h"
#include "common/Numbers.h"
#include "display/cameras/MainCamera.h"
#include "display/entity/EntityImage.h"

namespace {

constexpr int32_t deepestRefresh = 32;

// While something is passed on from an agent to those that hang on it. Agents may carry and follow one another in a
// circle, by several ways: there is an end to that.
class Refresh {
  public:
    Refresh() {
        // The outermost one allows as many visits as there are live agents, and nested ones draw
        // on the same supply. With 5 agents the fifth visit is the last, however many ways lead
        // round.
        if (depth++ == 0) agentsLeft = Agent::GetLiveAgentCount();
        --agentsLeft;
    }
    ~Refresh() { --depth; }
    Refresh(const Refresh&) = delete;
    Refresh& operator=(const Refresh&) = delete;

    // At depth 0 the supply is left over from an earlier run and says nothing, so it is not asked.
    static bool HasEnded() { return depth >= deepestRefresh || (depth > 0 && agentsLeft <= 0); }

  private:
    static inline int32_t depth = 0;
    static inline int32_t agentsLeft = 0;
};

}  // namespace

int32_t Agent::GetDrawingLayer() const {
    const Agent* agent = this;
    // Walks up through carriers and float targets until one settles the layer. A circle runs out
    // of steps and gives 0.
    for (int32_t step = 0; step < deepestRefresh && agent; ++step) {
        switch (agent->movementStatus) {
            case InVehicle:
            case Carried:
                if (agent->carrier.IsPointerAgent()) return agent->held ? 2 : 4;
                agent = agent->carrier.Get();
                break;
            case Floating: {
                if (agent->floatTarget.IsPointerAgent()) return 2;
                if (!agent->floatTarget.IsValid()) {
                    const bool followsMouse = (agent->inputMask & RawMouseMove) != 0;
                    return agent->floatsWithCamera && agent->GetPlane(0) >= 0 && followsMouse ? 3 : 1;
                }
                agent = agent->floatTarget.Get();
                break;
            }
            default:
                return 0;
        }
    }
    return 0;
}

void Agent::SetDrawingLayer(int32_t layer) {
    ChangeImages(EveryPart, Reach::ImagesAndFronts, [&](EntityImage& each) { each.SetFloating(layer, this); });
}

void Agent::RefreshDrawingLayer() {
    // Asked before the guard below is made, since that one already counts as a visit.
    if (garbage || Refresh::HasEnded()) return;
    const Refresh refresh;
    drawingLayer = GetDrawingLayer();
    SetDrawingLayer(drawingLayer);
    theAgentSpatialIndex.UpdateAgent(*this);
    UpdateDependentLayers();
}

void Agent::UpdateDependentLayers() {
    for (const AgentHandle& dependent : floatDependents)
        if (Agent* const agent = dependent.Get()) agent->RefreshDrawingLayer();
    if (Agent* const agent = carried.Get()) agent->RefreshDrawingLayer();
}

int32_t Agent::GetPlane(int32_t part) const {
    const EntityImage* const main = FindImage(0);
    const EntityImage* const found = FindImage(part);
    if (!found) return 0;
    // Parts count from the main image: with main at 100, a part at 103 reads 3. Part 0 gives its
    // plane as it is.
    return !main || found == main ? found->GetPlane() : WrappingSubtract(found->GetPlane(), main->GetPlane());
}

void Agent::SetPlane(int32_t plane, int32_t) {
    // Kept even without an image. A carrier calls ApplyPlane instead, so its passenger's stored
    // plane survives the ride.
    storedPlane = plane;
    ApplyPlane(plane);
}

void Agent::ApplyPlane(int32_t plane) {
    if (!image) return;
    image->SetPlane(plane);
    ApplyPlaneTo(carried, GetCarriedPlane());
}

void Agent::ApplyPlaneTo(const AgentHandle& passenger, int32_t plane) {
    Agent* const agent = passenger.Get();
    // A plane of -1 leaves the passenger's as it is.
    if (!agent || plane == -1 || Refresh::HasEnded()) return;
    const Refresh refresh;
    agent->ApplyPlane(plane);
}

void Agent::SetMovementStatus(MovementStatus status) {
    if (status == movementStatus) return;
    if (movementStatus == Floating) GetMainCamera().RemoveFloatingAgent(selfHandle);
    floatsWithCamera = false;
    movementStatus = status;
    if (status == Floating) {
        // Taken from the present position, so that the agent does not jump when it begins to
        // float.
        SetFloatingPlace(position);
        GetMainCamera().AddFloatingAgent(selfHandle);
    }
    RefreshDrawingLayer();
}

void Agent::StaySeenAt(const SeenPlace& before) {
    const bool isOnScreenLayer = drawingLayer == 1;
    // Only a change into or out of layer 1 needs a move; going from 0 to 3, for example, returns
    // here.
    if (isOnScreenLayer == (before.layer == 1)) return;
    const MainCamera& camera = GetMainCamera();
    // The place before is remembered by its centre, but MoveTo and the offset take the corner.
    const Vector2 toCorner = position - GetCentre();
    if (movementStatus == Floating && !floatTarget.IsValid()) {
        const Vector2 centre = GetSeenLayer() == 0 ? before.centre : camera.ViewToInterface(before.centre);
        const Point view = camera.GetPosition();
        floatOffset = centre + toCorner - Vector2{float(view.x), float(view.y)};
        UpdateFloatingPosition();
    } else if (isOnScreenLayer) {
        MoveTo(Vector2(MapFromView(before.centre)) + toCorner);
    } else {
        MoveTo(before.centre + toCorner);
        ShiftIntoWrapRange(camera.GetMetaRoomId());
    }
    // The agent was moved directly, so its offset is taken anew; with the old one the next
    // UpdateFloatingPosition would pull it back.
    if (movementStatus == Floating && floatTarget.IsValid()) SetFloatingPlace(position);
}
