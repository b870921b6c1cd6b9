#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "common/Format.h"

// The log file of the engine: one line for each event, on disk as soon as it is written.
class FlightRecorder {
  public:
    enum Category : int32_t {
        Always = 0,
        Error = 1,
        Shutdown = 16,
        Trouble = 32,  // packages and network
        Startup = 64,
    };

    template <typename... Arguments>
    static void Log(int32_t category, std::string_view format, const Arguments&... arguments) {
        if (!IsWritten(category)) return;
        const FormatArgument list[] = {FormatArgument(arguments)..., FormatArgument(0)};
        Write(format, std::span(list, sizeof...(arguments)));
    }

    static bool IsWritten(int32_t category) { return category == 0 || (category & GetMask()) != 0; }
    static int32_t GetMask();
    static void SetMask(int32_t newMask);
    // Of the file, when it is opened next; the current one unless this is called.
    static void SetDirectory(const std::string& newDirectory);
    // The closing lines; the next message opens the file anew.
    static void Close();

  private:
    static void Write(std::string_view format, std::span<const FormatArgument> arguments);
};
