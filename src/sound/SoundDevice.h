#pragma once

#include <cstdint>
#include <memory>
#include <span>

struct SDL_AudioStream;

// The audio device that all sound managers share: open for as long as one of them holds it.
class SoundDevice {
  public:
    // Opens it for the first user. Throws a SoundManager::SoundException when there is none.
    static std::shared_ptr<SoundDevice> Share();

    SoundDevice();
    ~SoundDevice();
    SoundDevice(const SoundDevice&) = delete;
    SoundDevice& operator=(const SoundDevice&) = delete;

    // False when there is none.
    bool Open();
    // No stream may play on it any more.
    void Close();
    bool IsOpen() const { return id != 0; }
    // Nobody has fetched any sound for seconds, as when the sound server has ended.
    bool IsStalled() const;

    // The stream is heard from here on, until it is destroyed. False while the device is closed.
    bool Play(SDL_AudioStream* stream);

  private:
    uint32_t id = 0;
};

// Bends whatever comes near full level, so that many sounds together do not crackle; silences what is no number.
void LimitSamples(std::span<float> samples);
