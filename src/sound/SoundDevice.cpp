/*
 * Opens the default playback device once for all who share it and runs the finished mix through a
 * limiter. The callback that does so also notes the time on the audio thread, and IsStalled
 * compares that with the present time. Share hands out a shared pointer, so the last holder to let
 * go closes the device.
 */
#include "sound/SoundDevice.h"

#include <SDL3/SDL_audio.h>
#include <SDL3/SDL_error.h>
#include <SDL3/SDL_timer.h>

#include <atomic>
#include <cmath>
#include <iostream>
#include <limits>

#include "platform/Threads.h"
#include "sound/SoundManager.h"

// Straight up to the bend, then ever closer to the highest level without reaching it. Without a branch, so that the
// compiler can treat several samples at a time.
void LimitSamples(std::span<float> samples) {
    constexpr float bend = 0.98f;
    constexpr float room = 0.995f - bend;
    for (float& sample : samples) {
        const float size = std::fabs(sample);
        const float excess = size - bend;
        // With 1.0 the excess is 0.02, and 0.98 + 0.02 * 0.015 / 0.035 gives about 0.9886. Below
        // the bend the result may be meaningless, even a division by zero, but the end of the loop
        // discards it.
        const float bent = std::copysign(bend + excess * room / (excess + room), sample);
        // Infinity and NaN both fail this comparison and become silence.
        const float finite = size <= std::numeric_limits<float>::max() ? bent : 0.0f;
        sample = size <= bend ? sample : finite;
    }
}

// In milliseconds, by the clock of SDL.
static std::atomic<uint64_t> lastFetch = 0;
static constexpr uint64_t never = ~uint64_t(0);

static void SDLCALL LimitOutput(void*, const SDL_AudioSpec*, float* buffer, int byteCount) {
    platform::PrepareThreadForCrashReport();
    lastFetch = SDL_GetTicks();
    if (buffer && byteCount > 0) LimitSamples({buffer, size_t(byteCount) / sizeof(float)});
}

std::shared_ptr<SoundDevice> SoundDevice::Share() {
    // Weak, or this variable itself would keep the device open.
    static std::weak_ptr<SoundDevice> shared;
    std::shared_ptr<SoundDevice> device = shared.lock();
    if (!device) {
        device = std::make_shared<SoundDevice>();
        shared = device;
    }
    return device;
}

SoundDevice::SoundDevice() {
    if (!Open()) throw SoundManager::SoundException("Sound initialisation failed (Game will run silently)", 128);
}

SoundDevice::~SoundDevice() {
    Close();
}

bool SoundDevice::Open() {
    const SDL_AudioSpec preferred = {SDL_AUDIO_F32LE, 2, 48'000};
    // A fresh start for the stall check: a time left from an earlier opening could count as a
    // stall at once.
    lastFetch = SDL_GetTicks();
    id = SDL_OpenAudioDevice(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK, &preferred);
    if (!id) {
        std::cerr << "SDL_OpenAudioDevice with preferred format failed: " << SDL_GetError() << std::endl;
        id = SDL_OpenAudioDevice(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK, nullptr);
    }
    if (!id) {
        std::cerr << "SDL_OpenAudioDevice failed: " << SDL_GetError() << std::endl;
        return false;
    }
    if (!SDL_SetAudioPostmixCallback(id, LimitOutput, nullptr)) {
        std::cerr << "SDL_SetAudioPostmixCallback failed: " << SDL_GetError() << std::endl;
        // Without the callback no times are noted, so the stall check is switched off, or it would
        // report one after three seconds.
        lastFetch = never;
    }
    return true;
}

void SoundDevice::Close() {
    if (!id) return;
    SDL_SetAudioPostmixCallback(id, nullptr, nullptr);
    SDL_CloseAudioDevice(id);
    id = 0;
}

bool SoundDevice::IsStalled() const {
    constexpr uint64_t longestWait = 3000;  // in milliseconds
    const uint64_t last = lastFetch;
    return id && last != never && SDL_GetTicks() > last + longestWait;
}

bool SoundDevice::Play(SDL_AudioStream* stream) {
    return id && SDL_BindAudioStream(id, stream);
}
