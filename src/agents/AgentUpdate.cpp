/*
 * Gives an agent its turn in each tick: it moves, emits its property, reacts to a changed size, to
 * input and to broken connections, draws its marks, and runs its scripts last. Frozen agents get a
 * shorter turn that only follows, emits, redraws wires and keeps the sound going. Lines stay until
 * ResetLines, so whoever draws anew must first clear them and then draw them all.
 */
#include <algorithm>

#include "agents/Agent.h"
#include "agents/ScriptEvents.h"
#include "app/input/InputQueue.h"
#include "common/AuthorSettings.h"
#include "common/Dialect.h"
#include "common/ErrorReport.h"
#include "common/GameClock.h"
#include "common/Numbers.h"
#include "display/cameras/MainCamera.h"
#include "display/engine/Lines.h"
#include "script/machine/ZELKMachine.h"
#include "world/World.h"

void Agent::Update() {
    // The order counts: connections are tested and marks drawn where the agent stands after its
    // move, and the scripts continue last.
    static constexpr void (Agent::*steps[])() = {
        &Agent::Move,
        &Agent::EmitProperty,
        &Agent::TestChangedSize,
        &Agent::RunInputScripts,
        &Agent::TestConnections,
        &Agent::DrawDebugMarks,
        &Agent::RunScripts,
    };
    const AgentHandle self = selfHandle;
    try {
        // Clears what the last turn drew. DrawMark sets the flag again as soon as there is a new
        // line.
        if (hasDebugLines) {
            ResetLines();
            hasDebugLines = false;
        }
        updateCount = WrappingAdd(updateCount, 1);
        if (updateCount % 5 == 0) UpdateControlledSound();
        for (const auto step : steps) {
            (this->*step)();
            // Nearly every step can run scripts.
            if (garbage) return;
        }
    } catch (const std::exception& exception) {
        // Stops the regular running of scripts in RunScripts. The other steps go on in the next
        // tick.
        running = false;
        ShowExceptionError(exception, "Agent::Update");
    }
}

void Agent::UpdateFrozen() {
    if (!unplaced && CatchUp()) PlaceDependents(lastMovePass = StartMovePass());
    // What it gives anew in every tick stays away.
    if (requestedEmission.isRegistered || appliedEmission.isRegistered) EmitProperty();
    RefreshWires();
    // The clock of the world is used here because updateCount stands still while the agent is
    // frozen.
    if (theClock.myTickCount % 5 == 0) UpdateControlledSound();
}

void Agent::Move() {
    if (unplaced) return;
    // Kept for the way that collisions are traced back along, and to tell whether the dependents
    // must follow.
    const Vector2 start = position;
    const bool turns = TestAttributes(Rotatable | Presence) != 0;
    // Must come before the move, as it sets the velocity that the move uses. UpdatePresence
    // afterwards hands back the velocity that is left, for instance after a bounce.
    if (turns) AdvanceRotation();
    switch (movementStatus) {
        case Autonomous:
            MoveFree();
            break;
        case MouseDriven:
            break;
        case Floating:
            MoveFloating();
            break;
        case InVehicle:
            MoveInCabin();
            break;
        case Carried:
            MoveCarried();
            break;
    }
    // A collision script may have removed the agent.
    if (garbage) return;
    if (turns) UpdatePresence();
    if (TestAttributes(Presence)) CollideWithPresences(start);
    // Those that had their turn before would otherwise lag behind until the next tick.
    if (position != start && !garbage) PlaceDependents(lastMovePass = StartMovePass());
}

// Reports an agent that no longer fits between the walls after its size has changed. A previous
// size of zero does not count, so the first size raises no error.
void Agent::TestChangedSize() {
    if (width == previousWidth && height == previousHeight) return;
    const bool mayStick = !unplaced && TestAttributes(SufferCollisions) && movementStatus == Autonomous &&
                          previousWidth > 0 && previousHeight > 0 && (kindFlags & CreatureKind) == 0 &&
                          theDialect != Dialect::Mossbrook;
    if (mayStick && !TestCurrentPosition(false))
        HandleRunError(ZELKMachineRunError(
            BuildErrorMessage("invalid_map_error", 0, "Agent::Update", RoundToInteger(previousWidth),
                              RoundToInteger(previousHeight), RoundToInteger(width), RoundToInteger(height))));
    // Stored after an error too, so that each change is reported once and not in every tick.
    previousWidth = width;
    previousHeight = height;
}

void Agent::RunInputScripts() {
    if ((inputMask & theInputQueue.GetKinds()) == 0) return;
    // A script may keep the program waiting, and then more events arrive.
    for (size_t place = 0; place < theInputQueue.GetEvents().size(); ++place) {
        // A copy, because events that arrive during a script may move the list in memory.
        const InputEvent event = theInputQueue.GetEvents()[place];
        if ((inputMask & event.kind) == 0) continue;
        // Input has no sender, so the handle is null. If a script removes the agent, the remaining
        // events find no machines and do nothing.
        const auto run = [this](int32_t script, int32_t first, int32_t second = 0) {
            ExecuteScriptForEventFromAgent(script, AgentHandle(), ZELKVar(first), ZELKVar(second));
        };
        switch (event.kind) {
            case RawKeyDown:
                run(ScriptEvent::RawKeyDown, event.code);
                break;
            case RawKeyUp:
                run(ScriptEvent::RawKeyUp, event.code);
                break;
            case RawMouseMove: {
                const Point inWorld = GetMainCamera().ScreenToWorld(event.position);
                run(ScriptEvent::RawMouseMove, inWorld.x, inWorld.y);
                break;
            }
            case RawMouseDown:
                run(ScriptEvent::RawMouseDown, event.button);
                break;
            case RawMouseUp:
                run(ScriptEvent::RawMouseUp, event.button);
                break;
            case RawMouseWheel:
                // The vertical turn comes first, then the horizontal one.
                run(ScriptEvent::RawMouseWheel, event.wheelY, event.wheelX);
                break;
            case RawTranslatedChar:
                run(ScriptEvent::RawTranslatedChar, event.code);
                break;
        }
    }
}

void Agent::TestConnections() {
    bool hasBroken = false;
    for (const auto& port : ports.inputPorts) {
        if (!port) continue;
        // A glow of 200 fades to nothing in ten ticks.
        port->signalGlow = std::max(port->signalGlow - 20, 0);
        const OutputPort* const source = port->source;
        // Forgotten before the source is looked at, so that a port without one keeps no old wire.
        port->drawnWire.reset();
        if (!source) continue;
        bool isStretched = false;
        if (port->TestConnection(*source, isStretched)) {
            DrawWire(*port, isStretched);
        } else {
            port->Disconnect();
            // Uses the source fetched above, since the port has just been disconnected.
            theWorld->WriteMessage(selfHandle, source->owner, ScriptEvent::ConnectionBreak);
            hasBroken = true;
        }
    }
    // Runs once, however many connections broke, and only after the loop, as a script may change
    // the ports.
    if (hasBroken) ExecuteScriptForEventFromAgent(ScriptEvent::ConnectionBreak, selfHandle, ZELKVar(), ZELKVar());
}

// Redraws only if an end of some wire has moved or a connection has come or gone. All lines are
// cleared together, so the wires that did not change and the debug marks must be drawn again as
// well.
void Agent::RefreshWires() {
    const auto hasChanged = [this](const auto& port) {
        return port && port->drawnWire != (port->source ? std::optional(FindWire(*port)) : std::nullopt);
    };
    if (std::ranges::none_of(ports.inputPorts, hasChanged)) return;
    ResetLines();
    for (const auto& port : ports.inputPorts) {
        if (!port) continue;
        port->drawnWire.reset();
        if (!port->source) continue;
        bool isStretched = false;
        const bool holds = port->TestConnection(*port->source, isStretched);
        // A connection that no longer holds is shown as stretched but not cut: that is left to
        // TestConnections.
        DrawWire(*port, isStretched || !holds);
    }
    DrawDebugMarks();
}

// The port must have a source whose owner is valid. Each end is mapped by its own agent, as the
// two may be placed differently.
InputPort::Wire Agent::FindWire(const InputPort& port) const {
    const Agent& sender = *port.source->owner.Get();
    return {sender.MapToWorld(sender.position + port.source->position), MapToWorld(position + port.position)};
}

void Agent::DrawWire(InputPort& port, bool isStretched) {
    const auto& [from, to] = port.drawnWire.emplace(FindWire(port));
    // A signal lights the wire up for a moment.
    const auto bright = uint8_t(port.signalGlow / 2 + 155);
    LineStyle style{.red = bright, .dashLength = 4, .gapLength = 4, .phase = linePhase};
    // A stretched wire is red alone. Others go from 55, 155, 155 at rest to 255 in all three parts
    // at a glow of 200.
    if (!isStretched) style = {uint8_t(port.signalGlow + 55), bright, bright, 4, 4, linePhase};
    DrawMark(from, to, style);
    // Adding 7 modulo 8 is one step back in a pattern of 4 drawn and 4 left out, so the dashes
    // seem to travel.
    linePhase = (linePhase + 7) % 8;
}

void Agent::DrawDebugMarks() {
    const uint32_t highlighted = theAuthorSettings.myPermissionHighlight & permissions;
    if (!highlighted && !showsBoundingBox && !showsCore) return;
    const auto draw = [this](Vector2 from, Vector2 to, const LineStyle& style) {
        DrawMark(MapToWorld(from), MapToWorld(to), style);
    };
    const auto drawCross = [&draw](Vector2 corner, Vector2 size, const LineStyle& style) {
        draw(corner, corner + size, style);
        draw({corner.x + size.x, corner.y}, {corner.x, corner.y + size.y}, style);
    };
    if (highlighted) drawCross(position, {width, height}, {30, 255, 255});
    if (showsBoundingBox) {
        const LineStyle style{boundingBoxColour[0], boundingBoxColour[1], boundingBoxColour[2]};
        const Vector2 corners[] = {position,
                                   {position.x + width, position.y},
                                   {position.x + width, position.y + height},
                                   {position.x, position.y + height}};
        // The remainder leads from the last corner back to the first and closes the frame.
        for (size_t corner = 0; corner < 4; ++corner) draw(corners[corner], corners[(corner + 1) % 4], style);
    }
    if (showsCore) drawCross(corePosition, {coreWidth, coreHeight}, {255, 30, 255});
}

void Agent::DrawMark(Vector2 from, Vector2 to, const LineStyle& style) {
    DrawLine({RoundToInteger(from.x), RoundToInteger(from.y)}, {RoundToInteger(to.x), RoundToInteger(to.y)}, style);
    hasDebugLines = true;
}

void Agent::RunScripts() {
    // Stays pending only while a running script is in the way. Without a script for it, the event
    // is dropped.
    if (windowResizedPending)
        windowResizedPending = ExecuteScriptForEventFromAgent(ScriptEvent::WindowResized, AgentHandle(), ZELKVar(),
                                                              ZELKVar()) == ScriptResult::Busy;
    if (timerRate > 0) {
        timerCounter = WrappingAdd(timerCounter, 1);
        // With a rate of 3 the script starts in every third tick. If another script is running,
        // this turn is lost and the count begins anew.
        if (timerCounter >= timerRate) {
            ExecuteScriptForEventFromAgent(ScriptEvent::Timer, selfHandle, ZELKVar(), ZELKVar());
            timerCounter = 0;
        }
    }
    // Tested again here, because the scripts started above may have taken the agent out of the
    // world and its machines with it.
    if (running && !machineStack.empty()) RunScript(5);
}
