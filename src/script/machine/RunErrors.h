#pragma once

#include <cstdint>
#include <string>

#include "common/Exceptions.h"
#include "common/Format.h"

// A script has failed. Ends the machine's update; whoever runs the machine reports it.
class ZELKMachineRunError : public BasicException {
  public:
    using BasicException::BasicException;
};

// An agent that a command needs is not there, or of the wrong kind. The owner of the script may have a script of its
// own for that: catch it before the other run errors.
class InvalidAgentHandle : public ZELKMachineRunError {
  public:
    using ZELKMachineRunError::ZELKMachineRunError;
};

// The texts up to 119 come from the catalogue, the others are the program's own. Arguments that a text takes stand
// behind its number.
enum class RunError : int32_t {
    Unknown = 0,
    CannotWait = 6,  // in a machine that runs to the end in one go
    NoTarget = 7,
    NoOwner = 8,
    NoAgent = 9,
    NotCompound = 10,
    DivisionByZero = 12,
    ScriptInUse = 13,  // family, genus, species, event
    NoScript = 14,     // likewise
    NoPort = 15,
    NotAnInteger = 16,
    NotAString = 18,
    NotAnAgent = 19,
    NoPart = 20,  // part
    NotAVehicle = 22,
    NotPermeable = 23,  // permeability
    NoRoomThere = 24,   // x, y
    OutsideCabin = 25,  // x, y
    AgentsHaveNoOrder = 27,
    NotANumber = 28,
    NotComparable = 29,
    NoChemical = 30,
    NotACreature = 31,
    NoCharacter = 32,
    NotACharacterCode = 33,
    OutsideString = 34,
    CannotDeleteRoom = 35,
    CannotDeleteMetaRoom = 36,
    CannotAddBackground = 37,
    NoMetaRoom = 38,
    NoBackground = 39,
    CannotSetDoor = 40,
    CannotSetRoomType = 41,
    CannotSetProperty = 42,
    CannotSetRates = 43,
    TargetInNoRoom = 44,
    CannotAlterProperty = 45,
    NoDoor = 46,
    CannotAddMetaRoom = 47,
    CannotAddRoom = 48,
    NoProperty = 50,
    NoMetaRoomForBackground = 51,
    NoRoomForHighest = 52,
    NoRoomForLowest = 53,
    CannotSetNeuron = 54,
    CannotSetDendrite = 55,
    CannotSetLobeRule = 56,
    CannotSetTractRule = 57,
    NoLobe = 58,
    NoTract = 59,
    NoNeuron = 60,
    NoDendrite = 61,
    TargetNotACreature = 62,
    NoPose = 65,
    NotAnAnimation = 66,  // text
    PoseOutOfRange = 67,
    CompilerFailed = 69,
    NoClassifierOfScript = 70,
    ScriptNotInstalled = 71,
    CannotSetLink = 72,
    NoRoomToLink = 73,
    BadMutation = 74,
    NoRates = 75,
    NoMetaRoomOfRooms = 76,
    NoRoom = 77,
    NoMetaRoomOfBackgrounds = 78,
    NotATextPart = 79,    // part
    NotAnEntryPart = 80,  // part
    NothingToRepeat = 81,
    NoLocus = 82,
    NoDrive = 83,
    NoGait = 84,
    NoDirection = 85,
    NoInvoluntaryAction = 86,
    MovedByFoot = 87,
    NotAGraphPart = 88,  // part
    NoClick = 89,
    NoGenome = 91,
    NoGeneticsFile = 93,
    NoOutput = 94,
    AlreadyBorn = 95,
    NoLifeEvent = 96,
    NoInput = 97,
    HistoryInUse = 98,
    NotExpressed = 100,
    Aborted = 101,
    AssertionFailed = 102,
    OutOfRange = 103,
    Message = 104,           // text
    NoBase = 105,            // picture, part
    NoPoseOfPart = 106,      // pose, part, base
    BadAnimation = 107,      // part, base
    BadFrameRate = 108,      // rate
    BadAnimationText = 109,  // text, part, base
    CannotEmit = 110,
    CannotLinkCategory = 111,
    NegativeRoot = 112,
    NotFree = 113,
    NoSafePlace = 114,       // x, y
    NoScriptToPermit = 115,  // permissions
    NoSound = 116,           // name
    CannotAddPart = 118,     // part
    NotAList = 120,
    OutsideList = 121,
    EmptyList = 122,
    LoopVariableIsList = 123,
    CannotSendList = 124,
    PoppedIntoItsList = 125,
    ListTooLong = 126,
    ListTooDeep = 127,
    VariableFreed = 128,
    AnimationPoseOutOfRange = 129,  // pose
    AnimationTooLong = 130,         // most frames
    ListLengthChanged = 131,
    NoShader = 132,  // name
    TooManyShaderParameters = 133,
    ShaderFailed = 134,      // name
    ShaderReadsScene = 135,  // name
    NotABlob = 136,
    CreatureInBlob = 137,
    DamagedBlob = 138,
    BadListText = 139,  // position, text
    NoListText = 140,   // text
};

std::string GetRunErrorText(RunError error);
// Of the network's own list.
std::string GetNetworkErrorText(int32_t number);

template <typename... Arguments>
[[noreturn]] void ThrowRunError(RunError error, const Arguments&... arguments) {
    throw ZELKMachineRunError(FormatText(GetRunErrorText(error), arguments...));
}
template <typename... Arguments>
[[noreturn]] void ThrowInvalidAgentHandle(RunError error, const Arguments&... arguments) {
    throw InvalidAgentHandle(FormatText(GetRunErrorText(error), arguments...));
}
template <typename... Arguments>
[[noreturn]] void ThrowNetworkError(int32_t number, const Arguments&... arguments) {
    throw ZELKMachineRunError(FormatText(GetNetworkErrorText(number), arguments...));
}
[[noreturn]] inline void RethrowAsRunError(const std::exception& exception) {
    throw ZELKMachineRunError(exception.what());
}
