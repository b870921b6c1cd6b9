#include "sound/MidiPlayer.h"

// The engine is silent: no file plays.

void MidiPlayer::PlayMidiFile(const std::string&, bool) {}

void MidiPlayer::StopMidi() {}

void MidiPlayer::SetMidiMuted(bool mute) {
    muted = mute;
}

void MidiPlayer::SetVolume(int32_t percent) {
    volume = percent;
}

void MidiPlayer::Update() {}
