/*
 * Sets and reads the cabin of a vehicle and brings passengers in and out of it. SPAS and RPAS take
 * the vehicle as an operand, while the other words work on the target, which must be a vehicle.
 * Boarding goes through CallAboard, which only writes messages, so a passenger is not yet in the
 * cabin when SPAS or GPAS ends. Leaving calls RequestDrop on the passenger directly, and that can
 * run scripts while DPAS is still going through its list.
 */
#include "agents/kinds/Vehicle.h"
#include "agents/manager/AgentManager.h"
#include "agents/ScriptEvents.h"
#include "common/Numbers.h"
#include "script/commands/Handlers.h"
#include "world/World.h"

// Cabins, and who travels in them.
namespace {

// --- The cabin ---

void Command_CABN(ZELKMachine& machine) {
    // Left, top, right and bottom are gathered here first, so the vehicle gets its new cabin in
    // one step after the last operand has been read. If reading one fails, the old cabin stays
    // whole.
    FloatRect cabin;
    cabin.left = float(machine.FetchInteger());
    cabin.top = float(machine.FetchInteger());
    cabin.right = float(machine.FetchInteger());
    cabin.bottom = float(machine.FetchInteger());
    GetTargetVehicle(machine)->cabin = cabin;
}
int32_t IntegerRV_CABL(ZELKMachine& machine) {
    return TruncateToInteger(GetTargetVehicle(machine)->cabin.left);
}
int32_t IntegerRV_CABT(ZELKMachine& machine) {
    return TruncateToInteger(GetTargetVehicle(machine)->cabin.top);
}
int32_t IntegerRV_CABR(ZELKMachine& machine) {
    return TruncateToInteger(GetTargetVehicle(machine)->cabin.right);
}
int32_t IntegerRV_CABB(ZELKMachine& machine) {
    return TruncateToInteger(GetTargetVehicle(machine)->cabin.bottom);
}

void Command_CABP(ZELKMachine& machine) {
    const int32_t plane = machine.FetchInteger();
    const auto vehicle = GetTargetVehicle(machine);
    // The new cabin plane must be stored before ApplyPlane. That call passes the plane which the
    // vehicle already has, so the vehicle itself stays where it was.
    vehicle->cabinPlane = plane;
    // The passengers follow.
    vehicle->ApplyPlane(vehicle->GetPlane(0));
}
int32_t IntegerRV_CABP(ZELKMachine& machine) {
    return GetTargetVehicle(machine)->cabinPlane;
}
void Command_CABW(ZELKMachine& machine) {
    // Evaluating an operand can end agents, so the vehicle is looked up afterwards. CABP and CABV
    // keep to the same order.
    const int32_t capacity = machine.FetchInteger();
    GetTargetVehicle(machine)->cabinCapacity = capacity;
}
void Command_CABV(ZELKMachine& machine) {
    const int32_t room = machine.FetchInteger();
    GetTargetVehicle(machine)->cabinRoom = room;
}
int32_t IntegerRV_CABV(ZELKMachine& machine) {
    return GetTargetVehicle(machine)->cabinRoom;
}

// --- One passenger ---

// Both are operands; only the passenger may be null.
struct Journey {
    AgentHandle vehicle;
    AgentHandle passenger;
};
// Reads both operands before it checks the vehicle, the vehicle first. The passenger goes back
// unchecked, so callers must test it before they use it.
Journey FetchJourney(ZELKMachine& machine) {
    Journey journey;
    journey.vehicle = machine.FetchAgent();
    journey.passenger = machine.FetchAgent();
    if (!journey.vehicle.IsVehicle()) ThrowRunError(RunError::NotAVehicle);
    return journey;
}

// It boards when it gets the messages.
void CallAboard(const AgentHandle& vehicle, const AgentHandle& passenger) {
    // The order counts: the passenger is told to let go of hands before it is told that it is
    // picked up.
    GetWorld().WriteMessageOfScript(vehicle, passenger, MessageNumber::StopHoldHands);
    GetWorld().WriteMessageOfScript(vehicle, passenger, MessageNumber::Pickup);
}
// A null passenger is passed over without an error, but a first operand that is not a vehicle
// stops the script even then.
void Command_SPAS(ZELKMachine& machine) {
    const auto [vehicle, passenger] = FetchJourney(machine);
    if (passenger.IsValid()) CallAboard(vehicle, passenger);
}
void Command_RPAS(ZELKMachine& machine) {
    const auto [vehicle, passenger] = FetchJourney(machine);
    if (passenger.IsValid()) passenger.AsAgent().RequestDrop(vehicle, ZELKVar(), ZELKVar(), true);
}

// --- All passengers of a kind ---

void Command_GPAS(ZELKMachine& machine) {
    const Classifier query = FetchClassifier(machine);
    // Only 1 chooses the cabin; any other number takes the whole body of the vehicle. For a
    // vehicle at 100, 50 that is 200 wide and 80 high, the body runs from 100, 50 to 300, 130.
    const bool isCabin = machine.FetchInteger() == 1;
    const auto vehicle = GetTargetVehicle(machine);
    const OwnPoint corner = vehicle->GetPosition();
    const FloatRect place =
        isCabin ? vehicle->GetCabin()
                : FloatRect{corner.x, corner.y, corner.x + vehicle->GetWidth(), corner.y + vehicle->GetHeight()};
    // Up to here the place is in the vehicle's own coordinates; the candidates are compared with
    // it in those of the world.
    const FloatRect placeInWorld = vehicle->MapToWorld(place);

    std::vector<AgentHandle> found;
    GetAgentManager().FindByClassifier(query, found);
    for (const AgentHandle& passenger : found) {
        const Agent& agent = passenger.AsAgent();
        // The vehicle overlaps its own rectangle, so if it matched the query it would be called
        // aboard itself. Agents that already have a carrier are left alone, which includes those
        // who sit in this vehicle.
        if (passenger == vehicle.GetHandle() || agent.GetCarrier().IsValid()) continue;
        if (agent.OverlapsRect(placeInWorld)) CallAboard(vehicle.GetHandle(), passenger);
    }
}

void Command_DPAS(ZELKMachine& machine) {
    const Classifier query = FetchClassifier(machine);
    const auto vehicle = GetTargetVehicle(machine);
    // Scripts run at every drop: the list may change in any way.
    const std::vector<AgentHandle> passengers = vehicle->passengers;
    for (const AgentHandle& passenger : passengers) {
        // Each handle is looked up afresh, since the script of an earlier drop may have ended this
        // passenger or moved it elsewhere. One whose carrier is no longer this vehicle is skipped.
        Agent* const agent = passenger.Get();
        if (agent && agent->GetCarrier() == vehicle.GetHandle() && query.Matches(agent->GetClassifier()))
            agent->RequestDrop(vehicle.GetHandle(), ZELKVar(), ZELKVar(), true);
    }
}

void Command_EPAS(ZELKMachine& machine) {
    // The owner is not used, so the call can only serve as a test that there is one. It comes
    // before anything is read from the script.
    GetOwner(machine);
    if (!machine.targ.IsVehicle()) ThrowRunError(RunError::NotAVehicle);
    // A copy of the handle, so that the list is filled from this vehicle whatever becomes of targ.
    const AgentHandle vehicle = machine.targ;
    // The offset stands before the classifier in the script and has to be fetched first.
    const int32_t next = machine.FetchOffset();
    const Classifier query = FetchClassifier(machine);
    // The function only fills the list that VisitAgents hands to it. It skips handles in the cabin
    // whose agent is gone, since AsAgent needs a valid one.
    VisitAgents(machine, next, [&](std::vector<AgentHandle>& found) {
        for (const AgentHandle& passenger : vehicle.AsVehicle().passengers)
            if (passenger.IsValid() && query.Matches(passenger.AsAgent().GetClassifier())) found.push_back(passenger);
    });
}

// CABP and CABV stand here twice, once as a command that sets the value and once as a function
// that reads it. The two handlers differ in their return type.
const RegisterHandlers registration = {
    {"CABN", Command_CABN},   {"CABL", IntegerRV_CABL}, {"CABT", IntegerRV_CABT}, {"CABR", IntegerRV_CABR},
    {"CABB", IntegerRV_CABB}, {"CABP", Command_CABP},   {"CABP", IntegerRV_CABP}, {"CABW", Command_CABW},
    {"CABV", Command_CABV},   {"CABV", IntegerRV_CABV}, {"SPAS", Command_SPAS},   {"RPAS", Command_RPAS},
    {"GPAS", Command_GPAS},   {"DPAS", Command_DPAS},   {"EPAS", Command_EPAS},
};

}  // namespace
