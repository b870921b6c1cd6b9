#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "common/Exceptions.h"
#include "persistence/PersistentObject.h"

class LongSound;
class SampleCache;
class SoundChannel;
class SoundDevice;

// A sound in memory: pairs of left and right samples. It never changes while a channel plays it.
struct SoundSample {
    std::unique_ptr<float[]> data;
    uint32_t frameCount = 0;
    int32_t sampleRate = 0;  // frames a second
    int32_t users = 0;       // channels that hold it
    int32_t idleUpdates = 0;

    // Sounds come from strangers, and a few kilobytes may unpack to days of silence. This is for all sounds together:
    // more than twenty minutes in the best quality.
    static inline size_t mostMemory = size_t(512) << 20;
    std::shared_ptr<const void> memory;  // its part of that

    // A long sound is heard while it is still being read. Until then the frames above are its beginning.
    std::shared_ptr<LongSound> whole;
    bool IsWhole() const;
    const SoundSample& GetFrames() const;
};

// Names a sound that plays. It may be kept for as long as one likes: once the sound is over, whatever is done with the
// handle does nothing.
using SoundHandle = int32_t;
constexpr SoundHandle noSound = -1;

// Plays sounds on 256 channels. One manager plays the effects of agents, a second one the layered music. Volumes and
// pans are in hundredths of a decibel of attenuation: volumes from -10000 (silent) to 0, pans from -10000 (all left) to
// 10000.
//
// Main thread only, but for the feeding of the channels. Nothing of it is stored in worlds.
class SoundManager : public PersistentObject {
  public:
    static constexpr int32_t ChannelCount = 256;
    static constexpr int32_t Silence = -10000;

    class SoundException : public NumberedException<int16_t> {
      public:
        using NumberedException::NumberedException;
    };

    // Opens the device that all managers share. Throws a SoundException when there is none.
    SoundManager();
    ~SoundManager() override;
    SoundManager(const SoundManager&) = delete;
    SoundManager& operator=(const SoundManager&) = delete;

    const char* GetClassName() const override { return "SoundManager"; }

    // One step of fades, delayed sounds and caches. While the world is paused, the delayed sounds wait.
    void Update(bool isPaused = false);

    // By its name without the extension; null when there is no such file. Only valid until the next update.
    SoundSample* FindOrLoadSample(const std::string& name);
    // The delay counts updates.
    void PlaySound(const std::string& name, int32_t delay, int32_t volume, int32_t pan);
    // A controlled sound belongs to whoever keeps its handle: its channel is not free before that one stops it, and it
    // may take the channel of a quieter sound. NoSound when no channel is free.
    SoundHandle StartChannel(SoundSample& sample, int32_t volume, int32_t pan, bool isLooping, bool isControlled,
                             uint32_t startFrame = 0);
    // A wave of the open music file. False when it cannot be read or no channel is free; the handle is set only then.
    bool PlayMungedWave(uint32_t waveNumber, SoundHandle& handle, int32_t volume, int32_t pan, bool isLooping);

    void SetChannelVolumeAndPan(SoundHandle handle, int32_t volume, int32_t pan);
    void StopChannel(SoundHandle handle);
    void FadeOut(SoundHandle handle);
    // Until it has been heard to its end.
    bool IsChannelPlaying(SoundHandle handle) const;
    void StopAll();
    // All fall silent. Those that somebody controls begin again with a later update.
    void ReleaseStreams();
    void ClearCaches();

    // Of all channels together.
    void SetVolume(int32_t volume);
    int32_t GetVolume() const { return configuredVolume; }
    void Mute();
    void Unmute();
    bool IsMuted() const { return muted; }

    // Opens another music file, and stops all sounds of this manager. Throws a SoundException when it cannot be opened.
    void SetMNGFile(const std::string& fileName);

  private:
    // Null for a sound that is over.
    SoundChannel* FindChannel(SoundHandle handle) const;
    // Null when all are taken by others that matter more.
    SoundChannel* TakeChannel(int32_t volume, bool isControlled);
    bool MakeHeard(SoundChannel& channel);
    // While the world runs as fast as it can, its effects are silent.
    bool IsFrozen() const;
    void StartDelayedSounds();
    void UpdateVolume();
    void UpdateChannel(SoundChannel& channel);

    // Waits for its delay.
    struct PendingSound {
        std::string name;
        int32_t delay;
        int32_t volume;
        int32_t pan;
    };

    std::shared_ptr<SoundDevice> device;
    std::unique_ptr<SoundChannel[]> channels;
    std::unique_ptr<SampleCache> samples;
    std::vector<PendingSound> pendingSounds;
    int32_t configuredVolume = 0;
    int32_t currentVolume = 0;
    int32_t targetVolume = 0;
    bool muted = false;
};

// Both are null until the program has started its sound, and stay so when it plays none.
inline std::unique_ptr<SoundManager> theSoundManager;
inline std::unique_ptr<SoundManager> theMusicSoundManager;
