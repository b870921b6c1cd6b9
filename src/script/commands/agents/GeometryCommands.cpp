/*
 * Answers where an agent is, how large it is and how far it is from another, and sets its range,
 * plane, handling points and core. Horizontal places pass through GetPlaceForScripts before a
 * script sees them, while vertical ones come straight from the agent. Distances run from centre to
 * centre and share GetWay. The core is stored by CORE and borrowed for a moment by TCOR, which has
 * to put it back.
 */
#include <algorithm>

#include "agents/Agent.h"
#include "common/Numbers.h"
#include "script/commands/Handlers.h"
#include "world/map/Map.h"
#include "world/World.h"

// Where agents are, how large and how far apart; their solid core, and by which points they hold one another.
namespace {

// --- Place and size ---

Vector2 GetCorner(const Agent& agent) {
    // Callers use just the x of this; for the top they ask the agent itself.
    return agent.GetPlaceForScripts(agent.GetPosition());
}

float FloatRV_POSX(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    return target->GetPlaceForScripts(target->GetCentre()).x;
}
float FloatRV_POSY(ZELKMachine& machine) {
    return GetTarget(machine)->GetCentre().y;
}
float FloatRV_POSL(ZELKMachine& machine) {
    return GetCorner(*GetTarget(machine)).x;
}
float FloatRV_POST(ZELKMachine& machine) {
    return GetTarget(machine)->GetPosition().y;
}
float FloatRV_POSR(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    // Adds the width to the left edge that scripts see, and does not convert the right edge by
    // itself. So POSR less POSL is always the width: a left edge of 100 and a width of 40 give
    // 140.
    return GetCorner(*target).x + target->GetWidth();
}
float FloatRV_POSB(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    return target->GetPosition().y + target->GetHeight();
}
int32_t IntegerRV_WDTH(ZELKMachine& machine) {
    return RoundToInteger(GetTarget(machine)->GetWidth());
}
int32_t IntegerRV_HGHT(ZELKMachine& machine) {
    return RoundToInteger(GetTarget(machine)->GetHeight());
}
int32_t IntegerRV_PWTH(ZELKMachine& machine) {
    return RoundToInteger(GetTarget(machine)->GetPartSize(machine.partNumber).x);
}
int32_t IntegerRV_PHGT(ZELKMachine& machine) {
    return RoundToInteger(GetTarget(machine)->GetPartSize(machine.partNumber).y);
}

// --- Distances ---

// From centre to centre.
Vector2 GetWay(const Agent& from, const Agent& to) {
    return from.GetWayTo(to, from.GetCentre(), to.GetCentre());
}
Vector2 FetchWay(ZELKMachine& machine) {
    // Two statements fix which operand is the start of the way. As arguments of one call they
    // could be fetched in either order, which would turn the sign of RELX and RELY.
    const auto first = FetchLiveAgent(machine);
    const auto second = FetchLiveAgent(machine);
    return GetWay(*first, *second);
}

float FloatRV_DISQ(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const AgentHandle other = machine.FetchAgent();
    const Vector2 way = GetWay(*target, other.AsAgent());
    // The square of the distance, with no root taken: a way of 3 across and 4 down gives 25.
    return Dot(way, way);
}
float FloatRV_RELX(ZELKMachine& machine) {
    return FetchWay(machine).x;
}
float FloatRV_RELY(ZELKMachine& machine) {
    return FetchWay(machine).y;
}

void Command_RNGE(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const float distance = machine.FetchFloat();
    // Both bounds are themselves refused. Written as a negated condition, the test also refuses a
    // value that is no number, since every comparison with that is false.
    if (!(distance > 1 && distance < 46000)) ThrowRunError(RunError::OutOfRange);
    target->range = distance;
}
float FloatRV_RNGE(ZELKMachine& machine) {
    return GetTarget(machine)->GetRange();
}

// --- Plane ---

void Command_PLNE(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->SetPlane(machine.FetchInteger(), machine.partNumber);
}
int32_t IntegerRV_PLNE(ZELKMachine& machine) {
    return GetTarget(machine)->GetPlane(machine.partNumber);
}

// --- The points for picking up, one for each pose ---

void SetHandlePoint(ZELKMachine& machine, std::vector<Vector2> Agent::*list) {
    // Serves both lists, the caller saying which one by a pointer to the member. The list is never
    // made longer here, so a pose has to be there already.
    const auto target = GetTarget(machine);
    const int32_t pose = machine.FetchInteger();
    const auto x = float(machine.FetchInteger());
    const Vector2 point = {x, float(machine.FetchInteger())};
    std::vector<Vector2>& points = (*target).*list;
    // Pose -1 sets the point for every pose in the list. Otherwise, with three poses, 0 to 2 are
    // taken and 3 or -2 raise the error. The test for a negative number comes before the cast,
    // which would turn it into a huge index.
    if (pose == -1)
        std::ranges::fill(points, point);
    else if (pose >= 0 && size_t(pose) < points.size())
        points[size_t(pose)] = point;
    else
        ThrowRunError(RunError::NoPose);
}
void Command_PUPT(ZELKMachine& machine) {
    SetHandlePoint(machine, &Agent::carryPoints);
}
void Command_PUHL(ZELKMachine& machine) {
    SetHandlePoint(machine, &Agent::pickUpPoints);
}

// Fetches which coordinate is wanted: 1 is x and any other number is y. The callers fetch the pose
// while working out the point argument, so the pose is read before this operand.
int32_t FetchCoordinateOf(ZELKMachine& machine, Vector2 point) {
    return TruncateToInteger(machine.FetchInteger() == 1 ? point.x : point.y);
}
int32_t IntegerRV_PUPT(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    return FetchCoordinateOf(machine, target->GetCarryPoint(machine.FetchInteger(), true));
}
int32_t IntegerRV_PUHL(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    return FetchCoordinateOf(machine, target->GetPickUpPoint(machine.FetchInteger()));
}

// --- The core ---

void Command_DCOR(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->showsCore = machine.FetchInteger() != 0;
}

// Top, bottom, left, right; either of two sides may come first.
FloatRect FetchCore(ZELKMachine& machine) {
    // One statement for each side, because the order of the fetches is the order of the operands.
    // CORE and TCOR both read their rectangle here.
    FloatRect core;
    core.top = machine.FetchFloat();
    core.bottom = machine.FetchFloat();
    core.left = machine.FetchFloat();
    core.right = machine.FetchFloat();
    return core;
}
void Command_CORE(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->SetCoreRectangle(FetchCore(machine));
}
void StringRV_CORE(ZELKMachine& machine, std::string& text) {
    const FloatRect core = GetTarget(machine)->coreRectangle;
    // Gives the sides in the order in which CORE takes them. %g drops trailing zeros, so 20 is
    // written as 20 and 10.5 as 10.5.
    text = FormatText("%g %g %g %g", core.top, core.bottom, core.left, core.right);
}
int32_t IntegerRV_TCOR(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const FloatRect tested = FetchCore(machine);
    // A copy, taken before the tested core replaces the present one.
    const FloatRect present = target->coreRectangle;
    // The agent tests its position with the core it has, so the tested one has to be set for the
    // time of the question. Nothing may return between here and the line that restores the old
    // core, or the agent would keep the tested one.
    target->SetCoreRectangle(tested);
    const bool fits = target->TestCurrentPosition(true);
    target->SetCoreRectangle(present);
    return fits;
}

const RegisterHandlers registration = {
    {"POSX", FloatRV_POSX},   {"POSY", FloatRV_POSY},   {"POSL", FloatRV_POSL},   {"POST", FloatRV_POST},
    {"POSR", FloatRV_POSR},   {"POSB", FloatRV_POSB},   {"PHGT", IntegerRV_PHGT}, {"DISQ", FloatRV_DISQ},
    {"RELX", FloatRV_RELX},   {"RELY", FloatRV_RELY},   {"RNGE", Command_RNGE},   {"RNGE", FloatRV_RNGE},
    {"PLNE", Command_PLNE},   {"PLNE", IntegerRV_PLNE}, {"PUPT", Command_PUPT},   {"PUHL", Command_PUHL},
    {"PUPT", IntegerRV_PUPT}, {"PUHL", IntegerRV_PUHL}, {"DCOR", Command_DCOR},   {"CORE", Command_CORE},
    {"CORE", StringRV_CORE},  {"TCOR", IntegerRV_TCOR}, {"PWTH", IntegerRV_PWTH}, {"WDTH", IntegerRV_WDTH},
    {"HGHT", IntegerRV_HGHT},
};

}  // namespace
