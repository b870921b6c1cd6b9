/*
 * Removes, finds and lists the scripts in the world's scriptorium. A script is named by four
 * numbers, family, genus, species and event, which FetchScriptClassifier reads in this order. The
 * GIDS words walk down these fields one level at a time, from the families to the events of one
 * species, and DUMP writes everything at once.
 */
#include <algorithm>
#include <ostream>
#include <set>

#include "script/commands/Handlers.h"
#include "script/scriptorium/Scriptorium.h"
#include "world/World.h"

// The installed scripts and their sources.
namespace {

Classifier FetchScriptClassifier(ZELKMachine& machine) {
    Classifier script = FetchClassifier(machine);
    script.SetEvent(machine.FetchInteger());
    return script;
}

// Since it is marked as never returning, the compiler knows that SORC goes on only with a script
// that is not null.
template <RunError error>
[[noreturn]] void ThrowAbout(const Classifier& script) {
    ThrowRunError(error, script.Family(), script.Genus(), script.Species(), script.Event());
}

void Command_SCRX(ZELKMachine& machine) {
    const Classifier script = FetchScriptClassifier(machine);
    if (!GetWorld().GetScriptorium().RemoveScript(script)) ThrowAbout<RunError::ScriptInUse>(script);
}

// Asks FindScript, while SORC asks FindExactScript, so a 1 here need not mean that SORC finds a
// source for the same numbers.
int32_t IntegerRV_SORQ(ZELKMachine& machine) {
    const Classifier script = FetchScriptClassifier(machine);
    return GetWorld().GetScriptorium().FindScript(script) != nullptr;
}

void StringRV_SORC(ZELKMachine& machine, std::string& result) {
    const Classifier wanted = FetchScriptClassifier(machine);
    const MacroScript* const script = GetWorld().GetScriptorium().FindExactScript(wanted);
    if (!script) ThrowAbout<RunError::NoScript>(wanted);
    // A script without debug information is no error; the result stays as it was passed in.
    if (const DebugInfo* const debugInfo = script->GetDebugInfo()) result = debugInfo->source;
}

// --- Lists for tools ---

// The numbers that one field has in the classifiers of scripts, where the fields before it have these values.
void WriteNumbers(std::ostream& output, std::initializer_list<int32_t> given) {
    // The set drops repeats and sorts the numbers as values without a sign.
    std::set<uint32_t> numbers;
    for (const Classifier& script : GetWorld().GetScriptorium().GetClassifiers()) {
        const int32_t fields[] = {script.Family(), script.Genus(), script.Species(), script.Event()};
        // The size of given is both the number of fields to compare and the index of the field to
        // collect, so it may be 3 at most. With scripts 2 6 1 9, 2 7 1 3 and 3 1 1 1, {2} compares
        // the family and writes "6 7 ".
        if (std::ranges::equal(given, std::span(fields, given.size()))) numbers.insert(uint32_t(fields[given.size()]));
    }
    for (const uint32_t number : numbers) output << number << " ";
}

// With nothing given every script matches, so this writes the families.
void Command_ROOT(ZELKMachine& machine) {
    WriteNumbers(GetOutput(machine), {});
}

void Command_FMLY(ZELKMachine& machine) {
    std::ostream& output = GetOutput(machine);
    WriteNumbers(output, {machine.FetchInteger()});
}

void Command_GNUS(ZELKMachine& machine) {
    std::ostream& output = GetOutput(machine);
    const int32_t family = machine.FetchInteger();
    WriteNumbers(output, {family, machine.FetchInteger()});
}

void Command_SPCS(ZELKMachine& machine) {
    const Classifier kind = FetchClassifier(machine);
    WriteNumbers(GetOutput(machine), {kind.Family(), kind.Genus(), kind.Species()});
}

void Command_DUMP(ZELKMachine& machine) {
    std::ostream& output = GetOutput(machine);
    std::vector<Classifier> scripts = GetWorld().GetScriptorium().GetClassifiers();
    // Sorts a copy of its own and leaves the scriptorium as it is.
    std::ranges::sort(scripts, std::less<>());
    output << "GIDS1\n";
    for (const Classifier& script : scripts)
        output << uint32_t(script.Family()) << " " << uint32_t(script.Genus()) << " " << uint32_t(script.Species())
               << " " << uint32_t(script.Event()) << "\n";
}

// GIDS is part of these names, which keeps GIDS FMLY apart from the function FMLY that gives the
// family of the target.
const RegisterHandlers registration = {
    {"SCRX", Command_SCRX},      {"SORQ", IntegerRV_SORQ},    {"SORC", StringRV_SORC},     {"GIDS ROOT", Command_ROOT},
    {"GIDS FMLY", Command_FMLY}, {"GIDS GNUS", Command_GNUS}, {"GIDS SPCS", Command_SPCS}, {"GIDS DUMP", Command_DUMP},
};

}  // namespace
