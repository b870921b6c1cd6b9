/*
 * Lets agents carry one another and move together. PickUp and Drop tie and untie the two ends,
 * carrier and carried, and run the scripts for it; RequestDrop decides whether the carrier lets go
 * and whether a vehicle or a free place takes the agent. A carried agent is placed so that its
 * pick-up point meets the carry point of its holder. Moves are handed on to the passenger and to
 * agents that float with this one, and the number of the pass keeps any from being moved twice.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "agents/Agent.h"
#include "agents/manager/AgentManager.h"
#include "agents/ScriptEvents.h"
#include "common/FoldIntoRange.h"
#include "common/Numbers.h"
#include "display/cameras/MainCamera.h"
#include "display/entity/EntityImage.h"
#include "display/galleries/Gallery.h"
#include "display/scene/Sprite.h"
#include "world/map/Map.h"
#include "world/World.h"

// The commands and events here run scripts of both agents. Whatever follows asks again who is still there.

namespace {

// No sound chain of carriers is as long.
constexpr int32_t longestCarrierChain = 64;

}  // namespace

// There is room for one passenger, whoever it is. PickUp does not ask this itself.
bool Agent::CanCarry(const AgentHandle&) {
    return !carried.IsValid();
}

// Ties both ends first, since MoveCarried takes the place from the carrier. The scripts run last,
// when the passenger is already in its new place.
void Agent::PickUp(const AgentHandle& agent) {
    const AgentHandle self = selfHandle, held = agent;
    Agent* const passenger = held.Get();
    if (!passenger) return;
    const bool isPointer = (kindFlags & PointerAgentKind) != 0;
    const int32_t layer = passenger->GetDrawingLayer();
    // Settled while the passenger still has its old status and plane, as both change below. Other
    // carriers than the pointer leave the mark false.
    passenger->held = isPointer && (layer == 2 || (layer == 1 && passenger->GetPlane(0) >= 0));
    passenger->carrier = self;
    carried = held;
    passenger->SetMovementStatus(Carried);
    passenger->velocity = {};
    passenger->resting = false;
    passenger->MoveCarried();
    // GetCarriedPlane gives -1 without an image, but also for an image on plane 0; the passenger
    // then keeps the plane it has.
    if (const int32_t plane = GetCarriedPlane(); plane != -1) passenger->ApplyPlane(plane);
    passenger->SetCameraShy(TestAttributes(CameraShy) != 0);

    ExecuteScriptForEventFromAgent(ScriptEvent::GotCarriedAgent, held, ZELKVar(), ZELKVar());
    if (isPointer) RunPointerScript(*passenger, ScriptEvent::PointerPickup);
}

// The handle is copied because the argument may be a reference to carried itself, which is cleared
// on the way.
void Agent::Drop(const AgentHandle& agent) {
    const AgentHandle self = selfHandle, dropped = agent;
    Agent* const passenger = dropped.Get();
    if (!passenger) return;
    const bool isPointer = (kindFlags & PointerAgentKind) != 0;
    // Where it is seen and in which metaroom has to be asked while it is still carried; the status
    // and the mark that change below may alter the answer.
    const SeenPlace before = passenger->GetSeenPlace();
    const int32_t metaRoom = passenger->GetMetaRoom();
    // LayDown reads the held mark, so it must run before the mark is cleared.
    if (isPointer) LayDown(*passenger);
    passenger->carrier.Clear();
    carried.Clear();
    passenger->SetMovementStatus(passenger->TestAttributes(Floatable) ? Floating : Autonomous);
    passenger->held = false;
    if (!isPointer) passenger->StaySeenAt(before);
    if (!isPointer && passenger->movementStatus == Autonomous) passenger->ShiftIntoWrapRange(metaRoom);
    // Undoes what PickUp took over from the carrier: the plane, and below it the shyness of
    // cameras.
    passenger->ApplyPlane(passenger->GetStoredPlane());
    passenger->SetCameraShy(passenger->TestAttributes(CameraShy) != 0);

    ExecuteScriptForEventFromAgent(ScriptEvent::LostCarriedAgent, dropped, ZELKVar(), ZELKVar());
    if (isPointer) RunPointerScript(*passenger, ScriptEvent::PointerDrop);
    // Asked after the scripts, which may have changed the attributes or the status. A passenger
    // that is not free to fly ends with no velocity.
    const bool isFree = passenger->TestAttributes(SufferCollisions) && passenger->movementStatus == Autonomous;
    passenger->velocity = {};
    // What flies by itself flies on when the hand is still.
    if (const Vector2 thrown = GetThrowVelocity(); isFree && thrown != Vector2()) passenger->SetInMotion(thrown);
    passenger->resting = false;
}

// What the pointer lets go stays where the user sees it, though it may change between the world and the screen.
void Agent::LayDown(Agent& passenger) const {
    // Three cases: what will float is moved to interface coordinates, what was held to the place
    // in the view, and anything else stays where it is. What does not float is then folded into
    // the metaroom that the camera shows.
    const bool willFloat = passenger.TestAttributes(Floatable) && passenger.GetPlane(0) >= 0;
    const MainCamera& camera = GetMainCamera();
    const Vector2 place = passenger.MapToView(passenger.position);
    if (willFloat)
        passenger.MoveTo(camera.ViewToInterface(place));
    else if (passenger.held)
        passenger.MoveTo(place);
    if (!willFloat) passenger.ShiftIntoWrapRange(camera.GetMetaRoomId());
}

// The pointer runs a script of the passenger's kind: the classifier is the passenger's with
// another event, and the passenger is the sender.
void Agent::RunPointerScript(const Agent& passenger, int32_t event) {
    Classifier script = passenger.classifier;
    script.SetEvent(event);
    ExecuteScriptFromAgent(script, passenger.selfHandle, ZELKVar(), ZELKVar());
}

// With force no vehicle is looked for and a safe place is always wanted. A floatable agent without
// force needs neither. For others, either a vehicle takes them, or the spot must lie in the room
// system.
bool Agent::RequestDrop(const AgentHandle& sender, const ZELKVar& first, const ZELKVar& second, bool force) {
    const AgentHandle self = selfHandle, from = sender, holder = carrier;
    if (!holder.IsValid()) return false;
    AgentHandle vehicle;
    bool needsPlace = force;
    if (!force && !TestAttributes(Floatable)) {
        const bool isInHand = holder.IsPointerAgent();
        vehicle = FindReceivingVehicle();
        const bool isVehicleFloating = vehicle.IsValid() && vehicle.Get()->movementStatus == Floating;
        // A floating vehicle takes agents from the pointer's hand, not from other carriers.
        if (isVehicleFloating && !isInHand) vehicle.Clear();
        const bool fits = vehicle.IsValid() || IsInRoomSystem();
        // Only the pointer refuses; another carrier lets go and a safe place is sought. Adding 2
        // and taking the rest by 3 steps the click back by one: 1 becomes 0, and 0 becomes 2.
        if (isInHand && (!fits || (isVehicleFloating && self.IsCreature()))) {
            // The click that was to let it go does not count.
            if (clickIndex >= 0) clickIndex = (clickIndex + 2) % 3;
            return false;
        }
        needsPlace = !fits;
    }

    // Has to be noted before Drop, which clears held.
    const bool changesScale = held && !TestAttributes(Floatable);
    holder.Get()->Drop(self);
    // A script may have given it to somebody else.
    const bool isFree = self.IsValid() && !carrier.IsValid();
    // Drop has run scripts, so the vehicle found earlier may be gone.
    const bool boards = isFree && vehicle.IsValid();
    // No throw goes on in a cabin.
    if (boards && holder.IsPointerAgent() && velocity != Vector2()) SetInMotion({});
    if (boards)
        vehicle.Get()->PickUp(self);
    else if (isFree && (needsPlace || (changesScale && !IsInRoomSystem())))
        MoveToSafePlaceNearby();
    // The handle from the start is used, as carrier is by now empty or names somebody else.
    ExecuteScriptForEventFromAgent(holder.IsVehicle() ? ScriptEvent::VehicleDrop : ScriptEvent::Drop, from, first,
                                   second);
    if (boards && vehicle.IsValid())
        ExecuteScriptForEventFromAgent(ScriptEvent::VehiclePickup, from, ZELKVar(), ZELKVar());
    return true;
}

// Among greedy cabins with room, the one with the highest carried plane wins, and of equals the
// last one visited: of 5, 9 and 9 it is the second 9. Planes below 0 are left out, and so is the
// present carrier.
AgentHandle Agent::FindReceivingVehicle() const {
    AgentHandle found;
    int32_t highestPlane = 0;
    GetAgentManager().ForEachAgent([&](const Agent& agent) {
        if (!agent.TestAttributes(GreedyCabin) || agent.GetSelfHandle() == carrier) return;
        const int32_t plane = agent.GetCarriedPlane();
        if (plane < highestPlane || !agent.HasRoomFor(*this)) return;
        found = agent.GetSelfHandle();
        highestPlane = plane;
    });
    return found;
}

// With a carry point at (100, 50) and a pick-up point of (10, 5), the top left corner goes to (90,
// 45).
void Agent::MoveCarried() {
    if (const Agent* const holder = carrier.Get()) MoveTo(holder->GetCarryPoint(-1, false) - GetPickUpPoint(-1));
}

// Works out the place anew and tells whether the agent had to move. An agent that is neither
// carried nor floating with a target stays put.
bool Agent::CatchUp() {
    Vector2 place = position;
    if (const Agent* const holder = movementStatus == Carried ? carrier.Get() : nullptr)
        place = holder->GetCarryPoint(-1, false) - GetPickUpPoint(-1);
    else if (movementStatus == Floating && floatTarget.IsValid())
        place = GetFloatingPlace();
    if (place == position) return false;
    MoveTo(place);
    return true;
}

Vector2 Agent::GetCarryPoint(int32_t pose, bool isRelative) const {
    const Vector2 base = isRelative ? Vector2() : position;
    const Vector2* const point = FindHandlePoint(carryPoints, pose);
    return point ? base + *point : base;
}

// Without a point of its own, an agent is held at half its width and a quarter of its height: 40
// by 80 gives (20, 20).
Vector2 Agent::GetPickUpPoint(int32_t pose) const {
    const Vector2* const point = FindHandlePoint(pickUpPoints, pose);
    return point ? *point : Vector2{width / 2, height / 4};
}

// A pose of -1 means the present one of part 0. Other negative poses become huge places and so
// find nothing, as does a point of (-1, -1), which marks one not set. The result points into the
// list and holds until that changes.
const Vector2* Agent::FindHandlePoint(const std::vector<Vector2>& points, int32_t pose) const {
    if (!GetMainImage()) return nullptr;
    const auto place = size_t(uint32_t(pose == -1 ? GetPose(0) : pose));
    return place < points.size() && points[place] != Vector2{-1, -1} ? &points[place] : nullptr;
}

// FindReceivingVehicle ranks vehicles by this number too.
int32_t Agent::GetCarriedPlane() const {
    return image ? WrappingSubtract(image->GetPlane(), 1) : -1;
}

void Agent::AddDefaultHandlePoints() {
    const EntityImage* const main = GetMainImage();
    const Gallery* const gallery = main ? main->sprite->gallery.get() : nullptr;
    if (!gallery) return;
    // Scripts may ask for more images than there are. Nobody knows yet how many a whole picture will be cut into, but
    // no sprite file holds more than these.
    const uint32_t available = gallery->awaitingSplit ? UINT16_MAX : gallery->imageCount;
    // With 10 images, a base of 8 and 5 asked for, 2 are left. The inner minimum keeps a base of
    // 12 from wrapping below zero; it gives 0. The lists only grow, so points already set stay.
    const size_t count = std::min(main->imageCount, available - std::min(available, main->baseImage));
    for (std::vector<Vector2>* const points : {&pickUpPoints, &carryPoints})
        if (points->size() < count) points->resize(count, {-1, -1});
}

// An agent hangs on itself as well. A chain that does not end within the limit, such as a ring,
// counts as hanging.
bool Agent::HangsOn(const Agent& other) const {
    const Agent* agent = this;
    for (int32_t step = 0; step < longestCarrierChain; ++step) {
        if (agent == &other) return true;
        agent = agent->carrier.Get();
        if (!agent) return false;
    }
    return true;
}

// Goes up past open cabins and carriers that are no vehicles to the first closed one. A ring ends
// at the limit with an empty handle.
AgentHandle Agent::FindEnclosingVehicle() const {
    AgentHandle vehicle = carrier;
    for (int32_t step = 0; step < longestCarrierChain && vehicle.IsValid(); ++step) {
        if (vehicle.IsVehicle() && !vehicle.Get()->TestAttributes(OpenAirCabin)) return vehicle;
        vehicle = AgentHandle(vehicle.Get()->carrier);
    }
    return {};
}

// --- Moving with others ---

void Agent::MoveRelative(Vector2 delta) {
    // A floating agent gets its place from its offset, so the offset is changed; a bare move would
    // be lost at the next update.
    if (movementStatus == Floating) {
        floatOffset = floatOffset + delta;
        UpdateFloatingPosition();
    } else {
        MoveTo(position + delta);
    }
}

void Agent::MoveBy(Vector2 delta) {
    MoveTo(position + delta);
}

void Agent::Displace(Vector2 delta) {
    if (delta != Vector2()) MoveAsDependent(delta, StartMovePass());
}

void Agent::MoveAsDependent(Vector2 delta, uint32_t pass) {
    if (lastMovePass == pass) return;
    // Marked before anything is handed on, so a ring of agents comes to an end when it reaches
    // this one again.
    lastMovePass = pass;
    MoveBy(delta);
    MoveDependents(delta, pass);
    // The room remembered for the old place is no longer good.
    roomCache.stamp = 0;
}

void Agent::MoveDependents(Vector2 delta, uint32_t pass) {
    // Both ends must agree: a passenger that names another carrier is not dragged along.
    if (Agent* const passenger = carried.Get(); passenger && passenger->carrier == selfHandle)
        passenger->MoveAsDependent(delta, pass);
    for (const AgentHandle& dependent : floatDependents)
        if (Agent* const agent = dependent.Get();
            agent && agent->floatTarget == selfHandle && agent->movementStatus == Floating)
            agent->MoveAsDependent(delta, pass);
}

// Unlike MoveDependents, this works out places anew instead of adding a distance. A dependent is
// placed before its own dependents, because theirs follow from its position.
void Agent::PlaceDependents(uint32_t pass) {
    const auto place = [pass](Agent& dependent) {
        if (std::exchange(dependent.lastMovePass, pass) == pass) return;
        dependent.movementStatus == Carried ? dependent.MoveCarried() : dependent.UpdateFloatingPosition();
        dependent.PlaceDependents(pass);
    };
    if (Agent* const passenger = carried.Get(); passenger && passenger->movementStatus == Carried) place(*passenger);
    for (const AgentHandle& dependent : floatDependents)
        if (Agent* const agent = dependent.Get(); agent && agent->movementStatus == Floating) place(*agent);
}

void Agent::ShiftIntoWrapRange(int32_t metaRoomId) {
    // The centre decides, not the left edge. In a metaroom from 0 to 1000, a centre at 1050 folds
    // to 50, so the agent and its dependents shift by -1000.
    const MetaRoom* const metaRoom = theWorld->GetMap().GetMetaRoom(metaRoomId);
    const float centre = GetCentre().x;
    if (!metaRoom || !metaRoom->wraps || !std::isfinite(centre)) return;
    // As exact as places are, and no more: the way of an agent depends on every bit.
    Displace({FoldIntoRange<float>(centre, metaRoom->bounds.left, metaRoom->width) - centre, 0});
}
