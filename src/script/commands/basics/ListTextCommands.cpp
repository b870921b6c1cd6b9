/*
 * Turns lists into text and text into lists, and cuts plain text into pieces at its spaces.
 * Writing is recursive: AppendList and AppendValue call each other and add to one string, in forms
 * that the reader knows. Reading is a recursive descent in ListTextReader, whose methods share one
 * position that only moves forward. STOL and TOLT build the whole list first and store it last, so
 * a text that fails leaves the value of the variable alone.
 */
#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>
#include <limits>

#include "common/Characters.h"
#include "common/Numbers.h"
#include "script/commands/Handlers.h"

// Lists as text, written as in the source of scripts: {1 2.5 "three" {}}.
namespace {

// --- Writing ---

// With as few decimals as it takes to read the same float again, but at least one.
void AppendFloat(std::string& text, float value) {
    // The reader has no notation for infinity or NaN, so they must not get into the text.
    if (!std::isfinite(value)) ThrowRunError(RunError::NoListText, "an infinite or undefined float");
    // Room for the longest case: a sign, 39 digits before the point, the point and 149 decimals.
    // Each call of write overwrites the buffer, and with it what earlier views show.
    char digits[256];
    const auto write = [&](auto... precision) {
        return std::string_view(
            digits, std::to_chars(digits, std::end(digits), value, std::chars_format::fixed, precision...).ptr);
    };
    const std::string_view shortest = write();
    // Without a point this is the last character, which makes no decimals below: "100" gives 0,
    // raised to 1, and is written as 100.0. "2.5" gives 1. The point is what makes the reader
    // return a float and not an integer.
    const size_t point = std::min(shortest.find('.'), shortest.size() - 1);
    int precision = std::max(int(shortest.size() - point) - 1, 1);
    // Nearly always right at once. Floats are read by way of a double, which can make a difference.
    std::string_view written = write(precision);
    while (float(ReadDouble(written)) != value && precision < 149) written = write(++precision);
    text += written;
}

// Only what ReadStringCharacter can turn back is escaped. Quotes and backslashes get a backslash
// and then fall through to be added themselves; other characters go in as they are.
void AppendString(std::string& text, std::string_view value) {
    text += '"';
    for (const char character : value) {
        switch (character) {
            case '\0':
                text += "\\0";
                break;
            case '\t':
                text += "\\t";
                break;
            case '\n':
                text += "\\n";
                break;
            case '\r':
                text += "\\r";
                break;
            case '"':
            case '\\':
                text += '\\';
                [[fallthrough]];
            default:
                text += character;
        }
    }
    text += '"';
}

void AppendList(std::string& text, const ZELKVar::List& list);

void AppendValue(std::string& text, const ZELKVar& value) {
    switch (value.GetKind()) {
        case ZELKVar::Kind::Integer:
            text += std::to_string(value.GetInteger());
            break;
        case ZELKVar::Kind::Float:
            AppendFloat(text, value.GetFloat());
            break;
        case ZELKVar::Kind::String:
            AppendString(text, value.GetString());
            break;
        case ZELKVar::Kind::List:
            AppendList(text, value.GetList());
            break;
        // No break is needed here or below, since ThrowRunError does not return.
        case ZELKVar::Kind::Agent:
            ThrowRunError(RunError::NoListText, "an agent");
        case ZELKVar::Kind::Blob:
            ThrowRunError(RunError::NoListText, "a blob");
    }
}

void AppendList(std::string& text, const ZELKVar::List& list) {
    text += '{';
    for (const ZELKVar& element : list) {
        // Compares addresses, so that a space precedes every element but the first and an empty
        // list becomes {}.
        if (&element != list.begin()) text += ' ';
        AppendValue(text, element);
    }
    text += '}';
}

void StringRV_LTOS(ZELKMachine& machine, std::string& result) {
    const ZELKVar& variable = machine.FetchVariable();
    if (!variable.IsList()) ThrowRunError(RunError::NotAList);
    AppendList(result, variable.GetList());
}

// --- Reading ---

// False when the number does not fit, or something else follows it.
template <typename T>
bool ReadAll(std::string_view text, T& number) {
    const char* const end = text.data() + text.size();
    const auto [last, error] = std::from_chars(text.data(), end, number);
    return error == std::errc() && last == end;
}

// Reads one text once, from front to back. The position is not reset, so each text needs a reader
// of its own.
class ListTextReader {
  public:
    explicit ListTextReader(std::string_view text) : text(text) {}

    // The whole text. The list may be nested so deep.
    ZELKVar::List Read(int32_t deepestNesting) {
        SkipBlanks();
        // An empty text ends up here too, since Peek gives a zero byte at the end; the error then
        // names position 1.
        if (Peek() != '{') Fail(place, "the text must start with '{'");
        ZELKVar::List list = ReadList(deepestNesting);
        SkipBlanks();
        if (!IsAtEnd()) Fail(place, "unexpected text after the final '}'");
        return list;
    }

  private:
    bool IsAtEnd() const { return place == text.size(); }
    // At the end a zero byte, which begins nothing either.
    char Peek() const { return IsAtEnd() ? '\0' : text[place]; }
    bool Skip(char character) {
        if (IsAtEnd() || text[place] != character) return false;
        ++place;
        return true;
    }
    // Comments reach from an asterisk to the end of the line.
    void SkipBlanks() {
        // For a comment, place moves to the line break, or to the last character if there is none,
        // and ++place then steps past it. So place never goes beyond the end.
        for (; !IsAtEnd(); ++place) {
            if (text[place] == '*')
                place = std::min(text.find('\n', place), text.size() - 1);
            else if (!IsSpace(text[place]))
                break;
        }
    }
    // Positions in errors begin at 1.
    [[noreturn]] void Fail(size_t where, const char* reason) const {
        ThrowRunError(RunError::BadListText, int32_t(where + 1), reason);
    }

    // Expects place at the '{'. The number counts this list as well: with 1, {} can be read, but
    // {{}} fails at the inner list. Blanks between elements are optional where the next one is
    // clear: {1-2"a"} has three elements.
    ZELKVar::List ReadList(int32_t deepestNesting) {
        if (deepestNesting < 1) ThrowRunError(RunError::ListTooDeep);
        const size_t start = place++;
        ZELKVar::List list;
        while (true) {
            SkipBlanks();
            // Reports the opening brace, as the end of the text would not show which list is open.
            if (IsAtEnd()) Fail(start, "this '{' has no matching '}'");
            if (Skip('}')) return list;
            ZELKVar element = ReadElement(deepestNesting);
            if (list.size() >= ZELKVar::LongestList) ThrowRunError(RunError::ListTooLong);
            list.push_back(std::move(element));
        }
    }

    // Must not be called at the end of the text; ReadList has tested that, and has taken any '}'
    // before.
    ZELKVar ReadElement(int32_t deepestNesting) {
        switch (text[place]) {
            case '{':
                return ZELKVar(ReadList(deepestNesting - 1));
            case '"':
                return ZELKVar(ReadString());
            case '\'':
                return ZELKVar(ReadCharacter());
            case '%':
                return ZELKVar(ReadBinary());
            default:
                return ReadNumber();
        }
    }

    std::string ReadString() {
        const size_t start = place++;
        std::string value;
        // An escaped quote does not end the string, because ReadStringCharacter takes it together
        // with its backslash. Line breaks may stand in a string as they are.
        while (!Skip('"')) {
            if (IsAtEnd()) Fail(start, "this string has no closing quote");
            value += ReadStringCharacter();
        }
        return value;
    }

    char ReadStringCharacter() {
        const char character = text[place++];
        if (character != '\\') return character;
        // Both texts have the same order: 'n' is at index 4 in the first, and the line feed at
        // index 4 in the second. The second needs its length given, or it would end at its zero
        // byte.
        constexpr std::string_view letters = "\"'\\0nrt";
        constexpr std::string_view meanings("\"'\\\0\n\r\t", letters.size());
        const size_t escape = IsAtEnd() ? letters.npos : letters.find(text[place]);
        if (escape == letters.npos) Fail(place - 1, "unknown escape sequence");
        ++place;
        return meanings[escape];
    }

    // With a sign: characters from 128 on give negative numbers.
    int32_t ReadCharacter() {
        const size_t start = place++;
        if (IsAtEnd() || Peek() == '\'') Fail(start, "bad character constant");
        const char character = ReadStringCharacter();
        if (!Skip('\'')) Fail(start, "bad character constant");
        // The cast makes the result the same on platforms where plain char has no sign: byte 255
        // gives -1 everywhere.
        return static_cast<signed char>(character);
    }

    int32_t ReadBinary() {
        const size_t start = place++;
        const size_t end = std::min(text.find_first_not_of("01", place), text.size());
        if (end == place) Fail(start, "expected binary digits after '%'");
        // With at most 31 digits, leading zeros included, the value cannot overflow. %101 goes
        // through 1 and 2 to 5.
        if (end - place > 31) Fail(start, "binary number is too long");
        int32_t value = 0;
        for (; place < end; ++place) value = value * 2 + (text[place] - '0');
        return value;
    }

    // Takes digits with at most one point, so .5 and 5. are floats. There are no exponents: in 1e5
    // the number ends after the 1, and the e fails as the next element.
    ZELKVar ReadNumber() {
        const size_t start = place;
        if (!IsDigit(Peek()) && Peek() != '-' && Peek() != '.') Fail(start, "expected a number, a string or '{'");
        Skip('-');
        bool hasDigits = false;
        bool hasPoint = false;
        for (; IsDigit(Peek()) || Peek() == '.'; ++place) {
            if (Peek() != '.')
                hasDigits = true;
            else if (hasPoint)
                Fail(place, "a number has a second '.'");
            else
                hasPoint = true;
        }
        if (!hasDigits) Fail(start, "expected a number");

        const std::string_view number = text.substr(start, place - start);
        if (hasPoint) {
            const double value = ReadDouble(number);
            // Tested as a double, before the conversion to float could leave the range.
            if (std::abs(value) > double(std::numeric_limits<float>::max()))
                Fail(start, "number is too large for a float");
            return ZELKVar(float(value));
        }
        int32_t value = 0;
        // The minus sign is still part of the text, so -2147483648 fits while 2147483648 does not.
        if (!ReadAll(number, value)) Fail(start, "number is too large for an integer");
        return ZELKVar(value);
    }

    // Only a view: the string must outlive the reader.
    std::string_view text;
    size_t place = 0;
};

void Command_STOL(ZELKMachine& machine) {
    const VariableOperand destination = machine.FetchVariableOperand();
    const std::string text = machine.FetchString();
    ZELKVar& variable = machine.Confirm(destination);
    // Each level of lists around the destination leaves one less for the text. Read throws before
    // SetList is called.
    variable.SetList(ListTextReader(text).Read(ZELKVar::DeepestList - destination.elementDepth));
}

// --- Texts in pieces ---

// An integer or a float, if all of the piece can be read as one.
ZELKVar ReadPiece(std::string_view piece) {
    std::string_view number = piece;
    while (!number.empty() && IsSpace(number.front())) number.remove_prefix(1);
    // from_chars takes no plus sign, so one is removed: +5 becomes 5. In +-5 it stays, and the
    // piece remains a string.
    if (number.starts_with('+') && !number.starts_with("+-")) number.remove_prefix(1);
    // Integers come first, so 7 is an integer and 7.0 a float. 3000000000 does not fit an integer
    // and becomes a float.
    if (int32_t integer; ReadAll(number, integer)) return ZELKVar(integer);
    // No blanks here, and none of the words that stand for a float.
    const bool mayBeFloat = piece.find_first_not_of("0123456789+-.Ee") == piece.npos;
    if (float real; mayBeFloat && ReadAll(number, real)) return ZELKVar(real);
    // The piece as it was, with its blanks and plus sign.
    return ZELKVar(piece);
}

// Only spaces divide a text; other blanks belong to its pieces.
void Command_TOLT(ZELKMachine& machine) {
    const VariableOperand destination = machine.FetchVariableOperand();
    const std::string text = machine.FetchString();
    const bool hasNumbers = machine.FetchInteger() != 0;
    ZELKVar& variable = machine.Confirm(destination);
    if (destination.elementDepth >= ZELKVar::DeepestList) ThrowRunError(RunError::ListTooDeep);

    ZELKVar::List list;
    // Several spaces in a row make no empty pieces. For an empty text or one of spaces only, start
    // is npos and the list stays empty.
    for (size_t start = text.find_first_not_of(' '); start < text.size();) {
        const size_t end = std::min(text.find(' ', start), text.size());
        if (list.size() >= ZELKVar::LongestList) ThrowRunError(RunError::ListTooLong);
        const std::string_view piece = std::string_view(text).substr(start, end - start);
        list.push_back(hasNumbers ? ReadPiece(piece) : ZELKVar(piece));
        start = text.find_first_not_of(' ', end);
    }
    variable.SetList(std::move(list));
}

const RegisterHandlers registration = {{"LTOS", StringRV_LTOS}, {"STOL", Command_STOL}, {"TOLT", Command_TOLT}};

}  // namespace
