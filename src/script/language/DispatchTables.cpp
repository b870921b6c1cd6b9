/*
 * Turns the word tables of the language into the arrays of function pointers that the script
 * machine calls through. FillDispatchTables stores the function of each plain word at the word's
 * position in its table; a word with sub-commands gets one of the callers in subcommandCallers
 * instead. Such a caller takes the sub-command's number from the script, finds its function by way
 * of subTables and subcommands in ZELKMachine::dispatch, and calls it. So the tables must be
 * filled before a script runs.
 */
#include "script/language/DispatchTables.h"

#include "script/language/HandlerRegistry.h"
#include "script/language/ZELKDescription.h"
#include "script/machine/ZELKMachine.h"

namespace {

// --- The functions of words that take a sub-command ---

template <typename F>
F Check(F function) {
    // A null slot means that the number is out of range or that no function is registered for the
    // sub-command. The script then gets a run error before anything is called through null.
    if (!function) ThrowRunError(RunError::NotComparable);
    return function;
}

const CommandHandlers& FindSubcommand(TableKind kind, uint16_t word, int32_t number) {
    static constexpr CommandHandlers none;
    const auto& tables = ZELKMachine::dispatch;
    const std::vector<CommandHandlers>& subcommands = tables.subcommands[size_t(tables.subTables[kind][word])];
    // The cast makes a negative number huge, so one comparison turns away both ends of the range.
    return size_t(number) < subcommands.size() ? subcommands[size_t(number)] : none;
}

const CommandHandlers& FetchSubcommand(ZELKMachine& machine, TableKind kind) {
    const uint16_t word = machine.currentFunctionIndex;
    return FindSubcommand(kind, word, machine.FetchWord());
}

void RunSubcommand(ZELKMachine& machine) {
    // One that waits is called again, and its number has been read by then.
    const int32_t number = machine.IsBlocking() ? machine.PopInteger() : machine.FetchWord();
    Check(FindSubcommand(CommandTable, machine.currentOpcode, number).command)(machine);
    // Pushed after the function has run, so the number lies above whatever that left on the stack,
    // and the PopInteger above finds it first on the next call.
    if (machine.IsBlocking() && !machine.HasScriptEnded()) machine.PushInteger(number);
}
int32_t CallIntegerSubcommand(ZELKMachine& machine) {
    return Check(FetchSubcommand(machine, IntegerTable).integer)(machine);
}
void CallStringSubcommand(ZELKMachine& machine, std::string& text) {
    Check(FetchSubcommand(machine, StringTable).string)(machine, text);
}
AgentHandle CallAgentSubcommand(ZELKMachine& machine) {
    return Check(FetchSubcommand(machine, AgentTable).agent)(machine);
}

// The real and variable slots stay null: no caller here serves float functions or variables with
// sub-commands.
constexpr CommandHandlers subcommandCallers = {
    .command = RunSubcommand,
    .integer = CallIntegerSubcommand,
    .string = CallStringSubcommand,
    .agent = CallAgentSubcommand,
};

}  // namespace

void FillDispatchTables(const ZELKDescription& language) {
    ZELKMachine::DispatchTables tables;
    for (int32_t kind = 0; kind < TableKindCount; ++kind)
        for (const CommandDescription& word : language.GetTable(kind)) {
            const CommandHandlers& handlers = word.subTableIndex == 0 ? word.handlers : subcommandCallers;
            tables.subTables[size_t(kind)].push_back(word.subTableIndex);
            switch (kind) {
                case CommandTable:
                    tables.commands.push_back(handlers.command);
                    tables.commandNames.emplace_back(word.name);
                    break;
                case IntegerTable:
                    tables.integerFunctions.push_back(handlers.integer);
                    break;
                case VariableTable:
                    tables.variables.push_back(handlers.variable);
                    break;
                case FloatTable:
                    tables.floatFunctions.push_back(handlers.real);
                    break;
                case StringTable:
                    tables.stringFunctions.push_back(handlers.string);
                    break;
                case AgentTable:
                    tables.agentFunctions.push_back(handlers.agent);
                    break;
            }
        }
    // The main tables get a list too, which stays empty, because subTableIndex counts them: the
    // first sub-command table must land at 6.
    for (const ZELKDescription::Table& table : language.GetTables()) {
        std::vector<CommandHandlers>& subcommands = tables.subcommands.emplace_back();
        for (const CommandDescription& word : table)
            if (word.tableIndex >= TableKindCount)
                subcommands.push_back(HandlerRegistry::Find(TableKind(word.GetKind()), word.GetFullName()));
    }
    ZELKMachine::dispatch = std::move(tables);
}
