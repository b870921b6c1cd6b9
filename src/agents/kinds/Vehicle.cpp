/*
 * Carries other agents in a cabin, a rectangle relative to the vehicle's position. PickUp and Drop
 * change a passenger's carrier, movement status, place and plane together and run their script
 * last, when all of this agrees. In between, moves, planes, layers and camera shyness are handed
 * down to the passengers. The list and each passenger's carrier can disagree for a while, so
 * several walks test both.
 */
#include "agents/kinds/Vehicle.h"

#include <algorithm>
#include <set>
#include <utility>

#include "agents/ScriptEvents.h"
#include "common/Random.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/Lines.h"
#include "persistence/PersistentObjectFactory.h"
#include "persistence/QuillarksArchive.h"

// Scripts run whenever somebody comes or goes. They may change the list of passengers: it is walked by number.

namespace {

const RegisterPersistent<Vehicle> registration("Vehicle");

}  // namespace

Vehicle::Vehicle() {
    if (constructionError.empty()) kindFlags |= VehicleKind;
}

Vehicle::Vehicle(const Classifier& kind, const FilePath& gallery, int32_t imageCount, int32_t firstImage, int32_t plane)
    : CompoundAgent(kind, gallery, imageCount, firstImage, plane) {
    if (!constructionError.empty()) return;
    kindFlags |= VehicleKind;
    // At first the cabin is the whole body, measured from the vehicle's position.
    cabin = {0, 0, width, height};
    attributes = GreedyCabin;
}

bool Vehicle::Write(QuillarksArchive& archive) const {
    if (!CompoundAgent::Write(archive)) return false;
    archive.Write(cabin);
    archive.Write(cabinPlane);
    archive.Write(passengers);
    archive.Write(cabinCapacity);
    archive.Write(cabinRoom);
    return true;
}

bool Vehicle::Read(QuillarksArchive& archive) {
    if (!CompoundAgent::Read(archive)) return false;
    archive.Read(cabin);
    archive.Read(cabinPlane);
    archive.Read(passengers);
    // Nobody travels twice.
    std::set<const Agent*> known;
    // The first entry of a live agent stays and later ones go: A, B, A becomes A, B. Invalid
    // handles are left in the list.
    std::erase_if(passengers, [&known](const AgentHandle& passenger) {
        return passenger.IsValid() && !known.insert(passenger.Get()).second;
    });
    archive.Read(cabinCapacity);
    archive.Read(cabinRoom);
    return true;
}

void Vehicle::DetachLinks() {
    // The passengers leave first, while the vehicle's own links still stand.
    DropAll();
    CompoundAgent::DetachLinks();
}

void Vehicle::Update() {
    CompoundAgent::Update();
    if (garbage || !GetMainCamera().ShowsDebugMap()) return;
    const FloatRect walls = GetCabin();
    const Vector2 corners[] = {
        {walls.left, walls.top}, {walls.right, walls.top}, {walls.right, walls.bottom}, {walls.left, walls.bottom}};
    // The remainder closes the outline: corner 3 is joined to corner 0.
    for (size_t corner = 0; corner < 4; ++corner)
        DrawMark(MapToWorld(corners[corner]), MapToWorld(corners[(corner + 1) % 4]), {255, 255, 255});
}

bool Vehicle::SetAttributes(uint32_t newAttributes) {
    const bool wasRestricted = TestAttributes(RestrictedCabin) != 0;
    const bool fits = CompoundAgent::SetAttributes(newAttributes);
    const bool isRestricted = TestAttributes(RestrictedCabin) != 0;
    // Poses are held or freed only when the restriction really changes, not with every new set of
    // attributes.
    if (isRestricted != wasRestricted)
        for (const AgentHandle& passenger : passengers)
            if (Agent* const agent = passenger.Get()) agent->HoldPose(isRestricted);
    return fits;
}

void Vehicle::SetCameraShy(bool isShy) {
    CompoundAgent::SetCameraShy(isShy);
    // The flag stops a call that comes back to this vehicle through its passengers. MoveTo shares
    // it.
    if (std::exchange(isPassingOn, true)) return;
    for (const AgentHandle& passenger : passengers)
        if (Agent* const agent = passenger.Get(); agent && agent->carrier == selfHandle) agent->SetCameraShy(isShy);
    isPassingOn = false;
}

// --- The cabin ---

FloatRect Vehicle::GetCabin() const {
    // For a position of (100, 200), a cabin of {10, 5, 90, 60} lies at {110, 205, 190, 260} in the
    // world.
    return {position.x + cabin.left, position.y + cabin.top, position.x + cabin.right, position.y + cabin.bottom};
}

bool Vehicle::HasRoomFor(const Agent& agent) const {
    // It takes in what the user sees there.
    const OwnPoint centre = MapFrom(agent, agent.GetCentre());
    const FloatRect place = GetCabin();
    // The centre is passed as a rectangle without size, so it is the agent's middle that must be
    // in the cabin, not its whole body.
    return &agent != this && Meet(place, {centre.x, centre.y, centre.x, centre.y}) && Fits(agent);
}

bool Vehicle::Fits(const Agent& agent) const {
    // A capacity of 0 or less sets no limit.
    if (cabinCapacity > 0 && passengers.size() >= size_t(cabinCapacity)) return false;
    // One unit stays free at each wall: a cabin 100 wide takes agents narrower than 98 plus that
    // last unit, so 98 fits and 99 does not.
    return agent.GetWidth() < cabin.right - cabin.left - 1 && agent.GetHeight() < cabin.bottom - cabin.top - 1;
}

void Vehicle::PlacePassengers(size_t first) const {
    // With a capacity set, passengers lie one plane apart in the order of the list: a carried
    // plane of 50 gives 50, 51, 52. With capacity 0 they share one plane.
    for (size_t number = first; number < passengers.size(); ++number)
        ApplyPlaneTo(passengers[number], GetCarriedPlane() + (cabinCapacity != 0 ? int32_t(number) : 0));
}

void Vehicle::ApplyPlane(int32_t plane) {
    CompoundAgent::ApplyPlane(plane);
    PlacePassengers(0);
}

void Vehicle::UpdateDependentLayers() {
    CompoundAgent::UpdateDependentLayers();
    for (const AgentHandle& passenger : passengers)
        if (Agent* const agent = passenger.Get()) agent->RefreshDrawingLayer();
}

// --- Passengers ---

bool Vehicle::CanCarry(const AgentHandle& agent) {
    return agent.IsValid() && Fits(agent.AsAgent());
}

void Vehicle::PickUp(const AgentHandle& agent) {
    // The handles are copied, because the argument may belong to a list or field that changes
    // before the script at the end runs.
    const AgentHandle self = selfHandle, boarding = agent;
    Agent* const passenger = boarding.Get();
    if (!passenger) return;
    // The place the user sees is noted before carrier and status change, and put back after, since
    // both may alter how the position is read.
    const SeenPlace before = passenger->GetSeenPlace();
    passenger->carrier = self;
    passengers.push_back(boarding);
    passenger->SetMovementStatus(InVehicle);
    passenger->StaySeenAt(before);
    passenger->velocity = {};
    passenger->resting = false;
    passenger->unplaced = false;
    // This needs the place restored above: FindPlaceInCabin starts from where the passenger is
    // now.
    passenger->MoveTo(FindPlaceInCabin(*passenger));
    // The others keep their planes, so only the new last entry is placed.
    PlacePassengers(passengers.size() - 1);
    passenger->SetCameraShy(TestAttributes(CameraShy) != 0);
    if (TestAttributes(RestrictedCabin)) passenger->HoldPose(true);
    ExecuteScriptForEventFromAgent(ScriptEvent::GotCarriedAgent, boarding, ZELKVar(), ZELKVar());
}

// Where it is, when that is inside; else as near as the walls allow, or on the floor when it comes from outside.
Vector2 Vehicle::FindPlaceInCabin(const Agent& agent) const {
    const FloatRect walls = GetCabin();
    const FloatRect room = {walls.left + 1, walls.top + 1, walls.right - 1, walls.bottom - 1};
    // It may have come over the seam.
    const OwnPoint centre = WrapPointToAgent(Vector2(agent.GetCentre()));
    // The position keeps its offset from the centre, which may have been wrapped.
    const OwnPoint place = centre + (agent.GetPosition() - agent.GetCentre());
    const float width = agent.GetWidth(), height = agent.GetHeight();
    // Pushes a span back between two limits: with 101 to 199 and length 30, 95 becomes 101, 180
    // becomes 169, and 120 stays.
    const auto push = [](float from, float length, float low, float high) {
        return from < low ? low : from + length > high ? high - length : from;
    };
    const bool isInside =
        centre.x > walls.left && centre.x < walls.right && centre.y > walls.top && centre.y < walls.bottom;
    if (isInside) return {push(place.x, width, room.left, room.right), push(place.y, height, room.top, room.bottom)};
    // One from outside is centred on the floor: walls from 100 to 200 and a width of 30 give x =
    // 135; a bottom wall at 260 and a height of 40 give y = 219.
    return {walls.left + (walls.right - walls.left - width) / 2, room.bottom - height};
}

void Vehicle::Drop(const AgentHandle& agent) {
    // The argument may be an entry of passengers itself, which the erase below would change.
    const AgentHandle self = selfHandle, leaving = agent;
    Agent* const passenger = leaving.Get();
    if (!passenger) return;
    const SeenPlace before = passenger->GetSeenPlace();
    // The metaroom is asked for while the passenger still has its carrier, and is needed after it
    // has lost it.
    const int32_t metaRoom = passenger->GetMetaRoom();
    passenger->carrier.Clear();
    if (const auto place = std::ranges::find(passengers, leaving); place != passengers.end()) {
        const auto next = passengers.erase(place);
        // Those behind the gap move up by one and need new planes. With capacity 0 all share a
        // plane and nothing changes.
        if (cabinCapacity != 0) PlacePassengers(size_t(next - passengers.begin()));
    }
    passenger->SetMovementStatus(passenger->TestAttributes(Floatable) ? Floating : Autonomous);
    passenger->StaySeenAt(before);
    if (passenger->movementStatus == Autonomous) passenger->ShiftIntoWrapRange(metaRoom);
    // The plane of the cabin gives way to the passenger's own, and so does the shyness in the next
    // line.
    passenger->ApplyPlane(passenger->GetStoredPlane());
    passenger->SetCameraShy(passenger->TestAttributes(CameraShy) != 0);
    // One that collides and moves by itself keeps its speed and gets the vehicle's on top: (2, 0)
    // and (5, -1) make (7, -1). Others stop dead.
    const bool fliesOn = passenger->TestAttributes(SufferCollisions) && passenger->movementStatus == Autonomous;
    if (!fliesOn)
        passenger->velocity = {};
    else if (velocity != Vector2())
        passenger->SetInMotion(passenger->velocity + velocity);
    passenger->resting = false;
    if (TestAttributes(RestrictedCabin)) passenger->HoldPose(false);
    ExecuteScriptForEventFromAgent(ScriptEvent::LostCarriedAgent, leaving, ZELKVar(), ZELKVar());
}

void Vehicle::DropAll() {
    const AgentHandle self = selfHandle;
    while (!passengers.empty()) {
        const AgentHandle passenger = passengers.front();
        // An entry whose carrier is another agent by now is not dropped, just taken off the list.
        if (passenger.IsValid() && passenger.Get()->carrier == self)
            passenger.Get()->RequestDrop(self, ZELKVar(), ZELKVar(), true);
        // Whatever has become of it: it travels no more.
        if (!passengers.empty() && passengers.front() == passenger) passengers.erase(passengers.begin());
    }
}

AgentHandle Vehicle::GetCarried() const {
    if (passengers.empty()) return {};
    constexpr uint64_t range = 1 << 15;
    const uint64_t draw = NextRandom() >> 17;
    // Scales a draw out of 32768 to the list: with 3 passengers, 20000 gives 60000 / 32768, so
    // number 1, the second. This relies on draws of 32 bits, of which the upper 15 remain.
    return AgentHandle(passengers[size_t(draw * passengers.size() / range)]);
}

void Vehicle::MoveTo(Vector2 newPosition) {
    // The way is worked out before the base changes the position.
    const Vector2 way = newPosition - position;
    CompoundAgent::MoveTo(newPosition);
    // A second call from within the walk moves the vehicle but not its passengers again.
    if (way == Vector2() || isPassingOn) return;
    isPassingOn = true;
    for (const AgentHandle& passenger : passengers)
        if (Agent* const agent = passenger.Get(); agent && agent->carrier == selfHandle) agent->MoveBy(way);
    isPassingOn = false;
}

void Vehicle::PlaceDependents(uint32_t pass) {
    CompoundAgent::PlaceDependents(pass);
    // The pass number marks who has been placed: a passenger that already bears it is skipped, so
    // one reached by two ways is placed once and a ring of carriers comes to an end.
    for (const AgentHandle& passenger : passengers)
        if (Agent* const agent = passenger.Get();
            agent && agent->carrier == selfHandle && std::exchange(agent->lastMovePass, pass) != pass)
            agent->PlaceDependents(pass);
}
