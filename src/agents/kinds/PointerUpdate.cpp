/*
 * Runs the tick of the hand: it takes the mouse's velocity, follows the mouse or the creature that
 * holds it, draws the wire in progress, tells its script what a click would do, and then works
 * through the mouse presses. A wire lives from StartWire, or from a plug pulled out in PressPort,
 * until EndWire, and UpdateWire tests it in between. The steps share the chosen ports, the carried
 * agent and the held hand. Scripts run between the steps, so garbage and the handles are looked at
 * again after them.
 */
#include <algorithm>
#include <utility>

#include "agents/kinds/PointerAgent.h"
#include "agents/manager/AgentManager.h"
#include "agents/ScriptEvents.h"
#include "app/input/InputQueue.h"
#include "common/AuthorSettings.h"
#include "common/Dialect.h"
#include "common/ErrorReport.h"
#include "common/Numbers.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/Lines.h"
#include "world/GameVariables.h"
#include "world/map/Map.h"
#include "world/World.h"

// Every event runs scripts, and those may kill any agent: what is needed afterwards is held, and tested again.

void PointerAgent::Update() {
    const AgentHandle self = selfHandle;
    // An exception costs the rest of this tick and no more. The first one is shown; later ones
    // pass silently, because hasReportedError is not set back.
    try {
        TakeTurn();
    } catch (const std::exception& error) {
        // It would come again in every tick, and nobody could play on without a hand.
        if (!std::exchange(hasReportedError, true)) ShowExceptionError(error, "PointerAgent::Update");
    }
}

void PointerAgent::TakeTurn() {
    RefreshDrawingLayer();
    unplaced = false;
    // This still goes by the followsMouse of the tick before, since the variables are read further
    // down. A decoupled hand has no velocity of its own.
    velocity = followsMouse ? theInputQueue.GetMouseVelocity() : Vector2();
    // The passenger shares the hand's velocity and may not rest, so that it has the right speed at
    // the moment it is let go.
    if (Agent* const passenger = carried.Get()) {
        passenger->velocity = velocity;
        passenger->resting = false;
    }
    // Scripts find it among both sorts of variables.
    const auto isDecoupledBy = [](GameVariables& variables) {
        return variables.GetInteger("engine_decouple_mouse") != 0;
    };
    // A nonzero value in either set of variables is enough to cut the hand off from the mouse.
    followsMouse = !isDecoupledBy(theWorld->gameVariables) && !isDecoupledBy(theZureVariables);
    SimpleAgent::Update();
    // The base's update may have ended this agent, and the steps below would then work on a dead
    // hand.
    if (garbage) return;
    FollowMouseOrCreature();
    // A wire that was cancelled in this tick ends the tick, so the presses of the same tick are
    // not taken for clicks on something else.
    if (!UpdateWire()) return;
    TellAction();
    if (!garbage && handlesClicks) HandlePresses();
}

void PointerAgent::FollowMouseOrCreature() {
    if (holdsHands) {
        // The grip is an offset in the holder's own coordinates: a hand point of (40, 30) puts the
        // pointer at (35, 20) there, and then it is mapped to the world.
        constexpr Vector2 grip = {-5, -10};
        if (const Agent* const holder = handHolder.Get())
            return SimpleAgent::MoveTo(holder->MapToWorld(holder->GetHandPoint() + grip));
        // The holder has died: the flag would otherwise keep the hand from following the view and
        // from clicking.
        LetGoOfHand();
    }
    FollowView();
}

void PointerAgent::LetGoOfHand() {
    holdsHands = false;
    handHolder.Clear();
    ShowPose(0, 0);
    // The mouse goes on from where the hand is.
    theInputQueue.SetMousePosition(GetMainCamera().WorldToScreen(position));
}

// --- Wires ---

bool PointerAgent::HasWireOrigin() const {
    const Agent* const owner = wireAgent.Get();
    if (!owner) return false;
    // The stored pointer is compared with the ports the owner has now and never followed, so a
    // port that was deleted does no harm here.
    const auto has = [](const auto& ports, const auto* port) {
        return port && std::ranges::any_of(ports, [port](const auto& other) { return other.get() == port; });
    };
    return has(owner->ports.inputPorts, chosenInput) || has(owner->ports.outputPorts, chosenOutput);
}

void PointerAgent::StartWire(InputPort* input, OutputPort* output) {
    // One of the two arguments is null, and the other names the agent that the wire hangs on.
    chosenInput = input;
    chosenOutput = output;
    wireAgent = input ? input->owner : output->owner;
    RunEvent(ScriptEvent::PointerPortSelect);
}

void PointerAgent::EndWire(int32_t event) {
    // The wire is forgotten before the event runs, so that a script which looks at the hand or
    // fails finds no half-ended wire.
    chosenInput = nullptr;
    chosenOutput = nullptr;
    wireAgent.Clear();
    hasDebugLines = true;
    RunEvent(event);
}

bool PointerAgent::UpdateWire() {
    if (!IsConnecting()) return true;
    // This has to come before the ports are read below: past it, the chosen one is known to exist
    // and wireAgent to be valid.
    if (!HasWireOrigin()) {
        EndWire(ScriptEvent::PointerPortCancel);
        return false;
    }
    const Agent& owner = *wireAgent.Get();
    const Vector2 port = owner.position + (chosenInput ? chosenInput->position : chosenOutput->position);
    // Both ends are taken in the owner's coordinates, so that the distance holds wherever the
    // hotspot has to be mapped.
    const Vector2 way = GetHotspotFor(owner) - port;
    constexpr float slack = 5;
    // This is the square of the length, which saves a root; the limits are squared to match. With
    // a snap distance of 100 the wire breaks beyond 105, that is above 11025.
    const float length = Dot(way, way);
    const float warnDistance = theAuthorSettings.myPortLineWarnDistance,
                snapDistance = theAuthorSettings.myPortLineSnapDistance + slack;
    if (length > snapDistance * snapDistance) {
        EndWire(ScriptEvent::PointerPortCancel);
        return false;
    }
    // Up to the warning distance the line is white; beyond it green and blue fall to 0 and it
    // turns red.
    const uint8_t other = length <= warnDistance * warnDistance ? 255 : 0;
    DrawMark(GetHotspot(), owner.MapToWorld(port), {255, other, other, 4, 4, linePhase});
    // The dashes run towards the input.
    linePhase = (linePhase + (chosenInput ? 7 : 1)) % 8;
    return true;
}

void PointerAgent::PressPort(Port& port, bool isInput) {
    // The pressed port fills its own side and the wire in hand the other. If both are of the same
    // sort, one side stays null or the pressed port replaces the chosen one, and the tests below
    // refuse it.
    auto* const input = isInput ? static_cast<InputPort*>(&port) : chosenInput;
    auto* const output = isInput ? chosenOutput : static_cast<OutputPort*>(&port);
    // An input takes one source, while an output may feed several inputs and is always free.
    const bool isFree = !isInput || !input->source;
    if (!IsConnecting()) {
        if (isFree) return StartWire(input, output);
        // The user takes the wire off and has its other end in hand.
        OutputPort* const source = input->source;
        // Source and owner are noted before the input is disconnected, because afterwards the
        // input no longer leads to them.
        const AgentHandle sourceOwner = source->owner;
        input->Disconnect();
        chosenOutput = source;
        wireAgent = sourceOwner;
        RunEvent(ScriptEvent::PointerPortDisconnect);
        // The script of the first event may have removed the hand, so the second event waits for
        // this test.
        if (!garbage) RunEvent(ScriptEvent::PointerPortSelect);
        return;
    }
    bool isStretched = false;
    // The order matters: HasWireOrigin proves that the chosen port still exists before
    // TestConnection uses it. An agent cannot be wired to itself.
    const bool canConnect = input && output && isFree && HasWireOrigin() && wireAgent != port.owner &&
                            input->TestConnection(*output, isStretched);
    // The wire stays in hand after an error, so the user can try another port.
    if (!canConnect) return RunEvent(ScriptEvent::PointerPortError);
    input->ConnectTo(*output);
    EndWire(ScriptEvent::PointerPortConnect);
}

// --- Clicks ---

void PointerAgent::TellAction() {
    // What the hand carries comes before what lies under the hotspot.
    AgentHandle creature = carried;
    // Most worlds have none at first, and then nobody has to be asked.
    if (!creature.IsValid() && !GetAgentManager().GetCreatures().empty()) creature = FindAgentUnderHotspot();
    int16_t action = 0;
    if (creature.IsSkeletalCreature()) {
        const int32_t message = AskClickMessage(creature.AsAgent());
        // The script hears 1 for a click that would deactivate, 2 for one that would activate, and
        // 0 for anything else or no creature.
        action = message == MessageNumber::Deactivate ? 1 : message == MessageNumber::Activate1 ? 2 : 0;
    } else {
        creature.Clear();
    }
    // The script runs when the action changes, not in every tick. Moving from one creature to
    // another with the same action does not count as a change.
    if (action == lastAction) return;
    lastAction = action;
    ExecuteScriptForEventFromAgent(ScriptEvent::PointerActionDispatch, creature, ZELKVar(int32_t(action)), ZELKVar());
}

void PointerAgent::HandlePresses() {
    // A script may keep the program waiting, and then more events arrive.
    for (size_t place = 0; place < theInputQueue.GetEvents().size() && !garbage; ++place) {
        // The event is copied, since the queue may grow and move its contents while a script runs.
        const InputEvent event = theInputQueue.GetEvents()[place];
        if (event.kind != RawMouseDown || event.button == MiddleButton) continue;
        // With mode 0 left activates and right picks up; with 3 they are swapped. Mode 1 makes
        // both activate, and mode 2 makes both pick up.
        const bool activates =
            event.button == LeftButton ? !(buttonMode & LeftPicksUp) : (buttonMode & RightActivates) != 0;
        if (!(activates ? ActivateAtHotspot() : PickUpAtHotspot())) return;
    }
}

bool PointerAgent::PickUpAtHotspot() {
    // The cases go from the most binding to the least: a held hand, a wire in hand, a carried
    // agent, a plugged input, and last an agent to pick up. One press settles one of them.
    if (holdsHands && handHolder.IsValid()) {
        Send(handHolder, MessageNumber::StopHoldHands);
        return false;
    }
    if (IsConnecting()) {
        EndWire(ScriptEvent::PointerPortCancel);
        return false;
    }
    if (carried.IsValid()) {
        theWorld->WriteMessage(selfHandle, carried, MessageNumber::Drop);
        return false;
    }
    if (const AgentHandle target = FindAgentUnderHotspot(); target.IsValid()) {
        bool isInput = false;
        Port* const port = target.Get()->FindPortAt(GetHotspotFor(*target.Get()), isInput);
        // Only an input with a source can be unplugged here; on other ports the press goes on to
        // pick up the agent.
        if (port && isInput && static_cast<InputPort*>(port)->source) {
            static_cast<InputPort*>(port)->Disconnect();
            target.Get()->hasDebugLines = true;
            RunEvent(ScriptEvent::PointerPortDisconnect);
            return false;
        }
    }
    const AgentHandle found = GetAgentManager().FindUnderHotspot(*this, Mouseable, Mouseable, false);
    if (found.IsValid()) theWorld->WriteMessage(selfHandle, found, MessageNumber::Pickup);
    return true;
}

bool PointerAgent::ActivateAtHotspot() {
    const bool rightActivates = (buttonMode & RightActivates) != 0;
    if (holdsHands) {
        // The left button does not free the hand while the right one picks up, for then
        // PickUpAtHotspot does that.
        if (rightActivates && handHolder.IsValid()) Send(handHolder, MessageNumber::StopHoldHands);
        return false;
    }
    // Without RightActivates, a press that activates does nothing while the hand is full.
    if (carried.IsValid() && !rightActivates) return false;
    const AgentHandle target = carried.IsValid() ? carried : FindAgentUnderHotspot();
    if (Agent* const agent = target.Get()) {
        bool isInput = false;
        if (Port* const port = agent->FindPortAt(GetHotspotFor(*agent), isInput)) {
            PressPort(*port, isInput);
            return false;
        }
    }
    // The press missed every port, so it counts as a failed connection and the wire stays.
    if (IsConnecting()) {
        RunEvent(ScriptEvent::PointerPortError);
        return false;
    }
    // This is sent in addition to the click, even to an agent that cannot be activated.
    if (target.IsValid()) theWorld->WriteMessage(selfHandle, target, ScriptEvent::UIMouseDown);

    AgentHandle clicked = carried;
    if (!clicked.IsValid()) {
        // In the standard dialect, one that cannot be activated hides those behind it.
        const uint32_t mask = theDialect == Dialect::Standard ? 0u : uint32_t(Activateable);
        clicked = GetAgentManager().FindUnderHotspot(*this, mask, mask, false);
        if (clicked.IsValid() && !clicked.Get()->TestAttributes(Activateable)) clicked.Clear();
    }
    if (clicked.IsValid())
        Click(clicked);
    else if (!target.IsValid())
        RunEvent(ScriptEvent::PointerClickedBackground);
    return true;
}

// What the agent wants to hear when it is clicked here.
int32_t PointerAgent::AskClickMessage(Agent& agent) const {
    const OwnPoint place = GetHotspotFor(agent);
    return agent.GetClickMessage({RoundToInteger(place.x), RoundToInteger(place.y)});
}

void PointerAgent::Click(const AgentHandle& clicked) {
    Agent& agent = clicked.AsAgent();
    const int32_t message = AskClickMessage(agent);
    // The agent wants no click at this place.
    if (message == -1) return;
    const bool isCreature = clicked.IsSkeletalCreature();
    static constexpr std::pair<int32_t, int32_t> scripts[] = {
        {MessageNumber::Activate1, ScriptEvent::PointerActivate1},
        {MessageNumber::Activate2, ScriptEvent::PointerActivate2},
        {MessageNumber::Deactivate, ScriptEvent::PointerDeactivate},
        {MessageNumber::Pickup, ScriptEvent::PointerPickup},
        {MessageNumber::Drop, ScriptEvent::PointerDrop},
    };
    for (const auto& [number, event] : scripts) {
        // A message that is not in the table runs no script here, but is still sent below.
        if (number != message) continue;
        // The script belongs to the clicked agent's classifier with the pointer's event number,
        // and runs on the hand with the clicked agent as its source.
        Classifier script = agent.GetClassifier();
        script.SetEvent(event);
        ExecuteScriptFromAgent(script, clicked, ZELKVar(), ZELKVar());
    }
    // Creatures take these from the scripts above.
    const bool isForScripts = message == MessageNumber::Activate1 || message == MessageNumber::Deactivate;
    // The script may have ended either side, so both are tested again before the message goes out.
    if (clicked.IsValid() && !garbage && !(isCreature && isForScripts)) Send(clicked, message);
}

// With the place on the receiver.
void PointerAgent::Send(const AgentHandle& to, int32_t message) {
    // The place is relative to the receiver: a hotspot at (130, 80) in its coordinates and a
    // position of (100, 50) give (30, 30).
    const Vector2 place = GetHotspotFor(to.AsAgent()) - to.AsAgent().position;
    theWorld->WriteMessage(selfHandle, to, message, ZELKVar(place.x), ZELKVar(place.y));
}

void PointerAgent::RunEvent(int32_t event) {
    ExecuteScriptForEventFromAgent(event, selfHandle, ZELKVar(), ZELKVar());
}
