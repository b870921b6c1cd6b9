/*
 * Writes the input to a file in shared memory, opens it as a tune and plays it briefly from two
 * positions. The seeds are one tune with a single track and one with two.
 */
#include <SDL3/SDL_init.h>
#include <SDL3/SDL_timer.h>

#include <cstdlib>
#include <filesystem>

#include "fuzz/Fuzzer.h"
#include "platform/Files.h"
#include "platform/MidiDevice.h"

// Tunes with anything in them. What is accepted is played, from the start and from within.

namespace {

std::vector<std::string> MakeSeeds() {
    // The strings are built with explicit lengths because they hold zero bytes, at which a plain
    // literal would end.
    const auto header = [](char format, char tracks) {
        return std::string("MThd\0\0\0\6\0", 9) + format + '\0' + tracks + std::string("\0\x60", 2);
    };
    const auto track = [](const std::string& events) {
        // Three zeros and this byte make up the track's length, so the events must stay below 256
        // bytes.
        return std::string("MTrk\0\0\0", 7) + char(events.size()) + events;
    };
    const std::string end("\0\xFF\x2F\0", 4);
    const std::string notes(
        "\0\xC0\x05\0\x90\x40\x60\x30\x90\x43\x60\x30\x80\x40\0\0\xB0\x40\x7F\x30\xE0\0\x50\x10\x80\x43\0", 27);
    const std::string tempo("\0\xFF\x51\3\7\xA1\x20\0\xFF\x58\4\4\2\x18\x08\0\xFF\3\4tune\0\xF0\3\x7E\x09\xF7", 28);
    return {header(0, 1) + track(tempo + notes + end), header(1, 2) + track(tempo + end) + track(notes + end)};
}

void Run(const std::string& input) {
    // Sound is started once for all runs; if that fails, nothing is opened or played.
    static const bool hasSound = SDL_InitSubSystem(SDL_INIT_AUDIO);
    static const std::string path = "/dev/shm/lantern-fuzz-" + std::to_string(getpid()) + ".mid";
    platform::WriteWholeFile(path, input, platform::Flush::Later);
    platform::MidiDevice device;
    std::string problem;
    if (hasSound && device.Open(path, problem)) {
        device.PlayFrom(0);
        SDL_Delay(5);
        device.PlayFrom(300);
        SDL_Delay(1);
        device.GetPosition();
    }
    device.Close();
    std::filesystem::remove(path);
}

const FuzzTarget target("midi", MakeSeeds, Run);

}  // namespace
