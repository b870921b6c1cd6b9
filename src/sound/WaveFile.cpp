/*
 * Turns the bytes of a wave file into stereo floats. ReadWaveFile has the chunk lengths corrected
 * in the caller's buffer, reserves room for what SDL unpacks, lets SDL load it, and then trades
 * that reservation for the one of the converted sample. All reservations count against one atomic
 * total that threads share, and each ends with the pointer that stands for it.
 */
#include "sound/WaveFile.h"

#include <SDL3/SDL_audio.h>
#include <SDL3/SDL_error.h>
#include <SDL3/SDL_iostream.h>
#include <SDL3/SDL_stdinc.h>

#include <algorithm>
#include <new>
#include <string_view>

#include "sound/SoundManager.h"

namespace {

constexpr size_t bytesOfFrame = 2 * sizeof(float);  // in memory

using SdlBytes = std::unique_ptr<uint8_t, decltype(&SDL_free)>;

// SDL allocates what a chunk claims to hold, however little of it there is. It also reads files without the first
// header. Gives the number of frames, as far as the file tells it.
size_t CheckChunks(std::span<char> wave) {
    constexpr size_t headerSize = 8, formatSize = 16;
    const bool hasHeader = !std::string_view(wave.data(), wave.size()).starts_with("WAVE");
    size_t frameBits = 0;
    size_t frameCount = 0;
    // Chunks begin after 12 bytes, or after 4 in a file that starts with "WAVE" itself.
    for (size_t chunk = hasHeader ? 12 : 4; chunk + headerSize <= wave.size();) {
        const std::string_view name(&wave[chunk], 4);
        const size_t rest = wave.size() - chunk - headerSize;
        // A length that goes beyond the buffer is cut and written back: a chunk that claims
        // 4,000,000,000 bytes with 100 left becomes one of 100. The unsigned cast keeps such large
        // claims from turning negative.
        const size_t length = std::min<size_t>(uint32_t(ReadNumber(&wave[chunk + 4])), rest);
        WriteNumber(uint32_t(length), &wave[chunk + 4]);
        chunk += headerSize;
        // The channels stand at byte 2 and the bits of a sample at byte 14, the upper half of the
        // number at 12. Two channels of 16 bits make 32, so 4000 bytes of data are 1000 frames.
        if (name == "fmt " && length >= formatSize)
            frameBits =
                size_t(uint16_t(ReadNumber(&wave[chunk + 2]))) * (uint32_t(ReadNumber(&wave[chunk + 12])) >> 16);
        if (name == "data" && frameBits > 0) frameCount = length * 8 / frameBits;
        // Chunks are padded to an even length: one of 5 bytes takes 6.
        chunk += length + length % 2;
    }
    return frameCount;
}

// Null when there is no room. Any thread may call.
std::shared_ptr<const void> TakeMemory(size_t size) {
    static std::atomic<size_t> taken = 0;
    // Adding before comparing keeps two threads from both claiming the last room; a refused
    // request is taken off again. The pointer aims at the counter merely to be non-null, even for
    // size 0, and its deleter gives the room back.
    if (taken.fetch_add(size) + size <= SoundSample::mostMemory)
        return {&taken, [size](const void*) { taken -= size; }};
    taken -= size;
    SDL_SetError("%s", noRoomForSound);
    return nullptr;
}

// To pairs of floats. The rate stays: each channel's stream converts it while it plays.
std::unique_ptr<SoundSample> ConvertSamples(const SDL_AudioSpec& format, std::span<const uint8_t> bytes,
                                            const std::atomic<bool>& isUnwanted) {
    constexpr size_t blockFrames = 1 << 16;
    const SDL_AudioSpec wanted = {SDL_AUDIO_F32, 2, format.freq};
    const size_t frameSize = SDL_AUDIO_FRAMESIZE(format);
    const size_t frameCount = bytes.size() / frameSize;
    auto sample = std::make_unique<SoundSample>();
    sample->memory = TakeMemory(frameCount * bytesOfFrame);
    if (!sample->memory) return nullptr;
    sample->frameCount = uint32_t(frameCount);
    sample->sampleRate = format.freq;
    sample->data = std::make_unique_for_overwrite<float[]>(frameCount * 2);
    // Blocks let isUnwanted end a long conversion early. The sample then still has its full
    // frameCount but floats that were never set, so whoever raises the flag must discard it.
    for (size_t frame = 0; frame < frameCount && !isUnwanted; frame += blockFrames) {
        const size_t count = std::min(blockFrames, frameCount - frame);
        const auto block = bytes.subspan(frame * frameSize, count * frameSize);
        uint8_t* converted = nullptr;
        int length = 0;
        if (!SDL_ConvertAudioSamples(&format, block.data(), int(block.size()), &wanted, &converted, &length))
            return nullptr;
        const SdlBytes owner(converted, SDL_free);
        std::copy_n(reinterpret_cast<const float*>(converted), std::min(size_t(length) / sizeof(float), count * 2),
                    &sample->data[frame * 2]);
    }
    return sample;
}

}  // namespace

int32_t ReadNumber(const char* bytes) {
    uint32_t number = 0;
    // Without the cast to uint8_t, a byte from 0x80 up could be negative and fill the higher bits
    // with ones.
    for (int i = 0; i < 4; ++i) number |= uint32_t(uint8_t(bytes[i])) << (8 * i);
    return int32_t(number);
}

void WriteNumber(uint32_t number, char* bytes) {
    for (int i = 0; i < 4; ++i) bytes[i] = char(number >> (8 * i));
}

std::unique_ptr<SoundSample> ReadWaveFile(std::span<char> wave, const std::atomic<bool>& isUnwanted) try {
    // SDL unpacks all of it first.
    auto memory = TakeMemory(CheckChunks(wave) * bytesOfFrame);
    if (!memory) return nullptr;
    SDL_IOStream* const stream = SDL_IOFromConstMem(wave.data(), wave.size());
    SDL_AudioSpec format;
    uint8_t* bytes = nullptr;
    uint32_t length = 0;
    // The true makes SDL close the stream, also when loading fails.
    if (!stream || !SDL_LoadWAV_IO(stream, true, &format, &bytes, &length)) return nullptr;
    const SdlBytes owner(bytes, SDL_free);
    // SDL takes any number, and says 0 for 256 channels.
    constexpr int highestRate = 1'000'000;
    if (format.channels <= 0 || format.freq > highestRate) {
        SDL_SetError("The rate or the number of channels makes no sense");
        return nullptr;
    }
    // Given back before ConvertSamples reserves its own; otherwise one sound would count twice and
    // a long one could be refused.
    memory.reset();
    return ConvertSamples(format, {bytes, length}, isUnwanted);
} catch (const std::bad_alloc&) {
    SDL_OutOfMemory();
    return nullptr;
}
