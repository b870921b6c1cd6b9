/*
 * Computes an MD5 digest piece by piece. Add collects bytes in a block of 64 and hands each full
 * block to Process, which mixes it into the state; Finish pads the message through the same Add
 * and returns the state. Words, bit count and digest are copied in the byte order of the machine,
 * which has to be little-endian for the standard result.
 */
#include "common/Md5.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

namespace {

// The integer part of 2^32 times the sine of each number from 1 to 64.
const std::array<uint32_t, 64> sines = [] {
    std::array<uint32_t, 64> table;
    for (int i = 0; i < 64; ++i) table[size_t(i)] = uint32_t(std::floor(std::fabs(std::sin(i + 1.0)) * 4294967296.0));
    return table;
}();

// One row for each round of 16 steps; within a round the four shifts repeat.
constexpr int shifts[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

}  // namespace

void Md5::Process(const uint8_t* block) {
    std::array<uint32_t, 16> words;
    std::memcpy(words.data(), block, sizeof words);
    // This is a copy: the old state must survive the 64 steps, because the results are added to it
    // at the end.
    auto [a, b, c, d] = state;
    for (unsigned step = 0; step < 64; ++step) {
        uint32_t mixed;
        unsigned word;
        switch (step / 16) {
            case 0:
                mixed = (b & c) | (~b & d);
                word = step;
                break;
            case 1:
                mixed = (d & b) | (~d & c);
                word = 5 * step + 1;
                break;
            case 2:
                mixed = b ^ c ^ d;
                word = 3 * step + 5;
                break;
            default:
                mixed = c ^ (b | ~d);
                word = 7 * step;
                break;
        }
        // The word index is reduced here for all rounds: step 17 has 5 * 17 + 1 = 86, which is
        // word 6.
        const uint32_t sum = a + mixed + sines[step] + words[word % 16];
        a = d;
        d = c;
        c = b;
        // Must come last, as c takes the old b.
        b += std::rotl(sum, shifts[step / 16][step % 4]);
    }
    state[0] += a;
    state[1] += b;
    state[2] += c;
    state[3] += d;
}

void Md5::Add(std::string_view bytes) {
    while (!bytes.empty()) {
        const size_t filled = length % pending.size();
        const size_t count = std::min(bytes.size(), pending.size() - filled);
        std::memcpy(pending.data() + filled, bytes.data(), count);
        length += count;
        bytes.remove_prefix(count);
        // A block is processed as soon as it is full: of 100 bytes, 64 are mixed in and 36 wait in
        // pending.
        if (length % pending.size() == 0) Process(pending.data());
    }
}

std::array<uint8_t, 16> Md5::Finish() {
    // Taken before the padding, since Add also counts the padding in length.
    const uint64_t bits = length * 8;
    // Padding runs to byte 56 of a block, which leaves 8 for the bit count. "abc" becomes 3 + 1 +
    // 52 + 8 = 64 bytes; a message of 60 bytes needs a second block.
    Add("\x80");
    while (length % pending.size() != pending.size() - sizeof bits) Add(std::string_view("", 1));
    Add({reinterpret_cast<const char*>(&bits), sizeof bits});
    std::array<uint8_t, 16> digest;
    std::memcpy(digest.data(), state.data(), sizeof digest);
    return digest;
}
