/*
 * Builds text from a format and typed arguments. FormatInto walks the format, copies the plain
 * stretches, has each placeholder parsed into a Placeholder and matches that with the next
 * argument; the functions after it call it and differ in how they limit the length. Numbers go
 * through snprintf with a pattern put together from checked parts, so the caller's format itself
 * never reaches the C library. Widths and lengths count bytes.
 */
#include "common/Format.h"

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstring>

#include "common/Characters.h"
#include "platform/SystemInfo.h"

namespace {

constexpr size_t longestMessage = 4095;
// No text needs more padding or digits; a catalogue that asks for them would only eat memory.
constexpr int largestWidth = 9999;

// In width and precision -1 means that the format gave none. That differs from 0: "%.0f" asks for
// no decimals, "%f" for the usual six.
struct Placeholder {
    std::string flags;
    int width = -1;
    int precision = -1;
    char letter = 0;
};

// Without any digit the number is 0, so "%.f" has precision 0. The limit is tested after each
// digit, which also keeps the int from overflowing: 99999 fails at its fifth digit.
bool ReadNumber(std::string_view format, size_t& at, int& number) {
    number = 0;
    for (; at < format.size() && IsDigit(format[at]); ++at) {
        number = number * 10 + (format[at] - '0');
        if (number > largestWidth) return false;
    }
    return true;
}

// Reads what follows the "%". The length marks are skipped: an argument knows its own size.
bool ReadPlaceholder(std::string_view format, size_t& at, Placeholder& placeholder) {
    // strchr also finds the terminating zero of its list, so a zero byte in the format has to be
    // ruled out separately. A repeated flag is kept once, which keeps the pattern short.
    for (; at < format.size() && std::strchr("-+ #0", format[at]) && format[at] != '\0'; ++at)
        if (placeholder.flags.find(format[at]) == std::string::npos) placeholder.flags += format[at];
    // Zeros in front have already been taken as flags, so a width begins with 1 to 9: "%05d" has
    // the flag 0 and the width 5.
    if (at < format.size() && format[at] >= '1' && format[at] <= '9' && !ReadNumber(format, at, placeholder.width))
        return false;
    if (at < format.size() && format[at] == '.' && !ReadNumber(format, ++at, placeholder.precision)) return false;
    while (at < format.size() && format[at] != '\0' && std::strchr("hlLqjzt", format[at])) ++at;
    if (at == format.size()) return false;
    placeholder.letter = format[at++];
    return true;
}

// Pads with spaces only, whatever the flag 0 says, and never cuts: a text longer than the width
// goes in whole.
void AppendPadded(std::string& result, const Placeholder& placeholder, std::string_view text) {
    const size_t width = placeholder.width < 0 ? 0 : size_t(placeholder.width);
    const size_t padding = width > text.size() ? width - text.size() : 0;
    const bool left = placeholder.flags.find('-') != std::string::npos;
    if (!left) result.append(padding, ' ');
    result.append(text);
    if (left) result.append(padding, ' ');
}

// The C library formats single numbers, by a pattern that is put together here from parts already tested.
template <typename Number>
void AppendNumber(std::string& result, const Placeholder& placeholder, const char* length, char letter, Number number) {
    std::string pattern = "%" + placeholder.flags;
    if (placeholder.width >= 0) pattern += std::to_string(placeholder.width);
    if (placeholder.precision >= 0) pattern += "." + std::to_string(placeholder.precision);
    pattern += length;
    pattern += letter;
    char buffer[64];
    // snprintf returns the length the whole text needs, even if the buffer was too small. "%.80f"
    // of 1.5 needs 82 characters and takes the second way below.
    const int size = std::snprintf(buffer, sizeof buffer, pattern.c_str(), number);
    if (size < int(sizeof buffer)) {
        result.append(buffer, size_t(std::max(size, 0)));
        return;
    }
    const size_t start = result.size();
    // One byte more than the text, because snprintf also writes a terminating zero; pop_back
    // removes it again.
    result.resize(start + size_t(size) + 1);
    std::snprintf(result.data() + start, size_t(size) + 1, pattern.c_str(), number);
    result.pop_back();
}

bool AppendArgument(std::string& result, const Placeholder& placeholder, const FormatArgument& argument) {
    const bool isInteger =
        argument.kind == FormatArgument::Kind::Signed || argument.kind == FormatArgument::Kind::Unsigned;
    const bool isLong = argument.size > sizeof(int32_t);
    switch (placeholder.letter) {
        case 'd':
        case 'i':
            if (!isInteger) return false;
            // Small integers are cut to 32 bits first, as printf would read them: a uint32_t of
            // 4294967295 prints as -1. The result is a long long again, as "ll" demands.
            AppendNumber(result, placeholder, "ll", 'd', isLong ? argument.integer : int32_t(argument.integer));
            return true;
        case 'u':
        case 'x':
        case 'X':
        case 'o':
            if (!isInteger) return false;
            // Without the step through uint32_t, an int32_t of -1 would print in "%x" with sixteen
            // f instead of eight.
            AppendNumber(result, placeholder, "ll", placeholder.letter,
                         isLong ? static_cast<unsigned long long>(argument.integer) : uint32_t(argument.integer));
            return true;
        case 'c': {
            if (!isInteger) return false;
            const char character = char(argument.integer);
            AppendPadded(result, placeholder, std::string_view(&character, 1));
            return true;
        }
        case 's':
            if (argument.kind != FormatArgument::Kind::Text) return false;
            // The precision cuts before the width pads: "%5.2s" of "abc" gives three spaces and
            // "ab".
            AppendPadded(
                result, placeholder,
                placeholder.precision < 0 ? argument.text : argument.text.substr(0, size_t(placeholder.precision)));
            return true;
        case 'f':
        case 'F':
        case 'e':
        case 'E':
        case 'g':
        case 'G':
            if (argument.kind != FormatArgument::Kind::Real) return false;
            AppendNumber(result, placeholder, "", placeholder.letter, argument.real);
            return true;
        case 'p': {
            if (argument.kind != FormatArgument::Kind::Pointer) return false;
            char buffer[24];
            std::snprintf(buffer, sizeof buffer, "%p", argument.pointer);
            AppendPadded(result, placeholder, buffer);
            return true;
        }
        default:
            return false;
    }
}

}  // namespace

// The result is emptied first, so no argument may be a view into it.
bool FormatInto(std::string& result, std::string_view format, std::span<const FormatArgument> arguments) {
    result.clear();
    bool everythingFits = true;
    size_t nextArgument = 0;
    for (size_t at = 0; at < format.size();) {
        const size_t mark = std::min(format.find('%', at), format.size());
        result.append(format, at, mark - at);
        if (mark == format.size()) break;
        at = mark + 1;
        Placeholder placeholder;
        const bool isPlaceholder = ReadPlaceholder(format, at, placeholder);
        // Only "%%" with nothing between counts. "%5%" goes on to AppendArgument, which refuses
        // the letter, and stays as written.
        if (isPlaceholder && placeholder.letter == '%' && at == mark + 2) {
            result += '%';
        } else if (isPlaceholder && nextArgument < arguments.size() &&
                   AppendArgument(result, placeholder, arguments[nextArgument])) {
            // Moves on only after success, so a refused argument is offered to the next
            // placeholder: "%d %s" with the one text "x" gives "%d x" and false.
            ++nextArgument;
        } else {
            // Most likely nobody meant a placeholder: "100% sure".
            result += '%';
            // Back to just behind the mark, so that what ReadPlaceholder consumed is copied as
            // plain text. In "100% sure" it had read a space flag and the letter s.
            at = mark + 1;
            everythingFits = false;
        }
    }
    return everythingFits;
}

std::string FormatLongTextList(std::string_view format, std::span<const FormatArgument> arguments) {
    std::string result;
    FormatInto(result, format, arguments);
    return result;
}

std::string FormatTextList(std::string_view format, std::span<const FormatArgument> arguments) {
    std::string result = FormatLongTextList(format, arguments);
    if (result.size() > longestMessage) result.resize(longestMessage);
    return result;
}

void DebugPrintList(std::string_view format, std::span<const FormatArgument> arguments) {
    constexpr size_t longestLine = 511;
    const std::string line = FormatLongTextList(format, arguments).substr(0, longestLine);
    if (!line.empty()) platform::WriteDebugOutput(line);
}
