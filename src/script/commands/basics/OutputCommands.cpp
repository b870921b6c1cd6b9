#include <istream>
#include <ostream>
#include <string>

#include "script/commands/Handlers.h"
#include "script/values/ValueText.h"

// What scripts write to, and read from. Where it goes is up to whoever runs them; the output of a script that nobody
// listens to is lost.
namespace {

// --- Output ---

void Write(ZELKMachine& machine, std::string_view text) {
    if (std::ostream* const output = machine.GetOutputStream()) output->write(text.data(), std::ssize(text));
}

void Command_OUTS(ZELKMachine& machine) {
    Write(machine, machine.FetchString());
}

void Command_OUTV(ZELKMachine& machine) {
    Write(machine, WriteNumber(machine.FetchNumber()));
}

void Command_OUTM(ZELKMachine& machine) {
    const ZELKVar value = machine.FetchValue();
    if (std::ostream* const output = machine.GetOutputStream()) WriteValueText(*output, value);
}

// As it could stand in the source of a script.
void Command_OUTX(ZELKMachine& machine) {
    std::string quoted = "\"";
    for (const char character : machine.FetchString()) {
        constexpr std::string_view special("\0\t\n\r\"'\\", 7);
        const size_t found = special.find(character);
        if (found != special.npos) quoted += '\\';
        quoted += found != special.npos ? "0tnr\"'\\"[found] : character;
    }
    quoted += '"';
    Write(machine, quoted);
}

// --- Input ---

std::istream& GetInput(ZELKMachine& machine) {
    if (!machine.GetInputStream()) ThrowRunError(RunError::NoInput);
    return *machine.GetInputStream();
}

template <typename Number>
Number ReadNumber(ZELKMachine& machine) {
    Number number = 0;
    GetInput(machine) >> number;
    return number;
}

void StringRV_INNL(ZELKMachine& machine, std::string& result) {
    std::getline(GetInput(machine), result);
    if (result.ends_with('\r')) result.pop_back();
}

int32_t IntegerRV_INOK(ZELKMachine& machine) {
    return GetInput(machine).good();
}

const RegisterHandlers registration = {
    {"OUTS", Command_OUTS},  {"OUTV", Command_OUTV},        {"OUTM", Command_OUTM},      {"OUTX", Command_OUTX},
    {"INNL", StringRV_INNL}, {"INNI", ReadNumber<int32_t>}, {"INNF", ReadNumber<float>}, {"INOK", IntegerRV_INOK},
};

}  // namespace
