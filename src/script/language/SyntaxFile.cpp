#include "script/language/SyntaxFile.h"

#include <sstream>

#include "common/Characters.h"
#include "common/ErrorReport.h"
#include "persistence/DirectoryManager.h"
#include "persistence/QuillarksArchive.h"
#include "platform/Files.h"
#include "script/language/HandlerRegistry.h"
#include "script/language/ZELKDescription.h"
#include "script/machine/ZELKMachine.h"

namespace {

// How the companion file tells the kinds of words apart, by table.
constexpr std::string_view companionLetters = "CVVVSV";

// The numbers of the tables and the layout below belong to this version of the file.
constexpr int32_t syntaxFileVersion = 6;

// --- The functions of words that take a sub-command ---

template <typename F>
F Check(F function) {
    if (!function) ThrowRunError(RunError::NotComparable);
    return function;
}

const CommandHandlers& FindSubcommand(TableKind kind, uint16_t word, int32_t number) {
    static constexpr CommandHandlers none;
    const auto& tables = ZELKMachine::dispatch;
    const std::vector<CommandHandlers>& subcommands = tables.subcommands[size_t(tables.subTables[kind][word])];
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

constexpr CommandHandlers subcommandCallers = {
    .command = RunSubcommand,
    .integer = CallIntegerSubcommand,
    .string = CallStringSubcommand,
    .agent = CallAgentSubcommand,
};

}  // namespace

bool SaveSyntaxFile(const ZELKDescription& language, const std::string& path) {
    std::ostringstream file;
    QuillarksArchive archive(file, QuillarksArchive::CompatibleVersion);
    archive.Write(syntaxFileVersion);
    archive.Write(language.versionText);
    archive.Write(language.categoryNames);
    archive.Write(language.scriptNames);
    archive.WriteCount(language.GetTables().size());
    for (const ZELKDescription::Table& table : language.GetTables()) {
        archive.WriteCount(table.size());
        for (const CommandDescription& word : table) {
            archive.Write(word.id);
            archive.WriteString(word.name);
            archive.WriteString(word.parameterTypes);
            archive.Write(word.blockCode);
            archive.Write(word.subTableIndex);
            archive.WriteString(word.parameterNames);
            archive.Write(word.category);
            archive.WriteString(word.helpText);
            archive.Write(word.tableIndex);
        }
    }
    archive.Close();
    return platform::WriteWholeFile(path, file.str(), platform::Flush::Later);
}

bool SaveLXOnlyCommands(const ZELKDescription& language, const std::string& path) {
    std::string file =
        "# LX companion data for zelk.syntax.  Record format: see\n"
        "# ZELKDescription::SaveLXOnlyCommands in the engine source.\n"
        "version 3\n";
    for (const ZELKDescription::Table& table : language.GetTables())
        for (const CommandDescription& word : table) {
            if (!word.lxOnly) continue;
            file.append("cmd ") += companionLetters[size_t(word.GetKind())];
            file += ' ';
            for (const char letter : word.GetFullName()) file += ToLower(letter);
            file += '\n';
        }
    file +=
        "syn listliteral\n"
        "syn longsoundname\n";
    return platform::WriteWholeFile(path, file, platform::Flush::Later);
}

void WriteSyntaxFiles(const ZELKDescription& language) {
    const std::string directory = DirectoryManager::GetMainDirectory(MainDirectory, true);
    const auto report = [](const std::string& path) { ShowCatalogueError("app_error", 1, "App::Init", path); };
    if (const std::string path = directory + "zelk.syntax"; !SaveSyntaxFile(language, path)) report(path);
    if (const std::string path = directory + "zelk.lx"; !SaveLXOnlyCommands(language, path)) report(path);
}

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
    for (const ZELKDescription::Table& table : language.GetTables()) {
        std::vector<CommandHandlers>& subcommands = tables.subcommands.emplace_back();
        for (const CommandDescription& word : table)
            if (word.tableIndex >= TableKindCount)
                subcommands.push_back(HandlerRegistry::Find(TableKind(word.GetKind()), word.GetFullName()));
    }
    ZELKMachine::dispatch = std::move(tables);
}
