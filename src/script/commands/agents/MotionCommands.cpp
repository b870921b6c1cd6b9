#include "agents/Agent.h"
#include "script/commands/Handlers.h"

namespace {

void Command_CALL(ZELKMachine& machine) {
    const auto owner = GetOwner(machine);
    const int32_t event = machine.FetchInteger();
    const ZELKVar first = machine.FetchValue();
    const ZELKVar second = machine.FetchValue();
    owner->CallScript(event, first, second);
}

const RegisterHandlers registration = {{"CALL", Command_CALL}};

}  // namespace
