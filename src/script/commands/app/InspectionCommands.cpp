/*
 * Shows tools the inside of the target's machine and script, and the memory in use, without
 * changing them. DBG# reads the local variables and the registers of the target's machine, DBGA
 * the variables of the agent itself, and the CODx words tell which script is running and where it
 * stands. Numbers that mean nothing give a text or -1 instead of an error, so a tool can probe
 * without stopping its script.
 */
#include <ostream>
#include <sstream>

#include "agents/Agent.h"
#include "common/Catalogue.h"
#include "creature/Creature.h"
#include "platform/SystemInfo.h"
#include "script/commands/Handlers.h"
#include "script/values/ValueText.h"

// For tools that look into the scripts of an agent, and into the memory of the machine.
namespace {

// Values take the same form as in the debug log, as both go through WriteValueText.
std::string GetText(const ZELKVar& value) {
    std::ostringstream text;
    WriteValueText(text, value);
    return text.str();
}

std::string DescribeUnknown(int32_t number) {
    return theCatalogue.GetText("zelk", 63) + std::to_string(number);
}

void StringRV_DBG(ZELKMachine& machine, std::string& result) {
    const auto target = GetTarget(machine);
    const int32_t number = machine.FetchInteger();
    // Reading the number may have ended it, and its machines with it.
    if (!target.GetHandle().IsValid()) ThrowInvalidAgentHandle(RunError::NoTarget);
    // The reference is taken only after the check above. Taken before the number was read, it
    // could refer to a machine that is gone.
    ZELKMachine& inspected = target->GetMachine();
    // Numbers from 0 up to the count of local variables are variables; negative ones choose a
    // register below. The first number past the last variable falls through to the default.
    if (number >= 0 && number < ZELKMachine::LocalVariableCount) {
        result = GetText(inspected.localVariables[size_t(number)]);
        return;
    }
    switch (number) {
        case -1:
            result = inspected.instantMode ? "1" : "0";
            break;
        case -2:
            result = inspected.locked ? "1" : "0";
            break;
        // From here on the registers are those of the inspected machine: this is the target of the
        // target's script, not that of the script that asks.
        case -3:
            result = GetText(ZELKVar(inspected.targ));
            break;
        case -4:
            result = GetText(ZELKVar(inspected.ownr));
            break;
        case -5:
            result = GetText(inspected.from);
            break;
        case -6:
            result = GetText(ZELKVar(inspected.it));
            break;
        case -7:
            result = std::to_string(inspected.partNumber);
            break;
        case -8:
            result = GetText(inspected.p1);
            break;
        case -9:
            result = GetText(inspected.p2);
            break;
        default:
            result = DescribeUnknown(number);
    }
}

void StringRV_DBGA(ZELKMachine& machine, std::string& result) {
    const auto target = GetTarget(machine);
    const int32_t number = machine.FetchInteger();
    // With 100 variables, 99 is the last one and 100 gets the text for unknown numbers. The only
    // negative number with a meaning is -1, the timer counter.
    if (number >= 0 && size_t(number) < target->variables.size())
        result = GetText(target->variables[size_t(number)]);
    else
        result = number == -1 ? std::to_string(target->timerCounter) : DescribeUnknown(number);
}

// --- The script that the target runs, and where it is ---

template <int32_t (Classifier::*field)() const>
int32_t GetScriptField(ZELKMachine& machine) {
    // The field is a template parameter, so one body serves CODF, CODG, CODS and CODE, and each
    // has the plain signature that the table needs. -1 means that no script is running.
    const MacroScript* const script = GetTarget(machine)->GetMachine().GetScript();
    return script ? (script->GetClassifier().*field)() : -1;
}

int32_t IntegerRV_CODP(ZELKMachine& machine) {
    const auto target = GetTarget(machine);
    const ZELKMachine& inspected = target->GetMachine();
    const MacroScript* const script = inspected.GetScript();
    // Two different answers for what is missing: -1 when no script runs, 0 when one runs but has
    // no debug information to turn the machine's place into a place in the source.
    if (!script) return -1;
    const DebugInfo* const debugInfo = script->GetDebugInfo();
    return debugInfo ? debugInfo->FindSourceOffset(inspected.GetPlace()) : 0;
}

// --- Memory ---

int32_t IntegerRV_HEAP(ZELKMachine& machine) {
    // Counts living objects, not bytes: 1 for agents, 2 for creatures, and -1 for any other index.
    const int32_t index = machine.FetchInteger();
    if (index == 1) return Agent::GetLiveAgentCount();
    return index == 2 ? Creature::GetLiveCreatureCount() : -1;
}

void Command_MEMX(ZELKMachine& machine) {
    std::ostream& output = GetOutput(machine);
    const platform::MemoryStatus memory = platform::GetMemoryStatus();
    // Writes seven numbers with commas between them, the percentage first. They carry no names, so
    // a reader knows them by their order alone.
    output << memory.percentInUse;
    for (const uint64_t bytes : {memory.total, memory.available, memory.totalWithSwap, memory.availableWithSwap,
                                 memory.totalAddresses, memory.availableAddresses})
        output << "," << bytes;
}

const RegisterHandlers registration = {
    {"DBG#", StringRV_DBG},
    {"DBGA", StringRV_DBGA},
    {"CODF", GetScriptField<&Classifier::Family>},
    {"CODG", GetScriptField<&Classifier::Genus>},
    {"CODS", GetScriptField<&Classifier::Species>},
    {"CODE", GetScriptField<&Classifier::Event>},
    {"CODP", IntegerRV_CODP},
    {"HEAP", IntegerRV_HEAP},
    {"MEMX", Command_MEMX},
};

}  // namespace
