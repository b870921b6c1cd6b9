/*
 * Plays MIDI files by letting WildMidi render them to 16-bit stereo, which SDL's audio thread
 * fetches through a callback. Opening a song prepares it silently; PlayFrom seeks and sets it
 * going, and the callback then counts frames until the notes run out. Position and end are worked
 * out from that count and from what the stream still holds.
 */
#include "platform/MidiDevice.h"

#include <SDL3/SDL.h>
#include <wildmidi_lib.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdint>

#include "platform/Files.h"
#include "platform/SystemInfo.h"
#include "platform/Threads.h"

namespace platform {

namespace {

constexpr int framesPerSecond = 44'100;
constexpr int bytesPerFrame = 4;  // two channels of 16 bits

// Loads the instruments, once for the program.
bool LoadInstruments() {
    // Only success is remembered: after a failure the next call goes through the lists again.
    static bool loaded = false;
    for (const char* list :
         {"/etc/wildmidi/wildmidi.cfg", "/etc/timidity/freepats.cfg", "/etc/timidity/timidity.cfg"}) {
        if (loaded) break;
        loaded = GetFileInfo(list) && WildMidi_Init(list, framesPerSecond, WM_MO_ENHANCED_RESAMPLING) == 0;
    }
    return loaded;
}

}  // namespace

// But for the two handles, SDL's audio thread shares all of this under the lock of the stream.
struct MidiDevice::Song {
    midi* notes = nullptr;
    SDL_AudioStream* stream = nullptr;
    bool started = false;
    bool ended = false;
    uint64_t framesRendered = 0;

    // The stream must go before the notes, because until then its callback may still render from
    // them.
    ~Song() {
        // The end of SDL's audio has closed the stream already.
        if (stream && SDL_WasInit(SDL_INIT_AUDIO)) SDL_DestroyAudioStream(stream);
        if (notes) WildMidi_Close(notes);
    }

    static void SDLCALL Render(void* self, SDL_AudioStream* stream, int wanted, int) {
        PrepareThreadForCrashReport();
        Song& song = *static_cast<Song*>(self);
        std::array<int8_t, 4096 * bytesPerFrame> block;
        while (wanted > 0 && !song.ended) {
            // Rounds up to whole frames, at most one block a turn: 10 wanted bytes become (10 + 3)
            // / 4 * 4 = 12. What is rendered beyond the wish makes wanted negative, which also
            // ends the loop.
            const int size = std::min(int(block.size()), (wanted + bytesPerFrame - 1) / bytesPerFrame * bytesPerFrame);
            const int rendered = WildMidi_GetOutput(song.notes, block.data(), uint32_t(size));
            if (rendered > 0) {
                SDL_PutAudioStreamData(stream, block.data(), rendered);
                song.framesRendered += uint64_t(rendered / bytesPerFrame);
                wanted -= rendered;
            } else {
                // An error counts as the end, too. The flush lets the stream give out the rest
                // that it holds back for conversion.
                song.ended = true;
                SDL_FlushAudioStream(stream);
            }
        }
    }
};

MidiDevice::MidiDevice() = default;
MidiDevice::~MidiDevice() = default;

bool MidiDevice::Open(const std::string& path, std::string& detail) {
    Close();
    if (!LoadInstruments()) {
        detail = "No instruments for MIDI music are installed.";
        return false;
    }
    auto bytes = ReadWholeFile(path);
    if (!bytes) {
        detail = GetErrorText(errno);
        return false;
    }
    // The callback keeps this address, so the song lives on the heap, where the move into the
    // member below does not shift it. On an early return its destructor frees what was opened so
    // far.
    auto opened = std::make_unique<Song>();
    opened->notes = WildMidi_OpenBuffer(reinterpret_cast<uint8_t*>(bytes->data()), uint32_t(bytes->size()));
    if (!opened->notes) {
        const char* const reason = WildMidi_GetError();
        detail = reason ? reason : "This is no MIDI file.";
        WildMidi_ClearError();
        return false;
    }
    const SDL_AudioSpec format = {SDL_AUDIO_S16, 2, framesPerSecond};
    // SDL opens the device paused, so nothing sounds before PlayFrom resumes it.
    opened->stream = SDL_OpenAudioDeviceStream(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK, &format, Song::Render, opened.get());
    if (!opened->stream) {
        detail = SDL_GetError();
        return false;
    }
    SDL_SetAudioStreamGain(opened->stream, gain);
    song = std::move(opened);
    return true;
}

void MidiDevice::PlayFrom(double milliseconds) {
    if (!song) return;
    // Not beyond a day; also the way out for what is no number.
    const double start = milliseconds > 0 ? std::min(milliseconds, 86'400'000.0) : 0.0;
    // 1500 ms become frame 66150.
    auto frame = static_cast<unsigned long>(start * framesPerSecond / 1000);
    // Clearing, seeking and counting happen under one lock, or the callback could slip in sound
    // from the old place between them.
    SDL_LockAudioStream(song->stream);
    SDL_ClearAudioStream(song->stream);
    // The seek takes the frame by pointer and may change it, so the count starts from what it
    // leaves there.
    WildMidi_FastSeek(song->notes, &frame);
    song->framesRendered = frame;
    song->ended = false;
    song->started = true;
    SDL_UnlockAudioStream(song->stream);
    SDL_ResumeAudioStreamDevice(song->stream);
}

bool MidiDevice::IsStopped() const {
    if (!song) return true;
    SDL_LockAudioStream(song->stream);
    // Ended means that all is rendered, not that all is heard: what is still queued has to play
    // out first.
    const bool stopped = !song->started || (song->ended && SDL_GetAudioStreamQueued(song->stream) <= 0);
    SDL_UnlockAudioStream(song->stream);
    return stopped;
}

double MidiDevice::GetPosition() const {
    if (!song) return 0;
    SDL_LockAudioStream(song->stream);
    // With 44100 frames rendered and 17640 bytes queued, which are 4410 frames, 39690 are heard:
    // 900 ms.
    const int queued = std::max(SDL_GetAudioStreamQueued(song->stream), 0) / bytesPerFrame;
    const double heard = double(song->framesRendered) - queued;
    SDL_UnlockAudioStream(song->stream);
    return std::max(heard, 0.0) * 1000 / framesPerSecond;
}

void MidiDevice::SetVolume(int volume) {
    // The gain outlives the song, and Open gives it to the next one.
    gain = float(std::clamp(volume, 0, 1000)) / 1000;
    if (song) SDL_SetAudioStreamGain(song->stream, gain);
}

void MidiDevice::Close() {
    song.reset();
}

bool HasInstrumentsFor(std::string midiFile) {
    if (!LoadInstruments()) return false;
    midi* const notes = WildMidi_OpenBuffer(reinterpret_cast<uint8_t*>(midiFile.data()), uint32_t(midiFile.size()));
    if (!notes) return false;
    std::array<int8_t, 4096 * bytesPerFrame> block;
    bool isHeard = false;
    // The size starts at 1 only to enter the loop. The first byte that is not 0 ends it, so only a
    // silent file is rendered to its end.
    for (int size = 1; size > 0 && !isHeard;) {
        size = WildMidi_GetOutput(notes, block.data(), block.size());
        isHeard = std::any_of(block.begin(), block.begin() + std::max(size, 0), [](int8_t byte) { return byte != 0; });
    }
    WildMidi_Close(notes);
    return isHeard;
}

}  // namespace platform
