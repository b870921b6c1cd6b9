#pragma once

#include <atomic>
#include <cstdint>

struct SDL_AudioStream;
struct SoundSample;

// One sound being heard. It feeds an audio stream, which SDL empties on a thread of its own; all else belongs to the
// main thread. Volumes and pans are those of SoundManager.
class SoundChannel {
  public:
    SoundChannel() = default;
    ~SoundChannel() { Release(); }
    SoundChannel(const SoundChannel&) = delete;
    SoundChannel& operator=(const SoundChannel&) = delete;

    // Holds the sound, but silently: a stream makes it heard.
    void Take(SoundSample& sound, int32_t newVolume, int32_t newPan, bool isLooping, bool isControlled,
              uint32_t firstFrame);
    void Release();
    bool IsFree() const { return !sample; }
    // Another one after each release.
    uint32_t GetGeneration() const { return generation; }

    // Begins at the first frame. Nobody empties the stream before it is given to a device.
    bool CreateStream(int32_t masterVolume);
    void DestroyStream();
    SDL_AudioStream* GetStream() const { return stream; }
    // False before the last frame has been heard, and always for a sound that loops.
    bool HasEnded() const;

    void SetVolumeAndPan(int32_t newVolume, int32_t newPan);
    int32_t GetVolume() const { return volume; }
    // Costs nothing while neither volume changes.
    void ApplyVolume(int32_t masterVolume);

    // Silent after 15 steps; false when it is as good as silent already.
    bool BeginFade();
    bool IsFading() const { return fadeStep != 0; }
    // False when the sound has become silent.
    bool Fade();

    // Its holder keeps the handle: it ends when that one says so.
    bool IsControlled() const { return controlled; }

  private:
    // What the samples of each side are multiplied by.
    struct Gains {
        bool operator==(const Gains&) const = default;

        float left = 0;
        float right = 0;
    };

    static void Feed(void* channel, SDL_AudioStream* stream, int wanted, int total);
    void FeedFrames(SDL_AudioStream* target, int64_t wantedBytes);
    Gains GetGains() const;

    // The audio thread reads these while there is a stream; but for gain and pan, they change only without one.
    SoundSample* sample = nullptr;
    std::atomic<float> gain = 0;  // of both volumes
    std::atomic<int32_t> pan = 0;
    bool looping = false;
    uint32_t playFrame = 0;
    Gains heardGains;  // they follow within some milliseconds: a jump would click
    // Set by the audio thread: all frames are in the stream.
    std::atomic<bool> finished = false;

    SDL_AudioStream* stream = nullptr;
    int32_t volume = 0;
    int32_t fadeStep = 0;
    bool controlled = false;
    uint32_t startFrame = 0;
    uint32_t generation = 0;

    // What the gain was made of: at first, of nothing but silence.
    int32_t appliedVolume = -10000;
    int32_t appliedMaster = -10000;
};
