/*
 * Handles the words that store, edit, measure, search and convert texts. Commands that write read
 * their destination first and confirm it only when the other operands are in. Functions with
 * operands after the text hold it in a TextOperand, which puts off a copy until one of these could
 * change the text. Positions are therefore checked against the text as it stands after the last
 * operand.
 */
#include <algorithm>
#include <cstring>

#include "common/Characters.h"
#include "script/commands/Handlers.h"

// Texts are bytes; the first one has the position 1.
namespace {

// A variable that holds anything else ends in a run error, so callers can use the reference
// without asking again.
std::string& GetString(ZELKVar& variable) {
    if (!variable.IsString()) ThrowRunError(RunError::NotAString);
    return variable.GetString();
}

// A text that a function reads before other operands. One that lies in a variable is copied only when these may change
// it: scripts go through long texts character by character.
class TextOperand {
  public:
    explicit TextOperand(ZELKMachine& machine) : machine(machine) {
        // The place is kept because the tag must be read to tell the cases apart: a variable is
        // fetched from behind the tag, anything else from the start again.
        const int32_t start = machine.GetPlace();
        if (OperandTag(machine.FetchWord()) == OperandTag::Variable) {
            text = &GetString(machine.FetchVariable());
        } else {
            machine.JumpTo(start);
            copy = machine.FetchString();
        }
    }
    // The pointer of a copied object would still lead to the text inside the other one.
    TextOperand(const TextOperand&) = delete;
    TextOperand& operator=(const TextOperand&) = delete;

    int32_t FetchInteger() {
        PrepareForNext();
        return machine.FetchInteger();
    }
    std::string FetchString() {
        PrepareForNext();
        return machine.FetchString();
    }
    const std::string& Get() const { return *text; }

  private:
    void PrepareForNext() {
        // Once the text is the operand's own copy nothing can change it, so later operands need no
        // look ahead.
        if (text == &copy || IsNextOperandPlain()) return;
        copy = *text;
        text = &copy;
    }
    // Numbers and texts that stand in the script, VAxx, OVxx and MVxx: nothing happens when they are read.
    bool IsNextOperandPlain() {
        constexpr uint16_t numberedVariableCount = 300;
        // Reads two words ahead and jumps back, which leaves the operand whole for the fetch that
        // follows.
        const int32_t start = machine.GetPlace();
        const auto tag = OperandTag(machine.FetchWord());
        const uint16_t number = machine.FetchWord();
        machine.JumpTo(start);
        // This rests on the order of OperandTag: each tag up to String counts as plain. Variable
        // number 299 is plain too, while 300 leads to a copy.
        return tag <= OperandTag::String || (tag == OperandTag::Variable && number < numberedVariableCount);
    }

    ZELKMachine& machine;
    std::string copy;
    const std::string* text = &copy;
};

// --- Storing and editing ---

void Command_SETS(ZELKMachine& machine) {
    const VariableOperand destination = machine.FetchVariableOperand();
    const std::string text = machine.FetchString();
    // Confirmed only now, since an operand can run scripts of its own, as the word ZELK does,
    // before the text is there.
    machine.Confirm(destination).SetString(text);
}

void Command_SETA(ZELKMachine& machine) {
    const VariableOperand destination = machine.FetchVariableOperand();
    const AgentHandle agent = machine.FetchAgent();
    machine.Confirm(destination).SetAgent(agent);
}

void Command_ADDS(ZELKMachine& machine) {
    const VariableOperand destination = machine.FetchVariableOperand();
    // Checked here so that a wrong destination fails before the text is read, and once more below
    // because reading it may have changed the variable.
    GetString(*destination.variable);
    const std::string text = machine.FetchString();
    GetString(machine.Confirm(destination)) += text;
}

void Command_CHAR(ZELKMachine& machine) {
    const VariableOperand destination = machine.FetchVariableOperand();
    const int32_t position = machine.FetchInteger();
    const int32_t character = machine.FetchInteger();
    std::string& text = GetString(machine.Confirm(destination));
    // In a text of 5 bytes, positions 1 to 5 pass. Position 0 must fail here, as the subtraction
    // below would wrap around.
    if (position < 1 || size_t(position) > text.size()) ThrowRunError(RunError::NoCharacter);
    if (character < 0 || character > 255) ThrowRunError(RunError::NotACharacterCode);
    text[size_t(position) - 1] = char(character);
}

// --- Reading ---

int32_t IntegerRV_STRL(ZELKMachine& machine) {
    return int32_t(TextOperand(machine).Get().size());
}

// With a sign: characters from 128 on give negative numbers.
int32_t IntegerRV_CHAR(ZELKMachine& machine) {
    TextOperand operand(machine);
    const int32_t position = operand.FetchInteger();
    const std::string& text = operand.Get();
    if (position < 1 || size_t(position) > text.size()) ThrowRunError(RunError::NoCharacter);
    // Byte 200 comes out as 200 - 256 = -56, whether or not a plain char has a sign on the
    // platform.
    return static_cast<signed char>(text[size_t(position) - 1]);
}

// A negative count means all that follows.
void StringRV_SUBS(ZELKMachine& machine, std::string& result) {
    TextOperand operand(machine);
    // In 64 bits, so that the sum of two large operands below cannot overflow.
    const int64_t start = operand.FetchInteger();
    const int64_t count = operand.FetchInteger();
    const std::string& text = operand.Get();
    const auto length = int64_t(text.size());
    // With a length of 5, start 6 and count 0 pass, as 6 + 0 - 1 = 5, and give an empty text;
    // start 4 and count 3 fail with 6. A negative count keeps the sum below the start, so only the
    // start matters then.
    if (start < 1 || start > length + 1 || start + count - 1 > length) ThrowRunError(RunError::OutsideString);
    result = text.substr(size_t(start - 1), count < 0 ? std::string::npos : size_t(count));
}

int32_t IntegerRV_SINS(ZELKMachine& machine) {
    TextOperand operand(machine);
    const int32_t start = operand.FetchInteger();
    const std::string wanted = operand.FetchString();
    const std::string& text = operand.Get();
    // A start outside the text gives the same -1 as a text that is not found, and no run error.
    if (start < 1 || size_t(start) > text.size() + 1) return -1;
    const char* const from = text.data() + start - 1;
    // The string's own search would never end where long texts nearly match at each position.
    const void* const found = memmem(from, text.size() - size_t(start - 1), wanted.data(), wanted.size());
    // Counted from the beginning of the whole text and not from the start of the search: "b" in
    // "abcb" from position 3 lies at offset 3 and gives 4.
    return found ? int32_t(static_cast<const char*>(found) - text.data()) + 1 : -1;
}

void StringRV_LOWA(ZELKMachine& machine, std::string& result) {
    result = machine.FetchString();
    std::transform(result.begin(), result.end(), result.begin(), ToLower);
}
void StringRV_UPPA(ZELKMachine& machine, std::string& result) {
    result = machine.FetchString();
    std::transform(result.begin(), result.end(), result.begin(), ToUpper);
}

const RegisterHandlers registration = {
    {"SETS", Command_SETS},   {"SETA", Command_SETA},   {"ADDS", Command_ADDS},  {"CHAR", Command_CHAR},
    {"STRL", IntegerRV_STRL}, {"CHAR", IntegerRV_CHAR}, {"SUBS", StringRV_SUBS}, {"SINS", IntegerRV_SINS},
    {"LOWA", StringRV_LOWA},  {"UPPA", StringRV_UPPA},
};

}  // namespace
