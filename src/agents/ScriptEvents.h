#pragma once

#include <cstdint>

// The numbers of the event scripts that the engine starts itself.
namespace ScriptEvent {
enum : int32_t {
    Deactivate = 0,
    Activate1 = 1,
    Activate2 = 2,
    Hit = 3,
    Pickup = 4,
    Drop = 5,
    Collision = 6,
    Bump = 7,
    Impact = 8,
    Timer = 9,
    Constructor = 10,
    Eat = 12,
    StartHoldHands = 13,
    StopHoldHands = 14,

    // Of creatures: one for each decision, about an ordinary agent or another creature; then what they do not decide.
    FirstDecisionOnAgents = 16,
    FirstDecisionOnCreatures = 32,
    FirstInvoluntaryAction = 64,
    Die = 72,

    // For agents that want raw input.
    RawKeyDown = 73,
    RawKeyUp = 74,
    RawMouseMove = 75,
    RawMouseDown = 76,
    RawMouseUp = 77,
    RawMouseWheel = 78,
    RawTranslatedChar = 79,
    UIMouseDown = 92,

    // On the pointer.
    PointerActivate1 = 101,
    PointerActivate2 = 102,
    PointerDeactivate = 103,
    PointerPickup = 104,
    PointerDrop = 105,
    PointerPortSelect = 110,
    PointerPortConnect = 111,
    PointerPortDisconnect = 112,
    PointerPortCancel = 113,
    PointerPortError = 114,
    PointerClickedBackground = 116,
    PointerActionDispatch = 117,

    ConnectionBreak = 118,
    VehiclePickup = 121,
    VehicleDrop = 122,
    GotCarriedAgent = 124,
    LostCarriedAgent = 125,

    // For all agents that have a script for them.
    SelectedCreatureChanged = 120,
    WindowResized = 123,
    MakeSpeechBubble = 126,
    LifeEvent = 127,
    WorldLoaded = 128,
    MetaRoomChanged = 129,
    NetOnline = 135,
    NetOffline = 136,
    UserOnline = 137,
    UserOffline = 138,

    NavigationValidIt = 150,
    NavigationOutsideRoomSystem = 151,
    NavigationNeighbour = 152,
    NavigationLink = 153,
    NavigationCurrentRoomBest = 154,
    CreatureAgeing = 160,
    Mate = 200,
    AgentException = 255,
};
}  // namespace ScriptEvent

// Messages have numbers of their own. All others run the script of the same number.
namespace MessageNumber {
enum : int32_t {
    Activate1 = 0,
    Activate2 = 1,
    Deactivate = 2,
    Hit = 3,
    Pickup = 4,
    Drop = 5,
    Eat = 12,
    HoldHands = 13,
    StopHoldHands = 14,
    FirstForParts = 90,  // what the parts of an agent may want too
    LastForParts = 100,
};
}  // namespace MessageNumber
