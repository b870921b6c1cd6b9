#pragma once

#include <memory>
#include <string>

namespace platform {

// Plays one MIDI file at a time into an audio output of its own. One for the program; main thread.
class MidiDevice {
  public:
    MidiDevice();
    ~MidiDevice();

    // Loads the file, stopped at the start. False, with a text, for a damaged file, without instruments or without
    // sound.
    bool Open(const std::string& path, std::string& detail);
    // Plays on from there, also after the end.
    void PlayFrom(double milliseconds);
    // All of it has been heard, or it has not been started.
    bool IsStopped() const;
    // Milliseconds heard; 0 when nothing is open.
    double GetPosition() const;
    // 0 to 1000; at once, and kept for the next file.
    void SetVolume(int volume);
    void Close();

  private:
    struct Song;
    std::unique_ptr<Song> song;
    float gain = 1;
};

// Whether the installed instruments make any sound of a MIDI file: they need not be complete. False without any.
bool HasInstrumentsFor(std::string midiFile);

}  // namespace platform
