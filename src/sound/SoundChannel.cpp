/*
 * Turns one sample into a stream of stereo floats, scaled by volume, pan and master volume. Take
 * only holds the sample, CreateStream readies the stream, and SDL's audio thread then calls Feed
 * for more frames. Changes of gain and pan reach that thread through atomics, and an atomic flag
 * reports back that the last frame is in. The main thread may change the other fields read there
 * only without a stream, so Release destroys it first.
 */
#include "sound/SoundChannel.h"

#include <SDL3/SDL_audio.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "platform/Threads.h"
#include "sound/SoundManager.h"

namespace {

// Of a volume in hundredths of a decibel.
float GetGain(int32_t volume) {
    if (volume <= SoundManager::Silence) return 0;
    // Each 2000 down divides the level by ten: -2000 gives 0.1, and -600 about 0.5.
    return volume >= 0 ? 1 : std::pow(10.0f, float(volume) / 2000);
}

// The master volume is a slider, not decibels: half way down is a quarter of the level.
float GetMasterGain(int32_t volume) {
    if (volume <= SoundManager::Silence) return 0;
    if (volume >= 0) return 1;
    const float level = float(volume - SoundManager::Silence) / float(-SoundManager::Silence);
    return level * level;
}

// By one frame's step.
float Approach(float gain, float target) {
    // From silence to full level takes 256 frames, about 5 milliseconds at 48000 frames a second.
    // The limits keep a step from passing the target, so that the two become exactly equal and the
    // ramp in FeedFrames ends.
    constexpr float step = 1.0f / 256;
    return gain < target ? std::min(gain + step, target) : std::max(gain - step, target);
}

}  // namespace

void SoundChannel::Take(SoundSample& sound, int32_t newVolume, int32_t newPan, bool isLooping, bool isControlled,
                        uint32_t firstFrame) {
    sample = &sound;
    ++sound.users;
    sound.idleUpdates = 0;
    volume = newVolume;
    pan = newPan;
    looping = isLooping;
    controlled = isControlled;
    startFrame = firstFrame;
    fadeStep = 0;
}

void SoundChannel::Release() {
    DestroyStream();
    if (sample) --sample->users;
    sample = nullptr;
    controlled = false;
    ++generation;
}

bool SoundChannel::CreateStream(int32_t masterVolume) {
    const SDL_AudioSpec format = {SDL_AUDIO_F32, 2, sample->sampleRate};
    stream = SDL_CreateAudioStream(&format, nullptr);
    if (!stream) return false;
    // What the audio thread reads is set before the callback is: from then on it may run.
    playFrame = startFrame;
    finished = false;
    ApplyVolume(masterVolume);
    // In mid-wave it swells, or it would begin with a click.
    heardGains = startFrame == 0 ? GetGains() : Gains();
    SDL_SetAudioStreamGetCallback(stream, Feed, this);
    return true;
}

// The audio thread is done with the sound when this returns.
void SoundChannel::DestroyStream() {
    if (stream) SDL_DestroyAudioStream(stream);
    stream = nullptr;
}

bool SoundChannel::HasEnded() const {
    return !looping && finished && SDL_GetAudioStreamQueued(stream) <= 0 && SDL_GetAudioStreamAvailable(stream) <= 0;
}

void SoundChannel::SetVolumeAndPan(int32_t newVolume, int32_t newPan) {
    volume = newVolume;
    pan = newPan;
}

void SoundChannel::ApplyVolume(int32_t masterVolume) {
    const int32_t heard = std::clamp(volume, SoundManager::Silence, 0);
    if (heard == appliedVolume && masterVolume == appliedMaster) return;
    gain = GetGain(heard) * GetMasterGain(masterVolume);
    appliedVolume = heard;
    appliedMaster = masterVolume;
}

bool SoundChannel::BeginFade() {
    // From 0 the step is -666. From -9995 it rounds to 0, which means no fade, and the caller
    // releases the channel instead. The wider type keeps an extreme volume from overflowing the
    // subtraction.
    fadeStep = int32_t((int64_t(SoundManager::Silence) - volume) / 15);
    return fadeStep < 0;
}

bool SoundChannel::Fade() {
    volume += fadeStep;
    return volume > SoundManager::Silence;
}

// On SDL's thread: it must neither allocate nor wait.
void SDLCALL SoundChannel::Feed(void* channel, SDL_AudioStream* stream, int wanted, int) {
    platform::PrepareThreadForCrashReport();
    if (wanted > 0) static_cast<SoundChannel*>(channel)->FeedFrames(stream, wanted);
}

SoundChannel::Gains SoundChannel::GetGains() const {
    // Pan only weakens the far side: 2000 leaves the right at full gain and takes the left to 0.1
    // of it.
    const int32_t side = pan;
    return {gain * GetGain(-std::max(side, 0)), gain * GetGain(std::min(side, 0))};
}

void SoundChannel::FeedFrames(SDL_AudioStream* target, int64_t wantedBytes) {
    if (finished) return;
    constexpr uint32_t blockFrames = 1024;
    constexpr int frameBytes = 2 * sizeof(float);
    std::array<float, 2 * blockFrames> block;
    const Gains gains = GetGains();
    while (true) {
        // Asked before the frames are fetched: if the rest arrives in between, the flag is merely
        // late and another call goes on. The other way round, the beginning could pass for the
        // whole and end the sound early.
        const bool isWhole = sample->IsWhole();
        const SoundSample& sound = sample->GetFrames();
        // The inner minimum keeps the subtraction from wrapping below zero when the start lies
        // beyond the last frame.
        const uint32_t frames = std::min(sound.frameCount - std::min(playFrame, sound.frameCount), blockFrames);
        const float* const source = sound.data.get() + size_t(playFrame) * 2;
        uint32_t i = 0;
        for (; i < frames && heardGains != gains; ++i) {
            heardGains = {Approach(heardGains.left, gains.left), Approach(heardGains.right, gains.right)};
            block[2 * i] = source[2 * i] * heardGains.left;
            block[2 * i + 1] = source[2 * i + 1] * heardGains.right;
        }
        for (; i < frames; ++i) {
            block[2 * i] = source[2 * i] * gains.left;
            block[2 * i + 1] = source[2 * i + 1] * gains.right;
        }
        if (frames > 0 && !SDL_PutAudioStreamData(target, block.data(), int(frames) * frameBytes)) return;
        playFrame += frames;
        wantedBytes -= int64_t(frames) * frameBytes;
        if (playFrame >= sound.frameCount) {
            if (!isWhole) return;  // the next call may find more
            if (!looping || sound.frameCount == 0) {
                SDL_FlushAudioStream(target);  // what is left in it plays out
                finished = true;
                return;
            }
            playFrame = 0;
        }
        if (wantedBytes <= 0) return;
    }
}
