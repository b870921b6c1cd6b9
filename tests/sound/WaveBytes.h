#pragma once

#include <cstdint>
#include <string>
#include <vector>

// The lowest byte first.
inline std::string Number(uint32_t value, int size = 4) {
    std::string bytes;
    for (int i = 0; i < size; ++i) bytes += char(value >> (8 * i));
    return bytes;
}

// One channel of 16 bits, 8000 frames a second; without the 16 bytes that all wave files begin with.
inline std::string MakeWaveBody(const std::vector<int16_t>& frames) {
    std::string data;
    for (const int16_t frame : frames) data += Number(uint16_t(frame), 2);
    return Number(16) + Number(1, 2) + Number(1, 2) + Number(8000) + Number(16000) + Number(2, 2) + Number(16, 2) +
           "data" + Number(uint32_t(data.size())) + data;
}

inline std::string MakeWave(const std::vector<int16_t>& frames) {
    const std::string body = MakeWaveBody(frames);
    return "RIFF" + Number(uint32_t(body.size()) + 8) + "WAVEfmt " + body;
}

// A MIDI file with one long note: 9600 ticks at 96 ticks to the half second.
inline std::string MakeSong() {
    const std::string track(
        "\x00\xC0\x00"
        "\x00\x90\x3C\x01"
        "\xCB\x00\x80\x3C\x00"
        "\x00\xFF\x2F\x00",
        16);
    return std::string("MThd\0\0\0\6\0\0\0\1\0\x60MTrk\0\0\0", 21) + char(track.size()) + track;
}
