#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "sound/music/MusicUpdatable.h"

class MusicLayer;
class MusicParser;

// One piece of music: layers that play together to one beat, and fade in and out together.
class MusicTrack : public MusicUpdatable {
  public:
    MusicTrack();
    ~MusicTrack() override;

    float* FindVariable(std::string_view variableName, bool isToBeSet) override;
    // One item of the track's description in a script, but for its layers. False when a track has no such item.
    bool ReadItem(MusicParser& parser, std::string_view item);
    // Null when there is none.
    MusicLayer* FindLayer(std::string_view layerName) const;

    // Times are those of the music, in seconds.
    void Start(double time);
    void Update(float moreVolume, double time);
    void FadeOut(double time) { FadeOutWithin(fadeOut, time); }
    void FadeOutQuickly(double time) { FadeOutWithin(1, time); }
    // At once.
    void Stop();
    bool IsStopped() const { return state == State::Stopped; }

    std::vector<std::unique_ptr<MusicLayer>> layers;

  private:
    enum class State { FadingIn, Playing, FadingOut, Stopped };

    void FadeOutWithin(float seconds, double time);
    void CountBeat(double time);

    State state = State::FadingIn;
    float fadeIn = 2;
    float fadeOut = 2;
    double fadeEnd = 0;
    double fadeLength = 0;
    float volume = 1;
    float initialVolume = 1;

    float beatLength = 0;  // in seconds; without one there is no beat
    float initialBeatLength = 0;
    double nextBeat = 0;
    float beatCount = 0;  // since the start
    float barLength = 4;  // in beats
    float barCount = 0;
    float currentBeat = 0;  // of the bar, from 0
};
