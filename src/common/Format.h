#pragma once

#include <cstddef>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

// Texts with placeholders in the manner of printf. Formats may come from catalogue files that anybody can edit, so each
// placeholder is checked against its argument: one that does not fit, or has no argument, stays in the text as it
// is written. Letters known: d i u x X o c s f F e E g G p %, with flags, width, precision and (ignored) length
// marks.

class FormatArgument {
  public:
    enum class Kind { Signed, Unsigned, Real, Text, Pointer };

    template <typename T>
    requires std::is_integral_v<T> || std::is_enum_v<T> FormatArgument(T value)
        : kind(std::is_signed_v<T> || std::is_enum_v<T> ? Kind::Signed : Kind::Unsigned),
          size(sizeof(T)),
          integer(static_cast<long long>(value)) {}
    template <typename T>
    requires std::is_floating_point_v<T> FormatArgument(T value) : kind(Kind::Real), real(static_cast<double>(value)) {}
    FormatArgument(const char* value) : kind(Kind::Text), text(value ? value : "(null)") {}
    FormatArgument(std::string_view value) : kind(Kind::Text), text(value) {}
    FormatArgument(const std::string& value) : kind(Kind::Text), text(value) {}
    FormatArgument(const void* value) : kind(Kind::Pointer), pointer(value) {}

    Kind kind;
    size_t size = 8;  // in bytes, for integers
    long long integer = 0;
    double real = 0;
    std::string_view text;
    const void* pointer = nullptr;
};

// False when a placeholder found no argument that fits. No limit of length.
bool FormatInto(std::string& result, std::string_view format, std::span<const FormatArgument> arguments);

// At most 4095 characters.
std::string FormatTextList(std::string_view format, std::span<const FormatArgument> arguments);

// The same without limit of length, for texts that are not messages.
std::string FormatLongTextList(std::string_view format, std::span<const FormatArgument> arguments);

template <typename... Arguments>
std::string FormatText(std::string_view format, const Arguments&... arguments) {
    const FormatArgument list[] = {FormatArgument(arguments)..., FormatArgument(0)};
    return FormatTextList(format, std::span(list, sizeof...(arguments)));
}

// To the debugger's output (standard error with OZM_DEBUG_OUTPUT), at most 511 characters. Adds no newline.
void DebugPrintList(std::string_view format, std::span<const FormatArgument> arguments);

template <typename... Arguments>
void DebugPrint(std::string_view format, const Arguments&... arguments) {
    const FormatArgument list[] = {FormatArgument(arguments)..., FormatArgument(0)};
    DebugPrintList(format, std::span(list, sizeof...(arguments)));
}
