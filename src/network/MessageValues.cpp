/*
 * Turns numbers, texts and script values into bytes and back. A text is its length and then its
 * bytes, a value is its kind and then its content, so things must be read in the order in which
 * they were written. Reading takes bytes off the front of the rest; when it fails halfway, the
 * length or kind is already gone.
 */
#include "network/MessageValues.h"

#include <bit>
#include <cmath>
#include <cstring>

#include "script/values/ZELKVar.h"

std::optional<int32_t> MessageReader::ReadInteger() {
    int32_t value;
    if (rest.size() < sizeof value) return {};
    // Copied, because the number may lie at any address in the message.
    std::memcpy(&value, rest.data(), sizeof value);
    rest.remove_prefix(sizeof value);
    return value;
}

std::optional<std::string> MessageReader::ReadString() {
    const auto length = ReadInteger();
    if (!length || *length < 0 || size_t(*length) > rest.size()) return {};
    std::string text(rest.substr(0, size_t(*length)));
    rest.remove_prefix(text.size());
    return text;
}

std::optional<ZELKVar> MessageReader::ReadValue() {
    const auto kind = ReadInteger();
    // Checked before the cast: the number comes from outside.
    if (!kind || *kind < 0 || *kind > int32_t(ZELKVar::Kind::Agent)) return {};
    switch (ZELKVar::Kind(*kind)) {
        case ZELKVar::Kind::Integer:
            if (const auto integer = ReadInteger()) return ZELKVar(*integer);
            return {};
        case ZELKVar::Kind::Float:
            if (const auto bits = ReadInteger()) {
                const auto number = std::bit_cast<float>(*bits);
                // A NaN becomes 0, so that scripts never get one from a message.
                return ZELKVar(std::isnan(number) ? 0.0f : number);
            }
            return {};
        case ZELKVar::Kind::String:
            if (const auto text = ReadString()) return ZELKVar(*text);
            return {};
        case ZELKVar::Kind::Agent:
            return ZELKVar(AgentHandle());
        default:
            return {};
    }
}

void AppendInteger(std::string& message, int32_t value) {
    message.append(reinterpret_cast<const char*>(&value), sizeof value);
}

// "ab" becomes six bytes: the length 2 in four of them, then the two letters.
void AppendString(std::string& message, std::string_view text) {
    AppendInteger(message, int32_t(text.size()));
    message += text;
}

void AppendValue(std::string& message, const ZELKVar& value) {
    AppendInteger(message, int32_t(value.GetKind()));
    if (value.IsInteger()) AppendInteger(message, value.GetInteger());
    // The bits travel unchanged: 1.0 goes as the integer 1065353216.
    if (value.IsFloat()) AppendInteger(message, std::bit_cast<int32_t>(value.GetFloat()));
    if (value.IsString()) AppendString(message, value.GetString());
}
