#include <algorithm>
#include <limits>
#include <ostream>

#include "persistence/QuillarksArchive.h"

// Failures of zlib and of the output stream show at Close.

void QuillarksArchive::WriteAcrossBuffer(const void* from, size_t count) {
    auto* next = static_cast<const uint8_t*>(from);
    while (count > 0) {
        const size_t part = std::min(count, BufferSize - fill);
        std::memcpy(plain.get() + fill, next, part);
        fill += part;
        next += part;
        count -= part;
        if (fill == BufferSize) CompressBuffer();
    }
}

void QuillarksArchive::CompressBuffer() {
    zlib.next_in = plain.get();
    zlib.avail_in = BufferSize;
    fill = 0;
    // With what the last buffer may hold.
    CheckPayload(zlib.total_in + 2 * BufferSize);
    while (zlib.avail_in > 0 && deflate(&zlib, Z_NO_FLUSH) == Z_OK) {
        if (zlib.avail_out > 0) continue;
        output->write(reinterpret_cast<const char*>(compressed.get()), BufferSize);
        zlib.next_out = compressed.get();
        zlib.avail_out = BufferSize;
    }
}

// What is too long to be counted would make an archive that nobody can read: better a save that fails.
void QuillarksArchive::WriteCount(size_t count) {
    if (count > size_t(std::numeric_limits<int32_t>::max())) throw Exception("KXA0018: too much for one list or text");
    Write(static_cast<int32_t>(count));
}

void QuillarksArchive::WriteString(std::string_view text) {
    WriteCount(text.size());
    if (!text.empty()) WriteBytes(text.data(), text.size());
}
