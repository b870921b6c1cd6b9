/*
 * Translates the readable rule of a gene into its 48 bytes. MakeBrainRule splits the text at
 * semicolons, looks up each instruction by name and passes its operand to ReadOperand, which tells
 * constants from places such as "neu.3" and leaves the scaling of plain numbers to MakeConstant.
 * An instruction becomes three bytes: its position in the table, the type of its operand, and the
 * index. An operand that cannot be expressed comes back as an empty optional, which MakeBrainRule
 * turns into an exception that quotes it.
 */
#include "tools/makegame/BrainRule.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>
#include <sstream>
#include <stdexcept>
#include <string_view>

namespace {

constexpr size_t instructionCount = 16;
constexpr double wholeNumber = 248;  // the byte that stands for 1

// By number.
constexpr std::string_view instructions[] = {
    "stop",   "blank",   "store",   "load",    "ifeq",   "ifne",     "ifgt",   "iflt",   "ifge",    "ifle",
    "ifz",    "ifnz",    "ifpos",   "ifneg",   "ifnn",   "ifnp",     "add",    "sub",    "rsub",    "mul",
    "div",    "rdiv",    "min",     "max",     "tend",   "lean",     "neg",    "abs",    "dist",    "rsub2",
    "nop",    "mark",    "clamp01", "clamp11", "addto",  "blend",    "gate",   "rate",   "persist", "fade",
    "mix",    "noise",   "wta",     "relax",   "settle", "storeabs", "stopz",  "stopnz", "jz",      "jnz",
    "adddiv", "addmul",  "jump",    "stoplt",  "stopgt", "stople",   "stopge", "rewthr", "rewrate", "rewchem",
    "punthr", "punrate", "punchem", "pick",    "put",    "spick",    "sput",   "jneg",   "jpos"};
// The position in the table is the byte that is written, so a name dropped or added by mistake
// would renumber those behind it. Two names that change places pass this check.
static_assert(std::size(instructions) == 69);

constexpr std::string_view withoutOperand[] = {"stop", "nop", "mark", "wta"};
// These need a variable as operand: "store neu.0" is accepted, "store 1" and "store acc" are not.
constexpr std::string_view intoStates[] = {"blank", "store", "addto", "blend", "storeabs"};

struct Operand {
    // The order is part of the output, as the value goes into the second byte. IsState also needs
    // Input to Spare to stay together.
    enum Type {
        Accumulator,
        Input,
        Dendrite,
        Neuron,
        Spare,
        Random,
        SourceChemical,
        Chemical,
        TargetChemical,
        Zero,
        One,
        Fraction,
        NegativeFraction,
        Tens,
        Tenths,
        Whole
    };
    int type;
    int index;

    bool IsState() const { return type >= Input && type <= Spare; }
};

struct Place {
    std::string_view name;
    Operand::Type type;
    // The index has to stay below this: in.7 and chem.255 exist, in.8 does not.
    int count;
};
constexpr Place places[] = {{"in", Operand::Input, 8},
                            {"den", Operand::Dendrite, 8},
                            {"neu", Operand::Neuron, 8},
                            {"spare", Operand::Spare, 8},
                            {"chemin", Operand::SourceChemical, 256},
                            {"chem", Operand::Chemical, 256},
                            {"chemout", Operand::TargetChemical, 256}};

bool Contains(const auto& names, std::string_view name) {
    return std::ranges::find(names, name) != std::end(names);
}

template <typename Number>
std::optional<Number> ReadNumber(std::string_view text) {
    Number number{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // The whole text has to be a number: "3x" is refused, not read as 3.
    if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
    return number;
}

// Chooses the form by size, so that the number fits an index of 1 to 248: 0.5 becomes Fraction
// 124, 2.5 becomes Tens 62, and -0.5 becomes NegativeFraction 124.
std::optional<Operand> MakeConstant(double number) {
    if (number == 0) return Operand{Operand::Zero, 0};
    if (number == 1) return Operand{Operand::One, 0};
    const double size = std::abs(number);
    const auto make = [](Operand::Type type, double share) -> std::optional<Operand> {
        const int index = int(std::lround(share * wholeNumber));
        // What rounds to 0 or exceeds 248 has no form: 12 would need 298 as Tens, and -1.5 would
        // need 372.
        return index > 0 && index <= wholeNumber ? std::optional(Operand{type, index}) : std::nullopt;
    };
    if (number < 0) return make(Operand::NegativeFraction, size);
    // Ten times a share would miss them by a little: chemical 3 would be chemical 2.
    if (size > 1 && size < 10 && size == std::floor(size)) return Operand{Operand::Whole, int(size)};
    if (size > 1) return make(Operand::Tens, size / 10);
    // Small numbers keep more precision as Tenths: 0.01 becomes 25 there, where Fraction would
    // leave 2.
    return size < 0.02 ? make(Operand::Tenths, size * 10) : make(Operand::Fraction, size);
}

std::optional<Operand> ReadOperand(std::string_view text) {
    if (text == "acc") return Operand{Operand::Accumulator, 0};
    if (text == "rand") return Operand{Operand::Random, 0};
    if (text.starts_with('#')) {
        // The sign # gives the index directly and reaches whole numbers that MakeConstant refuses,
        // such as #15.
        const auto number = ReadNumber<int>(text.substr(1));
        return number && *number >= 0 && *number <= wholeNumber ? std::optional(Operand{Operand::Whole, *number})
                                                                : std::nullopt;
    }
    // Has to come before the search for a dot, or "0.8" would be looked up as a place called 0.
    if (const auto number = ReadNumber<double>(text)) return MakeConstant(*number);
    const size_t dot = text.find('.');
    if (dot == std::string_view::npos) return std::nullopt;
    const auto place = std::ranges::find(places, text.substr(0, dot), &Place::name);
    const auto index = ReadNumber<int>(text.substr(dot + 1));
    if (place == std::end(places) || !index || *index < 0 || *index >= place->count) return std::nullopt;
    return Operand{place->type, *index};
}

}  // namespace

std::string MakeBrainRule(const std::string& source) {
    std::string bytes;
    std::istringstream input(source);
    for (std::string text; std::getline(input, text, ';');) {
        std::istringstream words(text);
        std::string name, operandText, surplus;
        // Passes over empty pieces, so a rule may end with a semicolon.
        if (!(words >> name)) continue;
        words >> operandText >> surplus;
        const auto instruction = std::ranges::find(instructions, name);
        if (instruction == std::end(instructions)) throw std::invalid_argument("\"" + name + "\" is no instruction");
        // Catches both cases: "stop" with an operand, and "load" without one.
        if (Contains(withoutOperand, name) != operandText.empty() || !surplus.empty())
            throw std::invalid_argument("\"" + name + "\" has the wrong number of operands");
        const auto operand = operandText.empty() ? Operand{} : ReadOperand(operandText);
        if (!operand || (Contains(intoStates, name) && !operand->IsState()))
            throw std::invalid_argument("\"" + name + "\" cannot have the operand \"" + operandText + "\"");
        // "load in.0; mul 0.8" gives the bytes 3 1 0 and 19 11 198. An instruction without operand
        // gets 0 0, the values of Operand{}.
        bytes += {char(instruction - instructions), char(operand->type), char(operand->index)};
    }
    if (bytes.size() > instructionCount * 3)
        throw std::invalid_argument("a rule has at most 16 instructions, not " + std::to_string(bytes.size() / 3));
    // A short rule is filled up with zero bytes, which read as "stop". The length is tested before
    // this, as resize would cut a long rule without a word.
    bytes.resize(instructionCount * 3);
    return bytes;
}
