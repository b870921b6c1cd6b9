#pragma once

#include <cstdint>

#include "agents/AgentHandle.h"
#include "agents/OwnPoint.h"

class Classifier;
class GenomeSlots;
class Voice;
class ZELKVar;

// What became of the request to run a script.
enum class ScriptResult : int32_t {
    Started = 0,
    NoScript = 1,  // none is installed for the agent's kind
    Busy = 2,      // another script runs that may not be interrupted; the event is lost
};

// What the faculties of creatures and other neighbours ask of any agent, without all of Agent.
class AgentFacultyInterface {
  public:
    // The bits of ATTR.
    enum Attribute : uint32_t {
        Carryable = 1,
        Mouseable = 2,
        Activateable = 4,
        GreedyCabin = 8,
        Invisible = 16,
        Floatable = 32,
        SufferCollisions = 64,
        SufferPhysics = 128,
        CameraShy = 256,
        OpenAirCabin = 512,
        Rotatable = 1024,
        Presence = 2048,
        RestrictedCabin = 4096,
        ClickThrough = 8192,
    };
    // The bits of BHVR: what creatures may do to the agent.
    enum Permission : uint32_t {
        MayActivate1 = 1,
        MayActivate2 = 2,
        MayDeactivate = 4,
        MayHit = 8,
        MayEat = 16,
        MayPickUp = 32,
    };
    // The values of MOVS.
    enum MovementStatus : int32_t {
        Autonomous = 0,
        MouseDriven = 1,
        Floating = 2,
        InVehicle = 3,
        Carried = 4,
    };

    // Who it is.
    virtual AgentHandle GetSelfHandle() const = 0;
    virtual const Classifier& GetClassifier() const = 0;
    virtual int32_t GetFamily() const = 0;
    virtual int32_t GetGenus() const = 0;
    // As scripts set it; -1 when its classifier decides.
    virtual int32_t GetCategory() const = 0;
    // The attributes that are set among those of the mask.
    virtual uint32_t TestAttributes(uint32_t mask) const = 0;
    virtual GenomeSlots& GetGenomeSlots() = 0;

    // Where it is.
    virtual OwnPoint GetPosition() const = 0;  // of the top left corner
    virtual float GetWidth() const = 0;
    virtual float GetHeight() const = 0;
    virtual OwnPoint GetCentre() const = 0;
    // The middle of the bottom edge; what a creature aims at when it walks there.
    virtual OwnPoint GetFootPoint() const = 0;
    // -1 for none.
    virtual int32_t GetRoom() const = 0;
    // From one of its points to one of the other agent, in its own pixels: the shorter way round where both are in a
    // metaroom that wraps.
    virtual Vector2 GetWayTo(const Agent& other, OwnPoint from, OwnPoint to) const = 0;
    virtual MovementStatus GetMovementStatus() const = 0;
    virtual bool IsResting() const = 0;
    virtual AgentHandle GetCarrier() const = 0;
    virtual AgentHandle GetCarried() const = 0;
    // Asks the carrier to let this agent go. Without force it must fit where it would fall, and a vehicle that stands
    // there may take it. False when it is not carried, or stays in the pointer's hand.
    virtual bool RequestDrop(const AgentHandle& sender, const ZELKVar& first, const ZELKVar& second, bool force) = 0;

    // What it perceives, and what is perceived of it.
    virtual float GetRange() const = 0;
    virtual bool CanSee(const AgentHandle& other) const = 0;
    virtual float GetEmissionAmount() const = 0;
    virtual Voice& GetVoice() = 0;
    // The token is the sound's name: up to four letters, the first in the lowest byte. The delay counts updates of the
    // sound manager.
    virtual void PlaySoundToken(uint32_t token, int32_t delay) = 0;
    // False when the part has no such pose.
    virtual bool ShowPose(int32_t pose, int32_t part) = 0;
    virtual void SetBoundingBox(bool isShown, uint8_t red, uint8_t green, uint8_t blue) = 0;

    // Its scripts.
    virtual ScriptResult ExecuteScriptFromAgent(const Classifier& script, const AgentHandle& sender,
                                                const ZELKVar& first, const ZELKVar& second) = 0;
    // The script of the agent's own kind for an event.
    virtual ScriptResult ExecuteScriptForEventFromAgent(int32_t event, const AgentHandle& sender, const ZELKVar& first,
                                                        const ZELKVar& second) = 0;
    virtual void StopAllScripts() = 0;
    virtual bool IsRunningScript() const = 0;

  protected:
    ~AgentFacultyInterface() = default;
};
