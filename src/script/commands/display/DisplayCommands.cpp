#include <algorithm>

#include "app/SystemDescription.h"
#include "common/TickRequests.h"
#include "display/engine/DisplayEngine.h"
#include "script/commands/Handlers.h"

// The window and the whole screen, and what the program runs on.
namespace {

// A colour over the whole screen; mode 0 takes it off, mode 2 adds dark streaks along the edges of the world.
void Command_EFOO(ZELKMachine& machine) {
    CameraTint tint;
    const int32_t mode = machine.FetchInteger();
    tint.enabled = mode != 0;
    tint.striped = mode == 2;
    for (uint8_t* const colour : {&tint.red, &tint.green, &tint.blue})
        *colour = uint8_t(std::clamp(machine.FetchInteger(), 0, 255));
    GetDisplayEngine().cameraTint = tint;
}
int32_t IntegerRV_EFOO(ZELKMachine&) {
    const CameraTint& tint = GetDisplayEngine().cameraTint;
    if (!tint.enabled) return 0;
    return tint.striped ? 2 : 1;
}

// The main loop switches, once for any number of requests.
void Command_WDOW(ZELKMachine&) {
    theTickRequests.myToggleFullScreenRequested = true;
}
int32_t IntegerRV_WDOW(ZELKMachine&) {
    return GetDisplayEngine().IsFullscreen();
}

float FloatRV_RFPS(ZELKMachine&) {
    return GetDisplayEngine().GetMeasuredFrameRate();
}

void Command_UISC(ZELKMachine& machine) {
    GetDisplayEngine().ChangeInterfaceScale(machine.FetchFloat());
}
float FloatRV_UISC(ZELKMachine&) {
    return GetDisplayEngine().GetInterfaceScale();
}

void StringRV_MODU(ZELKMachine&, std::string& result) {
    result = DescribeDisplay();
}
void StringRV_UFOS(ZELKMachine&, std::string& result) {
    result = DescribeOperatingSystem();
}

const RegisterHandlers registration = {
    {"EFOO", Command_EFOO},   {"EFOO", IntegerRV_EFOO}, {"WDOW", Command_WDOW},
    {"WDOW", IntegerRV_WDOW}, {"RFPS", FloatRV_RFPS},   {"UISC", Command_UISC},
    {"UISC", FloatRV_UISC},   {"MODU", StringRV_MODU},  {"UFOS", StringRV_UFOS},
};

}  // namespace
