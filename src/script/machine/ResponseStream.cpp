/*
 * Writes into the given memory as far as it reaches and notes any loss, but reports success so
 * that the stream stays good.
 */
#include "script/machine/ResponseStream.h"

#include <algorithm>
#include <cstring>

ResponseBuffer::ResponseBuffer(std::span<char> memory) {
    setp(memory.data(), memory.data() + memory.size() - 1);
}

// Called for a character that finds no room.
ResponseBuffer::int_type ResponseBuffer::overflow(int_type character) {
    if (traits_type::eq_int_type(character, traits_type::eof())) return 0;
    overflowed = true;
    return character;
}

// With 10 bytes left, a text of 12 leaves its first 10.
std::streamsize ResponseBuffer::xsputn(const char* bytes, std::streamsize count) {
    if (count <= 0) return count;
    const size_t fitting = std::min(Reserve(), size_t(count));
    std::memcpy(pptr(), bytes, fitting);
    pbump(int(fitting));
    if (fitting < size_t(count)) overflowed = true;
    return count;
}
