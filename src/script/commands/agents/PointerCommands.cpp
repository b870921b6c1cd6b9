/*
 * Script words for clicks, the input mask and the hand. An agent's click setting has two forms:
 * clickIndex -1 stands for one fixed clickAction, any other index for a place in a cycle of three
 * messages, and whichever of CLAC and CLIK wrote last decides the form. The words for the hand ask
 * the agent manager for it on each call; those with arguments fetch them first, so the script is
 * read to the same point whether there is a hand or not.
 */
#include <algorithm>

#include "agents/Agent.h"
#include "agents/kinds/CompoundAgent.h"
#include "agents/kinds/PointerAgent.h"
#include "agents/manager/AgentManager.h"
#include "creature/AgentCategories.h"
#include "creature/Creature.h"
#include "script/commands/Handlers.h"

// Clicks, raw input, and the user's hand with its name.
namespace {

// --- What a click does ---

void Command_CLAC(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->clickAction = machine.FetchInteger();
    // Ends a cycle set by CLIK. Its messages stay stored, but the index of -1 keeps them from
    // being reported.
    target->clickIndex = -1;
}
int32_t IntegerRV_CLAC(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    // After CLAC 5 this gives 5. After CLIK 10 20 30 the index is no longer -1, so it gives -2
    // instead of an action that is out of use.
    return target->clickIndex == -1 ? target->clickAction : -2;
}

// Three messages in turn; three times -1 ends that, and leaves the agent without any.
void Command_CLIK(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    std::array<int32_t, 3> messages;
    for (int32_t& message : messages) message = machine.FetchInteger();
    if (std::ranges::all_of(messages, [](int32_t message) { return message == -1; })) {
        target->clickAction = -1;
        target->clickIndex = -1;
    } else {
        target->clickMessages = messages;
        target->clickIndex = 0;
    }
}
// 0 asks for the place in the cycle, from 1 on; 1 to 3 for a message.
int32_t IntegerRV_CLIK(ZELKMachine& machine) {
    const int32_t which = machine.FetchInteger();
    const auto target = GetTarget(machine);
    if (which < 0 || which > 3) ThrowRunError(RunError::NoClick);
    // No cycle is set. Asking for the place gives -1 when the fixed action is -2; every other case
    // gives -2.
    if (target->clickIndex == -1) return which == 0 && target->clickAction == -2 ? -1 : -2;
    // Right after CLIK 10 20 30, asking 0 gives 1, and asking 2 gives 20 from slot 1.
    return which == 0 ? target->clickIndex + 1 : target->clickMessages[size_t(which - 1)];
}

// --- Raw input ---

void Command_IMSK(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    target->inputMask = uint32_t(machine.FetchInteger());
    // Agents that follow the mouse may be drawn in another layer.
    if (target->GetDrawingLayer() != target->drawingLayer) target->RefreshDrawingLayer();
}
int32_t IntegerRV_IMSK(ZELKMachine& machine) {
    return int32_t(GetTarget(machine)->inputMask);
}

// --- The hand. Without one, nothing happens and nothing is found. ---

PointerAgent* FindPointer() {
    const AgentHandle& pointer = GetAgentManager().GetPointer();
    return pointer.IsValid() ? pointer.Get<PointerAgent>() : nullptr;
}

void Command_MOUS(ZELKMachine& machine) {
    const int32_t mode = machine.FetchInteger();
    // Only the low eight bits of the mode are kept.
    if (PointerAgent* const pointer = FindPointer()) pointer->buttonMode = uint8_t(mode);
}

void Command_PURE(ZELKMachine& machine) {
    const int32_t value = machine.FetchInteger();
    // Only 1 turns this on; every other value, not just 0, turns it off.
    if (PointerAgent* const pointer = FindPointer()) pointer->handlesClicks = value == 1;
}
int32_t IntegerRV_PURE(ZELKMachine&) {
    const PointerAgent* const pointer = FindPointer();
    return pointer ? pointer->handlesClicks : -1;
}

AgentHandle AgentRV_HOTS(ZELKMachine&) {
    const PointerAgent* const pointer = FindPointer();
    return pointer ? pointer->FindAgentUnderHotspot() : AgentHandle();
}
// Also finds what clicks go through.
AgentHandle AgentRV_HOTR(ZELKMachine&) {
    const PointerAgent* const pointer = FindPointer();
    return pointer ? GetAgentManager().FindUnderHotspot(*pointer, 0, 0, true) : AgentHandle();
}

// Agents that aren't compound have no parts to search and count as part 0.
int32_t FindPartAt(const AgentHandle& agent, OwnPoint point) {
    return agent.IsCompoundAgent() ? agent.AsCompoundAgent<CompoundAgent>().GetPartAt(point) : 0;
}
int32_t IntegerRV_HOTP(ZELKMachine&) {
    const PointerAgent* const pointer = FindPointer();
    if (!pointer) return -1;
    const AgentHandle agent = pointer->FindAgentUnderHotspot();
    // -1 means that no agent was found, which keeps it apart from part 0 of one that was.
    return agent.IsValid() ? FindPartAt(agent, pointer->GetHotspotFor(agent.AsAgent())) : -1;
}
int32_t IntegerRV_HOTA(ZELKMachine& machine) {
    const AgentHandle agent = machine.FetchAgent();
    const PointerAgent* const pointer = FindPointer();
    // The hand itself is refused as well, since the question is what lies under its hotspot.
    if (!pointer || !agent.IsValid() || agent.IsPointerAgent()) return -1;
    const OwnPoint point = pointer->GetHotspotFor(agent.AsAgent());
    // The hit test comes first, so a part is only looked for when the point really hits the agent.
    return agent.AsAgent().HitTest(point, false) ? FindPartAt(agent, point) : -1;
}

// --- Its name ---

PointerAgent& GetPointer() {
    return GetAgentManager().GetPointer().AsPointerAgent<PointerAgent>();
}
// Creatures that still call the hand by its old name learn the new one.
void Command_HAND(ZELKMachine& machine) {
    const std::string name = machine.FetchString();
    PointerAgent& pointer = GetPointer();
    if (name == pointer.name) return;
    // A category set on the hand itself goes before the one found by its classifier. When both are
    // negative, no creature is told, but the name still changes.
    const int32_t category =
        pointer.category >= 0 ? pointer.category : theAgentCategories.Find(pointer.GetClassifier());
    if (category >= 0)
        for (const AgentHandle& creature : GetAgentManager().GetCreatures())
            creature.AsCreature<Creature>().LearnNewName(category, pointer.name, name);
    // Must come after the loop, which still needs the old name to tell creatures what is being
    // replaced.
    pointer.name = name;
}
void StringRV_HAND(ZELKMachine&, std::string& result) {
    result = GetPointer().name;
}

// Words that stand here twice have one handler that acts or sets and one that gives a value; the
// type of the function tells them apart.
const RegisterHandlers registration = {
    {"CLAC", Command_CLAC},   {"CLAC", IntegerRV_CLAC}, {"CLIK", Command_CLIK},  {"CLIK", IntegerRV_CLIK},
    {"IMSK", Command_IMSK},   {"IMSK", IntegerRV_IMSK}, {"MOUS", Command_MOUS},  {"PURE", Command_PURE},
    {"PURE", IntegerRV_PURE}, {"HOTS", AgentRV_HOTS},   {"HOTR", AgentRV_HOTR},  {"HOTP", IntegerRV_HOTP},
    {"HOTA", IntegerRV_HOTA}, {"HAND", Command_HAND},   {"HAND", StringRV_HAND},
};

}  // namespace
