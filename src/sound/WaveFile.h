#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <span>

struct SoundSample;

// Numbers in wave files, the lowest byte first.
int32_t ReadNumber(const char* bytes);
void WriteNumber(uint32_t number, char* bytes);

// The whole content of a file. Null when it is damaged; the error is SDL's. From any thread; another one may end it
// early when the sound is unwanted.
std::unique_ptr<SoundSample> ReadWaveFile(std::span<char> wave, const std::atomic<bool>& isUnwanted = false);
// Its error when others take all the memory that sounds may have.
constexpr const char* noRoomForSound = "The sounds in memory would be too long";
