#pragma once

#include <unistd.h>

#include <cstdint>
#include <string_view>

namespace platform {

// Writes a crash report piece by piece, from a process that may be damaged: without memory of its own and without the
// buffers of the C library. A piece that cannot be written is left out; the next one is tried again.
class CrashReportFile {
  public:
    explicit CrashReportFile(int descriptor) : descriptor(descriptor) {}

    const CrashReportFile& operator<<(std::string_view piece) const {
        while (!piece.empty()) {
            const ssize_t written = write(descriptor, piece.data(), piece.size());
            if (written <= 0) break;
            piece.remove_prefix(size_t(written));
        }
        return *this;
    }

    // "0x" and at least eight digits.
    const CrashReportFile& operator<<(uintptr_t address) const {
        char text[18];
        char* const end = text + sizeof text;
        char* start = end;
        for (; address != 0 || end - start < 8; address >>= 4) *--start = "0123456789ABCDEF"[address & 15];
        *--start = 'x';
        *--start = '0';
        return *this << std::string_view(start, size_t(end - start));
    }

  private:
    int descriptor;
};

}  // namespace platform
