#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "sound/music/MusicUpdatable.h"
#include "sound/SoundManager.h"

class MusicParser;

// What a track tells its layers at each update.
struct MusicMoment {
    float volume = 0;  // of all that is above the layer
    double time = 0;
    float beatLength = 0;
    float beatCount = 0;
};

// Levels of music are linear, from 0 to 1, and its pans go from -1 (left) to 1. In the units of SoundManager:
int32_t GetMusicVolume(float level);
int32_t GetMusicPan(float pan);

// One voice of a track. It keeps the sounds that it has started at its volume, and starts others later.
class MusicLayer : public MusicUpdatable {
  public:
    ~MusicLayer() override;

    float* FindVariable(std::string_view variableName, bool isToBeSet) override;
    // One item of the layer's description in a script. False when a layer has no such item.
    virtual bool ReadItem(MusicParser& parser, std::string_view item);

    virtual void Start(const MusicMoment& moment);
    virtual void Update(const MusicMoment& moment);
    virtual void Stop();

  protected:
    void Play(int32_t wave, float gain, float pan, float moreVolume);
    void PlayLater(int32_t wave, float gain, float pan, double time) { laterSounds.push_back({wave, gain, pan, time}); }

    float volume = 1;

  private:
    void FollowVolume(float moreVolume);
    void StartDueSounds(const MusicMoment& moment);

    struct LayerSound {
        SoundHandle handle;
        float gain;
        float pan;
    };
    struct LaterSound {
        int32_t wave;
        float gain;
        float pan;
        double time;
    };
    std::vector<LayerSound> sounds;
    std::vector<LaterSound> laterSounds;
    float initialVolume = 1;
};

// Plays one wave over and over.
class MusicLoopLayer : public MusicLayer {
  public:
    ~MusicLoopLayer() override { FadeLoopOut(); }

    float* FindVariable(std::string_view variableName, bool isToBeSet) override;
    bool ReadItem(MusicParser& parser, std::string_view item) override;

    void Start(const MusicMoment& moment) override;
    void Update(const MusicMoment& moment) override;
    void Stop() override;

  private:
    void FadeLoopOut();

    int32_t wave = -1;  // none
    SoundHandle loop = noSound;
    float pan = 0;
    float initialPan = 0;
    // How often the loop follows volume and pan. After a late start it follows at each update for a while.
    float refreshPeriod = 0.2f;
    double nextRefresh = 0;
};
