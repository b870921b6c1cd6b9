#include "agents/Agent.h"
#include "display/images/TintManager.h"
#include "script/commands/Handlers.h"
#include "world/World.h"

// Five amounts make a tint, each without effect at 128. The world keeps numbered ones for all who want them.
namespace {

// Red, green and blue may lie outside 0 to 255: then they are stronger still.
TintAmounts FetchAmounts(ZELKMachine& machine) {
    TintAmounts amounts;
    for (int16_t* const amount : {&amounts.red, &amounts.green, &amounts.blue, &amounts.rotation, &amounts.swap})
        *amount = int16_t(machine.FetchInteger());
    return amounts;
}

TintManager MakeTint(const TintAmounts& amounts) {
    TintManager tint;
    tint.BuildTintTable(amounts.red, amounts.green, amounts.blue, uint8_t(amounts.rotation), uint8_t(amounts.swap));
    return tint;
}

void Command_WTNT(ZELKMachine& machine) {
    const int32_t number = machine.FetchInteger();
    const TintAmounts amounts = FetchAmounts(machine);
    if (number < 0) return;
    GetWorld().GetTint(number).BuildTintTable(uint8_t(amounts.red), uint8_t(amounts.green), uint8_t(amounts.blue),
                                              uint8_t(amounts.rotation), uint8_t(amounts.swap));
}

void Command_TNTW(ZELKMachine& machine) {
    const int32_t number = machine.FetchInteger();
    TintManager& tint = GetWorld().GetTint(number);
    GetTarget(machine)->Tint(&tint, machine.partNumber, false);
}

void Command_TINT(ZELKMachine& machine) {
    const TintAmounts amounts = FetchAmounts(machine);
    const auto target = GetTarget(machine);
    const bool isNone = amounts.red == -1 && amounts.green == -1 && amounts.blue == -1;
    TintManager tint = MakeTint(amounts);
    target->Tint(isNone ? nullptr : &tint, machine.partNumber, false);
}

// Leaves the part with the image that it shows at the moment.
void Command_TINO(ZELKMachine& machine) {
    TintManager tint = MakeTint(FetchAmounts(machine));
    GetTarget(machine)->Tint(&tint, machine.partNumber, true);
}

const RegisterHandlers registration = {
    {"WTNT", Command_WTNT},
    {"TNTW", Command_TNTW},
    {"TINT", Command_TINT},
    {"TINO", Command_TINO},
};

}  // namespace
