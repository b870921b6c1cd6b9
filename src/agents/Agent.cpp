/*
 * Holds the life of an agent and the changes to its place, size and attributes. An agent is kept
 * alive by counted handles, the first of which is its own selfHandle. MakeGarbage therefore has to
 * undo all links to others before it clears that handle, and the object itself goes when the last
 * handle does. Changes of size and position end with an update of the spatial index, which must
 * see the new values. The core rectangle follows the size of the agent as long as it equals a
 * default FloatRect.
 */
#include "agents/Agent.h"

#include <algorithm>
#include <utility>

#include "agents/manager/AgentSpatialIndex.h"
#include "creature/genome/GenomeSlots.h"
#include "creature/language/Voice.h"
#include "display/entity/EntityImage.h"
#include "persistence/PersistentObjectFactory.h"
#include "script/machine/ZELKMachine.h"
#include "world/World.h"

namespace {

const RegisterPersistent<Agent> registration("Agent");

}  // namespace

// Lets no exception out. Whoever creates an agent has to look at constructionError: after a
// failure the agent has no kind and no handle to itself. The destructor still runs for such an
// agent, so the count of live agents stays right.
Agent::Agent() {
    ++liveAgentCount;
    try {
        machineStack.push_back(std::make_unique<ZELKMachine>());
    } catch (const BasicException& exception) {
        constructionError = exception.what();
    } catch (...) {
        constructionError = "NLE0013: Unknown exception caught in agent constructor";
    }
    if (!constructionError.empty()) {
        kindFlags = 0;
        return;
    }
    // From here on the agent owns itself. It lives at least until MakeGarbage clears this handle.
    selfHandle = AgentHandle(this);
    ports.owner = selfHandle;
}

Agent::~Agent() {
    // An archive drops agents that still hold themselves: those handles must not destroy the agent once more.
    ++referenceCount;
    --liveAgentCount;
}

// Takes the agent apart but does not delete it. Messages and links go first, while the handles to
// the other agents are still set; variables, machines and ports follow, and the flag comes last.
void Agent::MakeGarbage() {
    // Keeps the agent alive to the end of the function. Without it, clearing selfHandle could
    // destroy the object before garbage is set.
    const AgentHandle self = selfHandle;

    RevokeEmission();
    if (theWorld && hasMessages) theWorld->ForgetMessages(self);
    DetachLinks();
    if (genomeSlots)
        for (int32_t slot = 0; slot < genomeSlots->GetCount(); ++slot) genomeSlots->Clear(slot);
    if (movementStatus == Floating) SetMovementStatus(Autonomous);

    for (ZELKVar& variable : variables) variable.SetInteger(0);
    // Noted before the map is cleared, as the variables are gone afterwards.
    for (const auto& [name, variable] : namedVariables) ZELKMachine::NoteRemoval(variable);
    namedVariables.clear();
    running = false;
    for (auto* const machines : {&machineStack, &machinePool}) {
        while (!machines->empty()) {
            // Taken out of the list before it is discarded, so that whatever Discard sets off does
            // not find it there.
            std::unique_ptr<ZELKMachine> machine = std::move(machines->back());
            machines->pop_back();
            ZELKMachine::Discard(std::move(machine));
        }
    }
    ports.SetOwner({});
    image.reset();
    kindFlags = 0;
    StopControlledSound(true);
    // Agents of a damaged archive may hold one another, or themselves, where nobody has let them go.
    for (AgentHandle* const other : {&carrier, &carried, &floatTarget, &selfHandle}) other->Clear();
    floatDependents.clear();
    garbage = true;
}

// Ends each relation from the side that depends on it: this agent asks its carrier to be dropped,
// its passenger asks the same of this agent, and those that float relative to it leave.
void Agent::DetachLinks() {
    const AgentHandle self = selfHandle;
    ports.DisconnectAll();
    RequestDrop(self, ZELKVar(), ZELKVar(), true);
    if (Agent* const passenger = carried.Get()) passenger->RequestDrop(self, ZELKVar(), ZELKVar(), true);
    LeaveFloatRelation();
    // The list is taken away first, so the loop walks over its own copy while the agents that
    // leave may change the member. Handles that have become empty are passed over.
    for (const AgentHandle& dependent : std::exchange(floatDependents, {}))
        if (Agent* const agent = dependent.Get()) agent->LeaveFloatRelation();
}

// Stores the new attributes, then brings movement, place and image in line with them. False means
// that the agent cannot stand where it is with collisions on; the new attributes are stored by
// then, but the later steps have not been taken.
bool Agent::SetAttributes(uint32_t newAttributes) {
    const SeenPlace before = GetSeenPlace();
    // Beside a partner in the world it may hang over the seam.
    const bool hasPartner = movementStatus == Floating && FindBearer().movementStatus != Floating;
    // Has to be asked before the movement status changes, because the partner is lost with it. -1
    // stands for no partner.
    const int32_t metaRoomOfPartner = hasPartner ? GetMetaRoom() : -1;
    // Only bits that were not set before: from 0101 to 0110, this is 0010.
    const uint32_t added = newAttributes & ~attributes;
    attributes = newAttributes;
    if (added & (SufferCollisions | SufferPhysics)) onFloor = true;
    // An agent that has no place yet is not tested, as it has no position that could be wrong.
    if ((attributes & SufferCollisions) && !unplaced && !TestCurrentPosition(true)) return false;

    if ((attributes & Floatable) && movementStatus == Autonomous) {
        SetMovementStatus(Floating);
        // Nothing would ever end its fall there.
        if (!unplaced) {
            velocity = {};
            if (TestAttributes(Rotatable | Presence)) UpdatePresence();
        }
    }
    if (!(attributes & Floatable) && movementStatus == Floating) SetMovementStatus(Autonomous);
    // Comes after the change of status, which decides how the position is understood, and brings
    // the agent back to where it was seen before.
    StaySeenAt(before);
    if (movementStatus == Autonomous) ShiftIntoWrapRange(metaRoomOfPartner);
    // Done whenever physics is on, not only when it is new, so an agent at rest is looked at again
    // after each call.
    if (attributes & SufferPhysics) resting = false;
    if (EntityImage* const main = FindImage(0); main && !TestAttributes(Rotatable | Presence)) main->TurnAnimation(0);
    SetCameraShy((attributes & CameraShy) != 0);
    return true;
}

void Agent::SetBoundingBox(bool isShown, uint8_t red, uint8_t green, uint8_t blue) {
    showsBoundingBox = isShown;
    boundingBoxColour = {red, green, blue};
}

GenomeSlots& Agent::GetGenomeSlots() {
    // Made at the first request. MakeGarbage tests the pointer instead of calling this, so that it
    // does not make slots only to clear them.
    if (!genomeSlots) genomeSlots = std::make_unique<GenomeSlots>();
    return *genomeSlots;
}

Voice& Agent::GetVoice() {
    if (!voice) voice = std::make_unique<Voice>();
    return *voice;
}

void Agent::Speak(const std::string& text) {
    // An agent whose voice was never asked for stays silent; speaking does not make one. The two
    // variables below get their values from NextSound and are read only when it returns true.
    if (!voice || !voice->BeginSpeech(text)) return;
    uint32_t token;
    int32_t startTime;
    while (voice->NextSound(token, startTime)) PlaySoundToken(token, startTime);
}

// Tells whether a search for the name leads back to this very entry. NextVariableName needs that,
// because the name it returns is all that its next call has to go on from.
bool Agent::IsFoundByName(const NamedVariables::value_type& variable) const {
    const auto found = namedVariables.find(ZELKVar(variable.first));
    return found != namedVariables.end() && &*found == &variable;
}

// Walks through the names, one for each call. With the names "a" and "b" in this order, "" gives
// "a", "a" gives "b", and "b" gives "" for the end. A name that is not in the map also gives "".
void Agent::NextVariableName(ZELKVar& name) const {
    const bool isStart = name.IsString() && name.GetString().empty();
    auto next = isStart ? namedVariables.begin() : namedVariables.find(name);
    if (!isStart && next != namedVariables.end()) ++next;
    // The empty text would be taken for the end.
    const auto isTold = [this](const auto& variable) {
        return IsFoundByName(variable) && !(variable.first.IsString() && variable.first.GetString().empty());
    };
    next = std::find_if(next, namedVariables.end(), isTold);
    if (next == namedVariables.end())
        name.SetString("");
    else
        name = next->first;
}

void Agent::SetWidth(float newWidth) {
    width = newWidth;
    // Without a core rectangle of its own, the core is as wide as the agent.
    if (coreRectangle == FloatRect()) coreWidth = width;
    theAgentSpatialIndex.UpdateAgent(*this);
}

void Agent::SetHeight(float newHeight) {
    height = newHeight;
    if (coreRectangle == FloatRect()) coreHeight = height;
    theAgentSpatialIndex.UpdateAgent(*this);
}

void Agent::MoveTo(Vector2 newPosition) {
    position = newPosition;
    // The core keeps its offset: at (100, 100), a rectangle with left 10 and top 5 puts it at
    // (110, 105).
    corePosition = position + Vector2{coreRectangle.left, coreRectangle.top};
    onFloor = true;
    theAgentSpatialIndex.UpdateAgent(*this);
}

void Agent::SetCoreRectangle(const FloatRect& rectangle) {
    // The corners may come in any order. From left 30, top 20, right 10 and bottom 5 this makes
    // 10, 5, 30 and 20, so the core is 20 wide and 15 high and never negative.
    coreRectangle = {std::min(rectangle.left, rectangle.right), std::min(rectangle.top, rectangle.bottom),
                     std::max(rectangle.left, rectangle.right), std::max(rectangle.top, rectangle.bottom)};
    // A default rectangle gives the size back to the agent, and SetWidth and SetHeight then carry
    // the core along again.
    const bool followsSize = coreRectangle == FloatRect();
    coreWidth = followsSize ? width : coreRectangle.right - coreRectangle.left;
    coreHeight = followsSize ? height : coreRectangle.bottom - coreRectangle.top;
    corePosition = position + Vector2{coreRectangle.left, coreRectangle.top};
}
