#include <algorithm>
#include <istream>

#include "persistence/QuillarksArchive.h"

void QuillarksArchive::ReadAcrossBuffer(void* to, size_t count) {
    auto* next = static_cast<uint8_t*>(to);
    while (true) {
        const size_t part = std::min(count, size_t(available - cursor));
        std::memcpy(next, cursor, part);
        cursor += part;
        next += part;
        count -= part;
        if (count == 0) return;
        Refill();
    }
}

void QuillarksArchive::Refill() {
    cursor = available = plain.get();
    zlib.next_out = plain.get();
    zlib.avail_out = BufferSize;
    if (!input->good()) {
        Inflate("KXA0005: zlib inflate error reading compressed stream");
    } else {
        // What follows the end of the zlib stream in the file is no concern of ours.
        while (!streamEnded && input->good() && zlib.avail_out > 0) {
            if (zlib.avail_in == 0) TakeInput();
            Inflate("KXA0004: zlib inflate error reading compressed stream");
        }
    }
    available = zlib.next_out;
    if (available == cursor) throw Exception("KXA0006: decompression stream ended before expected");
}

void QuillarksArchive::TakeInput() {
    input->read(reinterpret_cast<char*>(compressed.get()), BufferSize);
    zlib.next_in = compressed.get();
    zlib.avail_in = uInt(input->gcount());
    bytesRead += zlib.avail_in;
    if (progressCallback) progressCallback(int32_t(zlib.avail_in));
}

void QuillarksArchive::CheckRest() {
    while (!streamEnded) {
        if (zlib.avail_in == 0 && input->good()) TakeInput();
        if (zlib.avail_in == 0) throw Exception("KXA0006: decompression stream ended before expected");
        cursor = available = zlib.next_out = plain.get();
        zlib.avail_out = BufferSize;
        Inflate("KXA0004: zlib inflate error reading compressed stream");
    }
}

void QuillarksArchive::Inflate(const char* failure) {
    const int result = inflate(&zlib, Z_NO_FLUSH);
    if (result != Z_OK && result != Z_STREAM_END) throw Exception(failure);
    streamEnded = result == Z_STREAM_END;
    CheckPayload(zlib.total_out);
}

void QuillarksArchive::ReadString(std::string& text) {
    const auto length = Get<int32_t>();
    if (length < 0) throw Exception("KXA0009: negative string size");
    if (size_t(length) <= size_t(available - cursor)) {
        text.assign(reinterpret_cast<const char*>(cursor), size_t(length));
        cursor += length;
        return;
    }
    // A long text grows as its bytes arrive, so that a damaged length allocates nothing.
    constexpr size_t longestAtOnce = 99999;
    text.clear();
    for (size_t left = size_t(length); left > 0;) {
        const size_t part = std::min(left, longestAtOnce);
        text.resize(text.size() + part);
        ReadBytes(text.data() + text.size() - part, part);
        left -= part;
    }
}
