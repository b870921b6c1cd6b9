#pragma once

#include <string>
#include <string_view>

// Scripts, catalogues and archives hold 8-bit text (Windows-1252); the system and SDL speak UTF-8.
namespace platform {

// The five codes without a character stand for themselves, so that nothing is lost on the way there and back.
std::string ToUtf8(std::string_view text);
// What 8 bits cannot express becomes "?".
std::string FromUtf8(std::string_view utf8);
bool IsUtf8(std::string_view text);
// For what may be either, such as names of files and texts that people write with other programs.
std::string EnsureUtf8(std::string_view text);

// The desktop's clipboard as 8-bit text. Main thread.
std::string GetClipboardText();
void SetClipboardText(std::string_view text);

}  // namespace platform
