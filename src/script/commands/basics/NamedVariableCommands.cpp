/*
 * Gives scripts variables that are found by a text from the script, in one of two stores of the
 * same type. The two variable words differ only in the store they hand to a shared helper, which
 * also sets what the machine notes about the variable just read. Deleting and asking for the next
 * name work on the same stores.
 */
#include "script/commands/Handlers.h"
#include "world/GameVariables.h"
#include "world/World.h"

// Variables with names: GAME for those of the world, ZURE for those of the program.
namespace {

ZELKVar& FetchNamedVariable(ZELKMachine& machine, GameVariables& variables) {
    // Kept as a reference, so that a command that writes to it changes the stored variable.
    ZELKVar& variable = variables.Get(machine.FetchString());
    // The name may have left notes of its own.
    machine.containerRoot = nullptr;
    machine.namedVariableAccess = true;
    machine.elementDepth = 0;
    return variable;
}

ZELKVar& Variable_GAME(ZELKMachine& machine) {
    return FetchNamedVariable(machine, GetWorld().gameVariables);
}
ZELKVar& Variable_ZURE(ZELKMachine& machine) {
    return FetchNamedVariable(machine, theZureVariables);
}

void Command_DELG(ZELKMachine& machine) {
    GetWorld().DeleteGameVariable(machine.FetchString());
}
void Command_DELE(ZELKMachine& machine) {
    theZureVariables.Delete(machine.FetchString());
}

void StringRV_GAMN(ZELKMachine& machine, std::string& result) {
    result = GetWorld().gameVariables.GetNextName(machine.FetchString());
}
void StringRV_EAMN(ZELKMachine& machine, std::string& result) {
    result = theZureVariables.GetNextName(machine.FetchString());
}

const RegisterHandlers registration = {
    {"GAME", Variable_GAME}, {"ZURE", Variable_ZURE}, {"DELG", Command_DELG},
    {"DELE", Command_DELE},  {"GAMN", StringRV_GAMN}, {"EAMN", StringRV_EAMN},
};

}  // namespace
