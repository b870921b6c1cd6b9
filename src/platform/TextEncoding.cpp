/*
 * Converts between single-byte text and UTF-8, and passes clipboard text through the same
 * conversion. Both directions share one table for the codes 0x80 to 0x9F: ToUtf8 indexes it by
 * code, ToCode searches it by character. TakeCharacter is the single decoder, so FromUtf8 and
 * IsUtf8 agree on what is valid.
 */
#include "platform/TextEncoding.h"

#include <SDL3/SDL.h>

#include <array>
#include <cstdint>
#include <optional>

namespace platform {

namespace {

// The characters of the codes 0x80 to 0x9F; all others have the number of their code.
constexpr std::array<char16_t, 32> specialCharacters = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178,
};

char ToCode(char32_t character) {
    if (character < 0x80 || (character >= 0xA0 && character <= 0xFF)) return char(character);
    // A code that stands for itself is found here too: 0x81 is entry 1 and gives 0x81 again.
    // U+0080 is not in the table and becomes a question mark.
    for (size_t i = 0; i < specialCharacters.size(); ++i)
        if (specialCharacters[i] == character) return char(0x80 + i);
    return '?';
}

// Takes one character off the front; nothing, and one byte off, where the text is no UTF-8.
std::optional<char32_t> TakeCharacter(std::string_view& text) {
    const auto lead = uint8_t(text[0]);
    // Length 0 marks bytes that cannot begin a character: 0x80 to 0xBF only continue one, 0xC0 and
    // 0xC1 would begin a needlessly long form, and from 0xF5 on the number would exceed 0x10FFFF.
    const size_t length = lead < 0x80 ? 1 : lead < 0xC2 ? 0 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : lead < 0xF5 ? 4 : 0;
    // The mask keeps the payload of the lead byte. For E2 82 AC it is 0x0F and leaves 2; the loop
    // makes that 0x82 and then 0x20AC.
    char32_t character = length == 1 ? lead : lead & (0x7F >> length);
    bool valid = length > 0 && length <= text.size();
    for (size_t i = 1; valid && i < length; ++i) {
        valid = (uint8_t(text[i]) & 0xC0) == 0x80;
        character = character << 6 | (uint8_t(text[i]) & 0x3F);
    }
    // Longer than needed, halves of pairs, beyond the last character.
    if (length == 3) valid = valid && character >= 0x800 && (character < 0xD800 || character > 0xDFFF);
    if (length == 4) valid = valid && character >= 0x10000 && character <= 0x10FFFF;
    // At least one byte goes even on failure, so that the callers' loops end. The text must not be
    // empty on entry.
    text.remove_prefix(valid ? length : 1);
    return valid ? std::optional(character) : std::nullopt;
}

}  // namespace

std::string ToUtf8(std::string_view text) {
    std::string utf8;
    utf8.reserve(text.size() + text.size() / 8);
    for (const char byte : text) {
        const auto code = uint8_t(byte);
        const char16_t character = code >= 0x80 && code < 0xA0 ? specialCharacters[code - 0x80] : code;
        if (character < 0x80) {
            utf8 += char(character);
        } else if (character < 0x800) {
            utf8 += char(0xC0 | character >> 6);
            utf8 += char(0x80 | (character & 0x3F));
        } else {
            utf8 += char(0xE0 | character >> 12);
            utf8 += char(0x80 | (character >> 6 & 0x3F));
            utf8 += char(0x80 | (character & 0x3F));
        }
    }
    return utf8;
}

std::string FromUtf8(std::string_view utf8) {
    std::string text;
    text.reserve(utf8.size());
    while (!utf8.empty()) text += ToCode(TakeCharacter(utf8).value_or(0xFFFD));
    return text;
}

bool IsUtf8(std::string_view text) {
    while (!text.empty())
        if (!TakeCharacter(text)) return false;
    return true;
}

std::string EnsureUtf8(std::string_view text) {
    return IsUtf8(text) ? std::string(text) : ToUtf8(text);
}

std::string GetClipboardText() {
    char* const text = SDL_GetClipboardText();
    const std::string copy = text ? FromUtf8(text) : "";
    // Freed only now, because FromUtf8 reads this memory to build its own string.
    SDL_free(text);
    return copy;
}

void SetClipboardText(std::string_view text) {
    SDL_SetClipboardText(ToUtf8(text).c_str());
}

}  // namespace platform
