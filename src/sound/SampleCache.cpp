#include "sound/SampleCache.h"

#include <SDL3/SDL_error.h>

#include <algorithm>
#include <functional>
#include <iostream>
#include <string_view>
#include <utility>

#include "persistence/FilePath.h"
#include "platform/Files.h"
#include "sound/LongSound.h"
#include "sound/WaveFile.h"

namespace {

// The bytes that a tick has time for: some seconds of sound.
constexpr size_t longestAtOnce = 1 << 20;

std::string ReadBeginning(const std::string& path) {
    platform::FileHandle file;
    if (!file.Open(path, platform::Access::Read, false)) return {};
    std::string bytes(size_t(std::clamp<int64_t>(file.GetSize(), 0, longestAtOnce)), '\0');
    bytes.resize(size_t(std::max<int64_t>(file.Read(0, bytes.data(), bytes.size()), 0)));
    return bytes;
}

// Of a long wave the beginning is enough to start with. The function gives all of it.
std::unique_ptr<SoundSample> ReadSample(const std::string& name, std::string beginning, bool isLong,
                                        const std::function<std::string()>& readAll) {
    std::unique_ptr<SoundSample> sample = ReadWaveFile(beginning);
    if (sample && isLong) {
        sample->whole = std::make_shared<LongSound>(name, readAll);
    } else if (isLong && beginning.starts_with("RIFF") && SDL_GetError() != std::string_view(noRoomForSound)) {
        // A long description may come before the sound itself. What finds no room is tried again and again.
        std::string wave = readAll();
        sample = ReadWaveFile(wave);
    }
    return sample;
}

// Gives how many.
template <typename Samples>
size_t ForgetIdleSamples(Samples& samples) {
    constexpr int32_t patience = 101;
    return std::erase_if(samples, [](const auto& entry) {
        SoundSample& sample = *entry.second;
        return sample.users <= 0 && sample.IsWhole() && sample.idleUpdates++ >= patience;
    });
}

}  // namespace

SoundSample* SampleCache::FindOrLoad(const std::string& name) {
    if (const auto found = effects.find(name); found != effects.end()) return found->second.get();
    if (name.empty()) return nullptr;
    const FilePath file = FilePath(name + ".wav", SoundsDirectory).InLowerCase();
    if (!file.Exists()) return nullptr;

    const std::string path = platform::ResolvePath(file.GetFullPath());
    std::string beginning = ReadBeginning(path);
    const bool isLong = beginning.size() == longestAtOnce;
    std::unique_ptr<SoundSample> sample =
        ReadSample(path, std::move(beginning), isLong, [path] { return platform::ReadWholeFile(path).value_or(""); });
    if (!sample) {
        // Scripts may ask for it every tick.
        if (damagedFiles.insert(path).second)
            std::cerr << "SDL_LoadWAV failed for " << path << ": " << SDL_GetError() << std::endl;
        return nullptr;
    }
    return effects.emplace(name, std::move(sample)).first->second.get();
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

    auto wave = std::make_shared<std::string>("RIFF\0\0\0\0WAVEfmt ", 16);
    WriteNumber(uint32_t(length) + 8, &(*wave)[4]);
    const size_t start = wave->size();
    wave->resize(start + size_t(length));
    if (!musicFile.read(&(*wave)[start], length)) return fail("Reading final munge data failed");

    std::unique_ptr<SoundSample> sample = ReadSample(musicFileName, wave->substr(0, longestAtOnce),
                                                     wave->size() > longestAtOnce, [wave] { return std::move(*wave); });
    if (!sample) {
        if (SDL_GetError() == std::string_view(noRoomForSound)) wavesWithoutRoom.insert(waveNumber);
        return fail(std::string("SDL_LoadWAV_IO in munge wav load failed: ") + SDL_GetError());
    }
    return sample;
}

bool SampleCache::OpenMusicFile(const std::string& name) {
    musicFile.close();
    musicFile.clear();
    musicFileName.clear();
    musicFileSize = 0;
    damagedWaves.clear();
    wavesWithoutRoom.clear();
    const FilePath file(name, SoundsDirectory);
    if (!file.Exists()) return false;
    musicFile.open(platform::ResolvePath(file.GetFullPath()), std::ios::binary | std::ios::ate);
    if (!musicFile.is_open()) return false;
    musicFileSize = musicFile.tellg();
    musicFileName = name;
    return true;
}

void SampleCache::ForgetIdle() {
    // Where others were there may be room now for a wave that found none.
    if (ForgetIdleSamples(effects) + ForgetIdleSamples(waves) == 0) return;
    for (const uint32_t wave : std::exchange(wavesWithoutRoom, {})) damagedWaves.erase(wave);
}

void SampleCache::Clear() {
    effects.clear();
    waves.clear();
}
