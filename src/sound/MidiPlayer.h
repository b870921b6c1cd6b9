#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "platform/MidiDevice.h"

// Plays MIDI files as background music, over and over, and remembers where each was left. Nothing is stored in worlds.
class MidiPlayer {
  public:
    // By its name without the extension. The track that plays already goes on; a missing file changes nothing.
    void PlayMidiFile(const std::string& name, bool resume);
    void StopMidi();
    // Milliseconds into the track that plays; 0 for none.
    double GetPosition() const { return device.GetPosition(); }
    // The same name starts from the beginning again.
    void ForgetTrack() { currentTrack.clear(); }
    // And where all others were left.
    void ForgetPositions() { positions.clear(); }

    // Unmuted it resumes, unless the music's sound manager is mute as well.
    void SetMidiMuted(bool mute);
    // Around a time without any sound output. What is to play by then is heard afterwards.
    void Interrupt();
    void Continue();
    // From 0 to 100.
    void SetVolume(int32_t percent);
    int32_t GetVolume() const { return volume; }
    // In three steps: below 10, below 25, and above.
    void SetCoarseVolume(int32_t level) { SetVolume(level < 10 ? 32 : level < 25 ? 89 : 100); }
    // Several times a second: begins a track again that has come to its end.
    void Update();

  private:
    void SavePosition();
    void Resume();

    platform::MidiDevice device;
    std::string currentTrack;
    std::map<std::string, double> positions;  // in milliseconds
    std::string failedTrack;                  // the last that could not be opened: reported once, not every second
    int32_t volume = 100;
    bool playing = false;
    bool muted = false;
    bool interrupted = false;
};

inline MidiPlayer theMidiPlayer;
