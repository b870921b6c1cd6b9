/*
 * Gathers the lines of a song as timed events and writes them as a MIDI file with a single track.
 * ReadLine adds events in the order of the lines, and MakeFile sorts a copy by time and turns the
 * times into delays.
 */
#include "tools/makegame/MidiSong.h"

#include <algorithm>
#include <stdexcept>

namespace {

constexpr int ticksPerBeat = 96;

// The highest byte first.
std::string WriteNumber(int number, int size) {
    std::string bytes;
    while (size-- > 0) bytes += char(number >> 8 * size);
    return bytes;
}

// Seven bits in each byte; all but the last have the eighth one set.
std::string WriteDelay(int ticks) {
    // Built from the last byte to the first: 200 ticks are 1 * 128 + 72 and become 0x81 0x48.
    std::string bytes(1, char(ticks & 0x7F));
    while (ticks >>= 7) bytes.insert(bytes.begin(), char((ticks & 0x7F) | 0x80));
    return bytes;
}

int ReadNumber(std::istringstream& words, int lowest, int highest) {
    int number = 0;
    if (!(words >> number) || number < lowest || number > highest)
        throw std::invalid_argument("a number from " + std::to_string(lowest) + " to " + std::to_string(highest) +
                                    " is missing");
    return number;
}

double ReadBeats(std::istringstream& words) {
    constexpr int most = 10'000;
    double beats = 0;
    if (!(words >> beats) || beats < 0 || beats > most)
        throw std::invalid_argument("a number of beats from 0 to " + std::to_string(most) + " is missing");
    return beats;
}

}  // namespace

bool MidiSong::ReadLine(const std::string& word, std::istringstream& words) {
    // A note adds its start last, so a tempo or instrument behind it takes effect when that note
    // starts, not when it ends.
    const int now = events.empty() ? 0 : events.back().time;
    if (word == "tempo") {
        // MIDI wants microseconds for each beat: 120 gives 500000. The lowest tempo, 10, gives
        // 6000000, which still fits three bytes.
        events.push_back({now, "\xFF\x51\x03" + WriteNumber(60'000'000 / ReadNumber(words, 10, 1000), 3)});
    } else if (word == "instrument") {
        const int instrument = ReadNumber(words, 1, 128);
        instruments.insert(instrument);
        events.push_back({now, std::string{char(0xC0), char(instrument - 1)}});
    } else if (word == "note") {
        const char note = char(ReadNumber(words, 0, 127));
        double from = 0, length = 1;
        int loudness = 80;
        for (std::string item; words >> item;) {
            if (item == "loud")
                loudness = ReadNumber(words, 0, 100);
            else if (item == "from")
                from = ReadBeats(words);
            else if (item == "over")
                length = ReadBeats(words);
            else
                throw std::invalid_argument("\"" + item + "\" says nothing about a note");
        }
        // Beats count from the start of the song, not from the note before.
        const int start = int(from * ticksPerBeat);
        // The end is added before the start. As the sort is stable, a note that ends on a tick is
        // released before a later line strikes it again there.
        events.push_back({start + int(length * ticksPerBeat), std::string{char(0x80), note, 0}});
        // Loudness goes from 0 to 100, MIDI's from 0 to 127: the usual 80 becomes 101.
        events.push_back({start, std::string{char(0x90), note, char(loudness * 127 / 100)}});
    } else {
        return false;
    }
    return true;
}

std::string MidiSong::MakeFile() const {
    std::vector<Event> sorted = events;
    std::ranges::stable_sort(sorted, {}, &Event::time);
    std::string track;
    int time = 0;
    for (const Event& event : sorted) {
        track += WriteDelay(event.time - time) + event.message;
        time = event.time;
    }
    // The length is given because the text holds zeros, at which it would otherwise end.
    track += std::string("\0\xFF\x2F\0", 4);
    return "MThd" + WriteNumber(6, 4) + WriteNumber(0, 2) + WriteNumber(1, 2) + WriteNumber(ticksPerBeat, 2) + "MTrk" +
           WriteNumber(int(track.size()), 4) + track;
}
