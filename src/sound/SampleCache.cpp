#include "sound/SampleCache.h"

#include <SDL3/SDL_audio.h>
#include <SDL3/SDL_error.h>
#include <SDL3/SDL_iostream.h>
#include <SDL3/SDL_stdinc.h>

#include <algorithm>
#include <iostream>
#include <span>
#include <string_view>

#include "persistence/FilePath.h"
#include "platform/Files.h"

namespace {

using SdlBytes = std::unique_ptr<uint8_t, decltype(&SDL_free)>;

int32_t ReadNumber(const char* bytes) {
    uint32_t number = 0;
    for (int i = 0; i < 4; ++i) number |= uint32_t(uint8_t(bytes[i])) << (8 * i);
    return int32_t(number);
}

void WriteNumber(uint32_t number, char* bytes) {
    for (int i = 0; i < 4; ++i) bytes[i] = char(number >> (8 * i));
}

// SDL allocates what a chunk claims to hold, however little of it there is.
void ShortenLastChunk(std::span<char> wave) {
    constexpr size_t headerSize = 8;
    for (size_t chunk = 12; chunk + headerSize <= wave.size();) {
        const size_t rest = wave.size() - chunk - headerSize;
        const auto length = uint32_t(ReadNumber(&wave[chunk + 4]));
        if (length > rest) return WriteNumber(uint32_t(rest), &wave[chunk + 4]);
        chunk += headerSize + length + length % 2;
    }
}

// To pairs of floats. The rate stays: each channel's stream converts it while it plays.
std::unique_ptr<SoundSample> ConvertSamples(const SDL_AudioSpec& format, const uint8_t* bytes, uint32_t length) {
    const SDL_AudioSpec wanted = {SDL_AUDIO_F32, 2, format.freq};
    uint8_t* converted = nullptr;
    int convertedLength = 0;
    if (!SDL_ConvertAudioSamples(&format, bytes, int(length), &wanted, &converted, &convertedLength)) {
        std::cerr << "SDL_ConvertAudioSamples failed: " << SDL_GetError() << std::endl;
        return nullptr;
    }
    const SdlBytes owner(converted, SDL_free);
    auto sample = std::make_unique<SoundSample>();
    sample->frameCount = uint32_t(convertedLength) / (2 * sizeof(float));
    sample->sampleRate = format.freq;
    const size_t count = size_t(sample->frameCount) * 2;
    sample->data = std::make_unique_for_overwrite<float[]>(count);
    std::copy_n(reinterpret_cast<const float*>(converted), count, sample->data.get());
    return sample;
}

template <typename Samples>
void ForgetIdleSamples(Samples& samples) {
    constexpr int32_t patience = 101;
    std::erase_if(samples, [](const auto& entry) {
        SoundSample& sample = *entry.second;
        return sample.users <= 0 && sample.idleUpdates++ >= patience;
    });
}

}  // namespace

SoundSample* SampleCache::FindOrLoad(const std::string& name) {
    if (const auto found = effects.find(name); found != effects.end()) return found->second.get();
    if (name.empty()) return nullptr;
    const FilePath file = FilePath(name + ".wav", SoundsDirectory).InLowerCase();
    if (!file.Exists()) return nullptr;

    const std::string path = platform::ResolvePath(file.GetFullPath());
    SDL_AudioSpec format;
    uint8_t* bytes = nullptr;
    uint32_t length = 0;
    if (!SDL_LoadWAV(path.c_str(), &format, &bytes, &length)) {
        // Scripts may ask for it every tick.
        if (damagedFiles.insert(path).second)
            std::cerr << "SDL_LoadWAV failed for " << path << ": " << SDL_GetError() << std::endl;
        return nullptr;
    }
    const SdlBytes owner(bytes, SDL_free);
    std::unique_ptr<SoundSample> sample = ConvertSamples(format, bytes, length);
    return sample ? effects.emplace(name, std::move(sample)).first->second.get() : nullptr;
}

SoundSample* SampleCache::FindOrLoadWave(uint32_t waveNumber) {
    if (const auto found = waves.find(waveNumber); found != waves.end()) return found->second.get();
    // The music may ask for it many times a second.
    if (damagedWaves.contains(waveNumber)) return nullptr;
    std::unique_ptr<SoundSample> sample = ReadWave(waveNumber);
    if (!sample) {
        damagedWaves.insert(waveNumber);
        return nullptr;
    }
    return waves.emplace(waveNumber, std::move(sample)).first->second.get();
}

// After 12 bytes the file lists where each wave begins and how long it is. What all waves begin with is left out there.
std::unique_ptr<SoundSample> SampleCache::ReadWave(uint32_t waveNumber) {
    const auto fail = [](const std::string& problem) {
        std::cerr << problem << std::endl;
        return nullptr;
    };
    if (!musicFile.is_open()) return fail("Munged file pointer is NULL");
    musicFile.clear();
    char entry[8];
    if (!musicFile.seekg(12 + int64_t(waveNumber) * 8)) return fail("Seek to munged index failed");
    if (!musicFile.read(entry, sizeof entry)) return fail("Error reading munge index");
    const int32_t offset = ReadNumber(entry);
    const int32_t length = ReadNumber(entry + 4);
    if (offset < 0 || length <= 0 || int64_t(offset) + length > musicFileSize) return fail("Munge index out of range");
    if (!musicFile.seekg(offset)) return fail("Error seeking start of munge wave");

    constexpr std::string_view beginning("RIFF\0\0\0\0WAVEfmt ", 16);
    const size_t size = beginning.size() + size_t(length);
    if (waveBytes.size() < size) waveBytes.resize(size);
    beginning.copy(waveBytes.data(), beginning.size());
    WriteNumber(uint32_t(length) + 8, &waveBytes[4]);
    if (!musicFile.read(&waveBytes[beginning.size()], length)) return fail("Reading final munge data failed");

    ShortenLastChunk(std::span(waveBytes).first(size));
    SDL_IOStream* const stream = SDL_IOFromConstMem(waveBytes.data(), size);
    if (!stream) return nullptr;
    SDL_AudioSpec format;
    uint8_t* bytes = nullptr;
    uint32_t byteCount = 0;
    if (!SDL_LoadWAV_IO(stream, true, &format, &bytes, &byteCount))
        return fail(std::string("SDL_LoadWAV_IO in munge wav load failed: ") + SDL_GetError());
    const SdlBytes owner(bytes, SDL_free);
    return ConvertSamples(format, bytes, byteCount);
}

bool SampleCache::OpenMusicFile(const std::string& name) {
    musicFile.close();
    musicFile.clear();
    musicFileName.clear();
    musicFileSize = 0;
    damagedWaves.clear();
    const FilePath file(name, SoundsDirectory);
    if (!file.Exists()) return false;
    musicFile.open(platform::ResolvePath(file.GetFullPath()), std::ios::binary | std::ios::ate);
    if (!musicFile.is_open()) return false;
    musicFileSize = musicFile.tellg();
    musicFileName = name;
    return true;
}

void SampleCache::ForgetIdle() {
    ForgetIdleSamples(effects);
    ForgetIdleSamples(waves);
}

void SampleCache::Clear() {
    effects.clear();
    waves.clear();
}
