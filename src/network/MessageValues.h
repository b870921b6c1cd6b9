#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

class ZELKVar;

// Reads a message for scripts from a stranger. Every operation gives nothing when the rest of the message is too short.
class MessageReader {
  public:
    explicit MessageReader(std::string_view bytes) : rest(bytes) {}

    std::optional<int32_t> ReadInteger();
    std::optional<std::string> ReadString();
    // Agents arrive as null.
    std::optional<ZELKVar> ReadValue();

  private:
    std::string_view rest;
};

void AppendInteger(std::string& message, int32_t value);
void AppendString(std::string& message, std::string_view text);
// Not for lists and blobs: nobody can send them.
void AppendValue(std::string& message, const ZELKVar& value);
