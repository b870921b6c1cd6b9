/*
 * Sets and reads the pace of the game, several switches and settings, and gives scripts the names
 * of world, game and language. The values live in shared objects such as theClock and the author's
 * and user's settings, so a change holds for the whole program and not just for the calling
 * script. WOLF and SCOL change bits by the same rule: the old value is masked with the first
 * operand, then the second flips bits in what is left.
 */
#include <algorithm>

#include "app/App.h"
#include "common/AuthorSettings.h"
#include "common/GameClock.h"
#include "common/TickRequests.h"
#include "common/UserSettings.h"
#include "display/engine/DisplayEngine.h"
#include "script/commands/Handlers.h"
#include "world/World.h"

namespace {

// --- The pace of the game ---

void Command_BUZZ(ZELKMachine& machine) {
    // Raises 0 and negative numbers to 1, so the interval is never empty.
    theClock.myBaseTickInterval = std::max(machine.FetchInteger(), 1);
}
int32_t IntegerRV_BUZZ(ZELKMachine&) {
    return theClock.myBaseTickInterval;
}

void Command_WSPD(ZELKMachine& machine) {
    const int32_t speed = machine.FetchInteger();
    // 0 stands for the usual 50 and must be caught before the clamp, which would make it 1.
    // Otherwise -5 becomes 1 and 5000 becomes 1000.
    theClock.myWorldTickInterval = speed == 0 ? 50 : std::clamp(speed, 1, 1000);
    GetDisplayEngine().UpdateWindowTitle();
}
int32_t IntegerRV_WSPD(ZELKMachine&) {
    return theClock.myWorldTickInterval;
}

// Only 1 pauses; any other number lets the world go on. This flag belongs to the world and is
// separate from the clock's running flag, which DBG: PAWS clears.
void Command_WPAU(ZELKMachine& machine) {
    const bool isPaused = machine.FetchInteger() == 1;
    GetWorld().paused = isPaused;
}
int32_t IntegerRV_WPAU(ZELKMachine&) {
    return GetWorld().paused;
}

float FloatRV_PACE(ZELKMachine&) {
    return theClock.GetPace();
}
int32_t IntegerRV_RACE(ZELKMachine&) {
    return theClock.myLastTickInterval;
}

// What a run may leave out to be fast.
int32_t IntegerRV_WOLF(ZELKMachine& machine) {
    const int32_t andMask = machine.FetchInteger();
    const int32_t eorMask = machine.FetchInteger();
    // The place in this array is the number of the bit: rendering is 1, fastest ticks 2, refresh 4
    // and autokill 8. Scripts rely on these numbers, so a new switch belongs at the end.
    bool* const switches[] = {&theAuthorSettings.myDisplayRendering, &theClock.myFastestTicks,
                              &theTickRequests.myRefreshDisplayAtEndOfTick, &theAuthorSettings.myAutokill};
    int32_t state = 0;
    for (size_t bit = 0; bit < std::size(switches); ++bit) state |= int32_t(*switches[bit]) << bit;
    // With state 5, andMask 1 and eorMask 2 this gives (5 & 1) ^ 2 = 3: rendering and fastest
    // ticks on, the other two off. Masks of -1 and 0 change nothing and just read the state. Bits
    // of eorMask above the fourth come back in the result but reach no switch.
    state = (state & andMask) ^ eorMask;
    for (size_t bit = 0; bit < std::size(switches); ++bit) *switches[bit] = (state >> bit & 1) != 0;
    GetDisplayEngine().UpdateWindowTitle();
    return state;
}

// --- Settings ---

void Command_RGAM(ZELKMachine&) {
    GetWorld().ApplyWorldSettings();
}

void SetSpeeds(ZELKMachine& machine, std::vector<uint8_t>& speeds) {
    int32_t count = 0;
    // An empty list leaves the speeds as they were, so a script can change the flags alone.
    // Otherwise the bytes are copied, and the pointer is not needed after this.
    const uint8_t* const bytes = machine.FetchBytes(count);
    if (count > 0) speeds.assign(bytes, bytes + count);
}

// The operands come as two masks and then two lists of speeds, first up, then down. The flags
// change last, once everything has been read: 3 with masks 1 and 4 becomes (3 & 1) ^ 4 = 5.
int32_t IntegerRV_SCOL(ZELKMachine& machine) {
    const int32_t andMask = machine.FetchInteger();
    const int32_t eorMask = machine.FetchInteger();
    SetSpeeds(machine, theUserSettings.myScrollUpSpeeds);
    SetSpeeds(machine, theUserSettings.myScrollDownSpeeds);
    return theUserSettings.myScrollFlags = (theUserSettings.myScrollFlags & andMask) ^ eorMask;
}

// --- Names ---

void StringRV_WNAM(ZELKMachine&, std::string& result) {
    result = GetWorld().name;
}
void StringRV_WUID(ZELKMachine&, std::string& result) {
    result = GetWorld().uniqueId;
}
void StringRV_GNAM(ZELKMachine&, std::string& result) {
    result = GetApp().myGameName;
}
void StringRV_LANG(ZELKMachine&, std::string& result) {
    result = App::GetLanguage();
}
void StringRV_BUTY(ZELKMachine&, std::string& result) {
    result = "Look, it just IS, okay!";
}

// Scripts may say it; it has no meaning any more.
void Command_BANG(ZELKMachine&) {}

const RegisterHandlers registration = {
    {"BUZZ", Command_BUZZ},   {"BUZZ", IntegerRV_BUZZ}, {"WSPD", Command_WSPD},  {"WSPD", IntegerRV_WSPD},
    {"WPAU", Command_WPAU},   {"WPAU", IntegerRV_WPAU}, {"PACE", FloatRV_PACE},  {"RACE", IntegerRV_RACE},
    {"RGAM", Command_RGAM},   {"SCOL", IntegerRV_SCOL}, {"WNAM", StringRV_WNAM}, {"WUID", StringRV_WUID},
    {"GNAM", StringRV_GNAM},  {"LANG", StringRV_LANG},  {"BUTY", StringRV_BUTY}, {"BANG", Command_BANG},
    {"WOLF", IntegerRV_WOLF},
};

}  // namespace
